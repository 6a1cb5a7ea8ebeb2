import {
  PDFArray,
  type PDFContext,
  PDFDict,
  type PDFObject,
  type PDFRef,
  PDFStream,
} from "@cantoo/pdf-lib";

/** Readers need not know any above 8 388 607: this leaves some for new objects. */
const largestNumber = 8_000_000;

/** Gives other numbers to the objects with very large ones: those of new objects would be too large for readers. */
export function renumber(context: PDFContext): void {
  if (context.largestObjectNumber <= largestNumber) return;
  context.largestObjectNumber = 0;
  const fresh = new Map<PDFObject, PDFRef>();
  const objects = context.enumerateIndirectObjects();
  for (const [ref, object] of objects) {
    if (ref.objectNumber <= largestNumber) context.largestObjectNumber = ref.objectNumber;
    else {
      fresh.set(ref, context.register(object));
      context.delete(ref);
    }
  }
  for (const [, object] of objects) relink(object, fresh);
  const { trailerInfo } = context;
  for (const key of ["Root", "Info"] as const) {
    const value = trailerInfo[key];
    trailerInfo[key] = (value && fresh.get(value)) ?? value;
  }
}

function relink(object: PDFObject, fresh: ReadonlyMap<PDFObject, PDFRef>): void {
  const changed = (value: PDFObject) => {
    relink(value, fresh);
    return fresh.get(value) ?? value;
  };
  if (object instanceof PDFStream) relink(object.dict, fresh);
  else if (object instanceof PDFArray)
    for (const [index, value] of object.asArray().entries()) object.set(index, changed(value));
  else if (object instanceof PDFDict)
    for (const [key, value] of object.entries()) object.set(key, changed(value));
}
