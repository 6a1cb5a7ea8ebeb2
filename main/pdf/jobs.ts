/** All that the worker does for the host, one job at a time. Files are named by their paths, and read anew for each. */
import { z } from "zod";
import type {
  NUpOptions,
  PageFractions,
  PagePreview,
  PagesMoved,
  PdfEdits,
  PdfFormValue,
  PdfSkips,
  PdfTextEdit,
} from "../../bridge/records/pdf.ts";
import { formValue, imageEdit, pdfEdits, textEdit } from "../../bridge/records/pdf-edits.ts";
import { writeFileAtomic } from "../common/atomic-write.ts";
import { writeNewFile, writeUnique } from "../common/new-file.ts";
import { type PDFDocument, ProtectedPdfError, pagesOf, savePdf } from "../common/pdf/index.ts";
import { bytesOf } from "./engine/pdf-file.ts";
import { renderPagePreviewPng } from "./images/render.ts";
import { fillFormFields } from "./objects/forms.ts";
import { drawAllLooks, fieldsWithoutFont } from "./objects/looks.ts";
import { readStaticFormFills } from "./objects/static-fills.ts";
import {
  extractPdfPages,
  insertBlankPdfPage,
  insertPdfPages,
  replacePdfPages,
  splitPdfChunks,
} from "./pages/arrange.ts";
import { cropPdfPages, croppedPages, resizePdfPages, splitPagesGrid } from "./pages/boxes.ts";
import { withoutUnseen } from "./pages/cut-content.ts";
import { mergePagesNUp } from "./pages/n-up.ts";
import { tellPages, type WantedPages } from "./reading/told.ts";
import { openObjects } from "./save/open-objects.ts";
import { applyPdfEdits } from "./save/pipeline.ts";
import { obstacleTo } from "./save/trial.ts";
import { validateTextEdits } from "./text/edits.ts";

export { canDrawText, listEditFonts } from "./fonts/installed.ts";
export { fontInPlaceOf } from "./fonts/relettered.ts";
export { listPageImages as images } from "./images/find.ts";
export { renderImagePng as imagePng } from "./images/render.ts";
export { copiedTexts } from "./reading/copied.ts";
export { pressedButtons } from "./reading/entries.ts";

/** Where a new file goes; it gets the first free form of the name. */
export interface Output {
  readonly folder: string;
  /**
   * Used as it stands by `write`, but for `splitPdf` it is only the beginning, without an
   * extension.
   */
  readonly name: string;
}

/** The target is written only when all went well. With `isNew` it must not exist. */
export async function savePdfWithEdits(
  source: string,
  target: string,
  request: PdfEdits,
  isNew: boolean,
): Promise<Partial<PdfSkips>> {
  // Checked first, so a malformed request fails before the source is read.
  const edits = checked(pdfEdits, request);
  // `pieces` is the content of the new file; everything else in the outcome is a list of skipped
  // edits. A protected PDF without edits is passed on byte for byte, while one with edits fails
  // here, before anything is written.
  const { pieces, ...skips } = await applyPdfEdits(source, edits).catch(error => {
    if (error instanceof ProtectedPdfError && isEmpty(edits)) return { pieces: [bytesOf(source)] };
    throw error;
  });
  await (isNew ? writeNewFile(target, pieces) : writeFileAtomic(target, pieces));
  // Empty lists are dropped, so a save that skipped nothing gives an empty object.
  return Object.fromEntries(Object.entries(skips).filter(([, list]) => list.length));
}

/** What pages show once these edits are made. */
export async function pageTexts(path: string, request: PdfEdits, wanted: WantedPages) {
  const edits = checked(pdfEdits, request);
  // Without edits the file is read as it is, which spares the whole save pipeline. Otherwise the
  // pages are read from the edited pieces in memory, and no file is written.
  return tellPages(isEmpty(edits) ? path : (await applyPdfEdits(path, edits)).pieces, wanted);
}

export async function checkTextEdits(path: string, edits: PdfTextEdit[]) {
  return validateTextEdits(path, checked(z.array(textEdit), edits));
}

export async function tryEdits(
  path: string,
  edits: Pick<PdfEdits, "textEdits" | "textInserts" | "imageEdits">,
) {
  // Picked from the shape that saving uses, so that a trial and a save accept the same form of
  // these three edits.
  const wanted = pdfEdits.pick({ textEdits: true, textInserts: true, imageEdits: true });
  return obstacleTo(path, checked(wanted, edits));
}

export async function previewPng(path: string, preview: PagePreview) {
  const textEdits = checked(z.array(textEdit), preview.textEdits ?? []);
  const imageEdits = checked(z.array(imageEdit), preview.imageEdits ?? []);
  const formValues = checked(z.array(formValue), preview.formValues ?? []);
  // Form values are filled into a copy in memory, and the preview is drawn from that. They are
  // still handed on below, because the renderer goes by them to show annotations and draw the
  // form.
  const file = formValues.length ? await filled(path, formValues) : path;
  // The checked lists come after the spread, so they take the place of the unchecked ones in
  // `preview`.
  return renderPagePreviewPng(file, { ...preview, textEdits, imageEdits, formValues });
}

async function filled(path: string, formValues: PdfFormValue[]): Promise<Uint8Array[]> {
  const document = await openObjects(path);
  await fillFormFields(document, formValues);
  return savePdf(document);
}

export async function staticFormFills(path: string) {
  return readStaticFormFills(await openObjects(path));
}

/**
 * Reads `source` and writes `path`, which may differ. Only the other document is opened without
 * its cropped content, since its pages are moving into a new file; the source keeps what it has.
 */
export async function insertPages(source: string, path: string, other: string, after: number) {
  const [document, added] = [
    await openDrawn(openObjects(source)),
    await openDrawn(openShown(other)),
  ];
  const insertedCount = insertPdfPages(document.opened, added.opened, after);
  // The file is written after all the work on the pages, so a failure before this leaves `path` as
  // it was.
  await writeFileAtomic(path, await savePdf(document.opened));
  return { insertedCount, ...told(document, added) };
}

export function insertBlankPage(source: string, path: string, after: number) {
  return inPlace(openObjects(source), path, document => insertBlankPdfPage(document, after));
}

export async function replacePages(source: string, path: string, other: string, pages: number[]) {
  // Pages about to be replaced do not count among those with undrawn fields: with pages [1] of a
  // document of three, only the pages at 0 and 2 are looked at.
  const stays = (index: number) => !pages.includes(index);
  const document = await openDrawn(openObjects(source), stays);
  const added = await openDrawn(openShown(other));
  const replaced = replacePdfPages(document.opened, added.opened, pages);
  await writeFileAtomic(path, await savePdf(document.opened));
  return { ...replaced, ...told(document, added) };
}

export function resizePages(source: string, path: string, width: number, height: number) {
  // Unlike `cropPages`, this opens the document without what earlier crops have hidden.
  return inPlace(openShown(source), path, document => resizePdfPages(document, width, height));
}

export function cropPages(source: string, path: string, pages: number[], rect: PageFractions) {
  return inPlace(openObjects(source), path, document => cropPdfPages(document, pages, rect));
}

export async function extractPages(path: string, pages: number[], to: Output) {
  // Both limits name the same pages: only those are rid of cropped content, and only their fields
  // are reported.
  const source = await openDrawn(openShown(path, pages), index => pages.includes(index));
  return {
    savedPath: await write(await extractPdfPages(source.opened, pages), to),
    ...told(source),
  };
}

export async function appendPdfs(path: string, others: string[], to: Output) {
  // Grows in memory only. The file at `path` stays unchanged, and the result goes to `to`.
  const document = await openDrawn(openShown(path));
  const all = [document];
  let appendedCount = 0;
  for (const other of others) {
    const added = await openDrawn(openShown(other));
    // Infinity lies behind every last page, so the documents follow one another in the order
    // given. A path listed twice is opened and added twice.
    appendedCount += insertPdfPages(document.opened, added.opened, Number.POSITIVE_INFINITY);
    all.push(added);
  }
  return { savedPath: await write(document.opened, to), appendedCount, ...told(...all) };
}

export async function mergePages(path: string, options: NUpOptions, to: Output) {
  const source = await openDrawn(openShown(path));
  // Pages are merged and written before `told` adds its warning, which comes from the source, not
  // from the merged result.
  return {
    savedPath: await write(await mergePagesNUp(source.opened, options), to),
    ...told(source),
  };
}

export async function splitPages(path: string, perPage: number, to: Output) {
  const source = await openDrawn(openShown(path));
  return {
    savedPath: await write(await splitPagesGrid(source.opened, perPage), to),
    ...told(source),
  };
}

/** Gives the paths of the parts, whose names are the given one with their numbers. */
export async function splitPdf(path: string, chunkSize: number, { folder, name }: Output) {
  const paths: string[] = [];
  const source = await openDrawn(openShown(path));
  for await (const part of splitPdfChunks(source.opened, chunkSize)) {
    // The number is taken before the path is added, so "report" gives "report-1.pdf", then
    // "report-2.pdf". The path kept is the one that `write` returns, as a taken name gets another
    // form. Each part is written before the next is asked for.
    paths.push(await write(part, { folder, name: `${name}-${paths.length + 1}.pdf` }));
  }
  return { paths, ...told(source) };
}

/**
 * A missing list and an empty one both count as nothing, while a set value that is no list counts
 * as an edit.
 */
const isEmpty = (edits: PdfEdits) =>
  Object.values(edits).every(list => !list || (Array.isArray(list) && !list.length));

/** Without what was cropped off the pages, or off some of them: whoever gets them elsewhere could copy it. */
async function openShown(path: string, pages?: readonly number[]): Promise<PDFDocument> {
  const document = await openObjects(path);
  // Without `pages` every cropped page counts. With cropped pages 0 and 3 and `pages` [3, 4], only
  // 3 is left.
  const cropped = croppedPages(document).filter(index => pages?.includes(index) ?? true);
  // The document opened first serves only to find the cropped pages when there are some: the
  // content is then cut from the file at `path`, and the outcome opened anew.
  return cropped.length ? openObjects(await withoutUnseen(path, cropped)) : document;
}

interface Drawn {
  readonly opened: PDFDocument;
  /** The fields that look empty in any other file, though they hold something. */
  readonly undrawn: readonly string[];
}

/** To have pages copied from it, or put into it: all of them, or those that are taken. */
async function openDrawn(
  opening: Promise<PDFDocument>,
  isTaken: (index: number) => boolean = () => true,
): Promise<Drawn> {
  const opened = await opening;
  // Looks are drawn for the whole document, even when few pages are taken, and before the fields
  // are examined, so that the list tells what is left after drawing.
  await drawAllLooks(opened);
  const taken = pagesOf(opened).filter((_, index) => isTaken(index));
  return { opened, undrawn: await fieldsWithoutFont(opened, taken) };
}

/** What the user is told of the pages that have come from these documents. */
function told(...documents: Drawn[]): PagesMoved {
  const undrawnFields = documents.flatMap(({ undrawn }) => undrawn);
  // The key is left out when there is nothing to tell, so spreading this into a result adds
  // nothing.
  return undrawnFields.length ? { undrawnFields } : {};
}

/** Writes what a change makes of a document over the file at the path. */
async function inPlace<T>(
  opened: Promise<PDFDocument>,
  path: string,
  change: (document: PDFDocument) => T,
): Promise<Awaited<T>> {
  const document = await opened;
  // Awaited so that `change` may be synchronous or not. If it throws, nothing is written.
  const outcome = await change(document);
  await writeFileAtomic(path, await savePdf(document));
  return outcome;
}

/**
 * Gives the path that the file really got, which callers must use instead of joining folder and
 * name.
 */
async function write(document: PDFDocument, { folder, name }: Output): Promise<string> {
  return writeUnique(folder, name, await savePdf(document));
}

/**
 * Callers must go on with the returned data, which is what the shape made of the value, and not
 * with the value they passed in.
 */
function checked<T>(shape: z.ZodType<T>, value: unknown): T {
  const { data, error } = shape.safeParse(value);
  if (error) throw new Error(`pdf: invalid edits: ${z.prettifyError(error)}`);
  return data;
}
