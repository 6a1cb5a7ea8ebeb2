/** Inserting, deleting and moving rows and columns, with all that names their cells. */
import {
  type AxisShift,
  describeShift,
  shiftFormulaReferences,
  shiftIndex,
} from "../../../../main/workbook/references/index.ts";
import type { Axis } from "../../../../main/workbook/references/reference.ts";
import { type Span, shiftedIndex, spanOf } from "../../../../main/workbook/references/shift.ts";
import {
  cellAt,
  cellOrBlank,
  holding,
  isFilled,
  mapCells,
  type PlacedCell,
  rowOf,
  rowsInUse,
  withCells,
} from "./cells.ts";
import { type FormulaUser, nameOfUser } from "./formula-users.ts";
import { mapFormulas } from "./formulas.ts";
import { changeLines, recorded } from "./lines.ts";
import { beginsList, tableJoinedAt } from "./lists/list.ts";
import { columnsGoingOn, withEntriesCounted } from "./lists/new-entries.ts";
import { withMarksFollowing } from "./lists/own-marks.ts";
import { closedOver } from "./lists/removed-rows.ts";
import { columnsOfPlaces, withRunningKept } from "./lists/running.ts";
import { sheetIn } from "./lists/showings.ts";
import { withLookupsFollowing } from "./lookup-columns.ts";
import { withoutLostCells } from "./lost-cells.ts";
import {
  type Book,
  type Cell,
  type CellPosition,
  type Line,
  layoutOf,
  movesNothing,
  type Row,
  type Sheet,
  type SheetOperation,
  withSheet,
} from "./model.ts";
import { numbers, rangeAt, startOf } from "./ranges.ts";
import { shiftedLayout, unlessInUse } from "./shifted-layout.ts";
import { deltaOf, inFormat } from "./styles.ts";
import { withTableFormulas } from "./table-formulas.ts";
import { refusal } from "./texts.ts";
import { requireUnprotected } from "./writing.ts";

export type Shifting = Extract<SheetOperation, { index: number }>;

const MOST_LINES = 10_000;
/** A save takes few more steps at once. */
const MOST_RUNS = 300;

/**
 * Does one after the other. A row that is put in between two pupils belongs to their list, and anywhere in a table to
 * that; one at the edge of a list joins it when it is filled in. Needs all of the sheet, and the formulas of every sheet,
 * loaded.
 */
export function shiftLines(book: Book, sheet: Sheet, ...asked: Shifting[]): Book {
  requireUnprotected(sheet);
  const operations = asked.map(operation =>
    operation.kind === "insert-rows"
      ? { ...operation, joins: tableJoinedAt(sheet, operation.index) }
      : operation,
  );
  const shifts = operations.map(operation => describeShift({ ...operation, sheetId: sheet.id }));
  const isAcross = shifts.some(({ axis }) => axis === "column");
  const ready = isAcross ? withLookupsFollowing(book, sheet, shifts) : withSheet(book, sheet);
  const own = sheetIn(ready, sheet.id);
  const shifted = withHeadingShown(
    operations.reduce((now, operation) => shiftedSheet(ready, now, operation), own),
  );
  const followed = mapFormulas(withSheet(ready, shifted), (formula, home, user) => {
    const isOwn = home?.id === sheet.id;
    // Its own rules have moved with the layout.
    if (isOwn && (user.kind === "rule" || user.kind === "validation")) return formula;
    const row = isOwn && !user.kind ? user.row : undefined;
    const scope = { sheetName: sheet.name, qualifiedOnly: !isOwn, row };
    return unlessInUse(
      () => shifts.reduce((now, shift) => shiftFormulaReferences(now, shift, scope), formula),
      () => nameBefore(user, home, sheet, shifts),
    );
  });
  const [only] = operations;
  const bringsRows = only?.kind === "insert-rows" || only?.kind === "take-rows";
  const grown = followed.sheets.find(({ id }) => id === sheet.id);
  const after =
    bringsRows && grown ? withNewRows(followed, withTableFormulas(grown, only), only) : followed;
  if (isAcross) return after;
  const rowAfter = (row: number) => shiftedIndex(row, shifts);
  const { swap } = shifts[0] ?? {};
  const moved = swap ? { start: swap.first.start, end: swap.second.end } : undefined;
  const running = moved ? columnsOfPlaces(own, moved) : [];
  const moves = new Map(
    moved && numbers(moved.start, moved.end).map(row => [row, rowAfter(row)] as const),
  );
  const kept = running.length ? withRunningKept(ready, after, sheet.id, moves, running) : after;
  return withMarksFollowing(ready, kept, sheet.id, place => {
    if (moves.has(place.row) && running.includes(place.column)) return place;
    const row = rowAfter(place.row);
    return row === null ? null : { ...place, row };
  });
}

/** The balances and numbers below rows that are put in count on from those that a table has given them. */
function withNewRows(book: Book, sheet: Sheet, { kind, index, count }: Shifting): Book {
  const rows = { start: index, end: index + count - 1 };
  const columns = kind === "insert-rows" ? columnsGoingOn(sheet, rows) : [];
  return columns.reduce(
    (now, column) => withEntriesCounted(now, sheet.id, rows, column),
    withSheet(book, sheet),
  );
}

/** Where the headings of a filter are deleted, the row below takes their place, which no filter hides. */
function withHeadingShown(sheet: Sheet): Sheet {
  const { filter, rows } = layoutOf(sheet);
  const start = filter?.range.startRow;
  if (start === undefined || !rows.get(start)?.hidden) return sheet;
  return changeLines(sheet, { kind: "set-rows-hidden", start, end: start, hidden: false });
}

/** A sheet with its cells and its layout moved. The formulas of cells still read as they did. */
function shiftedSheet(book: Book, sheet: Sheet, operation: Shifting): Sheet {
  if (operation.count > MOST_LINES && !movesNothing(operation)) throw refusal("tooLarge");
  const shift = describeShift({ ...operation, sheetId: sheet.id });
  const kept = shift.deleted ? withMergesKept(book, sheet, shift.axis, shift.deleted) : sheet;
  const own = shiftedLayout(layoutOf(sheet), shift, sheet.name);
  const cells = movesNothing(operation) ? undefined : shiftedCells(kept, shift);
  const moved = recordedShift({ ...kept, ...cells, own }, operation);
  if (!operation.kind.startsWith("insert")) return moved;
  const { index, count, kind } = operation;
  const isFirst = kind === "insert-rows" && beginsList(book, sheet, index);
  return likeNeighbours(book, moved, operation, isFirst ? index + count : index - 1);
}

/** A merged cell whose first rows or columns go still says what it said. */
function withMergesKept(book: Book, sheet: Sheet, axis: Axis, gone: Span): Sheet {
  const cells = layoutOf(sheet).merges.flatMap((merge): PlacedCell[] => {
    const { start, end } = spanOf(merge, axis);
    const from = startOf(merge);
    const cell = cellAt(sheet, from);
    const losesFirst = start >= gone.start && start <= gone.end && end > gone.end;
    if (!cell || !losesFirst || !isFilled(sheet, from)) return [];
    const to = { ...from, [axis]: gone.end + 1 };
    return [[to, inFormat(book, holding(cellOrBlank(sheet, to), cell), cell)]];
  });
  return withCells(sheet, cells);
}

/** Rows that a list takes one by one are one step of a save: else each pupil would take it longer than the one before. */
function recordedShift(sheet: Sheet, operation: Shifting): Sheet {
  const last = sheet.operations.at(-1);
  const goesOn =
    operation.kind === "take-rows" &&
    last?.kind === "take-rows" &&
    last.index + last.count === operation.index &&
    last.first === operation.first &&
    last.columns.start === operation.columns.start;
  if (!goesOn) return recorded(sheet, operation);
  const both = { ...last, count: last.count + operation.count };
  return { ...sheet, operations: [...sheet.operations.slice(0, -1), both] };
}

/** Deletes those of some rows or columns that the user sees. */
export function removeLines(book: Book, sheet: Sheet, axis: Axis, { start, end }: Span): Book {
  const runs: { index: number; count: number }[] = [];
  for (const index of shownLines(sheet, axis, { start, end })) {
    const last = runs.at(-1);
    if (last && last.index + last.count === index) last.count++;
    else runs.push({ index, count: 1 });
  }
  if (!runs.length) throw refusal("hiddenRows");
  if (runs.length > MOST_RUNS) throw refusal("tooLarge");
  const kind = axis === "row" ? "remove-rows" : "remove-cols";
  // From the last on, as what is deleted does not move those before it.
  const operations = runs.reverse().map(run => ({ kind, ...run }) as const);
  const shifts = operations.map(operation => describeShift({ ...operation, sheetId: sheet.id }));
  const closed = axis === "row" ? runs.reduce(closedOver, sheet) : sheet;
  const left = withoutLostCells(withSheet(book, closed), closed, shifts);
  return shiftLines(left, sheetIn(left, sheet.id), ...operations);
}

/** Of some rows or columns, those that are not hidden. */
export function shownLines(sheet: Sheet, axis: Axis, { start, end }: Span): number[] {
  const lines = layoutOf(sheet)[axis === "row" ? "rows" : "columns"];
  return numbers(start, end).filter(index => !lines.get(index)?.hidden);
}

/** What reads cells of the shifted workbook, by the place that the user still sees. */
function nameBefore(
  user: FormulaUser,
  home: Sheet | undefined,
  sheet: Sheet,
  shifts: readonly AxisShift[],
): string {
  if (home?.id !== sheet.id) return nameOfUser(home, user);
  const placeBefore = (place: CellPosition) => {
    const before = { row: place.row, column: place.column };
    for (const { axis, ...shift } of shifts.toReversed())
      if (shift.deleted && before[axis] >= shift.deleted.start) before[axis] -= shift.delta;
    return before;
  };
  if (!user.kind) return nameOfUser(undefined, placeBefore(user));
  // A drawing may have stood in what is deleted.
  const place = user.kind === "chart" || !user.place ? undefined : placeBefore(user.place);
  return nameOfUser(undefined, { ...user, place });
}

function shiftedCells(sheet: Sheet, shift: AxisShift): Pick<Sheet, "cells" | "shifted" | "extent"> {
  const cells = new Map<number, Row>();
  for (const row of rowsInUse(sheet)) {
    const line = rowOf(sheet, row);
    const to = shift.axis === "row" ? shiftIndex(row, shift) : row;
    if (to !== null) cells.set(to, shift.axis === "row" ? line : shiftedRow(line, shift));
  }
  const side = shift.axis === "row" ? "rows" : "columns";
  const reach = shift.swap
    ? Math.max(sheet.extent[side], shift.swap.second.end + 1)
    : sheet.extent[side] + Math.max(shift.delta, 0);
  return { cells, shifted: true, extent: { ...sheet.extent, [side]: reach } };
}

function shiftedRow(line: Row, shift: AxisShift): Row {
  const moved: (Cell | undefined)[] = [];
  line.forEach((cell, column) => {
    const to = shiftIndex(column, shift);
    if (to !== null) moved[to] = cell;
  });
  return moved;
}

/**
 * New rows take the format of the one above them, where that is no heading, and new columns the format and width of the
 * one to their left.
 */
function likeNeighbours(book: Book, sheet: Sheet, operation: Shifting, like: number): Sheet {
  const { kind, index, count } = operation;
  const isRows = kind === "insert-rows";
  const { rows, columns } = sheet.extent;
  const range = isRows
    ? rangeAt({ row: index, column: 0 }, count, columns)
    : rangeAt({ row: 0, column: index }, rows, count);
  const formatted = mapCells(sheet, range, (cell, place) => {
    const model = cellAt(sheet, { ...place, [isRows ? "row" : "column"]: like });
    return model?.styleIndex || model?.delta ? inFormat(book, cell, model) : undefined;
  });
  const line = isRows ? undefined : layoutOf(sheet).columns.get(index - 1);
  return line
    ? likeColumn(book, formatted, line, { start: index, end: index + count - 1 })
    : formatted;
}

function likeColumn(book: Book, sheet: Sheet, line: Line, span: Span): Sheet {
  const { size, hidden } = line;
  const style = deltaOf(book, line);
  const operations = [
    size ? ({ kind: "set-col-size", ...span, size } as const) : [],
    Object.keys(style).length ? ({ kind: "set-col-style", ...span, style } as const) : [],
    // In the file they would hide with the columns around them.
    hidden ? ({ kind: "set-cols-hidden", ...span, hidden: false } as const) : [],
  ];
  return operations.flat().reduce(changeLines, sheet);
}
