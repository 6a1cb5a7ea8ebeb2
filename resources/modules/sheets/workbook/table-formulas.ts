/** Rows that come to a table have the formulas of its columns, and its running numbers count on over them. */
import { cellRef, translateFormula } from "../../../../main/workbook/references/index.ts";
import { cellAt, holding, isFilled, mapCells } from "./cells.ts";
import { runningColumns } from "./list.ts";
import { type Book, layoutOf, type Sheet, withSheet } from "./model.ts";
import { numbers, rangeBetween } from "./ranges.ts";

/** What a running number is in the row below another. */
const countingOn = (row: number, column: number) => `${cellRef(row, column)}+1`;

export function withTableFormulas(
  book: Book,
  sheetId: string,
  { index, count }: { index: number; count: number },
): Book {
  const sheet = book.sheets.find(({ id }) => id === sheetId) as Sheet;
  const next = index + count;
  for (const { range, headerRowCount, totalsRowCount = 0 } of layoutOf(sheet).tables) {
    const [first, last] = [range.startRow + headerRowCount, range.endRow - totalsRowCount];
    if (index < first || next - 1 > last) continue;
    // The row right below still reads across the new ones.
    const likely = [index - 2, index - 1, next + 1, next + 2].filter(
      row => row >= first && row <= last,
    );
    // Nothing stands above the first of them that they could go on from.
    const running = index === first ? runningColumns(sheet, { ...range, startRow: first }) : [];
    const formulaOf = (column: number) => {
      const found = likely.map(row => {
        const { formula, arraySize } = cellAt(sheet, { row, column }) ?? {};
        return formula && !arraySize ? translateFormula(formula, index - row, 0) : undefined;
      });
      const [usual, other] = new Set(found.filter(formula => formula !== undefined));
      if (other || 2 * found.filter(Boolean).length < found.length) return undefined;
      return running.includes(column) ? undefined : usual;
    };
    const formulas = numbers(range.startColumn, range.endColumn).map(formulaOf);
    const below = rangeBetween(
      { row: index, column: range.startColumn },
      { row: Math.min(next, last), column: range.endColumn },
    );
    const filled = mapCells(sheet, below, (cell, place) => {
      const formula = formulas[place.column - range.startColumn];
      const crosses = cell.formula === countingOn(index - 1, place.column);
      if (!formula || (place.row === next ? !crosses : isFilled(sheet, place))) return undefined;
      return holding(cell, {
        value: null,
        formula: translateFormula(formula, place.row - index, 0),
      });
    });
    return withSheet(book, filled);
  }
  return book;
}
