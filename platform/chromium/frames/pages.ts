import type { PageSettings, Pages } from "../../index.ts";
import type { Core } from "../core.ts";
import type { ChromiumWindow } from "../windows/window.ts";
import type { ChromiumPage } from "./page.ts";
import { printHidden } from "./printing.ts";
import { ChromiumView } from "./view.ts";

export class ChromiumPages implements Pages {
  #core: Core;

  constructor(core: Core) {
    this.#core = core;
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
  windowOf(page: ChromiumPage): ChromiumWindow | undefined {
    return [...this.#core.windows.values()].find(window => window.shows(page));
  }
  createView(settings: PageSettings & { readonly background?: string }): ChromiumView {
    return new ChromiumView(this.#core, settings);
  }
  printHidden(...job: Parameters<Pages["printHidden"]>): Promise<Uint8Array> {
    return printHidden(this.#core, ...job);
  }
}
