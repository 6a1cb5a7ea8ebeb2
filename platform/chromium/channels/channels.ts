import type { WebSocket } from "ws";
import type { Channels, Page, Unsubscribe } from "../../index.ts";
import { makeCodec } from "./codec.ts";

type Handler = (sender: Page, ...args: never[]) => unknown;

const codec = makeCodec();

/** The handlers of all channels. */
export class ChromiumChannels implements Channels {
  #handlers = new Map<string, Handler>();
  #listeners = new Map<string, Set<{ call: Handler }>>();

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) throw new Error(`"${channel}" already has a handler.`);
    this.#handlers.set(channel, handler);
  }

  removeHandler(channel: string): void {
    this.#handlers.delete(channel);
  }

  listen(channel: string, listener: Handler): Unsubscribe {
    const entry = { call: listener };
    const all = this.#listeners.get(channel) ?? new Set();
    this.#listeners.set(channel, all.add(entry));
    return () => void all.delete(entry);
  }

  /** The reply of the channel's handler; throws what it throws. */
  async ask(sender: Page, channel: string, args: never[]): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`Nothing answers "${channel}".`);
    return handler(sender, ...args);
  }

  tell(sender: Page, channel: string, args: never[]): void {
    for (const { call } of [...(this.#listeners.get(channel) ?? [])]) {
      try {
        call(sender, ...args);
      } catch (error) {
        console.error(`[tavri] a listener of "${channel}" failed:`, error);
      }
    }
  }
}

/**
 * The channels of one page. A page loads its document anew and then comes with a new socket; what is sent in
 * between waits for it.
 */
export class PageLink {
  #channels: ChromiumChannels;
  #page: Page;
  #declared: ReadonlySet<string>;
  #socket: WebSocket | undefined;
  #early: unknown[][] = [];

  constructor(channels: ChromiumChannels, page: Page, declared: ReadonlySet<string>) {
    this.#channels = channels;
    this.#page = page;
    this.#declared = declared;
  }

  connect(socket: WebSocket): void {
    this.#socket?.terminate();
    this.#socket = socket;
    const take = codec.decoder(message => {
      if (!isCall(message)) throw new TypeError("This is no message of a bridge script.");
      void this.#receive(socket, message);
    });
    socket.on("message", (data: Buffer, isBinary) => {
      try {
        take(isBinary ? exactBytes(data) : data.toString());
      } catch {
        // Only a page that forges messages sends what cannot be read.
        socket.terminate();
      }
    });
    // A message beyond the limit: the socket closes by itself.
    socket.on("error", () => {});
    socket.on("close", () => {
      if (this.#socket === socket) this.#socket = undefined;
    });
    for (const message of this.#early.splice(0)) post(socket, message);
  }

  /** Lost when the page cannot listen. */
  event(channel: string, values: unknown[]): void {
    if (!this.#declared.has(channel)) return;
    if (this.#socket) post(this.#socket, ["event", channel, ...values]);
    else this.#early.push(["event", channel, ...values]);
  }

  /** Another document takes the page's place: what was meant for the last one is dropped. */
  forget(): void {
    this.#early = [];
  }

  end(): void {
    this.forget();
    this.#socket?.terminate();
  }

  async #receive(socket: WebSocket, message: unknown[]): Promise<void> {
    if (message[0] === "send") {
      const [, channel, args] = message as ["send", string, never[]];
      if (this.#declared.has(channel)) this.#channels.tell(this.#page, channel, args);
      return;
    }
    const [, id, channel, args] = message as ["ask", number, string, never[]];
    try {
      if (!this.#declared.has(channel)) {
        throw new Error(`This page may not use the channel "${channel}".`);
      }
      post(socket, ["reply", id, await this.#channels.ask(this.#page, channel, args)]);
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      const { code, about } = Object(error);
      const known = [code, about].map(value => (typeof value === "string" ? value : undefined));
      post(socket, ["error", id, message, ...known]);
    }
  }
}

/** ["send", channel, arguments] or ["ask", id, channel, arguments]. */
function isCall(message: unknown): message is unknown[] {
  return Array.isArray(message) && Array.isArray(message[message[0] === "send" ? 2 : 3]);
}

const picturesSent = new WeakMap<WebSocket, Map<string, number>>();

function post(socket: WebSocket, message: unknown[]): void {
  const sent = picturesSent.getOrInsertComputed(socket, () => new Map());
  for (const part of codec.encode(message, sent)) socket.send(part);
}

/** Small messages arrive as windows into a shared buffer, which a reader of `.buffer` must never see. */
function exactBytes(data: Buffer): Uint8Array {
  return data.byteLength === data.buffer.byteLength
    ? new Uint8Array(data.buffer)
    : new Uint8Array(data);
}
