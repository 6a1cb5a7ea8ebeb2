import type { WrappedPdfiumModule as Engine } from "@embedpdf/pdfium";
import { loadPdfium } from "../../common/pdfium.ts";

const NEEDS_PASSWORD = 4;

/** Reads the text of every page; a blank line stands between pages. */
export async function pdfReader(): Promise<(bytes: Uint8Array) => string> {
  const engine = await loadPdfium();
  return bytes => pdfToText(engine, bytes);
}

function pdfToText(engine: Engine, bytes: Uint8Array): string {
  return withMemory(engine, bytes.length, address => {
    memoryOf(engine).set(bytes, address);
    const document = engine.FPDF_LoadMemDocument(address, bytes.length, "");
    if (!document) {
      const isLocked = engine.FPDF_GetLastError() === NEEDS_PASSWORD;
      throw new Error(isLocked ? "The PDF is protected by a password." : "The PDF is damaged.");
    }
    try {
      const length = engine.FPDF_GetPageCount(document);
      return Array.from({ length }, (_, i) => pageText(engine, document, i)).join("\n\n");
    } finally {
      engine.FPDF_CloseDocument(document);
    }
  });
}

function pageText(engine: Engine, document: number, index: number): string {
  const page = engine.FPDF_LoadPage(document, index);
  if (!page) return `[Page ${index + 1} is damaged.]`;
  const text = engine.FPDFText_LoadPage(page);
  try {
    const count = Math.max(engine.FPDFText_CountChars(text), 0);
    // A character may take two units of two bytes, and a zero ends them all.
    const raw = withMemory(engine, 4 * count + 2, address => {
      const units = Math.max(engine.FPDFText_GetText(text, 0, count, address) - 1, 0);
      return Buffer.from(memoryOf(engine).buffer, address, 2 * units).toString("utf16le");
    });
    // U+FFFE stands for a hyphen at the end of a line.
    return raw.replaceAll("\r\n", "\n").replaceAll("\uFFFE", "-\n").trim();
  } finally {
    engine.FPDFText_ClosePage(text);
    engine.FPDF_ClosePage(page);
  }
}

function withMemory<T>({ pdfium }: Engine, size: number, work: (address: number) => T): T {
  const address = pdfium.wasmExports.malloc(size);
  if (!address) throw new Error("The PDF is too large.");
  try {
    return work(address);
  } finally {
    pdfium.wasmExports.free(address);
  }
}

/** Taken anew for each use: the memory moves when it grows. */
function memoryOf({ pdfium }: Engine): Uint8Array {
  return (pdfium as unknown as { HEAPU8: Uint8Array }).HEAPU8;
}
