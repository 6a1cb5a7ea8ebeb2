/**
 * Rows and columns move when others are added or deleted. Whoever is at work in one knows it by its key, which is the
 * place that it had when the deck was opened, or a new number. Files have no keys, and tables only once they need them.
 */
type Keys = readonly number[] | undefined;

export const keyAt = (keys: Keys, place: number): number => keys?.[place] ?? place;

/** -1 when the row or column is gone. */
export const placeOfKey = (keys: Keys, key: number): number => (keys ? keys.indexOf(key) : key);
