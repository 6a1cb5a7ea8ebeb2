/**
 * Whoever selects a column, by a drag or with a key that is held down, easily goes a little too far. Right beside the
 * table that still means the cells: the text there, and all columns with it, are selected only by going on.
 */
import { Plugin, Selection, TextSelection } from "prosemirror-state";
import { cellAround, selectedCells } from "./cells.ts";

/** What is selected up to the edge of the table, for a selection that ends in the paragraph beside it. */
export function upToEdge(selection: Selection, before: Selection): Selection | undefined {
  const { $anchor, $head } = selection;
  const around = cellAround($anchor);
  if (!around || $head.sharedDepth($anchor.pos) >= around.depth - 2) return undefined;
  const { cell, grid, start, depth } = around;
  const isBelow = $head.pos > $anchor.pos;
  const $edge = $anchor.doc.resolve(isBelow ? $anchor.after(depth - 2) : start - 1);
  const beside = isBelow ? $edge.nodeAfter : $edge.nodeBefore;
  const isBeside = beside?.isTextblock && Math.abs($head.pos - $edge.pos) < beside.nodeSize;
  if (!isBeside) return undefined;
  const row = isBelow ? grid.places.length - 1 : 0;
  const last =
    before.$head.sharedDepth($anchor.pos) >= depth - 2 && cellAround(before.$head, depth);
  const column = last && last.start === start ? last.cell.column : cell.column;
  const target = grid.places[row]?.[column] ?? grid.places[row]?.findLast(Boolean);
  if (!target) return undefined;
  const edge = start + target.offset + (isBelow ? target.node.nodeSize - 1 : 1);
  const found = Selection.findFrom($anchor.doc.resolve(edge), isBelow ? -1 : 1, true);
  return found ? TextSelection.between($anchor, found.$head) : undefined;
}

export function edgeOfTable(): Plugin {
  let isDrag = false;
  return new Plugin({
    props: {
      handleDOMEvents: {
        mousedown(_, { shiftKey }) {
          isDrag = !shiftKey;
          return false;
        },
      },
      handleKeyDown({ state: { selection } }, { key, shiftKey, repeat }) {
        if (!repeat || !shiftKey || !/^Arrow(?:Up|Down)$/.test(key)) return false;
        const { grid, depth } = selectedCells(selection) ?? {};
        const cell = grid && cellAround(selection.$head, depth)?.cell;
        if (!cell) return false;
        return key === "ArrowDown" ? cell.row + cell.height === grid.places.length : cell.row === 0;
      },
    },
    appendTransaction(transactions, before, { selection, tr }) {
      if (!isDrag || !transactions.some(one => one.getMeta("pointer"))) return null;
      const cells = upToEdge(selection, before.selection);
      return cells ? tr.setSelection(cells) : null;
    },
  });
}
