import { realpath } from "node:fs/promises";
import { platform } from "../../../platform/current.ts";
import type { FileDialog, Page } from "../../../platform/index.ts";
import { statusOf } from "../file-status.ts";
import { showSaveDialogRemembered } from "../remembered-dialogs.ts";
import { resolveDefaultSaveDir } from "../save-locations.ts";
import { shell } from "../shell/state.ts";
import { documentText } from "./messages.ts";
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

/**
 * `askForPath`, for the file that a document is saved in from now on. One that is open in another tab is none: two tabs
 * would write over each other.
 */
export async function askForOwnPath(
  page: Page,
  dialog: Parameters<typeof askForPath>[1],
): Promise<string | undefined> {
  const path = await askForPath(page, dialog);
  if (!path || !(await isOpenElsewhere(page, path))) return path;
  await platform.dialogs.message(dialogParent(page), {
    kind: "warning",
    message: documentText("openElsewhereMsg"),
    detail: documentText("openElsewhereDetail"),
    buttons: ["OK"],
  });
  return askForOwnPath(page, { ...dialog, defaultPath: path });
}

async function isOpenElsewhere(page: Page, path: string): Promise<boolean> {
  const { tabs } = shell;
  const others = tabs?.list().filter(({ id }) => tabs.pageOf(id) !== page) ?? [];
  // The same file may be written in other letters, or lie behind a link.
  const idOf = async (path: string) => realpath(path).catch(() => path);
  const own = await idOf(path);
  for (const { filePath } of others) if (filePath && (await idOf(filePath)) === own) return true;
  return false;
}
