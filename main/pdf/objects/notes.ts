import type { PdfDrawing, PdfNoteEdit, PdfSavedNote } from "../../../bridge/records/pdf.ts";
import {
  dictAt,
  entriesAt,
  nameOf,
  numbersAt,
  PDFDict,
  PDFHexString,
  type PDFPage,
  PDFRef,
  PDFString,
  textAt,
} from "../../common/pdf/index.ts";
import { toHundredths } from "../../common/values.ts";
import { boundsOf } from "../geometry.ts";
import { appendPageAnnotation } from "./annotations.ts";

/** `added` holds the notes of this save by their local ids, so that one can answer another. */
export function addNote(
  page: PDFPage,
  note: Extract<PdfDrawing, { kind: "note" }>,
  added: Map<string, PDFRef>,
): void {
  const [x, y] = note.at;
  const date = PDFString.of(pdfDateString(note.createdMs ?? Date.now()));
  const answered = note.replyToLocalId
    ? added.get(note.replyToLocalId)
    : note.replyToSaved && findNoteAnnotation(page, note.replyToSaved);
  const entries = {
    Subtype: "Text",
    Name: "Comment",
    Rect: [x, y - 18, x + 20, y].map(toHundredths),
    C: note.color,
    Contents: PDFHexString.fromText(note.contents),
    CreationDate: date,
    M: date,
    ...(answered && { IRT: answered, RT: "R" }),
  };
  const ref = appendPageAnnotation(page, entries, note.author);
  if (note.localId) added.set(note.localId, ref);
}

/** A note that is not found is left alone. */
export function editNote(page: PDFPage, edit: PdfNoteEdit): void {
  const ref = findNoteAnnotation(page, { ...edit, contents: edit.oldContents });
  if (!ref) return;
  const note = page.doc.context.lookup(ref, PDFDict);
  note.set(nameOf("Contents"), PDFHexString.fromText(edit.contents));
  note.set(nameOf("M"), PDFString.of(pdfDateString(Date.now())));
  // Readers prefer the text with formatting, which still says the old thing.
  note.delete(nameOf("RC"));
}

/** Removes the pop-up windows whose annotations have left the page. */
export function dropLonePopups({ node, doc: { context } }: PDFPage): void {
  const entries = entriesAt(node, "Annots");
  const all = entries.map(entry => context.lookup(entry));
  const dicts = all.filter(annotation => annotation instanceof PDFDict);
  const isLone = (popup: unknown) =>
    popup instanceof PDFDict &&
    popup.lookup(nameOf("Subtype")) === nameOf("Popup") &&
    !dicts.some(one => dictAt(one, "Popup") === popup || dictAt(popup, "Parent") === one);
  node.set(nameOf("Annots"), context.obj(entries.filter((_, index) => !isLone(all[index]))));
}

/** By its top left corner and its text; among equals the one with its object number. */
function findNoteAnnotation(page: PDFPage, wanted: PdfSavedNote): PDFRef | undefined {
  const [left, , , top] = boundsOf(wanted.rect);
  const refs = entriesAt(page.node, "Annots").filter(entry => entry instanceof PDFRef);
  const matches = refs.filter(ref => {
    const note = page.doc.context.lookup(ref);
    if (!(note instanceof PDFDict) || note.lookup(nameOf("Subtype")) !== nameOf("Text"))
      return false;
    const [x0, , , y1] = boundsOf(numbersAt(note, "Rect"));
    const isThere = Math.abs(x0 - left) <= 2 && Math.abs(y1 - top) <= 2;
    return isThere && textAt(note, "Contents") === wanted.contents;
  });
  return matches.find(ref => ref.objectNumber === wanted.objNum) ?? matches[0];
}

/** Local time with its distance from UTC. */
function pdfDateString(ms: number): string {
  const ahead = -new Date(ms).getTimezoneOffset();
  const digits = (time: number) => new Date(time).toISOString().replace(/\D/g, "");
  const offset = digits(Math.abs(ahead) * 60_000);
  const local = digits(ms + ahead * 60_000).slice(0, 14);
  return `D:${local}${ahead < 0 ? "-" : "+"}${offset.slice(8, 10)}'${offset.slice(10, 12)}'`;
}
