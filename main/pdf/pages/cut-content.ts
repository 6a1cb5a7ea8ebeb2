/** What was cut off a page is still in its file, where other programs read and copy it. */
import type { Failure } from "../../common/failures.ts";
import { deleteObject, listPageObjects } from "../engine/objects.ts";
import { type PagePass, pagePass } from "../engine/passes.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { common } from "../geometry.ts";
import { shownArea } from "../reading/sight.ts";

/** Takes what is out of sight on these pages out of the file. A page that would look different then stays as it is. */
export async function withoutUnseen(file: PdfFile, pages: readonly number[]): Promise<PdfFile> {
  const without = async (some: readonly number[]) => {
    const onPages = some.map(pageIndex => ({ pageIndex }));
    return (await pagePass(file, onPages, deleteUnseen)).file;
  };
  try {
    return await without(pages);
  } catch (error) {
    // It names all of them: going through a long file page by page would take minutes.
    const refused = (error as Partial<Failure>).about?.split(", ") ?? [];
    const others = pages.filter(page => !refused.includes(String(page + 1)));
    return refused.length ? without(others).catch(() => file) : file;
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
