import type { PdfMetadata } from "../../../bridge/records/pdf.ts";
import type { PDFDocument } from "../../common/pdf/index.ts";

/** Sets the entries that are given, empty ones too, and the time of the change. */
export function setPdfMetadata(document: PDFDocument, metadata: PdfMetadata): void {
  const { title, author, subject, keywords } = metadata;
  if (title !== undefined) document.setTitle(title);
  if (author !== undefined) document.setAuthor(author);
  if (subject !== undefined) document.setSubject(subject);
  if (keywords !== undefined) {
    const list = keywords.split(/[,，;；]/).map(keyword => keyword.trim());
    // The writer would join them with blanks, which a keyword may contain.
    document.setKeywords([list.filter(Boolean).join(", ")]);
  }
  document.setModificationDate(new Date());
}
