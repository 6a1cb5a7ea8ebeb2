/** Whether a workbook's tab may close. */
import type { Page, Window } from "../../platform/index.ts";
import { confirmUnsavedClose, PageReply } from "../common/documents/index.ts";
import { sheetsText } from "./messages/index.ts";
import { isRecoverable } from "./save/recovery.ts";
import { type SheetsChannels, type SheetsView, views } from "./views.ts";
import { prepareForSaving } from "./worker/index.ts";

/** How long a quit waits for a recovery copy before it asks the user after all. */
const lastCopyLimitMs = 10_000;

export const closeChannels = {
  "workbook:pending-edits"(view, count) {
    if (!Number.isFinite(count) || count < 0) return;
    if (!view.pendingEdits && count >= 1) prepareForSaving();
    view.pendingEdits = Math.floor(count);
  },
  "workbook:recovery-result": (view, isWritten) => view.lastCopy?.settle(isWritten === true),
} satisfies SheetsChannels;

/** Asks the user when there are unsaved edits, and has them saved if she wishes. A quit asks only where they would be lost. */
export async function confirmCloseSheets(
  page: Page,
  window: Window | undefined,
  quitting = false,
): Promise<boolean> {
  const view = views.find(page);
  if (!view) return true;
  const sessions = () => [...view.sessions.values()];
  if (!view.pendingEdits && !view.isBehind) {
    await Promise.all(sessions().map(({ work }) => work.closed()));
    return true;
  }
  if (quitting && !view.isBehind && (await keepForNextRun(view))) return true;
  return confirmUnsavedClose(view, window, {
    message: sheetsText("closeUnsavedMsg", { count: view.pendingEdits || 1 }),
    detail: sheetsText("closeUnsavedDetail"),
    discard: async () => void (await Promise.all(sessions().map(({ work }) => work.givenUp()))),
  });
}

/** True when all edits are in a recovery copy. That is offered with its file, which an untitled workbook lacks. */
async function keepForNextRun(view: SheetsView): Promise<boolean> {
  const comesBack = view.sessions
    .values()
    .every(session => isRecoverable(session) && !views.untitled.has(session.work.file));
  if (!comesBack) return false;
  view.lastCopy ??= new PageReply(view.page, "workbook:recovery-request", {
    limitMs: lastCopyLimitMs,
    silent: false,
    gone: true,
  });
  return view.lastCopy.ask();
}
