import type { DocxReadContext } from "../context.ts";
import type { AnchoredBox, DocxSection } from "../model/index.ts";
import { hasTableOrControlChild, readTextBoxParagraphs } from "../text/text-box.ts";
import { collectElements, collectOutermostElements, type XmlElement } from "../xml/nodes.ts";
import { flag } from "../xml/values.ts";

export interface AnchoredBoxOptions {
  /** Shapes without text, and lines, are boxes too. */
  readonly shapes?: boolean;
  readonly pictures?: boolean;
  readonly section?: DocxSection;
  /** The paragraph lies on the first page, so a place on the page is known. */
  readonly firstPage?: boolean;
}

/** What the readers of one paragraph's boxes share. */
export interface BoxReading {
  readonly context: DocxReadContext;
  readonly options: AnchoredBoxOptions;
  /** Text flows around some line of the paragraph: then every line is a box. */
  readonly wrappedConnector: boolean;
  /** How many outermost texts of boxes have been met. */
  textCount: number;
}

export const noInsets = {
  insetLeftPx: 0,
  insetTopPx: 0,
  insetRightPx: 0,
  insetBottomPx: 0,
} as const;

/** A drawing lower than this is a rule, and no box. */
export const SHAPE_RULE_HEIGHT_EMU = 130_000;

/** The text of a shape, counted among those of its paragraph; nothing when it has none. */
export function readBoxText(
  shape: XmlElement,
  reading: BoxReading,
  nested: boolean,
): AnchoredBox | undefined {
  const contents = collectElements(shape, "w:txbxContent");
  if (contents.length === 0) return undefined;
  const outermost = collectOutermostElements(shape, "w:txbxContent");
  const txbxIndex = nested ? undefined : reading.textCount;
  if (!nested) reading.textCount += outermost.length;
  return {
    // A box inside this one is met later, and shows its text itself.
    paras: outermost.flatMap(content => readTextBoxParagraphs(content, reading.context)),
    readOnly: flag(
      nested || contents.length > outermost.length || contents.some(hasTableOrControlChild),
    ),
    txbxIndex,
  };
}

export function hasRuns({ paras }: AnchoredBox): boolean {
  return paras.some(({ runs }) => runs.length > 0);
}
