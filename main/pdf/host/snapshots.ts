/**
 * What a page knows of its file. Its edits name pages and places of what it has read, and so do its questions: all of
 * them start from there, whatever another program has made of the file since, or wherever it has gone.
 */
import { stat } from "node:fs/promises";
import type { Page } from "../../../platform/index.ts";
import { Failure } from "../../common/failures.ts";
import { inTurn } from "../../common/turns.ts";
import { Snapshot } from "./snapshot.ts";
import { granted, views } from "./views.ts";

/** The copy of a larger file is made while the page shows its first pages. */
const copiedAtOnce = 16 * 1024 ** 2;

/** Makes the file as it is now the one that the page knows. One that is gone stays known as it was. */
export function takeSnapshot(page: Page, path: string): Promise<Snapshot> {
  return inTurn(`snapshot for ${page.id}`, async () => {
    const view = views.of(page);
    const { snapshot: old, guard } = view;
    if (old?.path === path && !old.isPast && !(await guard.isChanged(path))) return old;
    await guard.recordStatus(path);
    // When this fails the page knows nothing, and can save nothing that it has made of the old file.
    view.snapshot = undefined;
    if (old) void old.copy.remove();
    else page.destroyed.once(() => void view.snapshot?.copy.remove());
    const snapshot = new Snapshot(path, (await stat(path)).size, guard);
    view.snapshot = snapshot;
    // A failure comes back to whoever needs the copy.
    const copied = snapshot.copy.made().catch(() => {});
    if (snapshot.size <= copiedAtOnce) await copied;
    return snapshot;
  });
}

/** After a save of the page's own: it knows the file as it is now, but goes on with what it has read. */
export function keepSnapshot(page: Page, path: string): Promise<void> {
  return inTurn(`snapshot for ${page.id}`, async () => {
    const { snapshot, guard } = views.of(page);
    await guard.recordStatus(path);
    if (snapshot) snapshot.isPast = true;
  });
}

/** Lends the copy of a file that the page may touch and has read, or one that was made for it. */
export async function withSnapshot<T>(
  page: Page,
  path: string,
  use: (copy: string) => Promise<T>,
): Promise<T> {
  const { snapshot, editedCopies } = views.of(page);
  const known = snapshot?.path === granted(page, path) ? snapshot.copy : editedCopies.get(path);
  if (!known) throw new Failure("FILE_GONE", "pdf: the page has not read this file");
  return known.lend(use);
}
