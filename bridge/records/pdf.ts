import type { FailedReply } from "../../main/common/failures.ts";
import type { SaveTarget } from "./document-page.ts";
import type {
  PdfAnnotDelete,
  PdfColour,
  PdfEdits,
  PdfFormValue,
  PdfImageEdit,
  PdfRect,
  PdfTextEdit,
  StaticFormFill,
} from "./pdf-edits.ts";

export type * from "./pdf-edits.ts";

export type PdfReply<Done = unknown> = ({ ok: true } & Done) | FailedReply;
/** Of a request that may show a dialog. */
export type PdfChoice<Done = unknown> = PdfReply<Done> | { ok: true; canceled: true };

export interface PdfSaveRequest extends PdfEdits {
  path: string;
  /** The path itself, or the latest that was granted for saving. */
  targetPath?: string;
  /** The page does not read its file anew: its later edits start from the same pages as these. */
  keepsPages?: boolean;
}

/** Why an edit cannot be applied. The page says it in the user's words, by its code. */
export interface PdfObstacle {
  reason: string;
  code?: string;
}

/** An edit that was not applied: a text edit by its old text, any other by its place in its list. */
export interface PdfEditSkip extends PdfObstacle {
  pageIndex: number;
  oldText?: string;
  editIndex?: number;
}

export interface PdfSkips {
  skippedTextEdits: PdfEditSkip[];
  skippedTextInserts: PdfEditSkip[];
  skippedImageEdits: PdfEditSkip[];
}
/** Empty lists are left out. */
export type PdfSaveResult = PdfChoice<Partial<PdfSkips>>;

export type TextEditCheck =
  | PdfObstacle
  | {
      reason: null;
      bounds: PdfRect;
      colorRuns?: { start: number; end: number; color: PdfColour }[];
      baseColor?: PdfColour;
    };

/** With boxes only the text that lies in them. */
export interface PageTextRequest {
  pageIndex: number;
  boxes?: PdfRect[];
}
export interface PageText {
  /** The cells of a table stand behind tabs. */
  text: string;
  hasTable: boolean;
}

export interface PageImageInfo {
  pageIndex: number;
  rect: PdfRect;
  aboveText: boolean;
}

/** A part of a page, drawn without some of its pictures and annotations. */
export interface PagePreview {
  pageIndex: number;
  excludeRects: PdfRect[];
  excludeAnnots?: PdfAnnotDelete[];
  /** Drawn as a save would apply them. There is no picture when one of them cannot be. */
  textEdits?: PdfTextEdit[];
  imageEdits?: PdfImageEdit[];
  /** With some of them, all fields of the page's form show as a save would draw them. */
  formValues?: PdfFormValue[];
  /** In points from the top left corner of the page as it is turned. */
  clip: { x: number; y: number; width: number; height: number } | null;
  pxWidth: number;
  /** Quarter turns, clockwise. */
  rotate: number;
}

/** Shares of a page as it is shown, from its top left corner. */
export interface PageFractions {
  l: number;
  t: number;
  r: number;
  b: number;
}

export interface NUpOptions {
  perSheet: number;
  direction?: string;
  separator?: boolean;
}

export type SignatureData = { width: number; height: number } & (
  | { kind: "image"; image: string }
  | { kind: "strokes"; paths: number[][] }
);
export interface SavedSignature {
  id: string;
  createdAt: number;
  data: SignatureData;
}

export interface OcrLine {
  text: string;
  confidence: number;
  box: PdfRect;
  chars?: { text: string; box: PdfRect }[];
}

export type OfficeFormat = "docx" | "xlsx" | "pptx";
/** The one message that the convert worker gets. */
export interface ConvertRequest {
  pdfPath: string;
  format: OfficeFormat;
  targetPath: string;
  wasmPath: string;
  password?: string;
  /** Of the interface: the new file says itself what it could not keep. */
  language: string;
}
export interface Converted {
  pages: number;
  /** How many pages became pictures. */
  imagePages: number;
  ocrPages: number;
  /** No page has any text. */
  scannedDocument: boolean;
  /** The numbers of the pages with a table whose texts may stand in the wrong place. */
  unsureTables: number[];
  /** The numbers of the pages whose pictures and drawings the new file does not have. */
  lostFigures: number[];
}
export type ConvertMessage =
  | { type: "progress"; page: number; pages: number }
  | { type: "error"; message: string; code?: string }
  | ({ type: "result" } & Converted);
export type ConvertResult = ({ ok: true; savedPath: string } & Converted) | FailedReply;

/** Of a tool that takes pages into another file. */
export interface PagesMoved {
  /** The fields that look empty there, though they hold something: no font here has their letters. */
  undrawnFields?: string[];
}

type On<Fields = unknown> = { path: string } & Fields;
type Named<Fields = unknown> = On<{ suggestedName?: string } & Fields>;
type NewFile<More = unknown> = { savedPath: string } & PagesMoved & More;
type InFolder = PdfChoice<{ savedDir: string; count: number } & PagesMoved>;

declare module "../define.ts" {
  interface Requests {
    "pdf:consume-pending": () => string | null;
    /** With a range only that piece: a large file in one message would hold everything else up. */
    "pdf:read-file": (path: string, range?: { offset: number; length: number }) => Uint8Array;
    "pdf:file-size": (path: string) => number;
    "pdf:save": (request: PdfSaveRequest) => PdfSaveResult;
    /** A private file as a save would write it, for the tools that make others of it. The page gives it back. */
    "pdf:copy-with-edits": (request: On<PdfEdits>) => PdfReply<On>;
    "pdf:drop-copy": (path: string) => void;
    "pdf:is-untitled": (path: string) => boolean;
    "pdf:auto-rename": (
      path: string,
      title: string,
    ) => { renamed: false } | { renamed: true; path: string; name: string };
    /** Both grant a path to save to: in a usual place, or wherever the system's dialog says. */
    "pdf:cap-duong-luu": (name: string, place: SaveTarget) => PdfReply<On>;
    "pdf:pick-save-path": () => PdfChoice<On>;
    "pdf:day-drive": (path: string, name: string, place: SaveTarget) => PdfReply<On>;

    /** What pages show after these edits, by their places then: from one up to, but without, another. */
    "pdf:read-texts": (
      request: On<{ edits: PdfEdits; from: number; to: number; password?: string | undefined }>,
    ) => { count: number; texts: string[] };
    /** What pages of the file give to the clipboard. */
    "pdf:copied-texts": (
      request: On<{ pages: PageTextRequest[]; password?: string | undefined }>,
    ) => PageText[];
    "pdf:validate-text-edits": (request: On<{ edits: PdfTextEdit[] }>) => TextEditCheck[];
    /** Why a save could not hold such changes of what pages have, or such new texts; null when it could. */
    "pdf:try-edits": (
      request: On<Pick<PdfEdits, "textEdits" | "textInserts" | "imageEdits">>,
    ) => PdfObstacle | null;
    "pdf:list-edit-fonts": () => string[];
    /** A font that draws a text as that family from before Unicode does; null where none is needed, or none can. */
    "pdf:font-in-place-of": (family: string, bold: boolean, italic: boolean) => Uint8Array | null;
    "pdf:can-draw-text": (
      text: string,
      family?: string,
      bold?: boolean,
      italic?: boolean,
    ) => boolean;
    "pdf:list-page-images": (path: string) => PageImageInfo[];
    /** The boxes of a page's check boxes and radio buttons that look pressed. */
    "pdf:list-pressed-buttons": (
      request: On<{ pageIndex: number; password?: string | undefined }>,
    ) => PdfRect[];
    "pdf:list-static-form-fills": (path: string) => StaticFormFill[];
    /** Pictures travel as PNG in Base64. */
    "pdf:page-image-png": (
      request: On<{ pageIndex: number; rect: PdfRect; scale?: number }>,
    ) => string | null;
    "pdf:page-preview-png": (request: On<PagePreview>) => string | null;
    /** Null where the system has no program for it. */
    "pdf:ocr-page": (png: string) => OcrLine[] | null;

    "pdf:extract-pages": (request: Named<{ pages: number[] }>) => PdfReply<NewFile>;
    "pdf:insert-pdf": (
      request: On<{ afterPageIndex?: number }>,
    ) => PdfChoice<{ insertedCount: number } & PagesMoved>;
    "pdf:insert-blank-page": (request: On<{ afterPageIndex?: number }>) => PdfChoice;
    "pdf:split-pdf": (request: On<{ chunkSize?: number; baseName?: string }>) => InFolder;
    "pdf:merge-pdf": (request: Named) => PdfChoice<NewFile<{ appendedCount: number }>>;
    "pdf:merge-pages": (request: Named<NUpOptions>) => PdfReply<NewFile>;
    "pdf:replace-pages": (
      request: On<{ pages: number[] }>,
    ) => PdfChoice<{ removed: number; inserted: number } & PagesMoved>;
    "pdf:set-page-size": (request: On<{ width: number; height: number }>) => PdfChoice;
    "pdf:split-pages": (request: Named<{ perPage: number }>) => PdfReply<NewFile>;
    "pdf:crop-pages": (request: On<{ pages: number[]; rect: PageFractions }>) => PdfChoice;
    "pdf:export-images": (request: {
      images: string[];
      pageNumbers?: number[];
      baseName?: string;
    }) => InFolder;
    "pdf:convert-office": (
      request: Named<{ format: OfficeFormat; password?: string }>,
    ) => ConvertResult;

    "pdf:list-signatures": () => SavedSignature[];
    "pdf:add-signature": (data: SignatureData) => SavedSignature[];
    "pdf:remove-signature": (id: string) => SavedSignature[];
    "pdf:get-username": () => string;
    "pdf:create-document": (request: unknown) => { ok: false; error: string };
    "pdf:generate-image": (request: unknown) => { error: string };
  }
  interface Sends {
    "pdf:dirty-changed": (dirty: boolean) => void;
  }
}
