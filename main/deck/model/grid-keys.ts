/**
 * Rows and columns move when others are added or deleted. Whoever is at work in one knows it by its key: the number that
 * it has in the file, or its place where one of the table has none, or two have the same.
 */
type Keys = readonly number[] | undefined;

export const keyAt = (keys: Keys, place: number): number => keys?.[place] ?? place;

/** No table has so many rows, and the numbers that programs give them are larger. */
const MOST_PLACES = 1000;

/**
 * -1 when the row or column is gone. In a table without numbers a key is a place, unless it comes from a time when the
 * table had them: then the row is where it was.
 */
export function placeOfKey(keys: Keys, key: number, before: number): number {
  if (keys) return keys.indexOf(key);
  return key < MOST_PLACES ? key : before;
}
