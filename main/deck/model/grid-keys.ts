/**
 * Rows and columns move when others are added or deleted. Whoever is at work in one knows it by its key: the number that
 * it has in the file, or its place where one of the table has none, or two have the same.
 */
type Keys = readonly number[] | undefined;

export const keyAt = (keys: Keys, place: number): number => keys?.[place] ?? place;

/** -1 when the row or column is gone. In a table that has lost its numbers it is where it was. */
export const placeOfKey = (keys: Keys, key: number, before: number): number =>
  keys ? keys.indexOf(key) : before;
