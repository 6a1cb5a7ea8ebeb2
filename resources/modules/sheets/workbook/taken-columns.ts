/** What columns take along where the user does not look: those of other lists, and what other sheets work out of them. */
import { isSameSheet } from "../../../../main/workbook/references/index.ts";
import { formulaCells, isFilled, mergeAt, usedPart } from "./cells.ts";
import { requireConsent } from "./consent.ts";
import { callsIn } from "./formula-calls.ts";
import { nameOf, type Part } from "./lists/beside.ts";
import { listAt } from "./lists/list.ts";
import { type ListLine, linesOf, saysWords } from "./lists/list-lines.ts";
import type { Book, CellRange, Sheet } from "./model.ts";
import {
  around,
  heightOf,
  isWholeColumns,
  numbers,
  placesIn,
  rangeBetween,
  startOf,
} from "./ranges.ts";
import { referencesIn } from "./references-in.ts";

/**
 * Asks the user before columns are deleted that hold more than she means. `selection`: by its rows she means one of several
 * lists there. Needs the formulas of all sheets loaded.
 */
export function requireColumnsAlone(
  book: Book,
  sheet: Sheet,
  columns: readonly number[],
  selection: CellRange,
): void {
  const parts = partsInColumns(book, sheet, columns);
  const meant = partsMeantInColumns(book, sheet, parts, selection);
  const others = parts.filter(part => !meant.includes(part));
  const names = others.flatMap(({ list, cells }) => nameOf(sheet, cells, list.groups) ?? []);
  if (names.length) requireConsent(book, "takesBelow", names.join(", "));
  const homes = book.sheets.filter(
    home => home.id !== sheet.id && sumsUpColumns(home, sheet, columns),
  );
  if (homes.length)
    requireConsent(book, "takesFrom", homes.map(({ name }) => `“${name}”`).join(", "));
}

const rowsOf = ({ list: { headings, groups } }: Part): CellRange => ({
  ...groups,
  startRow: headings ?? groups.startRow,
});
const meetsRows = (part: Part, { startRow, endRow }: CellRange) =>
  rowsOf(part).startRow <= endRow && rowsOf(part).endRow >= startRow;

function partsMeantInColumns(
  book: Book,
  sheet: Sheet,
  parts: Part[],
  selection: CellRange,
): Part[] {
  const selected = parts.filter(part => meetsRows(part, selection));
  if (selected.length && !isWholeColumns(selection)) return selected;
  // A title or a total is of a list too. Whoever selects whole columns means the longest one in them.
  const { groups } = listAt(book, sheet, rangeBetween(startOf(selection)));
  const own = parts.filter(({ list }) => list.groups.startRow === groups.startRow);
  return own.length && !isWholeColumns(selection)
    ? own
    : parts.toSorted((a, b) => heightOf(rowsOf(b)) - heightOf(rowsOf(a))).slice(0, 1);
}

const isAlone = (line: ListLine) => line.entries.length === 1 && saysWords(line);

/** What stands in some columns: lists with their totals, titles and notes. */
function partsInColumns(book: Book, sheet: Sheet, columns: readonly number[]): Part[] {
  const parts: { list: Part["list"]; cells: CellRange }[] = [];
  const lines = linesOf(sheet, { startColumn: 0, endColumn: sheet.extent.columns - 1 });
  for (const column of columns)
    for (let row = 0; row < sheet.extent.rows; row++) {
      const cell = rangeBetween({ row, column });
      // A merged cell loses only its part of these columns.
      const { endColumn = column } = mergeAt(sheet, { row, column }) ?? {};
      if (!isFilled(sheet, { row, column }) || !columns.includes(endColumn)) continue;
      const known = parts.find(part => meetsRows(part, cell));
      if (known) {
        known.cells = around(known.cells, cell);
        continue;
      }
      const list = listAt(book, sheet, cell);
      if (meetsRows({ list, cells: cell }, cell)) parts.push({ list, cells: cell });
      else if (isAlone(lines.at(row)))
        parts.push({ list: { rows: cell, groups: cell }, cells: cell });
    }
  return parts;
}

/** Whether a sheet sums up what stands in some columns of another, among others. Lookups find what they need by themselves. */
function sumsUpColumns(home: Sheet, sheet: Sheet, columns: readonly number[]): boolean {
  const known = new Map<string, boolean>();
  // What loses all of its cells is asked about by itself.
  const holdsAny = (range: CellRange) =>
    !numbers(range.startColumn, range.endColumn).every(column => columns.includes(column)) &&
    columns.some(
      column =>
        column >= range.startColumn &&
        column <= range.endColumn &&
        placesIn({ ...usedPart(sheet, range), startColumn: column, endColumn: column }).some(
          place => isFilled(sheet, place),
        ),
    );
  return formulaCells(home).some(([, { formula = "" }]) => {
    if (!formula.includes("!")) return false;
    const lookups = callsIn(formula, /[HVX]?LOOKUP|INDEX|MATCH|OFFSET/);
    const rest = lookups.reduce((text, call) => text.replace(call.text, "0"), formula);
    return referencesIn(rest).some(
      ({ text, sheetName = home.name, range }) =>
        isSameSheet(sheetName, sheet.name) &&
        known.getOrInsertComputed(text, () => holdsAny(range)),
    );
  });
}
