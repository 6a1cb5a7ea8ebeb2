import type { Page, Window } from "../../../platform/index.ts";
import { confirmUnsavedClose } from "../../common/documents/index.ts";
import type { ViewChannels } from "../channels.ts";
import { slidesMessage } from "../messages/index.ts";
import { isSessionDirty } from "../session/session.ts";
import { sessionEditorViews, views } from "../views.ts";
import { noteGivenUp } from "./autosave.ts";

export const closeChannels = {
  "slides:autosave-pref"(view, on) {
    view.savesByItself = on === true;
  },
} satisfies ViewChannels;

/** Whether a deck's tab may close: asks the user when that would lose work, and has it saved if wished. */
export async function confirmCloseSlides(page: Page, window: Window | undefined): Promise<boolean> {
  const view = views.find(page);
  const session = view?.session;
  if (!view || !session || !(isSessionDirty(session) || view.isBehind)) return true;
  // When the window closes, all views are asked before any goes: the last must not rely on the first.
  view.isLeaving =
    !view.isBehind && sessionEditorViews(session).some(other => other !== view && !other.isLeaving);
  if (view.isLeaving) return true;
  if (view.savesByItself && session.path && (await view.closeSave.ask())) return true;
  return confirmUnsavedClose(view, window, {
    message: slidesMessage("closeUnsavedMsg"),
    discard: () => noteGivenUp(session),
  });
}
