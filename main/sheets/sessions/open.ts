import { platform } from "../../../platform/current.ts";
import type { Page } from "../../../platform/index.ts";
import { dialogParent } from "../../common/documents/index.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import { uuid } from "../../workbook/records/fields.ts";
import type { WorkbookOpenResult } from "../../workbook/records/index.ts";
import { sheetsText } from "../messages/index.ts";
import { type SheetsChannels, type SheetsView, views } from "../views.ts";
import { prepareOpenPath } from "./prepare.ts";
import { closeWorkbookSession, openWorkbookSession } from "./session.ts";
import { removeQuietly } from "./temporary.ts";

export const openChannels = {
  "sheets:has-queued-workbook": view => view.queuedPath !== undefined,
  "workbook:select": selectWorkbook,
  "workbook:recovery-prompt-reply": (view, restore) =>
    view.recoveryPrompt?.settle(restore === true ? "restore" : "discard"),
  "workbook:close"(view, sessionId) {
    view.saveTransfers.discardSession(uuid.parse(sessionId));
    return closeWorkbookSession(view, sessionId);
  },
} satisfies SheetsChannels;

/** Opens the file of the view's tab, else one that the user chooses. Null when she does not, or the page is gone. */
async function selectWorkbook(view: SheetsView): Promise<WorkbookOpenResult | null> {
  const { page, queuedPath } = view;
  view.queuedPath = undefined;
  const path = queuedPath ?? (developersWorkbook() || (await askForWorkbook(page)));
  if (!path) return null;
  const origin = await prepareOpenPath(view, path);
  const file = await openWorkbookSession(view, origin).catch(async error => {
    await removeQuietly(origin.importTempDir);
    throw error;
  });
  if (page.isDestroyed()) return null;
  views.hooks?.fileChanged(page, path);
  return file;
}

function developersWorkbook(): string | undefined {
  return platform.app.packaged ? undefined : process.env.XLSX_OPEN_PATH;
}

async function askForWorkbook(page: Page): Promise<string | undefined> {
  const { filePaths } = await showOpenDialogRemembered(dialogParent(page), {
    filters: [
      { name: sheetsText("filterSpreadsheets"), extensions: ["xlsx", "xlsm", "xls", "csv"] },
    ],
  });
  return filePaths[0];
}
