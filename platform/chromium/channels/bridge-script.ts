import { membersOf, type PageBridge } from "../../../bridge/define.ts";
import { keepTyping } from "../frames/keep-typing-script.ts";
import { type Codec, makeCodec } from "./codec.ts";

/** What the bridge script of one page is given. */
export interface BridgeSettings {
  /** The page's own site: nothing is shown to any other document in the same frame. */
  readonly host: string;
  /** Where the channels are, with the secret that opens them. */
  readonly socket: string;
  readonly members: PageBridge["members"];
  /** The browser refuses to fetch addresses of these schemes; the page's own site answers for them. */
  readonly schemes: readonly string[];
  readonly schemePath: string;
  /** Names the symbol under which the main process finds the files that the page asks about. */
  readonly askedFiles: string;
}

/** The script that shows a page its object `tavri`, to run before the page's own scripts. */
export function bridgeScript(settings: BridgeSettings): string {
  return `(${showBridge})(${JSON.stringify(settings)}, (${makeCodec})(), (${keepTyping})());`;
}

/** The channels a page with this bridge may use. */
export function declaredChannels(bridge: PageBridge | undefined): Set<string> {
  return new Set(bridge ? membersOf(bridge.members).map(member => member.channel) : []);
}

// What the script uses of the page. The main process is checked without the browser's types.
declare const window: {
  parent: unknown;
  top: unknown;
  fetch: typeof fetch;
};
declare const location: { hostname: string };

/** Sent to the page as source text: it must not use anything from outside itself. */
function showBridge(
  settings: BridgeSettings,
  codec: Codec,
  keep: (opening: Promise<unknown>) => void,
): void {
  // Frames within the page run this too. The page itself stands directly in the window's own page.
  if (window.parent !== window.top || location.hostname !== settings.host) return;

  type Callback = (...values: unknown[]) => void;
  // biome-ignore lint/suspicious/noExplicitAny: a row of the table may be of any kind
  type Row = any;

  const waiting = new Map<
    number,
    { resolve: (value: unknown) => void; reject: (error: Error) => void }
  >();
  const listeners = new Map<string, Set<{ callback: Callback }>>();
  const early: (string | Uint8Array)[] = [];
  let lastId = 0;

  const socket = new WebSocket(settings.socket);
  socket.binaryType = "arraybuffer";
  socket.onopen = () => {
    for (const message of early.splice(0)) socket.send(message as string);
  };
  socket.onclose = () => {
    for (const { reject } of waiting.values()) reject(new Error("The application has ended."));
    waiting.clear();
  };
  const take = codec.decoder(([kind, to, ...values]) => {
    if (kind === "event") {
      for (const { callback } of [...(listeners.get(to as string) ?? [])]) {
        try {
          callback(...values);
        } catch (error) {
          console.error(error);
        }
      }
      return;
    }
    const asked = waiting.get(to as number);
    waiting.delete(to as number);
    if (kind === "reply") return asked?.resolve(values[0]);
    const [message, code, about] = values as string[];
    asked?.reject(Object.assign(new Error(message), { code, about }));
  });
  socket.onmessage = ({ data }) => take(typeof data === "string" ? data : new Uint8Array(data));

  function post(...values: unknown[]): void {
    for (const message of codec.encode(values)) {
      if (socket.readyState === 0) early.push(message);
      else socket.send(message as string);
    }
  }

  function ask(channel: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (socket.readyState > 1) throw new Error("The application has ended.");
      const id = ++lastId;
      post("ask", id, channel, args);
      waiting.set(id, { resolve, reject });
    });
  }

  function subscribe(channel: string, callback: Callback): () => void {
    const entry = { callback };
    const all = listeners.get(channel) ?? new Set();
    listeners.set(channel, all.add(entry));
    return () => void all.delete(entry);
  }

  const files = new Map<number, unknown>();
  Object.defineProperty(window, Symbol.for(settings.askedFiles), { value: files });

  function pathOf(channel: string, file: unknown): Promise<unknown> {
    const number = ++lastId;
    files.set(number, file);
    return ask(channel, [number]).finally(() => files.delete(number));
  }

  function member(row: Row): unknown {
    const { kind, channel, packs, defaults = [], opens, payload } = row;
    if (kind === "file") return (file: unknown) => pathOf(channel, file);
    if (kind === "send") return (...args: unknown[]) => post("send", channel, args);
    if (kind === "event") {
      return (callback: Callback) =>
        subscribe(channel, (...values) => {
          if (payload === "nothing") callback();
          else if (payload === "flag") callback(values[0] === true);
          else callback(...values);
        });
    }
    if (packs) {
      return (...args: unknown[]) =>
        ask(channel, [Object.fromEntries(packs.map((key: string, i: number) => [key, args[i]]))]);
    }
    return (...args: unknown[]) => {
      defaults.forEach((value: unknown, i: number) => {
        if (args[i] === undefined) args[i] = value;
      });
      const reply = ask(channel, args);
      if (opens) keep(reply);
      return reply;
    };
  }

  function object(table: Row): unknown {
    return Object.freeze(
      Object.fromEntries(
        Object.entries(table as Record<string, Row>).map(([name, row]) => [
          name,
          typeof row.channel === "string" ? member(row) : object(row),
        ]),
      ),
    );
  }
  const fetchPlainly = window.fetch;
  window.fetch = (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    const own = settings.schemes.includes(address.slice(0, address.indexOf(":")));
    if (!own) return fetchPlainly(input, init);
    const led = settings.schemePath + encodeURIComponent(address);
    return fetchPlainly(input instanceof Request ? new Request(led, input) : led, init);
  };
  Object.defineProperty(window, "tavri", { value: object(settings.members), enumerable: true });
}
