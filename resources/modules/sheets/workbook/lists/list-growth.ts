/** What is typed, pasted or filled beside a list or between its rows: whether it joins, and which formulas it gets. */
import { cellAt, holding, isFilled, mapCells, usedPart, valueAt } from "../cells.ts";
import { loadFormulas } from "../formulas.ts";
import { type Book, type Joining, layoutOf, type Sheet, withSheet } from "../model.ts";
import { numbers } from "../ranges.ts";
import { shiftLines } from "../structure.ts";
import { inFormatIfPlain } from "../styles.ts";
import { withColumnsCounted } from "./counted-columns.ts";
import { isNew, joiningRows, type Typed } from "./joining-rows.ts";
import { withEntriesCounted } from "./new-entries.ts";
import { areAlike, filledFrom, formulaAt, goesOn } from "./removed-rows.ts";
import { withRowFormulas } from "./row-formulas.ts";
import { sheetIn } from "./showings.ts";

/** A workbook after a step, with its lists grown by what that has put right beside them. */
export async function withListsGrown(before: Book, after: Book): Promise<Book> {
  let book = after;
  for (const sheet of after.sheets) {
    const old = before.sheets.find(({ id }) => id === sheet.id);
    if (!old || old.cells === sheet.cells || !mayGrow(old, sheet)) continue;
    const typed = typedRows(old, sheet);
    if (!typed.length) continue;
    await Promise.all([sheet.file.loadAll(), loadFormulas(after)]);
    for (const rows of typed)
      book = withRowsJoined(book, { ...rows, sheet: sheetIn(book, sheet.id) });
  }
  return book;
}

function mayGrow(old: Sheet, sheet: Sheet): boolean {
  const shifts = ({ operations }: Sheet) => operations.filter(one => "index" in one).length;
  const isShifted = shifts(old) !== shifts(sheet);
  return !isShifted && !layoutOf(sheet).protection.protected && !sheet.file.isVast;
}

/** What corrects a mark or a name changes no list. */
function typedRows(old: Sheet, sheet: Sheet): Typed[] {
  const found: { old: Sheet; sheet: Sheet; start: number; end: number }[] = [];
  const isTyped = (row: number, column: number) =>
    isNew({ old, sheet, start: row, end: row }, row, column) ||
    formulaAt(old, row, column) !== formulaAt(sheet, row, column);
  const changed = sheet.cells.keys().filter(row => old.cells.get(row) !== sheet.cells.get(row));
  for (const row of [...changed].sort((a, b) => a - b)) {
    if (!numbers(0, sheet.extent.columns - 1).some(column => isTyped(row, column))) continue;
    const last = found.at(-1);
    if (last?.end === row - 1) last.end = row;
    else found.push({ old, sheet, start: row, end: row });
  }
  return found;
}

function withRowsJoined(after: Book, typed: Typed): Book {
  const { id } = typed.sheet;
  const joining = joiningRows(after, typed);
  const joined = joining.reduce((book, change) => withChange(book, id, change), after);
  const counted = withColumnsCounted(joined, typed);
  const filled = withRowFormulas(counted, typed, joining);
  // What the formulas work out may be summed up below.
  const more =
    joining.length || filled === counted
      ? []
      : joiningRows(filled, { ...typed, sheet: sheetIn(filled, id) });
  const summed = more.reduce((book, change) => withChange(book, id, change), filled);
  return withStepsCounted(summed, { ...typed, sheet: sheetIn(summed, id) });
}

/** Where a column goes on from row to row, what stands below new steps of it goes on from them. */
function withStepsCounted(after: Book, typed: Typed): Book {
  const { sheet, start, end } = typed;
  /** A heading or a subtotal in such a column is no step of it. */
  const isStep = (row: number, column: number) =>
    isNew(typed, row, column) &&
    (formulaAt(sheet, row, column)
      ? goesOn(sheet, row, column, filledFrom(sheet, { row, column }, -1))
      : typeof valueAt(sheet, { row, column }) === "number");
  return numbers(0, sheet.extent.columns - 1).reduce((book, column) => {
    const rows = numbers(start, end).filter(row => isFilled(sheet, { row, column }));
    const [first = -1, last = first] = [rows[0], rows.at(-1)];
    return rows.length && rows.every(row => isStep(row, column))
      ? withEntriesCounted(book, sheet.id, { start: first, end: last }, column)
      : book;
  }, after);
}

/** Rows that join take the formats of those beside them, where they have none; a total keeps no formula of the list. */
function withChange(book: Book, id: string, change: Joining): Book {
  const { kind, index, count, first, columns } = change;
  const shifted = shiftLines(book, sheetIn(book, id), change);
  const sheet = sheetIn(shifted, id);
  const rows = { startRow: index, endRow: index + count - 1 };
  const range = { ...rows, startColumn: columns.start, endColumn: columns.end };
  const like = index < first ? first : index - 1;
  const changed = mapCells(sheet, usedPart(sheet, range), (cell, { row, column }) => {
    if (kind === "give-rows")
      return areAlike(sheet, column, row - 1, row) ? holding(cell, { value: null }) : undefined;
    const model = cellAt(sheet, { row: like, column });
    const formatted = inFormatIfPlain(shifted, cell, model);
    return formatted === cell ? undefined : formatted;
  });
  return withSheet(shifted, changed);
}
