import { host } from "./host.ts";

// Without a window there is no address.
const given = new URLSearchParams(globalThis.location?.search).get("language");

/** Of words alone: numbers and dates are written as in Vietnam in either language. */
export const language = (given ?? (await host.language())) === "en" ? "en" : "vi";

/** A page's texts in the language of the interface, from a table of pairs: Vietnamese, then English. */
export function textsOf<Key extends string>(
  table: Readonly<Record<Key, readonly [vi: string, en: string]>>,
): Record<Key, string> {
  const pairs = Object.entries<readonly [string, string]>(table);
  const column = language === "en" ? 1 : 0;
  return Object.fromEntries(pairs.map(([key, pair]) => [key, pair[column]])) as Record<Key, string>;
}

/** One text in the language of the interface, for a table of commands: each line holds its own words. */
export const say = (vi: string, en: string): string => (language === "en" ? en : vi);

/** A text whose places in braces are filled with the values, in their order. */
export function filled(text: string, ...values: (string | number)[]): string {
  let next = 0;
  return text.replace(/\{\w+\}/g, place => String(values[next++] ?? place));
}
