/** The names of the files that page tools and conversions make. */
import { baseName } from "../common/base-name.ts";

/** What no system takes in a file's name. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: those are meant
export const unfitForNames = /[\\/:*?"<>|\u0000-\u001f]/g;

/** A name that a page suggested, as a bare file name with this extension. */
export function outputName(suggested: string, extension: string): string {
  const bare = baseName(suggested).replace(unfitForNames, "_").trim();
  const stem = /^\.{0,2}$/.test(bare) ? "merged" : bare;
  return stem.toLowerCase().endsWith(`.${extension}`) ? stem : `${stem}.${extension}`;
}
