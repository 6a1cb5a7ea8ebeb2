import type { IncomingMessage, ServerResponse } from "node:http";
import { basename, dirname } from "node:path";
import type { WebSocket } from "ws";
import type { Page, PageSettings } from "../../index.ts";
import type { Core } from "../core.ts";
import { ChromiumSchemes } from "./schemes.ts";
import { secretName } from "./secret-name.ts";
import { answerFile } from "./site-server.ts";

/** Path of the text that a page shows. */
const textPath = "/~text";

/**
 * The site of one page. Its name is a secret and nobody else's: the page has a process and an origin to itself,
 * and other programs on this computer get nothing of it.
 */
export class PageSite {
  readonly host: string;
  #core: Core;
  #page: Page;
  #secret = secretName();
  #folder: string | undefined;
  #texts = new Map<string, string>();

  /**
   * Holds beside the page's own policy, which can only allow less. What a page shows comes from its own site: whoever
   * wrote a document must not learn from a picture's request that it is being read.
   */
  #policy: string;

  constructor(
    core: Core,
    page: Page,
    settings: PageSettings,
    connect: (socket: WebSocket) => void,
  ) {
    const own = ["'self'", "data:", "blob:", ...core.schemes.names().map(name => `${name}:`)].join(
      " ",
    );
    this.#policy = [
      `connect-src 'self' data: blob:${settings.sockets ? " ws: wss:" : ""}`,
      ...["img-src", "media-src", "font-src"].map(kind => `${kind} ${own}`),
    ].join("; ");
    this.host = `${settings.bridge?.kind ?? "page"}-${secretName()}.localhost`;
    this.#core = core;
    this.#page = page;
    core.sites.add(this.host, {
      secret: this.#secret,
      answer: (path, request, response) => this.#answer(path, request, response),
      connect,
    });
  }

  get origin(): string {
    return `http://${this.host}:${this.#core.sites.port}`;
  }

  /** Where the page's channels are. */
  get socket(): string {
    return `ws://${this.host}:${this.#core.sites.port}/${this.#secret}`;
  }

  /** Serves the folder of a file, and nothing outside it. */
  addressOfFile(path: string): string {
    this.#folder = dirname(path);
    this.#texts.clear();
    return `${this.origin}/${encodeURIComponent(basename(path))}`;
  }

  addressOfText(html: string): string {
    this.#folder = undefined;
    this.#texts.set(textPath, html);
    return this.origin + textPath;
  }

  /** Serves one more text, beside what the page shows, while some work lasts. */
  async lend<T>(html: string, work: (address: string) => Promise<T>): Promise<T> {
    const path = `/~${secretName()}`;
    this.#texts.set(path, html);
    try {
      return await work(this.origin + path);
    } finally {
      this.#texts.delete(path);
    }
  }

  end(): void {
    this.#core.sites.remove(this.host);
  }

  async #answer(path: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = ChromiumSchemes.addressIn(path);
    const html = this.#texts.get(path);
    response.setHeader("Content-Security-Policy", this.#policy);
    if (address) await this.#core.schemes.answer(address, request, response, this.#page);
    else if (html !== undefined) {
      response.writeHead(200, { "Content-Type": "text/html; charset=utf-8" }).end(html);
    } else if (this.#folder) await answerFile(this.#folder, path, request, response);
    else response.writeHead(404).end();
  }
}
