import {
  PDFArray,
  type PDFContext,
  PDFDict,
  PDFDocument,
  PDFInvalidObject,
  type PDFObject,
  PDFRef,
  PDFStream,
} from "@cantoo/pdf-lib";
import { Failure } from "../failures.ts";
import { errorMessage } from "../loose-values.ts";
import { dictAt } from "./lookup.ts";

/** The writer cannot keep a file's encryption, and must not take it away. */
export class ProtectedPdfError extends Failure {
  constructor() {
    super("PDF_PROTECTED", "pdf: the file is protected and cannot be changed");
  }
}

/** Reads a file and leaves its document information as it is. Refuses a protected one. */
export async function loadPdf(bytes: Uint8Array): Promise<PDFDocument> {
  const document = await PDFDocument.load(bytes, {
    updateMetadata: false,
    ignoreEncryption: true,
    parseSpeed: Number.POSITIVE_INFINITY,
    preserveXFA: true,
  }).catch(cause => {
    throw new Failure("DAMAGED", errorMessage(cause), { cause });
  });
  if (document.context.trailerInfo.Encrypt) throw new ProtectedPdfError();
  if (!(document.catalog instanceof PDFDict) || !dictAt(document.catalog, "Pages")) {
    throw new Failure("DAMAGED", "pdf: the file is damaged: its pages cannot be found");
  }
  return document;
}

/** A document without pages. */
export function createPdf(): Promise<PDFDocument> {
  return PDFDocument.create({ updateMetadata: false });
}

/** The whole file, without object streams, and without the objects that nothing leads to any more. */
export async function savePdf(document: PDFDocument): Promise<Uint8Array> {
  await document.flush();
  const { context } = document;
  const reached = reachable(context);
  // The file tells how many objects it has, and strict readers count them.
  context.largestObjectNumber = 0;
  for (const [ref] of context.enumerateIndirectObjects()) {
    if (!reached.has(ref)) context.delete(ref);
    else context.largestObjectNumber = Math.max(context.largestObjectNumber, ref.objectNumber);
  }
  return document.save({
    useObjectStreams: false,
    addDefaultPage: false,
    updateFieldAppearances: false,
    objectsPerTick: Number.POSITIVE_INFINITY,
  });
}

function reachable(context: PDFContext): Set<PDFRef> {
  const reached = new Set<PDFRef>();
  const waiting: (PDFObject | undefined)[] = Object.values(context.trailerInfo);
  while (waiting.length) {
    const object = waiting.pop();
    if (!(object instanceof PDFRef)) for (const part of partsOf(object)) waiting.push(part);
    else if (!reached.has(object)) {
      reached.add(object);
      waiting.push(context.lookup(object));
    }
  }
  return reached;
}

/** What stands directly inside an object. */
function partsOf(object: PDFObject | undefined): PDFObject[] {
  if (object instanceof PDFDict) return object.values();
  if (object instanceof PDFArray) return object.asArray();
  if (object instanceof PDFStream) return [object.dict];
  if (!(object instanceof PDFInvalidObject)) return [];
  // It is written back as it was read, and other readers may make sense of it.
  const bytes = Buffer.alloc(object.sizeInBytes());
  object.copyBytesInto(bytes, 0);
  const references = bytes.toString("latin1").matchAll(/\b(\d{1,10})\s+(\d{1,5})\s+R/g);
  return [...references].map(([, number, age]) => PDFRef.of(Number(number), Number(age)));
}
