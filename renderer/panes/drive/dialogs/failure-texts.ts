/*
 * Turns a failed write into sentences for the user. The code ma is looked at first, as each of
 * 409, 423 and 507 brings figures of its own; the remaining failures are told apart by viSao.
 * Empty lines keep their place in the array, and the caller leaves them out.
 */
import { clockText } from "../../../documents/times.ts";
import type { Translate } from "../../common/use-text.ts";
import { formatDriveSize, formatDriveSpan } from "../formats.ts";
import type { DriveWriteError } from "../use-writes.ts";

/** A failure's title, then its lines. A line whose figures the site did not give is empty. */
export function failureTexts({ loi, ten }: DriveWriteError, t: Translate): string[] {
  if (loi.ma === 409) {
    // With banTrenMay 3 and banTrongKho 4, the text tells of version 4 over a copy based on 3, and
    // that overwriting leads from 4 to 5.
    const ban = loi.banTrongKho;
    return [
      t("drConflictTitle"),
      t("drConflictBody", { ten: ten || loi.nguoiGiuBan, ban, "cua-ban": loi.banTrenMay }),
      t("drConflictAfter", { tu: ban, den: ban + 1 }),
    ];
  }
  if (loi.ma === 423) {
    const gio = clockText(new Date(loi.giuTu));
    // A lock whose end has passed counts as 0 left instead of a negative span.
    const con = formatDriveSpan(Math.max(0, loi.hetLuc - Date.now()), t);
    return [
      t("drLockedTitle"),
      t("drLockedBody", { ten: ten || loi.nguoiGiu }),
      loi.giuTu ? t("drLockedSince", { gio, con }) : "",
    ];
  }
  if (loi.ma === 507) {
    const sizes = { can: formatDriveSize(loi.canThem), con: formatDriveSize(loi.conLai) };
    return [
      t("drNoSpaceTitle"),
      loi.canThem ? t("drNoSpaceBody", sizes) : "",
      t(loi.nhomId ? "drNoSpaceGroup" : "drNoSpaceWorkspace"),
    ];
  }
  // What gets here has none of the three codes above, so viSao decides. Reasons not named here end
  // in the text about missing rights.
  if (loi.viSao === "mat-mang") return [t("drTicketFailTitle"), t("drLoiMang")];
  if (loi.viSao === "loi-khac") return [t("drFailedTitle"), loi.thongDiep || t("drFailedBody")];
  return [
    t("drNoPermTitle"),
    t(loi.viSao === "tai-khoan-khoa" ? "drNoPermLocked" : "drNoPermBody"),
  ];
}
