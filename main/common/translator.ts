import { nameShortcutKeys } from "./shortcut-keys.ts";

/** Texts by language code and key. A language may lack keys; English and Chinese stand in for them. */
export interface MessageTables<Key extends string = string> {
  readonly en: Readonly<Record<Key, string>>;
  readonly zh: Readonly<Partial<Record<Key, string>>>;
  readonly [language: string]: Readonly<Partial<Record<Key, string>>>;
}

/** The text of a key in a language, its `{name}` places filled with the values of those names. */
export type Translate<Key extends string = string> = (
  language: string,
  key: Key,
  values?: Readonly<Record<string, unknown>>,
) => string;

let language = "zh";
const writesKeyNames = process.platform !== "darwin";

/** The language of everything that the main process says. */
export function currentLanguage(): string {
  return language;
}

/** Holds from the next text on. */
export function setLanguage(code: string): void {
  language = code;
}

/** Makes the translate function of one module's tables. */
export function makeTranslator<Key extends string>(tables: MessageTables<Key>): Translate<Key> {
  return (code, key, values) => {
    const text = tables[code]?.[key] ?? tables.en[key] ?? tables.zh[key] ?? key;
    const filled = values ? fill(text, values) : text;
    return writesKeyNames ? nameShortcutKeys(filled) : filled;
  };
}

/** The texts of a short table in the current language: each language lists them in the order of the keys. */
export function messagesInColumns<const Keys extends readonly string[]>(
  keys: Keys,
  languages: Readonly<Record<string, { readonly [I in keyof Keys]: string }>>,
): (key: Keys[number], values?: Readonly<Record<string, unknown>>) => string {
  const tables = Object.entries(languages).map(([code, texts]) => [
    code,
    Object.fromEntries(keys.map((key, i) => [key, texts[i]])),
  ]);
  const translate = makeTranslator<Keys[number]>(Object.fromEntries(tables));
  return (key, values) => translate(language, key, values);
}

function fill(text: string, values: Readonly<Record<string, unknown>>): string {
  return text.replace(/\{(\w+)\}/g, (place, name: string) =>
    Object.hasOwn(values, name) && values[name] !== undefined ? String(values[name]) : place,
  );
}
