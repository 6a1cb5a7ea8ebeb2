/*
 * Answers what screens there are and takes pictures of them, by calling whichever window
 * `anyWindow` gives. Single displays are chosen from the full list, which is asked for anew each
 * time.
 */
import { bestDisplay } from "../../displays.ts";
import type { Display, Images, Rectangle, Screens } from "../../index.ts";
import type { Core } from "../core.ts";
import { text } from "../page/texts.ts";
import { anyWindow } from "../windows/front-window.ts";

/** The one source: whatever the user then picks. */
const picked = "screen:picked";

export class ChromiumScreens implements Screens {
  #core: Core;
  #images: Images;

  constructor(core: Core, images: Images) {
    this.#core = core;
    this.#images = images;
  }

  /** The primary one first. The browser has no names for screens: they are counted. */
  async all(): Promise<Display[]> {
    // The sort puts the primary screen first and keeps the order of the others. Ids are places in
    // this list, from 1, so they hold only as long as the screens stay the same.
    const screens = await anyWindow(this.#core).call("listScreens");
    return screens
      .toSorted((a, b) => Number(b.primary) - Number(a.primary))
      .map(({ primary: _, ...display }, index) => ({ id: index + 1, ...display }));
  }
  /**
   * An empty rectangle at the origin leaves the choice to `bestDisplay`; the `primary` flag only
   * orders the list.
   */
  primary(): Promise<Display> {
    return this.matching({ x: 0, y: 0, width: 0, height: 0 });
  }
  async matching(bounds: Rectangle): Promise<Display> {
    return bestDisplay(await this.all(), bounds);
  }

  async sources() {
    return [{ id: picked, name: text(this.#core.language(), "pickScreen") }];
  }
  permission() {
    // The browser asks, for itself.
    return "granted" as const;
  }
  async capture(id: string, width: number, height: number) {
    // Any id but the one from `sources` ends here, before a window is asked.
    if (id !== picked) return undefined;
    const png = await anyWindow(this.#core).call("captureScreen", width, height);
    return png ? this.#images.decode(Buffer.from(png, "base64")) : undefined;
  }
}
