import type { WindowSettings, Windows } from "../../index.ts";
import type { Emitter } from "../../signal.ts";
import type { Core } from "../core.ts";
import { ChromiumWindow } from "./window.ts";

export class ChromiumWindows implements Windows {
  readonly systemFrame = true;
  #core: Core;
  #allClosed: Emitter;

  constructor(core: Core, allClosed: Emitter) {
    this.#core = core;
    this.#allClosed = allClosed;
  }
  create(settings: WindowSettings): ChromiumWindow {
    const window = new ChromiumWindow(this.#core, settings);
    window.closed.once(() => {
      if (!this.#core.windows.size) this.#allClosed.emit();
    });
    return window;
  }
  all(): ChromiumWindow[] {
    return [...this.#core.windows.values()];
  }
  byId(id: number): ChromiumWindow | undefined {
    return this.#core.windows.get(id);
  }
  focused(): ChromiumWindow | undefined {
    return this.all().find(window => window.isFocused());
  }
}
