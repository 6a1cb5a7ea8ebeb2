import type { Page, Window } from "../../platform/index.ts";
import { confirmUnsavedClose } from "../common/documents/index.ts";
import { currentLanguage } from "../common/translator.ts";
import { views } from "./views.ts";

/** Whether a page's project may go: asks the user when there is unsaved work, and has it saved if wished. */
export async function confirmClose(page: Page, window: Window | undefined): Promise<boolean> {
  const view = views.find(page);
  if (!view?.dirty && !view?.isBehind) return true;
  const message =
    currentLanguage() === "vi"
      ? "Dự án 3D này có thay đổi chưa lưu."
      : "This 3D project has unsaved changes.";
  return (await confirmUnsavedClose(view, window, { message })) || page.isDestroyed();
}

/** Closes the tab of a page that is in front. No list of tabs shows a 3D project, so nothing else can. */
export async function closeProject(page: Page): Promise<void> {
  const tabs = views.hooks?.tabs?.();
  const active = tabs?.list().find(tab => tab.active);
  if (active && tabs?.pageOf(active.id) === page) await tabs.closeActive();
}
