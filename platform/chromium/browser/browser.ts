import { type ChildProcess, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
import { Emitter } from "../../signal.ts";
import { flags, prepareProfile } from "./browser-profile.ts";
import { DevTools, type DevToolsEvent, type Session, type Target } from "./devtools.ts";

export interface BrowserSettings {
  readonly program: string;
  /** Where the browser keeps its own files. */
  readonly profile: string;
  readonly headless: boolean;
  /** Sizes of the screens that a headless browser makes believe. */
  readonly screens?: readonly string[];
  /** Chromium's own debugging port beside the pipe. */
  readonly debugPort?: number;
}

export type WindowState = "normal" | "minimized" | "maximized" | "fullscreen";

/** A window as the browser describes it. */
export interface WindowBounds {
  readonly left?: number;
  readonly top?: number;
  readonly width?: number;
  readonly height?: number;
  readonly windowState?: WindowState;
}

export interface WindowPlace {
  readonly width: number;
  readonly height: number;
  readonly x?: number;
  readonly y?: number;
}

const mostTries = 8;

/** Only windows are followed; the browser's own surfaces are none of ours. */
const windowsOnly = {
  autoAttach: true,
  waitForDebuggerOnStart: false,
  flatten: true,
  filter: [{ type: "page" }],
};

const printDialogAddress = "chrome://print";

/** A window of the browser, with the page that fills it. */
export interface OpenedWindow {
  readonly session: Session;
  readonly targetId: string;
  readonly windowId: number;
}

interface Running {
  readonly process: ChildProcess;
  readonly root: Session;
  readonly ready: Promise<unknown>;
  readonly ended: Promise<void>;
  readonly windows: Set<Session>;
  /** It has been told to end: it takes no new window. */
  leaving: boolean;
}

/**
 * The browser program. It runs while a window is open, and ends with the pipe: nothing of it is left when this
 * process dies.
 */
export class Browser {
  /** The path of a file that a page has had saved among the downloads. */
  readonly downloaded = new Emitter<string>();
  /** The process of a window's own page or of a frame has ended; the status is like "killed" or "oom". */
  readonly crashed = new Emitter<{ targetId: string; status: string; errorCode: number }>();
  /** The browser has opened its print dialog. */
  readonly printDialog = new Emitter<Session>();
  #printDialogs = new Set<string>();
  #settings: BrowserSettings;
  #running: Running | undefined;
  #ahead = new Map<string, Promise<OpenedWindow>>();
  #expected = new Map<string, (session: Session, target: Target) => void>();

  constructor(settings: BrowserSettings) {
    this.#settings = settings;
  }

  get program(): string {
    return this.#settings.program;
  }

  /** The browser itself, to talk to. Throws when it does not run. */
  get root(): Session {
    if (!this.#running) throw new Error("No window is open.");
    return this.#running.root;
  }

  /** Opens a window that will be asked for soon, so that nobody waits for the browser to start. */
  openAhead(address: string, place: WindowPlace): void {
    const opening = this.#open(address, place);
    opening.catch(() => {});
    this.#ahead.set(address, opening);
  }

  /** Shows an address, which must be unlike that of any other window, in a window of its own. */
  openWindow(address: string, place: WindowPlace): Promise<OpenedWindow> {
    const ahead = this.#ahead.get(address);
    this.#ahead.delete(address);
    return ahead ?? this.#open(address, place);
  }

  /**
   * A browser that is ending takes the new window with it, be it one of an earlier run or one whose last window has
   * just closed: then another is started.
   */
  async #open(address: string, place: WindowPlace): Promise<OpenedWindow> {
    for (let tries = 1; ; tries++) {
      if (this.#running?.leaving) await this.#running.ended;
      const opening = this.#openOnce(address, place);
      const running = this.#running;
      try {
        return await opening;
      } catch (error) {
        const isEnding = running !== this.#running || running?.leaving;
        if (tries === mostTries || !isEnding) throw error;
        await wait(tries * 100);
      }
    }
  }

  async #openOnce(address: string, place: WindowPlace): Promise<OpenedWindow> {
    const { headless, program, profile } = this.#settings;
    const appWindow = [
      `--app=${address}`,
      `--window-size=${place.width},${place.height}`,
      ...(place.x === undefined ? [] : [`--window-position=${place.x},${place.y}`]),
    ];
    const first = !this.#running;
    this.#running ??= this.#start(appWindow);
    const { root, ready, ended } = this.#running;

    const attached = new Promise<[Session, Target]>((resolve, reject) => {
      this.#expected.set(address, (session, target) => resolve([session, target]));
      ended.then(() => reject(new Error(`${program} ended before it showed a window.`)));
    });
    attached.catch(() => {});
    try {
      await ready;
      if (!first && headless) {
        const { width, height } = place;
        await root.send("Target.createTarget", { url: address, newWindow: true, width, height });
      } else if (!first) {
        // Started again, the program hands the window over to the browser that runs already, and ends.
        const messenger = spawn(program, [...flags(), `--user-data-dir=${profile}`, ...appWindow], {
          stdio: "ignore",
        }).on("error", () => {});
        // Without that browser it would become one itself, which nobody drives and which keeps the profile.
        void ended.then(() => messenger.kill("SIGKILL"));
      }
      const [session, { targetId }] = await attached;
      const { windowId } = await root.send("Browser.getWindowForTarget", { targetId });
      return { session, targetId, windowId };
    } finally {
      this.#expected.delete(address);
    }
  }

  async arrange({ windowId }: OpenedWindow, bounds: WindowBounds): Promise<void> {
    await this.#running?.root.send("Browser.setWindowBounds", { windowId, bounds });
  }

  async boundsOf({ windowId }: OpenedWindow): Promise<Required<WindowBounds> | undefined> {
    const answer = await this.#running?.root.send("Browser.getWindowBounds", { windowId });
    return answer?.bounds;
  }

  grant(origin: string, permissions: readonly string[]): void {
    this.#running?.root.tell("Browser.grantPermissions", { origin, permissions });
  }

  /** Opens the browser's own developer tools for a window; `closed` is called once, when they are gone. */
  async openTools({ targetId }: OpenedWindow, closed: () => void): Promise<{ close(): void }> {
    const { root } = this;
    const tools = await root.send("Target.openDevTools", { targetId });
    const stop = root.events.on(({ method, params }) => {
      if (method !== "Target.targetDestroyed" || params.targetId !== tools.targetId) return;
      stop();
      closed();
    });
    return { close: () => root.tell("Target.closeTarget", tools) };
  }

  closeWindow({ targetId }: OpenedWindow): void {
    this.#running?.root.tell("Target.closeTarget", { targetId });
  }

  /** Ends the browser with all its windows, and waits until it is gone. */
  async close(): Promise<void> {
    const running = this.#running;
    if (!running) return;
    running.leaving = true;
    running.root.tell("Browser.close");
    const late = setTimeout(() => running.process.kill("SIGKILL"), 3000);
    await running.ended;
    clearTimeout(late);
  }

  #start(opening: string[]): Running {
    const { program, profile, headless, debugPort, screens = ["1920x1080"] } = this.#settings;
    prepareProfile(profile);
    const args = [
      ...flags(),
      "--remote-debugging-pipe",
      `--user-data-dir=${profile}`,
      ...(headless ? ["--headless=new", `--screen-info={${screens.join("}{")}}`] : []),
      ...(debugPort === undefined ? [] : [`--remote-debugging-port=${debugPort}`]),
      ...opening,
    ];
    const child = spawn(program, args, {
      stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
      // Ctrl+C in a terminal is meant for the application, which asks its documents first.
      detached: process.platform !== "win32",
      // Without any language the browser saves no file under a name with accents.
      env: { LANG: "C.UTF-8", ...process.env, LANGUAGE: "vi" },
    });
    const devTools = new DevTools(child.stdio[4] as Readable, child.stdio[3] as Writable);
    const ended = Promise.withResolvers<void>();
    const over = () => {
      this.#running = undefined;
      devTools.end();
      ended.resolve();
    };
    child.once("exit", over);
    child.once("error", error => {
      console.error(`[tavri] ${program} does not start: ${error.message}`);
      over();
    });
    devTools.root.events.on(event => this.#hear(event));
    // The print dialog begins as "other".
    const filter = [{ type: "page" }, { type: "iframe" }, { type: "other" }];
    devTools.root.tell("Target.setDiscoverTargets", { discover: true, filter });
    const withEvents = { behavior: "default", eventsEnabled: true };
    devTools.root.tell("Browser.setDownloadBehavior", withEvents);
    devTools.root.attached.on(({ session, target }) => this.#attached(session, target));
    // A browser that ends at once is noticed by whoever waits for a window.
    const ready = devTools.root.send("Target.setAutoAttach", windowsOnly).catch(() => {});
    return {
      process: child,
      root: devTools.root,
      ready,
      ended: ended.promise,
      windows: new Set(),
      leaving: false,
    };
  }

  #hear({ method, params }: DevToolsEvent): void {
    if (method === "Browser.downloadProgress" && params.state === "completed") {
      this.downloaded.emit(params.filePath);
    } else if (method === "Target.targetCrashed") this.crashed.emit(params);
    else if (params.targetInfo?.url.startsWith(printDialogAddress)) {
      const { targetId } = params.targetInfo;
      if (this.#printDialogs.has(targetId)) return;
      this.#printDialogs.add(targetId);
      this.#running?.root.tell("Target.attachToTarget", { targetId, flatten: true });
    }
  }

  /** Nobody but us opens windows: what the browser opens by itself is closed again. */
  #attached(session: Session, target: Target): void {
    if (target.url.startsWith(printDialogAddress)) {
      this.printDialog.emit(session);
      return;
    }
    const expected = this.#expected.get(target.url);
    this.#expected.delete(target.url);
    if (!expected) {
      this.#running?.root.tell("Target.closeTarget", { targetId: target.targetId });
      return;
    }
    this.#running?.windows.add(session);
    session.detached.once(() => {
      this.#running?.windows.delete(session);
      if (!this.#running?.windows.size && !this.#expected.size) void this.close();
    });
    expected(session, target);
  }
}
