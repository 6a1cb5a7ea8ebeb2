/** Reading entries of which a file may have made anything. None of these throws. */
import {
  PDFArray,
  PDFDict,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFString,
} from "@cantoo/pdf-lib";

export const nameOf = PDFName.of;

export function dictAt(dict: PDFDict | undefined, key: string): PDFDict | undefined {
  const value = dict?.lookup(nameOf(key));
  return value instanceof PDFDict ? value : undefined;
}

export function arrayAt(dict: PDFDict | undefined, key: string): PDFArray | undefined {
  const value = dict?.lookup(nameOf(key));
  return value instanceof PDFArray ? value : undefined;
}

/** The elements of an array as they stand in it, references unresolved. */
export function entriesAt(dict: PDFDict | undefined, key: string): PDFObject[] {
  return arrayAt(dict, key)?.asArray() ?? [];
}

/** A string's text; empty for anything else. */
export function textAt(dict: PDFDict, key: string): string {
  const value = dict.lookup(nameOf(key));
  return value instanceof PDFString || value instanceof PDFHexString ? value.decodeText() : "";
}

/** The numbers in an array. */
export function numbersAt(dict: PDFDict, key: string): number[] {
  return entriesAt(dict, key)
    .map(entry => dict.context.lookup(entry))
    .filter(value => value instanceof PDFNumber)
    .map(value => value.asNumber());
}
