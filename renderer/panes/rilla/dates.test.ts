/*
 * Checks the date helpers of the pane on plain data, with no rendering and no site. Lunar dates
 * are held against known days and then against their own order over a century. One set of tasks,
 * read through `tasksFromBoard`, serves both the calendar test and the overdue test, so changing
 * it affects both.
 */
import { expect, test } from "vitest";
import { lunarDateOf } from "./lunar.ts";
import { calendarEvents, monthDays } from "./overview/calendar.ts";
import { leaveFromServer, tasksFromBoard } from "./records.ts";
import { isOverdue } from "./tasks.ts";
import { isoDay, reminderFromInput } from "./times.ts";

// The second and third rows are neighbouring months: leap month 2 of 2023 begins on 22 March and
// month 3 on 20 April. Month 13 matches the pattern but fails the range check; `2025-1-1` fails
// the pattern itself.
test.each([
  ["2024-02-10", { ngay: 1, thang: 1, nam: 2024, nhuan: false }],
  ["2023-03-22", { ngay: 1, thang: 2, nam: 2023, nhuan: true }],
  ["2023-04-20", { ngay: 1, thang: 3, nam: 2023, nhuan: false }],
  ["2024-01-01", { ngay: 20, thang: 11, nam: 2023, nhuan: false }],
  ["2026-12-26", { ngay: 18, thang: 11, nam: 2026, nhuan: false }],
  // A month earlier than one time zone further east.
  ["1985-01-21", { ngay: 1, thang: 1, nam: 1985, nhuan: false }],
  ["2025-13-01", undefined],
  ["2025-1-1", undefined],
])("%s in the lunar calendar", (iso, lunar) => {
  expect(lunarDateOf(iso)).toEqual(lunar);
});

test("for a century each lunar day follows the last, in months of 29 or 30", () => {
  // `Date` carries a day past the end of a month onward, so counting up from 1 January 2000
  // reaches 31 December 2099.
  const days = Array.from({ length: 36_525 }, (_, index) => isoDay(new Date(2000, 0, index + 1)));
  // A day that gives no lunar date becomes 0, which follows nothing and so fails the test.
  const numbers = days.map(day => lunarDateOf(day)?.ngay ?? 0);
  const follows = (last = 0, next = 0) =>
    next === 1 ? last >= 29 : next === last + 1 && next <= 30;
  expect(days.filter((_, index) => index && !follows(numbers[index - 1], numbers[index]))).toEqual(
    [],
  );
});

const tasks = tasksFromBoard({
  Any: ["Doing", "Done", "Cancelled"].map(status => ({
    status,
    title: status,
    due_date: "2026-02-10",
  })),
});

// 1 February 2026 is a Sunday, so six blanks precede it. The leave began in January, but only its
// two February days count. The cancelled task is dropped, and tasks come before leave whatever
// their dates.
test("a month shows what is due and its own days of a leave", () => {
  const { blanks, days } = monthDays(2026, 1);
  const leave = leaveFromServer({
    leave_type: "Ốm",
    from_date: "2026-01-30",
    to_date: "2026-02-02",
  });
  expect([blanks, days.length]).toEqual([6, 28]);
  expect(
    calendarEvents(days, tasks, [leave]).map(({ ngay, tieuDe }) => `${ngay.slice(8)} ${tieuDe}`),
  ).toEqual(["10 Doing", "10 Done", "01 Ốm", "02 Ốm"]);
});

test("only an open task is overdue, from the next day", () => {
  expect(tasks.map(task => isOverdue(task, "2026-02-11"))).toEqual([true, false, false]);
  expect(tasks.some(task => isOverdue(task, "2026-02-10"))).toBe(false);
});

// Offsets are minutes east of UTC: -210 is three hours and a half west, written -03:30.
test.each([
  ["2025-03-01T08:30", 420, "2025-03-01T08:30:00+07:00"],
  ["2025-03-01T08:30", -210, "2025-03-01T08:30:00-03:30"],
  ["", 420, null],
])("the reminder %j at %d minutes east", (value, east, sent) => {
  expect(reminderFromInput(value, east)).toBe(sent);
});
