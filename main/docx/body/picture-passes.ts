/** What can be said of pictures only when all blocks stand. Both change the blocks. */
import type { DocxBlock } from "../model/index.ts";
import { indexOfTag } from "../xml/raw.ts";
import { hasText } from "../xml/raw-text.ts";

const greatestZOrder = 10_000;

/** Counts the pictures anew from 0, in their order, when some program gave them numbers that a page cannot stack by. */
export function normaliseImageZOrder(blocks: readonly DocxBlock[]): void {
  const orderOf = ({ imageZOrder = 0 }: DocxBlock) => imageZOrder;
  const stacked = blocks.filter(orderOf);
  if (stacked.every(block => Math.abs(orderOf(block)) <= greatestZOrder)) return;
  for (const [i, block] of stacked.sort((a, b) => orderOf(a) - orderOf(b)).entries()) {
    if (i === 0) delete block.imageZOrder;
    else block.imageZOrder = i;
    block.imageZOrderNormalized = true;
  }
}

/** A picture block has no runs to carry a break of the page that stands before the picture. */
export function markImagePageBreaks(blocks: readonly DocxBlock[]): void {
  for (const block of blocks.filter(({ type }) => type === "image")) {
    const leading = block.originalXml.slice(
      0,
      indexOfTag(block.originalXml, "w:drawing|w:pict|w:object"),
    );
    const pageBreak = leading.search(/<w:br\s[^<>]*w:type="page"/);
    if (pageBreak >= 0 && !hasText(leading.slice(0, pageBreak)))
      block.format = { ...block.format, pageBreakBefore: true };
  }
}
