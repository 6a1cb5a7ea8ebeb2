import { existsSync } from "node:fs";
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { JsonRecord } from "../../common/json-file.ts";
import { views } from "../views.ts";

const mostRecent = 10;

const recent = new JsonRecord<string[]>(
  () => join(platform.app.folder("userData"), "slides-recent.json"),
  list => (Array.isArray(list) ? list.filter(path => typeof path === "string") : []),
);

/** The decks used last that still exist, newest first. */
export function readRecentDecks(): string[] {
  return recent.read().filter(path => existsSync(path) && !views.hooks?.isAnothersCopy?.(path));
}

export function addRecentDeck(path: string): void {
  try {
    recent.write([...new Set([path, ...readRecentDecks()])].slice(0, mostRecent));
  } catch {
    // The list is a convenience: no opening or saving fails for it.
  }
}
