import type { Refusable, Signal } from "../signal.ts";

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
