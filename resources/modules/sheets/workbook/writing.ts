/** Writing into cells as a user does: where she may, and what the cell takes. */
import {
  cellRef,
  lastColumn,
  lastRow,
  mapReferences,
  rangeRef,
  rangesOverlap,
  translateFormula,
} from "../../../../main/workbook/references/index.ts";
import { parseReference } from "../../../../main/workbook/references/reference.ts";
import type { Span } from "../../../../main/workbook/references/shift.ts";
import type { TableNames } from "../../../../main/workbook/references/table-cells.ts";
import {
  arraysOf,
  cellAt,
  cellOrBlank,
  coversIn,
  holding,
  isFilled,
  isFilteredOut,
  mapShown,
  usedPart,
  withCells,
} from "./cells.ts";
import { tablesLeft, withTablesCopied } from "./copied-tables.ts";
import { withListCopied } from "./lists/copied-list.ts";
import {
  type Book,
  type Cell,
  type CellPosition,
  type CellRange,
  type Content,
  layoutOf,
  type Sheet,
} from "./model.ts";
import {
  around,
  contains,
  numbers,
  parseArea,
  placesIn,
  rangeBetween,
  sizeOf,
  startOf,
  widthOf,
} from "./ranges.ts";
import { seriesOf } from "./series.ts";
import { inFormat, styleAt } from "./styles.ts";
import { refusal } from "./texts.ts";
import { typedCell } from "./typed-cell.ts";
import { requireValid } from "./validation.ts";

export function requireUnprotected(sheet: Sheet): void {
  if (layoutOf(sheet).protection.protected) throw refusal("protected");
}

export function requireWritable(book: Book, sheet: Sheet, range: CellRange): void {
  const { pivots, protection, editableRanges } = layoutOf(sheet);
  if (pivots.some(pivot => rangesOverlap(pivot.range, range))) throw refusal("inPivot");
  const isCut = (array: CellRange) =>
    rangesOverlap(array, range) && sizeOf(around(array, range)) > sizeOf(range);
  const cut = arraysOf(sheet).find(isCut);
  if (cut) throw refusal("inArray", rangeRef(cut));
  if (!protection.protected) return;
  const open = editableRanges
    .filter(({ hasPassword }) => !hasPassword)
    .flatMap(({ sqref }) => sqref.split(" ").flatMap(ref => parseArea(ref)?.range ?? []));
  const isOpen = (place: CellPosition) =>
    styleAt(book, sheet, place).unlocked || open.some(area => contains(area, place));
  if (!placesIn(usedPart(sheet, range)).every(isOpen)) throw refusal("protected");
}

/** Types into a cell. Refuses what its validation does, and any cell out of sight. */
export function typeInto(book: Book, sheet: Sheet, place: CellPosition, input: string): Sheet {
  requireWritable(book, sheet, rangeBetween(place));
  const cell = typedCell(book, sheet, place, input);
  const obstacle = obstaclesIn(sheet, rangeBetween(place))(place, cell);
  if (obstacle) throw obstacle;
  requireValid(book, sheet, place, cell);
  return withCells(sheet, [[place, cell]]);
}

/** Cells that were copied, row by row. */
export interface Block {
  readonly cells: readonly (readonly Cell[])[];
  /** The rows and the columns in which they stood. */
  readonly rows: readonly number[];
  readonly columns: readonly number[];
  /** Whether each of them was hidden. */
  readonly hiddenRows: readonly boolean[];
  readonly hiddenColumns: readonly boolean[];
  /** Which of the rows are the pupils of a class that was copied with its headings. */
  readonly pupils?: Span | undefined;
  /** The tables that were copied whole, with their places counted from the first cell. */
  readonly tables?: readonly TableNames[] | undefined;
}

/** The cells of a range, without the rows that a filter hides. */
export function blockOf(sheet: Sheet, range: CellRange): Block {
  const rows = numbers(range.startRow, range.endRow).filter(row => !isFilteredOut(sheet, row));
  const columns = numbers(range.startColumn, range.endColumn);
  const cells = rows.map(row => columns.map(column => cellOrBlank(sheet, { row, column })));
  const layout = layoutOf(sheet);
  return {
    ...{ cells, rows, columns },
    hiddenRows: rows.map(row => !!layout.rows.get(row)?.hidden),
    hiddenColumns: columns.map(column => !!layout.columns.get(column)?.hidden),
  };
}

/**
 * Repeats a block over the rows of a range that a filter shows. Its formulas follow, unless the block has been moved.
 * One value and what is filled pass over the cells that the user does not see; a larger block is refused where it would
 * change one.
 */
export function putBlock(
  book: Book,
  sheet: Sheet,
  { cells, rows, columns, hiddenRows, hiddenColumns, pupils, tables = [] }: Block,
  range: CellRange,
  what: "all" | "values" | "moved" | "filled" = "all",
): Sheet {
  requireWritable(book, sheet, range);
  const keepsFormat = what === "values" || layoutOf(sheet).protection.protected;
  const obstacleAt = obstaclesIn(sheet, range);
  const list = pupils && {
    startRow: rows[pupils.start] ?? 0,
    startColumn: columns[0] ?? 0,
    endRow: rows[pupils.end] ?? 0,
    endColumn: columns.at(-1) ?? 0,
  };
  const copied = (formula: string, down: number, right: number) =>
    formulaCopied(list ? withListCopied(formula, list, down, right) : formula, down, right);
  const left = tablesLeft(sheet, tables, startOf(range));
  return mapShown(sheet, range, (old, place, line) => {
    const [y, x] = [line % rows.length, (place.column - range.startColumn) % columns.length];
    const from = { row: rows[y] ?? 0, column: columns[x] ?? 0 };
    const source = cells[y]?.[x] ?? { value: null };
    const formula =
      what !== "moved" && source.formula
        ? withTablesCopied(
            copied(source.formula, place.row - from.row, place.column - from.column),
            left,
            { row: place.row - y, column: place.column - x },
            place.row,
          )
        : source.formula;
    const cell = holding(old, what === "values" ? { value: source.value } : { ...source, formula });
    const obstacle = obstacleAt(place, cell, {
      row: hiddenRows[y] ? from.row : undefined,
      column: hiddenColumns[x] ? from.column : undefined,
    });
    if (obstacle && (what === "filled" || rows.length * columns.length === 1)) return undefined;
    if (obstacle) throw obstacle;
    requireValid(book, sheet, place, cell);
    return keepsFormat ? cell : inFormat(book, cell, source);
  });
}

/** Whether two cells say the same, be the results of their formulas what they may. */
export function holdSame(one?: Content, other?: Content): boolean {
  const words = (content?: Content) => content?.formula ?? content?.value ?? null;
  return !!one?.formula === !!other?.formula && words(one) === words(other);
}

/**
 * Tells for the cells of a range why one does not take other content: the user would not see it change. `from`: the row
 * and the column that the content comes from, as far as they are hidden.
 */
export function obstaclesIn(
  sheet: Sheet,
  range: CellRange,
): (
  place: CellPosition,
  content: Content,
  from?: { row: number | undefined; column: number | undefined },
) => Error | undefined {
  const cover = coversIn(sheet, range);
  const { rows, columns } = layoutOf(sheet);
  return (place, content, from) => {
    if (holdSame(content, cellAt(sheet, place))) return undefined;
    const [cell, merge] = [cellRef(place.row, place.column), cover(place)];
    if (merge) return refusal("covered", cell, rangeRef(merge));
    // What is hidden in a copied row or column comes along to where nothing stands.
    const isFree = !isFilled(sheet, place);
    const isHidden =
      (rows.get(place.row)?.hidden && !(isFree && from?.row === place.row)) ||
      (columns.get(place.column)?.hidden && !(isFree && from?.column === place.column));
    return isHidden ? refusal("hidden", cell) : undefined;
  };
}

/** A formula as it reads when copied so many rows down and columns to the right. */
export function formulaCopied(formula: string, down: number, right: number): string {
  mapReferences(formula, reference => {
    const leaves = parseReference(reference)?.some(({ row, column }) => {
      const y = row && !row.fixed ? row.index + down : 0;
      const x = column && !column.fixed ? column.index + right : 0;
      return y < 0 || y > lastRow || x < 0 || x > lastColumn;
    });
    if (leaves) throw refusal("leavesSheet", `=${formula}`);
    return reference;
  });
  return translateFormula(formula, down, right);
}

/** Continues the cells of `source` over the rest of a range that begins with them. What rises evenly goes on rising. */
export function fillFrom(book: Book, sheet: Sheet, source: CellRange, range: CellRange): Sheet {
  const down = range.endRow > source.endRow;
  const rest = down
    ? { ...range, startRow: source.endRow + 1 }
    : { ...range, startColumn: source.endColumn + 1 };
  if (widthOf(rest) < 1) return sheet;
  const block = blockOf(sheet, source);
  const { cells } = block;
  if (!cells.length) return sheet;
  const filled = putBlock(book, sheet, block, rest, "filled");
  const series = (down ? block.columns.map((_, x) => cells.map(row => row[x])) : cells).map(seeds =>
    seriesOf(book, seeds),
  );
  return mapShown(filled, rest, (cell, place, line) => {
    if (cellAt(filled, place) === cellAt(sheet, place)) return undefined;
    const x = place.column - source.startColumn;
    const value = down ? series[x]?.(cells.length + line) : series[line]?.(x);
    if (value === undefined) return undefined;
    const counted = holding(cell, { value });
    requireValid(book, sheet, place, counted);
    return counted;
  });
}
