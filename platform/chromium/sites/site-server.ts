import { createReadStream } from "node:fs";
import { realpath, stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { extname, join, sep } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { WebSocket, WebSocketServer } from "ws";
import { mediaTypes } from "./media-types.ts";

/** What answers under one host name. */
export interface Site {
  answer(path: string, request: IncomingMessage, response: ServerResponse): Promise<void>;
  /** Opens the page's channels to whoever brings the secret. */
  readonly secret?: string;
  connect?(socket: WebSocket): void;
}

/** Large enough for 512 MiB of bytes and for 64 million characters in one message. */
const largestMessage = 1024 ** 3;

/** An import of its names would load all that `fetch` needs, before the browser can be started. */
const { createServer } = process.getBuiltinModule("node:http");

/**
 * Serves the pages to this computer's browser alone. Each page has a host name of its own that nobody can
 * guess: it gives the page a process and an origin to itself, and other programs no answer.
 */
export class SiteServer {
  port = 0;
  #sites = new Map<string, Site>();
  #server = createServer((request, response) => this.#answer(request, response));
  #sockets: Promise<WebSocketServer> | undefined;

  async start(): Promise<void> {
    this.#server.on("upgrade", async (request, socket, head) => {
      const site = this.#siteOf(request);
      const from = URL.parse(request.headers.origin ?? "");
      const allowed =
        site?.connect && request.url === `/${site.secret}` && this.#sites.get(from?.hostname ?? "");
      if (!site || allowed !== site) return socket.destroy();
      // Until the library has it, nobody else hears that the page is gone, and that would end the application.
      socket.on("error", () => socket.destroy());
      const sockets = await this.#sockets;
      sockets?.handleUpgrade(request, socket, head, opened => site.connect?.(opened));
    });
    this.#server.keepAliveTimeout = 60_000;
    await new Promise<void>((resolve, reject) => {
      this.#server.once("error", reject).listen(0, "127.0.0.1", resolve);
    });
    this.port = (this.#server.address() as AddressInfo).port;
    this.#sockets = makeSockets();
  }

  add(host: string, site: Site): void {
    this.#sites.set(host, site);
  }

  remove(host: string): void {
    this.#sites.delete(host);
  }

  #siteOf(request: IncomingMessage): Site | undefined {
    const [host, port] = (request.headers.host ?? "").split(":");
    return port === String(this.port) ? this.#sites.get(host ?? "") : undefined;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const site = this.#siteOf(request);
    if (!site) return void response.socket?.destroy();
    response.setHeader("Cache-Control", "no-store");
    response.setHeader("Referrer-Policy", "no-referrer");
    response.setHeader("X-Content-Type-Options", "nosniff");
    response.setHeader("Cross-Origin-Resource-Policy", "same-origin");
    try {
      const { pathname } = new URL(request.url ?? "/", "http://page");
      await site.answer(decodeURIComponent(pathname), request, response);
    } catch (error) {
      if (response.headersSent) response.destroy();
      else response.writeHead(500).end(error instanceof Error ? error.message : String(error));
    }
  }
}

/** Their library loads while the browser starts. */
async function makeSockets(): Promise<WebSocketServer> {
  await nextTurn();
  const { WebSocketServer } = await import("ws");
  return new WebSocketServer({
    noServer: true,
    maxPayload: largestMessage,
    perMessageDeflate: false,
  });
}

/** Answers with a file of the folder; what lies outside it does not exist. */
export async function answerFile(
  folder: string,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const top = await realpath(folder);
  const file = await realpath(join(top, path)).catch(() => "");
  const inside = file.startsWith(top.endsWith(sep) ? top : top + sep);
  const facts = inside ? await stat(file) : undefined;
  if (!facts?.isFile()) return void response.writeHead(404).end();
  response.writeHead(200, {
    "Content-Type": mediaTypes[extname(file).toLowerCase()] ?? "application/octet-stream",
    "Content-Length": facts.size,
  });
  if (request.method === "HEAD") return void response.end();
  await sendBody(createReadStream(file), response);
}

/** Sends a stream as the page pulls, and ends it whenever the page gives up. */
export async function sendBody(body: Readable, response: ServerResponse): Promise<void> {
  // A pipeline refuses a response that is closed already, and would leave the source open.
  if (response.destroyed) body.destroy();
  else await pipeline(body, response);
}
