import type { Page } from "../../../platform/index.ts";
import { takeSnapshot } from "./snapshots.ts";
import { granted, views } from "./views.ts";

/** A granted file, or a piece of it. Pieces after the first are of the same bytes as that. */
export async function readGrantedFile(
  page: Page,
  path: string,
  range?: { offset: number; length: number },
): Promise<Uint8Array> {
  const { offset = 0, length = Number.POSITIVE_INFINITY } = range ?? {};
  const view = views.of(page);
  const copy = view.editedCopies.get(granted(page, path, offset >= 0 && length >= 0));
  if (copy) return copy.read(offset, length);
  if (offset === 0 || !view.reading) view.reading = await takeSnapshot(page, path);
  return view.reading.read(offset, length);
}

export async function sizeOfGrantedFile(page: Page, path: string): Promise<number> {
  const copy = views.of(page).editedCopies.get(granted(page, path));
  return copy ? copy.size() : (await takeSnapshot(page, path)).size;
}

/** After every write of the file that a page shows. */
export async function noteSaved(
  page: Page,
  path: string,
  know: (page: Page, path: string) => Promise<unknown> = takeSnapshot,
): Promise<void> {
  const view = views.find(page);
  if (view) {
    view.currentPath = path;
    // The file is saved. When it cannot be examined, the page hears why as soon as it reads it again.
    await know(page, path).catch(() => {});
  }
  await views.hooks?.saved(page, path);
}
