/** Rows that come and go whole, as pupils do in the list of a class. */
import { Fragment, type Node, type Slice } from "prosemirror-model";
import { Selection, type Transaction } from "prosemirror-state";
import { childXml } from "../../../../main/common/xml/patch.ts";
import { changed } from "../model/properties.ts";
import { nodes } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { type Cell, type Grid, gridOf } from "../model/table-grid.ts";
import type { Looks } from "../showing/looks.ts";
import { atTaken, CaretAtTaken } from "./at-taken.ts";
import { frameOf, type SelectedCells, selectedCells } from "./cells.ts";
import { fillCells, landingOf, widthOf } from "./filling.ts";
import { insertRows, redress } from "./table-parts.ts";

/** The first selected row and the one behind the last, where all cells of these are selected. */
export function wholeRows({
  grid,
  cells,
}: SelectedCells): readonly [top: number, bottom: number] | undefined {
  const { top, bottom } = frameOf(cells);
  const inRows = grid.cells.filter(({ row, height }) => row < bottom && row + height > top);
  return inRows.length === cells.length ? [top, bottom] : undefined;
}

/** Without a line it only lays out a letterhead or signatures, and its rows are those of no list. */
const hasLines = ({ cells }: Grid) =>
  cells.some(({ node }) => node.attrs.look.style?.includes("border-"));

/** Takes out the rows whose cells are all selected; nothing else that is selected. */
export function takeRows(tr: Transaction, looks: Looks): Transaction | undefined {
  const selected = selectedCells(tr.selection);
  const rows = selected && hasLines(selected.grid) && wholeRows(selected);
  if (!rows) return undefined;
  const { start, table } = selected;
  const [top, bottom] = rows;
  if (bottom - top === table.childCount) return takeTable(tr, start - 1, table);
  const $start = tr.doc.resolve(start);
  const [place, end] = [$start.posAtIndex(top), $start.posAtIndex(bottom)];
  const taken = tr.doc.slice(place, end).content;
  redress(tr.delete(place, end), start - 1, looks.source);
  return tr.setSelection(atTaken(caretInRow(tr.doc, start, top, looks), place, taken));
}

function takeTable(tr: Transaction, pos: number, table: Node): Transaction {
  const end = pos + table.nodeSize;
  const [above, below] = [tr.doc.resolve(pos).nodeBefore, tr.doc.resolve(end).nodeAfter];
  const leavesText = above?.isTextblock || below?.isTextblock;
  tr.replaceWith(pos, end, leavesText ? [] : nodes.paragraph.create());
  const isAtEnd = leavesText && !below?.isTextblock;
  return tr.setSelection(Selection.near(tr.doc.resolve(pos), isAtEnd ? -1 : 1));
}

/** Where the key is pressed once more, it takes neither a mark nor the number of a row. */
function caretInRow(doc: Node, start: number, index: number, looks: Looks): Selection {
  const { cells, places } = gridOf(doc.resolve(start).parent);
  const row = Math.min(index, places.length - 1);
  const inRow = cells.filter(cell => cell.row === row);
  const isNumbered = ({ node }: Cell) => looks.paragraph(node.firstChild?.attrs.pPr ?? "").list;
  const { offset = 0 } = inRow.find(cell => !isNumbered(cell)) ?? inRow[0] ?? {};
  return Selection.near(doc.resolve(start + offset + 1));
}

/** What stands in a cell, objects as their XML. */
const wordsIn = ({ node }: Cell) =>
  node
    .textBetween(0, node.content.size, "\n", leaf =>
      leaf.type === nodes.marker ? "" : leaf.attrs.text || leaf.attrs.xml,
    )
    .trim();

/** The cells of a table as they are in a list whose numbers go on in them. */
function numberedLike(copied: Node, there: readonly (Cell | undefined)[]): Node {
  const { parts } = gridOf(copied);
  const numbered = (cell: Node, column = -1) => {
    const [line, like] = [cell, there[column]?.node].map(one => one?.firstChild);
    const [old, numbers] = [line, like].map(one => childXml(one?.attrs.pPr, "w:numPr"));
    if (!line || !like || !old || !numbers) return cell;
    const pPr = changed("w:pPr", line.attrs.pPr, { "w:numPr": numbers });
    const own = line.type.create({ ...line.attrs, pPr, list: like.attrs.list }, line.content);
    return cell.copy(cell.content.replaceChild(0, own));
  };
  const rows = copied.children.map((row, r) =>
    row.copy(Fragment.from(row.children.map((cell, c) => numbered(cell, parts[r]?.[c]?.column)))),
  );
  return copied.copy(Fragment.from(rows));
}

/**
 * Puts rows that were copied whole, which come as an open table, into one with as many columns: above the row of the
 * caret, or into its cells when no words are lost by that, or where rows were just taken out, in their place.
 * Selected cells are filled, unless that would change nothing.
 */
export function putRows(
  tr: Transaction,
  { content, openStart }: Slice,
  source: Source,
): Transaction | undefined {
  const { firstChild: table } = content;
  if (table?.type !== nodes.table || openStart === 0) return undefined;
  const rows = gridOf(table);
  const landing = landingOf(tr.selection, widthOf(rows), content);
  if (!landing) return undefined;
  const { start, grid } = landing;
  const { row, column } = landing.first;
  const there = grid.places[row] ?? grid.places.at(-1) ?? [];
  if (widthOf(rows) !== there.length) return undefined;
  const selected = selectedCells(tr.selection);

  const words = rows.places.flatMap((places, index) =>
    places.map((cell, i) => [cell, grid.places[row + index]?.[i]].map(one => one && wordsIn(one))),
  );
  const isThere = words.every(([copy = "", old]) => copy === old);
  const hasRoom = words.every(([copy, old]) => !old || copy === old);
  if (selected && (!isThere || column > 0)) return undefined;
  const copied = numberedLike(table, there);
  const isTaken = tr.selection instanceof CaretAtTaken;
  if (isTaken ? landing.rows > 0 : hasRoom && !isThere && there[0]?.row === row)
    return fillCells(tr, Fragment.from(copied), source, { ...landing, first: { row, column: 0 } });
  const last = selected?.cells.at(-1);
  if (last) tr.setSelection(Selection.near(tr.doc.resolve(start + last.offset + 1)));
  let index = row;
  // Rows that a cell is merged over stay together.
  while (grid.cells.some(cell => cell.row < index && cell.row + cell.height > index)) index--;
  return insertRows(tr, start - 1, index, copied, source);
}
