/** The rows and columns of a table. Its frame follows them. */
import { sum } from "../../../common/values.ts";
import {
  type Attributes,
  appendContent,
  childXml,
  editChildren,
  editElement,
  editElements,
  editOrAddChild,
  elementXml,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { Box } from "../../model/index.ts";
import { NAMESPACES } from "../namespaces.ts";
import { newGuid } from "../package/parts.ts";
import { emptiedParagraph } from "../text/merged-xml.ts";
import { patchTable, type TablePlace } from "./cells.ts";
import { BLANK_CELL_BODY } from "./new-table.ts";

export interface TableStructureEdit {
  readonly kind: "insert-row" | "delete-row" | "insert-col" | "delete-col";
  readonly index: number;
  /** Insert in front of the index, not behind it. */
  readonly before?: boolean;
  /** How many to insert, 1 by default. */
  readonly count?: number | undefined;
}

function editColumns(table: string, edit: (column: string, index: number) => string): string {
  return editChildren(table, "a:tblGrid", grid => editChildren(grid, "a:gridCol", edit));
}

function setFrame({ el }: TablePlace, change: Partial<Box>): void {
  el.transform = { ...el.transform, offset: { ...el.transform.offset, ...change } };
  el.dirtyTransform = true;
}

function writeColWidths(place: TablePlace, widths: number[]): void {
  patchTable(place, table =>
    editColumns(table, (column, i) => withAttributes(column, { w: widths[i] })),
  );
  place.el.colWidths = widths;
  setFrame(place, { cx: sum(widths) });
}

function writeRowHeights(place: TablePlace, heights: number[]): void {
  patchTable(place, table =>
    editChildren(table, "a:tr", (row, i) => withAttributes(row, { h: heights[i] })),
  );
  place.el.rowHeights = heights;
  setFrame(place, { cy: sum(heights) });
}

/** False when there is no such row. */
export function writeTableRowHeight(place: TablePlace, row: number, height: number): boolean {
  const { rowHeights } = place.el;
  if (rowHeights[row] === undefined) return false;
  writeRowHeights(place, rowHeights.with(row, Math.max(1, Math.round(height))));
  return true;
}

/** False when there is no such column. A table that runs from right to left keeps its right edge. */
export function writeTableColWidth(place: TablePlace, col: number, width: number): boolean {
  const { colWidths, rtl, transform } = place.el;
  if (colWidths[col] === undefined) return false;
  const widths = colWidths.with(col, Math.max(1, Math.round(width)));
  writeColWidths(place, widths);
  if (rtl) setFrame(place, { x: transform.offset.x - sum(widths) + sum(colWidths) });
  return true;
}

/** Sizes in the same proportions that add up to a total; none is less than 1. */
function scaleSizesToTotal(sizes: readonly number[], wanted: number): number[] {
  const [now, total] = [sum(sizes), Math.max(Math.round(wanted), sizes.length)];
  if (now <= 0) return [...sizes];
  const scaled = sizes.map(size => Math.max(1, Math.round((size * total) / now)));
  return scaled.with(-1, Math.max(1, total - sum(scaled.slice(0, -1))));
}

/** Spreads a new size of the frame over the columns and rows. */
export function resizeTableGrid(place: TablePlace, width: number, height: number): void {
  writeColWidths(place, scaleSizesToTotal(place.el.colWidths, width));
  writeRowHeights(place, scaleSizesToTotal(place.el.rowHeights, height));
}

/** A cell that keeps its look and has no text. */
export function blankCell(cell: string, attributes: Attributes = {}): string {
  return withAttributes(
    editChildren(cell, "a:txBody", () => BLANK_CELL_BODY),
    attributes,
  );
}

const rowId = { name: "a16:rowId", uri: "{0D108BD9-81ED-4DB2-BD59-A6C34878D82A}" };
const colId = { name: "a16:colId", uri: "{9D8B030D-6E8A-4147-A177-3AD203B41FA5}" };

/** A row or column with that key. */
function withKey(xml: string, { name, uri }: typeof rowId, val: number | undefined): string {
  if (elementXml(xml, name)) return editElements(xml, name, id => withAttributes(id, { val }));
  const id = xmlElement(name, { "xmlns:a16": NAMESPACES.a16, val });
  return editOrAddChild(xml, "a:extLst", ["a:tc", "a:extLst"], list =>
    appendContent(list, xmlElement("a:ext", { uri }, id)),
  );
}

/** For all who make the change the same, and never one that a deleted row or column has had. */
const newKey = () => Number.parseInt(newGuid().slice(1, 9), 16);

function copyCell(cell: string): string {
  const paragraph = childXml(childXml(cell, "a:txBody"), "a:p") ?? "<a:p/>";
  return editElement(blankCell(cell, { id: null }), "a:p", () => emptiedParagraph(paragraph));
}
const copyRow = (row: string) => editChildren(row, "a:tc", copyCell);

/**
 * Inserts a blank copy of a row or column, or deletes one that is not the last; not in a table with merged cells.
 * The slide must be read again afterwards.
 */
export function editTableStructure(
  place: TablePlace,
  { kind, index, before, count = 1 }: TableStructureEdit,
): boolean {
  const { rows, rowHeights, colWidths, transform } = place.el;
  const [ofRows, inserts] = [kind.endsWith("row"), kind.startsWith("insert")];
  const sizes = ofRows ? rowHeights : colWidths;
  const size = sizes[index];
  const hasMerge = rows.flat().some(cell => cell.merged || cell.gridSpan || cell.rowSpan);
  if (size === undefined || hasMerge || (!inserts && sizes.length === 1)) return false;
  if (!ofRows && rows.some(cells => !cells[index])) return false;

  const atIndex = (copy: (xml: string) => string) => (xml: string, i: number) => {
    if (i !== index) return xml;
    if (!inserts) return "";
    const copies = Array.from({ length: count }, () => copy(xml)).join("");
    return before ? copies + xml : xml + copies;
  };
  const added = Array.from({ length: inserts ? count : 0 }, newKey);
  const keys = ((ofRows ? place.el.rowKeys : place.el.colKeys) ?? [...sizes.keys()]).toSpliced(
    inserts && !before ? index + 1 : index,
    inserts ? 0 : 1,
    ...added,
  );
  patchTable(place, table => {
    if (ofRows)
      return editChildren(editChildren(table, "a:tr", atIndex(copyRow)), "a:tr", (row, i) =>
        withKey(row, rowId, keys[i]),
      );
    const columns = editColumns(
      table,
      atIndex(column => column),
    );
    return editChildren(
      editColumns(columns, (column, i) => withKey(column, colId, keys[i])),
      "a:tr",
      row => editChildren(row, "a:tc", atIndex(copyCell)),
    );
  });
  const side = ofRows ? "cy" : "cx";
  setFrame(place, {
    [side]: Math.max(1, transform.offset[side] + (inserts ? size * count : -size)),
  });
  return true;
}
