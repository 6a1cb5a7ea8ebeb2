/** What a formula reads, be it by the names of cells and tables, or through the formulas of others. */
import { isSameSheet, rangesOverlap } from "../../../../main/workbook/references/index.ts";
import { cellAt, usedPart } from "./cells.ts";
import { type Book, type CellRange, layoutOf, type Sheet, sheetNamed } from "./model.ts";
import { parseArea, placesIn } from "./ranges.ts";
import { referencesIn } from "./references-in.ts";

interface NamedArea {
  readonly sheetName: string;
  readonly range: CellRange;
}

/**
 * Matches the likes of Sales[[#This Row],[Price]]. These are cut out before words are gathered, or
 * the table's name would make the formula a reader of the whole table.
 */
const ofOwnRow = /[\p{L}\p{N}_.]+\[\[#This Row\],(?:\[[^\]]*\]:?)+\]/giu;

function areasRead({ names, sheets }: Book, home: Sheet, formula: string): NamedArea[] {
  // In capitals, as names are compared without regard to case. A formula with no words gives an
  // empty set.
  const words = new Set(
    formula
      .replace(ofOwnRow, "")
      .toUpperCase()
      .match(/[\p{L}\p{N}_.]+/gu),
  );
  const isSaid = ({ name = "" }) => words.has(name.toUpperCase());
  return [
    ...referencesIn(formula),
    ...names.filter(isSaid).flatMap(name => parseArea(name.formula) ?? []),
    ...sheets.flatMap(sheet =>
      layoutOf(sheet)
        .tables.filter(isSaid)
        .map(({ range }) => ({ sheetName: sheet.name, range })),
    ),
  ].map(({ sheetName = home.name, range }) => ({ sheetName, range }));
}

/** Whether a formula of the sheet `home` works with cells of another, itself or through others. */
export function worksWith(
  book: Book,
  home: Sheet,
  formula: string,
  sheet: Sheet,
  range: CellRange,
  known = new Set<string>(),
): boolean {
  // Direct overlap is tried first, then the formulas in the used cells of each area read. With C1
  // `=B1` and B1 `=A1`, asking C1's formula about A1 finds no overlap in B1, follows B1's formula
  // and meets A1 there. The one `known` set is handed down through all calls and marks a cell
  // before its formula is followed, so circular formulas come to an end and no cell is followed
  // twice.
  return areasRead(book, home, formula).some(({ sheetName, range: read }) => {
    const source = sheetNamed(book, sheetName);
    if (!source) return false;
    if (isSameSheet(sheetName, sheet.name) && rangesOverlap(read, range)) return true;
    return placesIn(usedPart(source, read)).some(place => {
      const cell = `${source.id} ${place.row} ${place.column}`;
      const through = known.has(cell) ? undefined : cellAt(source, place)?.formula;
      known.add(cell);
      return !!through && worksWith(book, source, through, sheet, range, known);
    });
  });
}
