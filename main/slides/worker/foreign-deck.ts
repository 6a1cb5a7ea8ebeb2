/** Opening a deck that a stranger may have made. */
import { readZip } from "../../common/archive/zip.ts";
import { type SlideModel, setElementIdsAside } from "../../deck/model/index.ts";
import { type OpenedDeck, PptxArchive } from "../../deck/reader/index.ts";
import { slidesWorker } from "./index.ts";

const mebibyte = 1024 ** 2;
/** What a file may grow by when it is unpacked: pictures and films hardly do. */
const mostGrowth = 512 * mebibyte;
const mostMarkup = 128 * mebibyte;

/**
 * Opens a file's bytes. The worker reads the slides: what it has read and drawn without harm does none to the host,
 * which never reads them a second time. Fails on what is no sound deck.
 */
export async function openForeignDeck(bytes: Uint8Array): Promise<OpenedDeck> {
  const parts = await readZip(bytes, { totalSize: bytes.length + mostGrowth });
  const slides: SlideModel[] = [];
  const size = await slidesWorker(
    "readForeignDeck",
    ...withoutMedia(parts),
    setElementIdsAside(),
    slide => void slides.push(slide),
  );
  return { deck: { slides, size }, archive: new PptxArchive(parts) };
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
