import { type MessageKey, useI18n } from "../../i18n/index.ts";

/** The text of a key, with each "{name}" in it replaced by the value of that name. */
export type Translate = (key: MessageKey, values?: Record<string, string | number>) => string;

export function useText(): Translate {
  const { t } = useI18n();
  return (key, values) =>
    values
      ? t(key).replace(/\{([\w-]+)\}/g, (blank, name) => String(values[name] ?? blank))
      : t(key);
}
