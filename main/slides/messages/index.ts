import { currentLanguage, makeTranslator } from "../../common/translator.ts";
import { zh } from "./zh.ts";
import { en } from "./en.ts";
import { vi } from "./vi.ts";

/** The questions that all hosts ask alike are `documentText`'s, the texts of attachments their own module's. */
// biome-ignore format: a list of codes
export const slidesMessages = { zh, en, vi };

const translate = makeTranslator(slidesMessages);

/** A text of the host in the language of the interface. */
export function slidesMessage(key: keyof typeof en, params?: Record<string, unknown>): string {
  return translate(currentLanguage(), key, params);
}
