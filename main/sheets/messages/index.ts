import { currentLanguage, makeTranslator } from "../../common/translator.ts";
import { en } from "./en.ts";
import { vi } from "./vi.ts";

/** What all hosts say alike stands with `documentText`, and what they say of attachments with `attachmentText`. */
export const sheetsMessages = { en, vi, zh: {} };

const translate = makeTranslator(sheetsMessages);

/** A text of this module in the language of the interface. */
export function sheetsText(
  key: keyof typeof en,
  values?: Readonly<Record<string, unknown>>,
): string {
  return translate(currentLanguage(), key, values);
}
