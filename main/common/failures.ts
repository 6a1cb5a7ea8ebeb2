/**
 * What a page can know about a failure: its code. The message beside it is for logs and for Pirro; the user reads the
 * words that `resources/modules/common/failures.ts` has for the code. An error of the system brings its own, such as
 * ENOSPC. Ours stand here.
 */
import { errorMessage } from "./loose-values.ts";

export type FailureCode =
  /** The message is in the user's own words already. */
  | "WORDED"
  /** The folder that the document lies in is gone, or the stick that holds it. */
  | "FOLDER_GONE"
  | "FILE_GONE"
  /** Another program has changed the file since it was read. */
  | "CHANGED_ON_DISK";

/** An error that a page knows by its code, also when it comes from a worker or through a channel. */
export class Failure extends Error {
  readonly code: FailureCode;
  constructor(code: FailureCode, message: string, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
  }
}

/** Its own code, or the system's. */
export function codeOf(error: unknown): string | undefined {
  const code = error instanceof Error && "code" in error ? error.code : undefined;
  return typeof code === "string" ? code : undefined;
}

/** How a failure stands in a reply that is a record. */
export interface FailedReply {
  readonly ok: false;
  readonly error: string;
  readonly code?: string;
}

export function failedReply(error: unknown): FailedReply {
  const code = codeOf(error);
  return { ok: false, error: errorMessage(error), ...(code && { code }) };
}
