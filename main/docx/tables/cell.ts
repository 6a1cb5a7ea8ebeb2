/*
 * Reads one table cell into its plain text, its rich paragraphs and its properties. Shapes and
 * text boxes are first lifted out of each paragraph, and everything read afterwards uses what is
 * left, so text of a lifted box is not also counted as cell text. Nested tables go to a callback.
 * Boxes and tables are kept in lists of their own, each beside a list of anchors that tells where
 * among the paragraphs they stood.
 */
import type { DocxReadContext } from "../context.ts";
import { readAnchoredBoxes } from "../drawings/anchored-boxes.ts";
import type { AnchoredBox, DocxTable, DocxTableCell, DocxTableCellPara } from "../model/index.ts";
import { resolveNumPr } from "../text/lists-and-headings.ts";
import { emptyParagraphFont } from "../text/paragraph-format.ts";
import { readRevisionMark } from "../text/revisions.ts";
import { readRunColor } from "../text/run-properties.ts";
import { readInnerParagraph } from "../text/text-box.ts";
import {
  childrenNamed,
  collectElements,
  findThroughContentControls,
  firstChild,
  isOn,
  type Maybe,
  serializeNode,
  textContent,
  tryParseXml,
  valOf,
  walk,
  type XmlElement,
} from "../xml/nodes.ts";
import { hasTag, withoutElements, withoutFallbacks } from "../xml/raw.ts";
import { defined, flag, lookup, oneOf, some } from "../xml/values.ts";
import { gridSpanOf } from "./grid.ts";
import { mergeBorderElements, readCellMargins, shadingToFill } from "./properties.ts";

/**
 * The variants ending in V are treated like the plain directions.
 */
const textDirections = { tbRl: "tbRl", tbRlV: "tbRl", btLr: "btLr", btLrV: "btLr" } as const;
const gaps = { "w:tab": "\t", "w:ptab": "\t", "w:br": "\n", "w:cr": "\n" };

/** One `w:tc`. The tables in it are read by `readNested`. */
export function readTableCell(
  element: XmlElement,
  context: DocxReadContext,
  readNested: (table: XmlElement) => DocxTable | undefined,
): DocxTableCell {
  // Its length while the loop runs serves as the anchor, so a paragraph must be pushed only after
  // its boxes are recorded.
  const paragraphs: XmlElement[] = [];
  const boxes: [AnchoredBox, anchor: number][] = [];
  const tables: [DocxTable, anchor: number][] = [];
  for (const child of findThroughContentControls(element, "w:p", "w:tbl")) {
    if (child.name === "w:tbl") {
      const table = readNested(child);
      // The anchor is the number of paragraphs before the table: one that follows two paragraphs
      // gets 2. A table that the callback gives up on leaves no trace in either list.
      if (table) tables.push([table, paragraphs.length]);
      continue;
    }
    const lifted = liftBoxes(child, context);
    for (const box of lifted?.boxes ?? []) boxes.push([box, paragraphs.length]);
    // If the paragraph had no boxes, or what is left of it cannot be parsed again, the original
    // element is used, so no paragraph is lost and the indexes still fit.
    paragraphs.push(lifted?.rest ?? child);
  }
  const tcPr = firstChild(element, "w:tcPr");
  const paras = paragraphs.map(allTextOf);
  // Only runs directly under the paragraph count towards the cell's bold and colour; those inside
  // a hyperlink, for example, do not.
  const runs = paragraphs.flatMap(paragraph => childrenNamed(paragraph, "w:r"));
  const span = gridSpanOf(element);
  // Paragraphs without text have no say, so a centred line followed by an empty, unaligned
  // paragraph still makes a centred cell.
  const alignments = paragraphs
    .filter((_, i) => paras[i])
    .map(paragraph => valOf(firstChild(paragraph, "w:pPr"), "w:jc"));
  // Each anchor list is built from the same pairs as its item list, so the two match index by
  // index. Bold and colour are set for the cell only if its runs agree, and runs without text are
  // left out for the colour but not for bold.
  return defined<DocxTableCell>({
    paras,
    colSpan: span > 1 ? span : undefined,
    vMerge: mergeOf(tcPr, "w:vMerge"),
    fill: shadingToFill(firstChild(tcPr, "w:shd")),
    vAlign: oneOf(valOf(tcPr, "w:vAlign"), "top", "center", "bottom"),
    cellMarTwips: readCellMargins(firstChild(tcPr, "w:tcMar")),
    textDirection: lookup(textDirections, valOf(tcPr, "w:textDirection")),
    hMerge: mergeOf(tcPr, "w:hMerge"),
    borders: mergeBorderElements(tcPr, "w:tcBorders", false),
    cellRevision: readRevisionMark(tcPr, "w:cellIns", "w:cellDel"),
    anchoredBoxes: some(boxes.map(([box]) => box)),
    anchoredBoxAnchors: some(boxes.map(([, anchor]) => anchor)),
    align: oneOf(shared(alignments), "center", "right", "left", "justify"),
    richParas: paragraphs.map(paragraph => readCellParagraph(paragraph, context)),
    nestedTables: some(tables.map(([table]) => table)),
    nestedTableAnchors: some(tables.map(([, anchor]) => anchor)),
    bold: flag(shared(runs.map(run => isOn(firstChild(run, "w:rPr"), "w:b")))),
    color: shared(
      runs
        .filter(textContent)
        .map(run => readRunColor(firstChild(run, "w:rPr"), context.themeColors)),
    ),
  });
}

/** The value that all have, if they do. */
function shared<T>(values: readonly T[]): T | undefined {
  // An empty list gives undefined, and so does a single differing value: "center" beside a
  // paragraph without alignment is no shared alignment.
  return values.every(value => value === values[0]) ? values[0] : undefined;
}

function mergeOf(tcPr: Maybe, name: string): "restart" | "continue" | undefined {
  // The element without a value means "continue", as in a bare `w:vMerge`; undefined is left for a
  // cell that has no such element.
  return firstChild(tcPr, name) && (valOf(tcPr, name) === "restart" ? "restart" : "continue");
}

/** All text below a paragraph, with white space for its tabs and breaks. */
export function allTextOf(paragraph: XmlElement): string {
  let text = "";
  walk(paragraph, node => {
    text += typeof node === "string" ? node : (lookup(gaps, node.name) ?? "");
    // The return value says whether to go down into the node. Properties are skipped because tab
    // stops in `w:pPr` are also called `w:tab` and would add tabs that are not in the text.
    return typeof node !== "string" && node.name !== "w:pPr" && node.name !== "w:rPr";
  });
  return text;
}

function readCellParagraph(paragraph: XmlElement, context: DocxReadContext): DocxTableCellPara {
  const result: DocxTableCellPara = readInnerParagraph(paragraph, context, true);
  const list = resolveNumPr(context, firstChild(paragraph, "w:pPr"));
  if (list) result.list = list;
  // A paragraph without runs has no run to take a font from, so the font fields of the empty
  // paragraph are added, and they win over fields of the same name.
  return result.runs.length > 0 ? result : { ...result, ...emptyParagraphFont(paragraph) };
}

/** The shapes and text boxes of a paragraph, and the paragraph without them; its pictures stay in it. */
function liftBoxes(
  paragraph: XmlElement,
  context: DocxReadContext,
): { boxes: AnchoredBox[]; rest: Maybe } | undefined {
  // Most of the work below is turning XML into text and back, so paragraphs without drawings leave
  // here.
  if (collectElements(paragraph, "w:drawing", "w:pict").length === 0) return undefined;
  // A shape is often written twice, once as a drawing and once as a fallback for older readers.
  // Without this step it could be read as two boxes.
  const xml = withoutFallbacks(serializeNode(paragraph));
  const boxes = hasTag(xml, "wp:anchor|w:pict|w:txbxContent")
    ? readAnchoredBoxes(xml, context, { shapes: true })
    : [];
  if (boxes.length === 0) return undefined;
  // A drawing that holds a picture is kept in the paragraph even if it is anchored, so that it is
  // still read with the runs.
  const isBox = (drawing: string) =>
    hasTag(drawing, "wp:anchor|w:txbxContent") && !hasTag(drawing, "pic:pic");
  // An older `w:pict` is taken out only if it holds a text box; others stay in the paragraph.
  const rest = withoutElements(withoutElements(xml, "w:drawing", isBox), "w:pict", pict =>
    hasTag(pict, "w:txbxContent"),
  );
  return { boxes, rest: tryParseXml(rest) };
}
