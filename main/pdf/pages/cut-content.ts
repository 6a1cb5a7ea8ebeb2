/** What was cut off a page is still in its file, where other programs read and copy it. */
import { deleteObject, listPageObjects } from "../engine/objects.ts";
import { type PagePass, pagePass } from "../engine/passes.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { common } from "../geometry.ts";
import { shownArea } from "../reading/sight.ts";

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
  const area = shownArea(page);
  const unseen = listPageObjects(page).filter(({ bounds }) => !common(bounds, area));
  if (!unseen.length) return;
  for (const edit of edits)
    await attempt(edit, () => {
      for (const { obj } of unseen) deleteObject(page, obj);
    });
}
