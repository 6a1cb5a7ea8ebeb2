import type { DocTabInfo, DocumentKind } from "../../bridge/records/documents.ts";
import type { ChildView, Page, Window } from "../../platform/index.ts";
import type { DriveBridge } from "./drive-bridge.ts";

/** Where a module's page comes from. */
export interface ModulePage {
  /** A development server's address; wins over the file. */
  readonly address?: string;
  readonly file: string;
  /** For workbooks: the program that reads and computes them, whatever else names one. */
  readonly sidecarPath?: string;
}

/** What the shell does for the document modules. */
export interface ShellHooks {
  /** The page now shows the file at this path: opened, renamed, or saved elsewhere. */
  fileChanged(page: Page, path: string): void;
  /**
   * After every successful write of an open document. The title, the recent files and Drive follow. Its promise resolves
   * when the save would reach Drive also after a power cut: only then may the page call it saved.
   */
  saved(page: Page, path: string): unknown;
  /** Opens a file the module has made in a tab of its own; false when no module takes it. */
  openFile(path: string, options?: { behind: boolean }): Promise<boolean>;
  /** The page entered or left its full-window presentation. */
  presenting(on: boolean): void;
  /** Puts the page's tab before the user's eyes, whichever screen shows now. */
  bringForward?(page: Page): void;
  /** When the user put the question that the page's agent answers. */
  questionAt?(page: Page): number;
  /** A file holds the work of an open document that has none. Its user is to find it after a crash. */
  draftMade?(kind: DocumentKind, path: string): void;
  /** Whether a file is the copy of a Drive file that another account has opened. No list of recent files offers it. */
  isAnothersCopy?(path: string): boolean;
  /** The tabs of the main window; none while the application goes on without it. */
  tabs?(): ModuleTabs | undefined;
}

/** As much of the tabs as a module may handle. */
export interface ModuleTabs {
  open(kind: DocumentKind, path?: string, options?: { behind: boolean }): string | null;
  list(): DocTabInfo[];
  activate(id: string): void;
  closeActive(): Promise<boolean>;
  saveActive(): void;
  pageOf(id: string): Page | null;
}

/** One kind of document, as the document tabs know it. */
export interface DocumentModule {
  readonly kind: DocumentKind;
  /** Its pages have an agent, which takes what the user asks while one of them is active. */
  readonly hasAgent?: boolean;
  /** During load, before any view exists. */
  configure(page: ModulePage, hooks: ShellHooks): void;
  /** Registers the module's channels, once. */
  register(): void;
  /** Returned at once and loading; without a path the document is blank. */
  createView(path: string | undefined): ChildView;
  /** True when the tab may close; asks the user when there is unsaved work. `quitting`: the application ends. */
  confirmClose(page: Page, window: Window | undefined, quitting?: boolean): Promise<boolean>;
  setDriveBridge(bridge: DriveBridge): void;
  /** Has the page save as for Ctrl+S. It tells the user of a failure itself. */
  save(page: Page): void;
  /** A tab has opened without a file; not called again when a dead tab is rebuilt. */
  onBlankTab?(page: Page): void;
  /** The file at this path was made a moment ago under a stopgap name: the first save may rename it. */
  onUntitledFile?(path: string): void;
  /** The page that menu commands go to, or none. */
  onActivated?(page: Page | undefined): void;
  /** The tab closed with the user's agreement; never for a page that crashed. */
  onClosed?(page: Page): void;
}
