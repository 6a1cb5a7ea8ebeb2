/*
 * Measures, converts and shrinks pictures by running script functions in one hidden page. Each job
 * passes through #work, which takes turns, gets the page from #ready and restarts the idle timer
 * afterwards. The page is made on first need and made anew once it has been closed or destroyed.
 * Results come back as data addresses and are turned into bytes here.
 */
import { readFile } from "node:fs/promises";
import { resolve } from "node:path";
import type { Images, Picture } from "../../index.ts";
import { takingTurns } from "../../turns.ts";
import type { ChromiumPage } from "../frames/page.ts";
import type { ChromiumPages } from "../frames/pages.ts";
import { measure, redraw, thumbnail } from "./images-script.ts";

/** How long the page waits for more work, in milliseconds. */
const idleTime = 10_000;

/** The browser's decoders, in a hidden page: a file that brings one down takes no window with it. */
export class ChromiumImages implements Images {
  #pages: ChromiumPages;
  #page: ChromiumPage | undefined;
  #idle: NodeJS.Timeout | undefined;
  #inTurn = takingTurns();

  constructor(pages: ChromiumPages) {
    this.#pages = pages;
  }

  async decode(source: Uint8Array | string): Promise<Picture | undefined> {
    const bytes = typeof source === "string" ? await readFile(source).catch(() => {}) : source;
    if (!bytes) return undefined;
    const base64 = Buffer.from(bytes).toString("base64");
    // Undefined either because the bytes are no picture or because decoding them ended the page;
    // the caller sees no difference.
    const size = await this.#work(page => runIn(page, measure, base64));
    return size && this.#picture(base64, ...size);
  }

  async thumbnail(path: string, width: number, height: number): Promise<Uint8Array | undefined> {
    const address = await this.#work(async page => {
      // Filling the field and reading it must share one turn, since the next job could put another
      // file into the same page.
      await page.fillFileField(resolve(path));
      return runIn(page, thumbnail, width, height);
    });
    return address ? bytesOf(address) : undefined;
  }

  #picture(base64: string, width: number, height: number): Picture {
    return {
      width,
      height,
      png: async () => {
        const png = bytesOf(await this.#work(page => runIn(page, redraw, base64, width, height)));
        // A canvas beyond the browser's limits gives "data:,", which leaves no bytes; a page that
        // ended during the work gives none either.
        if (!png.length) throw new Error("The picture is too large.");
        return png;
      },
      resize: async to => {
        const whole = (length: number) => Math.max(1, Math.round(length));
        // Nothing is drawn until png is called, and always from the first bytes, so repeated
        // resizing does not add up losses. A picture of 400 by 300 resized to 100 becomes 100 by
        // 75.
        return this.#picture(base64, whole(to), whole((height * to) / width));
      },
    };
  }

  /** Undefined when the work has ended the page. */
  #work<T>(work: (page: ChromiumPage) => Promise<T>): Promise<T | undefined> {
    return this.#inTurn(async () => {
      clearTimeout(this.#idle);
      const page = await this.#ready();
      try {
        // The await keeps the catch and the timer below tied to the end of the work, not to its
        // start.
        return await work(page);
      } catch (error) {
        if (page.isDestroyed()) return undefined;
        throw error;
      } finally {
        this.#idle = setTimeout(() => page.close(), idleTime).unref();
      }
    });
  }

  async #ready(): Promise<ChromiumPage> {
    if (this.#page && !this.#page.isDestroyed()) return this.#page;
    const page = this.#pages.createHidden();
    page.gone.once(() => page.close());
    await page.loadHtml('<input type="file">');
    // Kept only once it has loaded: after a failed load the next job starts with a new page.
    this.#page = page;
    return page;
  }
}

function runIn<A extends unknown[], T>(
  page: ChromiumPage,
  script: (...args: A) => Promise<T>,
  ...args: A
): Promise<T> {
  // The function travels as its source and the arguments as JSON, so they must be plain values
  // such as strings and numbers.
  return page.run(`(${script})(...${JSON.stringify(args)})`);
}

function bytesOf(dataAddress = ""): Uint8Array {
  return new Uint8Array(Buffer.from(dataAddress.slice(dataAddress.indexOf(",") + 1), "base64"));
}
