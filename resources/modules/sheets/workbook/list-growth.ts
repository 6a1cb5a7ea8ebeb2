/**
 * Who is typed, pasted or filled in right beside a list belongs to it: to all that reads it, to its limits, its filter and
 * its table. Whoever turns out to be a total leaves again.
 */
import {
  lastColumn,
  rangesOverlap,
  translateFormula,
} from "../../../../main/workbook/references/index.ts";
import type { Span } from "../../../../main/workbook/references/shift.ts";
import { hasNameAlone, isAlike, patternOf } from "./alike.ts";
import { cellAt, holding, isFilled, mapCells } from "./cells.ts";
import { loadFormulas } from "./formulas.ts";
import { type List, listAt } from "./list.ts";
import { isEmpty, isPutIn, type Line, linesOf, saysWords } from "./list-lines.ts";
import { isRead, readRows } from "./list-readers.ts";
import { isNewBelowNames, isTotalBelow, listRows } from "./list-rows.ts";
import { saysTotal } from "./list-words.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  type Joining,
  layoutOf,
  type Sheet,
  withSheet,
} from "./model.ts";
import { columnsGoingOn, withEntriesCounted } from "./new-entries.ts";
import { contains, numbers, rangeBetween, widthOf } from "./ranges.ts";
import { sheetIn } from "./showings.ts";
import { shiftLines } from "./structure.ts";
import { inFormat } from "./styles.ts";

/** A workbook after a step, with its lists grown by what that has put right beside them, or less what it made a total. */
export async function withListsGrown(before: Book, after: Book): Promise<Book> {
  let book = after;
  for (const sheet of after.sheets) {
    const old = before.sheets.find(({ id }) => id === sheet.id);
    if (!old || old.cells === sheet.cells || !mayGrow(old, sheet)) continue;
    const filled = touchedRows(old, sheet);
    const touched = filled.filter(rows => !isWithinList(old, sheet, rows));
    const goesOn = filled.some(rows => columnsGoingOn(sheet, rows, old).length > 0);
    if (!touched.length && !goesOn) continue;
    await Promise.all([sheet.file.loadAll(), loadFormulas(after)]);
    const changes = touched.flatMap(rows => [
      ...tableChanges(after, old, sheet, rows),
      ...listChanges(after, old, sheet, rows),
    ]);
    for (const change of changes) book = withChange(book, sheet.id, change);
    book = await withBalances(book, old, filled);
  }
  return book;
}

/** A table has put its formulas into the rows that have joined it. */
async function withBalances(after: Book, old: Sheet, filled: readonly Span[]): Promise<Book> {
  const grown = sheetIn(after, old.id);
  const entries = filled.flatMap(rows =>
    columnsGoingOn(grown, rows, old).map(column => ({ rows, column })),
  );
  // Other sheets may show a balance, and say of which month it is.
  const others = entries.length ? after.sheets.filter(({ file }) => !file.isVast) : [];
  await Promise.all(others.map(({ file }) => file.loadAll()));
  return entries.reduce(
    (book, { rows, column }) => withEntriesCounted(book, old.id, rows, column),
    after,
  );
}

function mayGrow(old: Sheet, sheet: Sheet): boolean {
  const shifts = ({ operations }: Sheet) => operations.filter(one => "index" in one).length;
  const isShifted = shifts(old) !== shifts(sheet);
  return !isShifted && !layoutOf(sheet).protection.protected && !sheet.file.isVast;
}

/** Rows one below the other in which a step has typed, and a column of these. */
interface Touched extends Span {
  readonly column: number;
}

function touchedRows(old: Sheet, sheet: Sheet): Touched[] {
  const found: { start: number; end: number; column: number }[] = [];
  const changed = sheet.cells.keys().filter(row => old.cells.get(row) !== sheet.cells.get(row));
  for (const row of [...changed].sort((a, b) => a - b)) {
    const cells = sheet.cells.get(row) ?? [];
    const column = cells.findIndex((_, at) => isTyped(old, sheet, row, at));
    if (column < 0) continue;
    const last = found.at(-1);
    if (last?.end === row - 1) last.end = row;
    else found.push({ start: row, end: row, column });
  }
  return found;
}

function isTyped(old: Sheet, sheet: Sheet, row: number, column: number): boolean {
  const [was, is] = [old, sheet].map(one => cellAt(one, { row, column }));
  return (
    isFilled(sheet, { row, column }) && (was?.value !== is?.value || was?.formula !== is?.formula)
  );
}

/** What corrects a mark or a name, or is typed about a pupil between two others, as most is, changes no list. */
function isWithinList(old: Sheet, sheet: Sheet, { start, end, column }: Touched): boolean {
  const valueIn = (one: Sheet) => {
    const cell = cellAt(one, { row: start, column });
    return cell?.formula ? undefined : cell?.value;
  };
  const [was, is] = [valueIn(old), valueIn(sheet)];
  if (start === end && typeof was === "number" && typeof is === "number") return true;
  const columns = { startColumn: 0, endColumn: sheet.extent.columns - 1 };
  const before = linesOf(old, columns).at(start);
  const lines = linesOf(sheet, columns);
  const [above, own, below] = [start - 1, start, end + 1].map(lines.at) as [Line, Line, Line];
  // A name alone may not have counted so far.
  if (isEmpty(before) || hasNameAlone(patternOf([above]), before)) return false;
  const areAlike = (one: Line, other: Line) => isAlike(lines, patternOf([one]), other);
  const isStillPupil = (other: Line) =>
    areAlike(other, before) && areAlike(other, own) && !saysTotal(patternOf([other]), own);
  // A total may stand below the last pupil, and gets its number after its name.
  const isName = typeof was === "string" && typeof is === "string";
  const hadName = before.entries[0]?.column === below.entries[0]?.column;
  const hasPupilBelow = areAlike(own, below) && !saysTotal(patternOf([own]), below);
  const isStill =
    (hadName && hasPupilBelow && isStillPupil(below)) || (isName && isStillPupil(above));
  return (start === end && isStill) || (areAlike(above, below) && areAlike(below, above));
}

function tableChanges(book: Book, old: Sheet, sheet: Sheet, touched: Touched): Joining[] {
  const { tables, pivots, filter } = layoutOf(sheet);
  const others = [...tables, ...pivots, ...(filter ? [filter] : [])].map(({ range }) => range);
  return tables.flatMap((table): Joining[] => {
    const { range, headerRowCount, totalsRowCount } = table;
    const first = range.startRow + headerRowCount;
    const isNear = touched.start <= range.endRow + 1 && touched.end >= range.endRow;
    // What stands below the totals of a table is none of its rows.
    if (totalsRowCount || !isNear || !layoutOf(old).tables.includes(table)) return [];
    // Whoever is typed right below a table is of it.
    const read = { start: first, end: Math.max(range.endRow, touched.end), isExact: true };
    const endIn = (one: Sheet) => listRows({ lines: linesOf(one, range), read }, range.endRow).end;
    const [was, is] = [endIn(old), Math.min(endIn(sheet), Math.max(touched.end, range.endRow))];
    if (was !== range.endRow) return [];
    const columns = { start: range.startColumn, end: range.endColumn };
    const rows = { ...range, startRow: range.endRow + 1, endRow: is };
    if (is > was && !others.some(other => rangesOverlap(other, rows))) {
      const pupils = { ...range, startRow: first };
      const { startRow } = readRows(book, old, pupils, "endRow") ?? pupils;
      return [{ kind: "take-rows", index: was + 1, count: is - was, first: startRow, columns }];
    }
    return is === was - 1 && is >= first && isTotal(sheet, rows, was)
      ? [{ kind: "give-rows", index: was, count: 1, first, columns }]
      : [];
  });
}

const isTotal = (sheet: Sheet, columns: CellRange, row: number) =>
  isTotalBelow(linesOf(sheet, columns), row);

/** What reads a list reads those too who are filled in at its end, or at its beginning in a row that was put in there. */
function listChanges(book: Book, old: Sheet, sheet: Sheet, touched: Touched): Joining[] {
  const { start, end, column } = touched;
  const above = nearestFilled(old, start - 1, column);
  const [was, is] = [old, sheet].map(
    one => above && settledRows(book, one, listAt(book, one, rangeBetween(above)).rows),
  );
  const read = was && readRows(book, old, was, "endRow");
  if (read && is?.startRow === was.startRow) {
    // A formula alone may be a total, whose result is not there yet.
    const isWritten = linesOf(sheet, is)
      .at(start)
      .entries.some(({ formula }) => !formula);
    if (was.endRow < start && is.endRow >= start && isWritten) {
      // Of several rows, a lower one may have been filled in first.
      const wasNamed = nearestFilled(old, start, column);
      const mayFollow = (row: number) =>
        isPutIn(sheet, row) || (!!wasNamed && !isRead(book, old, row, was));
      let last = Math.min(is.endRow, end);
      while (last < is.endRow && mayFollow(last + 1)) last++;
      return [changeOf(old, "take-rows", was.endRow + 1, last - was.endRow, read)];
    }
    if (was.endRow === start && is.endRow === start - 1 && isTotal(sheet, was, start))
      return [changeOf(old, "give-rows", start, 1, read)];
  }
  const below = nearestFilled(old, end + 1, column);
  const [had, has] = [old, sheet].map(one => below && listWith(book, one, below));
  if (!had || !has) return [];
  // Whoever types above a list without headings may be giving it some.
  const isHeaded = has.headings !== undefined || isNewBelowNames(linesOf(sheet, had.rows), start);
  if (!isHeaded) return [];
  const first = Math.max(has.rows.startRow, start);
  // Only the headings hold a list together in which a column is still empty.
  const { startColumn, endColumn } = has.rows;
  const rows = { ...had.rows, startColumn, endColumn };
  const readBelow = first <= end && readRows(book, old, rows, "startRow", end + 1);
  return readBelow ? [changeOf(old, "take-rows", first, end - first + 1, readBelow)] : [];
}

/** The rows of a list without names at its end that stand alone so far, and are not read: notes begin like that too. */
function settledRows(book: Book, sheet: Sheet, rows: CellRange): CellRange {
  const lines = linesOf(sheet, rows);
  const isOpen = (row: number) =>
    lines.at(row).entries.length === 1 &&
    saysWords(lines.at(row)) &&
    !isPutIn(sheet, row) &&
    !isRead(book, sheet, row, rows);
  let { endRow } = rows;
  while (endRow > rows.startRow && isOpen(endRow)) endRow--;
  return widthOf(rows) > 1 ? { ...rows, endRow } : rows;
}

/** The list of a pupil; nothing for a heading or a total. */
function listWith(book: Book, sheet: Sheet, place: CellPosition): List | undefined {
  const list = listAt(book, sheet, rangeBetween(place));
  return contains(list.rows, place) ? list : undefined;
}

/** Colours and limits may reach over the empty columns beside a list. */
function changeOf(
  sheet: Sheet,
  kind: Joining["kind"],
  index: number,
  count: number,
  list: CellRange,
): Joining {
  const { columns } = sheet.extent;
  const isFree = (column: number) =>
    numbers(list.startRow, list.endRow).every(row => !isFilled(sheet, { row, column }));
  let [start, end] = [list.startColumn, list.endColumn];
  while (start > 0 && isFree(start - 1)) start--;
  while (end < columns && isFree(end + 1)) end++;
  return {
    ...{ kind, index, count, first: list.startRow },
    columns: { start, end: end < columns ? end : lastColumn },
  };
}

function nearestFilled(sheet: Sheet, row: number, column: number): CellPosition | undefined {
  if (row < 0) return undefined;
  const columns = numbers(0, sheet.extent.columns - 1).filter(at =>
    isFilled(sheet, { row, column: at }),
  );
  const nearest = columns.sort((a, b) => Math.abs(a - column) - Math.abs(b - column))[0];
  return nearest === undefined ? undefined : { row, column: nearest };
}

/** The rows that join take the formats of the pupils beside them, where they have none. */
function withChange(book: Book, sheetId: string, change: Joining): Book {
  const now = (of: Book) => of.sheets.find(({ id }) => id === sheetId) as Sheet;
  const { index, count, first, columns } = change;
  const shifted = shiftLines(book, now(book), change);
  const rows = rangeBetween(
    { row: index, column: columns.start },
    { row: index + count - 1, column: columns.end },
  );
  if (change.kind === "give-rows")
    return withSheet(shifted, withoutTaken(now(book), now(shifted), rows));
  const like = index < first ? first : index - 1;
  const formatted = mapCells(now(shifted), rows, (cell, { column }) => {
    const model = cellAt(now(shifted), { row: like, column });
    const isPlain = !cell.styleIndex && !cell.delta;
    return isPlain && (model?.styleIndex || model?.delta)
      ? inFormat(shifted, cell, model)
      : undefined;
  });
  return withSheet(shifted, formatted);
}

/** A total keeps none of the formulas that a table has filled into its row. */
function withoutTaken(old: Sheet, sheet: Sheet, rows: CellRange): Sheet {
  const last = old.operations.findLast(one => "index" in one);
  const isTaken = last?.kind === "take-rows" && last.index + last.count - 1 === rows.endRow;
  if (!isTaken) return sheet;
  return mapCells(sheet, rows, (cell, place) => {
    const above = cellAt(old, { ...place, row: place.row - 1 })?.formula;
    const own = cellAt(old, place)?.formula;
    const isOfPupil = !!above && !!own && translateFormula(above, 1, 0) === own;
    return isOfPupil ? holding(cell, { value: null }) : undefined;
  });
}
