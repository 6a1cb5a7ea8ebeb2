import type { Node } from "prosemirror-model";
import type { DocumentFile } from "../file/document-file.ts";
import { readSource } from "../model/source.ts";
import { tavri } from "../tavri.ts";

const found = new WeakMap<DocumentFile, Promise<ReadonlyMap<Node, string>>>();

/** What a file has held before it was opened, the oldest first, each with the SHA-256 of that file. */
export const earlierTexts = (file: DocumentFile): Promise<ReadonlyMap<Node, string>> =>
  found.getOrInsertComputed(file, read);

async function read({ openedHash }: DocumentFile): Promise<ReadonlyMap<Node, string>> {
  const texts = new Map<Node, string>();
  for (const { hash, data } of await tavri.cowork.earlierFiles(openedHash)) {
    // One with a password is nothing that a page can read.
    const read = await readSource(data).catch(() => undefined);
    if (read) texts.set(read.doc, hash);
  }
  return texts;
}
