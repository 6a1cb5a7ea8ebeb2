/**
 * What a page can know about a failure: its code. The message beside it is for logs and for Pirro; the user reads the
 * words that `resources/modules/common/failures.ts` has for the code. An error of the system brings a code of its own,
 * such as ENOSPC. Ours stand here.
 */
import { errorMessage } from "./loose-values.ts";

export type FailureCode = DocumentCode | WorkbookCode | PdfCode | ThreedCode;

type DocumentCode =
  /** The message is in the user's own words already. */
  | "WORDED"
  /** The folder that the document lies in is gone, or the stick that holds it. */
  | "FOLDER_GONE"
  | "FILE_GONE"
  /** The document only shows this file. */
  | "ONLY_TO_READ"
  /** Another program has changed the file since it was read. */
  | "CHANGED_ON_DISK"
  /** The file may be half written. `about` is the path of the whole new content. */
  | "HALF_WRITTEN"
  | "DAMAGED"
  /** What was about to be saved is no text that a program could open. */
  | "WOULD_BE_DAMAGED"
  | "NOT_TEXT"
  | "WANTS_PASSWORD"
  /** Only the program that wrote the workbook can turn it into one that Tavri reads. */
  | "WANTS_XLSX"
  | "NO_DATA"
  /** Working on it takes more memory or time than it may. */
  | "TOO_HEAVY"
  /** The document does not take an edit; the message says why. */
  | "EDIT_REFUSED"
  | "BAD_PLACE"
  | "DRIVE_AWAY"
  /** Whoever owns the file on Drive lets the user only read it, or not even that. */
  | "MAY_NOT_WRITE";

/** Why a workbook does not take an edit. */
type WorkbookCode =
  | "CELLS_IN_USE"
  | "ACROSS_MOVED_ROWS"
  | "SHARED_FORMULA"
  | "OFF_THE_SHEET"
  | "SHEET_CANNOT_SHIFT"
  | "SHEET_NOT_COPIED"
  | "SHEET_IN_USE"
  | "LAST_SHEET"
  | "BAD_NAME"
  | "BAD_TABLE"
  | "TORN_TABLE"
  | "BAD_RULE"
  | "BAD_FORMULA"
  | "BAD_PRINT_AREA"
  | "BAD_NOTE"
  | "BAD_SPARKLINE"
  | "BAD_DRAWING"
  | "BAD_PIVOT"
  | "BAD_THEME"
  | "NO_STYLES"
  /** The file is damaged where the edit would have to be written. */
  | "BROKEN_PART"
  | "LOCKED"
  | "TOO_LARGE"
  /** Two edits that only two saves can store. */
  | "SAVE_BETWEEN"
  | "NOT_STORED";

type PdfCode =
  /** Converting it needs the password. */
  | "password"
  | "CHANGED_WHILE_READ"
  | "PDF_PROTECTED"
  | "TEXT_NOT_LOCATED"
  | "TEXT_NOT_MOVABLE"
  | "TEXT_OVERLAPS"
  | "NO_FONT"
  | "PICTURE_NOT_LOCATED"
  /** `about`: the numbers of the pages. */
  | "PAGES_WOULD_CHANGE"
  /** Changing its own text or pictures would spoil other parts of a page. */
  | "PAGE_FIXED"
  | "NOTHING_LEFT";

type ThreedCode =
  | "MODEL_COMPRESSED"
  | "MODEL_DAMAGED"
  /** It is written in a version of its format that Tavri does not read. */
  | "MODEL_VERSION"
  | "MODEL_UNSAFE"
  | "MODEL_TOO_LARGE"
  /** `about`: the file that the model refers to. */
  | "MODEL_PART_MISSING"
  | "CATALOG_AWAY"
  | "CATALOG_SIGNED_OUT"
  | "CATALOG_ITEM_GONE"
  | "DOWNLOAD_RUNNING"
  | "DOWNLOAD_FAILED";

interface FailureOptions extends ErrorOptions {
  readonly about?: string | undefined;
}

/** An error that a page knows by its code, also when it comes from a worker or through a channel. */
export class Failure extends Error {
  readonly code: FailureCode;
  /** What the words for the code name: a file, or the numbers of pages. */
  readonly about: string | undefined;

  constructor(code: FailureCode, message: string, { about, ...options }: FailureOptions = {}) {
    super(message, options);
    this.code = code;
    this.about = about;
  }
}

/** An error whose message is for the user, as a text of the interface is. */
export function worded(text: string): Failure {
  return new Failure("WORDED", text);
}

/** How a failure stands in a reply that is a record. */
export interface FailedReply {
  readonly ok: false;
  readonly error: string;
  readonly code?: string;
  readonly about?: string;
}

export function failedReply(error: unknown): FailedReply {
  const { code, about } = Object(error);
  return {
    ok: false,
    error: errorMessage(error),
    ...(typeof code === "string" && { code }),
    ...(typeof about === "string" && { about }),
  };
}

/** The error that a reply tells of. */
export function errorOf({ error, code, about }: Partial<Omit<FailedReply, "ok">>): Error {
  return Object.assign(new Error(error), { code, about });
}
