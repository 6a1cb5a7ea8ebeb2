/*
 * Looks up pages in the core's shared tables and makes new ones inside views. It also answers the
 * channel on which a page asks for a file's path, by handing the number to the page that asked.
 */
import { filePathChannel } from "../../../bridge/define.ts";
import type { PageSettings, Pages, Window } from "../../index.ts";
import type { Core } from "../core.ts";
import type { ChromiumWindow } from "../windows/window.ts";
import type { ChromiumPage } from "./page.ts";
import { printHidden } from "./printing.ts";
import { ChromiumView } from "./view.ts";

export class ChromiumPages implements Pages {
  #core: Core;

  constructor(core: Core) {
    this.#core = core;
    core.channels.handle(filePathChannel, (page, number: number) =>
      (page as ChromiumPage).pathOfAskedFile(number),
    );
  }
  all(): ChromiumPage[] {
    return [...this.#core.pages.values()];
  }
  byId(id: number): ChromiumPage | undefined {
    return this.#core.pages.get(id);
  }
  focused(): ChromiumPage | undefined {
    return this.#core.focus?.page;
  }
  lastPress(): number {
    return this.#core.lastPress;
  }
  windowOf(page: ChromiumPage): ChromiumWindow | undefined {
    return page.window;
  }
  createView(settings: PageSettings & { readonly background?: string }): ChromiumView {
    return new ChromiumView(this.#core, settings);
  }
  createHidden(parent?: Window): ChromiumPage {
    const { windows } = this.#core;
    // Even a hidden page needs a window, since its loads wait for a frame. A parent that is no
    // longer listed gives way to the first window in the table.
    const window = (parent && windows.get(parent.id)) ?? windows.values().next().value;
    if (!window) throw new Error("No window is open.");
    const view = this.createView({});
    // Hidden and sized before it enters the window, so it is not seen there first.
    view.setVisible(false);
    view.setBounds({ x: 0, y: 0, width: 1024, height: 768 });
    view.enter(window);
    return view.page;
  }
  printHidden(...job: Parameters<Pages["printHidden"]>): Promise<Uint8Array> {
    return printHidden(this.#core, ...job);
  }
}
