/** The fields of a record that another one names: an expected `undefined` then means "absent". */
export function only<T extends object>(record: T, named: Partial<T>): Partial<T> {
  const keys = Object.keys(named) as (keyof T)[];
  return Object.fromEntries(keys.map(key => [key, record[key]])) as Partial<T>;
}
