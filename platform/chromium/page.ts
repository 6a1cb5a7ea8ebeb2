import { access } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { basename, dirname } from "node:path";
import type {
  ConsoleLine,
  LoadFailure,
  LoadOptions,
  Page,
  PageGone,
  PageSettings,
  PdfOptions,
  PrintOutcome,
} from "../index.ts";
import { Emitter, type Refusable, refused } from "../signal.ts";
import { bridgeScript, declaredChannels } from "./bridge-script.ts";
import { secretName } from "./browser.ts";
import { PageLink } from "./channels.ts";
import { consoleLine } from "./console-lines.ts";
import type { Core } from "./core.ts";
import { type DevToolsEvent, framesOnly, type Session } from "./devtools.ts";
import { type EditCommand, edit } from "./edit.ts";
import type { FrameReport } from "./frame-guard.ts";
import { watchHealth } from "./health.ts";
import type { Shell } from "./page/contract.ts";
import { snapshotScript } from "./page-snapshot.ts";
import { allowedFeatures } from "./permissions.ts";
import { print } from "./printing.ts";
import { type Decision, interceptRequests, type PausedRequest } from "./requests.ts";
import { ChromiumSchemes, schemePath } from "./schemes.ts";
import { shellCall } from "./shell-call.ts";
import { answerFile } from "./site-server.ts";
import { unavailable } from "./unavailable.ts";
import type { ChromiumWindow } from "./window.ts";

/** The frame in a window that shows a page. */
export interface Place {
  readonly window: ChromiumWindow;
  /** The window's own page. */
  readonly shell: Session;
  readonly frameId: string;
}

/** Path under which a page's own text is served. */
const textPath = "/~text";

let lastId = 0;

export class ChromiumPage implements Page {
  readonly id = ++lastId;
  readonly destroyed = new Emitter();
  readonly loadStarted = new Emitter();
  readonly loaded = new Emitter();
  readonly loadFailed = new Emitter<LoadFailure>();
  readonly consoleLine = new Emitter<ConsoleLine>();
  readonly windowRefused = new Emitter<string>();
  readonly navigating = new Emitter<Refusable & { address: string }>();
  readonly embedding = new Emitter<Refusable & { address: string; partition: string }>();
  readonly gone = new Emitter<PageGone>();
  readonly unresponsive = new Emitter();
  readonly responsive = new Emitter();

  #core: Core;
  #settings: PageSettings;
  #host: string;
  #secret = secretName();
  #link: PageLink;
  #source: { folder: string } | { html: string } | undefined;
  /** Texts of the page while they are printed, by their paths. */
  #snapshots = new Map<string, string>();
  #address: string | undefined;
  #placed = Promise.withResolvers<Place>();
  #session: Session | undefined;
  #destroyed = false;

  constructor(core: Core, settings: PageSettings) {
    this.#core = core;
    this.#settings = settings;
    this.#host = `${settings.bridge?.kind ?? "page"}-${secretName()}.localhost`;
    this.#link = new PageLink(core.channels, this, declaredChannels(settings.bridge));
    core.pages.set(this.id, this);
    core.sites.add(this.#host, {
      secret: this.#secret,
      answer: (path, request, response) => this.#answer(path, request, response),
      connect: socket => this.#link.connect(socket),
    });
    // A page that is closed before it was ever shown disappoints nobody.
    this.#placed.promise.catch(() => {});
  }

  isDestroyed(): boolean {
    return this.#destroyed;
  }

  /* ---------------------------------------------------------------------------------- loading */

  loadAddress(address: string, options?: LoadOptions): Promise<void> {
    const url = new URL(address);
    // A development server on this computer: under the page's own name the page keeps a process to itself.
    if (["localhost", "127.0.0.1", "[::1]"].includes(url.hostname)) url.hostname = this.#host;
    return this.#load(withOptions(url.href, options));
  }

  loadFile(path: string, options?: LoadOptions): Promise<void> {
    this.#source = { folder: dirname(path) };
    const address = `${this.#origin()}/${encodeURIComponent(basename(path))}`;
    return this.#load(withOptions(address, options), () => access(path));
  }

  loadHtml(html: string): Promise<void> {
    this.#source = { html };
    return this.#load(`${this.#origin()}${textPath}`);
  }

  #load(address: string, check?: () => Promise<void>): Promise<void> {
    this.#address = address;
    const loading = this.#navigate(address, check);
    loading.catch(() => {});
    return loading;
  }

  async #navigate(address: string, check?: () => Promise<void>): Promise<void> {
    const { shell, frameId } = await this.#placed.promise;
    const loaded = this.#nextLoad();
    const fail = (description: string): never => {
      loaded.stop();
      const code = errorCodes[description] ?? otherError;
      this.loadFailed.emit({ code, description, address });
      throw new Error(`${description} (${address})`);
    };
    await check?.().catch(() => fail("ERR_FILE_NOT_FOUND"));
    // Asked anew for each document: the page may have become a meeting since.
    const partition = this.#core.partitions.byName(this.#settings.partition ?? "");
    await shell.run(shellCall("allowFrame", this.id, allowedFeatures(this, partition)));
    const { errorText, loaderId } = await shell.send("Page.navigate", { url: address, frameId });
    if (errorText) fail(errorText.replace(/^net::/, ""));
    // Another fragment alone would only move within the document.
    if (!loaderId) this.#session?.tell("Runtime.evaluate", { expression: "location.reload()" });
    await loaded.promise;
    // Nothing must lead back to what the frame showed before.
    shell.tell("Page.resetNavigationHistory");
  }

  #nextLoad(): { promise: Promise<void>; stop: () => void } {
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    promise.catch(() => {});
    const stops = [
      this.loaded.once(resolve),
      this.destroyed.once(() => reject(new Error("The page was closed while it loaded."))),
      this.gone.once(() => reject(new Error("The page crashed while it loaded."))),
    ];
    const stop = () => stops.forEach(end => void end());
    promise.then(stop, stop);
    return { promise, stop };
  }

  #origin(): string {
    return `http://${this.#host}:${this.#core.sites.port}`;
  }

  async #answer(path: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = ChromiumSchemes.addressIn(path);
    if (address) return this.#core.schemes.answer(address, request, response);
    const source = this.#source;
    const own = source && "html" in source && path === textPath ? source.html : undefined;
    const html = this.#snapshots.get(path) ?? own;
    if (html !== undefined) {
      response.writeHead(200, { "Content-Type": "text/html; charset=utf-8" }).end(html);
    } else if (source && "folder" in source) {
      await answerFile(source.folder, path, request, response);
    } else response.writeHead(404).end();
  }

  /* --------------------------------------------------------------------- the frame that shows it */

  /** The window has made a frame for the page. */
  place(place: Place): void {
    this.#placed.resolve(place);
  }

  /** The frame has got a process of its own, which waits until it is let go on. */
  attach(session: Session, frameId: string): void {
    this.#session = session;
    session.events.on(event => this.#hear(event, frameId));
    this.#core.guards.add(session, report => this.#hearFrame(report));
    // Sites that the page embeds have processes of their own too.
    session.attached.on(({ session: inner }) => {
      this.#core.guards.add(inner, report => this.#hearFrame(report));
      inner.tell("Runtime.runIfWaitingForDebugger");
    });
    session.tell("Target.setAutoAttach", framesOnly);
    session.tell("Page.enable");
    const { bridge, embedsSites } = this.#settings;
    const { schemes } = this.#core;
    const documents = { urlPattern: "*", resourceType: "Document" };
    interceptRequests(
      session,
      [...schemes.patterns(), ...(embedsSites ? [documents] : [])],
      asked => {
        const lead = schemes.leadTo(this.#origin(), asked.address);
        if (lead) return { lead };
        return asked.frameId === frameId ? "allow" : this.#judgeSite(session, asked);
      },
    );
    if (bridge) {
      const source = bridgeScript({
        host: this.#host,
        socket: `ws://${this.#host}:${this.#core.sites.port}/${this.#secret}`,
        members: bridge.members,
        schemes: this.#core.schemes.fetchable(),
        schemePath,
      });
      session.tell("Page.addScriptToEvaluateOnNewDocument", { source });
    }
    session.tell("Runtime.runIfWaitingForDebugger");
    watchHealth(session, {
      unresponsive: () => this.unresponsive.emit(),
      responsive: () => this.responsive.emit(),
    });
  }

  /** A site that the page embeds says by the name of its frame in which partition it belongs. */
  async #judgeSite(session: Session, { address, frameId }: PausedRequest): Promise<Decision> {
    const { frameTree } = await session.send("Page.getFrameTree");
    const inner: { frame: { id: string; name?: string } }[] = frameTree.childFrames ?? [];
    const partition = inner.find(({ frame }) => frame.id === frameId)?.frame.name ?? "";
    return refused(this.embedding, { address, partition }) ? "refuse" : "allow";
  }

  #hear({ method, params }: DevToolsEvent, frameId: string): void {
    switch (method) {
      case "Page.frameNavigated":
        if (params.frame.id !== frameId || params.frame.unreachableUrl) return;
        this.#link.forget();
        this.loadStarted.emit();
        break;
      case "Page.loadEventFired":
        this.loaded.emit();
        break;
      case "Inspector.targetCrashed":
        this.gone.emit({ reason: "crashed", exitCode: 0 });
        break;
      case "Runtime.consoleAPICalled":
      case "Runtime.exceptionThrown":
        this.consoleLine.emit(consoleLine(method, params));
        break;
    }
  }

  async #hearFrame(report: FrameReport): Promise<void> {
    if (report.is === "opening") this.windowRefused.emit(report.address);
    else if (report.is !== "navigating") (await this.#placed.promise).window.hear(report, this);
    else if (!refused(this.navigating, { address: report.address })) this.#load(report.address);
  }

  /* -------------------------------------------------------------------------------- using the page */

  send(channel: string, ...values: unknown[]): boolean {
    if (this.#destroyed) return false;
    try {
      this.#link.event(channel, values);
    } catch (error) {
      console.error(`[tavri] "${channel}" was not sent to a page:`, error);
    }
    return true;
  }

  async run<T>(script: string): Promise<T> {
    if (this.#destroyed) throw new Error("The page is closed.");
    await this.#placed.promise;
    if (!this.#session) throw new Error("The page has not loaded yet.");
    return this.#session.run<T>(script);
  }

  focus(): void {
    this.takeFocus().catch(() => {});
  }

  /** Resolves when the page has the keyboard again, in the field that had it. */
  async takeFocus(): Promise<void> {
    const { shell } = await this.#placed.promise;
    await shell.run(shellCall("focusFrame", this.id));
    await this.#session?.run('window.dispatchEvent(new Event("tavri:focus"))');
  }

  edit(command: EditCommand): void {
    if (this.#session) edit(this.#session, command);
  }

  close(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.#core.pages.delete(this.id);
    this.#core.sites.remove(this.#host);
    this.#link.end();
    this.#tellWindow("removeFrame", this.id);
    this.#placed.reject(new Error("The page is closed."));
    this.destroyed.emit();
  }

  #tellWindow<K extends keyof Shell>(name: K, ...args: Parameters<Shell[K]>): void {
    this.#placed.promise.then(
      ({ shell }) => shell.tell("Runtime.evaluate", { expression: shellCall(name, ...args) }),
      () => {},
    );
  }

  async restart(): Promise<void> {
    if (!this.#session || !this.#address) throw new Error("The page has not loaded yet.");
    const gone = new Promise<unknown>(resolve => this.gone.once(resolve));
    this.#session.tell("Page.crash");
    await gone;
    await this.#load(this.#address);
  }

  processId(): number | undefined {
    return undefined;
  }
  /** A page that no window shows has none. */
  get devTools(): Page["devTools"] {
    const window = [...this.#core.windows.values()].find(one => one.shows(this));
    return window?.tools.controls ?? { isOpen: () => false, open: () => {}, close: () => {} };
  }
  async printToPdf(options: PdfOptions = {}): Promise<Uint8Array> {
    const path = `/~print-${secretName()}`;
    this.#snapshots.set(path, await this.run<string>(snapshotScript));
    try {
      const address = this.#origin() + path;
      return await print(this.#core, { address, allows: () => true, options });
    } finally {
      this.#snapshots.delete(path);
    }
  }
  async print(): Promise<PrintOutcome> {
    throw unavailable("Printing");
  }
}

function withOptions(address: string, { query = {}, fragment }: LoadOptions = {}): string {
  const words = new URLSearchParams(query).toString();
  const joined = words && `${address.includes("?") ? "&" : "?"}${words}`;
  return `${address}${joined}${fragment === undefined ? "" : `#${fragment}`}`;
}

/** The browser's numbers for the failures that people meet. */
const errorCodes: Readonly<Record<string, number>> = {
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_TIMED_OUT: -7,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
  ERR_CONNECTION_TIMED_OUT: -118,
  ERR_CERT_AUTHORITY_INVALID: -202,
};
const otherError = -2;
