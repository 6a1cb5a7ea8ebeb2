import { existsSync, readFileSync, renameSync } from "node:fs";
import { readFile, rename } from "node:fs/promises";
import { writeFileAtomic, writeFileAtomicSync } from "./atomic-write.ts";

/** The parsed JSON of a file, or null when there is none or it does not parse. */
export async function readJsonOrNull(path: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(path, "utf8"));
  } catch {
    return null;
  }
}

/** Writes a value as indented JSON, whole or not at all. */
export function writeJsonAtomic(path: string, value: unknown): Promise<void> {
  return writeFileAtomic(path, JSON.stringify(value, null, 2), { whenRefused: "fail" });
}

/** A name beside a damaged file under which nothing lies yet. */
export function asideName(path: string): string {
  let name = `${path}.hong`;
  for (let n = 2; existsSync(name); n++) name = `${path}.hong-${n}`;
  return name;
}

/** Moves a file that exists but cannot be read as JSON out of the way, so that a write loses nothing. */
export async function setAsideIfDamaged(path: string): Promise<void> {
  try {
    JSON.parse(await readFile(path, "utf8"));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") await rename(path, asideName(path));
  }
}

function parsesAsJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

/**
 * A small JSON file of the per-user folder: read anew at each use, written whole, and set aside instead of
 * overwritten when its content does not parse.
 */
export class JsonRecord<T> {
  readonly #path: () => string;
  readonly #read: (value: unknown) => T;
  readonly #indent: number | undefined;

  /** `read` makes the record from whatever the file holds; it gets undefined when there is nothing usable. */
  constructor(path: () => string, read: (value: unknown) => T, indent?: number) {
    this.#path = path;
    this.#read = read;
    this.#indent = indent;
  }

  read(): T {
    let value: unknown;
    try {
      value = JSON.parse(readFileSync(this.#path(), "utf8"));
    } catch {
      value = undefined;
    }
    return this.#read(value);
  }

  write(value: T): void {
    const path = this.#path();
    if (existsSync(path) && !parsesAsJson(readFileSync(path, "utf8"))) {
      renameSync(path, asideName(path));
    }
    writeFileAtomicSync(path, JSON.stringify(value, null, this.#indent));
  }
}
