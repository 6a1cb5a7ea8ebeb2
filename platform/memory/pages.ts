/*
 * Plays windows, child views and pages by keeping their state in fields and firing their signals;
 * nothing is drawn or fetched. A window owns one page and a list of views, the list of windows
 * knows which are open and which is in front, and pages are looked up through that list and the
 * views made beside it. An end runs downwards: a destroyed window closes the pages of its views,
 * then its own, and its `closed` makes the list drop it and fire `allClosed` after the last.
 */
import type { PageBridge } from "../../bridge/define.ts";
import type {
  ChildView,
  ConsoleLine,
  LoadFailure,
  LoadOptions,
  Page,
  PageGone,
  PageSettings,
  Pages,
  PdfOptions,
  PrintOutcome,
  Rectangle,
  Refusable,
  Window,
  WindowSettings,
  Windows,
} from "../index.ts";
import { Emitter, refused } from "../signal.ts";

/**
 * One counter serves pages and windows of all platforms in the process, so no two of them share an
 * id. A window counts before its page: the first window gets 1, its page 2.
 */
let lastId = 0;

/** A page without a browser. Tests fire its signals and read what was loaded and sent. */
export class MemoryPage implements Page {
  readonly id = ++lastId;
  readonly settings: PageSettings;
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

  /** Every event sent to the page, oldest first. */
  readonly sent: { channel: string; values: unknown[] }[] = [];
  readonly loads: { source: string; options: LoadOptions }[] = [];
  /** Runs the scripts that the application runs in the page. */
  evaluate: (script: string) => unknown = () => undefined;
  pdf: Uint8Array = new TextEncoder().encode("%PDF-1.7\n");
  printOutcome: PrintOutcome = { ok: true };
  #destroyed = false;

  constructor(settings: PageSettings) {
    this.settings = settings;
  }
  get bridge(): PageBridge | undefined {
    return this.settings.bridge;
  }
  isDestroyed(): boolean {
    return this.#destroyed;
  }
  loadAddress(address: string, options: LoadOptions = {}): Promise<void> {
    return this.#load(address, options);
  }
  loadFile(path: string, options: LoadOptions = {}): Promise<void> {
    return this.#load(path, options);
  }
  loadHtml(html: string): Promise<void> {
    return this.#load(html, {});
  }
  /**
   * `loadStarted` fires within the call, `loaded` only after a microtask, so a caller can still
   * subscribe to `loaded` after it has asked for the load.
   */
  async #load(source: string, options: LoadOptions): Promise<void> {
    this.loads.push({ source, options });
    this.loadStarted.emit();
    await Promise.resolve();
    // A page closed in the meantime stays silent, but the promise resolves all the same.
    if (!this.#destroyed) this.loaded.emit();
  }
  send(channel: string, ...values: unknown[]): boolean {
    if (this.#destroyed) return false;
    // Cloned at once, so the record keeps the values as they were, even if the sender changes them
    // later.
    this.sent.push({ channel, values: structuredClone(values) });
    return true;
  }
  async run<T>(script: string): Promise<T> {
    if (this.#destroyed) throw new Error("The page is closed.");
    // When `evaluate` returns a promise the caller gets its value, and when it throws, a
    // rejection. The type `T` is not checked.
    return this.evaluate(script) as T;
  }
  focus(): void {}
  edit(): void {}
  close(): void {
    if (this.#destroyed) return;
    // Set before the signal, so that listeners already find the page destroyed and a second
    // `close` from one of them does nothing.
    this.#destroyed = true;
    this.destroyed.emit();
  }
  /**
   * The object stays, and with it the id, `sent` and `loads`; the restart adds no entry to
   * `loads`.
   */
  async restart(): Promise<void> {
    this.gone.emit({ reason: "crashed", exitCode: 0 });
    this.loadStarted.emit();
    this.loaded.emit();
  }
  async processId(): Promise<number | undefined> {
    return this.#destroyed ? undefined : process.pid;
  }
  readonly devTools = { isOpen: () => false, open: () => {}, close: () => {} };
  async printToPdf(): Promise<Uint8Array> {
    return this.pdf;
  }
  async print(): Promise<PrintOutcome> {
    return this.printOutcome;
  }
}

export class MemoryView implements ChildView {
  readonly page: MemoryPage;
  background: string | undefined;
  bounds: Rectangle | undefined;
  visible = true;

  constructor(settings: PageSettings & { background?: string }) {
    this.page = new MemoryPage(settings);
    this.background = settings.background;
  }
  setBounds(bounds: Rectangle): void {
    this.bounds = bounds;
  }
  setVisible(visible: boolean): void {
    this.visible = visible;
  }
  setBackground(colour: string): void {
    this.background = colour;
  }
}

export class MemoryWindow implements Window {
  readonly id = ++lastId;
  readonly page: MemoryPage;
  readonly settings: WindowSettings;
  readonly closing = new Emitter<Refusable>();
  readonly closed = new Emitter();
  readonly readyToShow = new Emitter();
  readonly resized = new Emitter();
  readonly leftFullScreen = new Emitter();
  readonly views: ChildView[] = [];
  title: string;
  state: "normal" | "minimized" | "maximized" = "normal";
  visible: boolean;
  /** Puts the window in front; set by the list of windows. */
  readonly #raise: () => void;
  readonly #isFront: () => boolean;
  #bounds: Rectangle;
  #fullScreen: "simple" | "own space" | undefined;
  #destroyed = false;

  /**
   * `raise` and `front` come from the list of windows. The window keeps no focus of its own but
   * asks each time, so it loses the focus as soon as another is raised.
   */
  constructor(settings: WindowSettings, raise: (window: Window) => void, front: () => unknown) {
    this.settings = settings;
    this.page = new MemoryPage(settings);
    this.title = settings.title;
    this.visible = settings.show !== false;
    this.#raise = () => raise(this);
    this.#isFront = () => front() === this;
    const { width = 800, height = 600 } = settings;
    // Given bounds replace the size altogether. With only a width of 1000 the window is 1000 by
    // 600 at the corner 0, 0.
    this.#bounds = settings.bounds ?? { x: 0, y: 0, width, height };
    // `once`, because reloads fire `loaded` again while a window gets ready a single time.
    this.page.loaded.once(() => this.readyToShow.emit());
  }
  isDestroyed(): boolean {
    return this.#destroyed;
  }
  show(): void {
    this.visible = true;
    // A maximized window stays maximized; only a minimized one goes back to normal.
    if (this.isMinimized()) this.restore();
    this.#raise();
  }
  focus(): void {
    this.#raise();
  }
  minimize(): void {
    this.state = "minimized";
  }
  maximize(): void {
    this.state = "maximized";
  }
  restore(): void {
    this.state = "normal";
  }
  isMinimized(): boolean {
    return this.state === "minimized";
  }
  isMaximized(): boolean {
    return this.state === "maximized";
  }
  isFocused(): boolean {
    return this.#isFront();
  }
  bounds(): Rectangle {
    // Minimizing, maximizing and full screen only set flags, so they leave these numbers alone.
    return this.#bounds;
  }
  setBounds(bounds: Rectangle): void {
    this.#bounds = bounds;
    this.resized.emit();
  }
  contentWidth(): number {
    return this.#bounds.width;
  }
  isFullScreen(): boolean {
    return this.#fullScreen !== undefined;
  }
  setFullScreen(on: boolean): void {
    this.#fill(on ? "own space" : undefined);
  }
  isSimpleFullScreen(): boolean {
    return this.#fullScreen === "simple";
  }
  setSimpleFullScreen(on: boolean): void {
    this.#fill(on ? "simple" : undefined);
  }
  /**
   * Both kinds share one field, so switching either off ends whichever is on. The signal fires
   * only on the way from some kind to none: not from "simple" to "own space", nor when there was
   * no full screen to leave.
   */
  #fill(kind: "simple" | "own space" | undefined): void {
    const left = this.#fullScreen && !kind;
    this.#fullScreen = kind;
    if (left) this.leftFullScreen.emit();
  }
  close(): void {
    // After a refusal nothing has changed, and the next `close` asks the listeners again. A
    // destroyed window asks nobody.
    if (!this.#destroyed && !refused(this.closing, {})) this.destroy();
  }
  destroy(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    for (const view of this.views) view.page.close();
    this.page.close();
    // Comes last, so that listeners find the window, its page and its views' pages destroyed.
    this.closed.emit();
  }
  addView(view: ChildView): void {
    this.views.push(view);
  }
  removeView(view: ChildView): void {
    // Only takes the view out; its page lives on and no longer ends with this window.
    const place = this.views.indexOf(view);
    // For an unknown view the place is -1, with which `splice` would remove the last one.
    if (place >= 0) this.views.splice(place, 1);
  }
}

export class MemoryWindows implements Windows {
  readonly systemFrame = false;
  readonly allClosed = new Emitter();
  #open: MemoryWindow[] = [];
  #front: Window | undefined;

  create(settings: WindowSettings): MemoryWindow {
    const window = new MemoryWindow(
      settings,
      raised => {
        this.#front = raised;
      },
      () => this.#front,
    );
    this.#open.push(window);
    // A window made with `show: false` leaves the front to the one that has it.
    if (window.visible) this.#front = window;
    // Uses `destroy` and not `close`, so a child cannot refuse to go with its parent.
    settings.parent?.closed.once(() => window.destroy());
    window.closed.on(() => {
      this.#open = this.#open.filter(other => other !== window);
      // The front passes to the youngest window still open: of A, B and C, closing B in front
      // gives C. With none left it is undefined.
      if (this.#front === window) this.#front = this.#open.at(-1);
      if (!this.#open.length) this.allClosed.emit();
    });
    return window;
  }
  all(): MemoryWindow[] {
    // A copy, so that a caller may close windows while walking through it, as `quit` does.
    return [...this.#open];
  }
  byId(id: number): MemoryWindow | undefined {
    return this.#open.find(window => window.id === id);
  }
  focused(): Window | undefined {
    return this.#front;
  }
}

export class MemoryPages implements Pages {
  readonly #windows: MemoryWindows;
  readonly #views: MemoryView[] = [];
  /** When the user last pressed anything. */
  pressedAt = 0;
  /** What was printed without being shown. */
  readonly printed: { html: string; options: PdfOptions }[] = [];

  constructor(windows: MemoryWindows) {
    this.#windows = windows;
  }
  all(): MemoryPage[] {
    // `#views` never shrinks, hence the filter for closed pages. Views that sit in no window are
    // included.
    return [...this.#windows.all(), ...this.#views]
      .map(owner => owner.page)
      .filter(page => !page.isDestroyed());
  }
  byId(id: number): MemoryPage | undefined {
    return this.all().find(page => page.id === id);
  }
  focused(): Page | undefined {
    // Gives the front window's own page, never that of a view inside it.
    return this.#windows.focused()?.page;
  }
  lastPress(): number {
    return this.pressedAt;
  }
  windowOf(page: Page): MemoryWindow | undefined {
    return this.#windows
      .all()
      .find(window => window.page === page || window.views.some(view => view.page === page));
  }
  createView(settings: PageSettings & { background?: string }): MemoryView {
    const view = new MemoryView(settings);
    this.#views.push(view);
    return view;
  }
  createHidden(parent?: Window): MemoryPage {
    // Looked up by id among the open windows, so a parent that is already closed gives way to the
    // first open window.
    const window = (parent && this.#windows.byId(parent.id)) ?? this.#windows.all()[0];
    if (!window) throw new Error("No window is open.");
    const view = this.createView({});
    view.setVisible(false);
    // Adding the view ties the page to the window: `destroy` closes it along with the others.
    window.addView(view);
    return view.page;
  }
  async printHidden(html: string, options: PdfOptions = {}) {
    this.printed.push({ html, options });
    // Fixed bytes, since no page is made whose `pdf` a test could set.
    return new TextEncoder().encode("%PDF-1.7\n");
  }
}
