/** The record without its undefined fields: a scene leaves out what has no value. */
export function present<T extends object>(record: T): T {
  const kept: Partial<T> = {};
  for (const key in record) if (record[key] !== undefined) kept[key] = record[key];
  return kept as T;
}

/** A flag of a scene: true, or absent. */
export const flag = (set: unknown): true | undefined => (set ? true : undefined);
