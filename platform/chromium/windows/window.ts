import { readFile } from "node:fs/promises";
import type { ChildView, MessageBox, Rectangle, Window, WindowSettings } from "../../index.ts";
import { Emitter, type Refusable, refused } from "../../signal.ts";
import { takingTurns } from "../../turns.ts";
import type { OpenedWindow, WindowPlace } from "../browser/browser.ts";
import { type DevToolsEvent, framesAndWorkers } from "../browser/devtools.ts";
import { type EditCommand, edit } from "../browser/edit.ts";
import type { Core } from "../core.ts";
import type { FrameReport } from "../frames/frame-guard-script.ts";
import { ChromiumPage } from "../frames/page.ts";
import { windowPermissions } from "../frames/permissions.ts";
import type { ChromiumView } from "../frames/view.ts";
import type { FrameLook, Shell, ShellFacts, ShellQuestion, ShellReport } from "../page/contract.ts";
import { Arrangement, centredIn } from "./arrangement.ts";
import { contextMenu } from "./context-menu.ts";
import { DeveloperTools } from "./developer-tools.ts";
import { shellCall } from "./shell-call.ts";

/** Where the window's own page is, for the window of this number. */
function windowAddress({ shellHost, sites }: Core, id: number): string {
  return `http://${shellHost}:${sites.port}/index.html?window=${id}`;
}

/** Begins with the first window while the application still loads. */
export function openAhead(core: Core, size: { readonly width: number; readonly height: number }) {
  core.browser.openAhead(windowAddress(core, lastId + 1), size);
}

let lastId = 0;

type Answer<K extends keyof Shell> = Promise<Awaited<ReturnType<Shell[K]>>>;

/** A window of the browser. Its own page holds the window's page and the child views as frames. */
export class ChromiumWindow implements Window {
  readonly id = ++lastId;
  readonly page: ChromiumPage;
  readonly tools: DeveloperTools;
  readonly closing = new Emitter<Refusable>();
  readonly closed = new Emitter();
  readonly readyToShow = new Emitter();
  readonly resized = new Emitter();
  readonly leftFullScreen: Emitter;

  #core: Core;
  #opened: Promise<OpenedWindow>;
  /** The pages in this window, by the browser's name for their frames. */
  #frames = new Map<string, ChromiumPage>();
  #pages = new Set<ChromiumPage>();
  #arrangement: Arrangement;
  #title: string;
  #width: number;
  #closable: boolean;
  #destroyed = false;
  #wanted: boolean;
  /** The context of the scripts of the window's own page. */
  #ownContext: number | undefined;
  #dialogInTurn = takingTurns();

  constructor(core: Core, settings: WindowSettings) {
    const { width = 800, height = 600, parent } = settings;
    const bounds = settings.bounds ?? (parent && centredIn(parent.bounds(), width, height));
    this.#wanted = settings.show !== false;
    this.#core = core;
    this.#title = settings.title;
    this.#closable = settings.closable !== false;
    this.#width = bounds?.width ?? width;
    this.page = new ChromiumPage(core, settings);
    this.page.loaded.once(() => {
      this.readyToShow.emit();
      if (!this.#wanted) this.minimize();
    });
    if (parent) this.closed.once(parent.closed.once(() => this.destroy()));
    core.windows.set(this.id, this);
    this.#opened = this.#open(bounds ?? { width, height }, settings.icon);
    this.#arrangement = new Arrangement(
      core.browser,
      this.#opened,
      bounds ?? { x: 0, y: 0, width, height },
    );
    this.leftFullScreen = this.#arrangement.leftFullScreen;
    this.tools = new DeveloperTools(core.browser, this.#opened);
    this.#opened.catch(error => {
      if (!this.#destroyed) console.error("[tavri] a window does not open:", error);
      this.#gone();
    });
    const { minWidth, minHeight, background } = settings;
    void this.addFrame(this.page, {
      fills: true,
      name: this.#title,
      minWidth,
      minHeight,
      background,
    });
  }

  async #open(place: WindowPlace, icon?: string): Promise<OpenedWindow> {
    const { browser, guards, theme } = this.#core;
    const address = windowAddress(this.#core, this.id);
    const opened = await browser.openWindow(address, place);
    browser.grant(new URL(address).origin, windowPermissions);
    const { session } = opened;
    const loaded = Promise.withResolvers<void>();
    session.detached.once(() => this.#gone());
    session.events.on(event => {
      if (event.method === "Page.lifecycleEvent" && event.params.name === "load") loaded.resolve();
      else this.#hear(event, opened);
    });
    session.attached.on(({ session: frame, target }) => {
      this.#frames.get(target.targetId)?.attach(frame, target.targetId);
    });
    guards.add(session, report => this.hear(report));
    session.tell("Page.enable");
    session.tell("Page.setLifecycleEventsEnabled", { enabled: true });
    session.tell("Target.setAutoAttach", framesAndWorkers);
    session.tell("Runtime.addBinding", { name: "tavriReport" });
    await loaded.promise;
    // Without a gesture the browser closes a window and asks nobody.
    const begin = shellCall("begin", {
      title: this.#title,
      theme: theme.source,
      icon: icon && (await readFile(icon, "base64").catch(() => undefined)),
    });
    const facts = await session.run<ShellFacts>(begin, { userGesture: true });
    this.#width = facts.width;
    theme.systemPrefers(facts.dark);
    void this.#arrangement.settle(opened, place, facts.screen);
    return opened;
  }

  #hear({ method, params }: DevToolsEvent, { session, targetId }: OpenedWindow): void {
    if (method === "Page.javascriptDialogOpening" && params.type === "beforeunload") {
      // For the window's own page it is the user's close button: the browser may close what we have closed. A
      // page in it that wants to be asked has been, by the application.
      const closes = params.frameId === targetId;
      if (closes && this.#closable) this.close();
      session.tell("Page.handleJavaScriptDialog", { accept: !closes || this.#destroyed });
    } else if (method === "Runtime.executionContextCreated") {
      const { id, auxData } = params.context;
      if (auxData?.frameId === targetId && auxData.isDefault) this.#ownContext = id;
    } else if (method === "Runtime.bindingCalled" && params.name === "tavriReport") {
      // A frame that shares the window's process is given the function too.
      if (params.executionContextId === this.#ownContext) this.#report(JSON.parse(params.payload));
    } else if (method === "Inspector.targetCrashed") {
      // Its pages went with it, and nothing in it can be used.
      console.error("[tavri] a window has crashed:", this.#title);
      this.destroy();
    }
  }

  #report(report: ShellReport): void {
    if (report.is === "question") void this.#answer(report);
    else if (report.is === "system-theme") this.#core.theme.systemPrefers(report.dark);
    else if (report.is === "moved") void this.#arrangement.look();
    else if (report.is === "closing-keys")
      void this.#core.menus.press(report.keys, this, this.#core.pages.get(report.frame));
    else if (report.is === "kept-keys") this.#core.pages.get(report.frame)?.takesKeys.emit();
    else {
      this.#width = report.width;
      this.resized.emit();
      void this.#arrangement.look();
    }
  }

  async #answer({ number, name, args }: ShellQuestion): Promise<void> {
    const question = this.#core.questions[name] as (...args: readonly string[]) => Promise<unknown>;
    const answer = await question(...args).then(
      value => ({ value }),
      (error: Error) => ({ error: error.message }),
    );
    this.tell("answer", number, answer);
  }

  /** What happened in the frame of a page, or without one beside the pages. */
  hear(report: FrameReport, page?: ChromiumPage): void {
    const { focus, menus } = this.#core;
    if (report.is === "key") void menus.press(report.keys, this, page);
    else if (report.is === "press") this.#core.lastPress = report.at;
    else if (report.is === "menu") {
      const { x, y } = report;
      void menus.show(contextMenu(report), this, { x, y, frame: page?.id });
    } else {
      const had = focus?.window === this && focus.page === page;
      if (report.is === "focused") this.#core.focus = { window: this, page };
      else if (had) this.#core.focus = undefined;
      // The user may have put the window into the taskbar, or taken it out.
      void this.#arrangement.look();
    }
  }

  /** An editing command for whatever has the keyboard. */
  edit(command: EditCommand): void {
    this.#opened.then(({ session }) => edit(session, command)).catch(() => {});
  }

  /* ----------------------------------------------------------------------------- life and title */

  isDestroyed(): boolean {
    return this.#destroyed;
  }

  get title(): string {
    return this.#title;
  }
  set title(title: string) {
    this.#title = title;
    this.tell("setTitle", title);
  }

  close(): void {
    if (!this.#destroyed && !refused(this.closing, {})) this.destroy();
  }

  destroy(): void {
    if (this.#destroyed) return;
    this.#opened.then(
      opened => this.#core.browser.closeWindow(opened),
      () => {},
    );
    this.#gone();
  }

  #gone(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.#core.windows.delete(this.id);
    if (this.isFocused()) this.#core.focus = undefined;
    for (const page of this.#pages) page.close();
    this.closed.emit();
  }

  /* ----------------------------------------------------------------------------- size and state */

  show(): void {
    this.focus();
  }
  focus(): void {
    this.#wanted = true;
    if (this.isMinimized()) this.restore();
    this.#opened.then(({ session }) => session.tell("Page.bringToFront")).catch(() => {});
  }
  minimize(): void {
    this.#arrangement.enter("minimized");
  }
  maximize(): void {
    this.#arrangement.enter("maximized");
  }
  restore(): void {
    this.#arrangement.restore();
  }
  setFullScreen(on: boolean): void {
    this.#arrangement.enter(on ? "fullscreen" : "normal");
  }
  isMinimized(): boolean {
    return this.#arrangement.state === "minimized";
  }
  isMaximized(): boolean {
    return this.#arrangement.state === "maximized";
  }
  isFullScreen(): boolean {
    return this.#arrangement.state === "fullscreen";
  }
  isSimpleFullScreen(): boolean {
    return this.isFullScreen();
  }
  setSimpleFullScreen(on: boolean): void {
    this.setFullScreen(on);
  }
  isFocused(): boolean {
    return this.#core.focus?.window === this;
  }
  bounds(): Rectangle {
    return this.#arrangement.bounds;
  }
  setBounds(bounds: Rectangle): void {
    this.#arrangement.place(bounds);
  }
  contentWidth(): number {
    return this.#width;
  }

  /* ---------------------------------------------------------------------------- pages and views */

  addView(view: ChildView): void {
    (view as ChromiumView).enter(this);
  }

  removeView(view: ChildView): void {
    (view as ChromiumView).leave();
  }

  shows(page: ChromiumPage): boolean {
    return this.#pages.has(page);
  }

  /** Makes a frame for the page; it loads from then on. */
  async addFrame(page: ChromiumPage, look: Omit<FrameLook, "allow" | "downloads">): Promise<void> {
    this.#pages.add(page);
    page.destroyed.once(() => void this.#pages.delete(page));
    try {
      const { session } = await this.#opened;
      if (page.isDestroyed()) return;
      const expression = shellCall("addFrame", page.id, {
        ...look,
        allow: page.allowedFeatures(),
        downloads: page.settings.downloads === true,
      });
      const { result } = await session.send("Runtime.evaluate", { expression });
      const { node } = await session.send("DOM.describeNode", { objectId: result.objectId });
      this.#frames.set(node.frameId, page);
      page.destroyed.once(() => void this.#frames.delete(node.frameId));
      page.place({ window: this, shell: session, frameId: node.frameId });
    } catch {
      // The window closed before it could show the page, and closes the page too.
      page.close();
    }
  }

  /** Like `call`, once the dialogs before it have been answered. */
  showDialog<K extends keyof Shell>(name: K, ...args: Parameters<Shell[K]>): Answer<K> {
    return this.#dialogInTurn(() => this.call(name, ...args));
  }

  /** `showDialog` for a question that can be taken back, and fails then. */
  askUser(box: MessageBox, signal?: AbortSignal): Promise<number> {
    return this.#dialogInTurn(async () => {
      signal?.throwIfAborted();
      const leave = () => this.tell("leaveMessage");
      signal?.addEventListener("abort", leave);
      return this.call("askUser", box).finally(() => signal?.removeEventListener("abort", leave));
    });
  }

  /**
   * What the window's own page answers, which may do all that it could after a click. Rejects when the window closes
   * first.
   */
  async call<K extends keyof Shell>(name: K, ...args: Parameters<Shell[K]>): Answer<K> {
    const { session } = await this.#opened;
    return session.run<Awaited<Answer<K>>>(shellCall(name, ...args), { userGesture: true });
  }

  /** Makes the window believe that it has the keyboard while some work lasts. */
  async asIfFocused<T>(work: () => Promise<T>): Promise<T> {
    const { session } = await this.#opened;
    await session.send("Emulation.setFocusEmulationEnabled", { enabled: true });
    return work().finally(() =>
      session.tell("Emulation.setFocusEmulationEnabled", { enabled: false }),
    );
  }

  /** Makes the window's own page do something, in the order of the calls. */
  tell<K extends keyof Shell>(name: K, ...args: Parameters<Shell[K]>): void {
    this.#opened.then(({ session }) => session.run(shellCall(name, ...args))).catch(() => {});
  }
}
