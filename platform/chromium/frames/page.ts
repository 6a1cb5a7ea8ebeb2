/*
 * Drives one web page that lives in a frame of a window, by way of DevTools sessions. A page
 * exists before it has a frame: `place` brings the window's own session and the frame's id,
 * `attach` the session of the frame's process. Every load goes through `#load` and `#navigate`,
 * which wait for the place and steer the frame from the window's session. What the frame's session
 * reports comes back through `#hear` as the emitters, and `loaded`, `gone` and `destroyed` in turn
 * settle the load that is waiting.
 */
import { access } from "node:fs/promises";
import type {
  ConsoleLine,
  LoadFailure,
  LoadOptions,
  Page,
  PageGone,
  PageSettings,
  PdfOptions,
  PrintOptions,
  PrintOutcome,
} from "../../index.ts";
import { Emitter, type Refusable, refused } from "../../signal.ts";
import type { DevToolsEvent, Session } from "../browser/devtools.ts";
import { type EditCommand, edit } from "../browser/edit.ts";
import { watchHealth } from "../browser/health.ts";
import { declaredChannels } from "../channels/bridge-script.ts";
import { PageLink } from "../channels/channels.ts";
import type { Core } from "../core.ts";
import { PageSite } from "../sites/page-site.ts";
import { shellCall } from "../windows/shell-call.ts";
import type { ChromiumWindow } from "../windows/window.ts";
import { consoleLine } from "./console-lines.ts";
import type { FrameReport } from "./frame-guard-script.ts";
import { loadFailure, withOptions } from "./loading.ts";
import { fillFileField, pathOfAskedFile } from "./page-files.ts";
import { prepareProcess } from "./page-process.ts";
import { snapshotScript } from "./page-snapshot.ts";
import { allowedFeatures } from "./permissions.ts";
import { printWithDialog } from "./print-dialog.ts";
import { print } from "./printing.ts";
import { processOfFrame } from "./process-id.ts";

/** The frame in a window that shows a page. */
export interface Place {
  readonly window: ChromiumWindow;
  /** The window's own page. */
  readonly shell: Session;
  readonly frameId: string;
}

/** By the browser's word for it; all else is a crash. */
const endings: Readonly<Record<string, PageGone["reason"]>> = {
  killed: "killed",
  oom: "out-of-memory",
  "oom killed": "out-of-memory",
};

let lastId = 0;

export class ChromiumPage implements Page {
  /**
   * Counted from 1 and not given out twice. It is the key in `core.pages` and the name by which
   * the window's own page knows the frame.
   */
  readonly id = ++lastId;
  readonly destroyed = new Emitter();
  readonly loadStarted = new Emitter();
  readonly loaded = new Emitter();
  readonly loadFailed = new Emitter<LoadFailure>();
  /** It takes what is typed from now on. */
  readonly takesKeys = new Emitter();
  readonly consoleLine = new Emitter<ConsoleLine>();
  readonly windowRefused = new Emitter<string>();
  readonly navigating = new Emitter<Refusable & { address: string }>();
  readonly embedding = new Emitter<Refusable & { address: string; partition: string }>();
  readonly gone = new Emitter<PageGone>();
  readonly unresponsive = new Emitter();
  readonly responsive = new Emitter();

  readonly settings: PageSettings;

  #core: Core;
  #site: PageSite;
  #link: PageLink;
  /**
   * The address last asked for, kept even when its load fails. `restart` loads it again, and
   * `#mayGoTo` compares origins with it.
   */
  #address: string | undefined;
  #allowed = "";
  /**
   * Settled once, by `place` or by `close`, whichever comes first. Loads asked for earlier wait on
   * it.
   */
  #placed = Promise.withResolvers<Place>();
  #session: Session | undefined;
  /**
   * True while the frame shows the browser's page about a failure, whose load event must not pass
   * for a load of ours.
   */
  #failed = false;
  #printing = false;
  #destroyed = false;

  constructor(core: Core, settings: PageSettings) {
    this.#core = core;
    this.settings = settings;
    this.#link = new PageLink(core.channels, this, declaredChannels(settings.bridge));
    this.#site = new PageSite(core, this, settings, socket => this.#link.connect(socket));
    // The page can be found by its id from here on, though it has no frame yet.
    core.pages.set(this.id, this);
    // A page that is closed before it was ever shown disappoints nobody.
    this.#placed.promise.catch(() => {});
  }

  /* ---------------------------------------------------------------------------------- life */

  isDestroyed(): boolean {
    return this.#destroyed;
  }

  close(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.#core.pages.delete(this.id);
    this.#site.end();
    this.#link.end();
    const expression = shellCall("removeFrame", this.id);
    // Tied to the promise before the rejection below. With a place, the frame is removed and the
    // rejection has no effect; without one, there is no frame to remove and waiting loads fail.
    this.#placed.promise.then(
      ({ shell }) => shell.tell("Runtime.evaluate", { expression }),
      () => {},
    );
    this.#placed.reject(new Error("The page is closed."));
    // Comes last, when the page is already out of `core.pages`. It also rejects a load under way
    // and stops the listening for crashes.
    this.destroyed.emit();
  }

  async restart(): Promise<void> {
    if (!this.#session || !this.#address) throw new Error("The page has not loaded yet.");
    // Listens before the crash is asked for, so that its report cannot be missed. The load that
    // follows goes through the window's session and does not need the dead process.
    const gone = new Promise<unknown>(resolve => this.gone.once(resolve));
    this.#session.tell("Page.crash");
    await gone;
    await this.#load(this.#address);
  }

  /** What the page's next document may use of the device: the rule may have changed since the last one. */
  allowedFeatures(): string {
    const partition = this.#core.partitions.byName(this.settings.partition ?? "");
    // Asking also overwrites what `#navigate` compares with. A caller has to put the result on the
    // frame, or the next load sees no change and leaves the old value there.
    this.#allowed = allowedFeatures(this, partition);
    return this.#allowed;
  }

  /** The window has made a frame for the page: it loads from now on. */
  place(place: Place): void {
    this.#placed.resolve(place);
    const stop = this.#core.browser.crashed.on(({ targetId, status, errorCode }) => {
      if (targetId === place.frameId)
        this.gone.emit({ reason: endings[status] ?? "crashed", exitCode: errorCode });
    });
    this.destroyed.once(stop);
  }

  /** The frame has got a process of its own. */
  attach(session: Session, frameId: string): void {
    // A later call puts its session in place of the last one; `run`, `edit` and `print` then use
    // the new one.
    this.#session = session;
    session.events.on(event => this.#hear(event, frameId));
    prepareProcess(this.#core, {
      session,
      frameId,
      settings: this.settings,
      site: this.#site,
      hear: report => void this.#hearFrame(report),
      mayEmbed: (address, partition) => !refused(this.embedding, { address, partition }),
    });
    watchHealth(session, {
      unresponsive: () => this.unresponsive.emit(),
      responsive: () => this.responsive.emit(),
      waitsForUser: () => this.#printing,
    });
  }

  #hear({ method, params }: DevToolsEvent, frameId: string): void {
    switch (method) {
      case "Page.frameNavigated":
        // Frames nested in the page report here too, and only the page's own frame starts a load.
        if (params.frame.id !== frameId) return;
        // The browser's own page about a failure is none of ours.
        this.#failed = params.frame.unreachableUrl !== undefined;
        if (this.#failed) return;
        this.#link.forget();
        this.loadStarted.emit();
        break;
      case "Page.loadEventFired":
        if (!this.#failed) this.loaded.emit();
        break;
      case "Runtime.consoleAPICalled":
      case "Runtime.exceptionThrown":
        this.consoleLine.emit(consoleLine(method, params));
        break;
    }
  }

  async #hearFrame(report: FrameReport): Promise<void> {
    if (report.is === "ready") this.takesKeys.emit();
    else if (report.is === "opening") this.windowRefused.emit(report.address);
    else if (report.is !== "navigating") (await this.#placed.promise).window.hear(report, this);
    else if (this.#mayGoTo(report.address)) this.#load(report.address);
  }

  /**
   * Listeners may refuse first. A page with a bridge must also stay within its origin: another
   * path on the same host passes, another port does not.
   */
  #mayGoTo(address: string): boolean {
    if (refused(this.navigating, { address })) return false;
    const originOf = (one = "") => URL.parse(one)?.origin;
    return !this.settings.bridge || originOf(address) === originOf(this.#address);
  }

  /* ------------------------------------------------------------------------------- loading */

  loadAddress(address: string, options?: LoadOptions): Promise<void> {
    // A malformed address throws right here, before there is a promise, and without `loadFailed`.
    const url = new URL(address);
    // A development server on this computer: under the page's own name the page keeps a process to itself.
    if (["localhost", "127.0.0.1", "[::1]"].includes(url.hostname)) url.hostname = this.#site.host;
    // Only the host name was exchanged: `localhost:3000/app` keeps its port and path.
    return this.#load(withOptions(url.href, options));
  }

  loadFile(path: string, options?: LoadOptions): Promise<void> {
    const address = withOptions(this.#site.addressOfFile(path), options);
    // The check runs once the frame exists, just before navigating. Whatever makes `access` fail
    // is reported as `ERR_FILE_NOT_FOUND`.
    return this.#load(address, () => access(path));
  }

  loadHtml(html: string): Promise<void> {
    return this.#load(this.#site.addressOfText(html));
  }

  #load(address: string, check?: () => Promise<void>): Promise<void> {
    this.#address = address;
    const loading = this.#navigate(address, check);
    // Callers may ignore the result, as `#hearFrame` does, without an unhandled rejection. The
    // promise returned still rejects for those who wait.
    loading.catch(() => {});
    return loading;
  }

  async #navigate(address: string, check?: () => Promise<void>): Promise<void> {
    const { shell, frameId } = await this.#placed.promise;
    const fail = (error: string): never => {
      const failure = loadFailure(address, error);
      this.loadFailed.emit(failure);
      throw new Error(`${failure.description} (${address})`);
    };
    await check?.().catch(() => fail("ERR_FILE_NOT_FOUND"));
    // Kept aside because the call in the next line replaces it. A changed `allow` counts only for
    // documents loaded afterwards, so it is set before navigating.
    const allowed = this.#allowed;
    if (this.allowedFeatures() !== allowed) {
      await shell.run(shellCall("allowFrame", this.id, this.#allowed));
    }
    // Listens before the command is sent, since the load may end before the answer to it is read.
    const loaded = this.#nextLoad();
    const { errorText, loaderId } = await shell.send("Page.navigate", { url: address, frameId });
    if (errorText) fail(errorText);
    // Another fragment alone would only move within the document.
    if (!loaderId) this.#session?.tell("Runtime.evaluate", { expression: "location.reload()" });
    await loaded;
    // Nothing must lead back to what the frame showed before.
    shell.tell("Page.resetNavigationHistory");
  }

  #nextLoad(): Promise<void> {
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    const stops = [
      this.loaded.once(resolve),
      this.destroyed.once(() => reject(new Error("The page was closed while it loaded."))),
      this.gone.once(() => reject(new Error("The page crashed while it loaded."))),
    ];
    // Whichever of the three comes first decides, and all three listeners go together.
    const settled = promise.finally(() => {
      for (const stop of stops) stop();
    });
    // If navigating fails, nobody waits for this promise any more, and a later crash or closing
    // would reject it unheard.
    settled.catch(() => {});
    return settled;
  }

  /* ------------------------------------------------------------------------ using the page */

  send(channel: string, ...values: unknown[]): boolean {
    // False only for a closed page. An event that could not be sent is logged and still gives
    // true, so true proves no delivery.
    if (this.#destroyed) return false;
    try {
      this.#link.event(channel, values);
    } catch (error) {
      console.error(`[tavri] "${channel}" was not sent to a page:`, error);
    }
    return true;
  }

  async run<T>(script: string, options?: { readonly userGesture: boolean }): Promise<T> {
    return (await this.#process()).run<T>(script, options);
  }

  async #process(): Promise<Session> {
    // Waits for the place but not for the process: between `place` and `attach` this throws.
    await this.#placed.promise;
    if (!this.#session) throw new Error("The page has not loaded yet.");
    return this.#session;
  }

  async pathOfAskedFile(number: number): Promise<string> {
    return pathOfAskedFile(await this.#process(), number);
  }

  async fillFileField(path: string): Promise<void> {
    await fillFileField(await this.#process(), path);
  }

  focus(): void {
    this.window?.tell("focusFrame", this.id);
  }

  edit(command: EditCommand): void {
    // Without a process the command is dropped in silence, where `run` would throw.
    if (this.#session) edit(this.#session, command);
  }

  async printToPdf(options: PdfOptions = {}): Promise<Uint8Array> {
    // The print runs elsewhere with scripts off, so the text taken here must already hold what
    // scripts made of the page. Being open, the job may load images and styles from other places.
    const snapshot = await this.run<string>(snapshotScript);
    return this.#site.lend(snapshot, address =>
      print(this.#core, { address, isOpen: true, options }),
    );
  }

  async print(options: PrintOptions = {}): Promise<PrintOutcome> {
    const page = await this.#process();
    if (this.window?.isMinimized()) this.window.focus();
    // Up also while another page's dialog has its turn. A script that fails in the page comes back
    // as an outcome, not as an error, so the flag is lowered then too.
    this.#printing = true;
    const outcome = await printWithDialog(this.#core.browser, page, options);
    this.#printing = false;
    return outcome;
  }

  async processId(): Promise<number | undefined> {
    if (this.#destroyed || !this.#session) return undefined;
    // The window's session is asked, not the page's, so a page that hangs can still be answered
    // for. A failed trace gives undefined.
    const { shell, frameId } = await this.#placed.promise;
    return processOfFrame(shell, frameId).catch(() => undefined);
  }

  get window(): ChromiumWindow | undefined {
    // Looked up anew each time, so the answer follows a page that changes windows.
    return [...this.#core.windows.values()].find(window => window.shows(this));
  }

  /** A page that no window shows has none. */
  get devTools(): Page["devTools"] {
    return this.window?.tools.controls ?? { isOpen: () => false, open: () => {}, close: () => {} };
  }
}
