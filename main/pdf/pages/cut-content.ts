/** What was cut off a page is still in its file, where other programs read and copy it. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { deleteObject, listPageObjects } from "../engine/objects.ts";
import { type PagePass, pagePass } from "../engine/passes.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { engine, readNumbers } from "../engine/pdfium.ts";
import { common } from "../geometry.ts";

/** Takes what is out of sight on these pages out of the file. A page that would look different then stays as it is. */
export async function withoutUnseen(file: PdfFile, pages: readonly number[]): Promise<PdfFile> {
  const without = async (from: PdfFile, some: readonly number[]) =>
    (
      await pagePass(
        from,
        some.map(pageIndex => ({ pageIndex })),
        deleteUnseen,
      )
    ).file;
  try {
    return await without(file, pages);
  } catch {
    let left = file;
    for (const page of pages) left = await without(left, [page]).catch(() => left);
    return left;
  }
}

async function deleteUnseen({ page, edits, attempt }: PagePass<unknown>): Promise<void> {
  const [x0 = 0, y1 = 0, x1 = 0, y0 = 0] =
    readNumbers<PdfRect>("float", 4, at => engine.FPDF_GetPageBoundingBox(page, at(0))) ?? [];
  const unseen = listPageObjects(page).filter(({ bounds }) => !common(bounds, [x0, y0, x1, y1]));
  if (!unseen.length) return;
  for (const edit of edits)
    await attempt(edit, () => {
      for (const { obj } of unseen) deleteObject(page, obj);
    });
}
