/** How evenly rising numbers, days and texts go on. */
import { isDay } from "../../../../main/workbook/cells/shown.ts";
import { dayLength, serialEpoch } from "../../../../main/workbook/worksheet/serial-dates.ts";
import type { Book, Cell, CellValue } from "./model.ts";
import { styleOf } from "./styles.ts";

/** The value at each place of a series, counted from its first cell. */
type Series = (index: number) => CellValue;

/** The series that two cells or more begin; nothing where they rise unevenly, or not at all. */
export function seriesOf(book: Book, cells: readonly (Cell | undefined)[]): Series | undefined {
  const values = cells.map(cell => (cell?.formula ? null : (cell?.value ?? null)));
  const areDays = cells.every(cell => cell && isDay(styleOf(book, cell).numberFormat ?? ""));
  const candidates = values.every(value => typeof value === "number")
    ? [areDays && byMonths(values, serialEpoch(!!book.file.date1904)), evenly(values)]
    : [values.every(value => typeof value === "string") && counted(values)];
  return candidates
    .filter(series => !!series)
    .find(series => values.every((value, i) => value === series(i)));
}

function evenly([first = 0, second]: readonly number[]): Series | undefined {
  if (second === undefined) return undefined;
  return index => Number((first + index * (second - first)).toPrecision(15));
}

/** Days that are whole months apart. The 30th is the last of a February, and the ends of months stay ends. */
function byMonths(values: readonly number[], epoch: number): Series | undefined {
  const dates = values.map(value => new Date(epoch + Math.floor(value) * dayLength));
  const [first, second] = dates.map(
    date => (date.getUTCFullYear() - 1900) * 12 + date.getUTCMonth(),
  );
  if (first === undefined || second === undefined || first === second) return undefined;
  const areEnds = dates.every(date => new Date(date.getTime() + dayLength).getUTCDate() === 1);
  const day = areEnds ? 31 : Math.max(...dates.map(date => date.getUTCDate()));
  const time = (values[0] ?? 0) % 1;
  return index => {
    const month = first + index * (second - first);
    const end = new Date(Date.UTC(1900, month + 1, 0));
    return (end.setUTCDate(Math.min(day, end.getUTCDate())) - epoch) / dayLength + time;
  };
}

/** Texts such as "PT009" that end in rising numbers. */
function counted([first = "", second = ""]: readonly string[]): Series | undefined {
  const [from, to] = [first, second].map(text => /(?<!\d)\d+$/.exec(text)?.[0]);
  if (!from || !to || BigInt(to) <= BigInt(from)) return undefined;
  const before = first.slice(0, -from.length);
  const step = BigInt(to) - BigInt(from);
  return index => before + String(BigInt(from) + BigInt(index) * step).padStart(from.length, "0");
}
