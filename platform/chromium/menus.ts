import type { MenuItem, Menus } from "../index.ts";

export class ChromiumMenus implements Menus {
  #menu: readonly MenuItem[] | undefined;
  #checked = new Map<string, boolean>();

  current(): readonly MenuItem[] | undefined {
    return this.#menu;
  }
  set(menu: readonly MenuItem[]): void {
    this.#menu = menu;
    this.#checked.clear();
  }
  setChecked(id: string, checked: boolean): void {
    this.#checked.set(id, checked);
  }
}
