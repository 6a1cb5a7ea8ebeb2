import type { Rectangle } from "../../index.ts";
import { Emitter } from "../../signal.ts";
import type { Browser, OpenedWindow, WindowBounds, WindowState } from "../browser/browser.ts";

/** Place, size and state of a window: at once as it was told, then as the window manager has it. */
export class Arrangement {
  readonly leftFullScreen = new Emitter();
  bounds: Rectangle;
  state: WindowState = "normal";
  #browser: Browser;
  #opened: Promise<OpenedWindow>;

  constructor(browser: Browser, opened: Promise<OpenedWindow>, bounds: Rectangle) {
    this.#browser = browser;
    this.#opened = opened;
    this.bounds = bounds;
  }

  enter(windowState: WindowState): void {
    // The browser goes from one special state to another only over the normal one.
    const steps: WindowBounds[] = [{ windowState: "normal" }, { windowState }];
    this.#note(windowState);
    this.#tell(windowState === "normal" ? steps.slice(1) : steps);
  }

  place(bounds: Rectangle): void {
    const { x, y, width, height } = bounds;
    this.bounds = bounds;
    this.#note("normal");
    this.#tell([{ windowState: "normal" }, { left: x, top: y, width, height }]);
  }

  /** Learns what the user and the window manager have made of the window. */
  async look(): Promise<void> {
    const seen = await this.#browser.boundsOf(await this.#opened).catch(() => undefined);
    if (!seen) return;
    const { left: x, top: y, width, height, windowState } = seen;
    if (windowState !== "minimized") this.bounds = { x, y, width, height };
    this.#note(windowState);
  }

  #tell(steps: readonly WindowBounds[]): void {
    this.#opened
      .then(async opened => {
        for (const step of steps) await this.#browser.arrange(opened, step);
        await this.look();
      })
      // The window has closed meanwhile.
      .catch(() => {});
  }

  #note(state: WindowState): void {
    const leaves = this.state === "fullscreen" && state !== "fullscreen";
    this.state = state;
    if (leaves) this.leftFullScreen.emit();
  }
}
