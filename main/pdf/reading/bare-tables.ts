/** Tables without borders. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { boundsOf } from "../geometry.ts";
import type { Cell, Table } from "./blocks.ts";
import { heightOf } from "./characters.ts";
import { type Column, columnsOf, spanOf, upperHeadings } from "./columns.ts";
import { type Stretch, textWithin } from "./lines.ts";
import {
  boxOf,
  type Item,
  isAcross,
  isAligned,
  isByColumn,
  linesOf,
  type Row,
  rowsOf,
  shares,
} from "./rows.ts";

/** How far a table reaches beyond what stands in it. */
const margin = 8;
/** More than a table has on a page. */
const mostRows = 300;

export interface FoundTable {
  readonly table: Table;
  readonly taken: readonly Stretch[];
}

/**
 * The tables among stretches that stand in the order of their file, each with the stretches that it took. `above` is
 * the last table of the page before: it may go on here.
 */
export function findTables(stretches: readonly Stretch[], above?: Table): FoundTable[] {
  const found: FoundTable[] = [];
  const taken = new Set<Stretch>();
  let further = above;
  for (const region of regionsOf(rowsOf(stretches))) {
    if (region.flat().some(({ lines }) => lines.some(line => taken.has(line)))) continue;
    const table = (further && goingOn(further, region)) ?? ownTable(region, stretches, further);
    if (!table) continue;
    if (table.table.xs !== above?.xs) further = undefined;
    found.push(table);
    for (const one of table.taken) taken.add(one);
  }
  return found.map(one => (hasStrangers(one, stretches) ? unsure(one) : one));
}

function ownTable(
  region: readonly Row[],
  stretches: readonly Stretch[],
  above?: Table,
): FoundTable | undefined {
  if (region.filter(row => row.length > 1).length < 2)
    return region.some(isByColumn) ? sortedTable(region, stretches) : undefined;
  const found = tableOf(region);
  // Without headings it is the rest of the table above, whose columns it does not show.
  if (found && !found.table.isSure && isShortText(found.table)) return undefined;
  if (found && isList(found.table)) return undefined;
  return found && above && !hasHeadings(region) ? unsure(found) : found;
}

/** Whether something stands within the table that is no part of it: a heading perhaps. */
function hasStrangers({ taken }: FoundTable, stretches: readonly Stretch[]): boolean {
  const reach = boundsOf(taken.flatMap(({ box }) => box));
  const own = new Set(taken);
  return stretches.some(
    one =>
      !own.has(one) &&
      isAcross(one.box, reach) &&
      shares(one.box, reach, 1) > heightOf(one.box) / 4,
  );
}

const unsure = ({ table, taken }: FoundTable): FoundTable => ({
  table: { ...table, isSure: false },
  taken,
});

const isNumber = (text = "") => /^\d[\d.,]*$/.test(text);

/** A letterhead, or the answers of a question: few lines that only happen to have gaps. */
function isShortText({ rows }: Table): boolean {
  return rows.length < 5 && !rows.flat().some(({ text }) => isNumber(text));
}

/** Texts behind their numbers, letters or dots. */
function isList({ xs, rows }: Table): boolean {
  const isLabel = ({ column, text }: Cell) =>
    column > 0 || /^((\p{L}+ )?\(?(\d{1,3}|\p{L}|[ivx]+)[.:)]|[•▪●○◦–−-])$/iu.test(text);
  return xs.length === 3 && rows.every(row => row.length < 2 || row.every(isLabel));
}

/** Whether the first row names all columns, and holds no number. */
function hasHeadings([first = [], ...others]: readonly Row[]): boolean {
  return (
    others.every(row => row.length <= first.length) &&
    !first.some(({ lines }) => isNumber(lines[0]?.text))
  );
}

/** Some programs write a table column by column. Then only the lines tell the rows, and nobody can be sure. */
function sortedTable(
  region: readonly Row[],
  stretches: readonly Stretch[],
): FoundTable | undefined {
  const [, bottom, , top] = boxOf(region.flat());
  const found = tableOf(
    linesOf(stretches.filter(({ box }) => box[1] > bottom - 1 && box[3] < top + 1)),
  );
  return found && unsure(found);
}

/** Rows that follow each other closely, as long as nothing runs across their columns. */
function regionsOf(rows: readonly Row[]): Row[][] {
  const regions: Row[][] = [];
  let region: Row[] = [];
  const end = () => {
    while (region.at(-1)?.length === 1) region.pop();
    if (region.length && region.length <= mostRows) regions.push(...partsOf(region));
    region = [];
  };
  for (const row of rows) {
    const last = region.at(-1);
    if (last) {
      const [above, box] = [boxOf(last), boxOf(row)];
      const size = heightOf(row[0]?.lines[0]?.box ?? box);
      const gap = above[1] - box[3];
      const widest = region.reduce((most, one) => (one.length > most.length ? one : most));
      const runsAcross =
        row.length === 1 && widest.filter(one => isAcross(one.box, box)).length > 1;
      if (gap < -0.5 * size || gap > 4 * size || runsAcross) end();
    }
    if (row.length > 1 || region.length) region.push(row);
  }
  end();
  return regions;
}

/** A line between two tables looks like a row with one cell. The tables differ in their columns and headings. */
function partsOf(region: readonly Row[]): Row[][] {
  for (const [index, row] of region.entries()) {
    if (row.length > 1) continue;
    const [above, below] = [region.slice(0, index), region.slice(index + 1)];
    const isFull = (rows: readonly Row[]) => rows.filter(one => one.length > 1).length > 1;
    const next = below.slice(below.findIndex(one => one.length > 1));
    if (!isFull(above) || !isFull(below) || !hasHeadings(next)) continue;
    const [a, b] = [columnsOf(above).columns, columnsOf(below).columns];
    const boxOfColumn = ({ left, right }: Column): PdfRect => [left, 0, right, 0];
    const isTorn = (one: Column, others: readonly Column[]) =>
      others.filter(other => isAcross(boxOfColumn(one), boxOfColumn(other))).length !== 1;
    if (a.length !== b.length || a.some(one => isTorn(one, b))) {
      while (above.at(-1)?.length === 1) above.pop();
      return [above, ...partsOf(next)];
    }
  }
  return [[...region]];
}

/** The table with the columns of the one above, when everything fits into these. */
function goingOn(above: Table, region: readonly Row[]): FoundTable | undefined {
  const { xs } = above;
  const columnOf = ({ box }: Item) =>
    xs.findIndex((x, index) => x - 2 < box[0] && box[2] < (xs[index + 1] ?? -Infinity) + 2);
  if (region.some(row => row.some(item => columnOf(item) < 0))) return undefined;
  return madeOf(region, xs, item => ({ column: columnOf(item), columns: 1 }), above.isSure);
}

function tableOf(region: readonly Row[]): FoundTable | undefined {
  const { columns, isSure } = columnsOf(region);
  if (columns.length < 2) return undefined;
  const edges = columns
    .slice(1)
    .map(({ left }, index) => ((columns[index]?.right ?? 0) + left) / 2);
  const xs = [(columns[0]?.left ?? 0) - margin, ...edges, (columns.at(-1)?.right ?? 0) + margin];
  const headings = new Set(upperHeadings(region).flat());
  let isTorn = false;
  const placeOf = (item: Item, row: Row) => {
    const touched = columns.flatMap(({ left, right }, index) =>
      isAcross(item.box, [left, 0, right, 0]) ? [index] : [],
    );
    const middle = (item.box[0] + item.box[2]) / 2;
    const distances = columns.map(({ left, right }) => Math.abs((left + right) / 2 - middle));
    const first = touched[0] ?? distances.indexOf(Math.min(...distances));
    const own = { column: first, columns: (touched.at(-1) ?? first) - first + 1 };
    const { left = 0, right = 0 } = columns[first] ?? {};
    if (
      own.columns === 1 &&
      (!headings.has(item) || isAligned(item.box, [left, 0, right, 0], 3, 3))
    )
      return own;
    isTorn = true;
    return headings.has(item) ? (spanOf(item, row, columns) ?? own) : own;
  };
  const made = madeOf(region, xs, placeOf, isSure);
  return { ...made, table: { ...made.table, isSure: made.table.isSure && !isTorn } };
}

function madeOf(
  region: readonly Row[],
  xs: readonly number[],
  placeOf: (item: Item, row: Row) => { column: number; columns: number },
  isSure: boolean,
): FoundTable {
  let isDoubled = false;
  const rows = region.map(row => {
    const cells: Cell[] = [];
    for (const item of row) {
      const { column, columns } = placeOf(item, row);
      const pieces = item.lines.flatMap(line => line.pieces);
      const text = textWithin(pieces, xs[column] ?? 0, xs[column + columns] ?? 0);
      const last = cells.at(-1);
      if (last && column < last.column + last.columns) {
        isDoubled = true;
        cells[cells.length - 1] = { ...last, text: `${last.text} ${text}` };
      } else cells.push({ column, columns, rows: 1, text });
    }
    return cells;
  });
  return {
    table: { kind: "table", xs, rows, isRuled: false, isSure: isSure && !isDoubled },
    taken: region.flat().flatMap(({ lines }) => lines),
  };
}
