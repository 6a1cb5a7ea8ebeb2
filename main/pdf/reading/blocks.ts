/** What a page says, as lines and tables in the order in which they are read. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { sum } from "../../common/values.ts";
import { boundsOf } from "../geometry.ts";
import { findTables } from "./bare-tables.ts";
import { type Character, heightOf, isApart, isOnLine, type Piece, piecesOf } from "./characters.ts";
import { type Field, type Grid, gridsOf } from "./grids.ts";
import { linesIn, type Stretch, stretchOf, textWithin } from "./lines.ts";
import { type Row, rowsOf } from "./rows.ts";
import type { Drawn } from "./strokes.ts";

export interface Line {
  readonly kind: "line";
  /** Its stretches between wide gaps. */
  readonly cells: readonly string[];
  readonly box: PdfRect;
}

export interface Cell {
  readonly column: number;
  /** How many it takes up. */
  readonly columns: number;
  readonly rows: number;
  readonly text: string;
}

export interface Table {
  readonly kind: "table";
  /** The borders of its columns, from the left. */
  readonly xs: readonly number[];
  /** The cells that have a text, or take up more than one place. */
  readonly rows: readonly (readonly Cell[])[];
  readonly isRuled: boolean;
  /** Whether every text is certain to stand in the right row and column. */
  readonly isSure: boolean;
}

export type Block = Line | Table;

/**
 * `typed` tells how many of the letters, at the end, were typed into fields and comments; `above` is the last table of
 * the page before.
 */
export function blocksOf(
  characters: readonly Character[],
  typed: number,
  drawn: Drawn,
  above?: Table,
): Block[] {
  const grids = gridsOf(drawn);
  const placeOf = ({ box: [x0, y0, x1, y1] }: Character) => {
    for (const grid of grids) {
      const field = grid.fieldAt((x0 + x1) / 2, (y0 + y1) / 2);
      if (field) return { grid, field };
    }
    return undefined;
  };
  const isParted = (a: Character, b: Character) =>
    a.source !== b.source && placeOf(a)?.field !== placeOf(b)?.field;
  const count = characters.length - typed;
  const pieces = inReadingOrder(
    piecesOf(characters.slice(0, count), isParted),
    piecesOf(characters.slice(count), isParted),
  );

  const found: Found[] = [];
  const inFields = new Map<Field, Piece[]>();
  const free: Piece[] = [];
  const firstIn = new Map<Grid, number>();
  for (const [index, piece] of pieces.entries()) {
    const place = placeOf(piece.first);
    if (!place) free.push(piece);
    else {
      inFields.set(place.field, [...(inFields.get(place.field) ?? []), piece]);
      if (!firstIn.has(place.grid)) firstIn.set(place.grid, index);
    }
  }
  for (const [grid, at] of firstIn) {
    const { xs, ys } = grid;
    const box = boundsOf([xs[0] ?? 0, ys[0] ?? 0, xs.at(-1) ?? 0, ys.at(-1) ?? 0]);
    found.push({ at, box, block: ruledTable(grid, inFields) });
  }

  // Some files have no blanks at all, and draw each word by itself.
  const hasBlanks = characters.filter(one => one.isAfterBlank).length > characters.length / 30;
  const stretches = stretchesOf(free, hasBlanks);
  const placeIn = ({ pieces: [first] }: Stretch) => (first ? pieces.indexOf(first) : 0);
  const tables = findTables(
    stretches.filter(({ pieces: [piece] }) => !piece?.first.angle && !piece?.first.isSign),
    above?.isRuled ? undefined : above,
  );
  for (const { table, taken } of tables)
    found.push({
      at: Math.min(...taken.map(placeIn)),
      box: boundsOf(taken.flatMap(({ box }) => box)),
      block: table,
    });
  const inTables = new Set(tables.flatMap(({ taken }) => taken));
  for (const line of flowOf(stretches.filter(stretch => !inTables.has(stretch)))) {
    const box = boundsOf(line.flatMap(({ box }) => box));
    const cells = line.map(({ text }) => text);
    found.push({ at: Math.min(...line.map(placeIn)), box, block: { kind: "line", cells, box } });
  }
  return inOrder(found).map(({ block }) => block);
}

interface Found {
  /** Its place in the order of the file. */
  readonly at: number;
  readonly box: PdfRect;
  readonly block: Block;
}

/** From the top, unless some stand side by side: only the file knows how the columns of a newspaper go on. */
function inOrder(found: readonly Found[]): Found[] {
  const fromTop = found.toSorted((a, b) => b.box[3] - a.box[3]);
  const isLevel = ({ box }: Found, index: number) => {
    const above = fromTop[index - 1]?.box;
    return above && box[3] - above[1] > 0.5 * Math.min(heightOf(box), heightOf(above));
  };
  return fromTop.some(isLevel) ? found.toSorted((a, b) => a.at - b.at) : fromTop;
}

/** What was typed comes at the end of a page, and belongs to what stands left or right of it, or above. */
function inReadingOrder(own: readonly Piece[], typed: readonly Piece[]): Piece[] {
  const pieces = [...own];
  for (const piece of typed) {
    const [left, bottom, right, top] = piece.box;
    const middle = (bottom + top) / 2;
    const level = pieces.filter(({ box }) => box[1] < middle && middle < box[3]);
    const before = level
      .filter(({ box }) => box[2] < left + 2)
      .toSorted((a, b) => b.box[2] - a.box[2])[0];
    const behind = level
      .filter(({ box }) => box[0] > right - 2)
      .toSorted((a, b) => a.box[0] - b.box[0])[0];
    const [lowest] = pieces
      .filter(({ box }) => box[1] >= middle)
      .toSorted((a, b) => a.box[1] - b.box[1]);
    const above = lowest && pieces.findLast(({ first }) => isOnLine(first, lowest.first));
    const place =
      !before && behind ? pieces.indexOf(behind) : pieces.indexOf((before ?? above) as Piece) + 1;
    pieces.splice(place, 0, piece);
  }
  return pieces;
}

function ruledTable({ xs, ys, fields }: Grid, inFields: ReadonlyMap<Field, Piece[]>): Table {
  let isSure = true;
  const cellOf = (field: Field, pieces: readonly Piece[]): Cell => {
    const { column, columns, rows } = field;
    const [left = 0, right = 0] = [xs[column], xs[column + columns]];
    // Where a text runs over a border, nobody knows whose it is.
    const isInside = ({ box }: Piece) =>
      box[0] > left - heightOf(box) / 2 && box[2] < right + heightOf(box) / 2;
    if (!pieces.every(isInside)) isSure = false;
    return { column, columns, rows, text: textWithin(pieces, left, right) };
  };
  const rows = ys.slice(1).flatMap((_, row) => {
    const own = fields.filter(field => field.row === row);
    const parts = partsOf(own, inFields, xs.length - 1);
    return parts.map(part =>
      own
        .map(field => cellOf(field, part.get(field) ?? []))
        .filter(({ text, columns, rows }) => text || columns * rows > 1),
    );
  });
  return { kind: "table", xs, rows, isRuled: true, isSure };
}

/** Some tables have borders between their columns alone: their rows are told as in a table without borders. */
function partsOf(
  fields: readonly Field[],
  inFields: ReadonlyMap<Field, Piece[]>,
  columns: number,
): ReadonlyMap<Field, Piece[]>[] {
  const owners = new Map(
    fields.flatMap(field => linesIn(inFields.get(field) ?? []).map(line => [line, field] as const)),
  );
  const placeOf = ({ pieces }: Stretch) => Math.min(...pieces.map(({ first }) => first.index));
  const rows = rowsOf([...owners.keys()].sort((a, b) => placeOf(a) - placeOf(b)));
  const parts = rows.map(row => {
    const part = new Map<Field, Piece[]>();
    for (const line of row.flatMap(({ lines }) => lines)) {
      const field = owners.get(line);
      if (field) part.set(field, [...(part.get(field) ?? []), ...line.pieces]);
    }
    return part;
  });
  const isBelow = (row: Row, index: number) => {
    const [above, box] = [rows[index - 1], boundsOf(row.flatMap(item => item.box))];
    return !above || box[3] < boundsOf(above.flatMap(item => item.box))[1] + heightOf(box) / 2;
  };
  const isSplit =
    parts.length > 1 &&
    fields.every(field => field.rows === 1) &&
    sum(fields.map(field => field.columns)) === columns &&
    parts.every(part => part.size > 1) &&
    rows.every(isBelow);
  return isSplit ? parts : [inFields];
}

/** Joins what nearly touches on a line, in whatever order it was drawn. */
function stretchesOf(pieces: readonly Piece[], hasBlanks: boolean): Stretch[] {
  const stretches: Stretch[] = [];
  for (const piece of pieces) {
    let stretch = stretchOf([piece]);
    let place = stretches.length;
    for (;;) {
      const index = stretches.findIndex(other => isNear(other, stretch, hasBlanks));
      const [near] = index < 0 ? [] : stretches.splice(index, 1);
      if (!near) break;
      place = Math.min(place, index);
      stretch = stretchOf([...near.pieces, ...stretch.pieces]);
    }
    stretches.splice(place, 0, stretch);
  }
  return stretches;
}

function isNear(a: Stretch, b: Stretch, hasBlanks: boolean): boolean {
  const [left, right] = a.box[0] < b.box[0] ? [a, b] : [b, a];
  const [last, first] = [left.pieces.at(-1), right.pieces[0]];
  const gap = right.box[0] - left.box[2];
  if (!last || !first || !isOnLine(last.first, first.first) || gap > 0.55 * heightOf(first.box))
    return false;
  // What one text object draws belongs together, also where another has filled its gaps.
  const sources = new Set(left.pieces.map(piece => piece.first.source));
  const isOne = right.pieces.some(piece => sources.has(piece.first.source));
  return gap < 0 || isOne || !hasBlanks || !isApart(last.last, first.first);
}

/** Lines in the order of their file: a page may have two columns of them. */
function flowOf(stretches: readonly Stretch[]): Stretch[][] {
  const lines: Stretch[][] = [];
  for (const stretch of stretches) {
    const last = lines.at(-1)?.at(-1);
    const [a, b] = [last?.pieces[0], stretch.pieces[0]];
    if (last && a && b && isOnLine(a.first, b.first) && stretch.box[0] >= last.box[2])
      lines.at(-1)?.push(stretch);
    else lines.push([stretch]);
  }
  return lines;
}
