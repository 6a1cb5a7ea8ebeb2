/*
 * Reads and writes the clipboard by calls into a window, with contents crossing as base64 text.
 * Writes gather their contents under media types, reads ask for one type, and both go through the
 * same queue and the same second attempt. Formats outside the common three are renamed on the way
 * in and back on the way out.
 */
import type { Clipboard, ClipboardContent } from "../../index.ts";
import { takingTurns } from "../../turns.ts";
import type { Core } from "../core.ts";
import { anyWindow } from "../windows/front-window.ts";
import type { ChromiumWindow } from "../windows/window.ts";

const common = ["text/plain", "text/html", "image/png"];
/** The browser keeps other formats only under a media type, whose letter case it does not keep. */
const ownType = "web application/x.tavri.";

/**
 * Hex digits mean the same in either letter case, so the name survives: "Ab" becomes the prefix
 * and "4162", and formatOf turns that back into "Ab".
 */
const typeOf = (format: string) =>
  common.includes(format) ? format : ownType + Buffer.from(format).toString("hex");
const formatOf = (type: string) =>
  type.startsWith(ownType) ? Buffer.from(type.slice(ownType.length), "hex").toString() : type;

const byType = ({ png, html, text }: ClipboardContent) => ({
  "image/png": png,
  "text/html": html,
  "text/plain": text,
});

/** The system's clipboard, reached through a window's own page. */
export class ChromiumClipboard implements Clipboard {
  #core: Core;
  #inTurn = takingTurns();

  constructor(core: Core) {
    this.#core = core;
  }

  write(content: ClipboardContent): Promise<void> {
    return this.#write(byType(content));
  }
  writeFormat(format: string, bytes: Uint8Array, beside: ClipboardContent = {}): Promise<void> {
    // The format's own bytes come last, so for "text/html" they replace the html given beside
    // them.
    return this.#write({ ...byType(beside), [typeOf(format)]: bytes });
  }
  async formats(): Promise<string[]> {
    return (await this.#use(window => window.call("clipboardTypes"))).map(formatOf);
  }
  readPng(): Promise<Uint8Array | undefined> {
    return this.readFormat("image/png");
  }
  async readText(): Promise<string> {
    // Without text on the clipboard the decoder gets undefined and returns an empty string.
    return new TextDecoder().decode(await this.readFormat("text/plain"));
  }
  async readFormat(format: string): Promise<Uint8Array | undefined> {
    const base64 = await this.#use(window => window.call("readClipboard", typeOf(format)));
    return base64 === undefined ? undefined : new Uint8Array(Buffer.from(base64, "base64"));
  }

  #write(contents: Readonly<Record<string, Uint8Array | string | undefined>>): Promise<void> {
    // Undefined and empty strings are left out, while an empty byte array counts as content and
    // stays.
    const given = Object.entries(contents).flatMap(([type, content]) =>
      content ? [[type, Buffer.from(content).toString("base64")]] : [],
    );
    return this.#use(window => window.call("writeClipboard", Object.fromEntries(given)));
  }

  /** The browser gives its clipboard only to a window that has the keyboard, or believes so. */
  #use<T>(work: (window: ChromiumWindow) => Promise<T>): Promise<T> {
    return this.#inTurn(async () => {
      const window = anyWindow(this.#core);
      // Work may run twice in the same window, so it must bear repeating. Only the second failure
      // reaches the caller.
      return work(window).catch(() => window.asIfFocused(() => work(window)));
    });
  }
}
