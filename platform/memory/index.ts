/** The desktop shell without a desktop: everything is in memory, and tests play the user and the system. */
import { mkdtempSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { bestDisplay } from "../displays.ts";
import type {
  Application,
  Clipboard,
  ClipboardContent,
  Dialogs,
  Display,
  FileDialog,
  KnownFolder,
  MenuItem,
  Menus,
  MessageBox,
  OpenDialog,
  Page,
  Partition,
  Partitions,
  PermissionRule,
  Platform,
  Rectangle,
  Refusable,
  SchemeReply,
  SchemeRequest,
  Schemes,
  Screens,
  SecretStore,
  SystemServices,
  Window,
} from "../index.ts";
import { Emitter, refused } from "../signal.ts";
import { MemoryChannels } from "./channels.ts";
import { MemoryPages, MemoryWindows } from "./pages.ts";
import { memoryImages, within } from "./pictures.ts";

export { MemoryPage, MemoryView, MemoryWindow } from "./pages.ts";

export interface MemoryOptions {
  /** A new temporary folder holds the known folders when absent. */
  readonly folder?: string;
  readonly argv?: readonly string[];
  readonly packaged?: boolean;
}

/**
 * Builds one set of parts around a single `windows` object. The application and the pages get that
 * same object, so what `quit` closes is also gone from `pages.all()` and `pages.windowOf`. Parts
 * of two calls share no windows, handlers or records.
 */
export function memoryPlatform(options: MemoryOptions = {}) {
  // The random ending of the folder keeps platforms in one run from meeting in the same files.
  const folder = options.folder ?? mkdtempSync(join(tmpdir(), "tavri-memory-"));
  const windows = new MemoryWindows();
  return {
    app: new MemoryApplication(folder, windows, options),
    windows,
    pages: new MemoryPages(windows),
    channels: new MemoryChannels(),
    dialogs: new MemoryDialogs(),
    menus: new MemoryMenus(),
    clipboard: new MemoryClipboard(),
    images: memoryImages,
    schemes: new MemorySchemes(),
    partitions: new MemoryPartitions(folder),
    screens: new MemoryScreens(),
    system: new MemorySystem(),
    secrets: new MemorySecrets(),
  } satisfies Platform;
}
/**
 * Inferred from the function, not written as `Platform`, so that tests keep sight of the extra
 * members, such as `dialogs.presses` or `system.opened`.
 */
export type MemoryPlatform = ReturnType<typeof memoryPlatform>;

class MemoryApplication implements Application {
  readonly name = "Tavri";
  readonly version = "2.3.16";
  readonly executable = "/opt/tavri/tavri";
  readonly locale = "vi-VN";
  readonly packaged: boolean;
  readonly argv: readonly string[];
  /**
   * Resolved from the start, yet code that awaits it still goes on in a later microtask, not at
   * once.
   */
  readonly ready = Promise.resolve();
  readonly secondInstance = new Emitter<readonly string[]>();
  readonly openUrl = new Emitter<string>();
  readonly activate = new Emitter();
  readonly beforeQuit = new Emitter<Refusable>();
  readonly quitGivenUp = new Emitter();
  readonly willQuit = new Emitter();
  /**
   * The very emitter of the list of windows. In a `quit` that closes the last window it fires
   * before `hasQuit` is set and before `willQuit`.
   */
  readonly allWindowsClosed: Emitter;
  /** Another instance runs already. */
  otherInstance = false;
  hasQuit = false;
  readonly #folder: string;
  readonly #windows: MemoryWindows;

  constructor(folder: string, windows: MemoryWindows, options: MemoryOptions) {
    this.#folder = folder;
    this.#windows = windows;
    this.allWindowsClosed = windows.allClosed;
    this.packaged = options.packaged === true;
    // Without arguments the list still has the program's path in first place, as a real command
    // line does.
    this.argv = options.argv ?? [this.executable];
  }
  folder(which: KnownFolder): string {
    // Only joins the path; the folder itself is not made here.
    return join(this.#folder, which);
  }
  takeSingleInstance(): boolean {
    return !this.otherInstance;
  }
  releaseSingleInstance(): void {}
  async metrics() {
    return { processes: [{ type: "browser", pid: process.pid, cpuSeconds: 0 }], gpuFeatures: {} };
  }
  /**
   * Asks in two rounds: first the listeners of `beforeQuit`, then each window by closing it. A
   * refusal in either round ends at `quitGivenUp`, and `quit` may be called again. With no window
   * open, `every` is true and the quit passes.
   */
  quit(): void {
    if (this.hasQuit) return;
    if (!refused(this.beforeQuit, {})) {
      // Stops at the first window that stays. Of the windows A, B and C, where B refuses, A is
      // already destroyed, B stays and C is never asked.
      const closes = this.#windows.all().every(window => {
        window.close();
        // `close` returns nothing, so this is how a refusal shows. A child window that went with
        // its parent counts as closed.
        return window.isDestroyed();
      });
      if (closes) {
        this.hasQuit = true;
        this.willQuit.emit();
        return;
      }
    }
    this.quitGivenUp.emit();
  }
}

/** Answers dialogs with what a test has put into the queues; an unexpected dialog fails the test. */
class MemoryDialogs implements Dialogs {
  readonly shown: (MessageBox | OpenDialog | FileDialog)[] = [];
  /** The buttons that the user will press, or functions that decide. */
  readonly presses: (number | ((box: MessageBox) => number | Promise<number>))[] = [];
  /** What the user will choose; undefined cancels. */
  readonly choices: (string | string[] | undefined)[] = [];

  /**
   * Takes the next entry of `presses` as the answer. The box is recorded first, so `shown` also
   * holds a question that nobody answers.
   */
  async message(_parent: Window | undefined, box: MessageBox, signal?: AbortSignal) {
    this.shown.push(box);
    const press = this.presses.shift();
    // Compared with undefined because 0, the first button, is a valid press.
    if (press === undefined) throw new Error(`Nobody answers the question "${box.message}".`);
    // Without a signal this never settles, and the press alone decides.
    const left = new Promise<void>(resolve => signal?.addEventListener("abort", () => resolve()));
    // An aborted box counts as cancelled: with three buttons and no `cancelIndex` the answer is 2,
    // the last one.
    const cancelled = () => box.cancelIndex ?? box.buttons.length - 1;
    // A number answers straight away, whatever the signal does. Only a function, which may take
    // its time, races against the abort.
    return typeof press === "number" ? press : Promise.race([left.then(cancelled), press(box)]);
  }
  async open(_parent: Window | undefined, dialog: OpenDialog) {
    const paths = this.#choose(dialog);
    return { canceled: paths.length === 0, filePaths: paths };
  }
  async save(_parent: Window | undefined, dialog: FileDialog) {
    // Just the first path counts, if a test has queued several.
    const [filePath] = this.#choose(dialog);
    return filePath === undefined ? { canceled: true } : { canceled: false, filePath };
  }
  /**
   * Brings the three forms of a choice to one list: "a" gives ["a"], a list stays as it is, and
   * undefined gives an empty list, which both callers report as cancelled.
   */
  #choose(dialog: FileDialog): string[] {
    this.shown.push(dialog);
    // Looks at the length and not at the value taken, since a queued undefined is an answer too:
    // the user cancels.
    if (!this.choices.length) throw new Error(`Nobody answers the dialog "${dialog.title}".`);
    return [this.choices.shift() ?? []].flat();
  }
}

class MemoryMenus implements Menus {
  /**
   * Kept by id, apart from the menu: the items that `current` returns still have the `checked`
   * they were set with, and a new `set` does not empty this map.
   */
  readonly checked = new Map<string, boolean>();
  #menu: readonly MenuItem[] | undefined;
  current() {
    return this.#menu;
  }
  set(menu: readonly MenuItem[]): void {
    this.#menu = menu;
  }
  setChecked(id: string, checked: boolean): void {
    this.checked.set(id, checked);
  }
  popUp(): void {}
}

class MemoryClipboard implements Clipboard {
  #content = new Map<string, Uint8Array>();
  /**
   * Each write replaces the whole content, so after a text alone an earlier picture is gone. Empty
   * texts leave no entry, and `formats` does not name them.
   */
  async write(content: ClipboardContent): Promise<void> {
    this.#content.clear();
    if (content.png) this.#content.set("image/png", content.png);
    if (content.html) this.#content.set("text/html", new TextEncoder().encode(content.html));
    if (content.text) this.#content.set("text/plain", new TextEncoder().encode(content.text));
  }
  async writeFormat(
    format: string,
    bytes: Uint8Array,
    beside: ClipboardContent = {},
  ): Promise<void> {
    // Has to come first, because `write` clears everything. The format set afterwards also wins
    // over the same one in `beside`.
    await this.write(beside);
    this.#content.set(format, bytes);
  }
  async formats(): Promise<string[]> {
    return [...this.#content.keys()];
  }
  async readPng(): Promise<Uint8Array | undefined> {
    return this.#content.get("image/png");
  }
  async readText(): Promise<string> {
    // Decoding undefined gives an empty string, so a clipboard without text reads as "" and does
    // not fail.
    return new TextDecoder().decode(this.#content.get("text/plain"));
  }
  async readFormat(format: string): Promise<Uint8Array | undefined> {
    return this.#content.get(format);
  }
}

/**
 * The work area ends 40 above the lower edge of the bounds (1040 against 1080), so a test can tell
 * which of the two a calculation used.
 */
const display: Display = {
  id: 1,
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1040 },
  scaleFactor: 1,
};

class MemoryScreens implements Screens {
  /** Those that a test connects beside the primary one. */
  readonly others: Display[] = [];
  async all(): Promise<Display[]> {
    return [display, ...this.others];
  }
  async primary(): Promise<Display> {
    return display;
  }
  async matching(bounds: Rectangle): Promise<Display> {
    // The list is put together anew for each call, so displays added to `others` in the middle of
    // a test count at once.
    return bestDisplay(await this.all(), bounds);
  }
  async sources() {
    return [{ id: "screen:1", name: "Screen 1" }];
  }
  /** What the user of a macOS computer has answered; a test may change it. */
  answer: ReturnType<Screens["permission"]> = "granted";
  permission() {
    return this.answer;
  }
  async capture(id: string, width: number, height: number) {
    // Any id but the one that `sources` offers is treated as a source that is gone.
    return id === "screen:1" ? within(display.bounds, width, height) : undefined;
  }
}

class MemorySchemes implements Schemes {
  readonly declared = new Map<string, boolean>();
  #handlers = new Map<string, (request: SchemeRequest) => Promise<SchemeReply>>();
  declare(scheme: string, options: { privileged: boolean }): void {
    this.declared.set(scheme, options.privileged);
  }
  handle(scheme: string, handler: (request: SchemeRequest) => Promise<SchemeReply>): void {
    // A second handler for a scheme replaces the first, whereas a second one for a channel throws.
    this.#handlers.set(scheme, handler);
  }
  async file(path: string): Promise<SchemeReply> {
    // Copies the buffer into a plain `Uint8Array`. A file that cannot be read rejects; it does not
    // become a reply with another status.
    return { status: 200, body: new Uint8Array(await readFile(path)) };
  }
  /** A page asks for an address of a declared scheme. */
  get(address: string, page?: Page): Promise<SchemeReply> {
    const handler = this.#handlers.get(address.slice(0, address.indexOf(":")));
    // Thrown from the call itself and not as a rejected promise, because `get` is not async.
    if (!handler) throw new Error(`Nothing serves "${address}".`);
    return handler({ method: "GET", address, headers: {}, page });
  }
}

class MemoryPartition implements Partition {
  readonly name: string;
  readonly storagePath: string | undefined;
  userAgent = "Mozilla/5.0";
  /**
   * Refuses everything until `setPermissionRule` puts another rule in its place.
   */
  rule: PermissionRule = () => false;
  /**
   * Undefined: never touched; an empty list: disabled; otherwise the languages last given to
   * `use`.
   */
  spelling: readonly string[] | undefined;
  constructor(name: string, storagePath: string | undefined) {
    this.name = name;
    this.storagePath = storagePath;
  }
  setPermissionRule(rule: PermissionRule): void {
    this.rule = rule;
  }
  fetch(address: string, init?: RequestInit): Promise<Response> {
    // The bare name means the global `fetch`, not this method, so the request really goes out
    // unless a test has replaced the global.
    return fetch(address, init);
  }
  readonly spellChecker = {
    languages: () => ["en-US", "vi"],
    // An arrow function, so that `this` is the partition and not the `spellChecker` object.
    use: (languages: readonly string[]) => {
      this.spelling = languages;
    },
    disable: () => {
      this.spelling = [];
    },
  };
}

class MemoryPartitions implements Partitions {
  readonly created = new Emitter<Partition>();
  readonly default: MemoryPartition;
  readonly #folder: string;
  readonly #named = new Map<string, MemoryPartition>();
  constructor(folder: string) {
    this.#folder = folder;
    this.default = new MemoryPartition("", undefined);
  }
  /**
   * The same name gives the same object again, and `created` fires only when one is made. The
   * empty name leads to the default partition, which is never announced.
   */
  byName(name: string): MemoryPartition {
    const known = name === "" ? this.default : this.#named.get(name);
    if (known) return known;
    // Encoded so that a name stays a single folder: "persist:maps/a" ends in "maps%2Fa".
    const path = join(this.#folder, "partitions", encodeURIComponent(name.replace("persist:", "")));
    const made = new MemoryPartition(name, path);
    // Stored before the signal, so that a listener which calls `byName` with this name gets the
    // same partition and does not make a second.
    this.#named.set(name, made);
    this.created.emit(made);
    return made;
  }
}

class MemorySystem implements SystemServices {
  readonly opened: string[] = [];
  readonly shownInFolder: string[] = [];
  readonly registered: string[] = [];
  readonly toasts: { title: string; body: string }[] = [];
  /** Program by scheme, without the colon. */
  readonly programs = new Map<string, string>();
  async openExternal(address: string): Promise<void> {
    this.opened.push(address);
  }
  showInFolder(path: string): void {
    this.shownInFolder.push(path);
  }
  async openFolder(path: string): Promise<string> {
    // Shares the list with `openExternal`; a test sees addresses and folders in the order of the
    // calls.
    this.opened.push(path);
    return "";
  }
  async programFor(address: string): Promise<string> {
    // For "mailto:someone" the key is "mailto"; a scheme without an entry gives the empty string.
    return this.programs.get(address.slice(0, address.indexOf(":"))) ?? "";
  }
  registerScheme(scheme: string): void {
    this.registered.push(scheme);
  }
  readonly notifications = {
    supported: () => true,
    show: (title: string, body: string) => void this.toasts.push({ title, body }),
  };
  /**
   * Setting `source` fires nothing; `changed` has to be emitted separately.
   */
  readonly theme = {
    source: "system" as "light" | "dark" | "system",
    isDark(): boolean {
      // "system" counts as light, as there is no system to ask.
      return this.source === "dark";
    },
    changed: new Emitter(),
  };
}

/** Turns texts into unreadable bytes and back; no protection, only the same behaviour. */
class MemorySecrets implements SecretStore {
  isAvailable = true;
  available(): boolean {
    return this.isAvailable;
  }
  encrypt(text: string): Uint8Array {
    if (!this.isAvailable) throw new Error("Secure storage is not available.");
    // The mark in front lets `decrypt` recognise its own bytes: "a" is stored as "kho:YQ==".
    return Buffer.from(`kho:${Buffer.from(text).toString("base64")}`);
  }
  decrypt(bytes: Uint8Array): string {
    const stored = Buffer.from(bytes).toString();
    // An unavailable store and bytes without the mark end in the same error.
    if (!this.isAvailable || !stored.startsWith("kho:")) throw new Error("Not a stored secret.");
    return Buffer.from(stored.slice(4), "base64").toString();
  }
}
