/*
 * Builds the XML of a new table frame and hands it to insertElement, which supplies the id that
 * the frame's XML and its name carry. The table's box is shared out evenly, so one column, one
 * cell and one row are made and then repeated. The table names the default style, with its header
 * row and row bands switched on.
 */
import { xmlElement } from "../../../common/xml/patch.ts";
import type { Box } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { newNonVisualXml } from "../element/append.ts";
import { uprightTransform, xfrmXml } from "../element/transform.ts";
import { type InsertedElement, insertElement } from "../insert/insert-element.ts";
import { NAMESPACES } from "../namespaces.ts";
import { DEFAULT_TABLE_STYLE_ID } from "./styles-part.ts";

export interface TableFrameSpec {
  readonly rows: number;
  readonly cols: number;
  readonly offset: Box;
}

export const BLANK_CELL_BODY = "<a:txBody><a:bodyPr/><a:lstStyle/><a:p/></a:txBody>";

function newTableFrameXml(id: number, spec: TableFrameSpec): string {
  // Counts and sizes become whole numbers of at least 1, so 0 rows still give one. Rounding down
  // may leave the grid slightly smaller than the box: a width of 1000 over 3 columns gives 333
  // each, 999 in all.
  const whole = (value: number) => Math.max(1, Math.floor(value));
  const [rows, cols] = [whole(spec.rows), whole(spec.cols)];
  const column = xmlElement("a:gridCol", { w: whole(spec.offset.cx / cols) });
  const cells = `<a:tc>${BLANK_CELL_BODY}<a:tcPr/></a:tc>`.repeat(cols);
  const row = xmlElement("a:tr", { h: whole(spec.offset.cy / rows) }, cells);
  return (
    `<p:graphicFrame><p:nvGraphicFramePr>${newNonVisualXml(id, `Table ${id}`)}<p:cNvGraphicFramePr>` +
    `<a:graphicFrameLocks noGrp="1"/></p:cNvGraphicFramePr><p:nvPr/></p:nvGraphicFramePr>` +
    `${xfrmXml(uprightTransform(spec.offset), "p:xfrm")}<a:graphic><a:graphicData uri="${NAMESPACES.table}"><a:tbl>` +
    `<a:tblPr firstRow="1" bandRow="1"><a:tableStyleId>${DEFAULT_TABLE_STYLE_ID}</a:tableStyleId></a:tblPr>` +
    `<a:tblGrid>${column.repeat(cols)}</a:tblGrid>${row.repeat(rows)}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  );
}

/** Adds an empty table in front of all else; the slide is read again. */
export function insertTableFrame(
  opened: OpenedDeck,
  slideIndex: number,
  spec: TableFrameSpec,
): InsertedElement | null {
  return insertElement(opened, slideIndex, (_, id) => newTableFrameXml(id, spec));
}
