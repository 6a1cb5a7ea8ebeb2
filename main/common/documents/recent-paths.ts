import { existsSync } from "node:fs";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { platform } from "../../../platform/current.ts";
import { Emitter } from "../../../platform/signal.ts";
import { JsonRecord } from "../json-file.ts";
import type { DocumentViews } from "./views.ts";

interface RecentSettings {
  /** In the per-user folder. */
  readonly file: string;
  readonly indent?: number;
  readonly most: number;
  /** Files that are gone keep their places, and are listed again when they come back. */
  readonly keepsGone?: boolean;
}

/** The documents of one kind that were used last, newest first. */
export class RecentPaths {
  readonly changed = new Emitter();
  readonly #views: Pick<DocumentViews, "hooks">;
  readonly #settings: RecentSettings;
  readonly #stored: JsonRecord<string[]>;

  constructor(views: Pick<DocumentViews, "hooks">, settings: RecentSettings) {
    this.#views = views;
    this.#settings = settings;
    this.#stored = new JsonRecord(
      () => join(platform.app.folder("userData"), settings.file),
      list => (Array.isArray(list) ? list.filter(path => typeof path === "string") : []),
      settings.indent,
    );
  }

  /** Those that still exist, and are no copies of another account's Drive files. */
  list(): string[] {
    const isAnothers = this.#views.hooks?.isAnothersCopy;
    return this.#stored.read().filter(path => existsSync(path) && !isAnothers?.(path));
  }

  /** Never fails: the list is a convenience, and no opening or saving fails for it. */
  add(path: string): void {
    const { file, keepsGone, most } = this.#settings;
    const stored = this.#stored.read();
    const others = (keepsGone ? stored : this.list()).filter(other => other !== path);
    const paths = [path, ...others].slice(0, most);
    if (isDeepStrictEqual(paths, stored)) return;
    try {
      this.#stored.write(paths);
      this.changed.emit();
    } catch (error) {
      console.error(`The list ${file} could not be written:`, error);
    }
  }
}
