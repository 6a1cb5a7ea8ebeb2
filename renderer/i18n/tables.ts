/*
 * Merges the text tables of the separate areas into one and splits it by language, which also
 * yields the type of valid message keys.
 */
import { account } from "./strings/account.ts";
import { apps } from "./strings/apps.ts";
import { chat } from "./strings/chat.ts";
import { documents } from "./strings/documents.ts";
import { drive } from "./strings/drive.ts";
import { learn } from "./strings/learn.ts";
import { library } from "./strings/library.ts";
import { newFile } from "./strings/new-file.ts";
import { rilla } from "./strings/rilla.ts";
import { settings } from "./strings/settings.ts";
import { windowTexts } from "./strings/window.ts";

/**
 * Keys share one namespace: if two tables use the same key, the later spread wins without an
 * error.
 */
const texts = {
  ...documents,
  ...drive,
  ...learn,
  ...rilla,
  ...newFile,
  ...windowTexts,
  ...account,
  ...apps,
  ...chat,
  ...settings,
  ...library,
};

export type Language = "vi" | "en";
export type MessageKey = keyof typeof texts;

/**
 * Object.fromEntries forgets the key names, so the cast restores them. For a pair ["Đóng",
 * "Close"], index 0 picks "Đóng".
 */
const column = (index: 0 | 1) =>
  Object.fromEntries(Object.entries(texts).map(([key, pair]) => [key, pair[index]])) as Record<
    MessageKey,
    string
  >;

export const viStrings = column(0);
export const enStrings = column(1);
export const uiStrings: Record<Language, Record<MessageKey, string>> = {
  vi: viStrings,
  en: enStrings,
};
