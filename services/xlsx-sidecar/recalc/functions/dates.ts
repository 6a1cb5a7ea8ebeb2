/*
 * Computes with dates and times as serial numbers, in which a whole is a day and the fraction its
 * time. Most calendar work takes a day apart with partsOf and puts it together again with dayOf;
 * both must shift the early days of 1900 alike, or a date would not come back as the same number.
 * Months count from 0 between them, and only the table at the end turns them into months from 1.
 * Weeks and workdays are reckoned on the serial number itself, while DAYS360 and YEARFRAC are
 * handed on to compute.
 */
import { dayLength, serialEpoch } from "../../../../main/workbook/worksheet/serial-dates.ts";
import { readNumber } from "../conversions.ts";
import { type Definition, define } from "../definition.ts";
import { errors, type Grid } from "../values.ts";
import { compute } from "./library.ts";
import { numbersIn } from "./numbers.ts";

/** The calendar has a 29 February 1900, so the days before it count one less. */
const lastShifted = 60;
/**
 * The first number that is refused: 2,958,465 still passes, with any time of day.
 */
const latestDay = 2_958_466;

/**
 * The inverse of the shift in dayOf: day 59 lies 60 days after the epoch, while day 61 lies 61
 * days after it.
 */
function dateOf(day: number): Date {
  if (day < 0 || day >= latestDay) throw errors.number;
  const whole = Math.floor(day);
  return new Date(serialEpoch(false) + (whole < lastShifted ? whole + 1 : whole) * dayLength);
}

/** An empty cell is the day before the first, which is a day 0 of January. */
function partsOf(day: number) {
  // Without this, day 0 would come out as a day in December 1899. So YEAR gives 1900, MONTH 1 and
  // DAY 0.
  if (day >= 0 && day < 1) return { year: 1900, month: 0, date: 0 };
  const date = dateOf(day);
  // The moment was built in UTC, so local getters could give the neighbouring day.
  return { year: date.getUTCFullYear(), month: date.getUTCMonth(), date: date.getUTCDate() };
}

/** The number of a day; a month or a date beyond its bounds counts on. */
function dayOf(year: number, month: number, date: number): number {
  const moment = new Date(0);
  // Unlike Date.UTC, this does not take the years 0 to 99 for 1900 to 1999. Month 12 runs on into
  // the next January, and date 0 is the last day of the month before.
  moment.setUTCFullYear(year, month, date);
  const day = Math.round((moment.getTime() - serialEpoch(false)) / dayLength);
  // A distance of 60 becomes 59 and 61 stays 61, so the result is never 60.
  const shifted = day <= lastShifted ? day - 1 : day;
  if (shifted < 0 || shifted >= latestDay) throw errors.number;
  return shifted;
}

/**
 * Date 0 of the next month is the last of this one. A month of -1 works too, as December of the
 * year before.
 */
const lastOfMonth = (year: number, month: number) =>
  new Date(Date.UTC(year, month + 1, 0)).getUTCDate();

function monthsLater(day: number, months: number): number {
  const { year, month, date } = partsOf(day);
  // The month is found from its first day, so that a long date cannot spill into the next one.
  // Then the date is capped: 31 January 2023 and one month give 28 February.
  const target = new Date(Date.UTC(year, month + Math.trunc(months), 1));
  const [toYear, toMonth] = [target.getUTCFullYear(), target.getUTCMonth()];
  return dayOf(toYear, toMonth, Math.min(date, lastOfMonth(toYear, toMonth)));
}

function between(start: number, end: number, unit: string): number {
  if (start > end) throw errors.number;
  const [from, to] = [partsOf(start), partsOf(end)];
  // Only completed months count: from 15 January to 14 March it is 2 - 1 = 1.
  const months = (to.year - from.year) * 12 + to.month - from.month - (to.date < from.date ? 1 : 0);
  switch (unit.toUpperCase()) {
    case "Y":
      return Math.floor(months / 12);
    case "M":
      return months;
    case "D":
      return Math.floor(end) - Math.floor(start);
    case "YM":
      return months % 12;
    case "YD": {
      // The start is moved into the year of the end, or into the year before if it would come
      // after the end. From 1 October 2022 to 1 March 2024 it counts from 1 October 2023, which
      // gives 152.
      const sameYear = dayOf(to.year, from.month, from.date);
      const isPassed = sameYear <= Math.floor(end);
      return Math.floor(end) - (isPassed ? sameYear : dayOf(to.year - 1, from.month, from.date));
    }
    case "MD": {
      // The days left in the month before the end's are added: from 20 January to 5 March 2023 it
      // is 28 - 20 + 5 = 13.
      const monthBefore = lastOfMonth(to.year, to.month - 1);
      return to.date >= from.date ? to.date - from.date : monthBefore - from.date + to.date;
    }
    default:
      throw errors.number;
  }
}

/** From 0 for Sunday. */
const weekdayOf = (day: number) => (Math.floor(day) + 6) % 7;

/** Which weekday begins the week, by the kind that a function is given. */
function firstWeekday(kind: number): number {
  // Kinds 11 to 16 begin with Monday to Saturday, as 1 to 6. Kind 17 is named apart because 17 -
  // 10 would be out of range.
  const first = kind === 1 || kind === 17 ? 0 : kind === 2 ? 1 : kind - 10;
  if (first < 0 || first > 6) throw errors.number;
  return first;
}

function weekday(day: number, kind = 1): number {
  // This kind counts from 0 for Monday, the others from 1 for the day that begins the week.
  if (kind === 3) return (weekdayOf(day) + 6) % 7;
  return ((weekdayOf(day) - firstWeekday(kind) + 7) % 7) + 1;
}

/** The week that holds the first Thursday of the year is its first. */
function isoWeek(day: number): number {
  // Goes back to Monday and on to Thursday, whose year owns the week. Sunday 1 January 2023 leads
  // to 29 December 2022, and so to week 52.
  const thursday = Math.floor(day) - ((weekdayOf(day) + 6) % 7) + 3;
  return Math.floor((thursday - dayOf(partsOf(thursday).year, 0, 1)) / 7) + 1;
}

function weekNumber(day: number, kind = 1): number {
  // Must come first, since firstWeekday refuses 21.
  if (kind === 21) return isoWeek(day);
  const newYear = dayOf(partsOf(day).year, 0, 1);
  // How many days of the first week lie in the old year. If 1 January is a Sunday and weeks begin
  // on Monday, that is 6, so 2 January is already in week 2.
  const before = (weekdayOf(newYear) - firstWeekday(kind) + 7) % 7;
  return Math.floor((Math.floor(day) - newYear + before) / 7) + 1;
}

/**
 * Sunday is 0 and Saturday 6, so both leave no remainder. The day must be whole to be found among
 * the holidays.
 */
const isWorkday = (holidays: ReadonlySet<number>) => (day: number) =>
  weekdayOf(day) % 6 !== 0 && !holidays.has(day);

/**
 * Times are cut off so that a holiday matches its whole day; without holidays the set is empty.
 */
const daysIn = (holidays?: Grid) => new Set(holidays && numbersIn([holidays]).map(Math.floor));

/**
 * Both ends count: Monday to Friday is 5, and -5 when they are given the other way round.
 */
function workdays(start: number, end: number, holidays?: Grid): number {
  const works = isWorkday(daysIn(holidays));
  const [first, last] = [Math.min(start, end), Math.max(start, end)].map(Math.floor);
  let count = 0;
  for (let day = first as number; day <= (last as number); day++) if (works(day)) count++;
  return start <= end ? count : -count;
}

function afterWorkdays(start: number, count: number, holidays?: Grid): number {
  const works = isWorkday(daysIn(holidays));
  const step = Math.sign(count);
  let day = Math.floor(start);
  // Steps before it tests, so the start itself never counts: a Friday and 1 give Monday if that is
  // no holiday. A count of 0 returns the start, even on a weekend.
  for (let left = Math.abs(Math.trunc(count)); left > 0; ) {
    day += step;
    // Also ends the loop when the count leads out of the calendar.
    if (day < 0 || day >= latestDay) throw errors.number;
    if (works(day)) left--;
  }
  return day;
}

/**
 * A time within half a second of midnight rounds up to 86,400, which the remainder turns into 0,
 * so that HOUR never gives 24.
 */
const secondsOf = (time: number) => Math.round((time - Math.floor(time)) * 86_400) % 86_400;

function timeOf(hours: number, minutes: number, seconds: number): number {
  // Parts may be negative or too large as long as the total is not below 0: 25 hours give 1/24, as
  // whole days are dropped.
  const total = Math.trunc(hours) * 3600 + Math.trunc(minutes) * 60 + Math.trunc(seconds);
  if (total < 0) throw errors.number;
  return (total / 86_400) % 1;
}

function written(text: string): number {
  const number = readNumber(text);
  // A text of mere digits, such as "45000", is a number and not a written date or time.
  if (number === undefined || /^[\d.,\s]*$/.test(text)) throw errors.value;
  return number;
}

/** A workbook may count its days from 1904. */
const givingDay = (definition: Definition): Definition => ({ ...definition, givesDay: true });

export const dates: Readonly<Record<string, Definition>> = {
  TODAY: givingDay(define("@", ({ now }) => Math.floor(now))),
  NOW: givingDay(define("@", ({ now }) => now)),
  DATE: givingDay(
    define("nnn", (year, month, date) => {
      // Years below 1900 count from there: 23 means 1923.
      const fullYear = Math.trunc(year) + (year < 1900 ? 1900 : 0);
      return dayOf(fullYear, Math.trunc(month) - 1, Math.trunc(date));
    }),
  ),
  DATEVALUE: givingDay(define("t", text => Math.floor(written(text)))),
  EDATE: givingDay(define("dn", monthsLater)),
  EOMONTH: givingDay(
    define("dn", (day, months) => {
      const { year, month } = partsOf(day);
      // Date 0 of the month after the wanted one is its last day: from January, 1 month on asks
      // for date 0 of March.
      return dayOf(year, month + Math.trunc(months) + 1, 0);
    }),
  ),
  WORKDAY: givingDay(define("dn?g", afterWorkdays)),
  YEAR: define("d", day => partsOf(day).year),
  MONTH: define("d", day => partsOf(day).month + 1),
  DAY: define("d", day => partsOf(day).date),
  DAYS: define("dd", (end, start) => Math.floor(end) - Math.floor(start)),
  DATEDIF: define("ddt", between),
  DAYS360: define("dd?b", (start, end, isEuropean = false) =>
    compute("DAYS360", [start, end, isEuropean]),
  ),
  YEARFRAC: define("dd?n", (start, end, basis = 0) =>
    compute("YEARFRAC", [Math.min(start, end), Math.max(start, end), basis]),
  ),
  NETWORKDAYS: define("dd?g", workdays),
  WEEKDAY: define("d?n", weekday),
  WEEKNUM: define("d?n", weekNumber),
  ISOWEEKNUM: define("d", isoWeek),
  TIME: define("nnn", timeOf),
  TIMEVALUE: define("t", text => written(text) % 1),
  HOUR: define("n", time => Math.floor(secondsOf(time) / 3600)),
  MINUTE: define("n", time => Math.floor(secondsOf(time) / 60) % 60),
  SECOND: define("n", time => secondsOf(time) % 60),
};
