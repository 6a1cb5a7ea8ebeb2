import {
  decodedStream,
  dictAt,
  loadPdf,
  nameOf,
  PDFDict,
  PDFStream,
  pagesOf,
} from "../../common/pdf/index.ts";
import { saveDoc } from "./documents.ts";
import { engine, withMemory } from "./pdfium.ts";

/**
 * Whether a page has a font in which some codes are one byte long, and others more. The engine writes them all at the
 * same length, and takes them for the same when it reads them; other readers show other letters.
 */
export async function mixesCodes(document: number, pageIndex: number): Promise<boolean> {
  const [page] = pagesOf(await loadPdf(pageAlone(document, pageIndex)));
  const fonts = dictAt(dictAt(page?.node, "Resources"), "Font");
  return (fonts?.keys() ?? []).some(name => {
    const codes = fonts?.lookup(name, PDFDict).lookup(nameOf("Encoding"));
    if (!(codes instanceof PDFStream)) return false;
    const lengths = lengthsOf(decodedStream(codes).toString("latin1"));
    return lengths.has(1) && lengths.size > 1;
  });
}

/** In bytes. */
function lengthsOf(codes: string): Set<number> {
  const spaces = codes.matchAll(/begincodespacerange(.*?)endcodespacerange/gs);
  const starts = [...spaces].flatMap(([, ranges = ""]) => [...ranges.matchAll(/<(\w+)>\s*<\w+>/g)]);
  return new Set(starts.map(([, start = ""]) => start.length / 2));
}

/** A whole file can take long to read. A page that the engine has just written lists only what it draws itself. */
function pageAlone(document: number, index: number): Uint8Array {
  const copy = engine.FPDF_CreateNewDocument();
  try {
    const bytes = new Uint8Array(new Int32Array([index]).buffer);
    withMemory(bytes, address => engine.FPDF_ImportPagesByIndex(copy, document, address, 1, 0));
    return saveDoc(copy);
  } finally {
    engine.FPDF_CloseDocument(copy);
  }
}
