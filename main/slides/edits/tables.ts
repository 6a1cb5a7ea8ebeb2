/** The channels that make and change tables. */
import type { Requests } from "../../../bridge/define.ts";
import type { OnElement, TableStyleRequest } from "../../../bridge/records/slides-edits.ts";
import { recordOf } from "../../common/loose-values.ts";
import { EMU_PER_POINT } from "../../common/units.ts";
import { defined, lookup, sum } from "../../common/values.ts";
import type { Paragraph, TableCell, TableElement } from "../../deck/model/index.ts";
import type { EditOp } from "../../deck/ops/index.ts";
import {
  type EditParagraph,
  elementKey,
  findElementByRef,
  mergeEditParagraphs,
  TABLE_STYLE_PRESETS,
  type TableStylePreset,
} from "../../deck/writers/index.ts";
import type { DeckChannels } from "../channels.ts";
import { applyDirectly, applyOpsChecked, checkedOp } from "../session/apply.ts";
import { type SlidesSession, slideAt } from "../session/session.ts";
import {
  boxOf,
  editAndReadAgain,
  editSlide,
  insertElement,
  opOn,
  sceneWithId,
  toEmu,
} from "./requests.ts";
import { readText } from "./text.ts";

type FillRequest = Parameters<Requests["slides:fill-table"]>[0];

/**
 * Merges and changes of the grid go through editGrid, which takes the element's id from the op's
 * record; the other edits of a table answer through editSlide or editAndReadAgain. Sizes in pixels
 * become EMU by way of the session before they reach an op.
 */
export const tableChannels = {
  "slides:add-table"(session, request) {
    const { rows, cols } = request;
    return insertElement(session, request, "addTable", {
      rows,
      cols,
      offset: boxOf(session, request),
    });
  },

  "slides:edit-table-cell"(session, request) {
    const { row, col } = request;
    // Edits are laid over the paragraphs that the cell has now, or over none where readText finds
    // no such cell. A request without edits brings whole paragraphs, which go into the op as they
    // are.
    const present = readText(session, { ...request, cell: { row, col } }) ?? [];
    const { paragraphs } =
      "edits" in request ? mergeEditParagraphs(present, request.edits) : request;
    return editSlide(session, request, "setTableCell", { row, col, paragraphs });
  },
  "slides:fill-table"(session, request) {
    const slide = slideAt(session, request.slideIndex);
    const table = slide && findElementByRef(slide, request.sourceId);
    // fillingOps needs the grid's own widths, heights and cells, so a slide that is not there or
    // an element of another type ends here with null.
    if (table?.type !== "table") return null;
    return editAndReadAgain(session, request, fillingOps(table, request), applyOpsChecked);
  },
  "slides:set-table-cell-anchor": (session, { row, col, anchor, ...table }) =>
    editSlide(session, table, "setTableCellAnchor", { row, col, anchor }),
  "slides:set-table-row-height": (session, { row, hPx, ...table }) =>
    editSlide(session, table, "setTableRowHeight", { row, hEmu: toEmu(session, table, hPx) }),
  "slides:set-table-col-width": (session, { col, wPx, ...table }) =>
    editSlide(session, table, "setTableColWidth", { col, wEmu: toEmu(session, table, wPx) }),

  "slides:table-merge": (session, { kind, row, col, ...table }) =>
    editGrid(session, table, "tableMerge", { kind, row, col }),
  "slides:table-structure": (session, { kind, index, before, ...table }) =>
    editGrid(session, table, "tableStructure", { kind, index, before: before === true }),

  "slides:edit-table-style": (session, request) =>
    editAndReadAgain(
      session,
      request,
      [opOn(request, "setTableStyle", styleOf(request))],
      applyDirectly,
    ),
} satisfies DeckChannels;

/**
 * Writes a block of texts whose top left corner is at row and col, and first makes room for it.
 * Example: in a table of 2 by 2, two rows of three texts at row 1, col 1 end before row 3 and col
 * 4, so two columns and one row are inserted.
 */
function fillingOps(table: TableElement, { slideIndex, row, col, rows }: FillRequest): EditOp[] {
  // A table that grows is read again, under another id.
  const place = { slideIndex, sourceId: elementKey(table) ?? table.id };
  const { colWidths, rowHeights, transform } = table;
  const [lastRow, lastCol] = [rowHeights.length - 1, colWidths.length - 1];
  // Rows may differ in length: the longest one decides how many columns are needed. Without rows
  // this is -Infinity, and no column is inserted.
  const width = Math.max(...rows.map(texts => texts.length));
  // The index is that of the last row or column there is, and end is the first one after the
  // block. With index 1 and end 4, the count is 4 - 1 - 1 = 2; a block that fits gives zero or
  // less, and no op.
  const insert = (kind: string, index: number, end: number) => {
    const count = end - index - 1;
    return count > 0 ? [opOn(place, "tableStructure", { kind, index, count })] : [];
  };
  const columns = insert("insert-col", lastCol, col + width);
  // New columns share the width that the table has: it would reach over the edge of the slide.
  const size = { cx: sum(colWidths), cy: sum(rowHeights) };
  // The size is summed from the grid as it was before the insertion. Three columns of 100 that
  // become four still fill 300, not 400.
  const sameWidth = { box: { ...transform.offset, ...size }, resizeTableGrid: true };
  const cells = rows.flatMap((texts, r) =>
    texts.map((text, c) => {
      // The table here is the one from before it grows, so a cell beyond its edge takes the look
      // of the nearest one inside: in a table of 2 by 2, row 2 and col 3 look like row 1 and col
      // 1.
      const like = table.rows[Math.min(row + r, lastRow)]?.[Math.min(col + c, lastCol)];
      return { row: row + r, col: col + c, paragraphs: writtenLike(like, text) };
    }),
  );
  // The cells come last, since their rows and columns may exist only after the insertions. The
  // width is set again only when columns were added.
  return [
    ...columns,
    ...(columns.length > 0 ? [opOn(place, "setTransform", sameWidth)] : []),
    ...insert("insert-row", lastRow, row + rows.length),
    opOn(place, "setTableCells", { cells }),
  ];
}

/** A text in the look of the first words of a cell. Where those are a link or a field, it is none. */
function writtenLike(cell: TableCell | undefined, text: readonly EditParagraph[]): Paragraph[] {
  // Each paragraph and run points to the first one of the cell, whatever source it named itself;
  // the formats that the text brings are handed on beside that.
  const edits = text.map(({ runs, ...format }) => ({
    ...format,
    srcPara: 0,
    runs: runs.map(run => ({ ...run, srcRun: 0 })),
  }));
  const { paragraphs } = mergeEditParagraphs(cell?.text?.paragraphs ?? [], edits);
  // Without this, a text modelled on a field could become a field itself.
  for (const run of paragraphs.flatMap(({ runs }) => runs)) delete run.field;
  return paragraphs;
}

function editGrid(session: SlidesSession, table: OnElement, op: string, fields: object) {
  const { elementId } = recordOf(checkedOp(session, opOn(table, op, fields))?.after);
  return sceneWithId(session, table.slideIndex, elementId as string | undefined);
}

/**
 * A known style name wins: the request's own colours, borders and cells are then not read. Without
 * one, those fields make up the edit.
 */
function styleOf(request: TableStyleRequest): object {
  const preset = lookup<TableStylePreset>(TABLE_STYLE_PRESETS, request.styleName);
  if (!preset) {
    const { firstRow, bandRow, shadingColor, borderPreset, borderColor, borderWidthPt, cells } =
      request;
    // Only a number is converted, so a width of 0 stays 0 and is not taken for a missing one. At
    // 12,700 EMU to the point, 0.75 pt gives 9525.
    const borderWidthEmu =
      typeof borderWidthPt === "number" ? Math.round(borderWidthPt * EMU_PER_POINT) : undefined;
    const edit = {
      firstRow,
      bandRow,
      shadingColor,
      borderPreset,
      borderColor,
      borderWidthEmu,
      cells,
    };
    return { edit: defined(edit) };
  }
  const { tblPrXml, border, styleId, styleDefXml } = preset;
  const lines = border && {
    borderPreset: "all",
    borderColor: border.color,
    borderWidthEmu: border.widthEmu,
  };
  // A preset without a border adds no border fields, and one without a style id brings no style
  // part.
  return {
    edit: { tblPrXml, clearDirectFormatting: true, ...lines },
    ...(styleId && { stylePart: { styleId, styleDefXml } }),
  };
}
