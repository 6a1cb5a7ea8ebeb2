/**
 * Workbooks. A page reads its workbook from a private snapshot, through the sidecar, and sends all its edits with
 * each save. `host.ts` lists what the host answers, and loads when the first workbook opens.
 *
 *   sessions/   opening, reading, renaming and closing        save/      where a save goes, and how it gets there
 *   csv/        CSV files, in and out                         worker/    what would hold the main loop up
 *   sidecar/    the way to the program that reads packages
 */
import { hostMembers } from "../../bridge/sheets.ts";
import { serveFrom } from "../common/channels.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { createSheetsView, untitledWorkbooks, views } from "./views.ts";

let loading: Promise<typeof import("./host.ts")> | undefined;
const host = () => (loading ??= import("./host.ts"));

export const sheetsModule: DocumentModule = {
  kind: "sheets",
  hasAgent: true,
  configure: (page, hooks) => views.configure(page, hooks),
  register() {
    views.registerChannels();
    serveFrom(host, hostMembers);
  },
  createView(path) {
    const view = createSheetsView(path);
    void host().then(({ welcome }) => welcome(view.page));
    return view;
  },
  confirmClose: async (...question) => (await host()).confirmCloseSheets(...question),
  setDriveBridge(bridge) {
    views.drive = bridge;
  },
  save: page => views.save(page),
  onUntitledFile: path => void untitledWorkbooks.add(path),
};
