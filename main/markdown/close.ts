import { platform } from "../../platform/current.ts";
import type { Page, Window } from "../../platform/index.ts";
import { discardPendingAssets } from "./assets/clean-up.ts";
import { markdownMessage } from "./messages.ts";
import { viewOf } from "./views.ts";

const saveLimitMs = 120_000;

/** Whether a document's tab may close: asks the user when there is unsaved work, and has it saved if wished. */
export async function askMarkdownClose(page: Page, window: Window | undefined): Promise<boolean> {
  if (page.isDestroyed() || !viewOf(page).dirty) return true;
  const parent = window && !window.isDestroyed() ? window : undefined;
  const pressed = await platform.dialogs.message(parent, {
    kind: "warning",
    message: markdownMessage("closeUnsavedMsg"),
    detail: markdownMessage("closeUnsavedDetail"),
    buttons: [
      markdownMessage("btnSave"),
      markdownMessage("btnDontSave"),
      markdownMessage("btnCancel"),
    ],
    defaultIndex: 0,
    cancelIndex: 2,
  });
  if (pressed === 0) return !page.isDestroyed() && savedByPage(page);
  if (pressed === 1 && !page.isDestroyed()) await forgetAddedImages(page);
  return pressed === 1;
}

async function forgetAddedImages(page: Page): Promise<void> {
  const { currentPath } = viewOf(page);
  if (!currentPath) return;
  const { errors } = await discardPendingAssets(currentPath);
  if (errors.length) console.error("[markdown] pending asset discard incomplete:", errors);
}

function savedByPage(page: Page): Promise<boolean> {
  const view = viewOf(page);
  return new Promise(resolve => {
    const settle = (saved: boolean) => {
      clearTimeout(timer);
      delete view.closeSaveWaiter;
      resolve(saved);
    };
    const timer = setTimeout(settle, saveLimitMs, false);
    view.closeSaveWaiter = settle;
    page.send("markdown:close-save-request");
  });
}
