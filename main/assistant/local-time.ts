/** Dates and times as the user's clock shows them, written so that a model cannot misread them. */

import { twoDigits } from "../common/values.ts";

const WEEKDAY_NAMES = [
  "Chủ nhật",
  "thứ Hai",
  "thứ Ba",
  "thứ Tư",
  "thứ Năm",
  "thứ Sáu",
  "thứ Bảy",
] as const;

type Time = Date | number;

/** Like 2026-12-21. */
export function localDate(time: Time): string {
  const date = new Date(time);
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** Like +07:00. */
function utcOffsetText(time: Time): string {
  const minutes = -new Date(time).getTimezoneOffset();
  const size = Math.abs(minutes);
  return `${minutes < 0 ? "-" : "+"}${twoDigits(Math.floor(size / 60))}:${twoDigits(size % 60)}`;
}

/** Like 2026-12-21 18:40 +07:00. */
function localDateTime(time: Time): string {
  const date = new Date(time);
  const clock = `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
  return `${localDate(date)} ${clock} ${utcOffsetText(date)}`;
}

/** The weekday of the local date. */
export function thuTrongTuan(time: Time): string {
  return WEEKDAY_NAMES[new Date(time).getDay()] ?? "";
}

export function weekdayDateTime(time: Time): string {
  return `${thuTrongTuan(time)}, ${localDateTime(time)}`;
}
