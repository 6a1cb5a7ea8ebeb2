/** The cells of a table, by the place of their a:tr and a:tc: a cell that a merge covers still has one. */
import {
  childXmls,
  editChildren,
  editElement,
  editOrAddChild,
  elementXml,
  withAttributes,
} from "../../../common/xml/patch.ts";
import type { Paragraph, SlideModel, TableElement, TextAnchor } from "../../model/index.ts";
import { type ElementPlace, patchElement, storedXml } from "../element/place.ts";
import { matchedByFormat, writeMergedText } from "../text/merged-xml.ts";
import { ANCHOR_CODES, emptyTextBody, hasEquation } from "../text/text-xml.ts";

export type TablePlace = ElementPlace<TableElement>;

/** Changes the model of one text and gives the edit of its body's XML; nothing when it leaves the text alone. */
export type TextFormatter = (paragraphs: Paragraph[]) => ((body: string) => string) | undefined;

export const CELL_ORDER = ["a:txBody", "a:tcPr", "a:extLst"];

export function holdsTable(place: ElementPlace): place is TablePlace {
  return place.el.type === "table";
}

/** Edits the a:tbl of a table. */
export function patchTable(place: TablePlace, edit: (table: string) => string): boolean {
  return patchElement(place, xml => editElement(xml, "a:tbl", edit));
}

/** An a:tbl with every cell edited. */
export function editCells(
  table: string,
  edit: (cell: string, row: number, col: number) => string,
): string {
  return editChildren(table, "a:tr", (cells, row) =>
    editChildren(cells, "a:tc", (cell, col) => edit(cell, row, col)),
  );
}

function patchCell(
  place: TablePlace,
  row: number,
  col: number,
  edit: (cell: string) => string,
): boolean {
  return patchTable(place, table =>
    editChildren(table, "a:tr", (cells, r) =>
      r === row ? editChildren(cells, "a:tc", (cell, c) => (c === col ? edit(cell) : cell)) : cells,
    ),
  );
}

export function cellHoldsEquation(place: TablePlace, row: number, col: number): boolean {
  const xml = storedXml(place);
  if (!hasEquation(xml)) return false;
  const rows = childXmls(elementXml(xml, "a:tbl") ?? "", "a:tr");
  return hasEquation(childXmls(rows[row] ?? "", "a:tc")[col] ?? "");
}

/** Replaces the text of a cell; false when there is no such cell, or a merge covers it. */
export function writeTableCellParagraphs(
  slide: SlideModel,
  tableId: string,
  row: number,
  col: number,
  paragraphs: readonly Paragraph[],
): boolean {
  const el = slide.elements.find(({ id }) => id === tableId);
  if (el?.type !== "table") return false;
  const cell = el.rows[row]?.[col];
  if (!cell || cell.merged) return false;
  const old = cell.text?.paragraphs ?? [];
  const merged = matchedByFormat(
    old,
    paragraphs.length > 0 ? paragraphs : [{ runs: [{ text: "" }] }],
  );
  cell.text = { ...(cell.text ?? emptyTextBody()), paragraphs: merged.paragraphs };
  return patchCell({ slide, el }, row, col, xml =>
    editOrAddChild(xml, "a:txBody", CELL_ORDER, body => writeMergedText(body, old, merged)),
  );
}

/** Sets where a cell's text stands in it; false when there is no such cell, or a merge covers it. */
export function writeTableCellAnchor(
  place: TablePlace,
  row: number,
  col: number,
  anchor: TextAnchor,
): boolean {
  const cell = place.el.rows[row]?.[col];
  if (!cell || cell.merged) return false;
  if (cell.text) cell.text.anchor = anchor;
  return patchCell(place, row, col, xml =>
    editOrAddChild(xml, "a:tcPr", CELL_ORDER, own =>
      withAttributes(own, { anchor: ANCHOR_CODES[anchor] }),
    ),
  );
}

/** Formats the text of every cell that shows; false when none has any. */
export function formatTableText(place: TablePlace, format: TextFormatter): boolean {
  const edits = place.el.rows.map(cells =>
    cells.map(({ merged, text }) =>
      !merged && text?.paragraphs.length ? format(text.paragraphs) : undefined,
    ),
  );
  const editCell = (cell: string, row: number, col: number) => {
    const edit = edits[row]?.[col];
    return edit ? editChildren(cell, "a:txBody", edit) : cell;
  };
  return edits.flat().some(Boolean) && patchTable(place, table => editCells(table, editCell));
}
