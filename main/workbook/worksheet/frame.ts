import {
  type Attributes,
  childXml,
  contentOf,
  replaceContent,
  sliceOf,
  splice,
  withAttributes,
} from "../../common/xml/patch.ts";
import { findTag } from "../../common/xml/tags.ts";
import { Refusal } from "../errors.ts";
import { changeChild, isWholePart } from "../package/elements.ts";

// Nearly all of a worksheet's text is its rows. The rest, its frame, is small enough to be searched and
// copied freely, so a writer works on one of the two and never walks through the other.

/** The children of a worksheet, in the order of the standard. */
export const worksheetOrder = [
  "sheetPr",
  "dimension",
  "sheetViews",
  "sheetFormatPr",
  "cols",
  "sheetData",
  "sheetCalcPr",
  "sheetProtection",
  "protectedRanges",
  "scenarios",
  "autoFilter",
  "sortState",
  "dataConsolidate",
  "customSheetViews",
  "mergeCells",
  "phoneticPr",
  "conditionalFormatting",
  "dataValidations",
  "hyperlinks",
  "printOptions",
  "pageMargins",
  "pageSetup",
  "headerFooter",
  "rowBreaks",
  "colBreaks",
  "customProperties",
  "cellWatches",
  "ignoredErrors",
  "smartTags",
  "drawing",
  "legacyDrawing",
  "legacyDrawingHF",
  "drawingHF",
  "picture",
  "oleObjects",
  "controls",
  "webPublishItems",
  "tableParts",
  "extLst",
];

export interface Worksheet {
  /** The worksheet with nothing in its `sheetData`. */
  readonly frame: string;
  /** The content of its `sheetData`. */
  readonly rows: string;
}

function sheetDataOf(xml: string): { start: number; end: number } {
  const tag = findTag(xml, "sheetData");
  if (tag?.kind === "empty") return tag;
  const close = xml.lastIndexOf("</sheetData>");
  if (!tag || close === -1) throw new Refusal("Worksheet has no sheetData element.", "BROKEN_PART");
  return { start: tag.start, end: close + "</sheetData>".length };
}

export function splitWorksheet(xml: string): Worksheet {
  const rows = contentOf(sliceOf(xml, sheetDataOf(xml)));
  if (!isWholePart(xml, "worksheet"))
    throw new Refusal("Worksheet has no closing element.", "BROKEN_PART");
  return { frame: rows === "" ? xml : withRows(xml, ""), rows };
}

export function joinWorksheet({ frame, rows }: Worksheet): string {
  return rows === "" ? frame : withRows(frame, rows);
}

function withRows(xml: string, rows: string): string {
  const span = sheetDataOf(xml);
  return splice(xml, span, replaceContent(sliceOf(xml, span), rows));
}

/** A worksheet with its frame changed. */
export function editFrame(xml: string, change: (frame: string) => string): string {
  const { frame, rows } = splitWorksheet(xml);
  const changed = change(frame);
  return changed === frame ? xml : joinWorksheet({ frame: changed, rows });
}

/** A frame in which an element takes the place of the child of a name; an empty text removes it. */
export function setSheetChild(frame: string, name: string, element: string): string {
  return changeChild(frame, name, worksheetOrder, () => element);
}

/** Whether any of some attributes is to be written, and not only removed. */
export const setsSomething = (attributes: Attributes) =>
  Object.values(attributes).some(value => value !== null && value !== undefined);

/** Sets attributes of a child of the frame, which is made when it is missing and has something to say. */
export function setElementAttributes(frame: string, name: string, attributes: Attributes): string {
  const old = childXml(frame, name);
  if (old === undefined && !setsSomething(attributes)) return frame;
  return setSheetChild(frame, name, withAttributes(old ?? `<${name}/>`, attributes, "last"));
}
