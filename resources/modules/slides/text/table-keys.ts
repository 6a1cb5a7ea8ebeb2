/** Where the keys lead that go from cell to cell. */
import type { EditorView } from "prosemirror-view";
import type { TableCellNode, TableNode } from "../../../../main/deck/render/scene/index.ts";
import { addLine } from "../deck/add-line.ts";
import type { Reply } from "../deck/changes.ts";
import { endDraft } from "../deck/draft.ts";
import { select, type Target, tryEdit } from "../deck/edit.ts";
import { type Cell, cellBeside, cellOf } from "../deck/nodes.ts";
import { deck } from "../deck/state.ts";
import { BACK_TAB } from "./catch-keys.ts";
import type { TextPlace } from "./place.ts";
import type { Start } from "./typing.ts";

/** The cell to which Tab leads, or Shift+Tab. */
export const cellAfter = ({ cells }: TableNode, cell: TableCellNode | undefined, tab: string) =>
  cells[cells.indexOf(cell as TableCellNode) + (tab === BACK_TAB ? -1 : 1)];

export const withRow = ({ gridY }: TableNode, target: Target): Promise<Reply> =>
  addLine(target, "insert-row", gridY.length - 2);

/** From the text of a cell Tab selects the next one, or makes it. Nothing where it only ends the typing. */
export function byTab(
  node: TableNode,
  cell: Cell | undefined,
  tab: string,
  text: string,
): Start | undefined {
  const next = cellAfter(node, cellOf(node, cell), tab);
  if (next) {
    select({ nodes: [node], cell: { row: next.row, col: next.col } });
    return { text, isWhole: true };
  }
  if (tab !== BACK_TAB) return { text, after: tryEdit(target => withRow(node, target)) };
  const ended = endDraft();
  return text ? { text, after: ended.then(() => deck.now) } : undefined;
}

/** From the last line of a cell's text, or from its end, an arrow selects the cell beside it. */
export function byArrow(
  view: EditorView,
  { node, cell }: TextPlace,
  way: "up" | "down" | "left" | "right",
  acrossBefore: number | undefined,
): Start | undefined {
  const { doc, selection } = view.state;
  const isForth = way === "down" || way === "right";
  const isUpright = way === "up" || way === "down";
  const [side, last] = isForth ? [selection.$to, doc.childCount - 1] : [selection.$from, 0];
  const isLeaving = side.index(0) === last && view.endOfTextblock(way);
  const from = cellOf(node, cell);
  if (node.type !== "table" || !from || !isLeaving || !(isUpright || selection.empty))
    return undefined;
  const across = (isUpright && acrossBefore) || from.x + 1;
  const next = cellBeside(node, from, way, across);
  if (!next) return undefined;
  const { left } = view.coordsAtPos(selection.head);
  const places = {
    down: { left, top: Number.NEGATIVE_INFINITY },
    up: { left, top: Number.POSITIVE_INFINITY },
    right: { left: Number.NEGATIVE_INFINITY, top: Number.NEGATIVE_INFINITY },
    left: undefined,
  };
  select({ nodes: [node], cell: { row: next.row, col: next.col } });
  return { at: places[way], ...(isUpright && { across }) };
}
