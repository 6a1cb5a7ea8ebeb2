/** Where formulas find what they show of a list: by a reference to one pupil, or by her number in it. */
import { mapReferences } from "../../../../../main/workbook/references/index.ts";
import { valueAt } from "../cells.ts";
import { callsIn } from "../formula-calls.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  type CellValue,
  type Sheet,
  sheetNamed,
} from "../model.ts";
import { heightOf, numbers, parseArea, startOf } from "../ranges.ts";
import { rowReadsOf } from "../rows-read.ts";
import { isRunningNumber } from "./list.ts";

export interface Found extends CellPosition {
  /** By a reference, which follows the cell, by its number in the list, or by another key. */
  readonly by: "reference" | "count" | "key";
}

/** Tells which cell of a sheet a formula of its workbook shows; nothing where it shows none, or several. */
export function finderIn(book: Book, sheet: Sheet) {
  /** By their cells, the first rows in which lookups find their keys. */
  const known = new Map<string, Map<CellValue, number>>();

  function keysIn({ startRow, endRow, startColumn: column }: CellRange): Map<CellValue, number> {
    const id = `${startRow}:${endRow}:${column}`;
    const keys = known.get(id) ?? new Map<CellValue, number>();
    if (known.has(id)) return keys;
    let above: CellValue = null;
    for (const row of numbers(startRow, Math.min(endRow, sheet.extent.rows - 1))) {
      // After a step, running numbers still wait for their results.
      const isNext: boolean = typeof above === "number" && isRunningNumber(sheet, { row, column });
      const key: CellValue = isNext ? Number(above) + 1 : valueAt(sheet, { row, column });
      if (!keys.has(key)) keys.set(key, row);
      above = key;
    }
    known.set(id, keys);
    return keys;
  }

  return (formula: string, home: Sheet, place: CellPosition): Found | undefined => {
    /** The area of the sheet that a part of the formula names. */
    const areaOf = (text = ""): CellRange | undefined => {
      const name = book.names.find(one => one.name.toLowerCase() === text.trim().toLowerCase());
      const area = parseArea(name?.formula ?? text);
      const from = area && sheetNamed(book, area.sheetName ?? home.name);
      return from?.id === sheet.id ? area?.range : undefined;
    };
    const contentOf = (text = ""): CellValue => {
      const area = parseArea(text);
      const from = area && sheetNamed(book, area.sheetName ?? home.name);
      return from ? valueAt(from, startOf(area.range)) : (numberOf(text) ?? null);
    };
    const rowOf = (key: string | undefined, area: CellRange) => {
      const value = contentOf(key);
      return value === null || value === "" ? undefined : keysIn(area).get(value);
    };
    /** What counts rows: "A4", "ROW()-3", "MATCH(A4,B4:B15,0)". */
    const numberOf = (text = ""): number | undefined => {
      let sum = text;
      for (const { name, values, text: call } of callsIn(text, /ROWS?|MATCH/)) {
        const range = parseArea(values[0] ?? "")?.range;
        const area = name === "MATCH" ? areaOf(values[1]) : undefined;
        const row = area ? rowOf(values[0], area) : (range?.startRow ?? place.row);
        const number = name === "ROWS" && range ? heightOf(range) : (row ?? Number.NaN) + 1;
        sum = sum.replace(call, String(area ? number - area.startRow : number));
      }
      const plain = mapReferences(sum, (cell, name) => (name ? cell : String(contentOf(cell))));
      const terms = plain.replace(/\s/g, "");
      if (!/^\d+(?:[+-]\d+)*$/.test(terms)) return undefined;
      return (terms.match(/[+-]?\d+/g) ?? []).reduce((all, one) => all + Number(one), 0);
    };
    const lookedUp = (): Found | undefined => {
      for (const { name, values } of callsIn(formula, /INDEX|OFFSET|[VX]?LOOKUP/)) {
        const [first, second, third] = values;
        const isCounted = name === "INDEX" || name === "OFFSET";
        const area = areaOf(isCounted ? first : name === "XLOOKUP" ? third : second);
        if (!area) continue;
        const isOfColumn = name === "INDEX" || name === "VLOOKUP";
        const right = isOfColumn ? (numberOf(third) ?? 1) - 1 : 0;
        const column = area.startColumn + right;
        if (!isCounted) {
          const row = rowOf(first, name === "XLOOKUP" ? (areaOf(second) ?? area) : area);
          return row === undefined ? undefined : { row, column, by: "key" };
        }
        const count = numberOf(second);
        if (count === undefined) return undefined;
        const row = area.startRow + count - Number(name === "INDEX");
        const isInside = name === "OFFSET" || (row >= area.startRow && row <= area.endRow);
        return isInside
          ? { row, column, by: /MATCH/i.test(second ?? "") ? "key" : "count" }
          : undefined;
      }
      return undefined;
    };
    const found = lookedUp();
    if (found) return found;
    const reads = rowReadsOf(formula, home, sheet);
    // Beside a pupil's own mark, a formula may read the weights of all.
    const own = reads.filter(({ row }) => !row.fixed);
    const [first, ...others] = own.length ? own : reads;
    if (!first || others.some(({ row }) => row.index !== first.row.index)) return undefined;
    const column = Number.parseInt(first.columns, 10);
    return { row: first.row.index, column, by: "reference" };
  };
}
