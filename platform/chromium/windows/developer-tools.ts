/*
 * Opens the developer tools of a window on demand and keeps their handle, which alone decides
 * whether they count as open. When the browser calls back, the handle is cleared, and the next
 * open() asks for new tools.
 */
import type { Page } from "../../index.ts";
import type { Browser, OpenedWindow } from "../browser/browser.ts";

/** The browser's developer tools of one window: one set shows all its pages. */
export class DeveloperTools {
  #browser: Browser;
  #window: Promise<OpenedWindow>;
  #open: { close(): void } | undefined;

  constructor(browser: Browser, window: Promise<OpenedWindow>) {
    this.#browser = browser;
    this.#window = window;
  }

  readonly controls: Page["devTools"] = {
    isOpen: () => this.#open !== undefined,
    open: () => {
      // open() gives its caller no promise, so a failure ends here in the log.
      this.#show().catch(error => console.error("[tavri] no developer tools:", error.message));
    },
    close: () => this.#open?.close(),
  };

  async #show(): Promise<void> {
    if (this.#open) return;
    const window = await this.#window;
    this.#open = await this.#browser.openTools(window, () => {
      this.#open = undefined;
    });
  }
}
