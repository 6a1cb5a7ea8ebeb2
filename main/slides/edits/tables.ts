/** The channels that make and change tables. */
import type { OnElement, TableStyleRequest } from "../../../bridge/records/slides-edits.ts";
import { recordOf } from "../../common/loose-values.ts";
import { EMU_PER_POINT } from "../../common/units.ts";
import { defined, lookup } from "../../common/values.ts";
import {
  mergeEditParagraphs,
  TABLE_STYLE_PRESETS,
  type TableStylePreset,
} from "../../deck/writers/index.ts";
import type { DeckChannels } from "../channels.ts";
import { applyDirectly, checkedOp } from "../session/apply.ts";
import type { SlidesSession } from "../session/session.ts";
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

export const tableChannels: DeckChannels = {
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
    const present = readText(session, { ...request, cell: { row, col } }) ?? [];
    const { paragraphs } =
      "edits" in request ? mergeEditParagraphs(present, request.edits) : request;
    return editSlide(session, request, "setTableCell", { row, col, paragraphs });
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
      opOn(request, "setTableStyle", styleOf(request)),
      applyDirectly,
    ),
};

function editGrid(session: SlidesSession, table: OnElement, op: string, fields: object) {
  const { elementId } = recordOf(checkedOp(session, opOn(table, op, fields))?.after);
  return sceneWithId(session, table.slideIndex, elementId as string | undefined);
}

function styleOf(request: TableStyleRequest): object {
  const preset = lookup<TableStylePreset>(TABLE_STYLE_PRESETS, request.styleName);
  if (!preset) {
    const { firstRow, bandRow, shadingColor, borderPreset, borderColor, borderWidthPt, cells } =
      request;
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
  return {
    edit: { tblPrXml, clearDirectFormatting: true, ...lines },
    ...(styleId && { stylePart: { styleId, styleDefXml } }),
  };
}
