/** Opening a deck that a stranger may have made. */
import { readZip } from "../../common/zip.ts";
import { type OpenedDeck, PptxArchive, readDeck } from "../../deck/reader/index.ts";
import { slidesWorker } from "./index.ts";

const mebibyte = 1024 ** 2;
/** What a file may grow by when it is unpacked: pictures and films hardly do. */
const mostGrowth = 512 * mebibyte;
const mostMarkup = 128 * mebibyte;

/**
 * Opens a file's bytes. Each slide is read once the worker has read and drawn it without harm. Fails on what is no
 * sound deck.
 */
export async function openForeignDeck(bytes: Uint8Array): Promise<OpenedDeck> {
  const parts = await readZip(bytes, { totalSize: bytes.length + mostGrowth });
  const untilPassed = startTrial(parts);
  await untilPassed(0);
  const opened = await readDeck(new PptxArchive(parts), untilPassed);
  await untilPassed(Number.POSITIVE_INFINITY);
  return opened;
}

/** Gives the function that waits until the slide of an index has passed, or the trial is over. It fails with the trial. */
function startTrial(parts: ReadonlyMap<string, Uint8Array>): (index: number) => Promise<void> {
  let lastPassed = -1;
  let progress = Promise.withResolvers<void>();
  const pass = (index: number) => {
    lastPassed = index;
    progress.resolve();
    progress = Promise.withResolvers();
  };
  const trial = slidesWorker("tryDeck", ...withoutMedia(parts), pass).then(() =>
    pass(Number.POSITIVE_INFINITY),
  );
  return async index => {
    while (lastPassed < index) await Promise.race([trial, progress.promise]);
  };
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
