/** A pupil who is typed, pasted or filled in right below a table belongs to it: to its filter, and to all that reads it. */
import {
  isSameSheet,
  mapReferences,
  rangesOverlap,
  translateFormula,
} from "../../../../main/workbook/references/index.ts";
import { areaOf } from "./areas.ts";
import { cellAt, isFilled, mapCells, valueAt } from "./cells.ts";
import { loadFormulas } from "./formulas.ts";
import { lastPupil, sumsUp } from "./list-rows.ts";
import {
  type Book,
  type CellPosition,
  layoutOf,
  type Sheet,
  type Table,
  withSheet,
} from "./model.ts";
import { heightOf, parseArea, placesIn } from "./ranges.ts";
import { shiftLines } from "./structure.ts";
import { inFormat } from "./styles.ts";

/** So many pupils tell what the next one has. */
const MOST_COMPARED = 20;

/** A workbook after a step, with its tables grown by what that has put right below them. */
export async function withTablesGrown(before: Book, after: Book): Promise<Book> {
  let book = after;
  for (const sheet of after.sheets) {
    const old = before.sheets.find(({ id }) => id === sheet.id);
    if (!old || old.cells === sheet.cells) continue;
    for (const table of layoutOf(sheet).tables) {
      const below = table.range.endRow + 1;
      const isTouched = sheet.cells.get(below) !== old.cells.get(below);
      if (!isTouched || !layoutOf(old).tables.includes(table) || !mayGrow(sheet, table)) continue;
      await Promise.all([sheet.file.loadAll(), loadFormulas(after)]);
      const count = pupilsBelow(after, old, sheet, table);
      if (count) book = grown(book, sheet.id, table, count);
    }
  }
  return book;
}

/** What stands below the totals of a table is none of its rows. */
function mayGrow(sheet: Sheet, { totalsRowCount }: Table): boolean {
  return !totalsRowCount && !layoutOf(sheet).protection.protected && !sheet.file.isVast;
}

/** What is written in front of a total or a note. A name has no colon. */
const noPupil =
  /:|^(?:(?:điểm )?(?:trung bình|tb|cao nhất|thấp nhất)|average|mean|max|min|highest|lowest)$|^(?:ghi chú|chú thích|lưu ý|người lập|giáo viên|gvcn|notes?|average|prepared by)(?!\p{L})/iu;

/** How many rows right below a table were empty and now hold pupils. */
function pupilsBelow(
  book: Book,
  old: Sheet,
  sheet: Sheet,
  { range, headerRowCount }: Table,
): number {
  const { merges, tables, pivots, filter } = layoutOf(sheet);
  const objects = [...tables, ...pivots, ...(filter ? [filter] : [])].map(one => one.range);
  const first = range.startRow + headerRowCount;
  const isPupil = (row: number) => {
    const line = { ...range, startRow: row, endRow: row };
    const filled = [...placesIn(line)].filter(place => isFilled(sheet, place));
    // Another class that is pasted there begins with the same headings.
    const isHeading = ({ column }: CellPosition) =>
      headerRowCount > 0 &&
      valueAt(sheet, { row, column }) === valueAt(sheet, { row: first - 1, column });
    const label = filled
      .map(place => valueAt(sheet, place))
      .find(value => typeof value === "string");
    const compared = { ...range, startRow: Math.max(first, row - MOST_COMPARED), endRow: row };
    return (
      filled.length > 0 &&
      !placesIn(line).some(place => isFilled(old, place)) &&
      !noPupil.test(label?.normalize().trim() ?? "") &&
      !filled.some(place => isHeading(place) || isTotal(book, sheet, place, first)) &&
      ![...merges, ...objects].some(other => rangesOverlap(other, line)) &&
      lastPupil(sheet, compared) === row
    );
  };
  // Some tables end with totals of which they know nothing.
  const isSummedUp = placesIn({ ...range, startRow: range.endRow }).some(place =>
    isTotal(book, sheet, place, first),
  );
  if (isSummedUp) return 0;
  let end = range.endRow;
  while (isPupil(end + 1)) end++;
  return end - range.endRow;
}

/** Whether a cell reads the pupils above it, and nothing of its own row. What each pupil has is no total. */
function isTotal(book: Book, sheet: Sheet, place: CellPosition, first: number): boolean {
  const { formula = "" } = cellAt(sheet, place) ?? {};
  const above = cellAt(sheet, { ...place, row: place.row - 1 })?.formula;
  if (!formula || (above && translateFormula(above, 1, 0) === formula)) return false;
  let readsOwnRow = /\[@|#This Row/i.test(formula);
  mapReferences(formula, (reference, name = sheet.name) => {
    const range = isSameSheet(name, sheet.name) ? parseArea(reference)?.range : undefined;
    readsOwnRow ||= range?.startRow === place.row && range.endRow === place.row;
    return reference;
  });
  const readsByName = () =>
    formula.includes("[") ||
    formula.match(/[\p{L}_][\p{L}\p{N}_.]*/gu)?.some(word => {
      const area = areaOf(book, sheet, word);
      return area?.sheet.id === sheet.id && heightOf(area.range) > 1;
    });
  return !readsOwnRow && (readsByName() || sumsUp(sheet, place, first));
}

/** The new rows take the formats above them, where they have none. */
function grown(book: Book, sheetId: string, table: Table, count: number): Book {
  const { range, headerRowCount } = table;
  const now = (of: Book) => of.sheets.find(({ id }) => id === sheetId) as Sheet;
  const { startColumn: start, endColumn: end, endRow } = range;
  const taken = shiftLines(book, now(book), {
    ...{ kind: "take-rows", index: endRow + 1, count, first: range.startRow + headerRowCount },
    columns: { start, end },
  });
  const rows = { ...range, startRow: endRow + 1, endRow: endRow + count };
  const formatted = mapCells(now(taken), rows, (cell, { column }) => {
    const last = cellAt(now(taken), { row: endRow, column });
    const isPlain = !cell.styleIndex && !cell.delta;
    return isPlain && (last?.styleIndex || last?.delta) ? inFormat(taken, cell, last) : undefined;
  });
  return withSheet(taken, formatted);
}
