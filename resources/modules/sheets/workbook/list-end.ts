/**
 * A pupil is usually added right above the totals, and there the ranges of the others end. She belongs to the list all
 * the same, so whatever reads the list to its end reads her row too.
 */
import { mapReferences } from "../../../../main/workbook/references/index.ts";
import { formatReference, parseReference } from "../../../../main/workbook/references/reference.ts";
import { formulaCells, holding, type PlacedCell, withCells } from "./cells.ts";
import type { Book, Sheet } from "./model.ts";
import { numbers } from "./ranges.ts";
import { sumsUp } from "./sorting.ts";

export const isRowOfTotals = (sheet: Sheet, row: number) =>
  numbers(0, sheet.extent.columns - 1).some(column => sumsUp(sheet, { row, column }, row - 1));

/** Takes rows that were put in at some place into the ranges that end before it. A save does not do so by itself. */
export function withListGrown(book: Book, home: Sheet, index: number, count: number): Book {
  const grown = (reference: string, own?: number) => {
    const [from, to] = parseReference(reference) ?? [];
    // "COUNTIF(K$6:K45,K45)" goes as far as its own row.
    const isRunning = !to?.row?.fixed && own === index - 1;
    if (!from?.row || to?.row?.index !== index - 1 || isRunning) return reference;
    if (from.row.index >= to.row.index) return reference;
    return formatReference([from, { ...to, row: { ...to.row, index: to.row.index + count } }]);
  };
  const sheets = book.sheets.map(sheet => {
    const cells = formulaCells(sheet).flatMap(([{ row, column }, cell]): PlacedCell[] => {
      if (!cell.formula || cell.arraySize) return [];
      const formula = mapReferences(cell.formula, (reference, name = sheet.name) =>
        name === home.name ? grown(reference, sheet.id === home.id ? row : undefined) : reference,
      );
      return formula === cell.formula
        ? []
        : [[{ row, column }, holding(cell, { ...cell, formula })]];
    });
    return withCells(sheet, cells);
  });
  return { ...book, sheets };
}
