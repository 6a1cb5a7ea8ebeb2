/**
 * The last content of a document's copy that those who share the file know too, beside the copy. What was written since is
 * merged with the others' text by what both have known.
 */
import { rm } from "node:fs/promises";
import { dirname, extname, join } from "node:path";
import type { EarlierFile } from "../../../bridge/records/cowork.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { type ByteSource, sha256Of, withFileSource } from "../../common/byte-source.ts";
import { hasRoom } from "../cowork/used-rooms.ts";

export const inStepName = ".tavri-drive.known";
const placeOf = (path: string) => join(dirname(path), inStepName);

async function bytesOf({ size, read }: ByteSource): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = new Uint8Array(size);
  await read(bytes, 0);
  return bytes;
}

/** Keeps what the copy holds now: it has come from Drive, or from the file's room. Never fails. */
export const keepInStep = (path: string): Promise<void> =>
  keep(path, () => withFileSource(path, bytesOf));

/** Keeps what was sent to Drive. Those in the file's room know nothing of that, when it has one. Never fails. */
export const keepSent = (path: string, entity: string, sent: ByteSource): Promise<void> =>
  keep(path, async () => ((await hasRoom(entity)) ? undefined : bytesOf(sent)));

async function keep(
  path: string,
  read: () => Promise<Uint8Array<ArrayBuffer> | undefined>,
): Promise<void> {
  // Only documents are merged so.
  if (extname(path).toLowerCase() !== ".docx") return;
  try {
    const bytes = await read();
    if (bytes) await writeFileAtomic(placeOf(path), bytes, { flush: false });
  } catch {
    // On a full disk the one before is known to all too.
  }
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
