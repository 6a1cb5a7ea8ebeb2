import { basename } from "node:path";
import type { PageBridge } from "../../../bridge/define.ts";
import type { DocumentArea } from "../../../bridge/records/document-page.ts";
import { platform } from "../../../platform/current.ts";
import type { ChildView, Page, Window } from "../../../platform/index.ts";
import { allowedUrl } from "../allowed-url.ts";
import { answer, listen } from "../channels.ts";
import type { ModulePage, ShellHooks } from "../document-module.ts";
import type { DriveBridge } from "../drive-bridge.ts";
import { browseDriveFolder, driveReady } from "../save-to-drive.ts";
import { currentLanguage } from "../translator.ts";
import { FileGuard } from "./file-guard.ts";
import { PageReply } from "./page-reply.ts";
import { isAwaited, showResult } from "./results.ts";

/** What every host knows of a page. It lives and dies with the page. */
export interface DocumentView {
  readonly page: Page;
  /** The files that the page may touch: where it was opened, and wherever it was saved. */
  readonly grantedPaths: Set<string>;
  /** Asked before the page's document is written to its own file, and told of all that it reads and writes. */
  readonly guard: FileGuard;
  /** The page has reported unsaved work. */
  dirty: boolean;
  /** When its user last confirmed a command. */
  askedAt: number;
  /** Whether the page has saved before its tab closes. */
  readonly closeSave: PageReply<boolean>;
  /** Whether the page has told of all that was done in it. One that still loads cannot be asked. */
  readonly settling: PageReply<boolean>;
  canSettle: boolean;
  /** A change was still on its way when the page was last to tell: it has unsaved work, whatever else is known. */
  isBehind: boolean;
  /** Aborted when a further save has waited long enough: a first save then leaves the document on this computer. */
  readonly drivePatience: AbortController;
  /** Shows the document, so that the user knows what a question is about. */
  bringForward(): void;
  /** What its tab is called; nothing for a page without one. */
  title(): string | undefined;
}

/** In what the hosts differ. */
export interface HostSettings {
  /** What the module's channels begin with. */
  readonly area: DocumentArea;
  readonly bridge: PageBridge;
  /** The error for a page that is not, or no longer, one of the module's. */
  readonly unknownView: string;
  /** Links with these protocols open outside; all others lead nowhere. */
  readonly linkProtocols: readonly string[];
  /** Said in place of the reason when Drive cannot be browsed. */
  readonly browseFailure?: string;
  /** The pages take part in co-work rooms. */
  readonly sockets?: boolean;
}

const closeSaveLimitMs = 120_000;
/** A page may be busy with what was typed, or with a large picture. After that its user is asked. */
const settleLimitMs = 5000;
/** A save that is asked for twice must not cost the document its place on Drive. */
const drivePatienceMs = 1500;

/** For the address of a page: the name of the file it was made for, which may be gone or refused when the page asks. */
export function madeFor(path: string | undefined): Readonly<Record<string, string>> {
  return path === undefined ? {} : { file: basename(path) };
}

/** The pages of one document module, each with what all hosts keep of it and with the host's own `State`. */
export class DocumentViews<State extends object = object> {
  readonly #settings: HostSettings;
  readonly #views = new Map<number, DocumentView & State>();
  source: ModulePage = { file: "" };
  /** What the shell does for the module. */
  hooks: ShellHooks | undefined;
  drive: DriveBridge | undefined;
  /** The files of this run that were named without asking the user. */
  readonly untitled = new Set<string>();

  constructor(settings: HostSettings) {
    this.#settings = settings;
  }

  configure(source: ModulePage, hooks: ShellHooks): void {
    this.source = source;
    this.hooks = hooks;
  }

  /** Answers what every document page asks: the places to save to, and the outcome of a save before closing. */
  registerChannels(): void {
    const { area, browseFailure } = this.#settings;
    answer(`${area}:noi-luu-trang-thai`, () => driveReady(this.drive));
    answer(`${area}:duyet-noi-luu`, async (_, folder) => {
      const listing = await browseDriveFolder(this.drive, folder ?? {});
      return listing.ok ? listing : { ...listing, error: browseFailure ?? listing.error };
    });
    listen(`${area}:save-waiting`, page => {
      setTimeout(() => this.find(page)?.drivePatience.abort(), drivePatienceMs);
    });
    listen(`${area}:confirmed`, page => {
      const view = this.find(page);
      if (view) view.askedAt = Date.now();
    });
    listen(`${area}:close-save-result`, (page, saved) =>
      this.find(page)?.closeSave.settle(saved === true),
    );
    listen(`${area}:settled`, page => {
      const view = this.find(page);
      if (!view) return;
      view.canSettle = true;
      view.settling.settle(true);
    });
  }

  /** A view for a tab, with its page loading. */
  create(state: State, query?: Readonly<Record<string, string>>): ChildView {
    const { bridge, sockets = false } = this.#settings;
    const view = platform.pages.createView({ bridge, sockets });
    this.show(view.page, state, query);
    return view;
  }

  /** Makes a new page, of a view or of a window, one of the module's, and loads it. */
  show(page: Page, state: State, query?: Readonly<Record<string, string>>): void {
    const { area } = this.#settings;
    const closeSave = new PageReply(page, `${area}:close-save-request`, {
      limitMs: closeSaveLimitMs,
      silent: false,
      gone: false,
    });
    const settling = new PageReply<boolean>(page, `${area}:settle-request`, {
      limitMs: settleLimitMs,
      silent: false,
      gone: true,
    });
    const common = {
      ...{ page, grantedPaths: new Set<string>(), guard: new FileGuard(), closeSave, settling },
      canSettle: false,
      isBehind: false,
    };
    this.#views.set(page.id, {
      ...common,
      drivePatience: new AbortController(),
      bringForward: () => this.hooks?.bringForward?.(page),
      title: () => {
        const tabs = this.hooks?.tabs?.();
        return tabs?.list().find(({ id }) => tabs.pageOf(id) === page)?.title;
      },
      dirty: false,
      askedAt: 0,
      ...state,
    });
    page.destroyed.once(() => this.#views.delete(page.id));
    this.#keepInPlace(page);

    const { address, file } = this.source;
    // A page that had to ask for it would show nothing meanwhile.
    const options = { query: { ...query, language: currentLanguage() } };
    const loading = address ? page.loadAddress(address, options) : page.loadFile(file, options);
    loading.catch(error => console.error(`[${area}] the page does not load:`, error));
  }

  /** The view of a page that asks something; fails for a page that is gone. */
  of(page: Page): DocumentView & State {
    const view = this.find(page);
    if (!view) throw new Error(this.#settings.unknownView);
    return view;
  }

  find(page: Page): (DocumentView & State) | undefined {
    return this.#views.get(page.id);
  }

  /** What a page reports of its document. */
  noteUnsaved(page: Page, isUnsaved: unknown): void {
    this.of(page).dirty = isUnsaved === true;
  }

  /** Resolves when the host knows of all that was done in a page so far, or that it does not: `isBehind`. */
  async settled(page: Page): Promise<void> {
    const view = this.find(page);
    if (view?.canSettle) view.isBehind = !(await view.settling.ask());
  }

  /** Has a page save its document as for Ctrl+S, which does nothing while it loads. */
  save(page: Page): void {
    page.send(`${this.#settings.area}:save-now`);
  }

  all(): (DocumentView & State)[] {
    return [...this.#views.values()];
  }

  /**
   * Opens a file that the module has made in a tab of its own, else shows it in its folder. `askedAt`: when the user
   * confirmed the last of what she was asked. She may have gone on with something else since, and stays there.
   */
  async reveal(path: string, askedAt: number): Promise<void> {
    const behind = !isAwaited(askedAt);
    const opened = await this.hooks?.openFile(path, { behind }).catch(error => {
      console.error(`[${this.#settings.area}] Failed to open generated file:`, error);
      return false;
    });
    if (!opened) showResult(path, askedAt);
  }

  #keepInPlace(page: Page): void {
    const openOutside = (address: string) => {
      if (!allowedUrl(address, this.#settings.linkProtocols)) return;
      platform.system.openExternal(address).catch(() => {});
    };
    page.windowRefused.on(openOutside);
    page.navigating.on(destination => {
      // A development server reloads its own page.
      const { address } = this.source;
      if (address && destination.address.startsWith(address)) return;
      destination.refuse();
      openOutside(destination.address);
    });
  }
}

/** The window to which a page's dialogs belong. */
export function dialogParent(page: Page): Window | undefined {
  return platform.pages.windowOf(page) ?? platform.windows.focused();
}
