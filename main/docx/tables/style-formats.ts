/*
 * Changes the cells in place and returns nothing. For each cell it gathers the conditional formats
 * that fit its place, in the order first row, last row, first column, last column, whole table,
 * and the first one with a fill or colour gives it. A band's fill comes after these, and the
 * style's plain fill last.
 */
import { sum } from "../../common/values.ts";
import type { DocxTableCell, DocxTableLook, DocxTableStyle } from "../model/index.ts";
import { spanOf } from "./grid.ts";

/** Gives the cells the fill, weight and colour that the table's style has for their place; a cell's own always win. */
export function applyTableStyleFormats(
  rows: readonly DocxTableCell[][],
  style: DocxTableStyle,
  look: DocxTableLook,
): void {
  const width = rows.reduce((widest, row) => Math.max(widest, sum(row.map(spanOf))), 0);
  for (const [i, row] of rows.entries()) {
    // With a first row in the look, row 0 has band -1 and no band fill, row 1 takes `band1Fill`
    // and row 2 `band2Fill`.
    const band = look.firstRow ? i - 1 : i;
    const bandFill =
      look.bandedRows && band >= 0 ? [style.band1Fill, style.band2Fill][band % 2] : undefined;
    let column = 0;
    for (const cell of row) {
      const formats = [
        look.firstRow && i === 0 && style.firstRow,
        look.lastRow && i === rows.length - 1 && style.lastRow,
        look.firstColumn && column === 0 && style.firstCol,
        look.lastColumn && column + spanOf(cell) === width && style.lastCol,
        style.wholeTable,
      ].filter(format => typeof format === "object");
      const fill = formats.find(({ fill }) => fill)?.fill ?? bandFill ?? style.fill;
      const color = formats.find(({ color }) => color)?.color;
      if (fill) cell.fill ??= fill;
      if (color) cell.color ??= color;
      if (formats.some(({ bold }) => bold)) cell.bold = true;
      column += spanOf(cell);
    }
  }
}
