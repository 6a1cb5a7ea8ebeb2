/*
 * Draws each insert line by line as text objects of its own and adds them to the page. The fonts
 * are shared by the whole pass, closed after each page and mended in the file that the pass gives.
 * An insert that throws is reported by its place in the given list.
 */
import type { PdfEditSkip, PdfTextInsert } from "../../../bridge/records/pdf.ts";
import type { OpenPage } from "../engine/documents.ts";
import { pagePass, skipsByIndex } from "../engine/passes.ts";
import { engine } from "../engine/pdfium.ts";
import { EditFonts } from "../fonts/choose.ts";
import { textInsertAxes } from "../geometry.ts";
import { isBlank } from "./fold.ts";
import { createTextObjects, type NewText } from "./objects.ts";

/** Puts new texts on top of their pages. One that cannot be drawn is skipped. */
export async function applyTextInserts(
  bytes: Uint8Array,
  inserts: readonly PdfTextInsert[],
): Promise<{ bytes: Uint8Array; skipped: PdfEditSkip[] }> {
  const fonts = new EditFonts();
  const passed = await pagePass(bytes, inserts, async pass => {
    for (const insert of pass.edits) await pass.attempt(insert, () => place(pass, insert, fonts));
    fonts.close();
  });
  return { bytes: await fonts.mend(passed.bytes), skipped: skipsByIndex(inserts, passed) };
}

async function place({ document, page }: OpenPage, insert: PdfTextInsert, fonts: EditFonts) {
  // Thrown inside the attempt, this skips the one insert and not the pass.
  if (isBlank(insert.text)) throw new Error("empty inserted text");
  const { origin, fontSize: size, lineLeading = 1.2 * size } = insert;
  const wish = { newFont: insert.font, newBold: insert.bold, newItalic: insert.italic };
  const font = await fonts.load(document, undefined, wish, insert.text);
  const [a, b, c, d] = textInsertAxes(insert.rotate);
  // Upright text at (50, 500) in size 10 has a leading of 12 by default. A, an empty line and B
  // then put A at y 500 and B at 476: the empty line gives no object but keeps its height.
  const lines = insert.text.split("\n").flatMap((text, line): NewText[] => {
    const [along, down] = [insert.lineXOffsets?.[line] ?? 0, line * lineLeading];
    const [x, y] = [origin[0] + a * along - c * down, origin[1] + b * along - d * down];
    return text
      ? [{ text, font, size, matrix: [a, b, c, d, x, y], colour: [...insert.color, 255] }]
      : [];
  });
  for (const obj of createTextObjects(document, lines, "inserted")) {
    engine.FPDFPage_InsertObject(page, obj);
  }
}
