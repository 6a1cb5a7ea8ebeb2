import { defined } from "../../common/values.ts";

export {
  clamp,
  defined,
  flag,
  integerOf,
  isFalse,
  isTrue,
  lookup,
  notEmpty,
} from "../../common/values.ts";

/** The whole text as a finite number; the empty text is 0. */
export function numberOf(value: string | undefined): number | undefined {
  const number = value === undefined ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : undefined;
}

/** The integer of a text that is nothing but one. */
export function parseStrictInt(value: string | undefined): number | undefined {
  return value !== undefined && /^-?\d+$/.test(value) ? Number(value) : undefined;
}

export function positive(value: number | undefined): number | undefined {
  return value !== undefined && value > 0 ? value : undefined;
}

export function notNegative(value: number | undefined): number | undefined {
  return value !== undefined && value >= 0 ? value : undefined;
}

/** What a function makes of a value that is there. */
export function ifSet<T, R>(value: T | undefined, make: (value: T) => R): R | undefined {
  return value === undefined ? undefined : make(value);
}

/** The value when it is one of those listed. */
export function oneOf<const T extends string>(
  value: string | undefined,
  ...allowed: readonly T[]
): T | undefined {
  return allowed.includes(value as T) ? (value as T) : undefined;
}

/** `defined`, or nothing for a record of which no field is left. */
export function filled<T extends object>(record: T): T | undefined {
  const result = defined(record);
  for (const _ in result) return result;
  return undefined;
}

/** A list, unless it is empty. */
export function some<T>(list: T[]): T[] | undefined {
  return list.length > 0 ? list : undefined;
}

export function isBlank(text: string): boolean {
  return !/\S/.test(text);
}

export function isHexColor(value: string | undefined): value is string {
  return value !== undefined && /^[\da-f]{6}$/i.test(value);
}

/** A colour as written, without "#"; "auto" is none. */
export function writtenColor(value: string | undefined): string | undefined {
  return value && value !== "auto" ? stripHash(value) : undefined;
}

export function stripHash(color: string): string {
  return color.startsWith("#") ? color.slice(1) : color;
}
