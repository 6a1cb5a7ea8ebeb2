import { discardPdfium } from "../../common/pdfium.ts";
import {
  allocate,
  bytesAt,
  type Content,
  engine,
  isEngineDeath,
  release,
  sizeOf,
  startEngine,
  withMemory,
} from "./pdfium.ts";

/** The engine's handles of an open page and of its document. */
export interface OpenPage {
  readonly document: number;
  readonly page: number;
}

const FPDF_ERR_PASSWORD = 4;

/** Lends a file as an open document. The error for one that wants a password has the code "password". */
export async function withDocument<T>(
  file: Content,
  use: (document: number) => T | Promise<T>,
  password = "",
): Promise<T> {
  await startEngine();
  const buffer = allocate(file);
  let document = 0;
  let isAlive = true;
  try {
    document = engine.FPDF_LoadMemDocument(buffer, sizeOf(file), password);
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
export function saveDoc(document: number): Uint8Array {
  const writer = engine.PDFiumExt_OpenFileWriter();
  try {
    if (!engine.PDFiumExt_SaveAsCopy(document, writer)) throw new Error("PDFium SaveAsCopy failed");
    const length = engine.PDFiumExt_GetFileWriterSize(writer);
    return withMemory(length, buffer => {
      engine.PDFiumExt_GetFileWriterData(writer, buffer, length);
      return bytesAt(buffer, length);
    });
  } finally {
    engine.PDFiumExt_CloseFileWriter(writer);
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
