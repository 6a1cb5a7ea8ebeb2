import type { FailureCode } from "../../../common/failures.ts";
import { isRecord } from "../../../common/loose-values.ts";
import {
  conflictInfo,
  type DriveConflictInfo,
  type DriveLockedInfo,
  lockedInfo,
} from "./records.ts";

/** The Drive site refused a call. `status` is the reply's, or the one that the reply names inside. */
export class DriveError extends Error {
  override readonly name: string = "DriveError";
  readonly status: number;
  /** Drive's own words are for the user. */
  readonly code: FailureCode;
  readonly payload: Readonly<Record<string, unknown>>;

  constructor(message: string, status: number, payload: Readonly<Record<string, unknown>> = {}) {
    super(message);
    this.status = status;
    this.code = status === 0 ? "DRIVE_AWAY" : "WORDED";
    this.payload = payload;
  }
}

/** Somebody wrote the file since this computer last saw it. */
export class ConflictError extends DriveError {
  override readonly name = "ConflictError";
  readonly info: DriveConflictInfo;
  constructor(info: DriveConflictInfo) {
    super(info._error, 409, info);
    this.info = info;
  }
}

/** Also true when the site gave no details that make a `ConflictError`. */
export function isConflict(error: unknown): error is DriveError {
  return error instanceof DriveError && error.status === 409;
}

/** Another client holds the edit lock. */
export class LockedError extends DriveError {
  override readonly name = "LockedError";
  readonly info: DriveLockedInfo;
  constructor(info: DriveLockedInfo) {
    super(info._error, 423, info);
    this.info = info;
  }
}

/** No reply came. */
export class OfflineError extends DriveError {
  override readonly name = "OfflineError";
  constructor(message = "Không kết nối được máy chủ") {
    super(message, 0);
  }
}

/** Whoever has begun this has left before it was done, and hears of it when she is back. */
export class LeftError extends DriveError {
  override readonly name = "LeftError";
  constructor() {
    super("Người dùng đã rời đi.", 403);
  }
}

/** The error that an error reply stands for. */
export function errorOf(status: number, reply: unknown, fallback: string): DriveError {
  const payload = isRecord(reply) ? reply : {};
  const conflict = status === 409 ? conflictInfo.safeParse(payload) : undefined;
  if (conflict?.success) return new ConflictError(conflict.data);
  const locked = status === 423 ? lockedInfo.safeParse(payload) : undefined;
  if (locked?.success) return new LockedError(locked.data);
  const texts = [payload._error, payload.message, payload.exception];
  const message = texts.find(text => typeof text === "string" && text !== "") as string | undefined;
  return new DriveError(message ?? fallback, status, payload);
}
