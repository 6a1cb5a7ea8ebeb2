/** A column that is typed between the marks of each row and the formula that sums them up counts in that. */
import { mapReferences } from "../../../../../main/workbook/references/index.ts";
import {
  formatReference,
  parseReference,
} from "../../../../../main/workbook/references/reference.ts";
import { formulaCells, holding, isFilled, type PlacedCell, withCells } from "../cells.ts";
import { type Book, type CellPosition, type Sheet, withSheet } from "../model.ts";
import { numbers, widthOf } from "../ranges.ts";
import { referencesIn, referencesTo } from "../references-in.ts";
import { isNew, type Typed } from "./joining-rows.ts";
import { formulaAt } from "./removed-rows.ts";
import { sheetIn } from "./showings.ts";

/** It was empty but for its heading, and stands right beside both. */
export function withColumnsCounted(book: Book, typed: Typed): Book {
  const { start, end, old, sheet } = typed;
  const isMeant = (column: number) =>
    numbers(start, end).some(
      row => isNew(typed, row, column) && formulaCounting(sheet, { row, column }),
    );
  return numbers(1, sheet.extent.columns - 1)
    .filter(isMeant)
    .reduce((now, column) => {
      const home = sheetIn(now, old.id);
      const counting = formulaCells(home).flatMap(([place, cell]): PlacedCell[] => {
        const isOfColumn = place.column === column + 1 && !cell.arraySize;
        const formula = isOfColumn && formulaCounting(home, { row: place.row, column });
        return formula ? [[place, holding(cell, { value: cell.value, formula })]] : [];
      });
      const isFree = counting.every(([{ row }]) => !isFilled(old, { row, column }));
      return isFree ? withSheet(now, withCells(home, counting)) : now;
    }, book);
}

/** The formula right of a cell with that counted too, if it works with the cells of this row up to there. */
function formulaCounting(sheet: Sheet, { row, column }: CellPosition): string | undefined {
  const formula = formulaAt(sheet, row, column + 1) ?? "";
  const ranges = referencesIn(formula).filter(({ range }) => widthOf(range) > 1);
  const own = referencesTo(sheet, formula).find(
    ({ range }) => range.startRow === row && range.endRow === row && range.endColumn === column - 1,
  )?.range.startColumn;
  // The weights of the marks, in another row, go as far as these.
  const isAsFar = ranges.every(
    one =>
      one.range.startColumn === own &&
      one.range.endColumn === column - 1 &&
      referencesTo(sheet, formula).includes(one),
  );
  const isCounted = referencesIn(formula).some(({ range }) => range.endColumn === column);
  if (!ranges.length || own === undefined || !isAsFar || isCounted) return undefined;
  return mapReferences(formula, reference => {
    const [from, to] = parseReference(reference) ?? [];
    return from?.column && to?.column && from.column.index < to.column.index
      ? formatReference([from, { ...to, column: { ...to.column, index: column } }])
      : reference;
  });
}
