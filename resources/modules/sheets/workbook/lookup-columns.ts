/**
 * Lookups say by its number which column of a list they show. Where columns come or go before it, the number follows, as
 * references do.
 */
import type { AxisShift } from "../../../../main/workbook/references/index.ts";
import {
  type Span,
  shiftedIndex,
  shiftSpan,
  spanOf,
} from "../../../../main/workbook/references/shift.ts";
import { changedFormulas, withCells } from "./cells.ts";
import { callsIn } from "./formula-calls.ts";
import { nameOfUser } from "./formula-users.ts";
import { type Book, layoutOf, type Sheet, sheetNamed, withSheet } from "./model.ts";
import { parseArea } from "./ranges.ts";
import { refusal } from "./texts.ts";

/** Which argument has the cells, and which the number of a column. */
const argumentsOf: Record<string, [cells: number, column: number]> = {
  VLOOKUP: [1, 2],
  INDEX: [0, 2],
};

/** Prepares a workbook for columns of a sheet that come or go. Refuses where one goes that a lookup shows. */
export function withLookupsFollowing(book: Book, sheet: Sheet, shifts: readonly AxisShift[]): Book {
  const columnsOf = columnsIn(book, sheet);
  const isGone = (column: number) => shiftedIndex(column, shifts) === null;
  return book.sheets.reduce((now, home) => {
    const cells = changedFormulas(home, (formula, place) => {
      if (home.id === sheet.id && isGone(place.column)) return formula;
      let next = formula;
      for (const { number, columns, start } of numbersIn(formula, home, columnsOf)) {
        const to = movedNumber(columns, number, shifts);
        if (to === null) throw refusal("cellsInUse", nameOfUser(home, place));
        next = next.slice(0, start) + to + next.slice(start + String(number).length);
      }
      return next;
    });
    return withSheet(now, withCells(home, cells));
  }, book);
}

/** The number of a column among some, after the shifts; null when it is gone. */
function movedNumber(columns: Span, number: number, shifts: readonly AxisShift[]): number | null {
  const span = shifts.reduce<Span | null>(
    (now, shift) => now && shiftSpan(now.start, now.end, shift),
    columns,
  );
  const column = shiftedIndex(columns.start + number - 1, shifts);
  return span && column !== null ? column - span.start + 1 : null;
}

/** The numbers by which a formula names columns of the sheet, the last first. */
function numbersIn(formula: string, home: Sheet, columnsOf: ReturnType<typeof columnsIn>) {
  const found = callsIn(formula, /VLOOKUP|INDEX/).flatMap(({ name, values, start }) => {
    const [cells, column] = argumentsOf[name] ?? [0, 0];
    const columns = columnsOf(values[cells] ?? "", home);
    const number = Number(/^[1-9]\d*$/.exec(values[column] ?? "")?.[0]);
    const isInside = !!columns && number <= columns.end - columns.start + 1;
    const before = [name, ...values.slice(0, column)].join(",").length + 1;
    return isInside ? { number, columns, start: start + before } : [];
  });
  return found.sort((a, b) => b.start - a.start);
}

/** Tells which columns of a sheet an argument means, by its cells or by a name. */
function columnsIn(book: Book, sheet: Sheet) {
  const named = new Map(book.names.map(({ name, formula }) => [name.toUpperCase(), formula]));
  const tables = new Map(
    layoutOf(sheet).tables.map(({ name = "", range }) => [name.toUpperCase(), range]),
  );
  return (text: string, home: Sheet): Span | undefined => {
    const name = text.trim().toUpperCase();
    const area = parseArea(named.get(name) ?? text);
    const isMeant = area && sheetNamed(book, area.sheetName ?? home.name)?.id === sheet.id;
    const range = isMeant ? area.range : tables.get(name);
    return range && spanOf(range, "column");
  };
}
