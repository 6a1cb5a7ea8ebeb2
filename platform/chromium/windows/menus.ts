import type { MenuItem, MenuRole, Menus, Page } from "../../index.ts";
import type { FrameGuards } from "../frames/frame-guard.ts";
import type { ChromiumPage } from "../frames/page.ts";
import type { Language, MenuLine } from "../page/contract.ts";
import { text } from "../page/texts.ts";
import { combinationOf } from "./key-combination.ts";
import type { ChromiumWindow } from "./window.ts";

/** Opens the application menu; the key that does it on most systems. */
const menuKey = "f10";

const editing = ["cut", "copy", "paste", "pasteAndMatchStyle", "selectAll"] as const;
const isEditing = (role: MenuRole): role is (typeof editing)[number] =>
  (editing as readonly MenuRole[]).includes(role);

const labelled = [...editing, "toggleFullScreen", "closeWindow", "quit"] as const;
const macOnly: readonly (MenuRole | undefined)[] = [
  "about",
  "services",
  "hide",
  "hideOthers",
  "showAll",
];

/** Stands until the application sets its own. Nothing in it can lose unsaved work. */
const defaultMenu: readonly MenuItem[] = [
  { role: "cut" },
  { role: "copy" },
  { role: "paste" },
  { role: "selectAll" },
  { type: "separator" },
  { role: "toggleFullScreen", accelerator: "F11" },
  { role: "quit" },
];

/** Where a menu stands: in a window, in the frame of a page. */
export type MenuPlace = { readonly x: number; readonly y: number; readonly frame?: number };

export class ChromiumMenus implements Menus {
  #guards: FrameGuards;
  #quit: () => void;
  #menu: readonly MenuItem[] | undefined;
  #language: () => Language;
  #checked = new Map<string, boolean>();

  constructor(guards: FrameGuards, language: () => Language, quit: () => void) {
    this.#guards = guards;
    this.#language = language;
    this.#quit = quit;
    this.#tellKeys();
  }

  current(): readonly MenuItem[] | undefined {
    return this.#menu;
  }

  set(menu: readonly MenuItem[]): void {
    this.#menu = menu;
    this.#checked.clear();
    this.#tellKeys();
  }

  #tellKeys(): void {
    this.#guards.useKeys(kind => [menuKey, ...this.#byKeys(kind).keys()]);
  }

  /** The items that have keys in a kind of page. Pages cut and paste by themselves. */
  #byKeys(kind: string | undefined): Map<string, MenuItem> {
    const items = itemsOf(this.#menu ?? defaultMenu, ({ keysIn = kind }) => keysIn === kind);
    return new Map(
      items.flatMap(item =>
        item.accelerator && !(item.role && isEditing(item.role))
          ? [[combinationOf(item.accelerator), item]]
          : [],
      ),
    );
  }

  setChecked(id: string, checked: boolean): void {
    this.#checked.set(id, checked);
  }

  popUp(page: Page, at: MenuPlace): void {
    const { window } = page as ChromiumPage;
    if (window) void this.show(this.#menu ?? defaultMenu, window, { ...at, frame: page.id });
  }

  /** Carries out what belongs to the keys pressed in a window. */
  async press(keys: string, window: ChromiumWindow, page?: ChromiumPage): Promise<void> {
    const item = this.#byKeys(page?.settings.bridge?.kind).get(keys);
    // Commands are out of reach below a dialog or menu of the window.
    if (item) (page || item.role) && this.#carryOut(item, window);
    else if (keys === menuKey) await this.show(this.#menu ?? defaultMenu, window, { x: 0, y: 0 });
  }

  /** Shows a menu in the window and carries out what the user chooses. */
  async show(menu: readonly MenuItem[], window: ChromiumWindow, at: MenuPlace): Promise<void> {
    const lines = menu.filter(isShown).map(item => this.#line(item));
    const chosen = await window.call("chooseFromMenu", { at, lines }).catch(() => undefined);
    const item = chosen === undefined ? undefined : itemsOf(menu, isShown)[chosen];
    if (item) this.#carryOut(item, window);
  }

  #line(item: MenuItem): MenuLine {
    const { type, label, secondLine, tooltip, accelerator, items, id = "" } = item;
    const role = labelled.find(one => one === item.role);
    return {
      separator: type === "separator",
      label: label ?? (role ? text(this.#language(), role) : ""),
      secondLine,
      tooltip,
      keys: accelerator?.replace(/CmdOrCtrl|CommandOrControl/i, "Ctrl"),
      disabled: item.enabled === false,
      checked: type === "checkbox" ? (this.#checked.get(id) ?? item.checked === true) : undefined,
      lines: items?.filter(isShown).map(inner => this.#line(inner)),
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

function isShown({ role }: MenuItem): boolean {
  return !macOnly.includes(role);
}

/** The items that count, with those within them, in the order in which a reader meets them; no separators. */
function itemsOf(menu: readonly MenuItem[], counts: (item: MenuItem) => boolean): MenuItem[] {
  return menu
    .filter(item => item.type !== "separator" && counts(item))
    .flatMap(item => [item, ...itemsOf(item.items ?? [], counts)]);
}
