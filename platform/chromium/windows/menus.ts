import type { MenuItem, MenuRole, Menus, Page } from "../../index.ts";
import type { FrameGuards } from "../frames/frame-guard.ts";
import type { ChromiumPage } from "../frames/page.ts";
import type { MenuLine } from "../page/contract.ts";
import { combinationOf } from "./key-combination.ts";
import type { ChromiumWindow } from "./window.ts";

/** Opens the application menu; the key that does it on most systems. */
const menuKey = "f10";

const editing = ["cut", "copy", "paste", "pasteAndMatchStyle", "selectAll"] as const;
const isEditing = (role: MenuRole): role is (typeof editing)[number] =>
  (editing as readonly MenuRole[]).includes(role);

/** Where a menu stands: in a window, in the frame of a page. */
export type MenuPlace = { readonly x: number; readonly y: number; readonly frame?: number };

export class ChromiumMenus implements Menus {
  #guards: FrameGuards;
  #quit: () => void;
  #menu: readonly MenuItem[] | undefined;
  #byKeys = new Map<string, MenuItem>();
  #checked = new Map<string, boolean>();

  constructor(guards: FrameGuards, quit: () => void) {
    this.#guards = guards;
    this.#quit = quit;
  }

  current(): readonly MenuItem[] | undefined {
    return this.#menu;
  }

  set(menu: readonly MenuItem[]): void {
    this.#menu = menu;
    this.#checked.clear();
    this.#byKeys = new Map();
    for (const item of itemsOf(menu)) {
      // Pages cut and paste by themselves.
      if (!item.accelerator || (item.role && isEditing(item.role))) continue;
      this.#byKeys.set(combinationOf(item.accelerator), item);
    }
    this.#guards.useKeys([menuKey, ...this.#byKeys.keys()]);
  }

  setChecked(id: string, checked: boolean): void {
    this.#checked.set(id, checked);
  }

  popUp(page: Page, at: MenuPlace): void {
    const { window } = page as ChromiumPage;
    if (window && this.#menu) void this.show(this.#menu, window, { ...at, frame: page.id });
  }

  /** Carries out what belongs to the keys pressed in a window. */
  async press(keys: string, window: ChromiumWindow): Promise<void> {
    const item = this.#byKeys.get(keys);
    if (item) this.#carryOut(item, window);
    else if (keys === menuKey && this.#menu) await this.show(this.#menu, window, { x: 0, y: 0 });
  }

  /** Shows a menu in the window and carries out what the user chooses. */
  async show(menu: readonly MenuItem[], window: ChromiumWindow, at: MenuPlace): Promise<void> {
    const lines = menu.map(item => this.#line(item));
    const chosen = await window.ask("chooseFromMenu", { at, lines }).catch(() => undefined);
    const item = chosen === undefined ? undefined : itemsOf(menu)[chosen];
    if (item) this.#carryOut(item, window);
  }

  #line(item: MenuItem): MenuLine {
    const { type, label = "", secondLine, tooltip, accelerator, items, id = "" } = item;
    return {
      separator: type === "separator",
      label,
      secondLine,
      tooltip,
      keys: accelerator?.replace(/CmdOrCtrl|CommandOrControl/i, "Ctrl"),
      disabled: item.enabled === false,
      checked: type === "checkbox" ? (this.#checked.get(id) ?? item.checked === true) : undefined,
      lines: items?.map(inner => this.#line(inner)),
    };
  }

  #carryOut({ enabled, role, click }: MenuItem, window: ChromiumWindow): void {
    if (enabled === false) return;
    if (role === "quit") this.#quit();
    else if (role === "closeWindow") window.close();
    else if (role === "toggleFullScreen") window.setFullScreen(!window.isFullScreen());
    else if (role && isEditing(role)) window.edit(role);
    else click?.(window);
  }
}

/** All items in the order in which a reader meets them, without separators. */
function itemsOf(menu: readonly MenuItem[]): MenuItem[] {
  return menu
    .filter(item => item.type !== "separator")
    .flatMap(item => [item, ...itemsOf(item.items ?? [])]);
}
