import { Refusal } from "../errors.ts";
import { inStrictNamespaces, isStrict, withoutRootPrefix } from "./namespaces.ts";

/** The package that a save starts from. It is only ever read. */
export interface ArchiveSourceReader {
  /** The names of all entries, in the order of the archive. */
  paths(): Promise<readonly string[]>;
  readText(path: string): Promise<string>;
  /** False for an entry that is too large to load; without this, every entry can be loaded. */
  canPatch?(path: string): Promise<boolean>;
  /** Searches an entry without loading it. */
  containsText?(path: string, needle: string): Promise<boolean>;
  /** The save has its own copy of that entry's text now. */
  releaseText?(path: string): void;
}

/** How the saved package differs from its source; every other entry is to be copied as it is. */
export interface SavePlan {
  readonly replaced: ReadonlyMap<string, string>;
  readonly added: ReadonlyMap<string, string>;
  readonly addedBinary: ReadonlyMap<string, Uint8Array>;
  readonly removedEntries: readonly string[];
  readonly addedEntries: readonly string[];
  /** All that is replaced or added. The three lists are sorted. */
  readonly touchedEntries: readonly string[];
}

export const workbookPath = "xl/workbook.xml";

/**
 * A package as one save sees it: the source, and over it what the save has changed so far. Case does not tell the names
 * of parts apart, and programs do spell one name in two ways; every path that this gives is spelled as the part is.
 */
export class PackageOverlay {
  readonly #source: ArchiveSourceReader;
  readonly #sourcePaths: ReadonlySet<string>;
  readonly #paths: Set<string>;
  /** Of every part that stands or has stood, by its name in lower case. */
  readonly #spellings: Map<string, string>;
  readonly #texts = new Map<string, string>();
  readonly #binaries = new Map<string, Uint8Array>();

  static async over(source: ArchiveSourceReader): Promise<PackageOverlay> {
    return new PackageOverlay(source, await source.paths());
  }

  private constructor(source: ArchiveSourceReader, paths: readonly string[]) {
    this.#source = source;
    this.#sourcePaths = new Set(paths);
    this.#paths = new Set(paths);
    this.#spellings = new Map(paths.map(path => [path.toLowerCase(), path]));
  }

  /** The name of a part as the package spells it. */
  spelled(path: string): string {
    return this.#spellings.get(path.toLowerCase()) ?? path;
  }

  #spellingOfNew(path: string): string {
    const name = this.spelled(path);
    this.#spellings.set(name.toLowerCase(), name);
    return name;
  }

  /** The parts that stand now and fit a pattern: those of the source, then the new ones. */
  paths(pattern: RegExp): string[] {
    return [...this.#paths].filter(path => pattern.test(path));
  }

  has(path: string): boolean {
    return this.#paths.has(this.spelled(path));
  }

  /** Whether this save has written a part that fits a pattern. */
  touches(pattern: RegExp): boolean {
    return this.#texts.keys().some(path => pattern.test(path));
  }

  async readText(path: string): Promise<string> {
    if (!this.has(path)) throw new Refusal(`Workbook is missing ${path}.`, "BROKEN_PART");
    const name = this.spelled(path);
    return this.#texts.get(name) ?? withoutRootPrefix(await this.#source.readText(name));
  }

  /** Replaces the text of a part that stands. */
  write(path: string, text: string): void {
    if (!this.has(path)) throw new Error(`Cannot write removed entry ${path}.`);
    const name = this.spelled(path);
    this.#texts.set(name, text);
    this.#source.releaseText?.(name);
  }

  /** Changes the text of a part; one that comes out the same is not touched. */
  async edit(path: string, change: (text: string) => string): Promise<void> {
    const text = await this.readText(path);
    const changed = change(text);
    if (changed !== text) this.write(path, changed);
  }

  /** Makes a part. Under the name of a source part that was removed, it counts as replaced. */
  add(path: string, text: string): void {
    const name = this.#spellingOfNew(path);
    this.#paths.add(name);
    this.#texts.set(name, text);
  }

  addBinary(path: string, bytes: Uint8Array): void {
    const name = this.#spellingOfNew(path);
    if (this.#sourcePaths.has(name)) throw new Error(`Cannot write removed entry ${path}.`);
    this.#paths.add(name);
    this.#binaries.set(name, bytes);
  }

  remove(path: string): void {
    const name = this.spelled(path);
    this.#paths.delete(name);
    this.#texts.delete(name);
    this.#binaries.delete(name);
  }

  /** A name with one more than the highest number between that prefix and suffix, removed parts included. */
  nextNumberedPartName(prefix: string, suffix: string): string {
    let highest = 0;
    for (const path of [...this.#sourcePaths, ...this.#paths]) {
      const lower = path.toLowerCase();
      if (!lower.startsWith(prefix.toLowerCase()) || !lower.endsWith(suffix)) continue;
      const digits = path.slice(prefix.length, -suffix.length);
      if (/^\d+$/.test(digits)) highest = Math.max(highest, Number(digits));
    }
    return prefix + (highest + 1) + suffix;
  }

  async canPatch(path: string): Promise<boolean> {
    const name = this.spelled(path);
    return this.#texts.has(name) || ((await this.#source.canPatch?.(name)) ?? true);
  }

  /** Searches a part that is too large to load for any of some texts. */
  async containsText(path: string, needles: readonly string[]): Promise<boolean> {
    if (!this.#source.containsText) throw new Error(`Cannot scan ${path} for references.`);
    for (const needle of new Set(needles))
      if (await this.#source.containsText(this.spelled(path), needle)) return true;
    return false;
  }

  async toPlan(): Promise<SavePlan> {
    const strict = isStrict(await this.readText(workbookPath));
    const replaced = new Map<string, string>();
    const added = new Map<string, string>();
    for (const [path, text] of this.#texts)
      (this.#sourcePaths.has(path) ? replaced : added).set(
        path,
        strict ? inStrictNamespaces(text) : text,
      );
    const addedEntries = [...added.keys(), ...this.#binaries.keys()].sort();
    return {
      replaced,
      added,
      addedBinary: new Map(this.#binaries),
      removedEntries: [...this.#sourcePaths].filter(path => !this.has(path)).sort(),
      addedEntries,
      touchedEntries: [...replaced.keys(), ...addedEntries].sort(),
    };
  }
}
