import { discardPdfium } from "../../common/pdfium.ts";
import { copyInto, type PdfFile, sizeOf } from "./pdf-file.ts";
import { allocate, engine, isEngineDeath, release, startEngine, withMemory } from "./pdfium.ts";

/** The engine's handles of an open page and of its document. */
export interface OpenPage {
  readonly document: number;
  readonly page: number;
}

const FPDF_ERR_PASSWORD = 4;

/** Lends a file as an open document. The error for one that wants a password has the code "password". */
export async function withDocument<T>(
  file: PdfFile,
  use: (document: number) => T | Promise<T>,
  password = "",
): Promise<T> {
  await startEngine();
  const size = sizeOf(file);
  const buffer = allocate(size);
  let document = 0;
  let isAlive = true;
  try {
    copyInto(engine.pdfium.HEAPU8.subarray(buffer, buffer + size), file);
    document = engine.FPDF_LoadMemDocument(buffer, size, password);
    if (document) return await use(document);
    const code = engine.FPDF_GetLastError() === FPDF_ERR_PASSWORD ? "password" : "DAMAGED";
    throw Object.assign(new Error("PDFium could not load the document"), { code });
  } catch (error) {
    isAlive = !isEngineDeath(error);
    throw error;
  } finally {
    if (!isAlive) discardPdfium();
    else {
      if (document) engine.FPDF_CloseDocument(document);
      release(buffer);
    }
  }
}

/** The bytes of an open document. */
export function saveDoc(document: number): Buffer {
  // Grows where it lies: new memory for a large file takes longer to get than the file to write.
  const saved = new ArrayBuffer(0, { maxByteLength: 2 ** 32 });
  const take = engine.pdfium.addFunction((_writer, address, length) => {
    const [start, end] = [address >>> 0, saved.byteLength];
    saved.resize(end + length);
    new Uint8Array(saved, end).set(engine.pdfium.HEAPU8.subarray(start, start + length));
    return 1;
  }, "iiii");
  try {
    // What the engine calls a file to write: a version, and the function that takes the next bytes.
    const writer = new Uint8Array(Uint32Array.of(1, take).buffer);
    if (!withMemory(writer, address => engine.FPDF_SaveAsCopy(document, address, 0)))
      throw new Error("PDFium SaveAsCopy failed");
    return Buffer.from(saved);
  } finally {
    engine.pdfium.removeFunction(take);
  }
}

export function hasPage(document: number, index: number): boolean {
  return Number.isInteger(index) && index >= 0 && index < engine.FPDF_GetPageCount(document);
}

/** Lends a page; undefined when there is none, or it does not load. */
export async function withPage<T>(
  document: number,
  index: number,
  use: (open: OpenPage) => T | Promise<T>,
): Promise<T | undefined> {
  const page = hasPage(document, index) ? engine.FPDF_LoadPage(document, index) : 0;
  if (!page) return undefined;
  try {
    return await use({ document, page });
  } finally {
    engine.FPDF_ClosePage(page);
  }
}

/** Lends the characters of a page as they are now. */
export async function withTextPage<T>(
  page: number,
  use: (textPage: number) => T | Promise<T>,
): Promise<T> {
  const textPage = engine.FPDFText_LoadPage(page);
  try {
    return await use(textPage);
  } finally {
    engine.FPDFText_ClosePage(textPage);
  }
}
