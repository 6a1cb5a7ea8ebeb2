import { currentLanguage, makeTranslator } from "../../common/translator.ts";
import { ar } from "./ar.ts";
import { de } from "./de.ts";
import { en } from "./en.ts";
import { es } from "./es.ts";
import { fr } from "./fr.ts";
import { he } from "./he.ts";
import { hi } from "./hi.ts";
import { id } from "./id.ts";
import { it } from "./it.ts";
import { ja } from "./ja.ts";
import { ko } from "./ko.ts";
import { ms } from "./ms.ts";
import { nl } from "./nl.ts";
import { pl } from "./pl.ts";
import { pt } from "./pt.ts";
import { ru } from "./ru.ts";
import { th } from "./th.ts";
import { vi } from "./vi.ts";
import { zh } from "./zh.ts";
import { zhTW } from "./zh-TW.ts";

/** What all hosts say alike stands with `documentText`, and what they say of attachments with `attachmentText`. */
export const sheetsMessages = {
  en,
  vi,
  zh,
  "zh-TW": zhTW,
  ja,
  ko,
  fr,
  de,
  es,
  th,
  id,
  ru,
  ar,
  pt,
  it,
  pl,
  nl,
  ms,
  he,
  hi,
};

const translate = makeTranslator(sheetsMessages);

/** A text of this module in the language of the interface. */
export function sheetsText(
  key: keyof typeof en,
  values?: Readonly<Record<string, unknown>>,
): string {
  return translate(currentLanguage(), key, values);
}
