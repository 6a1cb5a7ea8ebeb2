/** Rows that come to a table have the formulas of its columns. */
import { cellRef, translateFormula } from "../../../../main/workbook/references/index.ts";
import type { Span } from "../../../../main/workbook/references/shift.ts";
import { cellAt, holding, isFilled, mapCells } from "./cells.ts";
import { sumsUp } from "./lists/alike.ts";
import { runningColumns } from "./lists/list.ts";
import { linesOf } from "./lists/list-lines.ts";
import { type CellRange, layoutOf, type Sheet } from "./model.ts";
import { numbers } from "./ranges.ts";

/** Rows that were put into a sheet; with `columns`, those that a table of these took in. */
interface NewRows {
  readonly index: number;
  readonly count: number;
  readonly columns?: Span;
}

/** A sheet whose tables have filled the empty cells of their new rows. */
export function withTableFormulas(sheet: Sheet, rows: NewRows): Sheet {
  const { index, count, columns } = rows;
  return layoutOf(sheet).tables.reduce((now, { range, headerRowCount, totalsRowCount = 0 }) => {
    const pupils = {
      ...range,
      startRow: range.startRow + headerRowCount,
      endRow: range.endRow - totalsRowCount,
    };
    const isMeant =
      !columns || (columns.start <= range.startColumn && columns.end >= range.endColumn);
    const hasThem = index >= pupils.startRow && index + count - 1 <= pupils.endRow;
    return isMeant && hasThem ? filledIn(now, pupils, rows) : now;
  }, sheet);
}

function filledIn(sheet: Sheet, pupils: CellRange, { index, count }: NewRows): Sheet {
  const next = index + count;
  const formulas = usualFormulas(sheet, pupils, index, next);
  return mapCells(sheet, { ...pupils, startRow: index, endRow: next - 1 }, (cell, place) => {
    const formula = formulas[place.column - pupils.startColumn];
    if (!formula || isFilled(sheet, place)) return undefined;
    return holding(cell, {
      value: null,
      formula: translateFormula(formula, place.row - index, 0),
    });
  });
}

/** By column, the formula of the pupils around the new rows, as it reads in the first of these; nothing where most differ. */
function usualFormulas(sheet: Sheet, pupils: CellRange, index: number, next: number) {
  // The row right below may read across the new ones.
  const around = [1, 2, 3, 4]
    .flatMap(by => [index - by, next + by])
    .filter(row => row >= pupils.startRow && row <= pupils.endRow)
    .slice(0, 4);
  // Nothing stands above the first pupil that these could go on from.
  const running = index === pupils.startRow ? runningColumns(sheet, pupils) : [];
  const lines = linesOf(sheet, pupils);
  const others = around.map(lines.at);
  return numbers(pupils.startColumn, pupils.endColumn).map(column => {
    const found = others.flatMap(line => {
      const { formula, value = null, arraySize } = cellAt(sheet, { row: line.row, column }) ?? {};
      const isOfPupil =
        formula && !arraySize && !sumsUp(lines, others, line, { column, value, formula });
      return isOfPupil ? translateFormula(formula, index - line.row, 0) : [];
    });
    const isUsual = (formula: string) => {
      const count = found.filter(other => other === formula).length;
      // "=(7+9)/2" is the mark of one pupil.
      const isOfOne =
        count === 1 && around.length > 1 && formula !== `${cellRef(index - 1, column)}+1`;
      return 2 * count > found.length && 2 * count >= around.length && !isOfOne;
    };
    return running.includes(column) ? undefined : found.find(isUsual);
  });
}
