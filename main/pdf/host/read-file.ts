import { stat } from "node:fs/promises";
import type { Page } from "../../../platform/index.ts";
import { withFileSource } from "../../common/byte-source.ts";
import { confirmOverwrite, dialogParent } from "../../common/documents/index.ts";
import { Failure } from "../../common/failures.ts";
import { granted, views } from "./views.ts";

const versionOf = ({ size, mtimeMs }: { size: number; mtimeMs: number }) => `${size} ${mtimeMs}`;

/** A granted file, or a piece of it. Pieces after the first are of the same file as that. */
export function readGrantedFile(
  page: Page,
  path: string,
  range?: { offset: number; length: number },
): Promise<Uint8Array> {
  const { offset = 0, length = Number.POSITIVE_INFINITY } = range ?? {};
  return withFileSource(granted(page, path, offset >= 0 && length >= 0), async source => {
    const view = views.of(page);
    if (offset === 0) view.version = versionOf(source);
    else if (view.version !== versionOf(source))
      throw new Failure("CHANGED_WHILE_READ", "pdf: the file changed while it was read");
    const bytes = new Uint8Array(Math.max(0, Math.min(length, source.size - offset)));
    await source.read(bytes, offset);
    return bytes;
  });
}

export async function sizeOfGrantedFile(page: Page, path: string): Promise<number> {
  return (await stat(granted(page, path))).size;
}

/** Edits name pages and places of the file as the page read it: when it has changed since, the user decides. */
export async function mayRewrite(page: Page, path: string): Promise<boolean> {
  const { version } = views.of(page);
  if (!version || version === versionOf(await stat(path))) return true;
  return confirmOverwrite(dialogParent(page));
}

/** After every write of the file that a page shows. */
export function noteSaved(page: Page, path: string): void {
  const view = views.find(page);
  if (view) Object.assign(view, { currentPath: path, version: undefined });
  views.hooks?.saved(page, path);
}
