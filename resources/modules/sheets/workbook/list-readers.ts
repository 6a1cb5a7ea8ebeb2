/** Which rows the formulas, limits, colours and charts of a sheet already read as one list. */
import { isSameSheet, mapReferences } from "../../../../main/workbook/references/index.ts";
import type { Span } from "../../../../main/workbook/references/shift.ts";
import { formulaCells } from "./cells.ts";
import { type Book, type CellRange, layoutOf, type Sheet } from "./model.ts";
import { heightOf, isWholeColumns, parseArea, widthOf } from "./ranges.ts";

interface Read extends CellRange {
  count: number;
}

const known = new WeakMap<Sheet, Map<string, readonly Read[]>>();

/** The rows around one that most of what reads it reads as one list; nothing where each reads others. */
export function rowsReadWith(
  sheet: Sheet,
  row: number,
  { startColumn, endColumn }: Pick<CellRange, "startColumn" | "endColumn">,
): Span | undefined {
  const found = readsOf(sheet, sheet.name).filter(
    read =>
      read.startRow <= row &&
      read.endRow >= row &&
      read.startColumn <= endColumn &&
      read.endColumn >= startColumn,
  );
  const votes = new Map<string, Span & { count: number }>();
  for (const { startRow: start, endRow: end, count } of found) {
    const key = `${start}:${end}`;
    votes.set(key, { start, end, count: count + (votes.get(key)?.count ?? 0) });
  }
  const all = [...votes.values()].sort((a, b) => b.count - a.count);
  const [most] = all;
  const total = all.reduce((sum, { count }) => sum + count, 0);
  return most && 2 * most.count >= total ? most : undefined;
}

/** Whether anything in a workbook reads all rows of a list, and none below them, or none above. */
export function isReadTo(
  book: Book,
  { name }: Sheet,
  rows: CellRange,
  end: "startRow" | "endRow",
): boolean {
  const isMeant = (read: CellRange) =>
    read.startRow <= rows.startRow &&
    read.endRow >= rows.endRow &&
    read[end] === rows[end] &&
    read.startColumn <= rows.endColumn &&
    read.endColumn >= rows.startColumn;
  const named = book.names.map(({ formula }) => parseArea(formula));
  return (
    named.some(area => isSameSheet(area?.sheetName ?? "", name) && !!area && isMeant(area.range)) ||
    book.sheets.some(home => readsOf(home, name).some(isMeant))
  );
}

/** What a sheet reads of another, or of itself. */
function readsOf(home: Sheet, name: string): readonly Read[] {
  const ofHome = known.get(home) ?? new Map<string, readonly Read[]>();
  const reads = ofHome.get(name) ?? gather(home, name);
  known.set(home, ofHome.set(name, reads));
  return reads;
}

function gather(home: Sheet, name: string): readonly Read[] {
  const found = new Map<string, Read>();
  const add = (range: CellRange | undefined) => {
    if (!range || isWholeColumns(range)) return;
    const key = `${range.startRow}:${range.endRow}:${range.startColumn}:${range.endColumn}`;
    const read = found.get(key);
    if (read) read.count++;
    else found.set(key, { ...range, count: 1 });
  };
  const addFormula = (formula = "") => {
    if (formula.includes(":"))
      mapReferences(formula, (reference, sheetName = home.name) => {
        const range = isSameSheet(sheetName, name) ? parseArea(reference)?.range : undefined;
        // "AVERAGE(C5:C5)" reads a class of one, "AVERAGE(C5:F5)" the marks of a pupil.
        if (range && reference.includes(":") && (heightOf(range) > 1 || widthOf(range) === 1))
          add(range);
        return reference;
      });
  };
  for (const [, { formula }] of formulaCells(home)) addFormula(formula);
  const { rules, validations, visuals } = layoutOf(home);
  for (const { chart } of visuals)
    for (const { valuesRef } of chart?.series ?? []) addFormula(valuesRef);
  if (isSameSheet(home.name, name))
    for (const { ranges } of [...rules, ...validations]) ranges.forEach(add);
  return [...found.values()];
}
