/** What all new annotations share. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import {
  entriesAt,
  nameOf,
  numbersAt,
  PDFHexString,
  type PDFPage,
  type PDFRef,
  type PDFStream,
} from "../../common/pdf/index.ts";
import { toHundredths } from "../../common/values.ts";
import { boundsOf, boxThrough, type Matrix, normalAngle } from "../geometry.ts";
import { signedFieldText } from "../signed-field.ts";

type Entries = NonNullable<Parameters<PDFPage["doc"]["context"]["stream"]>[1]>;

const forPrinting = 4;

/** One line of a content stream; its numbers are rounded. */
export function operators(...words: (number | string)[]): string {
  return words.map(word => (typeof word === "number" ? toHundredths(word) : word)).join(" ");
}

export function rotationOf(page: PDFPage): number {
  return normalAngle(page.getRotation().angle);
}

/** The entry that makes every reader draw an annotation with these lines. */
export function appearance(page: PDFPage, lines: readonly string[], entries: Entries): Entries {
  const { context } = page.doc;
  const form = context.stream(lines.join("\n"), { Type: "XObject", Subtype: "Form", ...entries });
  return { N: context.register(form) };
}

/** From a drawing's own space into that of its box. */
export function matrixOf({ dict }: PDFStream): Matrix {
  const matrix = numbersAt(dict, "Matrix");
  return matrix.length === 6 ? (matrix as Matrix) : [1, 0, 0, 1, 0, 0];
}

/** Where a drawing lies by its own account. Readers stretch this box over the place that it has on a page. */
export function drawnBox(drawing: PDFStream): PdfRect {
  return boxThrough(matrixOf(drawing), boundsOf(numbersAt(drawing.dict, "BBox")));
}

export function appendPageAnnotation(page: PDFPage, entries: Entries, author?: string): PDFRef {
  const { context } = page.doc;
  const T = PDFHexString.fromText(author || "Dunmo");
  const ref = context.register(
    context.obj({ Type: "Annot", P: page.ref, F: forPrinting, T, ...entries }),
  );
  // A new list: several pages may share the old one.
  page.node.set(nameOf("Annots"), context.obj([...entriesAt(page.node, "Annots"), ref]));
  return ref;
}

/** The entries that mark a drawing as what was signed in a form's field. */
export function signatureField(name: string | undefined): Entries {
  if (!name) return {};
  return {
    DunmoFormField: PDFHexString.fromText(name),
    Contents: PDFHexString.fromText(signedFieldText(name)),
  };
}
