/*
 * Turns the outcome of a write to Drive into a plain result, so that the pane gets a failure as
 * data and not as an exception. A thrown error passes through driveErrorResult, which chooses the
 * shape by status: 409, 423 and 507 have their own, and whatever is left becomes 403 with a reason
 * from reasonOf.
 */
import type { DriveResult } from "../../../bridge/records/work.ts";
import { isRecord } from "../../common/loose-values.ts";
import { LeftError } from "./client/errors.ts";
import { NotReadyError } from "./session.ts";

/** Runs a write and answers what the Drive pane understands: the value, or which of its dialogs to show. */
export async function resultOf<T>(work: () => Promise<T>): Promise<DriveResult<T>> {
  try {
    return { ok: true, giaTri: await work() };
  } catch (error) {
    return driveErrorResult(error);
  }
}

/** For writes whose reply nobody reads. */
export function done(work: () => Promise<unknown>): Promise<DriveResult> {
  return resultOf(async () => {
    await work();
    return null;
  });
}

function driveErrorResult(error: unknown): DriveResult<never> {
  const {
    status,
    payload = error,
    message,
  } = error as {
    status?: unknown;
    payload?: unknown;
    message?: string;
  };
  const details = isRecord(payload) ? payload : {};
  // Gives the first named field that holds a non-empty string, or "" when none does. With
  // modified_by empty and nguoiGiuBan "b", a 409 has an empty ten but nguoiGiuBan "b".
  const text = (...names: string[]) =>
    names.map(name => details[name]).find(value => typeof value === "string" && value) ?? "";
  if (status === 409) {
    const ten = String(text("modified_by"));
    const newest = Number(details.latest_version) || 0;
    const nguoiGiuBan = String(text("modified_by", "nguoiGiuBan"));
    return {
      ok: false,
      loi: { ma: 409, nguoiGiuBan, banTrenMay: newest, banTrongKho: newest },
      ten,
    };
  }
  if (status === 423) {
    const ten = String(text("locked_by_name", "locked_by"));
    return { ok: false, loi: { ma: 423, nguoiGiu: ten, giuTu: 0, hetLuc: 0 }, ten };
  }
  if (status === 507) {
    return { ok: false, loi: { ma: 507, nhomId: null, canThem: 0, conLai: 0 } };
  }
  return {
    ok: false,
    loi: { ma: 403, viSao: reasonOf(error, status), ...(message ? { thongDiep: message } : {}) },
  };
}

function reasonOf(error: unknown, status: unknown): string {
  // This comes before the status checks, so a LeftError gives the same reason whatever status it
  // carries.
  if (error instanceof LeftError) return "da-roi-di";
  const isShutOut = error instanceof NotReadyError && ["ve-loi", "vao-loi"].includes(error.reason);
  if (status === 0 || isShutOut) return "mat-mang";
  return status === 401 || status === 403 ? "khong-du-quyen" : "loi-khac";
}
