/*
 * Makes the windows of the browser shell and keeps them by id while they are open. `create` enters
 * a window and ties its removal to its `closed` signal. The lookups read the same map, so a closed
 * window is no longer found.
 */
import type { WindowSettings, Windows } from "../../index.ts";
import type { Emitter } from "../../signal.ts";
import type { Core } from "../core.ts";
import { ChromiumWindow } from "./window.ts";

export class ChromiumWindows implements Windows {
  readonly systemFrame = true;
  #core: Core;
  #allClosed: Emitter;
  /** Without those that a dialog makes for itself: an application ends although nobody answers it any more. */
  #made = new Map<number, ChromiumWindow>();

  constructor(core: Core, allClosed: Emitter) {
    this.#core = core;
    this.#allClosed = allClosed;
  }
  create(settings: WindowSettings): ChromiumWindow {
    const window = new ChromiumWindow(this.#core, settings);
    this.#made.set(window.id, window);
    window.closed.once(() => {
      this.#made.delete(window.id);
      // The window leaves the map first, so the size is zero when the last one has closed.
      if (!this.#made.size) this.#allClosed.emit();
    });
    return window;
  }
  all(): ChromiumWindow[] {
    return [...this.#made.values()];
  }
  byId(id: number): ChromiumWindow | undefined {
    return this.#made.get(id);
  }
  focused(): ChromiumWindow | undefined {
    return this.all().find(window => window.isFocused());
  }
}
