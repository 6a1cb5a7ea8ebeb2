/**
 * What a page has read of its file, as a private copy. Its edits name pages and places of these bytes, and so do its
 * questions: all of them start here, whatever another program has made of the file since, or wherever it has gone.
 */
import { randomUUID } from "node:crypto";
import { chmod, constants, copyFile, mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import type { Page } from "../../../platform/index.ts";
import { inTurn } from "../../common/atomic-write.ts";
import { Failure } from "../../common/failures.ts";
import { granted, type Snapshot, views } from "./views.ts";

let clearing: Promise<void> = Promise.resolve();
/** Not among the temporary files: on the disk of the user's documents a copy may take no time and no room. */
const snapshotsFolder = () => join(platform.app.folder("userData"), "pdf-snapshots");

/** Removes what a run that crashed has left. */
export function forgetSnapshots(): void {
  clearing = rm(snapshotsFolder(), { recursive: true, force: true }).catch(() => {});
}

/**
 * Makes the file, as it is now, the one that the page knows, and gives the path of its copy. One that is gone stays
 * known as it was.
 */
export function takeSnapshot(page: Page, path: string): Promise<string> {
  return inTurn(`snapshot for ${page.id}`, async () => {
    const view = views.of(page);
    const { snapshot: old, guard } = view;
    if (old?.path === path && !(await guard.isChanged(path))) return old.file;
    if (old) void remove(old);
    else page.destroyed.once(() => void (view.snapshot && remove(view.snapshot)));
    // When this fails the page knows nothing, and can save nothing that it has made of the old file.
    view.snapshot = undefined;
    await guard.recordStatus(path);
    const fresh = { path, file: await copyOf(path), uses: new Set<Promise<unknown>>() };
    if (page.isDestroyed() || (await guard.isChanged(path))) {
      await remove(fresh);
      throw new Failure("CHANGED_WHILE_READ", "pdf: the file changed while it was read");
    }
    view.snapshot = fresh;
    return fresh.file;
  });
}

async function copyOf(path: string): Promise<string> {
  await clearing;
  await mkdir(snapshotsFolder(), { recursive: true, mode: 0o700 });
  const file = join(snapshotsFolder(), `${randomUUID()}.pdf`);
  try {
    await copyFile(path, file, constants.COPYFILE_FICLONE);
    // The copy of a protected file could not be removed everywhere.
    await chmod(file, 0o600);
    return file;
  } catch (error) {
    await rm(file, { force: true });
    throw error;
  }
}

/** Lends the copy of a file that the page may touch and has read. */
export async function withSnapshot<T>(
  page: Page,
  path: string,
  use: (file: string) => Promise<T>,
): Promise<T> {
  const { snapshot } = views.of(page);
  if (snapshot?.path !== granted(page, path))
    throw new Failure("FILE_GONE", "pdf: the page has not read this file");
  const using = use(snapshot.file);
  snapshot.uses.add(using);
  return using.finally(() => snapshot.uses.delete(using));
}

async function remove({ file, uses }: Snapshot): Promise<void> {
  await Promise.allSettled(uses);
  await rm(file, { force: true }).catch(() => {});
}
