/**
 * New texts and pictures on top of a page. They stand in a stream of their own, so nothing that the page has is
 * written anew.
 */
import type { PdfEditSkip, PdfImageEdit, PdfTextInsert } from "../../../bridge/records/pdf.ts";
import { failedReply } from "../../common/failures.ts";
import {
  beginText,
  concatTransformationMatrix,
  drawObject,
  endText,
  type PDFImage,
  type PDFPage,
  popGraphicsState,
  pushGraphicsState,
  setFillingRgbColor,
  setFontAndSize,
  setTextMatrix,
  showText,
} from "../../common/pdf/index.ts";
import { embedFontFor } from "../fonts/embed.ts";
import { pictureMatrix, textInsertAxes } from "../geometry.ts";

type PictureInsert = Extract<PdfImageEdit, { kind: "insertImage" }>;

/** Whether it goes on top of all that the page has. */
export function isAddition(edit: PdfImageEdit): edit is PictureInsert {
  return edit.kind === "insertImage" && edit.layer !== "belowText";
}

export function addTexts(pages: readonly PDFPage[], inserts: readonly PdfTextInsert[]) {
  return addEach(pages, inserts, async (page, insert) => {
    const { text, origin, fontSize: size, lineLeading = 1.2 * size } = insert;
    if (!text.trim()) throw new Error("empty inserted text");
    const wish = { newFont: insert.font, newBold: insert.bold, newItalic: insert.italic };
    const font = await embedFontFor(page.doc, text, wish);
    const name = page.node.newFontDictionary(font.name, font.ref);
    const [red, green, blue] = insert.color;
    const [a, b, c, d] = textInsertAxes(insert.rotate);
    const lines = text.split("\n").flatMap((line, index) => {
      const [along, down] = [insert.lineXOffsets?.[index] ?? 0, index * lineLeading];
      const [x, y] = [origin[0] + a * along - c * down, origin[1] + b * along - d * down];
      return line ? [setTextMatrix(a, b, c, d, x, y), showText(font.encodeText(line))] : [];
    });
    page.pushOperators(
      pushGraphicsState(),
      beginText(),
      setFillingRgbColor(red / 255, green / 255, blue / 255),
      setFontAndSize(name, size),
      ...lines,
      endText(),
      popGraphicsState(),
    );
  });
}

export function addPictures(
  pages: readonly PDFPage[],
  edits: readonly PdfImageEdit[],
  embed: (image: PictureInsert["image"]) => Promise<PDFImage>,
) {
  return addEach(pages, edits, async (page, edit) => {
    if (!isAddition(edit)) return;
    const name = page.node.newXObject("Image", (await embed(edit.image)).ref);
    page.pushOperators(
      pushGraphicsState(),
      concatTransformationMatrix(...pictureMatrix(edit.rect, edit.rotate ?? 0)),
      drawObject(name),
      popGraphicsState(),
    );
  });
}

/** Gives those that could not be added. */
async function addEach<Edit extends { pageIndex: number }>(
  pages: readonly PDFPage[],
  edits: readonly Edit[],
  add: (page: PDFPage, edit: Edit) => Promise<void>,
): Promise<PdfEditSkip[]> {
  const skipped: PdfEditSkip[] = [];
  for (const [editIndex, edit] of edits.entries()) {
    const { pageIndex } = edit;
    const page = pages[pageIndex];
    try {
      if (!page) throw new Error("page does not exist");
      await add(page, edit);
    } catch (error) {
      const { error: reason, code } = failedReply(error);
      skipped.push({ editIndex, pageIndex, reason, ...(code && { code }) });
    }
  }
  return skipped;
}
