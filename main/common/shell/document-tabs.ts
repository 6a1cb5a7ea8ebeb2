import type { DocTabInfo, DocumentKind, HostRect } from "../../../bridge/records/documents.ts";
import type { Page } from "../../../platform/index.ts";

/** The documents of one main window, each in a tab with a child view of its own. */
export interface DocumentTabs {
  /**
   * Turns to a document in a new tab, or in the one that has its path. `behind`: the user has gone on with something
   * else, and stays there. `fromOutside`: a form that she has not confirmed keeps the keyboard. Gives the tab's id, or
   * null for a kind without a module.
   */
  open(
    kind: DocumentKind,
    path?: string,
    options?: { behind?: boolean; fromOutside?: boolean },
  ): string | null;
  list(): DocTabInfo[];
  /** Turns to a document, which gets the keyboard as soon as it shows. */
  activate(id: string): void;
  /** Asks the document's module first. */
  close(id: string): Promise<boolean>;
  closeActive(): Promise<boolean>;
  /** Has a document saved as for Ctrl+S. */
  save(id: string): void;
  /** Has the active document saved as for Ctrl+S. */
  saveActive(): void;
  /** Rebuilds a tab whose page has crashed or hangs. */
  reload(id: string): boolean;
  /** The page's place for documents, in its own pixels; none hides them. */
  setHost(rect: HostRect | null, viewportWidth?: number): void;
  /** Hides the documents while the page shows something above them, until every reason is taken back. */
  anView(hide: boolean, reason?: string): void;
  /** Asks each document in turn and stops at the first refusal. Closes nothing. */
  confirmCloseAll(quitting?: boolean): Promise<boolean>;
  /** Closes all documents, or none when one of them is to stay. */
  closeAll(): Promise<boolean>;
  hasDocTabs(): boolean;
  /** Whether a document is in front, and nothing covers it: neither another screen nor a form or menu. */
  hasFront(): boolean;
  activeDoc(): { kind: DocumentKind; page: Page } | null;
  pageOf(id: string): Page | null;
  /** The document in this page now has this path. */
  setFileFor(pageId: number, path: string): void;
}
