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
import { dictAt, nameOf } from "./lookup.ts";
import { renumber } from "./numbers.ts";
import { piecesOf } from "./writer.ts";

/** The writer cannot keep a file's encryption, and must not take it away. */
export class ProtectedPdfError extends Failure {
  constructor() {
    super("PDF_PROTECTED", "pdf: the file is protected and cannot be changed");
  }
}

/**
 * Reads a file and leaves its document information as it is. Refuses a protected one. The document's streams lie in
 * the bytes, which must stay as they are.
 */
export async function loadPdf(bytes: Uint8Array): Promise<PDFDocument> {
  // The library takes a slice for each stream. Only that of a buffer is no copy.
  const buffer = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  const document = await PDFDocument.load(buffer, {
    updateMetadata: false,
    ignoreEncryption: true,
    parseSpeed: Number.POSITIVE_INFINITY,
    preserveXFA: true,
  }).catch(cause => {
    throw new Failure("DAMAGED", errorMessage(cause), { cause });
  });
  if (document.context.trailerInfo.Encrypt) throw new ProtectedPdfError();
  renumber(document.context);
  if (!(document.catalog instanceof PDFDict) || !dictAt(document.catalog, "Pages")) {
    throw new Failure("DAMAGED", "pdf: the file is damaged: its pages cannot be found");
  }
  return document;
}

/** A document without pages. */
export function createPdf(): Promise<PDFDocument> {
  return PDFDocument.create({ updateMetadata: false });
}

/**
 * The whole file, without object streams, and without the objects that nothing leads to any more: in pieces that follow
 * each other, most of which still lie in the bytes that were read.
 */
export async function savePdf(document: PDFDocument): Promise<Uint8Array[]> {
  await document.flush();
  const { context } = document;
  const reached = reachable(context);
  // The file tells how many objects it has, and strict readers count them.
  context.largestObjectNumber = 0;
  for (const [ref] of context.enumerateIndirectObjects()) {
    if (!reached.has(ref)) context.delete(ref);
    else context.largestObjectNumber = Math.max(context.largestObjectNumber, ref.objectNumber);
  }
  return piecesOf(context);
}

function reachable(context: PDFContext): Set<PDFRef> {
  const reached = new Set<PDFRef>();
  const waiting: (PDFObject | undefined)[] = Object.values(context.trailerInfo);
  while (waiting.length) {
    const object = waiting.pop();
    if (!(object instanceof PDFRef)) for (const part of partsOf(object)) waiting.push(part);
    else if (!reached.has(object)) {
      const found = context.lookup(object);
      if (isContainer(found)) continue;
      reached.add(object);
      waiting.push(found);
    }
  }
  return reached;
}

/** Whether it tells of other objects as they were when the file was read, also of those that have been deleted. */
function isContainer(object: PDFObject | undefined): boolean {
  const type = object instanceof PDFStream && object.dict.lookup(nameOf("Type"));
  return type === nameOf("ObjStm") || type === nameOf("XRef");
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
