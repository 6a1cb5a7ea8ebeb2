/**
 * What is selected in a table. A selection whose ends lie in two cells of one table means the cells between them, by rows
 * and columns; one that goes on outside the table means whole rows. Whatever works on what is selected asks here.
 */
import type { Node, ResolvedPos } from "prosemirror-model";
import { type Selection, TextSelection } from "prosemirror-state";
import { nodes } from "../model/schema.ts";
import { type Cell, type Grid, gridOf } from "../model/table-grid.ts";

export interface Range {
  readonly from: number;
  readonly to: number;
}

/** A cell among the others of its table. */
export interface CellPlace {
  readonly cell: Cell;
  readonly grid: Grid;
  readonly table: Node;
  /** Where the table's content begins. */
  readonly start: number;
  /** Of the cell. */
  readonly depth: number;
}

/** Of the innermost cell around a place. */
export function cellDepth($pos: ResolvedPos): number | undefined {
  for (let depth = $pos.depth; depth > 0; depth--)
    if ($pos.node(depth).type === nodes.cell) return depth;
  return undefined;
}

/** The innermost cell around a place, or the one at that depth. */
export function cellAround($pos: ResolvedPos, depth = cellDepth($pos)): CellPlace | undefined {
  if (depth === undefined) return undefined;
  const [table, start] = [$pos.node(depth - 2), $pos.start(depth - 2)];
  const grid = gridOf(table);
  const cell = grid.cells.find(({ offset }) => start + offset === $pos.before(depth));
  return cell && { cell, grid, table, start, depth };
}

export interface SelectedCells extends Omit<CellPlace, "cell"> {
  /** In the order of the text. */
  readonly cells: readonly Cell[];
}

export function selectedCells({ $anchor, $head }: Selection): SelectedCells | undefined {
  const shared = $anchor.sharedDepth($head.pos);
  const { type } = $anchor.node(shared);
  const depth = type === nodes.table ? shared + 2 : type === nodes.row ? shared + 1 : 0;
  if (depth === 0 || Math.min($anchor.depth, $head.depth) < depth) return undefined;
  const [one, other] = [cellAround($anchor, depth), cellAround($head, depth)];
  if (!one || !other) return undefined;
  const { grid, table, start } = one;
  return { grid, table, start, depth, cells: withMerged(grid, [one.cell, other.cell]) };
}

interface Rows extends Range, Pick<CellPlace, "start"> {
  readonly cells: readonly Cell[];
}

/** At one end of a selection: the rows of the table that this end is in and the other is not. */
function rowsAt($end: ResolvedPos, $other: ResolvedPos): Rows | undefined {
  let depth = $end.sharedDepth($other.pos) + 1;
  while (depth < $end.depth && $end.node(depth).type !== nodes.table) depth++;
  const { cell, grid, start } = (depth < $end.depth && cellAround($end, depth + 2)) || {};
  if (!cell || !grid || start === undefined) return undefined;
  const isDown = $other.pos > $end.pos;
  const cells = withMerged(
    grid,
    grid.cells.filter(({ row, height }) =>
      isDown ? row + height > cell.row : row < cell.row + cell.height,
    ),
  );
  const { top, bottom } = frameOf(cells);
  const isWhole = cells.length === grid.cells.length;
  const $start = $end.doc.resolve(start);
  return {
    cells,
    start,
    from: isWhole ? start - 1 : $start.posAtIndex(top),
    to: isWhole ? $end.after(depth) : $start.posAtIndex(bottom),
  };
}

/** All from one end to the other, for a selection that is not one of cells. */
export const wholeRange = ({ $from, $to }: Selection): Range => ({
  from: rowsAt($from, $to)?.from ?? $from.pos,
  to: rowsAt($to, $from)?.to ?? $to.pos,
});

/** The rows and columns that some cells cover together; the ends are not among them. */
export const frameOf = (cells: readonly Cell[]) => ({
  top: Math.min(...cells.map(({ row }) => row)),
  left: Math.min(...cells.map(({ column }) => column)),
  bottom: Math.max(...cells.map(({ row, height }) => row + height)),
  right: Math.max(...cells.map(({ column, width }) => column + width)),
});

/** The cells between some. A merged one comes whole, with the rows and columns that it covers. */
function withMerged({ cells }: Grid, some: readonly Cell[]): readonly Cell[] {
  let found = some;
  for (let before = 0; before < found.length; ) {
    before = found.length;
    const { top, left, bottom, right } = frameOf(found);
    found = cells.filter(
      ({ row, column, width, height }) =>
        row < bottom && row + height > top && column < right && column + width > left,
    );
  }
  return found;
}

const contentOf = (start: number, { offset, node }: Cell): Range => ({
  from: start + offset + 1,
  to: start + offset + node.nodeSize - 1,
});

/** The stretches of text that are selected: the content of each cell, or else one from end to end. */
export function selectedRanges(selection: Selection): readonly Range[] {
  const { start = 0, cells } = selectedCells(selection) ?? {};
  return cells?.map(cell => contentOf(start, cell)) ?? [wholeRange(selection)];
}

/** The contents of all cells that are selected as such, and not as a stretch of text. */
export function wholeCells(selection: Selection): readonly Range[] {
  const { $from, $to } = selection;
  const found = selectedCells(selection);
  return [...(found ? [found] : [rowsAt($from, $to), rowsAt($to, $from)])].flatMap(
    some => some?.cells.map(cell => contentOf(some.start, cell)) ?? [],
  );
}

/** The same selection, from the start of the first text that is selected to the end of the last. */
export function fromEdgeToEdge(selection: Selection): Selection {
  const { grid, start = 0, cells = [] } = selectedCells(selection) ?? {};
  const [first] = cells;
  const last = cells.findLast(
    cell => grid && first && withMerged(grid, [first, cell]).length === cells.length,
  );
  const ends = first && last && [contentOf(start, first).from, contentOf(start, last).to];
  const { from, to } = wholeRange(selection);
  const [$from, $to] = (ends ?? [from, to]).map(pos => selection.$from.doc.resolve(pos));
  return $from && $to ? TextSelection.between($from, $to) : selection;
}
