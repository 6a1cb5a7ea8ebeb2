/*
 * Looks through the indirect objects of a PDF for font descriptors whose `FontFile` starts with
 * "OTTO", and hangs the same stream under `FontFile3` with the subtype that belongs there. The
 * stream itself is neither copied nor converted.
 */
import { attempt } from "../../common/attempt.ts";
import {
  decodedStream,
  loadPdf,
  nameOf,
  PDFDict,
  PDFStream,
  savePdf,
} from "../../common/pdf/index.ts";

/** Moves OpenType programmes from the entry for Type 1 fonts to their own; the very input when there is none. */
export async function fixOpenTypeFontFiles(bytes: Uint8Array): Promise<Uint8Array> {
  const document = await loadPdf(bytes);
  let isChanged = false;
  for (const [, descriptor] of document.context.enumerateIndirectObjects()) {
    if (!(descriptor instanceof PDFDict)) continue;
    if (descriptor.get(nameOf("Type")) !== nameOf("FontDescriptor")) continue;
    const ref = descriptor.get(nameOf("FontFile"));
    const stream = document.context.lookup(ref);
    if (!ref || !(stream instanceof PDFStream)) continue;
    if (attempt(() => decodedStream(stream).toString("latin1", 0, 4)) !== "OTTO") continue;
    descriptor.delete(nameOf("FontFile"));
    descriptor.set(nameOf("FontFile3"), ref);
    stream.dict.set(nameOf("Subtype"), nameOf("OpenType"));
    isChanged = true;
  }
  // Without a change the document is not saved again, so the caller gets back the same object, not
  // an equal one.
  return isChanged ? Buffer.concat(await savePdf(document)) : bytes;
}
