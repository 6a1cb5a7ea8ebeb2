/** The columns of a table without borders, told by the places that its rows share. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { type Item, isAcross, isAligned, type Row } from "./rows.ts";

export interface Column {
  readonly left: number;
  readonly right: number;
  /** The rows that have something in it. */
  readonly rows: ReadonlySet<number>;
}

/** Cells above each other make a column. */
export function columnsOf(region: readonly Row[]): { columns: readonly Column[]; isSure: boolean } {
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

/** The rows above the first that has the most cells. */
export function upperHeadings(region: readonly Row[]): readonly Row[] {
  const most = Math.max(...region.map(row => row.length));
  return region.slice(
    0,
    region.findIndex(row => row.length === most),
  );
}

/** A heading that is centred over several columns, none of which has another heading. */
export function spanOf(item: Item, row: Row, columns: readonly Column[]) {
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
