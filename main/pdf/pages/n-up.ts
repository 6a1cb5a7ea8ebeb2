/*
 * Puts several pages on each sheet of a new document. Each page becomes a form that holds its
 * content with the looks of its visible annotations on top. `drawing` fits forms into boxes at
 * both levels: annotations onto a page, then pages into the cells of a sheet. Sheets are built
 * inside the source, where the forms' objects live, and `documentOf` copies them out at the end,
 * so the source gains objects on the way.
 */
import { deflateSync } from "node:zlib";
import type { NUpOptions, PdfRect } from "../../../bridge/records/pdf.ts";
import { Failure } from "../../common/failures.ts";
import {
  contentOf,
  dictAt,
  entriesAt,
  nameOf,
  numbersAt,
  PDFDict,
  type PDFDocument,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFPage,
  PDFStream,
  pagesOf,
} from "../../common/pdf/index.ts";
import { boundsOf, common, textInsertAxes } from "../geometry.ts";
import { drawnBox, rotationOf } from "../objects/annotations.ts";
import { documentOf } from "./arrange.ts";
import { boxOf, nUpGrid } from "./boxes.ts";

/** A form, and the box that it is fitted into. */
type Placed = readonly [form: PDFStream, box: PdfRect];

/**
 * Bits of an annotation's F entry, Hidden and NoView; either one keeps it off the sheet.
 */
const hiddenOrUnseen = 2 | 32;

/** A new document with several pages on each sheet, as they show: cropped, turned, and with their annotations. */
export async function mergePagesNUp(
  source: PDFDocument,
  options: NUpOptions,
): Promise<PDFDocument> {
  const { perSheet, direction, separator } = options;
  const pages = pagesOf(source);
  if (!pages[0]) throw new Failure("DAMAGED", "pdf: the file has no pages");
  const [, , across, up] = boxOf(pages[0], "MediaBox");
  // Two upright pages fit side by side on a sheet lying down: 600 by 800 gives 800 by 600, with
  // cells of 400 by 600.
  const [width, height] = perSheet === 2 ? [up, across] : [across, up];
  const { cols, rows } = nUpGrid(perSheet);
  const [cw, ch] = [width / cols, height / rows];

  const inCell = (page: PDFPage, i: number): Placed => {
    const [col, row] =
      direction === "horizontal"
        ? [i % cols, Math.floor(i / cols)]
        : [Math.floor(i / rows), i % rows];
    const form = formOf(page);
    const [x0, y0, x1, y1] = drawnBox(form);
    // Half the scale, because the box grows from the cell's centre both ways: 600 by 800 in a cell
    // of 300 by 400 gives 0.25, so it reaches 150 and 200 from there. Row 0 is at the top, while y
    // counts from the bottom.
    const s = Math.min(cw / (x1 - x0), ch / (y1 - y0)) / 2;
    const [cx, cy] = [(col + 0.5) * cw, height - (row + 0.5) * ch];
    return [form, [cx - (x1 - x0) * s, cy - (y1 - y0) * s, cx + (x1 - x0) * s, cy + (y1 - y0) * s]];
  };
  const inner = (count: number) => Array.from({ length: count - 1 }, (_, i) => i + 1);
  const lines = [
    "0.75 w 0.62 0.62 0.62 RG",
    ...inner(cols).map(i => `${i * cw} 0 m ${i * cw} ${height} l S`),
    ...inner(rows).map(i => `0 ${i * ch} m ${width} ${i * ch} l S`),
  ];

  const sheets = Array.from({ length: Math.ceil(pages.length / perSheet) }, (_, index) => {
    const { content, Resources } = drawing(
      pages.slice(index * perSheet, (index + 1) * perSheet).map(inCell),
    );
    const sheet = PDFPage.create(source);
    const { context } = source;
    const operators = [...content, ...(separator === true ? lines : [])].join("\n");
    const stream = context.stream(deflateSync(operators), { Filter: "FlateDecode" });
    sheet.setMediaBox(0, 0, width, height);
    sheet.node.set(nameOf("Resources"), context.obj(Resources));
    sheet.node.set(nameOf("Contents"), context.register(stream));
    return sheet;
  });
  return documentOf(sheets);
}

function formOf(page: PDFPage): PDFStream {
  const { context } = page.doc;
  const [x, y, width, height] = boxOf(page, "CropBox");
  const BBox: PdfRect = [x, y, x + width, y + height];
  const form = { Type: "XObject", Subtype: "Form", BBox };
  const [Resources, Group] = ["Resources", "Group"].map(key => page.node.get(nameOf(key)));
  // The library's own way to pack takes several times as long.
  const packed = deflateSync(contentOf(page));
  const plain = context.stream(packed, { ...form, Resources, Group, Filter: "FlateDecode" });
  // The page's content keeps its own Resources in a form of its own, so its names cannot clash
  // with F0, F1 and so on here.
  const whole = drawing([
    [plain, BBox],
    ...entriesAt(page.node, "Annots")
      .flatMap(entry => lookOf(context.lookup(entry)))
      .filter(([, place]) => common(place, BBox)),
  ]);
  // The sheet is not turned, so the form has to be. It needs no shift, as `drawing` starts from
  // where the turned box lies.
  const Matrix = [...textInsertAxes(-rotationOf(page)), 0, 0];
  return context.stream(whole.content.join("\n"), { ...form, Matrix, Resources: whole.Resources });
}

function lookOf(annotation: PDFObject | undefined): Placed[] {
  if (!(annotation instanceof PDFDict)) return [];
  const [flags, state] = ["F", "AS"].map(key => annotation.lookup(nameOf(key)));
  if (flags instanceof PDFNumber && flags.asNumber() & hiddenOrUnseen) return [];
  const normal = dictAt(annotation, "AP")?.lookup(nameOf("N"));
  // A checkbox has one look for each state, and AS names the current one.
  const form =
    normal instanceof PDFDict && state instanceof PDFName ? normal.lookup(state) : normal;
  if (!(form instanceof PDFStream)) return [];
  form.dict.set(nameOf("Subtype"), nameOf("Form"));
  return [[form, boundsOf(numbersAt(annotation, "Rect"))]];
}

function drawing(forms: readonly Placed[]) {
  const XObject: Record<string, PDFObject> = {};
  const content = forms.flatMap(([form, [left, bottom, right, top]], index) => {
    const [x0, y0, x1, y1] = drawnBox(form);
    const [sx, sy] = [(right - left) / (x1 - x0), (top - bottom) / (y1 - y0)];
    // Scales, then moves the form's corner onto the box's: 100 to 200 into 10 to 60 gives 0.5 and
    // -40.
    const matrix = [sx, 0, 0, sy, left - sx * x0, bottom - sy * y0];
    // A form without width or height divides by zero; it is left out and the others still draw.
    if (!matrix.every(Number.isFinite)) return [];
    XObject[`F${index}`] = form.dict.context.register(form);
    return `q ${matrix.map(value => value.toFixed(5)).join(" ")} cm /F${index} Do Q`;
  });
  return { content, Resources: { XObject } };
}
