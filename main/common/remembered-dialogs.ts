import { basename, dirname, join } from "node:path";
import { platform } from "../../platform/current.ts";
import type { Dialogs, FileDialog, OpenDialog, Window } from "../../platform/index.ts";
import { isInDriveCache, resolveDefaultSaveDir } from "./save-locations.ts";

/** Where the user last opened or saved something: one folder for all dialogs of a run. */
const lastFolders = new WeakMap<Dialogs, string>();

/** Shows the open dialog in the folder used last, else in `fallbackFolder`. */
export async function showOpenDialogRemembered(
  parent: Window | undefined,
  dialog: OpenDialog,
  fallbackFolder?: string,
): ReturnType<Dialogs["open"]> {
  const { dialogs } = platform;
  const result = await dialogs.open(parent, startingIn(dialogs, dialog, fallbackFolder));
  const [first] = result.filePaths;
  if (!result.canceled && first) {
    lastFolders.set(dialogs, dialog.select === "folders" ? first : dirname(first));
  }
  return result;
}

/**
 * Shows the save dialog in the folder used last, else in `fallbackFolder`. For a file from Drive it starts among the
 * documents: what is saved beside the copy would be found by nobody.
 */
export async function showSaveDialogRemembered(
  parent: Window | undefined,
  dialog: FileDialog,
  fallbackFolder?: string,
): ReturnType<Dialogs["save"]> {
  const { dialogs } = platform;
  const { defaultPath = "" } = dialog;
  const shown = isInDriveCache(defaultPath)
    ? { ...dialog, defaultPath: join(await resolveDefaultSaveDir(), basename(defaultPath)) }
    : startingIn(dialogs, dialog, fallbackFolder);
  const result = await dialogs.save(parent, shown);
  if (!result.canceled && result.filePath) lastFolders.set(dialogs, dirname(result.filePath));
  return result;
}

function startingIn<D extends FileDialog>(dialogs: Dialogs, dialog: D, fallback?: string): D {
  const folder = lastFolders.get(dialogs) ?? fallback;
  const { defaultPath = "" } = dialog;
  // A path with a folder in it was chosen by the caller.
  if (!folder || basename(defaultPath) !== defaultPath) return dialog;
  return { ...dialog, defaultPath: join(folder, defaultPath) };
}
