/** The steps of a save that need no engine. */
import type { PdfEditSkip, PdfEdits } from "../../../bridge/records/pdf.ts";
import {
  degrees,
  type PDFDocument,
  type PDFImage,
  type PDFPage,
  type PDFRef,
  pagesOf,
  separateContent,
  setPages,
} from "../../common/pdf/index.ts";
import { isJpeg, pictureBytes } from "../engine/pixels.ts";
import { addOnTop } from "../objects/additions.ts";
import { addDrawingAnnotation, addImageStampAnnotation } from "../objects/drawings.ts";
import { fillFormFields } from "../objects/forms.ts";
import { addMarkupAnnotation } from "../objects/markups.ts";
import { setPdfMetadata } from "../objects/metadata.ts";
import { addNote, dropLonePopups, editNote } from "../objects/notes.ts";
import { storeStaticFormFills } from "../objects/static-fills.ts";
import { savedPageOrder } from "./page-order.ts";

/**
 * Both lists of skips come from addOnTop alone; edits of other kinds leave no trace here when
 * their page is missing.
 */
interface Outcome {
  /** The source indices of the pages that the document holds afterwards. */
  readonly order: number[];
  readonly skippedTextInserts: PdfEditSkip[];
  readonly skippedPictures: PdfEditSkip[];
}

/** Edits of pages that the document lacks are ignored, or skipped where it can be told. */
export async function applyObjectEdits(document: PDFDocument, edits: PdfEdits): Promise<Outcome> {
  // Taken once, before pages are moved or dropped, so a pageIndex means the same page in every
  // step below.
  const pages = pagesOf(document);
  // Pairs each edit with its page. With three pages, an edit for index 7 gives no pair, and a list
  // that is not there counts as empty.
  const placed = <Edit extends { pageIndex: number }>(list: readonly Edit[] = []) =>
    list.flatMap(edit => {
      const page = pages[edit.pageIndex];
      return page ? [[page, edit] as const] : [];
    });
  // Shared by all steps, so a picture used by an edit and a stamp is embedded once.
  const embed = pictureEmbedder(document);

  const { textInserts, imageEdits, stamps } = edits;
  // Must come before anything is drawn on these pages. A page is passed once for each of its
  // edits, not once in all.
  for (const list of [textInserts, imageEdits, stamps])
    for (const [page] of placed<{ pageIndex: number }>(list)) separateContent(page);
  // Gets the full lists instead of pairs, so that edits of missing pages reach it and can be
  // reported as skipped.
  const skips = await addOnTop(pages, textInserts ?? [], imageEdits ?? [], embed);
  for (const [page] of placed(edits.annotDeletes)) dropLonePopups(page);
  if (edits.formValues.length) await fillFormFields(document, edits.formValues);
  // The turn is added to the page's present angle: 270 and 90 give 0. Several turns of one page
  // add up, as each reads the angle anew.
  for (const [page, { delta }] of placed(edits.rotations)) {
    page.setRotation(degrees((page.getRotation().angle + delta) % 360));
  }
  for (const [page, markup] of placed(edits.markups)) addMarkupAnnotation(page, markup);
  const notes = new Map<string, PDFRef>();
  // One after the other, in the order of the list, because later annotations lie above earlier
  // ones.
  for (const [page, drawing] of placed(edits.drawings)) {
    if (drawing.kind === "image")
      addImageStampAnnotation(page, drawing, await embed(drawing.image));
    else if (drawing.kind === "note") addNote(page, drawing, notes);
    else addDrawingAnnotation(page, drawing);
  }
  for (const [page, edit] of placed(edits.noteEdits)) editNote(page, edit);
  for (const [page, { image, rect, opacity = 1 }] of placed(stamps)) {
    // The rect holds two corners, while drawImage wants a size: [10, 20, 110, 70] becomes 100 by
    // 50 at (10, 20).
    const [x, y, right, top] = rect;
    page.drawImage(await embed(image), { x, y, width: right - x, height: top - y, opacity });
  }
  if (edits.metadata) setPdfMetadata(document, edits.metadata);

  const order = savedPageOrder(edits, pages.length);
  // Compared as text, "0,1,2" with "0,1,2"; the pages are set anew only if one was moved or left
  // out.
  if (String(order) !== String([...pages.keys()])) {
    await document.flush();
    setPages(
      document,
      order.map(index => pages[index] as PDFPage),
    );
  }
  // By now a page's place may differ from its source index, so the order goes along: [2, 0] means
  // that source page 2 comes first.
  if (edits.staticFormFills) storeStaticFormFills(document, edits.staticFormFills, order);
  return { order, ...skips };
}

/** A stamp on every page is one picture in the file. */
function pictureEmbedder(document: PDFDocument) {
  // Strings match by content, byte arrays only as the same object: two equal arrays are embedded
  // twice.
  const embedded = new Map<string | Uint8Array, PDFImage>();
  return async (image: string | Uint8Array): Promise<PDFImage> => {
    // The map is filled only after the embedding, so calls for one picture must be awaited in turn
    // to share it.
    const picture = embedded.get(image) ?? (await embedPicture(document, pictureBytes(image)));
    embedded.set(image, picture);
    return picture;
  };
}

/**
 * Whatever is no JPEG is taken for a PNG; if embedding fails, the rejection passes up through
 * applyObjectEdits.
 */
function embedPicture(document: PDFDocument, bytes: Uint8Array): Promise<PDFImage> {
  return isJpeg(bytes) ? document.embedJpg(bytes) : document.embedPng(bytes);
}
