import type { FileHandle } from "node:fs/promises";

/** The same for as long as an open file is the same file with the same content. */
export async function identityOf(file: FileHandle): Promise<string> {
  const { dev, ino, size, mtimeNs, ctimeNs } = await file.stat({ bigint: true });
  return [dev, ino, size, mtimeNs, ctimeNs].join();
}
