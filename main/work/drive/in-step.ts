/**
 * What a document's copy held when it was last in step with Drive, beside the copy. What was written since is merged with
 * the others' text by what both have known, and that is the latest such text.
 */
import { rm } from "node:fs/promises";
import { dirname, extname, join } from "node:path";
import type { EarlierFile } from "../../../bridge/records/cowork.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { type ByteSource, sha256Of, withFileSource } from "../../common/byte-source.ts";

export const inStepName = ".tavri-drive.known";
const placeOf = (path: string) => join(dirname(path), inStepName);

async function bytesOf({ size, read }: ByteSource): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = new Uint8Array(size);
  await read(bytes, 0);
  return bytes;
}

/** Keeps what was sent, or else what the copy holds now. Only documents are merged so. */
export async function keepInStep(path: string, sent?: ByteSource): Promise<void> {
  if (extname(path).toLowerCase() !== ".docx") return;
  const bytes = sent ? await bytesOf(sent) : await withFileSource(path, bytesOf);
  await writeFileAtomic(placeOf(path), bytes, { flush: false });
}

export const forgetInStep = (path: string): Promise<void> => rm(placeOf(path), { force: true });

/** What a file held when it was last in step with Drive, and what it holds now; without the one that is `known`. */
export async function earlierFiles(path: string, known: string): Promise<EarlierFile[]> {
  const files = [placeOf(path), path].map(async place => {
    const found = await withFileSource(place, async source => {
      const hash = await sha256Of(source);
      return hash === known ? undefined : { hash, data: await bytesOf(source) };
    }).catch(() => undefined);
    return found ?? [];
  });
  return (await Promise.all(files)).flat();
}
