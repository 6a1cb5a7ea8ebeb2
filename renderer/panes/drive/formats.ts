import type { DriveUsage } from "../../../bridge/records/work.ts";
import { clockText, dateText, daysAgo } from "../../documents/times.ts";
import type { Translate } from "../common/use-text.ts";

export const gigabyte = 1024 ** 3;
export const minuteMs = 60_000;
export const dayMs = 86_400_000;

/** "—" for what has no size. */
export function formatDriveSize(bytes: number | null): string {
  if (bytes === null) return "—";
  if (bytes >= gigabyte)
    return `${(bytes / gigabyte).toFixed(1).replace(".0", "").replace(".", ",")} GB`;
  if (bytes >= 1024 ** 2) return `${Math.round(bytes / 1024 ** 2)} MB`;
  return bytes >= 1024 ? `${Math.round(bytes / 1024)} KB` : `${bytes} B`;
}

/** Today and yesterday with their hour, other days by their date. */
export function formatDriveDate(time: number, t: Translate, now = new Date()): string {
  const date = new Date(time);
  const day = (["libToday", "libYesterday"] as const)[daysAgo(date, now)];
  return day ? `${t(day)} ${clockText(date)}` : dateText(date);
}

/** In days, or in minutes below one. */
export function formatDriveSpan(ms: number, t: Translate): string {
  return ms >= dayMs
    ? `${Math.round(ms / dayMs)} ${t("drDays")}`
    : `${Math.round(ms / minuteMs)} ${t("drMinutes")}`;
}

export const formatDriveCount = (count: number): string => count.toLocaleString("vi");

/** A site that does not tell what older versions take says nothing of them. */
export function driveStorageLine({ tong, hanMuc, banCu }: DriveUsage, t: Translate): string {
  const old = banCu && `  ·  ${t("drOldVersionsTake", { co: formatDriveSize(banCu) })}`;
  return `${formatDriveSize(tong)} / ${formatDriveSize(hanMuc)}${old || ""}`;
}

export function trashTimeLeft(trashedAt: number, retention: number, now = Date.now()): number {
  return Math.max(0, trashedAt + retention - now);
}

export function isPersonalOnlyAccount(account: {
  loai: string | undefined;
  truong: string | undefined;
}): boolean {
  return account.loai === "ca_nhan" || !account.truong?.trim();
}
