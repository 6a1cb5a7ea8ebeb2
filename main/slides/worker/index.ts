/** The host's work on what strangers may have made, done where its failure stops nothing else. */

import { inWorker } from "../../common/worker.ts";
import { readZip } from "../../common/zip.ts";
import { type OpenedDeck, PptxArchive, readDeck } from "../../deck/reader/index.ts";

const mebibyte = 1024 ** 2;
/** What a file may grow by when it is unpacked: pictures and films hardly do. */
const mostGrowth = 512 * mebibyte;
const mostMarkup = 128 * mebibyte;

export const slidesWorker = inWorker<typeof import("./jobs.ts")>(
  new URL("./jobs.ts", import.meta.url),
  { memoryMb: 1536, timeMs: 60_000 },
);

/** Starts the worker ahead of its work. */
export function wakeWorker(): void {
  slidesWorker("wake").catch(() => {});
}

/** Opens a file's bytes, once the worker has read and drawn them without harm. Fails on what is no sound deck. */
export async function openForeignDeck(bytes: Uint8Array): Promise<OpenedDeck> {
  const parts = await readZip(bytes, { totalSize: bytes.length + mostGrowth });
  await slidesWorker("tryDeck", ...withoutMedia(parts));
  return readDeck(new PptxArchive(parts));
}

/** A part may be markup under any name: all travel whole but those that look like none, whose paths are given too. */
function withoutMedia(parts: ReadonlyMap<string, Uint8Array>) {
  const light = new Map<string, Uint8Array>();
  const shortened = new Set<string>();
  let size = 0;
  for (const [path, bytes] of parts) {
    const head = Buffer.from(bytes.subarray(0, 64));
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no XML in UTF-8 holds them
    const isMedia = !/\.(xml|rels)$/i.test(path) && /[\0-\x08]/.test(head.toString("latin1"));
    const kept = isMedia ? head : bytes;
    if (isMedia) shortened.add(path);
    light.set(path, kept);
    size += kept.length;
  }
  if (size > mostMarkup) throw new Error("pptx: the deck holds too much to be read");
  return [light, shortened] as const;
}
