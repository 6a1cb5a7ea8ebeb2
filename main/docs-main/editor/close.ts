import type { DocsCloseCheck } from "../../../bridge/records/docs.ts";
import type { Page, Window } from "../../../platform/index.ts";
import { confirmUnsavedClose, PageReply, warnBefore } from "../../common/documents/index.ts";
import { recordOf } from "../../common/loose-values.ts";
import { docsText } from "./messages.ts";
import { views } from "./views.ts";

const checkLimits = { limitMs: 2000, silent: "unresponsive", gone: { dirty: false } } as const;

/** Whether a page may close. It alone knows whether it has unsaved work, so it is asked first. */
export async function confirmClose(page: Page, window: Window | undefined): Promise<boolean> {
  const view = views.find(page);
  // A page that has not yet asked what to show has changed nothing, and would not hear the question.
  if (!view || view.pending.path || view.pending.blank) return true;
  view.closeCheck ??= new PageReply<DocsCloseCheck | "unresponsive">(
    page,
    "docs:close-check",
    checkLimits,
  );
  const check = await view.closeCheck.ask();
  if (check === "unresponsive") {
    view.bringForward();
    return confirmCloseAnyway(window);
  }
  if (!check.dirty && !view.isBehind) {
    await view.work.closed();
    return true;
  }
  if (check.autoSave && (await view.closeSave.ask())) return true;
  return confirmUnsavedClose(view, window, { discard: () => view.work.givenUp() });
}

export function takeCloseCheck(page: Page, reply: unknown): void {
  const { dirty = reply, autoSave } = recordOf(reply);
  views.find(page)?.closeCheck?.settle({ dirty: dirty === true, autoSave: autoSave === true });
}

function confirmCloseAnyway(window: Window | undefined): Promise<boolean> {
  return warnBefore(window, {
    message: docsText("closeNoReplyMsg"),
    detail: docsText("closeNoReplyDetail"),
    goOn: docsText("btnCloseAnyway"),
    proposes: "to cancel",
  });
}
