import type { FailedReply } from "../../main/common/failures.ts";
import type { VerticalMetrics } from "../../main/common/fonts/vertical-metrics.ts";
import type { SaveTarget } from "./document-page.ts";

export interface OpenedDocx {
  path: string;
  name: string;
  /** Decrypted, and the recovery copy when the user has restored it. */
  data: Uint8Array;
  /** SHA-256 of the file on the disk. */
  hash: string;
  encrypted: boolean;
  recovered?: true;
}

export type DocsOpenResult = OpenedDocx | { needsPassword: true; path: string; name: string };

/** Without an error the user has changed their mind. */
export type DocsFailure = Partial<FailedReply> & { ok: false; reason?: "external-modified" };

/** `passwordIntentPending`: a change of the password came while the save ran, and waits for the next one. */
export type DocsSaveResult =
  { ok: true; path: string; passwordIntentPending: boolean } | DocsFailure;

export type DocsFileResult = { ok: true; path: string } | DocsFailure;

export interface DocsCloseCheck {
  dirty: boolean;
  /** The page saves by itself, and may be asked to do so in place of the user. */
  autoSave?: boolean;
}

export interface CreateDocumentRequest {
  type: "docx" | "pdf" | "md";
  title?: string;
  /** HTML; for "md" the file's text. */
  content: string;
}

// biome-ignore format: a menu a line
export type DocsCommand =
  | "new" | "open" | "open-path" | "save" | "save-as" | "page-setup" | "export-pdf" | "print"
  | "undo" | "redo" | "find"
  | "zoom-in" | "zoom-out" | "zoom-100" | "zoom-page-width" | "zoom-whole-page" | "toggle-dark"
  | "insert-table" | "insert-image" | "insert-page-break" | "insert-link" | "insert-equation" | "insert-comment"
  | "bold" | "italic" | "underline" | "align-left" | "align-center" | "align-right" | "align-justify"
  | "font-dialog" | "paragraph-dialog"
  | "word-count" | "shortcuts";

declare module "../define.ts" {
  interface Requests {
    /** These three are answered once: what the page was made for. */
    "docs:consume-pending-open": () => DocsOpenResult | null;
    "docs:consume-new-blank": () => boolean;
    "docs:consume-ai-doc-content": () => { title: string; html: string } | null;
    /** Null: the dialog was left, the file is gone, or the user has been told why it does not open. */
    "docs:open": () => DocsOpenResult | null;
    "docs:open-path": (path: string) => DocsOpenResult | null;
    "docs:open-decrypt": (
      path: string,
      password: string,
    ) =>
      | { ok: true; result: DocsOpenResult }
      | (FailedReply & { reason: "wrong-password" | "unsupported" | "damaged" | "error" });
    "docs:recent": () => string[];
    "docs:is-untitled": (path: string) => boolean;

    /** `silent`: a file that another program has changed is left alone without a question. */
    "docs:save": (
      path: string,
      bytes: Uint8Array,
      silent?: boolean,
    ) => { ok: true; passwordIntentPending: boolean } | DocsFailure;
    "docs:save-as": (
      suggested: string,
      bytes: Uint8Array,
      current?: string | null,
    ) => DocsSaveResult;
    "docs:save-new": (name: string, bytes: Uint8Array) => DocsSaveResult;
    "docs:save-toi": (
      name: string,
      bytes: Uint8Array,
      place: SaveTarget,
      current?: string | null,
    ) => DocsSaveResult;
    "docs:write-recovery": (path: string, bytes: Uint8Array) => { ok: boolean };
    /** Puts a state of an open document, under its password, beside the user's other documents. */
    "docs:keep-copy": (
      path: string | null,
      name: string,
      bytes: Uint8Array,
    ) => { ok: true; path: string } | FailedReply;
    /** The next save applies it; null removes the password. */
    "docs:set-password": (path: string | null, password: string | null) => { ok: boolean };
    "docs:password-intent-revision": () => number;
    "docs:discard-password-intents": (upToRevision: number) => { ok: boolean };

    "docs:font-metrics": (family: string) => VerticalMetrics | null;
    "docs:pick-image": () => { base64: string; mime: string; name: string } | null;
    /** `metadata`: JSON that a paste gets back, with the size to show in `imageWidthPx` and `imageHeightPx`. */
    "docs:copy-image-to-clipboard": (dataUrl: string, metadata?: string) => boolean;
    /** These print the page as it stands. Sizes are in twips. */
    "docs:print": () => { ok: boolean; error?: string };
    "docs:export-pdf": (
      document: string,
      width: number,
      height: number,
      target?: string | null,
    ) => DocsFileResult;
    "docs:print-pdf-buffer": (
      width: number,
      height: number,
    ) => { ok: true; base64: string } | DocsFailure;
    "docs:save-merged-pdf": (
      document: string,
      base64Parts: string[],
      target?: string | null,
    ) => DocsFileResult;
    "docs:create-document": (
      request: CreateDocumentRequest,
    ) => { ok: true; path?: string } | DocsFailure;

    /** Another tab, or without a main window another window. */
    "win:new": (path?: string | null) => void;
    "win:list": () => { id: string; title: string; focused: boolean }[];
    "win:focus": (id: string) => void;
  }
  interface Sends {
    /** Within two seconds of `docs:close-check`. */
    "docs:close-check-result": (state: DocsCloseCheck | boolean) => void;
    /** `hasDocument`: unless a message, or the form for a password, stands in its place. */
    "docs:view-menu-state": (state: { darkCanvas: boolean; hasDocument: boolean }) => void;
    /** While the page is in a room, its saves do not ask about what others have written to the file. */
    "cowork:trang-thai": (inRoom: boolean) => void;
  }
  interface Events {
    "docs:close-check": () => void;
    "docs:teardown": () => void;
    /** Only "open-path" has an argument. */
    "menu:command": (command: DocsCommand, path?: string) => void;
  }
}
