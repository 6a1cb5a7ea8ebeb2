/*
 * Moves a blank PDF to a name made from its title and makes the page's state follow it. The path
 * must be granted and still listed as untitled; a successful move takes it off that list, so a
 * second call does nothing. The move takes the turn of the old path, and only then are the grants,
 * the current path, the snapshot and the guard changed.
 */
import { basename, dirname, join } from "node:path";
import type { Page } from "../../../platform/index.ts";
import { inTurn } from "../../common/turns.ts";
import { unfitForNames } from "../new-files.ts";
import { moveFileSafely } from "./move-file.ts";
import { isGranted, views } from "./views.ts";

const notRenamed = { renamed: false } as const;

export function isUntitled(page: Page, path: unknown): path is string {
  return isGranted(page, path) && views.untitled.has(path);
}

/** Names a blank PDF after its title, in its own folder, at most once. */
export async function autoRename(page: Page, path: unknown, title: unknown) {
  if (!isUntitled(page, path) || typeof title !== "string") return notRenamed;
  const name = pdfFileNameFromTitle(title);
  const moved = name && (await inTurn(path, () => moveToFreeName(path, name)));
  if (!moved) return notRenamed;
  views.untitled.delete(path);
  const view = views.of(page);
  view.grantedPaths.clear();
  view.grantedPaths.add(moved);
  Object.assign(view, { currentPath: moved, saveTarget: undefined });
  // withSnapshot compares this path with the granted one; with the old path left here, later edits
  // would fail as FILE_GONE.
  if (view.snapshot?.path === path) view.snapshot.path = moved;
  await view.guard.recordStatus(moved);
  try {
    views.hooks?.fileChanged(page, moved);
  } catch (error) {
    console.error("[pdf] auto-rename hook failed:", error);
  }
  return { renamed: true, path: moved, name: basename(moved) } as const;
}

function pdfFileNameFromTitle(title: string): string {
  const words = title.replace(unfitForNames, " ").replace(/\s+/g, " ").trim();
  const bare = words.replace(/^\.+|\.+$/g, "").trim();
  // The cut at 40 counts UTF-16 units and may split an emoji in two; the lone half is then
  // removed, and so is a space left at the end.
  return bare
    .slice(0, 40)
    .replace(/\p{Surrogate}/gu, "")
    .trim();
}

async function moveToFreeName(path: string, name: string): Promise<string | undefined> {
  for (let n = 1; n <= 10_000; n++) {
    const candidate = join(dirname(path), n === 1 ? `${name}.pdf` : `${name}-${n}.pdf`);
    // The file already has the best name it can get: for the title "Report", a file named
    // Report-2.pdf stays put when Report.pdf is taken.
    if (candidate === path) break;
    const outcome = await moveFileSafely(path, candidate);
    if (outcome === "moved") return candidate;
    if (outcome === "occupied") continue;
    console.error("[pdf] auto-rename failed");
    break;
  }
  return undefined;
}
