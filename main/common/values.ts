/** Values as the readers of documents take them from a file. */

/** The whole number at the start of a text; what follows it is ignored. */
export function integerOf(value: string | undefined): number | undefined {
  if (value === undefined) return undefined;
  const number = Number.parseInt(value, 10);
  return Number.isNaN(number) ? undefined : number;
}

/** A share held between two bounds. */
export function clamp(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most);
}

export function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}

export function isTrue(value: string | undefined): boolean {
  return value === "1" || value === "true";
}

export function isFalse(value: string | undefined): boolean {
  return value === "0" || value === "false";
}

/** A text, unless it is empty. */
export function notEmpty(value: string | undefined): string | undefined {
  return value || undefined;
}

/** What a table holds under a name from a file, which may be any text: "constructor" is no entry. */
export function lookup<T>(
  table: Readonly<Record<string, T>> | undefined,
  name: string | undefined,
): T | undefined {
  return table && name !== undefined && Object.hasOwn(table, name) ? table[name] : undefined;
}

/** The value for a flag that is only ever true or absent. */
export function flag(value: unknown): true | undefined {
  return value ? true : undefined;
}

/** The record without the keys that have no value. */
export function defined<T extends object>(record: T): T {
  const result: Partial<T> = {};
  for (const key in record) if (record[key] !== undefined) result[key] = record[key];
  return result as T;
}

/** Two decimals; halves round upward. */
export function toHundredths(value: number): number {
  return Math.round(value * 100) / 100;
}

/** A part of a date or a time. */
export function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}
