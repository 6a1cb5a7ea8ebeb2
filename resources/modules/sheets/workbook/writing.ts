/** Writing into cells as a user does: where she may, and what the cell takes. */
import {
  cellRef,
  rangeRef,
  rangesOverlap,
  translateFormula,
} from "../../../../main/workbook/references/index.ts";
import {
  arraysOf,
  cellOrBlank,
  holding,
  isFilteredOut,
  mapCells,
  usedPart,
  withCells,
} from "./cells.ts";
import { parseInput } from "./input.ts";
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
  heightOf,
  parseArea,
  placesIn,
  rangeBetween,
  sizeOf,
  widthOf,
} from "./ranges.ts";
import { inFormat, restyled, styleAt, styleOf } from "./styles.ts";
import { refusal } from "./texts.ts";
import { accepts, validationAt } from "./validation.ts";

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

/** A cell after something was typed into it. */
export function typedCell(book: Book, cell: Cell, input: string): Cell {
  const { numberFormat, ...content } = parseInput(book, input, styleOf(book, cell));
  const typed = holding(cell, content);
  if (numberFormat) return restyled(typed, { numberFormat });
  return input.includes("\n") && !content.formula ? restyled(typed, { wrapText: true }) : typed;
}

/** Types into a cell. Refuses what its validation does. */
export function typeInto(book: Book, sheet: Sheet, place: CellPosition, input: string): Sheet {
  requireWritable(book, sheet, rangeBetween(place));
  const cell = typedCell(book, cellOrBlank(sheet, place), input);
  requireValid(book, sheet, place, cell);
  return withCells(sheet, [[place, cell]]);
}

export function requireValid(book: Book, sheet: Sheet, place: CellPosition, cell: Content): void {
  const rule = validationAt(sheet, place);
  const stops = rule?.showErrorMessage && (rule.errorStyle ?? "stop") === "stop";
  if (stops && !cell.formula && !accepts(book, sheet, rule, cell.value))
    throw refusal("invalid", cellRef(place.row, place.column), rule.error ?? rule.errorTitle ?? "");
}

/** Cells that were copied, with the place of the first. */
export interface Block {
  readonly from: CellPosition;
  readonly rows: readonly (readonly Cell[])[];
}

/** Repeats a block over a range. Its formulas follow, unless the block has been moved. */
export function putBlock(
  book: Book,
  sheet: Sheet,
  { from, rows }: Block,
  range: CellRange,
  what: "all" | "values" | "moved" | "filled" = "all",
): Sheet {
  requireWritable(book, sheet, range);
  const keepsFormat = what === "values" || layoutOf(sheet).protection.protected;
  return mapCells(sheet, range, (old, { row, column }) => {
    if (what === "filled" && isFilteredOut(sheet, row)) return undefined;
    const y = (row - range.startRow) % rows.length;
    const x = (column - range.startColumn) % (rows[0]?.length ?? 1);
    const source = rows[y]?.[x] ?? { value: null };
    const formula =
      what !== "moved" && source.formula
        ? translateFormula(source.formula, row - from.row - y, column - from.column - x)
        : source.formula;
    const cell = holding(old, what === "values" ? { value: source.value } : { ...source, formula });
    return keepsFormat ? cell : inFormat(book, cell, source);
  });
}

export function blockOf(sheet: Sheet, range: CellRange): Block {
  const rows = Array.from({ length: heightOf(range) }, (_, y) =>
    Array.from({ length: widthOf(range) }, (_, x) =>
      cellOrBlank(sheet, { row: range.startRow + y, column: range.startColumn + x }),
    ),
  );
  return { from: { row: range.startRow, column: range.startColumn }, rows };
}

/** Continues the cells of `source` over the rest of a range that begins with them. Evenly rising numbers go on rising. */
export function fillFrom(book: Book, sheet: Sheet, source: CellRange, range: CellRange): Sheet {
  const down = range.endRow > source.endRow;
  const rest = down
    ? { ...range, startRow: source.endRow + 1 }
    : { ...range, startColumn: source.endColumn + 1 };
  if (widthOf(rest) < 1) return sheet;
  const block = blockOf(sheet, source);
  return mapCells(putBlock(book, sheet, block, rest, "filled"), rest, (cell, { row, column }) => {
    const [y, x] = [row - source.startRow, column - source.startColumn];
    const seeds = down ? block.rows.map(line => line[x]) : (block.rows[y] ?? []);
    const value = seriesValue(seeds, down ? y : x);
    return value === undefined || isFilteredOut(sheet, row) ? undefined : holding(cell, { value });
  });
}

function seriesValue(seeds: readonly (Cell | undefined)[], index: number): number | undefined {
  const values = seeds.map(cell =>
    !cell?.formula && typeof cell?.value === "number" ? cell.value : Number.NaN,
  );
  const [first = Number.NaN, second = Number.NaN] = values;
  const at = (i: number) => Number((first + i * (second - first)).toPrecision(15));
  return values.every((value, i) => value === at(i)) ? at(index) : undefined;
}
