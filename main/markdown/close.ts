import type { Page, Window } from "../../platform/index.ts";
import { confirmUnsavedClose } from "../common/documents/index.ts";
import { discardPendingAssets } from "./assets/clean-up.ts";
import { views } from "./views.ts";

/** Whether a document's tab may close: asks the user when there is unsaved work, and has it saved if wished. */
export async function confirmClose(page: Page, window: Window | undefined): Promise<boolean> {
  const view = views.find(page);
  if (!view?.dirty && !view?.isBehind) return true;
  return confirmUnsavedClose(view, window, { discard: () => forgetAddedImages(view.currentPath) });
}

async function forgetAddedImages(document: string | undefined): Promise<void> {
  if (!document) return;
  const { errors } = await discardPendingAssets(document);
  if (errors.length) console.error("[markdown] pending asset discard incomplete:", errors);
}
