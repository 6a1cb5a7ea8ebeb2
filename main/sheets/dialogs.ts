import { platform } from "../../platform/current.ts";
import type { FileDialog, Page } from "../../platform/index.ts";
import { dialogParent, documentText } from "../common/documents/index.ts";
import { statusOf } from "../common/file-status.ts";
import { showSaveDialogRemembered } from "../common/remembered-dialogs.ts";
import { resolveDefaultSaveDir } from "../common/save-locations.ts";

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

/** Warns, and tells which way the user goes on. The first one is proposed. */
export async function chooseWay<Way extends string>(
  page: Page,
  warning: { message: string; detail: string },
  buttons: Readonly<Record<Way, string>>,
): Promise<Way | "cancel"> {
  const ways = Object.keys(buttons) as Way[];
  const pressed = await platform.dialogs.message(dialogParent(page), {
    kind: "warning",
    ...warning,
    buttons: [...ways.map(way => buttons[way]), documentText("btnCancel")],
    defaultIndex: 0,
    cancelIndex: ways.length,
  });
  return ways[pressed] ?? "cancel";
}
