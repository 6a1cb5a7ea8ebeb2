import { basename, dirname } from "node:path";
import type { DocTabInfo, DocumentKind, HostRect } from "../../../bridge/records/documents.ts";
import type { ChildView, Page, Window } from "../../../platform/index.ts";
import type { DocumentModule } from "../../common/document-module.ts";
import type { DocumentTabs } from "../../common/shell/document-tabs.ts";
import { documentModules, moduleFor } from "../../modules.ts";
import { addRecentFile } from "../files/recent-files.ts";
import { type Health, logTroubles, watchHealth } from "./health.ts";
import { inWindowUnits } from "./placement.ts";

/** The tab of the main window's own page. */
const HOME_TAB_ID = "home";
const DEFAULT_HIDE_REASON = "lop-phu";
/** Why documents do not show while the page is on another screen. Any other reason is a form or menu above them. */
const OTHER_SCREEN_REASON = "ve-trang-chu";
const DEFAULT_TAB_TITLES: Readonly<Record<DocumentKind, string>> = {
  docs: "Văn bản mới",
  sheets: "Bảng tính mới",
  slides: "Trình chiếu mới",
  pdf: "PDF mới",
  markdown: "Ghi chú mới",
  threed: "Zunda mới",
};

interface Tab {
  readonly id: string;
  readonly module: DocumentModule;
  view: ChildView;
  filePath: string | undefined;
  dead: Health;
}

export interface TabHooks {
  /** After every change that the page must see. */
  onChanged(): void;
  /** A tab that stays open has gone over to a file in another folder. */
  onFileLeft?(filePath: string): void;
  onTabClosed?(filePath: string | undefined): void;
}

/** Shows the documents of one window as child views over the place that the window's page keeps for them. */
export class DocTabManager implements DocumentTabs {
  readonly #window: Window;
  readonly #hooks: TabHooks;
  readonly #hideReasons = new Set<string>();
  /** Questions that a module is asking its user, by the id of the page they are about. */
  readonly #asking = new Map<number, Promise<boolean>>();
  #tabs: Tab[] = [];
  #activeId = HOME_TAB_ID;
  #lastNumber = 0;
  #host: HostRect | undefined;
  #viewportWidth = 0;
  /**
   * What the active document gets of the keyboard: a hidden one has to wait for it. One that opens has it "ahead":
   * whoever turns to the conversation before it shows stays there.
   */
  #keyboard: "due" | "ahead" | "given" = "given";

  constructor(window: Window, hooks: TabHooks) {
    this.#window = window;
    this.#hooks = hooks;
    // A page that loads anew has nothing above the documents, and does not know what it once hid them for.
    window.page.loadStarted.on(() => {
      this.#hideReasons.clear();
      this.setHost(null);
    });
    window.resized.on(() => {
      this.#layOut();
      // The window may report its old width until the resize is over.
      setImmediate(() => this.#layOut());
    });
  }

  open(
    kind: DocumentKind,
    path?: string,
    { behind = false, fromOutside = false } = {},
  ): string | null {
    const open = path && this.#tabs.find(tab => tab.filePath === path);
    if (open) {
      if (!behind) this.activate(open.id);
      return open.id;
    }
    const module = moduleFor(kind);
    if (!module) return null;
    const id = `t${++this.#lastNumber}`;
    const view = module.createView(path);
    const tab: Tab = { id, module, view, filePath: path, dead: undefined };
    this.#tabs.push(tab);
    this.#show(tab);
    if (path) addRecentFile(kind, path);
    else if (!view.page.isDestroyed()) module.onBlankTab?.(view.page);
    if (behind) {
      this.#hooks.onChanged();
      return id;
    }
    this.activate(id);
    // What is typed from now on is meant for it, although it does not show yet.
    if (this.#keyboard === "due" && !(fromOutside && this.#isCovered())) {
      view.page.focus();
      this.#keyboard = "ahead";
    }
    return id;
  }

  list(): DocTabInfo[] {
    const home: DocTabInfo = {
      id: HOME_TAB_ID,
      kind: "home",
      title: "Tavri",
      active: this.#activeId === HOME_TAB_ID,
      closable: false,
    };
    const documents = this.#tabs.map(({ id, module, filePath, dead }) => ({
      id,
      kind: module.kind,
      title: filePath ? basename(filePath) : DEFAULT_TAB_TITLES[module.kind],
      ...(filePath && { filePath }),
      active: id === this.#activeId,
      closable: true,
      ...(dead && { dead }),
      ...(module.hasAgent && { hasAgent: true as const }),
    }));
    return [home, ...documents];
  }

  activate(id: string): void {
    if (id !== HOME_TAB_ID && !this.#find(id)) return;
    this.#activeId = id;
    this.#keyboard = "due";
    this.#applyVisibility();
    this.#layOut();
    this.#tellModules();
    this.#hooks.onChanged();
  }

  async close(id: string): Promise<boolean> {
    const tab = this.#find(id);
    if (!tab) return false;
    if (!(await this.#mayClose(tab))) {
      // The button that closes it has the keyboard, and whoever stays types on.
      this.activate(this.#activeId);
      return false;
    }
    this.#leave(tab);
    return true;
  }

  async closeAll(): Promise<boolean> {
    if (!(await this.confirmCloseAll())) return false;
    for (const tab of [...this.#tabs]) this.#leave(tab);
    return true;
  }

  /** Closes a document that may go. */
  #leave(tab: Tab): void {
    const place = this.#tabs.indexOf(tab);
    if (place < 0) return;
    this.#tabs.splice(place, 1);
    this.#hooks.onTabClosed?.(tab.filePath);
    const { view, module } = tab;
    // A crashed page has left recovery copies, and these are all that remains of the unsaved work.
    if (tab.dead !== "crash") module.onClosed?.(view.page);
    this.#remove(view);
    if (this.#activeId === tab.id) {
      this.activate((this.#tabs[place] ?? this.#tabs[place - 1])?.id ?? HOME_TAB_ID);
    } else {
      this.#hooks.onChanged();
    }
  }

  async closeActive(): Promise<boolean> {
    return this.close(this.#activeId);
  }

  save(id: string): void {
    const tab = this.#find(id);
    tab?.module.save(tab.view.page);
  }

  saveActive(): void {
    this.save(this.#activeId);
  }

  reload(id: string): boolean {
    const tab = this.#find(id);
    if (!tab?.dead) return false;
    const old = tab.view;
    tab.view = tab.module.createView(tab.filePath);
    tab.dead = undefined;
    this.#show(tab);
    this.#remove(old);
    this.activate(this.#activeId);
    return true;
  }

  setHost(rect: HostRect | null, viewportWidth = 0): void {
    // The user comes back to the document.
    if (!this.#host && this.#keyboard === "given") this.#keyboard = "due";
    this.#host = rect && rect.width > 0 && rect.height > 0 ? rect : undefined;
    this.#viewportWidth = viewportWidth;
    this.#applyVisibility();
    this.#layOut();
  }

  anView(hide: boolean, reason?: string): void {
    const why = reason || DEFAULT_HIDE_REASON;
    if (hide) this.#hideReasons.add(why);
    else this.#hideReasons.delete(why);
    this.#applyVisibility();
    // What is typed for a document that has not shown yet is the answer to this form.
    if (!hide || why === OTHER_SCREEN_REASON || this.#keyboard !== "ahead") return;
    this.#window.page.focus();
    this.#keyboard = "due";
  }

  async confirmCloseAll(quitting = false): Promise<boolean> {
    const asked = [...this.#tabs];
    for (const tab of asked) {
      if (!this.#tabs.includes(tab)) continue;
      if (await this.#mayClose(tab, quitting)) continue;
      // Not before: each change of tab moves the keyboard, and whoever does not quit after all types on at once.
      if (tab.id !== this.#activeId) this.activate(tab.id);
      return false;
    }
    // The user has opened another file meanwhile, and wants to see it.
    return this.#tabs.every(tab => asked.includes(tab));
  }

  hasDocTabs(): boolean {
    return this.#tabs.length > 0;
  }

  hasFront(): boolean {
    return this.#hideReasons.size === 0 && this.activeDoc() !== null;
  }

  activeDoc(): { kind: DocumentKind; page: Page } | null {
    const tab = this.#find(this.#activeId);
    return tab ? { kind: tab.module.kind, page: tab.view.page } : null;
  }

  pageOf(id: string): Page | null {
    return this.#find(id)?.view.page ?? null;
  }

  setFileFor(pageId: number, path: string): void {
    const tab = this.#tabs.find(({ view }) => view.page.id === pageId);
    if (!tab) return;
    // A file that is only renamed stays in its folder, and the tab's own.
    if (tab.filePath && dirname(tab.filePath) !== dirname(path))
      this.#hooks.onFileLeft?.(tab.filePath);
    tab.filePath = path;
    addRecentFile(tab.module.kind, path);
    this.#hooks.onChanged();
  }

  #find(id: string): Tab | undefined {
    return this.#tabs.find(tab => tab.id === id);
  }

  #tellModules(): void {
    const active = this.#find(this.#activeId);
    for (const module of documentModules) {
      module.onActivated?.(module === active?.module ? active.view.page : undefined);
    }
  }

  /** Puts a tab's new view into the window, hidden until the tab is active. */
  #show(tab: Tab): void {
    const { id, module, view } = tab;
    view.setVisible(false);
    this.#window.addView(view);
    logTroubles(view.page, id, module.kind);
    watchHealth(view.page, (health, why) => {
      if (tab.view !== view || tab.dead === health || !this.#tabs.includes(tab)) return;
      tab.dead = health;
      console.error(`[doc-tabs] tab ${id} (${module.kind}) ${health ?? "hồi phục"} — ${why}`);
      this.#hooks.onChanged();
    });
  }

  #remove(view: ChildView): void {
    this.#window.removeView(view);
    if (!view.page.isDestroyed()) view.page.close();
  }

  /** Whether a form waits for the user's answer above the documents. */
  #isCovered(): boolean {
    return [...this.#hideReasons].some(reason => reason !== OTHER_SCREEN_REASON);
  }

  #applyVisibility(): void {
    const shown = this.#hideReasons.size === 0 && this.#host !== undefined;
    const front = shown ? this.#find(this.#activeId)?.view : undefined;
    front?.setVisible(true);
    if (shown) {
      if (this.#keyboard === "due") front?.page.focus();
      this.#keyboard = "given";
    }
    // Last: one that goes out of sight with the keyboard leaves it to the window's page, and that may notice so late that
    // it seems to have been pressed after the document in front was given the keyboard.
    for (const { view } of this.#tabs) if (view !== front) view.setVisible(false);
  }

  #layOut(): void {
    const view = this.#find(this.#activeId)?.view;
    if (!view || !this.#host || this.#window.isDestroyed()) return;
    view.setBounds(inWindowUnits(this.#host, this.#viewportWidth, this.#window.contentWidth()));
  }

  /** Asks the document's module, which asks the user when there is unsaved work. */
  async #mayClose({ module, view: { page }, dead, id }: Tab, quitting = false): Promise<boolean> {
    // A crashed page cannot answer. One that hangs may still hold unsaved work.
    if (page.isDestroyed() || dead === "crash") return true;
    const asking =
      this.#asking.get(page.id) ??
      module
        .confirmClose(page, this.#window, quitting)
        .catch(error => {
          console.error(
            `[doc-tabs] tab ${id} (${module.kind}) could not be asked to close:`,
            error,
          );
          return false;
        })
        .finally(() => this.#asking.delete(page.id));
    this.#asking.set(page.id, asking);
    return asking;
  }
}
