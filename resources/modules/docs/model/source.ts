import type { Node } from "prosemirror-model";
import { openZipInPage } from "../../../../main/common/archive/zip-in-page.ts";
import { findBody } from "../../../../main/docx/body/scan.ts";
import { type OpenDocx, openDocx, type Rasteriser } from "../../../../main/docx/index.ts";
import { notesOf } from "../../../../main/docx/told/parts.ts";
import { elementBlock } from "../../../../main/docx/xml/raw.ts";
import { isMetafileMime, isTiffMime } from "../../../../main/metafile/formats.ts";
import { metafileInFrame } from "./metafiles.ts";
import { BlockReader, type Original } from "./read-blocks.ts";
import { nodes } from "./schema.ts";

/** The file that was opened. Every save patches this one, however many came before. */
export interface Source extends OpenDocx {
  readonly bytes: Uint8Array;
  /** By `at`. */
  readonly paragraphs: ReadonlyMap<number, Original>;
  readonly stylesXml: string;
  readonly numberingXml: string;
  /** The XML of each note, by "footnote:" or "endnote:" and its id. */
  readonly notes: ReadonlyMap<string, string>;
  /** The main part before the first block, between the last one and the last section's properties, and after them. */
  readonly around: { head: string; lead: string; sectPr: string; tail: string };
}

/** So many blocks fill a screen. */
const FIRST_BLOCKS = 80;

/**
 * Reads a DOCX for editing; fails with a message that can be shown. Of a long one `showFirst` is given the
 * beginning, which is not to be edited or saved, before the rest is read.
 */
export async function readSource(
  bytes: Uint8Array,
  showFirst?: (source: Source, doc: Node) => Promise<void>,
): Promise<{ source: Source; doc: Node }> {
  const opened = await openWithPictures(bytes);
  const { documentXml: xml, context } = opened;
  const start = findBody(xml);
  const reader = new BlockReader(xml, context);
  const around = { head: xml.slice(0, start), lead: "", sectPr: "", tail: "" };
  const source = {
    ...opened,
    bytes,
    paragraphs: reader.paragraphs,
    stylesXml: (await context.zip.text("word/styles.xml")) ?? "",
    numberingXml: (await context.zip.text("word/numbering.xml")) ?? "",
    notes: await notesOf(context),
    around,
  };
  const blocks: Node[] = [];
  const body = reader.body(start);
  let unshown = showFirst;
  let step = body.next();
  for (; !step.done; step = body.next()) {
    blocks.push(...step.value);
    if (!unshown || blocks.length < FIRST_BLOCKS) continue;
    await unshown(
      source,
      documentOf(blocks, reader, elementBlock(xml.slice(reader.reached), "w:sectPr")),
    );
    unshown = undefined;
  }
  Object.assign(around, step.value);
  return { source, doc: documentOf(blocks, reader, around.sectPr) };
}

async function openWithPictures(bytes: Uint8Array): Promise<OpenDocx> {
  let drawing: typeof import("../../../../main/metafile/index.ts") | undefined;
  const rasteriser: Rasteriser = {
    isMetafileMime,
    isTiffMime,
    metafileToDataUrl: metafileInFrame,
    tiffToPngDataUrl: picture => drawing?.tiffToPngDataUrl(picture) ?? null,
  };
  const opened = await openDocx(bytes, { openArchive: openZipInPage, rasteriser });
  if (opened.context.zip.paths.some(path => /\/media\/(?!.*\.(?:png|jpe?g|gif)$)/i.test(path)))
    drawing = await import("../../../../main/metafile/index.ts");
  return opened;
}

/** A section's properties stand in its last paragraph, those of the last section behind it. */
function documentOf(blocks: readonly Node[], reader: BlockReader, lastSectPr: string): Node {
  const sections: Node[] = [];
  let start = 0;
  for (const [index, block] of blocks.entries()) {
    const sectPr = reader.paragraphs.get(block.attrs.at)?.sectPr;
    if (!sectPr) continue;
    sections.push(nodes.section.create({ sectPr }, blocks.slice(start, index + 1)));
    start = index + 1;
  }
  sections.push(nodes.section.create({ sectPr: lastSectPr }, reader.filled(blocks.slice(start))));
  return nodes.doc.create(null, sections);
}
