import type { FileDialog, Page } from "../../../platform/index.ts";
import { statusOf } from "../file-status.ts";
import { showSaveDialogRemembered } from "../remembered-dialogs.ts";
import { resolveDefaultSaveDir } from "../save-locations.ts";
import { dialogParent } from "./views.ts";

export function hasExtension(path: string, extension: string): boolean {
  return path.toLowerCase().endsWith(`.${extension}`);
}

/** The file that the user wants written. It ends as one of the filters does, by default as the first. */
export async function askForPath(
  page: Page,
  dialog: FileDialog & Required<Pick<FileDialog, "filters">>,
): Promise<string | undefined> {
  const extensions = dialog.filters.flatMap(filter => filter.extensions);
  const { filePath } = await showSaveDialogRemembered(
    dialogParent(page),
    dialog,
    await resolveDefaultSaveDir(),
  );
  if (!filePath) return undefined;
  if (extensions.some(extension => hasExtension(filePath, extension))) return filePath;
  const path = `${filePath}.${extensions[0]}`;
  // Nobody has been asked whether the file of that longer name may be replaced.
  return (await statusOf(path)) ? askForPath(page, { ...dialog, defaultPath: path }) : path;
}
