import type { DocxReadContext } from "../context.ts";
import type { AnchoredBoxOptions } from "../drawings/box-reading.ts";
import { stripInkDrawings } from "../drawings/ink.ts";
import type { AnchoredBox, BlockContent } from "../model/index.ts";
import { currentText } from "../text/merge-runs.ts";
import { buildParagraphBlock } from "../text/paragraph.ts";
import { hasPageBreak, stripTextBoxContent, withoutFallbacks } from "../xml/raw.ts";
import { hasText } from "../xml/raw-text.ts";

/** A paragraph of the body, in the forms that the rules for its kind look at. */
export interface ParagraphSource {
  readonly context: DocxReadContext;
  readonly written: string;
  /** Without fallbacks and ink. */
  readonly xml: string;
  /** Without the text of its boxes too. */
  readonly own: string;
  readonly hasText: boolean;
  readonly hasOwnText: boolean;
  /** The page that it lies on. */
  readonly page: AnchoredBoxOptions;
}

/** Where a block stands: its place among the blocks, and in the main part. */
export interface BlockPlace {
  readonly index: number;
  readonly start: number;
}

export function paragraphSource(
  written: string,
  { index, start }: BlockPlace,
  context: DocxReadContext,
): ParagraphSource {
  const xml = stripInkDrawings(withoutFallbacks(written));
  const own = stripTextBoxContent(xml);
  const firstPage = index > 0 && start < (context.firstPageBreakAt ?? Number.POSITIVE_INFINITY);
  return {
    context,
    written,
    xml,
    own,
    hasText: hasText(xml),
    hasOwnText: hasText(own),
    page: { section: context.sectionAt(start), firstPage },
  };
}

export function loadMedia({ context, xml }: ParagraphSource): Promise<void> {
  return context.pictures.addMediaForXml(context.rels, xml, context.mediaByRid);
}

/** The paragraph as text, with its pictures in its runs. */
export async function withInlinePictures(source: ParagraphSource): Promise<BlockContent> {
  await loadMedia(source);
  return buildParagraphBlock(source.written, source.context, true);
}

export function linesOfBoxes(boxes: readonly AnchoredBox[] = []): string[] {
  return boxes.flatMap(({ paras }) => paras.map(({ runs }) => currentText(runs)));
}

/** A paragraph whose content is its boxes; `ownLines` are its words that none of them holds. */
export function textBoxBlock(
  { own }: ParagraphSource,
  textboxes: AnchoredBox[],
  ownLines: readonly string[] = [],
): BlockContent {
  return {
    type: "passthrough",
    label: "Text box",
    previewText: [...ownLines, ...linesOfBoxes(textboxes)].join("\n"),
    textboxes,
    fieldDisplay: hasPageBreak(own) ? { kind: "pageBreak" } : undefined,
  };
}

export function imageBlock(imageDataUrl: string, placement: Partial<BlockContent>): BlockContent {
  return { type: "image", label: "Image", imageDataUrl, ...placement };
}

export function drawingObject(fields: Partial<BlockContent>): BlockContent {
  return { type: "passthrough", label: "Drawing object", ...fields };
}
