import { EMU_PER_POINT } from "../../../common/units.ts";
import {
  type ChildOrder,
  editOrAddChild,
  putChild,
  removeChildren,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { Color } from "../../model/index.ts";
import { FILL_ELEMENTS, fillXml } from "../paint/fill.ts";
import { CELL_ORDER, editCells } from "./cells.ts";

/** What is left out stays as it is. */
export interface TableStyleEdit {
  /** A whole a:tblPr; the two flags do not count beside it. */
  readonly tblPrXml?: string;
  readonly firstRow?: boolean;
  readonly bandRow?: boolean;
  /** A colour, "none" for no fill, or empty for that of the table's style. */
  readonly shadingColor?: string;
  readonly borderPreset?: "all" | "none";
  readonly borderColor?: Color;
  readonly borderWidthEmu?: number;
  /** First take away the fills and lines that the cells have of their own. */
  readonly clearDirectFormatting?: boolean;
  /** The cells that are meant; by default all. */
  readonly cells?: readonly { readonly row: number; readonly col: number }[];
}

const TABLE_ORDER = ["a:tblPr", "a:tblGrid", "a:tr"];
const EDGES = ["a:lnL", "a:lnR", "a:lnT", "a:lnB"];
const LINES = [...EDGES, "a:lnTlToBr", "a:lnBlToTr"];
const CELL_PROPERTY_ORDER: ChildOrder = [
  ...LINES,
  "a:cell3D",
  FILL_ELEMENTS,
  "a:headers",
  "a:extLst",
];

/** An a:tbl with another style, other flags, or other fills and lines in its cells. */
export function applyTableStyleEdit(table: string, edit: TableStyleEdit): string {
  const styled = editTableProps(table, edit);
  if (edit.shadingColor === undefined && !edit.borderPreset && !edit.clearDirectFormatting)
    return styled;
  const listed = edit.cells && new Set(edit.cells.map(({ row, col }) => `${row} ${col}`));
  return editCells(styled, (cell, row, col) =>
    listed?.has(`${row} ${col}`) === false
      ? cell
      : editOrAddChild(cell, "a:tcPr", CELL_ORDER, properties => editCellProps(properties, edit)),
  );
}

function editTableProps(table: string, { tblPrXml, firstRow, bandRow }: TableStyleEdit): string {
  if (tblPrXml) return putChild(table, tblPrXml, TABLE_ORDER);
  if (firstRow === undefined && bandRow === undefined) return table;
  const bit = (on: boolean | undefined) => (on === undefined ? undefined : on ? 1 : null);
  return editOrAddChild(table, "a:tblPr", TABLE_ORDER, properties =>
    withAttributes(properties, { firstRow: bit(firstRow), bandRow: bit(bandRow) }, "last"),
  );
}

function editCellProps(properties: string, edit: TableStyleEdit): string {
  const { shadingColor, borderPreset, borderColor, borderWidthEmu = EMU_PER_POINT } = edit;
  let xml = edit.clearDirectFormatting
    ? removeChildren(properties, [...FILL_ELEMENTS, ...LINES])
    : properties;
  if (shadingColor) xml = putChild(xml, fillXml(shadingColor), CELL_PROPERTY_ORDER);
  else if (shadingColor === "") xml = removeChildren(xml, FILL_ELEMENTS);
  if (!borderPreset) return xml;
  const [w, paint] = borderPreset === "none" ? [0, "none"] : [borderWidthEmu, borderColor];
  if (!paint) return removeChildren(xml, EDGES);
  for (const edge of EDGES)
    xml = putChild(xml, xmlElement(edge, { w }, fillXml(paint)), CELL_PROPERTY_ORDER);
  return xml;
}
