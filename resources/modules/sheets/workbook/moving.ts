import { mapReferences, rangesOverlap } from "../../../../main/workbook/references/index.ts";
import { formatReference, parseReference } from "../../../../main/workbook/references/reference.ts";
import type { Area } from "./areas.ts";
import {
  arraysOf,
  clearContents,
  formulaCells,
  holding,
  type PlacedCell,
  withCells,
} from "./cells.ts";
import { type Book, type CellPosition, type Sheet, withSheet } from "./model.ts";
import { contains, heightOf, rangeAt, widthOf } from "./ranges.ts";
import { clearFormats } from "./styles.ts";
import { refusal } from "./texts.ts";
import { blockOf, putBlock, requireWritable } from "./writing.ts";

/** Moves cells within their sheet. The formulas that read them, in any sheet, go on reading them. */
export function moveCells(book: Book, { sheet, range }: Area, to: CellPosition): Book {
  requireWritable(book, sheet, range);
  if (arraysOf(sheet).some(array => rangesOverlap(array, range))) throw refusal("holdsArray");
  const target = rangeAt(to, heightOf(range), widthOf(range));
  const emptied = clearFormats(clearContents(sheet, range), range);
  const moved = withSheet(book, putBlock(book, emptied, blockOf(sheet, range), target, "moved"));
  const follow = (reference: string) => {
    const corners = parseReference(reference) ?? [];
    const inside = corners.every(
      ({ row, column }) =>
        row && column && contains(range, { row: row.index, column: column.index }),
    );
    if (!inside || !corners.length) return reference;
    return formatReference(
      corners.map(({ row, column }) => ({
        row: row && { ...row, index: row.index + to.row - range.startRow },
        column: column && { ...column, index: column.index + to.column - range.startColumn },
      })),
    );
  };
  const following = (home: Sheet) =>
    formulaCells(home).flatMap(([place, cell]): PlacedCell[] => {
      const formula =
        cell.formula &&
        mapReferences(cell.formula, (reference, name = home.name) =>
          name === sheet.name ? follow(reference) : reference,
        );
      return formula === cell.formula
        ? []
        : [[place, holding(cell, { value: cell.value, formula })]];
    });
  return { ...moved, sheets: moved.sheets.map(home => withCells(home, following(home))) };
}
