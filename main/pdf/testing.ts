/** Small PDFs for tests, and the reading of what has become of them. */

import { attempt } from "../common/attempt.ts";
import {
  createPdf,
  decodedStream,
  entriesAt,
  loadPdf,
  nameOf,
  PDFDict,
  type PDFDocument,
  PDFPage,
  PDFStream,
  pagesOf,
  StandardFonts,
  savePdf,
  setPages,
} from "../common/pdf/index.ts";
import { saveDoc, withDocument, withPage, withTextPage } from "./engine/documents.ts";
import { engine } from "./engine/pdfium.ts";
import { drawWholePage, pngOfPixels } from "./engine/pixels.ts";
import { listTextObjects } from "./text/objects.ts";
import { readingOrder } from "./text/order.ts";

/** A PNG of one colour. */
export function pngOf(red: number, green: number, blue: number, side = 2): Buffer {
  return pngOfPixels({
    width: side,
    height: side,
    bgra: Buffer.alloc(4 * side * side, Buffer.of(blue, green, red, 255)),
  });
}

/** Pages of 400 by 600 points, each with its text in 12 points at (50, 500). */
export async function pdfOf(
  texts: readonly string[],
  more?: (pages: [PDFPage, ...PDFPage[]], document: PDFDocument) => unknown,
): Promise<Uint8Array> {
  const document = await createPdf();
  const font = document.embedStandardFont(StandardFonts.Helvetica);
  const pages = texts.map(text => {
    const page = PDFPage.create(document);
    page.setMediaBox(0, 0, 400, 600);
    page.setFont(font);
    page.setFontSize(12);
    if (text) page.drawText(text, { x: 50, y: 500, lineHeight: 20 });
    return page;
  });
  setPages(document, pages);
  await more?.(pages as [PDFPage], document);
  return Buffer.concat(await savePdf(document));
}

/** Text at (50, 500), and below it a field of red ink, which the engine loses when it writes the text anew. */
export function inkedPdf(text: string): Promise<Uint8Array> {
  return pdfOf([""], ([{ node }], document) => {
    const { context } = document;
    const font = document.embedStandardFont(StandardFonts.Helvetica);
    const name = node.newFontDictionary("F", font.ref);
    const red = { FunctionType: 2, Domain: [0, 1], C0: [1, 1, 1], C1: [1, 0, 0], N: 1 };
    const ink = ["Separation", "Ink", "DeviceRGB", red];
    node.Resources()?.set(nameOf("ColorSpace"), context.obj({ Ink: ink }));
    const field = "q /Ink cs 1 scn 0 0 400 300 re f Q";
    const content = `${field} BT ${name} 12 Tf 50 500 Td (${text}) Tj ET`;
    node.set(nameOf("Contents"), context.register(context.stream(content)));
  });
}

/** A file that opens with this password, and that only its owner may change. */
export function protectedPdf(bytes: Uint8Array, password: string): Promise<Uint8Array> {
  return withDocument(bytes, document => {
    engine.EPDF_SetEncryption(document, password, "owner", 0);
    return saveDoc(document);
  });
}

export function textObjectsOf(bytes: Uint8Array, index = 0) {
  return withDocument(bytes, async document => {
    const read = ({ page }: { page: number }) =>
      withTextPage(page, text => listTextObjects(page, text));
    return readingOrder((await withPage(document, index, read)) ?? []);
  });
}

/** The text of each page, its objects set apart by one blank. */
export async function textsOf(bytes: Uint8Array): Promise<string[]> {
  const texts: string[] = [];
  for (const index of pagesOf(await loadPdf(bytes)).keys()) {
    texts.push((await textObjectsOf(bytes, index)).map(({ text }) => text.trim()).join(" "));
  }
  return texts;
}

export async function annotationsOf(bytes: Uint8Array, index = 0): Promise<PDFDict[]> {
  const document = await loadPdf(bytes);
  return entriesAt(pagesOf(document)[index]?.node, "Annots").map(ref =>
    document.context.lookup(ref, PDFDict),
  );
}

export const subtypeOf = (annotation: PDFDict) =>
  String(annotation.get(nameOf("Subtype"))).slice(1);

/** Red, green and blue of a page that is 600 points long, at a point from its top left corner as it shows. */
export function colourAt(bytes: Uint8Array, x: number, y: number, index = 0) {
  return withDocument(bytes, document =>
    withPage(document, index, ({ page }) => {
      const { width, bgra } = drawWholePage(page, 600, true);
      return [...bgra.subarray(4 * (y * width + x), 4 * (y * width + x) + 3)].reverse();
    }),
  );
}

/** Whether a text is anywhere in a file, also where no page shows it. */
export async function holds(bytes: Uint8Array, text: string): Promise<boolean> {
  const objects = (await loadPdf(bytes)).context.enumerateIndirectObjects();
  const streams = objects.flatMap(
    ([, one]) => (one instanceof PDFStream && attempt(() => decodedStream(one))) || [],
  );
  const all = Buffer.concat([bytes, ...streams])
    .toString("latin1")
    .toLowerCase();
  const spellings = [Buffer.from(text), Buffer.from(text, "utf16le").swap16()];
  return [text.toLowerCase(), ...spellings.map(one => one.toString("hex"))].some(one =>
    all.includes(one),
  );
}
