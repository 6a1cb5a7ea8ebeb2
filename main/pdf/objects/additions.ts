/**
 * New texts and pictures on top of a page. They stand in a stream of their own, so nothing that the page has is
 * written anew.
 */
import type { PdfEditSkip, PdfImageEdit, PdfTextInsert } from "../../../bridge/records/pdf.ts";
import { Failure, failedReply } from "../../common/failures.ts";
import {
  beginText,
  concatTransformationMatrix,
  createPdf,
  drawObject,
  endText,
  type PDFImage,
  PDFPage,
  popGraphicsState,
  pushGraphicsState,
  savePdf,
  setFillingRgbColor,
  setFontAndSize,
  setPages,
  setTextMatrix,
  showText,
} from "../../common/pdf/index.ts";
import { withDocument } from "../engine/documents.ts";
import { embedFontFor } from "../fonts/embed.ts";
import { pictureMatrix, textInsertAxes } from "../geometry.ts";
import { verifyTextEdits } from "../text/verify.ts";

type PictureInsert = Extract<PdfImageEdit, { kind: "insertImage" }>;

/** Whether it goes on top of all that the page has. */
export function isAddition(edit: PdfImageEdit): edit is PictureInsert {
  // A picture without a layer counts as an addition too; only "belowText" is kept out.
  return edit.kind === "insertImage" && edit.layer !== "belowText";
}

/** Gives those that could not be added. */
export async function addOnTop(
  pages: readonly PDFPage[],
  texts: readonly PdfTextInsert[],
  pictures: readonly PdfImageEdit[],
  embed: (image: PictureInsert["image"]) => Promise<PDFImage>,
): Promise<Record<"skippedTextInserts" | "skippedPictures", PdfEditSkip[]>> {
  const skips = { skippedTextInserts: [] as PdfEditSkip[], skippedPictures: [] as PdfEditSkip[] };
  // `editIndex` is the place in the list as given, counted before other picture edits are dropped,
  // so a skip points at the right edit. The sort then mixes texts and pictures by `place`, where a
  // missing one is 0. It is stable, so at equal places texts come before pictures.
  const additions = [
    ...texts.map((edit, editIndex) => ({
      ...{ edit, editIndex, skipped: skips.skippedTextInserts },
      add: (page: PDFPage) => addNewText(page, edit),
    })),
    ...pictures.flatMap((edit, editIndex) =>
      isAddition(edit)
        ? {
            ...{ edit, editIndex, skipped: skips.skippedPictures },
            add: (page: PDFPage) => addPicture(page, edit, embed),
          }
        : [],
    ),
  ].toSorted((a, b) => (a.edit.place ?? 0) - (b.edit.place ?? 0));
  // One after another, because what is added later covers what came before: a picture at place 1
  // lies under a text at place 2. A failure becomes a skip, and the rest still goes on.
  for (const { edit, editIndex, skipped, add } of additions) {
    const { pageIndex } = edit;
    const page = pages[pageIndex];
    try {
      // An index outside the document, negative ones included, finds no page and ends as a skip
      // like any other failure.
      if (!page) throw new Error("page does not exist");
      await add(page);
    } catch (error) {
      const { error: reason, code } = failedReply(error);
      skipped.push({ editIndex, pageIndex, reason, ...(code && { code }) });
    }
  }
  return skips;
}

async function addNewText(page: PDFPage, insert: PdfTextInsert): Promise<void> {
  if (!insert.text.trim()) throw new Error("empty inserted text");
  // Tried before the page is touched, so a text that no font can write leaves nothing behind on
  // it.
  await requireWritable(insert);
  await addText(page, insert);
}

async function addPicture(
  page: PDFPage,
  { image, rect, rotate = 0 }: PictureInsert,
  embed: (image: PictureInsert["image"]) => Promise<PDFImage>,
): Promise<void> {
  // The picture is embedded first, so if that fails the page gets no name for it and no operators.
  const name = page.node.newXObject("Image", (await embed(image)).ref);
  // The saved state keeps the matrix to this picture; without it, all that is drawn afterwards
  // would be moved and stretched too.
  page.pushOperators(
    pushGraphicsState(),
    concatTransformationMatrix(...pictureMatrix(rect, rotate)),
    drawObject(name),
    popGraphicsState(),
  );
}

/**
 * Fails for a text that would not come out right. Letters that join, or run leftwards, do so with some fonts only, so
 * such a text is written on a page of its own first, and read back.
 */
export async function requireWritable(insert: PdfTextInsert): Promise<void> {
  const { text } = insert;
  // "Zürich, 12" passes at once, as digits and punctuation are Common. A single Greek or Arabic
  // letter sends the whole text through the trial.
  if (/^[\p{Script=Latin}\p{Script=Common}\p{Script=Inherited}]*$/u.test(text)) return;
  const document = await createPdf();
  const page = PDFPage.create(document);
  setPages(document, [page]);
  await addText(page, insert);
  const written = await savePdf(document);
  // The trial goes through saved bytes and the reading engine, so it tests what a reader would
  // find and not what was meant to be written.
  const issues = await withDocument(written, trial =>
    verifyTextEdits(trial, [{ pageIndex: 0, newText: text }]),
  );
  if (issues.length) throw new Failure("NO_FONT", "no available font writes the text as it reads");
}

async function addText(page: PDFPage, insert: PdfTextInsert): Promise<void> {
  // At size 10 the default leading is 12, so the third line stands 24 below the first.
  const { text, origin, fontSize: size, lineLeading = 1.2 * size } = insert;
  const wish = { newFont: insert.font, newBold: insert.bold, newItalic: insert.italic };
  const font = await embedFontFor(page.doc, text, wish);
  const name = page.node.newFontDictionary(font.name, font.ref);
  const [red, green, blue] = insert.color;
  // The first pair points along a line, the second upwards from it, which is why going down
  // subtracts. With axes 1, 0, 0, 1, origin (100, 700) and leading 12, the second line starts at
  // (100, 688).
  const [a, b, c, d] = textInsertAxes(insert.rotate);
  const lines = text.split("\n").flatMap((line, index) => {
    const [along, down] = [insert.lineXOffsets?.[index] ?? 0, index * lineLeading];
    const [x, y] = [origin[0] + a * along - c * down, origin[1] + b * along - d * down];
    // An empty line draws nothing but still counts in `index`, so its gap remains. Each text
    // matrix is absolute, so a line does not depend on the one before.
    return line ? [setTextMatrix(a, b, c, d, x, y), showText(font.encodeText(line))] : [];
  });
  // Pushed together once the font is embedded and all lines are encoded, so a failure there leaves
  // no half-written text block. Colours come as 0 to 255 and are written as 0 to 1.
  page.pushOperators(
    pushGraphicsState(),
    beginText(),
    setFillingRgbColor(red / 255, green / 255, blue / 255),
    setFontAndSize(name, size),
    ...lines,
    endText(),
    popGraphicsState(),
  );
}
