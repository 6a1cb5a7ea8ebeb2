/**
 * Tables without borders. A file writes a table row by row and cell by cell, which tells the rows, also where a cell
 * has several lines; the places that the rows share tell the columns.
 */
import type { PdfRect } from "../../../../bridge/records/pdf.ts";
import { sum } from "../../../../main/common/values.ts";
import { boundsOf } from "../../../../main/pdf/geometry.ts";
import type { Cell, Table } from "./blocks.ts";
import { heightOf } from "./characters.ts";
import { type Stretch, textWithin } from "./lines.ts";

/** Lines that stand closely one below the other: a cell, or a paragraph. */
interface Item {
  readonly lines: readonly Stretch[];
  readonly box: PdfRect;
}
export type Row = readonly Item[];

interface Column {
  readonly left: number;
  readonly right: number;
  /** The rows that have something in it. */
  readonly rows: ReadonlySet<number>;
}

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

/** Whether the first row names all columns, and holds no number. */
function hasHeadings([first = [], ...others]: readonly Row[]): boolean {
  const isNumber = ({ lines }: Item) => /^[\d.,]+$/.test(lines[0]?.text ?? "");
  return others.every(row => row.length <= first.length) && !first.some(isNumber);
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

const itemOf = (lines: readonly Stretch[]): Item => ({
  lines,
  box: boundsOf(lines.flatMap(({ box }) => box)),
});
const boxOf = (row: Row) => boundsOf(row.flatMap(({ box }) => box));
const shares = (a: PdfRect, b: PdfRect, axis: 0 | 1) =>
  Math.min(a[axis + 2] ?? 0, b[axis + 2] ?? 0) - Math.max(a[axis] ?? 0, b[axis] ?? 0);
const isAcross = (a: PdfRect, b: PdfRect) => shares(a, b, 0) > 1;

/** Whether they begin, end or have their middle at one place. */
function isAligned(a: PdfRect, b: PdfRect, indent: number, tolerance: number): boolean {
  const [left, right] = [a[0] - b[0], a[2] - b[2]];
  return (
    Math.abs(left) < indent || Math.abs(right) < tolerance || Math.abs(left + right) < 2 * tolerance
  );
}

/** Each stretch goes on the one before it, stands beside it, or begins a row. */
export function rowsOf(stretches: readonly Stretch[]): Row[] {
  const items: Stretch[][] = [];
  for (const stretch of stretches) {
    const last = items.at(-1)?.at(-1);
    const size = heightOf(stretch.box);
    const gap = last ? last.box[1] - stretch.box[3] : Infinity;
    const isClose = Math.abs(gap) < 0.5 * size;
    if (last && isClose && isAligned(last.box, stretch.box, 2 * size, 0.5 * size))
      items.at(-1)?.push(stretch);
    else items.push([stretch]);
  }
  const rows: Item[][] = [];
  for (const item of items.map(itemOf)) {
    const row = rows.at(-1);
    const size = heightOf(item.lines[0]?.box ?? item.box);
    const isLevel = ({ box }: { box: PdfRect }) => shares(box, item.box, 1) > 0.2 * size;
    const isBeside = (row: Row) => {
      const { lines = [] } = row.at(-1) ?? {};
      const level = lines.filter(isLevel);
      const right = Math.max(...(level.length ? level : lines).map(({ box }) => box[2]));
      return item.box[0] > right - 1 && row.some(isLevel);
    };
    if (row && isBeside(row)) row.push(item);
    else rows.push([item]);
  }
  return rows.flatMap(withoutLinesAbove);
}

/** What stands closely above a row's first cell is no part of it, unless the other cells are centred beside both. */
function withoutLinesAbove(row: Row): Row[] {
  const [first, ...others] = row;
  if (!first || !others.length) return [row];
  const beside = boxOf(others);
  const middle = ([, bottom, , top]: PdfRect) => (bottom + top) / 2;
  const size = heightOf(first.lines[0]?.box ?? beside);
  if (Math.abs(middle(first.box) - middle(beside)) < 0.25 * size) return [row];
  const isAbove = ({ box }: Stretch) => box[1] > beside[3] - 0.3 * size;
  const own = first.lines.filter(line => !isAbove(line));
  if (!own.length) return [row];
  return [...first.lines.filter(isAbove).map(line => [itemOf([line])]), [itemOf(own), ...others]];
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

/** Long columns of short lines: no newspaper looks like this. */
function isByColumn(row: Row): boolean {
  const lines = row.flatMap(item => (item.lines.length > 2 ? item.lines : []));
  return (
    row.length > 1 &&
    lines.length > 5 &&
    sum(lines.map(({ text }) => text.length)) < 12 * lines.length
  );
}

/** From the top, each from the left. */
function linesOf(stretches: readonly Stretch[]): Row[] {
  const baseline = ({ pieces }: Stretch) => pieces[0]?.first.baseline ?? 0;
  const lines: Stretch[][] = [];
  for (const stretch of stretches.toSorted((a, b) => baseline(b) - baseline(a))) {
    const first = lines.at(-1)?.[0];
    const isSame = first && baseline(first) - baseline(stretch) < 0.3 * heightOf(stretch.box);
    if (isSame) lines.at(-1)?.push(stretch);
    else lines.push([stretch]);
  }
  return lines.map(line => line.toSorted((a, b) => a.box[0] - b.box[0]).map(one => itemOf([one])));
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

/** The rows above the first that has the most cells. */
function upperHeadings(region: readonly Row[]): readonly Row[] {
  const most = Math.max(...region.map(row => row.length));
  return region.slice(
    0,
    region.findIndex(row => row.length === most),
  );
}

/** A heading that is centred over several columns, none of which has another heading. */
function spanOf(item: Item, row: Row, columns: readonly Column[]) {
  const middle = (item.box[0] + item.box[2]) / 2;
  const spans = columns.flatMap(({ left }, column) =>
    columns.slice(column).flatMap((last, more) => {
      const reach: PdfRect = [left, 0, last.right, 0];
      if (row.some(one => (one === item) !== isAcross(one.box, reach))) return [];
      // Cells reach beyond what stands in them: to the right of it, or to the left.
      const next = columns[column + more + 1]?.left ?? last.right;
      const before = columns[column - 1]?.right ?? left;
      const middles = [left + last.right, left + next, before + last.right];
      const distance = Math.min(...middles.map(twice => Math.abs(twice / 2 - middle)));
      return [{ column, columns: more + 1, distance }];
    }),
  );
  return spans.toSorted((a, b) => a.distance - b.distance)[0];
}

function madeOf(
  region: readonly Row[],
  xs: readonly number[],
  placeOf: (item: Item, row: Row) => { column: number; columns: number },
  isSure: boolean,
): FoundTable {
  let isDoubled = false;
  const rows = region.map(row => {
    const cells = row.map((item): Cell => {
      const { column, columns } = placeOf(item, row);
      const pieces = item.lines.flatMap(line => line.pieces);
      const text = textWithin(pieces, xs[column] ?? 0, xs[column + columns] ?? 0);
      return { column, columns, rows: 1, text };
    });
    if (cells.some((cell, index) => index && cell.column < endOf(cells[index - 1])))
      isDoubled = true;
    return cells;
  });
  return {
    table: { kind: "table", xs, rows, isRuled: false, isSure: isSure && !isDoubled },
    taken: region.flat().flatMap(({ lines }) => lines),
  };
}

const endOf = (cell?: Cell) => (cell ? cell.column + cell.columns : 0);

/** Cells above each other make a column. */
function columnsOf(region: readonly Row[]): { columns: readonly Column[]; isSure: boolean } {
  let parts: Column[] = [];
  const headings = upperHeadings(region);
  for (const [index, row] of region.entries())
    for (const { box } of row) {
      const met = region.flatMap(other => {
        const boxes = other === row ? [] : other.map(one => one.box);
        return [boxes.filter(one => isAcross(one, box))];
      });
      // What stands over several columns, or beside the middle of one, says nothing about them.
      const isOver = headings.includes(row) && met.flat().length > 0;
      if (met.some(boxes => boxes.length > 1)) continue;
      if (isOver && !met.flat().some(one => isAligned(one, box, 3, 3))) continue;
      const touched = parts.filter(({ left, right }) => isAcross(box, [left, 0, right, 0]));
      parts = parts.filter(part => !touched.includes(part));
      parts.push({
        left: Math.min(box[0], ...touched.map(({ left }) => left)),
        right: Math.max(box[2], ...touched.map(({ right }) => right)),
        rows: new Set([index, ...touched.flatMap(({ rows }) => [...rows])]),
      });
    }
  return paired(parts.toSorted((a, b) => a.left - b.left));
}

/**
 * A heading need not stand above its numbers: one may lie at the left of the column, the others at its right. So
 * neighbours that no row has both are one column, in the way that leaves the fewest. Where there are two such ways,
 * or no heading among those that are joined, nobody can be sure.
 */
function paired(parts: readonly Column[]): { columns: readonly Column[]; isSure: boolean } {
  interface Way {
    readonly columns: readonly Column[];
    readonly ways: number;
    readonly unevenness: number;
  }
  const best: Way[] = [{ columns: [], ways: 1, unevenness: 0 }];
  for (let end = 1; end <= parts.length; end++) {
    let rows: ReadonlySet<number> = new Set();
    let chosen: Way = { columns: parts, ways: 0, unevenness: Infinity };
    for (let start = end - 1; start >= 0; start--) {
      const [part, before] = [parts[start], best[start]];
      if (!part || !before || !rows.isDisjointFrom(part.rows)) break;
      rows = rows.union(part.rows);
      const column = { left: part.left, right: parts[end - 1]?.right ?? part.right, rows };
      const columns = [...before.columns, column];
      const unevenness = before.unevenness + (column.right - column.left) ** 2;
      const isEqual = chosen.ways > 0 && columns.length === chosen.columns.length;
      const ways = before.ways + (isEqual ? chosen.ways : 0);
      const isBetter = isEqual
        ? unevenness < chosen.unevenness
        : !chosen.ways || columns.length < chosen.columns.length;
      if (isBetter) chosen = { columns, ways, unevenness };
      else if (isEqual) chosen = { ...chosen, ways };
    }
    best.push(chosen);
  }
  const { columns, ways } = best.at(-1) ?? { columns: [], ways: 0 };
  const isPlain = columns.length === parts.length;
  return { columns, isSure: isPlain || (ways === 1 && columns.every(({ rows }) => rows.has(0))) };
}
