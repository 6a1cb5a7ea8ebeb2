import { loadPdf, type PDFDocument, ProtectedPdfError, pagesOf } from "../../common/pdf/index.ts";
import { saveDoc, withDocument } from "../engine/documents.ts";
import { engine } from "../engine/pdfium.ts";

/** A file as its objects. One that is damaged is written anew by the engine first, which mends it as readers do. */
export async function openObjects(bytes: Uint8Array): Promise<PDFDocument> {
  try {
    const document = await loadPdf(bytes);
    pagesOf(document);
    return document;
  } catch (error) {
    if (error instanceof ProtectedPdfError) throw error;
    return loadPdf(await withDocument(bytes, saveDoc));
  }
}

/** Fails for a file whose protection no save could keep. */
export async function refuseProtected(bytes: Uint8Array): Promise<void> {
  const isProtected = await withDocument(bytes, document =>
    engine.EPDF_IsEncrypted(document),
  ).catch(error => {
    if (error.code !== "password") throw error;
    return true;
  });
  if (isProtected) throw new ProtectedPdfError();
}
