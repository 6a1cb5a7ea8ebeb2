/**
 * Copies of what a page shows, with the edits that are not saved. What makes another file works on one of them: the
 * page's own file stays as it is, and so does all that can be undone.
 */
import type { PdfEdits } from "../../../bridge/records/pdf.ts";
import type { Page } from "../../../platform/index.ts";
import { PrivateCopy } from "./private-copy.ts";
import { withSnapshot } from "./snapshots.ts";
import { reply, views, work } from "./views.ts";

/** Fails when an edit cannot be applied: the other file would lack it. */
export function copyWithEdits(page: Page, { path, ...edits }: PdfEdits & { path: string }) {
  return reply(async () => {
    const { editedCopies, grantedPaths } = views.of(page);
    const copy = new PrivateCopy(target =>
      withSnapshot(page, path, async known => {
        const skips = await work("savePdfWithEdits", known, target, edits, true);
        const [first] = Object.values(skips).flat();
        if (first) throw Object.assign(new Error(first.reason), first);
      }),
    );
    editedCopies.set(copy.path, copy);
    try {
      await copy.made();
    } catch (error) {
      editedCopies.delete(copy.path);
      throw error;
    }
    grantedPaths.add(copy.path);
    return { path: copy.path };
  });
}

export async function dropCopy(page: Page, path: string): Promise<void> {
  const { editedCopies, grantedPaths } = views.of(page);
  const copy = editedCopies.get(path);
  if (!copy) return;
  editedCopies.delete(path);
  grantedPaths.delete(path);
  await copy.remove();
}
