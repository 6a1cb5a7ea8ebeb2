import type { Page } from "./pages.ts";
import type { Window } from "./windows.ts";

export type MenuRole =
  | "about"
  | "services"
  | "hide"
  | "hideOthers"
  | "showAll"
  | "quit"
  | "cut"
  | "copy"
  | "paste"
  | "pasteAndMatchStyle"
  | "selectAll"
  | "toggleFullScreen"
  | "closeWindow"
  | "help"
  | "window";

export interface MenuItem {
  readonly type?: "command" | "checkbox" | "separator" | "submenu";
  readonly id?: string;
  readonly label?: string;
  readonly secondLine?: string;
  readonly tooltip?: string;
  readonly role?: MenuRole;
  /** Like "CmdOrCtrl+Shift+S"; works in every window, unless the page has used the keys itself. */
  readonly accelerator?: string;
  /** The accelerators of this item and of those within work only in pages with this kind of bridge. */
  readonly keysIn?: string;
  readonly enabled?: boolean;
  readonly checked?: boolean;
  readonly items?: readonly MenuItem[];
  /** Gets the window that the menu acts on. */
  readonly click?: (window: Window | undefined) => void;
}

export interface Menus {
  /** Undefined until the first `set`: a default menu stands, for editing, full screen and quitting. */
  current(): readonly MenuItem[] | undefined;
  set(menu: readonly MenuItem[]): void;
  setChecked(id: string, checked: boolean): void;
  /** Opens the menu at a place in a page, as F10 does: windows have no menu bar, nor macOS the roles of its own. */
  popUp(page: Page, at: { readonly x: number; readonly y: number }): void;
}
