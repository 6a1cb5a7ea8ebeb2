/** The grids that the borders of a page make. */
import type { Drawn, Stroke } from "./strokes.ts";

/** A field between borders; it may take up several columns and rows. */
export interface Field {
  readonly row: number;
  readonly column: number;
  readonly rows: number;
  readonly columns: number;
}

export interface Grid {
  /** Its borders, from the left and from the top. */
  readonly xs: readonly number[];
  readonly ys: readonly number[];
  readonly fields: readonly Field[];
  /** The field at a place, when that lies in the grid. */
  fieldAt(x: number, y: number): Field | undefined;
}

/** Borders that are this near to each other are one: some are drawn double, and ends seldom meet exactly. */
const tolerance = 3.5;
/** A page with more is a drawing. */
const mostStrokes = 4000;

/** Every table that is drawn with borders, the smallest first: one may stand in a field of another. */
export function gridsOf({ across, upright }: Pick<Drawn, "across" | "upright">): Grid[] {
  if (across.length + upright.length > mostStrokes) return [];
  return groupsOf(across, upright)
    .flatMap(group => gridOf(group.across, group.upright) ?? [])
    .sort((a, b) => areaOf(a) - areaOf(b));
}

function areaOf({ xs, ys }: Grid): number {
  return ((xs.at(-1) ?? 0) - (xs[0] ?? 0)) * ((ys[0] ?? 0) - (ys.at(-1) ?? 0));
}

const covers = ({ from, to }: Stroke, at: number) => from - tolerance <= at && at <= to + tolerance;

/** Strokes that touch each other belong together. */
function groupsOf(across: readonly Stroke[], upright: readonly Stroke[]) {
  const groups: { across: Stroke[]; upright: Stroke[] }[] = [];
  const free = new Set(upright);
  const waiting = new Set(across);
  for (const first of across) {
    if (!waiting.delete(first)) continue;
    const group = { across: [first], upright: [] as Stroke[] };
    for (const line of group.across) {
      for (const border of free) {
        if (!covers(line, border.at) || !covers(border, line.at)) continue;
        free.delete(border);
        group.upright.push(border);
        for (const other of waiting) {
          if (!covers(other, border.at) || !covers(border, other.at)) continue;
          waiting.delete(other);
          group.across.push(other);
        }
      }
    }
    groups.push(group);
  }
  return groups;
}

function gridOf(across: readonly Stroke[], upright: readonly Stroke[]): Grid | undefined {
  const ends = (strokes: readonly Stroke[]) => strokes.flatMap(({ from, to }) => [from, to]);
  // Some tables have no borders at their sides.
  const xs = merged([...upright.map(({ at }) => at), ...ends(across)]);
  const ys = merged([...across.map(({ at }) => at), ...ends(upright)]).reverse();
  const [columns, rows] = [xs.length - 1, ys.length - 1];
  if (!upright.length || columns < 1 || rows < 1 || columns * rows < 2) return undefined;

  const middle = (places: readonly number[], index: number) =>
    ((places[index] ?? 0) + (places[index + 1] ?? 0)) / 2;
  const isDrawn = (strokes: readonly Stroke[], at: number, between: number) =>
    strokes.some(
      one => Math.abs(one.at - at) <= tolerance && one.from < between && between < one.to,
    );
  const isOpenRight = (row: number, column: number) =>
    column + 1 < columns && !isDrawn(upright, xs[column + 1] ?? 0, middle(ys, row));
  const isOpenBelow = (row: number, column: number) =>
    row + 1 < rows && !isDrawn(across, ys[row + 1] ?? 0, middle(xs, column));

  const owners: (Field | undefined)[] = Array(columns * rows);
  const fields: Field[] = [];
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++) {
      if (owners[row * columns + column]) continue;
      let [right, below] = [column, row];
      while (isOpenRight(row, right) && !owners[row * columns + right + 1]) right++;
      while (isOpenBelow(below, column)) below++;
      const field = { row, column, rows: below - row + 1, columns: right - column + 1 };
      for (let y = row; y <= below; y++)
        for (let x = column; x <= right; x++) owners[y * columns + x] ??= field;
      fields.push(field);
    }
  if (fields.length < 2) return undefined;
  const indexOf = (borders: readonly number[], isPast: (border: number) => boolean) =>
    borders.findIndex(border => !isPast(border)) - 1;
  return {
    xs,
    ys,
    fields,
    fieldAt(x, y) {
      const column = indexOf(xs, border => border <= x);
      const row = indexOf(ys, border => border >= y);
      return column < 0 || row < 0 ? undefined : owners[row * columns + column];
    },
  };
}

function merged(places: readonly number[]): number[] {
  const distinct: number[] = [];
  for (const place of places.toSorted((a, b) => a - b))
    if (place - (distinct.at(-1) ?? -Infinity) > tolerance) distinct.push(place);
  return distinct;
}
