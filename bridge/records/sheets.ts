import type * as Records from "../../main/workbook/records/index.ts";

/** With a `refusal`, no save would take the edits either. The user reads the words for its `code`. */
export interface RecoveryReply {
  readonly ok: boolean;
  readonly refusal?: string;
  readonly code?: string;
}

/** Where "workbook:recalc" finds the workbook with its edits, or why no save would take them. */
export type WorkingCopyReply =
  { readonly sessionId: string } | { readonly refusal: string; readonly code: string };

/** The offer of a recovery copy that is newer than its file, in the user's language. */
export interface RecoveryPromptPayload {
  title: string;
  body: string;
  restoreLabel: string;
  discardLabel: string;
  fileName: string;
  savedAtMs: number;
}

/** The active sheet as CSV text. */
export interface CsvExportRequest {
  fileName: string;
  content: string;
  hasFormulas: boolean;
  /** Set when the workbook has further sheets, which the file will lack. */
  activeSheetName?: string;
  /** The `csvSaveAsPath` that a save just answered. */
  targetPath?: string;
}

export type CsvExportReply =
  { canceled: true; saveAsXlsxInstead?: true } | { canceled: false; path: string };

/** A whole HTML document to print. Lengths are in inches. */
export interface PdfExportRequest {
  fileName: string;
  html: string;
  landscape: boolean;
  pageSize: "A3" | "A4" | "A5" | "Legal" | "Letter" | "Tabloid" | { width: number; height: number };
  margins: { top: number; bottom: number; left: number; right: number };
  scale: number;
  headerTemplate?: string;
  footerTemplate?: string;
}

export type PdfExportReply = { canceled: true } | { canceled: false; path: string };

export interface LocalImageResult {
  mediaType: "image/png" | "image/jpeg" | "image/gif";
  base64: string;
}

export interface ScreenSourceList {
  status: "ok" | "denied";
  /** `thumbnail` is a data URL, or "". */
  sources: { id: string; name: string; kind: "screen" | "window"; thumbnail: string }[];
}

export interface ScreenCapture {
  mediaType: "image/png";
  base64: string;
  width: number;
  height: number;
}

declare module "../define.ts" {
  interface Requests {
    /** When either is true, "workbook:select" opens without a dialog. */
    "sheets:consume-new-blank": () => boolean;
    "sheets:has-queued-workbook": () => boolean;
    "workbook:select": () => Records.WorkbookOpenResult | null;
    "workbook:close": (sessionId: string) => void;
    "workbook:auto-rename": (
      sessionId: string,
      name: string,
    ) => { renamed: false } | { renamed: true; name: string };

    "workbook:read-range": (request: Records.RangeReadRequest) => Records.RangeReadResult;
    "workbook:read-formulas": (request: Records.FormulaCellsRequest) => Records.FormulaCellsResult;
    "workbook:recalc": (request: Records.RecalcRequest) => Records.RecalcResult;
    "workbook:read-media": (request: Records.MediaRequest) => Records.MediaResult;
    "workbook:read-pivot-definition": (
      request: Records.PivotDefinitionRequest,
    ) => Records.PivotDefinitionModel;

    /** A save that succeeds ends the session: the reply holds the next one. */
    "workbook:save": (request: Records.WorkbookSaveRequest) => Records.WorkbookSaveReply;
    /** Saves the edits into a private file, which serves recalculation until it is closed, or its workbook is. */
    "workbook:try": (request: Records.WorkbookSaveRequest) => WorkingCopyReply;
    "workbook:write-recovery": (request: Records.WorkbookSaveRequest) => RecoveryReply;
    "workbook:save-edits-begin": (transfer: Records.SaveTransferBegin) => void;
    "workbook:save-edits-chunk": (chunk: Records.SaveTransferChunk) => void;
    "workbook:save-edits-abort": (transfer: Records.SaveTransferAbort) => void;

    "workbook:export-pdf": (request: PdfExportRequest) => PdfExportReply;
    "workbook:export-csv": (request: CsvExportRequest) => CsvExportReply;
    "workbook:csv-save-confirm": () => "csv" | "xlsx" | "cancel";

    "shell:open-external": (url: string) => void;
    "shell:read-local-image": (request: { path: string }) => LocalImageResult;
    "sheets:ai-generate-image": (request: unknown) => { error: string };
    "sheets:capture-screen-sources": () => ScreenSourceList;
    "sheets:capture-screen-source": (request: { id: string }) => ScreenCapture | null;
  }
  interface Sends {
    "workbook:recovery-prompt-reply": (restore: boolean) => void;
    "workbook:recovery-result": (isWritten: boolean) => void;
    "workbook:pending-edits": (count: number) => void;
  }
  interface Events {
    "workbook:recovery-prompt": (prompt: RecoveryPromptPayload) => void;
    /** The application quits: the page writes its recovery copy now, and says whether that holds all its edits. */
    "workbook:recovery-request": () => void;
    "workbook:renamed": (name: string) => void;
  }
}
