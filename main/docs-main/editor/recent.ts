import { existsSync } from "node:fs";
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { Emitter } from "../../../platform/signal.ts";
import { JsonRecord } from "../../common/json-file.ts";
import { views } from "./views.ts";

const DOCS_RECENT_MAX = 100;

const recent = new JsonRecord(
  () => join(platform.app.folder("userData"), "recent.json"),
  value => (Array.isArray(value) ? value.filter(path => typeof path === "string") : []),
  2,
);

export const recentChanged = new Emitter();

/** The documents used last that still exist, the newest first. */
export function docsRecent(): string[] {
  return recent.read().filter(path => existsSync(path) && !views.hooks?.isAnothersCopy?.(path));
}

/** Never fails: a document that is saved is saved, whether or not it could be noted. */
export function addDocsRecent(path: string): void {
  const paths = recent.read();
  if (paths[0] === path) return;
  try {
    recent.write([path, ...paths.filter(other => other !== path)].slice(0, DOCS_RECENT_MAX));
    recentChanged.emit();
  } catch (error) {
    console.error("[docs] the list of recent documents could not be written:", error);
  }
}
