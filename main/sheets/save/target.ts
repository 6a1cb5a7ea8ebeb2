/** Where a save goes. */
import {
  askForOwnPath,
  hasExtension,
  offerToDrive,
  saveToPlace,
} from "../../common/documents/index.ts";
import { resolveDefaultSaveDir, safeFileName, uniquePath } from "../../common/save-locations.ts";
import type { SaveDestination, WorkbookSaveRequest } from "../../workbook/records/index.ts";
import { sheetsText } from "../messages/index.ts";
import { asXlsx } from "../sessions/prepare.ts";
import type { WorkbookSession } from "../sessions/session.ts";
import { type SheetsView, views } from "../views.ts";
import { requireOwnFile } from "./own-file.ts";

/** A file, or a new one of that name in a place. */
export type Target =
  string | { readonly place: SaveDestination; readonly name: string; readonly isSilent: boolean };

/** Nothing is written; with a path the user wants CSV there, which the page has to make. */
export interface Canceled {
  readonly canceled: true;
  readonly csvSaveAsPath?: string;
}

/** The place that a request names, else what the user chooses, else the session's file, if nobody has changed it. */
export async function chooseTarget(
  view: SheetsView,
  session: WorkbookSession,
  { mode, dich, tenLuu, imLang }: WorkbookSaveRequest,
): Promise<{ canceled: false; target: Target } | Canceled> {
  const { path, suggestSaveAs, restoreTarget } = session;
  const type = hasExtension(suggestSaveAs ?? restoreTarget ?? path, "xlsm") ? "xlsm" : "xlsx";
  if (dich) {
    const name = safeFileName(tenLuu, type);
    const isSilent = dich.loai === "drive" && imLang === true;
    return name ? { canceled: false, target: { place: dich, name, isSilent } } : { canceled: true };
  }
  if (mode === "save-as" || suggestSaveAs) {
    const target = await askForOwnPath(view.page, saveAsDialog(session, type));
    if (!target) return { canceled: true };
    if (!hasExtension(target, "csv")) return { canceled: false, target };
    view.grantedPaths.add(target);
    return { canceled: true, csvSaveAsPath: target };
  }
  const target = restoreTarget ?? path;
  await requireOwnFile(view, target);
  return { canceled: false, target };
}

/** Lets `write` make the file, and gives the path where the workbook is from now on. */
export async function writeToTarget(
  view: SheetsView,
  target: Target,
  write: (path: string) => Promise<void>,
): Promise<string> {
  if (typeof target === "string") return write(target).then(() => target);
  if (!target.isSilent) return saveToPlace(views.drive, target.place, target.name, write);
  using saving = new DisposableStack();
  // When Drive does not take it, it stays where the user will find it.
  const path = await uniquePath(await resolveDefaultSaveDir(), target.name, saving);
  await write(path);
  return offerToDrive(views.drive, view, path);
}

function saveAsDialog(
  { path, suggestSaveAs, csvSourcePath, restoreTarget }: WorkbookSession,
  type: "xlsx" | "xlsm",
) {
  const notice = sheetsText("csvSaveAsNotice");
  return {
    defaultPath: suggestSaveAs ?? (csvSourcePath && asXlsx(csvSourcePath)) ?? restoreTarget ?? path,
    filters:
      type === "xlsm"
        ? [{ name: sheetsText("filterXlsm"), extensions: ["xlsm"] }]
        : [
            { name: sheetsText("filterXlsx"), extensions: ["xlsx"] },
            { name: sheetsText("filterCsv"), extensions: ["csv"] },
          ],
    ...(csvSourcePath && { title: notice, message: notice }),
  };
}
