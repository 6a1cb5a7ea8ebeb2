/**
 * What rows that are deleted leave to the formulas that read them. A cash book goes on as if the entry had never been
 * there, and another sheet keeps the line of a pupil who has left. Whatever else reads them stops the deletion.
 */
import { replaceReferences } from "../../../../main/workbook/references/formula.ts";
import { translateFormula } from "../../../../main/workbook/references/index.ts";
import {
  cellAt,
  changedFormulas,
  formulaCells,
  holding,
  mapCells,
  type PlacedCell,
  withCells,
} from "./cells.ts";
import { asksForTime } from "./formulas.ts";
import { type Book, type Cell, type CellValue, type Sheet, withSheet } from "./model.ts";
import { numbers, rangeAt } from "./ranges.ts";
import { type Read, readingRows, readsOf } from "./rows-read.ts";
import { refusal } from "./texts.ts";

/** Rows that are deleted together, by their places before that. */
export interface Gap {
  readonly index: number;
  readonly count: number;
}

/** So many rows below a gap are asked whether they count up to it: some look a year back. */
const REACH = 12;

/** Prepares a workbook for the loss of some rows, the last of them first. They are still there. */
export function leavingRows(book: Book, sheet: Sheet, gaps: readonly Gap[]): Book {
  const goingOn = gaps.reduce(readingOver, sheet);
  const others = book.sheets
    .filter(({ id }) => id !== sheet.id)
    .map(other => keepingLines(book, other, sheet, gaps));
  const kept = [goingOn, ...others].reduce(withSheet, book);
  return gaps.reduce((now, gap) => closingEarlier(now, sheet, gap), kept);
}

const lastOf = ({ index, count }: Gap) => index + count - 1;
const isIn = (gap: Gap, row: number) => row >= gap.index && row < gap.index + gap.count;

export const formulaAt = (sheet: Sheet, row: number, column: number) =>
  row < 0 ? undefined : cellAt(sheet, { row, column })?.formula;

/** Whether two cells of a column hold one formula but for their rows. */
export function areAlike(sheet: Sheet, column: number, above: number, below: number): boolean {
  const [one, other] = [formulaAt(sheet, above, column), formulaAt(sheet, below, column)];
  return !!one && !!other && translateFormula(one, below - above, 0) === other;
}

/** The rows below a gap read the one above it, where they are like those that go. */
function readingOver(sheet: Sheet, gap: Gap): Sheet {
  const { index, count } = gap;
  const below = rangeAt({ row: index + count, column: 0 }, REACH, sheet.extent.columns);
  return mapCells(sheet, below, (cell, { row, column }) => {
    const { formula, value } = cell;
    if (
      !formula ||
      cell.arraySize ||
      !readsOf(formula, sheet, sheet).some(read => isIn(gap, read.row.index))
    )
      return undefined;
    const isLike =
      areAlike(sheet, column, row - count, row) || areAlike(sheet, column, index - 1, row);
    const next: string | undefined = isLike
      ? readingRows(formula, sheet, sheet, ({ row }) =>
          isIn(gap, row.index) && !row.fixed ? row.index - count : undefined,
        )
      : becomingFirst(sheet, column, gap);
    return next ? holding(cell, { value, formula: next }) : undefined;
  });
}

/**
 * Where the first entry of a running column goes, the next begins it in the same way: with what was there before, or with
 * nothing.
 */
function becomingFirst(sheet: Sheet, column: number, { index, count }: Gap): string | undefined {
  const next = index + count;
  const [first, formula] = [formulaAt(sheet, index, column), formulaAt(sheet, next, column)];
  if (!first || !formula || !areAlike(sheet, column, next, next + 1)) return undefined;
  const reads = readsOf(formula, sheet, sheet);
  const fromAbove = reads.filter(({ row }) => row.index === next - 1);
  /** Which numbers of its own row a formula takes; that there is a text may be asked by some and not by others. */
  const ownOf = (all: readonly Read[], own: number) => {
    const isText = (column: number) =>
      typeof cellAt(sheet, { row: own, column })?.value === "string";
    const taken = all.filter(read => read.row.index === own && !isText(Number(read.columns)));
    return [...new Set(taken.map(read => read.columns))].sort().join();
  };
  const own = ownOf(reads, next);
  const isRunning = fromAbove.length > 0 && fromAbove.every(read => read.columns === `${column}`);
  if (!isRunning || !own || own !== ownOf(readsOf(first, sheet, sheet), index)) return undefined;
  return readingRows(first, sheet, sheet, ({ row }) =>
    row.index === index && !row.fixed ? next : undefined,
  );
}

/** Lines of another sheet that name the pupils of this one keep what they show of those who go. */
function keepingLines(book: Book, other: Sheet, sheet: Sheet, gaps: readonly Gap[]): Sheet {
  const formulas = formulaCells(other).filter(
    ([, { formula, arraySize }]) => formula?.includes("!") && !arraySize,
  );
  const all = new Set(formulas.map(([, { formula }]) => formula));
  const kept = formulas.flatMap(([place, cell]): PlacedCell[] => {
    const { formula = "" } = cell;
    const reads = readsOf(formula, other, sheet);
    const row = reads[0]?.row.index ?? -1;
    const isLine =
      gaps.some(gap => isIn(gap, row)) &&
      reads.every(read => read.row.index === row && isOfList(sheet, read)) &&
      readsOnly(formula, reads.length) &&
      [row - 1, row + 1].some(next => all.has(readingRows(formula, other, sheet, () => next)));
    return isLine ? [[place, holding(cell, { value: shownBy(book, sheet, cell, reads) })]] : [];
  });
  return withCells(other, kept);
}

/** Whether what is read was typed, or worked out as for the next pupil: no average of the class, nor its highest mark. */
function isOfList(sheet: Sheet, { row: { index }, columns }: Read): boolean {
  const column = Number.parseInt(columns, 10);
  return (
    !formulaAt(sheet, index, column) ||
    areAlike(sheet, column, index - 1, index) ||
    areAlike(sheet, column, index, index + 1)
  );
}

/** Whether a formula has only so many references, and asks for nothing else that may change. */
function readsOnly(formula: string, count: number): boolean {
  let found = 0;
  const rest = replaceReferences(formula, () => {
    found++;
    return "";
  }).replace(/"[^"]*"|[\p{L}\p{N}_.]+\(|\b(?:TRUE|FALSE)\b/giu, "");
  return found === count && !/[\p{L}_[#]/u.test(rest) && !asksForTime(formula);
}

/** What a cell shows of a row that goes, also right after that was typed there. */
export function shownBy(book: Book, sheet: Sheet, cell: Cell, reads: readonly Read[]): CellValue {
  const [{ row, columns }] = reads as [Read];
  const source = cellAt(sheet, { row: row.index, column: Number(columns) });
  const isPlain = replaceReferences(cell.formula ?? "", () => "") === "";
  if (isPlain && source?.value && !source.formula) return source.value;
  if (book.isCalculated) return cell.value;
  throw refusal("loading");
}

/** Where the last entry of a running column goes, what reads it as the closing balance reads the one before. */
function closingEarlier(book: Book, sheet: Sheet, gap: Gap): Book {
  const last = lastOf(gap);
  const runsTo = (column: number) =>
    areAlike(sheet, column, gap.index - 1, gap.index) &&
    !areAlike(sheet, column, last, last + 1) &&
    numbers(gap.index, last).every(row =>
      readsOf(formulaAt(sheet, row, column) ?? "", sheet, sheet).some(
        read => read.row.index === row - 1 && read.columns === `${column}`,
      ),
    );
  const ending = new Set(
    numbers(0, sheet.extent.columns - 1)
      .filter(runsTo)
      .map(String),
  );
  if (!ending.size) return book;
  const reading = (home: Sheet) =>
    changedFormulas(home, formula =>
      readingRows(formula, home, sheet, ({ row, columns }) =>
        row.index === last && ending.has(columns) ? gap.index - 1 : undefined,
      ),
    );
  return { ...book, sheets: book.sheets.map(home => withCells(home, reading(home))) };
}
