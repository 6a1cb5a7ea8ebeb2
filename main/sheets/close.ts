/** Whether a workbook's tab may close. */
import type { Page, Window } from "../../platform/index.ts";
import { confirmUnsavedClose } from "../common/documents/index.ts";
import { sheetsText } from "./messages/index.ts";
import { discardRecoveryOf } from "./sessions/session.ts";
import { type SheetsChannels, views } from "./views.ts";
import { prepareForSaving } from "./worker/index.ts";

export const closeChannels: SheetsChannels = {
  "workbook:pending-edits"(view, count) {
    if (!Number.isFinite(count) || count < 0) return;
    if (!view.pendingEdits && count >= 1) prepareForSaving();
    view.pendingEdits = Math.floor(count);
  },
};

/** Asks the user when there are unsaved edits, and has them saved if she wishes. */
export async function confirmCloseSheets(page: Page, window: Window | undefined): Promise<boolean> {
  const view = views.find(page);
  if (!view?.pendingEdits) return true;
  const mayClose = await confirmUnsavedClose(view, window, {
    message: sheetsText("closeUnsavedMsg", { count: view.pendingEdits }),
    detail: sheetsText("closeUnsavedDetail"),
    async discard() {
      for (const session of view.sessions.values()) await discardRecoveryOf(session);
    },
  });
  return mayClose;
}
