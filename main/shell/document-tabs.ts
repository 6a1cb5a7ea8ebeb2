import type { DocTabInfo, DocumentKind, HostRect } from "../../bridge/records/documents.ts";
import type { Page } from "../../platform/index.ts";

/** The documents of one main window, each in a tab with a child view of its own. */
export interface DocumentTabs {
  /** A path that is open already activates its tab. Gives the tab's id, or null for a kind without a module. */
  open(kind: DocumentKind, path?: string): string | null;
  list(): DocTabInfo[];
  activate(id: string): void;
  /** Asks the document's module first. */
  close(id: string): Promise<boolean>;
  closeActive(): Promise<boolean>;
  /** Rebuilds a tab whose page has crashed or hangs. */
  reload(id: string): boolean;
  /** The page's place for documents, in its own pixels; none hides them. */
  setHost(rect: HostRect | null, viewportWidth?: number): void;
  /** Hides the documents while the page shows something above them, until every reason is taken back. */
  anView(hide: boolean, reason?: string): void;
  /** Asks each document in turn and stops at the first refusal. Closes nothing. */
  confirmCloseAll(quitting?: boolean): Promise<boolean>;
  hasDocTabs(): boolean;
  activeDoc(): { kind: DocumentKind; page: Page } | null;
  pageOf(id: string): Page | null;
  /** The document in this page now has this path. */
  setFileFor(pageId: number, path: string): void;
}
