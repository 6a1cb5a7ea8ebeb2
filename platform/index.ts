/**
 * The desktop shell as the rest of the application sees it: windows, pages, channels, dialogs, menus and
 * the services of the operating system. One implementation drives the user's Chromium (`chromium/`), one
 * lives in memory and is driven by tests (`memory/`).
 *
 * Sizes and places are in device-independent pixels.
 */
import type { PageBridge } from "../bridge/define.ts";
import type { Refusable, Signal, Unsubscribe } from "./signal.ts";

export type { Refusable, Signal, Unsubscribe } from "./signal.ts";

export interface Platform {
  readonly app: Application;
  readonly windows: Windows;
  readonly pages: Pages;
  readonly channels: Channels;
  readonly dialogs: Dialogs;
  readonly menus: Menus;
  readonly clipboard: Clipboard;
  readonly images: Images;
  readonly schemes: Schemes;
  readonly partitions: Partitions;
  readonly screens: Screens;
  readonly system: SystemServices;
  readonly secrets: SecretStore;
}

/* ------------------------------------------------------------------ the application and its life */

export type KnownFolder =
  | "application"
  | "main"
  | "resources"
  | "userData"
  | "documents"
  | "desktop"
  | "downloads"
  | "temporary"
  | "home";

export interface Application {
  readonly name: string;
  readonly version: string;
  readonly packaged: boolean;
  /** Path of the running executable. */
  readonly executable: string;
  /** The command line; item 0 is the program. */
  readonly argv: readonly string[];
  /** The system's regional locale, not the language of the interface. */
  readonly locale: string;
  /** `resources` need not exist. */
  folder(which: KnownFolder): string;

  /** Resolves once, after the load sequence, when windows can be made. */
  readonly ready: Promise<void>;
  /** Asked for once, during load. False: another instance runs and has been handed the command line. */
  takeSingleInstance(): boolean;
  releaseSingleInstance(): void;
  /** A later start is one of these three: with a link of our own scheme alone, with nothing, or with other words. */
  readonly openUrl: Signal<string>;
  readonly activate: Signal;
  readonly secondInstance: Signal<readonly string[]>;
  /** The shell's processes ("browser", "renderer", "GPU", …) and what the graphics card does, for a report. */
  metrics(): Promise<{
    processes: { type: string; pid: number; cpuSeconds: number }[];
    gpuFeatures: Record<string, string>;
  }>;

  /**
   * Asks `beforeQuit` (refusable; a later quit may pass), then each window's `closing` (a refusal gives the
   * quit up), then tells `willQuit` and ends the process. Nothing started in `willQuit` is waited for.
   */
  quit(): void;
  readonly beforeQuit: Signal<Refusable>;
  readonly quitGivenUp: Signal;
  readonly willQuit: Signal;
  /** The application goes on without windows unless a listener quits. */
  readonly allWindowsClosed: Signal;
}

/* ------------------------------------------------------------------------------------------ pages */

/**
 * Every page may run module workers, WebAssembly and WebGL and make fonts of bytes, as far as its own content policy
 * lets it. It connects to nothing but its own site and privileged schemes. Files that are dropped on it tell their
 * paths through the member `pathOfFile` of `bridge/define.ts`.
 */
export interface PageSettings {
  /** The channels the page may use, and the object its bridge script shows it; none for foreign pages. */
  readonly bridge?: PageBridge;
  /** False: no script of the page runs. */
  readonly scripts?: boolean;
  /** Storage partition; the default one when absent. */
  readonly partition?: string;
  /** Whether the page may embed the maker's sites. */
  readonly embedsSites?: boolean;
  /** Whether it may open WebSockets to other servers; its own content policy has to name them too. */
  readonly sockets?: boolean;
  /** Whether it may save files among the user's downloads. */
  readonly downloads?: boolean;
}

export interface LoadOptions {
  /** Joined to the address with "?" or "&". */
  readonly query?: Readonly<Record<string, string>>;
  /** The fragment, without "#". */
  readonly fragment?: string;
}

export interface PageGone {
  readonly reason: "crashed" | "killed" | "out-of-memory";
  /** 0 when unknown, as for a page in a browser's frame. */
  readonly exitCode: number;
}

export interface LoadFailure {
  readonly code: number;
  readonly description: string;
  readonly address: string;
}

export interface ConsoleLine {
  readonly level: 0 | 1 | 2 | 3;
  readonly text: string;
  readonly line: number;
  readonly source: string;
}

/** What a window or child view shows. Exists, with its id, before anything is loaded. */
export interface Page {
  /** Never reused in a run; unchanged by reloads and crashes; readable after the end. */
  readonly id: number;
  isDestroyed(): boolean;
  /** Once per page, whatever ends it; never for a reload or a crash. */
  readonly destroyed: Signal;

  /**
   * These three resolve when the page and its pictures have loaded and reject when it failed to load.
   * The caller may ignore the promise.
   */
  loadAddress(address: string, options?: LoadOptions): Promise<void>;
  loadFile(path: string, options?: LoadOptions): Promise<void>;
  loadHtml(html: string): Promise<void>;
  /** The page's own document begins to load, again too; never for frames or moves within it. */
  readonly loadStarted: Signal;
  readonly loaded: Signal;
  readonly loadFailed: Signal<LoadFailure>;
  readonly consoleLine: Signal<ConsoleLine>;

  /** The page wants to open a window. It is always refused; the listener may open the address outside. */
  readonly windowRefused: Signal<string>;
  /** The page itself is about to go to another address. A page with a bridge never leaves its own site. */
  readonly navigating: Signal<Refusable & { readonly address: string }>;
  /**
   * An embedded site is about to attach; its frame's name is the partition it asks for. Its isolation is fixed:
   * no bridge, no Node, sandboxed.
   */
  readonly embedding: Signal<Refusable & { readonly address: string; readonly partition: string }>;

  /** In order, to this page only; lost when nobody listens. False when the page is destroyed. */
  send(channel: string, ...values: unknown[]): boolean;
  /** The value of a script run in the page, as a plain record. */
  run<T>(script: string): Promise<T>;
  /** Does nothing for a page that does not show. */
  focus(): void;
  edit(command: "cut" | "copy" | "paste"): void;
  /** Ends the page at once, without a question. */
  close(): void;

  readonly gone: Signal<PageGone>;
  /** May repeat while the page hangs. */
  readonly unresponsive: Signal;
  readonly responsive: Signal;
  /** Ends the page's process and loads it again: same page, same id. */
  restart(): Promise<void>;
  /** Undefined when it has no process. */
  processId(): Promise<number | undefined>;

  readonly devTools: { isOpen(): boolean; open(): void; close(): void };

  /**
   * A copy of the page as it stands, with its print styles, drawings and fonts. The page is not told ("beforeprint");
   * shadow trees, and blob addresses outside an `img`, stay behind.
   */
  printToPdf(options?: PdfOptions): Promise<Uint8Array>;
  /**
   * Shows the print dialog on the page's window; a cancelled one gives the reason "Print job canceled". It is the
   * browser's: a job counts as printed when it has been handed to the system.
   */
  print(options?: PrintOptions): Promise<PrintOutcome>;
}

export interface PrintOptions {
  readonly margins?: "default" | "none";
  readonly backgrounds?: boolean;
}

export type PrintOutcome = { readonly ok: true } | { readonly ok: false; readonly reason: string };

export type PaperSize =
  | "A3"
  | "A4"
  | "A5"
  | "Legal"
  | "Letter"
  | "Tabloid"
  /** In inches. */
  | { readonly width: number; readonly height: number };

export interface PdfOptions {
  readonly backgrounds?: boolean;
  /** Wins over the page's own size rule. */
  readonly paper?: PaperSize;
  readonly landscape?: boolean;
  /** In inches. */
  readonly margins?: {
    readonly top: number;
    readonly bottom: number;
    readonly left: number;
    readonly right: number;
  };
  /** 0.1 to 2. */
  readonly scale?: number;
  /** HTML templates; page numbers are filled in although page scripts are off. */
  readonly header?: string;
  readonly footer?: string;
}

export interface Pages {
  /** All pages of all windows and child views. */
  all(): Page[];
  byId(id: number): Page | undefined;
  /** The page with the keyboard focus. */
  focused(): Page | undefined;
  /** The window that shows the page, also when the page sits in a child view. */
  windowOf(page: Page): Window | undefined;
  /**
   * Makes a child view without a window. Nothing is loaded yet.
   * Background colours are written "#rrggbb" or "#aarrggbb".
   */
  createView(settings: PageSettings & { readonly background?: string }): ChildView;
  /**
   * Makes a page that is never seen and whose scripts run, to measure and to print with. It belongs to the given
   * window, else to the first, and ends with it or by `close`. Throws when no window is open.
   */
  createHidden(parent?: Window): Page;
  /**
   * Prints a text or file that is never shown, with its scripts off. `allows` judges every address the
   * page asks for; without it only the text or file itself and data addresses load.
   */
  printHidden(
    source: { readonly html: string } | { readonly file: string },
    options?: PdfOptions & { readonly allows?: (address: string) => boolean },
  ): Promise<Uint8Array>;
}

/* ---------------------------------------------------------------------------------------- windows */

export interface Rectangle {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface WindowSettings extends PageSettings {
  readonly width?: number;
  readonly height?: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  /** Wins over width and height. */
  readonly bounds?: Rectangle;
  readonly title: string;
  readonly background?: string;
  /** Path of a picture; the application's own when absent. */
  readonly icon?: string;
  /** The window opens above its parent and ends with it. */
  readonly parent?: Window;
  /**
   * False: out of the way until `show` is called. A browser cannot hide a window, nor keep it out of the taskbar: it
   * is seen while its page loads and then minimized. What is never to be seen is `pages.createHidden`.
   */
  readonly show?: boolean;
  /** With `windows.systemFrame` only full screen takes the frame away. */
  readonly frame?: "system" | "none" | "hidden-title" | "overlay-controls";
  readonly closable?: boolean;
}

export interface Window {
  readonly id: number;
  readonly page: Page;
  isDestroyed(): boolean;

  title: string;
  show(): void;
  focus(): void;
  minimize(): void;
  maximize(): void;
  restore(): void;
  isMinimized(): boolean;
  isMaximized(): boolean;
  isFocused(): boolean;
  bounds(): Rectangle;
  setBounds(bounds: Rectangle): void;
  /** Width of the page area. */
  contentWidth(): number;
  /** There is one kind of full screen, also on macOS. */
  isFullScreen(): boolean;
  setFullScreen(on: boolean): void;

  /** For the user's button, the menu and `close()` alike. A refused close may be asked for again. */
  readonly closing: Signal<Refusable>;
  /** Once, by any cause, when the window is gone. */
  readonly closed: Signal;
  close(): void;
  /** Asks nobody. */
  destroy(): void;
  /** Once. */
  readonly readyToShow: Signal;
  readonly resized: Signal;
  readonly leftFullScreen: Signal;

  /** Puts a view on top of the window's page, above the views already there. */
  addView(view: ChildView): void;
  removeView(view: ChildView): void;
}

/** A page of its own placed inside a window. Only the document tabs host places them. */
export interface ChildView {
  readonly page: Page;
  /** Whole numbers, from the top left corner of the window's content. */
  setBounds(bounds: Rectangle): void;
  /** A hidden view keeps running at full speed. */
  setVisible(visible: boolean): void;
  setBackground(colour: string): void;
}

export interface Windows {
  /** The system draws its own frame, with the window's buttons, whatever a window's settings ask for. */
  readonly systemFrame: boolean;
  create(settings: WindowSettings): Window;
  /** Open windows in the order in which they were made. */
  all(): Window[];
  byId(id: number): Window | undefined;
  focused(): Window | undefined;
}

/* --------------------------------------------------------------------------------------- channels */

/**
 * Values travel as structured copies: bytes arrive as `Uint8Array`, undefined, null, NaN and absent keys as
 * they were sent. A page whose kind does not declare a channel is refused before any handler runs.
 */
export interface Channels {
  /** One handler per channel: a second one throws. A thrown error reaches the page word for word. */
  handle(channel: string, handler: (sender: Page, ...args: never[]) => unknown): void;
  /** Silent when there is none. */
  removeHandler(channel: string): void;
  /** One-way messages, in sending order for each page. */
  listen(channel: string, listener: (sender: Page, ...args: never[]) => void): Unsubscribe;
}

/* ---------------------------------------------------------------------------------------- dialogs */

export interface MessageBox {
  readonly kind: "info" | "warning" | "question" | "error";
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  readonly defaultIndex?: number;
  /** Also the answer when the box is closed or left with Escape. */
  readonly cancelIndex?: number;
}

export interface FileFilter {
  readonly name: string;
  /** Without the dot; "*" stands for any file. */
  readonly extensions: readonly string[];
}

export interface FileDialog {
  readonly title?: string;
  readonly message?: string;
  readonly buttonLabel?: string;
  /** A folder, a file, or for saving a bare name. */
  readonly defaultPath?: string;
  readonly filters?: readonly FileFilter[];
}

export interface OpenDialog extends FileDialog {
  readonly select?: "files" | "folders";
  readonly multiple?: boolean;
  readonly createFolder?: boolean;
}

/** A destroyed parent counts as none. A window shows one after the other. Other requests are served while a dialog is open. */
export interface Dialogs {
  message(parent: Window | undefined, box: MessageBox): Promise<number>;
  open(
    parent: Window | undefined,
    dialog: OpenDialog,
  ): Promise<{ canceled: boolean; filePaths: string[] }>;
  /** Asks by itself before an existing file is replaced. */
  save(
    parent: Window | undefined,
    dialog: FileDialog,
  ): Promise<{ canceled: boolean; filePath?: string }>;
}

/* ------------------------------------------------------------------------------------------ menus */

export type MenuRole =
  | "about"
  | "services"
  | "hide"
  | "hideOthers"
  | "showAll"
  | "quit"
  | "cut"
  | "copy"
  | "paste"
  | "pasteAndMatchStyle"
  | "selectAll"
  | "toggleFullScreen"
  | "closeWindow"
  | "help"
  | "window";

export interface MenuItem {
  readonly type?: "command" | "checkbox" | "separator" | "submenu";
  readonly id?: string;
  readonly label?: string;
  readonly secondLine?: string;
  readonly tooltip?: string;
  readonly role?: MenuRole;
  /** Like "CmdOrCtrl+Shift+S"; works in every window, unless the page has used the keys itself. */
  readonly accelerator?: string;
  /** The accelerators of this item and of those within work only in pages with this kind of bridge. */
  readonly keysIn?: string;
  readonly enabled?: boolean;
  readonly checked?: boolean;
  readonly items?: readonly MenuItem[];
  /** Gets the window that the menu acts on. */
  readonly click?: (window: Window | undefined) => void;
}

export interface Menus {
  /** Undefined until the first `set`: a default menu stands, for editing, full screen and quitting. */
  current(): readonly MenuItem[] | undefined;
  set(menu: readonly MenuItem[]): void;
  setChecked(id: string, checked: boolean): void;
  /** Opens the menu at a place in a page, as F10 does: windows have no menu bar, nor macOS the roles of its own. */
  popUp(page: Page, at: { readonly x: number; readonly y: number }): void;
}

/* --------------------------------------------------------------------------- clipboard and pictures */

/** The clipboard, pictures and screens need an open window, and reject without one. */
export interface Clipboard {
  write(content: {
    readonly png?: Uint8Array;
    readonly html?: string;
    readonly text?: string;
  }): Promise<void>;
  /** Replaces the whole clipboard with bytes under a format name of our own. */
  writeFormat(format: string, bytes: Uint8Array): Promise<void>;
  /** Media types and our own names; "image/png" tells a picture. */
  formats(): Promise<string[]>;
  readPng(): Promise<Uint8Array | undefined>;
  readText(): Promise<string>;
  readFormat(format: string): Promise<Uint8Array | undefined>;
}

export interface Picture {
  readonly width: number;
  readonly height: number;
  png(): Promise<Uint8Array>;
  /** In proportion. */
  resize(width: number): Promise<Picture>;
}

export interface Images {
  /** The bytes or the path of a PNG, JPEG, GIF, WebP or BMP; undefined when it cannot be decoded. */
  decode(source: Uint8Array | string): Promise<Picture | undefined>;
  /** A PNG of at most the given size, of a picture or a video; undefined for other files. */
  thumbnail(path: string, width: number, height: number): Promise<Uint8Array | undefined>;
}

/* ------------------------------------------------------------------- schemes, partitions, permissions */

export interface SchemeRequest {
  readonly method: "GET" | "HEAD";
  /** As the page wrote it: letter case kept, no slash added. */
  readonly address: string;
  readonly headers: Readonly<Record<string, string>>;
  /** The page that asks; none for what is printed without one. */
  readonly page?: Page | undefined;
}

export interface SchemeReply {
  readonly status: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** Read as the page pulls; cancelled when the page stops. */
  readonly body?: Uint8Array | ReadableStream<Uint8Array>;
}

export interface Schemes {
  /** During load. `privileged`: standard addresses, usable by the page's `fetch`, read across origins. */
  declare(scheme: string, options: { readonly privileged: boolean }): void;
  handle(scheme: string, handler: (request: SchemeRequest) => Promise<SchemeReply>): void;
  /** A file as a streamed reply whose type follows its extension. */
  file(path: string): Promise<SchemeReply>;
}

/** Details of a media request as the browser gives them; their shape tells camera from screen. */
export type PermissionDetails = unknown;

export type PermissionRule = (
  page: Page | undefined,
  permission: string,
  details: PermissionDetails,
) => boolean;

export interface Partition {
  /** "" for the default one. */
  readonly name: string;
  readonly storagePath: string | undefined;
  userAgent: string;
  /** Judges requests and checks alike. */
  setPermissionRule(rule: PermissionRule): void;
  /**
   * Like `fetch`, with this partition's cookies, which are kept on disk. From `ready` on, every `fetch` of the process
   * trusts the system's certificates and takes its proxy, unless a script (PAC) chooses that. Failures are Node's.
   */
  fetch(address: string, init?: RequestInit): Promise<Response>;
  readonly spellChecker: {
    languages(): readonly string[];
    use(languages: readonly string[]): void;
    disable(): void;
  };
}

export interface Partitions {
  readonly default: Partition;
  byName(name: string): Partition;
  /** For each new partition except the default one. */
  readonly created: Signal<Partition>;
}

/* ------------------------------------------------------------------------------ the operating system */

export interface Display {
  readonly id: number;
  readonly bounds: Rectangle;
  readonly workArea: Rectangle;
  readonly scaleFactor: number;
}

export interface ScreenSource {
  /** Begins with "screen" or "window". */
  readonly id: string;
  readonly name: string;
  readonly thumbnail?: Picture;
}

export interface Screens {
  all(): Promise<Display[]>;
  primary(): Promise<Display>;
  /** The one that holds most of the rectangle; the primary one when none holds any. */
  matching(bounds: Rectangle): Promise<Display>;
  /**
   * What can be captured. A browser sees no screen or window before the user has picked it: it has one source, without
   * a thumbnail, whose capture asks the user (as a page's `getDisplayMedia` does), and the system for its permission.
   */
  sources(): Promise<ScreenSource[]>;
  /** A picture of at most the given size; undefined when the source is gone or the user declines. */
  capture(id: string, width: number, height: number): Promise<Picture | undefined>;
}

export interface SystemServices {
  /** Resolves when the system has taken the address, rejects with its error. */
  openExternal(address: string): Promise<void>;
  /** Never fails the caller. */
  showInFolder(path: string): void;
  /** Empty on success, else the reason. */
  openFolder(path: string): Promise<string>;
  /** The program that opens addresses of a scheme; empty when there is none. */
  programFor(address: string): Promise<string>;
  registerScheme(scheme: string): void;
  readonly notifications: {
    supported(): boolean;
    show(title: string, body: string): void;
  };
  readonly theme: {
    source: "light" | "dark" | "system";
    isDark(): boolean;
    readonly changed: Signal;
  };
}

/** Small secrets, kept by the operating system's own secure storage. Usable from `ready` on. */
export interface SecretStore {
  available(): boolean;
  encrypt(text: string): Uint8Array;
  /** Throws on bytes that `encrypt` did not make. */
  decrypt(bytes: Uint8Array): string;
}
