import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react";
import { tavri } from "../bridge.ts";
import { type Language, type MessageKey, uiStrings, viStrings } from "./tables.ts";

export interface I18n {
  lang: Language;
  setLang(lang: Language): void;
  /** The text of a key in the current language; a key that no table has stands for itself. */
  t(key: MessageKey): string;
}

const I18nContext = createContext<I18n>({
  lang: "vi",
  setLang() {},
  t: key => viStrings[key],
});

/** Holds the language of the page: Vietnamese at every start, never stored. */
export function I18nProvider({ children }: { children: ReactNode }) {
  const [lang, setLang] = useState<Language>("vi");
  // Screen readers choose their voice by it.
  useEffect(() => {
    document.documentElement.lang = lang;
    tavri()?.useLanguage(lang);
  }, [lang]);
  const value = useMemo(
    () => ({ lang, setLang, t: (key: MessageKey) => uiStrings[lang][key] ?? key }),
    [lang],
  );
  return <I18nContext value={value}>{children}</I18nContext>;
}

/** The page's language and its texts. */
export const useI18n = (): I18n => useContext(I18nContext);
