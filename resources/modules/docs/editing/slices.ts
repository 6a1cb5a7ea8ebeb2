/** Pieces of a document on their way to another place. */
import { Fragment, type Node, Slice } from "prosemirror-model";
import type { Selection, Transaction } from "prosemirror-state";
import { withWholeFields } from "../model/fields.ts";
import { nodes, type Wrapper } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { withLooks } from "../model/table-look.ts";
import { selectedCells, wholeRange } from "./cells.ts";
import { blocksInControls, controlsAround, lineInControls } from "./content-controls.ts";
import { cutSelected, deleteSelected } from "./deleting.ts";
import { hasDrawingsBeside } from "./drawings-beside.ts";
import { fillCells, wordsOfCell } from "./filling.ts";
import { blankLine, withRoomAround } from "./insert.ts";
import { fitted, tableOf } from "./table-parts.ts";
import { putRows, wholeRows } from "./whole-rows.ts";

/** The first and the last paragraph join the text that they are put into. */
export function openSlice(blocks: readonly Node[]): Slice {
  return new Slice(
    Fragment.from(blocks),
    blocks[0]?.isTextblock ? 1 : 0,
    blocks.at(-1)?.isTextblock ? 1 : 0,
  );
}

/**
 * What is selected, without the sections around it. Selected cells are a table of their own, which is open when they are
 * whole rows; of one that is selected together with text beside it come those rows.
 */
export function sliceOf(selection: Selection, source: Source): Slice {
  const { $from, $to } = selection;
  if ($from.sameParent($to)) return withWholeFields($from.doc.slice($from.pos, $to.pos));
  const cells = selectedCells(selection);
  if (cells) {
    const open = wholeRows(cells) ? 1 : 0;
    return withWholeFields(new Slice(Fragment.from(tableOf(cells, source)), open, open));
  }
  const { from, to } = wholeRange(selection);

  /** The selected parts of a node's blocks; `start` is where its content begins. */
  function blocksIn(parent: Node, start: number): Node[] {
    const blocks: Node[] = [];
    parent.forEach((node, offset) => {
      const [pos, end] = [start + offset, start + offset + node.nodeSize];
      if (end <= from || pos >= to) return;
      if (node.type === nodes.section) {
        blocks.push(...blocksIn(node, pos + 1));
        return;
      }
      const part = node.cut(Math.max(0, from - pos - 1), Math.min(node.content.size, to - pos - 1));
      const isPartOfTable = part !== node && node.type === nodes.table;
      blocks.push(isPartOfTable ? withLooks(part, source.context) : part);
    });
    return blocks;
  }

  let depth = $from.sharedDepth($to.pos);
  while ([nodes.table, nodes.row].includes($from.node(depth).type)) depth--;
  return withWholeFields(openSlice(blocksIn($from.node(depth), $from.start(depth))));
}

/**
 * Puts a slice in the place of what is selected; cells go into cells. The words that join a line there stand in those content
 * controls.
 */
export function putSlice(
  tr: Transaction,
  slice: Slice,
  source: Source,
  controls = controlsAround(tr.doc, tr.selection.from, tr.selection.to),
): Transaction {
  const cells = asCopy(slice, tr.doc);
  const filled = putRows(tr, cells, source) ?? fillCells(tr, cells.content, source);
  if (filled) return filled.scrollIntoView();
  const blocks = wordsOfCell(slice, tr.selection) ?? slice.content.content;
  if (hasDrawingsBeside(slice.content)) cutSelected(tr);
  else deleteSelected(tr);
  const placed = joining(blocks, tr.selection, controls);
  const copy = asCopy(withRoom(openSlice(placed), tr, source), tr.doc);
  return (putAbove(tr, copy) ?? tr.replaceSelection(copy)).scrollIntoView();
}

/** What is put at a caret, in the content controls around its line, and its first line in those that end there. */
function joining(
  blocks: readonly Node[],
  { $from: { parent, parentOffset } }: Selection,
  controls: readonly Wrapper[],
): readonly Node[] {
  const [first, ...others] = blocks;
  if (first?.isInline) return lineInControls(blocks, controls);
  const joined = first?.isTextblock
    ? [first.copy(Fragment.from(lineInControls(first.children, controls))), ...others]
    : blocks;
  const goesAbove = parentOffset === 0 && parent.content.size > 0;
  return parent.isTextblock && !goesAbove ? blocksInControls(joined, parent.attrs.within) : joined;
}

/**
 * At the start of a line, paragraphs and tables go above it, and only the text behind the last of them joins it: a
 * question that is put before another keeps its number and its look, and so does the other one.
 */
function putAbove(tr: Transaction, { content, openEnd }: Slice): Transaction | undefined {
  const { parent, parentOffset, pos } = tr.selection.$from;
  const { lastChild: last } = content;
  if (!last?.isBlock || !parent.isTextblock || parentOffset > 0) return undefined;
  const text = openEnd > 0 ? last.content : undefined;
  const above = text ? content.cut(0, content.size - last.nodeSize) : content;
  if (above.size === 0) return undefined;
  // An empty line gives way to what has words.
  if (parent.content.size === 0 && text?.size !== 0) return undefined;
  return (text ? tr.insert(pos, text) : tr).insert(pos - 1, above);
}

/** Tables at the ends of a slice go before, or behind, the paragraph of the caret. One that is empty gives way. */
function withRoom(slice: Slice, tr: Transaction, source: Source): Slice {
  const { $from } = tr.selection;
  const { parent, parentOffset } = $from;
  if (!parent.isTextblock) return slice;
  const above = parentOffset > 0 ? parent : $from.doc.resolve($from.before()).nodeBefore;
  const below =
    parentOffset < parent.content.size ? parent : $from.doc.resolve($from.after()).nodeAfter;
  const content = fitted(slice.content.content, $from, source);
  const blocks = withRoomAround(content, above, below, blankLine(tr));
  const isLonger = blocks.at(-1) !== content.at(-1);
  return new Slice(Fragment.from(blocks), slice.openStart, isLonger ? 0 : slice.openEnd);
}

/** Blocks that still stand in a document keep what the file says of that one place; their copies do not repeat it. */
function asCopy(slice: Slice, doc: Node): Slice {
  const taken = new Set<number>();
  doc.descendants(({ attrs, isTextblock }) => {
    if (attrs.at !== null) taken.add(attrs.at);
    return !isTextblock;
  });
  const copied = (content: Fragment): Fragment =>
    Fragment.from(
      content.content.map(node => {
        if (node.isInline) return node;
        const attrs = taken.has(node.attrs.at) ? { ...node.attrs, at: null, lead: "" } : node.attrs;
        return node.type.create(attrs, copied(node.content), node.marks);
      }),
    );
  return new Slice(copied(slice.content), slice.openStart, slice.openEnd);
}
