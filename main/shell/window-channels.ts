import { platform } from "../../platform/current.ts";
import type { Page, Window } from "../../platform/index.ts";
import { answer } from "../common/channels.ts";
import { shell } from "../common/shell/state.ts";

/** Lets a page work the window that holds it. */
export function registerWindowChannels(): void {
  answer("window:minimize", page => windowFor(page)?.minimize());
  answer("window:maximize", page => toggleMaximized(windowFor(page)));
  answer("window:close", page => windowFor(page)?.close());
  answer("window:isMaximized", page => windowFor(page)?.isMaximized() ?? false);
  answer("window:menu", (page, x, y) => platform.menus.popUp(page, { x, y }));
}

function windowFor(page: Page): Window | undefined {
  return platform.pages.windowOf(page) ?? shell.mainWindow;
}

/** Fills the screen with the window, or gives it back its size. */
export function toggleMaximized(window: Window | undefined): void {
  if (window?.isMaximized()) window.restore();
  else window?.maximize();
}
