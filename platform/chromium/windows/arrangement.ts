import { setTimeout as wait } from "node:timers/promises";
import type { Rectangle } from "../../index.ts";
import { Emitter } from "../../signal.ts";
import type { Browser, OpenedWindow, WindowPlace, WindowState } from "../browser/browser.ts";

/** What the window manager needs for a change, in milliseconds; before, the browser tells the old state. */
const settling = 250;

/** What a window below the size of the screen leaves free for its title bar and borders. */
const frameRoom = 40;

/** A rectangle of the given size in the middle of another. */
export function centredIn(around: Rectangle, width: number, height: number): Rectangle {
  const x = around.x + Math.round((around.width - width) / 2);
  const y = around.y + Math.round((around.height - height) / 2);
  return { x, y, width, height };
}

/** Place, size and state of a window: at once as it was told, then as the window manager has it. */
export class Arrangement {
  readonly leftFullScreen = new Emitter();
  bounds: Rectangle;
  state: WindowState = "normal";
  #beforeMinimized: WindowState = "normal";
  #last: Promise<void> = Promise.resolve();
  #browser: Browser;
  #opened: Promise<OpenedWindow>;

  constructor(browser: Browser, opened: Promise<OpenedWindow>, bounds: Rectangle) {
    this.#browser = browser;
    this.#opened = opened;
    this.bounds = bounds;
  }

  /** Gives a new window its place: the browser opens it where the last one was. */
  async settle(
    opened: OpenedWindow,
    place: WindowPlace,
    screen: Pick<Rectangle, "width" | "height">,
  ) {
    const { x: left, y: top, width, height } = place;
    const tooLarge = left === undefined && (width > screen.width || height > screen.height);
    // A bare display has nothing that maximizes windows: there this alone makes it fit.
    const fitting = { width: screen.width - frameRoom, height: screen.height - frameRoom };
    const bounds = tooLarge ? fitting : { left, top, width, height };
    await this.#browser.arrange(opened, bounds).catch(() => {});
    if (tooLarge) this.enter("maximized");
    else await this.look();
  }

  enter(windowState: WindowState): void {
    this.#inTurn(async opened => {
      const change = { windowState };
      // Some states are only reached from the normal one.
      await this.#browser.arrange(opened, change).catch(async () => {
        await this.#browser.arrange(opened, { windowState: "normal" });
        await this.#browser.arrange(opened, change);
      });
    });
    // Last: what a listener asks for must come after this change.
    this.#note(windowState);
  }

  /** Out of the taskbar, as it was before. */
  restore(): void {
    const { state } = this;
    this.enter(state === "minimized" ? this.#beforeMinimized : "normal");
  }

  place(bounds: Rectangle): void {
    const { x: left, y: top, width, height } = bounds;
    this.bounds = bounds;
    this.#inTurn(async opened => {
      await this.#browser.arrange(opened, { windowState: "normal" });
      await this.#browser.arrange(opened, { left, top, width, height });
    });
    this.#note("normal");
  }

  /** Learns what the user and the window manager have made of the window. */
  async look(): Promise<void> {
    const seen = await this.#opened.then(window => this.#browser.boundsOf(window)).catch(() => {});
    if (!seen) return;
    const { left: x, top: y, width, height, windowState } = seen;
    if (windowState !== "minimized") this.bounds = { x, y, width, height };
    this.#note(windowState);
  }

  #inTurn(change: (opened: OpenedWindow) => Promise<void>): void {
    this.#last = this.#last
      .then(async () => change(await this.#opened))
      .then(() => wait(settling))
      .then(() => this.look())
      // The window has closed meanwhile.
      .catch(() => {});
  }

  #note(state: WindowState): void {
    const leaves = this.state === "fullscreen" && state !== "fullscreen";
    if (state === "minimized" && this.state !== "minimized") this.#beforeMinimized = this.state;
    this.state = state;
    if (leaves) this.leftFullScreen.emit();
  }
}
