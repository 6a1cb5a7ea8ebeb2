/*
 * Walks the body of the main part and builds two lists in step: `blocks[i]` is the content and
 * `elements[i]` its place in the text. Elements are classified one after another, because each is
 * told its index, which is the number of blocks before it. A content control with several blocks
 * is split into one piece for each. Three passes over the whole list follow, since they need all
 * blocks to be there.
 */
import type { DocxReadContext } from "../context.ts";
import type { BlockContent, BodyElement, DocxBlock } from "../model/index.ts";
import { labelTocLines } from "../numbering/labels.ts";
import { classifyBlock } from "./classify.ts";
import { blocksIn, labelOfControl, readSdtProperties } from "./content-controls.ts";
import { markImagePageBreaks, normaliseImageZOrder } from "./picture-passes.ts";
import { findBody, scanBody } from "./scan.ts";

/** After so many milliseconds of work, others get their turn. */
const longestTurn = 20;

export interface Body {
  readonly blocks: DocxBlock[];
  /** Where each block stands in the main part. */
  readonly elements: BodyElement[];
  /**
   * From the start of the first block to the end of the last; both are the start of the body when
   * there are no blocks.
   */
  readonly innerStart: number;
  readonly innerEnd: number;
}

/** The blocks of the main part, in their order. */
export async function readBody(documentXml: string, context: DocxReadContext): Promise<Body> {
  const blocks: DocxBlock[] = [];
  const elements: BodyElement[] = [];
  let turnStart = performance.now();
  const add = async (element: BodyElement, content: BlockContent) => {
    const docxIndex = blocks.length;
    blocks.push({
      id: `b${docxIndex}`,
      docxIndex,
      originalXml: documentXml.slice(element.start, element.end),
      ...content,
    });
    elements.push(element);
    // The clock starts again only after the pause, so time spent by others is not counted as work.
    if (performance.now() - turnStart < longestTurn) return;
    await new Promise(resolve => setTimeout(resolve));
    turnStart = performance.now();
  };
  // `blocks.length` is the index of the coming block only while nothing has been added for it, so
  // this must run before `add`.
  const classify = ({ name, start, end }: BodyElement) =>
    classifyBlock(name, documentXml.slice(start, end), { index: blocks.length, start }, context);

  const bodyStart = findBody(documentXml);
  // Counts only controls that were split; the pieces of one control carry the same number.
  let group = 0;
  for (const element of scanBody(documentXml, bodyStart)) {
    const pieces = element.name === "w:sdt" ? splitBlockSdt(documentXml, element, group) : [];
    if (pieces.length === 0) await add(element, await classify(element));
    else group++;
    // The block keeps the XML of its whole share, but only the child in it is classified.
    for (const { share, child, sdtShell } of pieces)
      await add(share, { label: labelOfControl(sdtShell), ...(await classify(child)), sdtShell });
  }
  labelTocLines(blocks, context.numbering);
  normaliseImageZOrder(blocks);
  markImagePageBreaks(blocks);
  return {
    blocks,
    elements,
    innerStart: elements[0]?.start ?? bodyStart,
    innerEnd: elements.at(-1)?.end ?? bodyStart,
  };
}

/** Shares the text of a content control out among its blocks, without a gap; no pieces unless there are several. */
function splitBlockSdt(documentXml: string, control: BodyElement, group: number) {
  const xml = documentXml.slice(control.start, control.end);
  // `blocksIn` counts from the start of the control, so its places are moved to those of the main
  // part.
  const children = blocksIn(xml).map(({ name, start, end }) => ({
    name,
    start: control.start + start,
    end: control.start + end,
  }));
  // A control with one block or none is left to `classifyBlock`, which reads its shell itself.
  if (children.length < 2) return [];
  const properties = readSdtProperties(xml);
  // With a control at 100 to 200 and children at 120 to 150 and 155 to 180, the shares are 100 to
  // 155 and 155 to 200. The text from 150 to 155 goes into the first piece's `closeXml`, and the
  // second piece's `openXml` is empty.
  return children.map((child, i) => {
    const start = i === 0 ? control.start : child.start;
    const end = children[i + 1]?.start ?? control.end;
    const sdtShell = {
      ...properties,
      openXml: documentXml.slice(start, child.start),
      closeXml: documentXml.slice(child.end, end),
      group,
    };
    return { share: { name: child.name, start, end }, child, sdtShell };
  });
}
