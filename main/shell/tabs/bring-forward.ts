import type { DocTabInfo } from "../../../bridge/records/documents.ts";
import type { Page } from "../../../platform/index.ts";
import { screenOf } from "../../common/file-types.ts";
import { shell } from "../../common/shell/state.ts";

/** The tab that shows a page; none for a page in a window of its own. */
export function tabOf(page: Page): DocTabInfo | undefined {
  return shell.tabs?.list().find(({ id }) => shell.tabs?.pageOf(id) === page);
}

/** For a user who asks for a document: it gets the keyboard too. */
export function turnTo(page: Page): void {
  const tab = tabOf(page);
  if (tab) shell.tabs?.activate(tab.id);
  bringForward(page);
}

/** Activates a page's tab and brings up its screen: an active tab alone may lie behind the chat or a work app. */
export function bringForward(page: Page): void {
  const tab = tabOf(page);
  if (!tab) return;
  if (!tab.active) shell.tabs?.activate(tab.id);
  shell.mainWindow?.page.send(`route:${screenOf(tab.kind)}`);
}
