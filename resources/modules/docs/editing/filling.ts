/** Copied cells on their way into those of a table. */
import type { Fragment, Node, Slice } from "prosemirror-model";
import { Selection, type Transaction } from "prosemirror-state";
import { resolveNumPr } from "../../../../main/docx/text/lists-and-headings.ts";
import { tryParseXml } from "../../../../main/docx/xml/nodes.ts";
import { nodes } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { type Cell, type Grid, gridOf } from "../model/table-grid.ts";
import { atTaken, CaretAtTaken } from "./at-taken.ts";
import { cellAround, selectedCells } from "./cells.ts";
import { addColumns, addRows, fitted } from "./table-parts.ts";

const isBlank = (block: Node) =>
  block.isTextblock &&
  !/\S/.test(block.textContent) &&
  block.children.every(({ isText }) => isText);
export const widthOf = ({ places }: Grid) => Math.max(...places.map(({ length }) => length));

/** The cells of which some blocks consist; nothing when other text stands beside them. */
function onlyCells(blocks: Fragment): Grid | undefined {
  const [table, ...others] = blocks.content.filter(block => !isBlank(block));
  return table?.type === nodes.table && others.length === 0 ? gridOf(table) : undefined;
}

/** What stands in the one cell that was copied for a place in another cell: words for a line there. */
export function wordsOfCell({ content }: Slice, { $from }: Selection): readonly Node[] | undefined {
  const { cells = [] } = onlyCells(content) ?? {};
  return content.childCount === 1 && cells.length === 1 && cellAround($from)
    ? cells[0]?.node.children
    : undefined;
}

/**
 * Where the first of some copied cells lands, which have so many columns, and how many rows take them from there on. Where
 * others were just taken out only empty rows do, and none when those come back: they get rows of their own.
 */
export function landingOf(selection: Selection, columns: number, copied: Fragment) {
  const selected = selectedCells(selection);
  const around = cellAround(selection.$from, selected?.depth);
  if (!around) return undefined;
  const { start, grid, cell } = around;
  const first = selected?.cells[0] ?? cell;
  const below = grid.places.slice(first.row);
  if (!(selection instanceof CaretAtTaken)) return { start, grid, first, rows: below.length };
  const isEmpty = (cell?: Cell) => !cell || cell.node.children.every(isBlank);
  const written = [...below, undefined].findIndex(cells => !cells?.every(isEmpty));
  const [words, taken] = [copied, selection.taken].map(one => one.textBetween(0, one.size));
  const rows = words === taken ? 0 : written;
  const row = rows > 0 ? first.row : selection.$head.doc.resolve(selection.place).index();
  const column = Math.max(0, Math.min(first.column, widthOf(grid) - columns));
  return { start, grid, first: { row, column }, rows };
}

/**
 * Puts copied cells into those of the table at the caret, from the first selected one on, and adds the rows and columns
 * that they need. Nothing happens where there is no table, or where more than cells was copied.
 */
export function fillCells(
  tr: Transaction,
  blocks: Fragment,
  source: Source,
  place?: ReturnType<typeof landingOf>,
): Transaction | undefined {
  const copied = onlyCells(blocks);
  const { selection } = tr;
  const landing = place ?? (copied && landingOf(selection, widthOf(copied), blocks));
  if (!landing || !copied || copied.cells.length === 1) return undefined;
  const { start, grid, first } = landing;
  const rows = copied.places.length - landing.rows;
  const columns = first.column + widthOf(copied) - widthOf(grid);
  const taken = selection instanceof CaretAtTaken ? selection.taken : undefined;
  const end = tr.doc.resolve(start).posAtIndex(first.row + landing.rows);
  if (rows > 0) addRows(tr, end, rows, source, taken?.content);
  if (columns > 0) addColumns(tr, start - 1, columns, source);

  const { places } = gridOf(tr.doc.nodeAt(start - 1) as Node);
  const contents = new Map<Cell, Node[]>();
  for (const { node, row, column } of copied.cells) {
    const line = places[first.row + row];
    // What has no cell of its own stands with what goes before it, so that nothing is lost.
    const target = line?.[first.column + column] ?? line?.findLast(Boolean);
    if (target) contents.set(target, [...(contents.get(target) ?? []), node]);
  }
  const grown = tr.mapping.maps.length;
  const endOf = ({ node, offset }: Cell) => start + offset + node.nodeSize - 1;
  const filled = [...contents].sort(([one], [other]) => other.offset - one.offset);
  for (const [cell, copies] of filled) {
    const inside = start + cell.offset + 1;
    const blocks = fitted(contentOf(cell.node, copies, source), tr.doc.resolve(inside), source);
    tr.replaceWith(inside, endOf(cell), blocks);
  }
  const last = tr.mapping.slice(grown).map(filled[0] ? endOf(filled[0][0]) : start);
  const caret = Selection.near(tr.doc.resolve(last), -1);
  // Rows that are pasted next go below these.
  return tr.setSelection(taken ? atTaken(caret, caret.$head.after(-2), taken) : caret);
}

/**
 * What a cell holds once others are put into it: plain text takes the look of the paragraph that it replaces, and a number
 * alone gives way to that one's own.
 */
function contentOf(cell: Node, copies: readonly Node[], { context }: Source): Node[] {
  const { attrs } = cell.children.find(child => child.isTextblock) ?? nodes.paragraph.create();
  const isNumbered = ({ pPr }: Node["attrs"]) =>
    resolveNumPr(context, tryParseXml(pPr)) !== undefined;
  const isNothing = (block: Node) =>
    isBlank(block) && (isNumbered(attrs) || !isNumbered(block.attrs));
  const written = copies.filter(({ children }) => !children.every(isNothing));
  const blocks = written.flatMap(({ children }) => children);
  if (blocks.length === 0) return [nodes.paragraph.create(attrs)];
  return blocks.map((block, index) => {
    if (!block.isTextblock) return block;
    const { pPr, list } = block.attrs;
    const place = index === 0 ? attrs : block.attrs;
    return block.type.create({ ...place, pPr: pPr || attrs.pPr, list }, block.content);
  });
}
