/*
 * Joins a table cell with the one to its right or below it, or undoes such a join. The model's
 * rows decide whether the edit is possible, and a refusal returns false before any XML is touched.
 * The change itself is made in the table's XML, where covered cells keep their places, so one row
 * and col serve both model and XML.
 */
import {
  appendContent,
  childXml,
  childXmls,
  editOrAddChild,
  withAttributes,
} from "../../../common/xml/patch.ts";
import type { TableCell } from "../../model/index.ts";
import { CELL_ORDER, editCells, patchTable, type TablePlace } from "./cells.ts";
import { blankCell } from "./grid.ts";

export interface TableMergeEdit {
  readonly kind: "merge-right" | "merge-down" | "split";
  readonly row: number;
  readonly col: number;
}

const isPlain = (cell: TableCell | undefined) =>
  cell && !cell.merged && !cell.gridSpan && !cell.rowSpan;

/**
 * Lets a cell take in its plain neighbour, with its text, or gives back all it covers. A merged cell is one row or one
 * column. The slide must be read again afterwards.
 */
export function editTableMerge(place: TablePlace, { kind, row, col }: TableMergeEdit): boolean {
  const { rows } = place.el;
  const origin = rows[row]?.[col];
  if (!origin || origin.merged) return false;
  const { gridSpan = 1, rowSpan = 1 } = origin;
  if (kind === "split") {
    const covers = (r: number, c: number) =>
      r >= row && r < row + rowSpan && c >= col && c < col + gridSpan;
    // Null takes an attribute off: the origin loses its spans and the covered cells their merge
    // marks. With col 1 and gridSpan 3, that is columns 1 to 3.
    const plain = { gridSpan: null, rowSpan: null, hMerge: null, vMerge: null };
    const split = (cell: string, r: number, c: number) =>
      covers(r, c) ? withAttributes(cell, plain) : cell;
    return gridSpan * rowSpan > 1 && patchTable(place, table => editCells(table, split));
  }
  const toRight = kind === "merge-right";
  // The neighbour lies past the whole span: col 1 with gridSpan 2 looks at col 3.
  const [nextRow, nextCol] = toRight ? [row, col + gridSpan] : [row + rowSpan, col];
  if ((toRight ? rowSpan : gridSpan) > 1 || !isPlain(rows[nextRow]?.[nextCol])) return false;
  return patchTable(place, table => {
    const neighbour = childXmls(childXmls(table, "a:tr")[nextRow] ?? "", "a:tc")[nextCol];
    return editCells(table, (cell, r, c) => {
      if (r === nextRow && c === nextCol)
        return blankCell(cell, toRight ? { hMerge: 1 } : { vMerge: 1 });
      if (r !== row || c !== col) return cell;
      const span = toRight ? { gridSpan: gridSpan + 1 } : { rowSpan: rowSpan + 1 };
      return withAttributes(appendText(cell, neighbour), span);
    });
  });
}

/** A cell with those paragraphs of another that say something. */
function appendText(cell: string, other: string | undefined): string {
  const paragraphs = childXmls(childXml(other, "a:txBody") ?? "", "a:p");
  // Words in a:t and m:t both count, but mere spaces do not, so taking in a blank cell adds no
  // empty lines.
  const text = paragraphs
    .filter(paragraph => /<[am]:t(\s[^>]*)?>\s*[^\s<]/.test(paragraph))
    .join("");
  if (text === "") return cell;
  return editOrAddChild(cell, "a:txBody", CELL_ORDER, body =>
    appendContent(body, childXml(body, "a:bodyPr") ? text : `<a:bodyPr/>${text}`),
  );
}
