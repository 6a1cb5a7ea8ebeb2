/** Stamps, notes and fields on a page of which only a part goes on to show. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import {
  dictAt,
  entriesAt,
  nameOf,
  numbersAt,
  PDFDict,
  PDFNumber,
  type PDFObject,
  type PDFPage,
  PDFStream,
} from "../../common/pdf/index.ts";
import { boundsOf, boxThrough, common, inverse, isSameRect } from "../geometry.ts";
import { drawnBox, matrixOf } from "../objects/annotations.ts";

const hidden = 2;
const popup = nameOf("Popup");

/** What lies outside the area is hidden, and what reaches out of it is cut off at its edge. */
export function cutAnnotations({ node }: PDFPage, area: PdfRect): void {
  for (const entry of entriesAt(node, "Annots")) {
    const annotation = node.context.lookup(entry);
    // The window of a note may open beside the page.
    if (!(annotation instanceof PDFDict) || annotation.lookup(nameOf("Subtype")) === popup)
      continue;
    const place = boundsOf(numbersAt(annotation, "Rect"));
    const left = common(place, area);
    if (!left) hide(annotation);
    else if (!isSameRect(left, place)) cut(annotation, place, left);
  }
}

function hide(annotation: PDFDict): void {
  const flags = annotation.lookup(nameOf("F"));
  const others = flags instanceof PDFNumber ? flags.asNumber() : 0;
  annotation.set(nameOf("F"), PDFNumber.of(others | hidden));
}

/** What its readers draw stays whole: they take its size from other entries too. */
function cut(annotation: PDFDict, place: PdfRect, left: PdfRect): void {
  const { context } = annotation;
  const looks = dictAt(annotation, "AP")?.clone();
  if (!looks) return;
  const cutOne = (value: PDFObject): PDFObject => {
    const look = context.lookup(value);
    if (look instanceof PDFStream) return context.register(cutLook(look, place, left));
    if (!(look instanceof PDFDict)) return value;
    const states = look.clone();
    for (const [state, one] of look.entries()) states.set(state, cutOne(one));
    return states;
  };
  for (const [key, value] of looks.entries()) looks.set(key, cutOne(value));
  annotation.set(nameOf("AP"), looks);
  annotation.set(nameOf("Rect"), context.obj(left));
}

/** The same drawing with a smaller box around it. */
function cutLook(look: PDFStream, place: PdfRect, left: PdfRect): PDFStream {
  const [x0, y0, x1, y1] = drawnBox(look);
  const [across, up] = [(x1 - x0) / (place[2] - place[0]), (y1 - y0) / (place[3] - place[1])];
  const [dx, dy] = [x0 - place[0] * across, y0 - place[1] * up];
  const seen = boxThrough([across, 0, 0, up, dx, dy], left);
  const copy = look.clone();
  copy.dict.set(nameOf("BBox"), copy.dict.context.obj(boxThrough(inverse(matrixOf(look)), seen)));
  return copy;
}
