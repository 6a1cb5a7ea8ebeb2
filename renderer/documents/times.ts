import { twoDigits } from "../../main/common/values.ts";

/** Whole days from the day of `at` to the day of `now`, as the calendar counts them. */
export function daysAgo(at: Date, now: Date): number {
  const day = (date: Date) => Date.UTC(date.getFullYear(), date.getMonth(), date.getDate());
  return (day(now) - day(at)) / 86_400_000;
}

/** The time of day, like 09:05. */
export function clockText(date: Date): string {
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** The day, like 05/09/2026. */
export function dateText(date: Date): string {
  return `${twoDigits(date.getDate())}/${twoDigits(date.getMonth() + 1)}/${date.getFullYear()}`;
}

/** When a file was opened: the hour of today, else the day. */
export function recentTimeLabel(at: number, yesterdayText: string, now = new Date()): string {
  const date = new Date(at);
  const days = daysAgo(date, now);
  if (days === 0) return clockText(date);
  if (days === 1) return yesterdayText;
  return `${twoDigits(date.getDate())}/${twoDigits(date.getMonth() + 1)}`;
}

/** The day on which a file of the library was last changed. */
export function libraryDateLabel(
  at: number,
  todayText: string,
  yesterdayText: string,
  lang: string,
  now = new Date(),
): string {
  const date = new Date(at);
  const days = daysAgo(date, now);
  if (days === 0) return todayText;
  if (days === 1) return yesterdayText;
  return date.toLocaleDateString(lang, { day: "numeric", month: "short" });
}
