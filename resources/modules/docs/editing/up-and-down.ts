/**
 * The keys that lead from line to line, and from cell to cell while a selection is extended. Within a paragraph the
 * browser finds the next line. At its edge it would go on where the text does, which is the next cell of the row.
 */
import type { Node, ResolvedPos } from "prosemirror-model";
import { type Command, Selection, TextSelection } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { clamp } from "../../../../main/common/values.ts";
import { nodes } from "../model/schema.ts";
import { type Cell, gridOf } from "../model/table-grid.ts";
import { cellAround, cellDepth, selectedCells } from "./cells.ts";

type Direction = -1 | 1;

/** A block or a cell, and where it stands. */
interface Placed {
  readonly node: Node;
  readonly pos: number;
}

/** To the next line, where a cell ends or a table begins. */
export function toLine(by: Direction, extend = false): Command {
  /** Several lines in turn are left at one distance from the edge, however short those between are. */
  let goal: { selection: Selection; x: number } | undefined;
  return (state, dispatch, view) => {
    const { selection, doc } = state;
    if (!view || !(selection instanceof TextSelection)) return false;
    const { $anchor, $head, $from, $to } = selection;
    const $pos = extend ? $head : by > 0 ? $to : $from;
    const cells = extend ? selectedCells(selection) : undefined;
    const x = goal?.selection === selection ? goal.x : view.coordsAtPos($pos.pos).left;
    const next = nextBlock(view, $pos, by, x, cells?.depth);
    if (next === "beside") return false;
    const here = selection.empty
      ? state
      : state.apply(state.tr.setSelection(TextSelection.create(doc, $pos.pos)));
    if (!cells && !view.endOfTextblock(by > 0 ? "down" : "up", here)) return false;
    const edge = next && doc.resolve(by > 0 ? next.pos : next.pos + next.node.nodeSize);
    const found = edge && Selection.findFrom(edge, by, true);
    if (!found || !dispatch) return true;
    const select = (pos: number) => {
      const $to = doc.resolve(pos);
      const { tr } = view.state;
      dispatch(
        tr.setSelection(TextSelection.between(extend ? $anchor : $to, $to)).scrollIntoView(),
      );
    };
    select(found.head);
    select(placeInLine(view, found.$head, x));
    goal = { selection: view.state.selection, x };
    return true;
  };
}

/** The place at a distance from the window's edge in the line of another one, which is in sight. */
function placeInLine(view: EditorView, $line: ResolvedPos, x: number): number {
  const { top, bottom } = view.coordsAtPos($line.pos);
  const { left, right } = boxOf(view, $line.before());
  const hit = view.posAtCoords({ left: clamp(x, left + 1, right - 1), top: (top + bottom) / 2 });
  return hit && hit.pos >= $line.start() && hit.pos <= $line.end() ? hit.pos : $line.pos;
}

const boxOf = (view: EditorView, pos: number) =>
  (view.nodeDOM(pos) as Element).getBoundingClientRect();

/**
 * What stands above or below a paragraph, or the cell at `depth` around it; "beside" where no table has a part in it.
 * Nothing stands beyond the ends of the document.
 */
function nextBlock(
  view: EditorView,
  $pos: ResolvedPos,
  by: Direction,
  x: number,
  depth = $pos.depth,
): Placed | "beside" | undefined {
  for (let level = depth; level > 0; level--) {
    const { type } = $pos.node(level);
    if (type === nodes.cell) {
      const next = cellBeyond(view, $pos, level, by, x);
      if (next) return innermost(view, next, by, x);
    } else if (type !== nodes.row) {
      const sibling = $pos.node(level - 1).maybeChild($pos.index(level - 1) + by);
      if (!sibling) continue;
      if (level === $pos.depth && sibling.type !== nodes.table) return "beside";
      const pos = by > 0 ? $pos.after(level) : $pos.before(level) - sibling.nodeSize;
      return innermost(view, { node: sibling, pos }, by, x);
    }
  }
  return cellDepth($pos) === undefined ? "beside" : undefined;
}

/** The cell of the next row in the same column. */
function cellBeyond(
  view: EditorView,
  $pos: ResolvedPos,
  depth: number,
  by: Direction,
  x: number,
): Placed | undefined {
  const around = cellAround($pos, depth);
  if (!around) return undefined;
  const { cell, start, grid } = around;
  const rows =
    by > 0 ? grid.places.slice(cell.row + cell.height) : grid.places.slice(0, cell.row).reverse();
  for (const places of rows) {
    const next = cellUnder(view, places.slice(cell.column, cell.column + cell.width), start, x);
    if (next) return next;
  }
  return undefined;
}

/** The first or the last block in a cell or a table; of several cells in a row the one at that distance. */
function innermost(view: EditorView, { node, pos }: Placed, by: Direction, x: number): Placed {
  const isTable = node.type === nodes.table;
  const next =
    isTable && cellUnder(view, gridOf(node).places.at(by > 0 ? 0 : -1) ?? [], pos + 1, x);
  if (next) return innermost(view, next, by, x);
  const inner = by > 0 ? node.firstChild : node.lastChild;
  if (!inner || node.isTextblock || isTable) return { node, pos };
  const place = by > 0 ? pos + 1 : pos + node.nodeSize - 1 - inner.nodeSize;
  return innermost(view, { node: inner, pos: place }, by, x);
}

function cellUnder(
  view: EditorView,
  covering: readonly (Cell | undefined)[],
  start: number,
  x: number,
): Placed | undefined {
  const cells = [...new Set(covering)].filter(cell => cell !== undefined);
  const distanceOf = ({ offset }: Cell) => {
    const { left, right } = boxOf(view, start + offset);
    return Math.max(left - x, x - right);
  };
  const [nearest] =
    cells.length > 1 ? cells.toSorted((a, b) => distanceOf(a) - distanceOf(b)) : cells;
  return nearest && { node: nearest.node, pos: start + nearest.offset };
}

/** Extends a selection beyond the edge of its cell, and from then on by cells. It ends at the edge of the table. */
export const extendToCell =
  (by: Direction): Command =>
  ({ selection, tr, doc }, dispatch) => {
    const { $anchor, $head } = selection;
    const depth = selectedCells(selection)?.depth;
    const around = cellAround($head, depth);
    if (!around || !(selection instanceof TextSelection)) return false;
    const { cell, grid, start } = around;
    const [first, last] = [start + cell.offset + 1, start + cell.offset + cell.node.nodeSize - 1];
    const edge = Selection.findFrom(doc.resolve(by > 0 ? last : first), by > 0 ? -1 : 1, true);
    const isAtEdge = edge?.head === $head.pos && $anchor.pos >= first && $anchor.pos <= last;
    if (depth === undefined && !isAtEdge) return false;
    const next = grid.places[cell.row]?.[by > 0 ? cell.column + cell.width : cell.column - 1];
    const found = next && Selection.findFrom(doc.resolve(start + next.offset + 1), 1, true);
    if (found)
      dispatch?.(tr.setSelection(TextSelection.between($anchor, found.$head)).scrollIntoView());
    return true;
  };
