import type { DocxReadContext } from "../context.ts";
import type { AnchoredBox, DocxSection } from "../model/index.ts";
import { hasTableOrControlChild, readTextBoxParagraphs } from "../text/text-box.ts";
import { collectOutermostElements, walk, type XmlElement } from "../xml/nodes.ts";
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

export const vmlBoxShapes = ["v:shape", "v:rect", "v:roundrect"];
const boxShapes = ["wps:wsp", ...vmlBoxShapes];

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
  const contents = ownContents(shape);
  if (contents.length === 0) return undefined;
  const txbxIndex = nested ? undefined : reading.textCount;
  if (!nested) reading.textCount += contents.length;
  const isMoreThanText = (content: XmlElement) =>
    hasTableOrControlChild(content) ||
    collectOutermostElements(content, "w:txbxContent").length > 0;
  return {
    paras: contents.flatMap(content => readTextBoxParagraphs(content, reading.context)),
    readOnly: flag(nested || contents.some(isMoreThanText)),
    txbxIndex,
  };
}

/** A shape inside this one is met later, and shows its text itself. */
function ownContents(shape: XmlElement): XmlElement[] {
  const contents: XmlElement[] = [];
  walk(shape, node => {
    if (typeof node === "string" || boxShapes.includes(node.name)) return false;
    if (node.name !== "w:txbxContent") return true;
    contents.push(node);
    return false;
  });
  return contents;
}

export function hasRuns({ paras }: AnchoredBox): boolean {
  return paras.some(({ runs }) => runs.length > 0);
}
