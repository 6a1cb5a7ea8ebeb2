import { writeZip } from "../../../common/archive/zip.ts";
import { zipStream } from "../../../common/archive/zip-stream.ts";
import { writeFileAtomic } from "../../../common/atomic-write.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { withoutNewCalls } from "../package/stray-links.ts";
import { isSlideDirty, serializeSlide } from "./slide-xml.ts";

/** What is compressed already: photos, films, sound, fonts of the web, and the documents of Office of today. */
const packed =
  /\.(png|jpe?g|jpe|jfif|gif|webp|avif|heic|jxr|wdp|emz|wmz|svgz|mp[34]|m4[av]|mov|mpe?g|wm[av]|webm|og[gv]|aac|flac|avi|woff2?|zip|glb|(doc|xls|ppt)[xm]|xlsb)$/i;
const isDeflated = (path: string) => !packed.test(path);

/** The parts as they are now, with the edits of all slides. Later edits do not reach them. */
function currentParts({ deck, archive }: OpenedDeck): Map<string, Uint8Array> {
  const parts = new Map(archive.entries);
  for (const slide of deck.slides.filter(isSlideDirty))
    parts.set(slide.path, Buffer.from(serializeSlide(slide)));
  for (const [path, xml] of withoutNewCalls(parts, archive.opened))
    parts.set(path, Buffer.from(xml));
  return parts;
}

/** The bytes of the deck's file. The deck stays as dirty as it was. */
export function serializeDeck(opened: OpenedDeck): Promise<Uint8Array> {
  return writeZip(currentParts(opened), isDeflated);
}

/**
 * Writes the deck, as it is at the call, to a file: all of it, or nothing and an error. The deck stays as dirty as
 * it was; `commitDeck` follows a save that counts.
 */
export async function saveDeckFile(opened: OpenedDeck, path: string): Promise<void> {
  await writeFileAtomic(path, zipStream(currentParts(opened), isDeflated), { whenRefused: "fail" });
}
