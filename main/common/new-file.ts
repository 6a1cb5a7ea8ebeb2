/** Files that must not take another one's place. */
import { open, rm } from "node:fs/promises";
import { type FileContent, fill } from "./atomic-write.ts";
import { createUnique } from "./save-locations.ts";

/** Writes a file that must not exist yet. Nothing stays of one that could not be written whole. */
export async function writeNewFile(path: string, content: FileContent): Promise<void> {
  const file = await open(path, "wx");
  try {
    await fill(file, content);
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  }
}

/** Writes a file under the first free form of its name, and gives its path. */
export function writeUnique(folder: string, name: string, content: FileContent): Promise<string> {
  return createUnique(folder, name, path => writeNewFile(path, content));
}
