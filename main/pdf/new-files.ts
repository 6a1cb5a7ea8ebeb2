/** The files that page tools and conversions make. None ever replaces another. */
import { open, rm } from "node:fs/promises";
import { baseName } from "../common/base-name.ts";
import { createUnique } from "../common/save-locations.ts";

/** What no system takes in a file's name. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: those are meant
export const unfitForNames = /[\\/:*?"<>|\u0000-\u001f]/g;

/** A name that a page suggested, as a bare file name with this extension. */
export function outputName(suggested: string, extension: string): string {
  const bare = baseName(suggested).replace(unfitForNames, "_").trim();
  const stem = /^\.{0,2}$/.test(bare) ? "merged" : bare;
  return stem.toLowerCase().endsWith(`.${extension}`) ? stem : `${stem}.${extension}`;
}

/** Writes a file that must not exist yet. Nothing stays of one that could not be written whole. */
export async function writeNewFile(path: string, bytes: Uint8Array): Promise<void> {
  const file = await open(path, "wx");
  try {
    await file.writeFile(bytes).finally(() => file.close());
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  }
}

/** Writes a file under the first free form of its name, and gives its path. */
export function writeUnique(folder: string, name: string, bytes: Uint8Array): Promise<string> {
  return createUnique(folder, name, path => writeNewFile(path, bytes));
}
