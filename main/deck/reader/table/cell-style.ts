import type { CellBorders } from "../../model/index.ts";
import { defined } from "../values.ts";
import type { TablePartStyle, TableStyle } from "./table-style.ts";

/** Which parts of its style a table shows. */
export interface TableStyleFlags {
  readonly firstRow: boolean;
  readonly lastRow: boolean;
  readonly firstCol: boolean;
  readonly lastCol: boolean;
  readonly bandRow: boolean;
  readonly bandCol: boolean;
}

/** A cell's place in its table, from 0. */
export interface CellPlace {
  readonly row: number;
  readonly column: number;
  /** The last row and column that it covers. */
  readonly bottom: number;
  readonly right: number;
  readonly rows: number;
  readonly columns: number;
}

/** What the style gives a cell: the parts that cover it laid over each other, the header row on top. */
export function cellStyleOverlay(
  style: TableStyle,
  flags: TableStyleFlags,
  { row, column, rows, columns }: CellPlace,
): TablePartStyle {
  const inFirstRow = flags.firstRow && row === 0;
  const inLastRow = flags.lastRow && row === rows - 1;
  const inFirstCol = flags.firstCol && column === 0;
  const inLastCol = flags.lastCol && column === columns - 1;
  const isOdd = (place: number, hasHeader: boolean) => (place - (hasHeader ? 1 : 0)) % 2 !== 0;
  return {
    ...style.wholeTbl,
    ...(flags.bandRow &&
      !inFirstRow &&
      !inLastRow &&
      style[isOdd(row, flags.firstRow) ? "band2H" : "band1H"]),
    ...(flags.bandCol &&
      !inFirstCol &&
      !inLastCol &&
      style[isOdd(column, flags.firstCol) ? "band2V" : "band1V"]),
    ...(inLastCol && style.lastCol),
    ...(inFirstCol && style.firstCol),
    ...(inLastRow && style.lastRow),
    ...(inFirstRow && style.firstRow),
  };
}

/**
 * The borders the style gives a cell. An edge between two cells belongs to the one above it, or to its left, but for
 * the edge over the last row.
 */
export function cellStyleBorders(
  style: TableStyle,
  flags: TableStyleFlags,
  { row, column, bottom, right, rows, columns }: CellPlace,
): CellBorders {
  const { outer, insideH, insideV, firstRowBottom, lastRowTop } = style;
  const atTop = row === 0;
  const atBottom = bottom >= rows - 1;
  return defined<CellBorders>({
    l: column === 0 ? outer?.l : undefined,
    r: right >= columns - 1 ? outer?.r : insideV,
    t:
      flags.lastRow && row === rows - 1 && !atTop && lastRowTop
        ? lastRowTop
        : atTop
          ? outer?.t
          : undefined,
    b:
      flags.firstRow && atTop && !atBottom && firstRowBottom
        ? firstRowBottom
        : atBottom
          ? outer?.b
          : insideH,
  });
}
