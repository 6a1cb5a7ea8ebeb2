import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname } from "node:path";
import { Readable } from "node:stream";
import type { Page, SchemeReply, SchemeRequest, Schemes } from "../../index.ts";
import { mediaTypes } from "./media-types.ts";
import { sendBody } from "./site-server.ts";

type Handler = (request: SchemeRequest) => Promise<SchemeReply>;

/** Every page's own site answers for the schemes under this path, followed by the whole address. */
export const schemePath = "/~scheme/";

/** Schemes of our own. The browser does not know them: it is led to the page's site instead. */
export class ChromiumSchemes implements Schemes {
  #privileged = new Map<string, boolean>();
  #handlers = new Map<string, Handler>();

  declare(scheme: string, { privileged }: { readonly privileged: boolean }): void {
    this.#privileged.set(scheme, privileged);
  }

  handle(scheme: string, handler: Handler): void {
    this.#handlers.set(scheme, handler);
  }

  async file(file: string): Promise<SchemeReply> {
    const { size } = await stat(file);
    return {
      status: 200,
      headers: {
        "Content-Type": mediaTypes[extname(file).toLowerCase()] ?? "application/octet-stream",
        "Content-Length": String(size),
      },
      body: Readable.toWeb(createReadStream(file)) as ReadableStream<Uint8Array>,
    };
  }

  names(): string[] {
    return [...this.#privileged.keys()];
  }

  /** Those that a page's `fetch` may use. */
  fetchable(): string[] {
    return this.names().filter(scheme => this.#privileged.get(scheme));
  }

  /** What the browser is to stop at: it knows no such address. */
  patterns(): { urlPattern: string }[] {
    return this.names().map(scheme => ({ urlPattern: `${scheme}:*` }));
  }

  /** Where the site of a page answers for an address of these schemes; undefined for any other. */
  leadTo(origin: string, address: string): string | undefined {
    const own = this.#privileged.has(address.slice(0, address.indexOf(":")));
    return own ? origin + schemePath + encodeURIComponent(address) : undefined;
  }

  static addressIn(pathname: string): string | undefined {
    return pathname.startsWith(schemePath) ? pathname.slice(schemePath.length) : undefined;
  }

  async answer(
    address: string,
    request: IncomingMessage,
    response: ServerResponse,
    page?: Page,
  ): Promise<void> {
    const handler = this.#handlers.get(address.slice(0, address.indexOf(":")));
    if (!handler) return void response.writeHead(404).end();
    const { method = "GET" } = request;
    const headers = request.headers as Record<string, string>;
    const { status, headers: replied, body } = await handler({ method, address, headers, page });
    // It comes from the page's own site: a drawing that a stranger made must not run as a part of the page.
    response.writeHead(status, { "Content-Security-Policy": "sandbox", ...replied });
    if (!body || method === "HEAD") {
      if (body instanceof ReadableStream) await body.cancel();
      return void response.end();
    }
    if (body instanceof Uint8Array) return void response.end(body);
    await sendBody(Readable.fromWeb(body as import("node:stream/web").ReadableStream), response);
  }
}
