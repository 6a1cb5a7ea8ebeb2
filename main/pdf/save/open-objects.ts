import { loadPdf, type PDFDocument, ProtectedPdfError, pagesOf } from "../../common/pdf/index.ts";
import { saveDoc, withDocument } from "../engine/documents.ts";
import { bytesOf, type PdfFile } from "../engine/pdf-file.ts";

/** A file as its objects. One that is damaged is written anew by the engine first, which mends it as readers do. */
export async function openObjects(file: PdfFile): Promise<PDFDocument> {
  try {
    const document = await loadPdf(bytesOf(file));
    pagesOf(document);
    return document;
  } catch (error) {
    if (error instanceof ProtectedPdfError) throw error;
    return loadPdf(await withDocument(file, saveDoc));
  }
}
