import type { MenuItem, Menus, Window } from "../index.ts";
import { combinationOf, type FrameGuards } from "./frame-guard.ts";

export class ChromiumMenus implements Menus {
  #guards: FrameGuards;
  #menu: readonly MenuItem[] | undefined;
  #byKeys = new Map<string, MenuItem>();
  #checked = new Map<string, boolean>();

  constructor(guards: FrameGuards) {
    this.#guards = guards;
  }

  current(): readonly MenuItem[] | undefined {
    return this.#menu;
  }

  set(menu: readonly MenuItem[]): void {
    this.#menu = menu;
    this.#checked.clear();
    this.#byKeys = new Map(
      itemsOf(menu).flatMap(item =>
        item.accelerator && item.click ? [[combinationOf(item.accelerator), item]] : [],
      ),
    );
    this.#guards.useKeys([...this.#byKeys.keys()]);
  }

  setChecked(id: string, checked: boolean): void {
    this.#checked.set(id, checked);
  }

  /** Carries out the command that belongs to the keys pressed in a window. */
  press(keys: string, window: Window | undefined): void {
    const item = this.#byKeys.get(keys);
    if (item?.enabled !== false) item?.click?.(window);
  }
}

function itemsOf(menu: readonly MenuItem[]): MenuItem[] {
  return menu.flatMap(item => [item, ...itemsOf(item.items ?? [])]);
}
