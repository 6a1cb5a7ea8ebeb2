/** Tables that gain rows and columns, and parts of them that become tables of their own. */
import { Fragment, type Node, type ResolvedPos } from "prosemirror-model";
import type { Transaction } from "prosemirror-state";
import { sum } from "../../../../main/common/values.ts";
import { ownAttribute, withAttributes } from "../../../../main/common/xml/patch.ts";
import { nodes } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { gridOf } from "../model/table-grid.ts";
import { withLooks } from "../model/table-look.ts";
import { cellDepth, frameOf, type SelectedCells } from "./cells.ts";
import { roomAt } from "./insert.ts";

const COLUMNS = /<w:gridCol\b[^>]*>/g;
/** Of a table and its cells; those that are shares of what is around them stay true. */
const WIDTHS = /<w:(?:gridCol|(?:tbl|tc)W)\b(?![^>]*"pct")[^>]*>/g;

const widthOf = (element: string) => Number.parseFloat(ownAttribute(element, "w:w") ?? "") || 0;

/** The columns that the XML of a table names, as long as they are those that its cells have. */
function columnsOf(open: string, count: number): readonly string[] | undefined {
  const columns = open.match(COLUMNS);
  return columns?.length === count ? columns : undefined;
}

/** The XML of a table or a cell with that share of its width, and those columns. */
function resized(open: string, share: number, columns?: readonly string[]): string {
  const width = open.replace(
    /(<w:(?:tblW|tcW)\b[^>]*\bw:w=")(\d+)/,
    (_, before: string, twips: string) => before + Math.round(Number(twips) * share),
  );
  return columns
    ? width.replace(/<w:tblGrid>.*<\/w:tblGrid>/s, `<w:tblGrid>${columns.join("")}</w:tblGrid>`)
    : width;
}

/**
 * Blocks that are to stand at a place: a table that is wider than the cell there would cover the text beside that, and one
 * from paper that lies across would run off the page. Into the margins tables may reach a little, as many do.
 */
export function fitted(blocks: readonly Node[], $pos: ResolvedPos, source: Source): Node[] {
  const { width } = roomAt($pos.doc, $pos.pos, source);
  const least = cellDepth($pos) === undefined ? 0.9 : 1;
  return blocks.map(block => {
    const columns: string[] = block.attrs.open?.match(COLUMNS) ?? [];
    const share = width / sum(columns.map(widthOf));
    return share < least ? narrowed(block, share, source) : block;
  });
}

/** A table with that share of its width, and all in it. */
function narrowed(node: Node, share: number, source: Source): Node {
  if (node.isTextblock || node.isLeaf) return node;
  const open = node.attrs.open.replace(WIDTHS, (element: string) =>
    withAttributes(element, { "w:w": Math.round(widthOf(element) * share) }),
  );
  const content = node.children.map(child => narrowed(child, share, source));
  const own = node.type.create({ ...node.attrs, open }, content);
  return node.type === nodes.table ? withLooks(own, source.context) : own;
}

/** A row or a cell like another, without its text and what belongs to that one alone. */
function emptied(node: Node, alone = /<w:(?:vMerge|tblHeader|ins|del)\b[^>]*\/>/g): Node {
  if (node.isTextblock) return nodes.paragraph.create({ pPr: node.attrs.pPr });
  const name = node.type === nodes.row ? "w:tr" : "w:tc";
  const open = node.attrs.open.replace(/^<[^>]*>/, `<${name}>`).replace(alone, "");
  const first = node.children.find(child => child.isTextblock);
  return node.type.createAndFill(
    { open },
    node.type === nodes.row ? node.children.map(cell => emptied(cell)) : first && emptied(first),
  ) as Node;
}

/** Adds rows between those of a table, like others that have stood there, or else like the one above them. */
export function addRows(
  tr: Transaction,
  pos: number,
  count: number,
  source: Source,
  others: readonly Node[] = [],
): Transaction {
  const $pos = tr.doc.resolve(pos);
  const known = [$pos.nodeAfter, $pos.nodeBefore, ...others].filter(row => row !== null);
  // A total that is merged across has no room for what a pupil's row says.
  const like = known.reduce((most, row) => (row.childCount < most.childCount ? most : row));
  const rows = Array<Node>(count).fill(emptied(like));
  return redress(tr.insert(pos, rows), $pos.before(), source);
}

/** Adds columns like the last one to a table. All of them share the width that it has. */
export function addColumns(
  tr: Transaction,
  pos: number,
  count: number,
  { context }: Source,
): Transaction {
  const table = tr.doc.nodeAt(pos) as Node;
  const { columns = [] } = table.attrs.look;
  const written = columnsOf(table.attrs.open, columns.length);
  const widths = written?.map(widthOf) ?? columns.map(() => 1);
  const all = [...widths, ...Array<number>(count).fill(widths.at(-1) ?? 1)];
  const share = sum(widths) / sum(all) || 1;
  const narrower = (node: Node, content: Fragment) => {
    const grid =
      node.type === nodes.table && written
        ? all.map(width => `<w:gridCol w:w="${Math.round(width * share)}"/>`)
        : undefined;
    const open = resized(node.attrs.open, node.type === nodes.cell ? share : 1, grid);
    return node.type.create({ ...node.attrs, open }, content);
  };
  const rows = table.children.map(row => {
    const last = emptied(row.lastChild as Node, /<w:(?:vMerge|hMerge|gridSpan)\b[^>]*\/>/g);
    const cells = [...row.children, ...Array<Node>(count).fill(last)];
    return row.copy(Fragment.from(cells.map(cell => narrower(cell, cell.content))));
  });
  const grown = withLooks(narrower(table, Fragment.from(rows)), context);
  // Cells that stay are not written anew: others may be typing in them.
  const start = tr.doc.resolve(pos + 1);
  for (let index = table.childCount - 1; index >= 0; index--) {
    const row = table.child(index);
    const added = grown.child(index).children.slice(row.childCount);
    tr.insert(start.posAtIndex(index) + row.nodeSize - 1, added);
  }
  return dress(tr, pos, grown);
}

/** Gives a table and its rows and cells the properties of one with as many of them. */
function dress(tr: Transaction, pos: number, like: Node): Transaction {
  const dressOne = (node: Node, at: number) => {
    for (const name of ["open", "look"])
      if (JSON.stringify(tr.doc.nodeAt(at)?.attrs[name]) !== JSON.stringify(node.attrs[name]))
        tr.setNodeAttribute(at, name, node.attrs[name]);
    return node.type !== nodes.cell;
  };
  dressOne(like, pos);
  like.descendants((node, offset) => dressOne(node, pos + 1 + offset));
  return tr;
}

/** Lines and grounds go by the place of a row, which others have now. */
export function redress(tr: Transaction, pos: number, { context }: Source): Transaction {
  return dress(tr, pos, withLooks(tr.doc.nodeAt(pos) as Node, context));
}

/** Puts the rows of another table with as many columns before one of this. Their cells become as wide as those here. */
export function insertRows(
  tr: Transaction,
  pos: number,
  index: number,
  copied: Node,
  source: Source,
): Transaction {
  const table = tr.doc.nodeAt(pos) as Node;
  const widths = columnsOf(table.attrs.open, table.attrs.look.columns?.length ?? 0)?.map(widthOf);
  const { parts } = gridOf(copied);
  const rows = copied.children.map((row, r) => {
    const cells = row.children.map((cell, c) => {
      const { column, width } = parts[r]?.[c] ?? {};
      if (!widths || column === undefined || width === undefined) return cell;
      const room = sum(widths.slice(column, column + width));
      const open = cell.attrs.open.replace(WIDTHS, (element: string) =>
        withAttributes(element, { "w:w": room }),
      );
      return cell.type.create({ ...cell.attrs, open }, cell.content);
    });
    // Whoever reviews the first one has not yet accepted it, or wants it gone.
    const open = row.attrs.open.replace(/<w:(?:ins|del)\b[^>]*\/>/g, "");
    return row.type.create({ ...row.attrs, open }, cells);
  });
  tr.insert(tr.doc.resolve(pos + 1).posAtIndex(index), rows);
  return redress(tr, pos, source);
}

/** The selected cells as a table of their own, as wide as they are. */
export function tableOf(selected: SelectedCells, { context }: Source): Node {
  const { table, grid, cells } = selected;
  if (cells.length === grid.cells.length) return table;
  const { top, left, bottom, right } = frameOf(cells);
  const rows = grid.places.slice(top, bottom).map((places, index) => {
    const row = table.child(top + index);
    const found: Node[] = [];
    for (let column = left; column < right; ) {
      const cell = places[column];
      const parts = row.children.filter((_, i) => cell && grid.parts[top + index]?.[i] === cell);
      found.push(...(cell ? parts : [nodes.cell.createAndFill() as Node]));
      column = cell ? cell.column + cell.width : column + 1;
    }
    const open = row.attrs.open.replace(/<w:(?:grid|w)(?:Before|After)\b[^>]*\/>/g, "");
    return row.type.create({ ...row.attrs, open }, found);
  });
  const columns = columnsOf(table.attrs.open, table.attrs.look.columns?.length ?? 0);
  const chosen = columns?.slice(left, right);
  const share = columns && chosen ? sum(chosen.map(widthOf)) / sum(columns.map(widthOf)) || 1 : 1;
  const open = resized(table.attrs.open, share, chosen);
  return withLooks(table.type.create({ ...table.attrs, open }, rows), context);
}
