/** The rows of a table without borders. A file writes it row by row and cell by cell, also where a cell has several lines. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { sum } from "../../common/values.ts";
import { boundsOf } from "../geometry.ts";
import { heightOf } from "./characters.ts";
import type { Stretch } from "./lines.ts";

/** Lines that stand closely one below the other: a cell, or a paragraph. */
export interface Item {
  readonly lines: readonly Stretch[];
  readonly box: PdfRect;
}
export type Row = readonly Item[];

const itemOf = (lines: readonly Stretch[]): Item => ({
  lines,
  box: boundsOf(lines.flatMap(({ box }) => box)),
});
export const boxOf = (row: Row) => boundsOf(row.flatMap(({ box }) => box));
export const shares = (a: PdfRect, b: PdfRect, axis: 0 | 1) =>
  Math.min(a[axis + 2] ?? 0, b[axis + 2] ?? 0) - Math.max(a[axis] ?? 0, b[axis] ?? 0);
export const isAcross = (a: PdfRect, b: PdfRect) => shares(a, b, 0) > 1;

/** Whether they begin, end or have their middle at one place. */
export function isAligned(a: PdfRect, b: PdfRect, indent: number, tolerance: number): boolean {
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

/** Long columns of short lines: no newspaper looks like this. */
export function isByColumn(row: Row): boolean {
  const lines = row.flatMap(item => (item.lines.length > 2 ? item.lines : []));
  return (
    row.length > 1 &&
    lines.length > 5 &&
    sum(lines.map(({ text }) => text.length)) < 12 * lines.length
  );
}

/** From the top, each from the left. */
export function linesOf(stretches: readonly Stretch[]): Row[] {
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
