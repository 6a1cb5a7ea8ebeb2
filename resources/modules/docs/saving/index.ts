/** A document as bytes again: the file that was opened, with only those parts patched that an edit has reached. */
import type { Node } from "prosemirror-model";
import { Transform } from "prosemirror-transform";
import { type PackedText, packText } from "../../../../main/common/archive/packed-text.ts";
import { type Content, patchZip } from "../../../../main/common/archive/zip-patch.ts";
import { linksAmong } from "../../../../main/common/xml/references.ts";
import { readDocxRelationships } from "../../../../main/docx/package/relationships.ts";
import { freeChangedControls } from "../model/controls.ts";
import { freeBrokenFields } from "../model/fields.ts";
import type { Source } from "../model/source.ts";
import { Additions } from "./additions.ts";
import { mainPartOf } from "./blocks.ts";
import { withoutNewCalls } from "./calls.ts";
import { leaveOutLostParts } from "./lost-parts.ts";
import { mended } from "./pairs.ts";
import { settleReferences } from "./references.ts";
import { checkedMainPart, checkPart } from "./whole.ts";

/** The main part as it was packed last. */
const packed = new WeakMap<Source, PackedText>();

export async function bytesOfDocument(doc: Node, source: Source): Promise<Uint8Array> {
  const additions = new Additions(source);
  const written = new Transform(doc);
  freeBrokenFields(written);
  freeChangedControls(written, source);
  settleReferences(written, source);
  leaveOutLostParts(written, source);
  const strings = mended(
    mainPartOf(written.doc, source, additions),
    source.documentXml,
    additions.links,
  );
  if (!strings) return source.bytes;
  const mainPart = checkedMainPart(await additions.settleNotes(strings), source);
  const added = await additions.parts();
  const parts = new Map<string, Content>(added);
  const { zip } = source.context;
  for (const [path, part] of added) {
    if (part === zip.replaced.get(path)) continue;
    checkPart(part);
    // The lists of relationships and of parts do nothing by themselves.
    if (typeof part !== "string" || !/\/\w+\.xml$/.test(path)) continue;
    const links = linksAmong(await readDocxRelationships(zip, path));
    parts.set(path, withoutNewCalls(part, (await zip.text(path)) ?? "", links));
  }
  return patchZip(source.bytes, parts.set(source.mainPath, await pack(mainPart, source)));
}

/** Leaves the first save as little to pack as any later one. */
export async function prepareSaving(doc: Node, source: Source): Promise<void> {
  await pack(mainPartOf(doc, source, new Additions(source)), source);
}

async function pack(strings: readonly string[], source: Source): Promise<PackedText> {
  const main = await packText(strings, packed.get(source));
  packed.set(source, main);
  return main;
}
