/** Drawings made by hand in the editor: anchored pictures with a name of ours, whose description holds the strokes. */

import { bytesOf } from "../../common/base64.ts";
import { EMU_PER_PX } from "../../common/units.ts";
import type { DocxReadContext } from "../context.ts";
import type { DocxBlock, DocxInk } from "../model/index.ts";
import { attributeIn, elementsIn, withoutElements } from "../xml/raw.ts";
import { readDrawingAnchor } from "./anchor.ts";

const INK_NAME_PREFIX = "pagora-ink";

/** Only a run exactly as the editor writes it is one: any other is a picture that somebody has worked on. */
function isInkRun(run: string): boolean {
  return (
    run.startsWith("<w:r><w:drawing><wp:anchor") &&
    run.endsWith("</wp:anchor></w:drawing></w:r>") &&
    run.includes(`name="${INK_NAME_PREFIX}`)
  );
}

export function stripInkDrawings(xml: string): string {
  return xml.includes(INK_NAME_PREFIX) ? withoutElements(xml, "w:r", isInkRun) : xml;
}

/** The ink of all blocks, in their order. */
export async function readInks(
  blocks: readonly DocxBlock[],
  { pictures, rels }: DocxReadContext,
): Promise<DocxInk[]> {
  const inks: DocxInk[] = [];
  for (const { originalXml, docxIndex } of blocks.filter(block =>
    block.originalXml.includes(INK_NAME_PREFIX),
  ))
    for (const run of elementsIn(originalXml, "w:r").filter(isInkRun)) {
      const anchor = readDrawingAnchor(run);
      const px = (emu = 0) => emu / EMU_PER_PX;
      inks.push({
        anchorIndex: docxIndex,
        offsetXPx: px(anchor?.h.offsetEmu),
        offsetYPx: px(anchor?.v.offsetEmu),
        widthPx: px(anchor?.cx),
        heightPx: px(anchor?.cy),
        dataUrl:
          (await pictures.loadImageByRel(rels, attributeIn(run, "a:blip", "r:embed"))) ?? null,
        payload: decodeInkPayload(attributeIn(run, "wp:docPr", "descr") ?? ""),
      });
    }
  return inks;
}

/** JSON, written plainly or in Base64. */
function decodeInkPayload(description: string): unknown {
  const fromBase64 = () => new TextDecoder().decode(bytesOf(description));
  for (const text of [() => description, fromBase64])
    try {
      return JSON.parse(text());
    } catch {
      // It may be the other form.
    }
  return null;
}
