/*
 * Runs the application's life from start to exit on top of a browser core. Constructing it settles
 * the folders, prepares the single-instance check and starts the core's sites, on which both
 * `ready` and the early first window wait. Quitting is a negotiation: listeners may refuse, then
 * each window may stay open, and only when all agree does the browser close and the process end.
 */
import { homedir } from "node:os";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { Application, KnownFolder } from "../index.ts";
import { Emitter, type Refusable, refused, type Signal } from "../signal.ts";
import type { Core } from "./core.ts";
import { laterStarts } from "./later-starts.ts";
import { SingleInstance } from "./single-instance.ts";
import { userFolders } from "./user-folders.ts";
import { openAhead } from "./windows/window.ts";

export interface ApplicationSettings {
  readonly name: string;
  readonly version: string;
  /** The command line; item 0 is the program. */
  readonly argv: readonly string[];
  /** The program of an installed application; none when it runs from its sources. */
  readonly installedProgram?: string;
  /** Size of the window that will open first: the browser then starts while the application still loads. */
  readonly firstWindow?: { readonly width: number; readonly height: number };
  /** Folders of the user that are not named are the system's. */
  readonly folders: Readonly<
    Record<"application" | "main" | "resources" | "userData", string> &
      Partial<Record<KnownFolder, string>>
  >;
}

export class ChromiumApplication implements Application {
  readonly name: string;
  readonly version: string;
  readonly packaged: boolean;
  readonly executable: string;
  readonly argv: readonly string[];
  /**
   * Fulfilled once the sites are served and the system network is in use; a failure in either step
   * rejects it.
   */
  readonly ready: Promise<void>;
  readonly secondInstance: Signal<readonly string[]>;
  readonly openUrl: Signal<string>;
  readonly activate: Signal;
  readonly beforeQuit = new Emitter<Refusable>();
  readonly quitGivenUp = new Emitter();
  readonly willQuit = new Emitter();
  readonly allWindowsClosed = new Emitter();

  #core: Core;
  #folders: Readonly<Record<KnownFolder, string>>;
  #instance: SingleInstance;
  /**
   * Held only until the first call of `takeSingleInstance`.
   */
  #firstWindow: ApplicationSettings["firstWindow"];
  #serving: Promise<void>;
  /**
   * True from a request to quit until it is given up or the process ends.
   */
  #quitting = false;

  constructor(core: Core, settings: ApplicationSettings) {
    this.#core = core;
    this.name = settings.name;
    this.version = settings.version;
    this.argv = settings.argv;
    this.#firstWindow = settings.firstWindow;
    this.packaged = settings.installedProgram !== undefined;
    this.executable = settings.installedProgram ?? process.execPath;
    // Named folders come last and so win over the defaults, which are themselves derived from a
    // named home if there is one.
    this.#folders = { ...userFolders(settings.folders.home ?? homedir()), ...settings.folders };
    // Needs the merged folders, because the user data may lie in a default place.
    this.#instance = new SingleInstance(this.#folders.userData);
    const starts = laterStarts(this.#instance, `${settings.name.toLowerCase()}:`);
    this.secondInstance = starts.secondInstance;
    this.openUrl = starts.openUrl;
    this.activate = starts.activate;
    // Has to be set before `#getReady` is called, which reads it at once.
    this.#serving = core.sites.start();
    this.ready = this.#getReady();
    // With a listener, Node no longer ends the process on these signals, so a refused quit leaves
    // it running.
    for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"]) process.on(signal, () => this.quit());
  }

  /** The browser takes longest to start, so it goes first: all that is for later loads meanwhile. */
  async #getReady(): Promise<void> {
    await this.#serving;
    // Gives a waiting `openAhead` its turn before the import below takes up the thread.
    await nextTurn();
    const { useSystemNetwork } = await import("./system/network.ts");
    await useSystemNetwork();
  }

  get locale(): string {
    return Intl.DateTimeFormat().resolvedOptions().locale;
  }

  folder(which: KnownFolder): string {
    return this.#folders[which];
  }

  takeSingleInstance(): boolean {
    const alone = this.#instance.take(this.argv);
    const size = this.#firstWindow;
    // Whoever asks again already has the window.
    this.#firstWindow = undefined;
    // Only the instance that is alone opens a window ahead, and not before the sites are served.
    if (alone && size) void this.#serving.then(() => openAhead(this.#core, size));
    return alone;
  }

  releaseSingleInstance(): void {
    this.#instance.release();
  }

  async metrics(): ReturnType<Application["metrics"]> {
    const { root } = this.#core.browser;
    const { processInfo } = await root.send("SystemInfo.getProcessInfo");
    const { gpu } = await root.send("SystemInfo.getInfo");
    const found: { type: string; id: number; cpuTime: number }[] = processInfo;
    const processes = found.map(one => ({ type: one.type, pid: one.id, cpuSeconds: one.cpuTime }));
    return { processes, gpuFeatures: gpu.featureStatus ?? {} };
  }

  quit(): void {
    // Ignores calls made while a quit is under way, such as a second signal or one from a
    // listener.
    if (this.#quitting) return;
    this.#quitting = true;
    // A refusal by a listener ends the attempt before any window is closed.
    if (refused(this.beforeQuit, {}) || !this.#closeWindows()) {
      // Cleared before the signal, so that a listener may start a new attempt.
      this.#quitting = false;
      this.quitGivenUp.emit();
      return;
    }
    this.#instance.takeNoMore();
    this.willQuit.emit();
    void this.#end();
  }

  #closeWindows(): boolean {
    for (const window of this.#core.windows.values()) {
      window.close();
      // A window that survives `close` has refused. With three windows and the second refusing,
      // the first is gone and the third is never asked.
      if (!window.isDestroyed()) return false;
    }
    return true;
  }

  async #end(): Promise<void> {
    // Exiting without waiting would cut off the browser's own shutdown.
    await this.#core.browser.close();
    process.exit(0);
  }
}
