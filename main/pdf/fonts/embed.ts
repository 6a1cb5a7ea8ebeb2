import {
  dictAt,
  entriesAt,
  nameOf,
  PDFDict,
  type PDFDocument,
  type PDFFont,
  PDFStream,
} from "../../common/pdf/index.ts";
import { type FontWish, fontForEdit } from "./choose.ts";

/** A font in the document that can draw the text. Fails, with its code, when this computer has none. */
export async function embedFontFor(
  document: PDFDocument,
  text: string,
  wish: FontWish,
): Promise<PDFFont> {
  const { default: fontkit } = await import("@cantoo/fontkit");
  document.registerFontkit(fontkit);
  const programme = await fontForEdit(undefined, wish, text);
  // A ligature could not be read back as its letters.
  const font = await document.embedFont(programme, { features: { liga: false } });
  await font.embed();
  // The library embeds a whole OpenType programme, and calls it a bare one.
  const [descendant] = entriesAt(document.context.lookup(font.ref, PDFDict), "DescendantFonts");
  const descriptor = dictAt(document.context.lookup(descendant, PDFDict), "FontDescriptor");
  const file = descriptor?.lookup(nameOf("FontFile3"));
  if (file instanceof PDFStream) file.dict.set(nameOf("Subtype"), nameOf("OpenType"));
  return font;
}
