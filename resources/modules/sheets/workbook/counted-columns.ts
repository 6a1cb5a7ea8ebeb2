/** A column of marks that is typed between those that a formula of each row sums up and that formula counts there too. */
import { isSameSheet, mapReferences } from "../../../../main/workbook/references/index.ts";
import { formatReference, parseReference } from "../../../../main/workbook/references/reference.ts";
import { formulaCells, holding, isFilled, type PlacedCell, withCells } from "./cells.ts";
import { isNew, type Typed } from "./joining-rows.ts";
import { type Book, type CellPosition, type Sheet, withSheet } from "./model.ts";
import { numbers, widthOf } from "./ranges.ts";
import { referencesIn } from "./references-in.ts";
import { formulaAt } from "./removed-rows.ts";
import { sheetIn } from "./showings.ts";

/** Each column was empty but for its heading, and stands right beside both. */
export function withColumnsCounted(book: Book, typed: Typed): Book {
  const { start, end, old } = typed;
  const columns = numbers(1, typed.sheet.extent.columns - 1).filter(column =>
    numbers(start, end).some(
      row => isNew(typed, row, column) && formulaCounting(typed.sheet, { row, column }),
    ),
  );
  return columns.reduce((now, column) => {
    const sheet = sheetIn(now, old.id);
    const counting = formulaCells(sheet).flatMap(([place, cell]): PlacedCell[] => {
      const isMeant = place.column === column + 1 && !cell.arraySize;
      const formula = isMeant && formulaCounting(sheet, { row: place.row, column });
      return formula ? [[place, holding(cell, { value: cell.value, formula })]] : [];
    });
    const isFree = counting.every(([{ row }]) => !isFilled(old, { row, column }));
    return isFree ? withSheet(now, withCells(sheet, counting)) : now;
  }, book);
}

/** The formula right of a cell with that counted too, if it works with the cells of this row up to there. */
function formulaCounting(sheet: Sheet, { row, column }: CellPosition): string | undefined {
  const formula = formulaAt(sheet, row, column + 1) ?? "";
  const read = referencesIn(formula).filter(({ range }) => widthOf(range) > 1);
  const own = read.find(
    ({ range }) => range.startRow === row && range.endRow === row && range.endColumn === column - 1,
  );
  // The weights of the marks, in another row, go as far as these.
  const isAsFar = read.every(
    ({ sheetName = sheet.name, range }) =>
      isSameSheet(sheetName, sheet.name) &&
      range.startColumn === own?.range.startColumn &&
      range.endColumn === column - 1,
  );
  const isCounted = referencesIn(formula).some(({ range }) => range.endColumn === column);
  if (!own || !isAsFar || isCounted) return undefined;
  return mapReferences(formula, reference => {
    const corners = parseReference(reference) ?? [];
    const isRange = corners[0]?.column?.index !== corners.at(-1)?.column?.index;
    return isRange
      ? formatReference(
          corners.map(corner =>
            corner.column?.index === column - 1
              ? { ...corner, column: { ...corner.column, index: column } }
              : corner,
          ),
        )
      : reference;
  });
}
