import type { PageBridge } from "../../bridge/define.ts";
import type { Refusable, Signal } from "../signal.ts";
import type { ChildView, Window } from "./windows.ts";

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
  /**
   * Does nothing for a hidden page, unless that still loads: what is typed is then kept, and follows it. It is forgotten
   * when the window's own page gets the keyboard before.
   */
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
  /** When the user last pressed a key or a button of the mouse in any of the windows, as `Date.now()` tells it. */
  lastPress(): number;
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
  /** Prints a text that is never shown, with its scripts off. Only data addresses load. */
  printHidden(html: string, options?: PdfOptions): Promise<Uint8Array>;
}
