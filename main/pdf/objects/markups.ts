/*
 * Adds a highlight, underline or strikeout to a page as an annotation that brings its own drawing.
 * The quads give the box around it and, one by one, the filled rectangles or stroked lines inside.
 * Rect and BBox are the same box, so the drawing stays in page coordinates.
 */
import type { PdfMarkup } from "../../../bridge/records/pdf.ts";
import type { PDFPage } from "../../common/pdf/index.ts";
import { boundsOf, markupStroke } from "../geometry.ts";
import { appearance, appendPageAnnotation, operators, rotationOf } from "./annotations.ts";

const subtypes = { highlight: "Highlight", underline: "Underline", strikeout: "StrikeOut" };
/** The colour multiplies with the text below it. */
const multiplying = { ExtGState: { GsM: { Type: "ExtGState", BM: "Multiply", ca: 1 } } };

export function addMarkupAnnotation(page: PDFPage, markup: PdfMarkup): void {
  const points = markup.quads.flat();
  const box = boundsOf(points);
  // `/GsM gs` is written for highlights alone; its name must match the key in `multiplying`.
  const Resources = markup.type === "highlight" ? multiplying : {};
  appendPageAnnotation(page, {
    Subtype: subtypes[markup.type],
    Rect: box,
    QuadPoints: points,
    C: markup.color,
    AP: appearance(page, markupAppearance(markup, rotationOf(page)), { BBox: box, Resources }),
  });
}

function markupAppearance({ type, quads, color }: PdfMarkup, rotation: number): string[] {
  const boxes = quads.map(boundsOf);
  if (type === "highlight") {
    // `re` wants a size, not a second corner: 10, 20, 110, 32 becomes 10 20 100 12.
    const fills = boxes.map(([x0, y0, x1, y1]) => operators(x0, y0, x1 - x0, y1 - y0, "re f"));
    return ["/GsM gs", `${color.join(" ")} rg`, ...fills];
  }
  const strokes = boxes.flatMap(box => {
    const { line, width } = markupStroke(box, type, rotation);
    return [operators(width, "w"), operators(line[0], line[1], "m", line[2], line[3], "l S")];
  });
  return [`${color.join(" ")} RG`, ...strokes];
}
