import type { LeaveApplication, RillaTask } from "../records.ts";
import { isoDay } from "../times.ts";

export interface CalendarEvent {
  key: string;
  ngay: string;
  tieuDe: string;
  /** A task is due, or it is a day of leave. */
  loai: "han" | "nghi";
}

/** The days of a month (0 is January) as YYYY-MM-DD, and how many blanks precede them in a week from Monday. */
export function monthDays(year: number, month: number): { blanks: number; days: string[] } {
  const length = new Date(year, month + 1, 0).getDate();
  return {
    blanks: (new Date(year, month, 1).getDay() + 6) % 7,
    days: Array.from({ length }, (_, index) => isoDay(new Date(year, month, index + 1))),
  };
}

/** What falls on these days: the tasks that are due, then each day of each leave. */
export function calendarEvents(
  days: readonly string[],
  tasks: readonly RillaTask[],
  leave: readonly LeaveApplication[],
): CalendarEvent[] {
  const due = tasks
    .filter(({ status, due_date }) => status !== "Cancelled" && days.includes(due_date))
    .map(({ name, due_date, title }) => ({
      key: name,
      ngay: due_date,
      tieuDe: title,
      loai: "han" as const,
    }));
  const away = leave.flatMap(({ name, from_date, to_date, leave_type }) =>
    days
      .filter(day => from_date && from_date <= day && day <= to_date)
      .map(ngay => ({ key: `${name} ${ngay}`, ngay, tieuDe: leave_type, loai: "nghi" as const })),
  );
  return [...due, ...away];
}
