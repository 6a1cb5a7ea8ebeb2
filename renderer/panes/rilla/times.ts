/** The site's dates and times are texts, in its own zone: they are cut and compared, never converted. */

import { twoDigits } from "../../../main/common/values.ts";

/** The local day as YYYY-MM-DD. */
export function isoDay(date = new Date()): string {
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** "08:30" of "2025-03-01T08:30:00"; a text of another form as it is. */
export const timeOfDay = (time: string): string => /T(\d\d:\d\d)/.exec(time)?.[1] ?? time;

/** "01/03/2025", with " 08:30" when the text has a time; a text of another form as it is. */
export function dayText(time: string): string {
  return time.replace(/^(\d{4})-(\d\d)-(\d\d)(?:T(\d\d:\d\d).*)?$/, "$3/$2/$1 $4").trim();
}

export const workedText = (minutes: number): string =>
  `${Math.floor(minutes / 60)}h ${minutes % 60}m`;

/** What a date-and-time field shows of a reminder. */
export function reminderInputValue(reminder: string | null): string {
  return /^\d{4}-\d\d-\d\dT\d\d:\d\d/.exec(reminder ?? "")?.[0] ?? "";
}

/** The field's value with this computer's zone, given in minutes east of UTC. */
export function reminderFromInput(
  value: string,
  east = -new Date(value).getTimezoneOffset(),
): string | null {
  const size = Math.abs(east);
  return value
    ? `${value}:00${east < 0 ? "-" : "+"}${twoDigits(Math.floor(size / 60))}:${twoDigits(size % 60)}`
    : null;
}
