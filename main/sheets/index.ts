/**
 * Workbooks. A page reads its workbook from a private snapshot, through the sidecar, and sends all its edits with
 * each save. `host.ts` lists what the host answers, and loads when the first workbook opens.
 *
 *   sessions/   opening, reading, renaming and closing        save/      where a save goes, and how it gets there
 *   csv/        CSV files, in and out                         worker/    what would hold the main loop up
 *   sidecar/    the way to the program that reads packages
 */
import { hostMembers } from "../../bridge/sheets.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { hostedLate } from "../common/documents/index.ts";
import { createSheetsView, views } from "./views.ts";

export const sheetsModule: DocumentModule = {
  kind: "sheets",
  hasAgent: true,
  ...hostedLate({
    views,
    members: hostMembers,
    load: () => import("./host.ts"),
    createView: createSheetsView,
  }),
};
