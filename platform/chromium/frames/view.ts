import type { ChildView, PageSettings, Rectangle } from "../../index.ts";
import type { Core } from "../core.ts";
import { text } from "../page/texts.ts";
import type { ChromiumWindow } from "../windows/window.ts";
import { ChromiumPage } from "./page.ts";

const patienceMs = 30_000;

/** A page in a frame of its own on top of a window's page. It loads once it has been put into a window. */
export class ChromiumView implements ChildView {
  readonly page: ChromiumPage;
  #core: Core;
  #window: ChromiumWindow | undefined;
  #background: string | undefined;
  #bounds: Rectangle = { x: 0, y: 0, width: 0, height: 0 };
  #visible = true;

  constructor(core: Core, settings: PageSettings & { readonly background?: string }) {
    this.#core = core;
    this.page = new ChromiumPage(core, settings);
    this.#background = settings.background;
  }

  enter(window: ChromiumWindow): void {
    if (this.#window && this.#window !== window) {
      throw new Error("A view stays in the window that showed it first: its page would be lost.");
    }
    if (!this.#window) {
      this.#window = window;
      const name = text(this.#core.language(), "document");
      void window.addFrame(this.page, { fills: false, name, background: this.#background });
      window.tell("placeFrame", this.page.id, this.#bounds);
      this.page.takesKeys.on(() => this.#handOverKeys(window));
      // A page that has failed may have nothing to type in.
      this.page.loaded.once(() => setTimeout(() => this.#handOverKeys(window), patienceMs).unref());
    }
    this.#show(this.#visible);
  }

  /** The page takes the keyboard, and what has been typed for it before. */
  async #handOverKeys(window: ChromiumWindow): Promise<void> {
    try {
      window.tell("frameTakesKeys", this.page.id);
      // A busy page would take it late, perhaps when the user has turned to another one.
      await this.page.run(`scheduler.postTask(() => {}, { priority: "background" })`);
      const detail = await window.call("takeEarlyKeys", this.page.id);
      const script = `dispatchEvent(new CustomEvent("tavri:kept", ${JSON.stringify({ detail })}))`;
      // The user has pressed the keys: the page may copy or go full screen as they say.
      if (detail) await this.page.run(script, { userGesture: true });
    } catch {
      // The page was closed meanwhile.
    }
  }

  leave(): void {
    this.#show(false);
  }

  setBounds(bounds: Rectangle): void {
    this.#bounds = bounds;
    this.#window?.tell("placeFrame", this.page.id, bounds);
  }

  setVisible(visible: boolean): void {
    this.#visible = visible;
    this.#show(visible);
  }

  #show(shown: boolean): void {
    this.#window?.tell("showFrame", this.page.id, shown);
  }

  setBackground(colour: string): void {
    this.#background = colour;
    this.#window?.tell("paintFrame", this.page.id, colour);
  }
}
