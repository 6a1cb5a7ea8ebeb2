import { type MessageKey, useI18n } from "../../i18n/index.ts";

/** The text of a key, with each "{name}" in it replaced by the value of that name. */
export type Translate = (key: MessageKey, values?: Record<string, string | number>) => string;

export function translator(textOf: (key: MessageKey) => string): Translate {
  return (key, values) =>
    values
      ? textOf(key).replace(/\{([\w-]+)\}/g, (blank, name) => String(values[name] ?? blank))
      : textOf(key);
}

export const useText = (): Translate => translator(useI18n().t);
