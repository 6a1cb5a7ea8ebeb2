/** A document as bytes again: the file that was opened, with only those parts patched that an edit has reached. */
import type { Node } from "prosemirror-model";
import { patchZip } from "../../../../main/common/zip-patch.ts";
import type { Source } from "../model/source.ts";
import { Additions } from "./additions.ts";
import { mainPartOf } from "./blocks.ts";
import { mended } from "./pairs.ts";

export async function bytesOfDocument(doc: Node, source: Source): Promise<Uint8Array> {
  const additions = new Additions(source);
  const xml = mainPartOf(doc, source, additions);
  if (xml === source.documentXml) return source.bytes;
  const parts = await additions.parts();
  return patchZip(source.bytes, parts.set(source.mainPath, mended(xml, source.documentXml)));
}
