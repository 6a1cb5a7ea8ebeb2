/** Ops on the cells, the grid and the style of a table. */
import { z } from "zod";
import { ownAttribute } from "../../../common/xml/patch.ts";
import type { Paragraph } from "../../model/index.ts";
import { storedParagraphs } from "../../told/index.ts";
import {
  allocateRunLinks,
  applyTableStyleEdit,
  cellHoldsEquation,
  type EditParagraph,
  editTableMerge,
  editTableStructure,
  materializeSlide,
  mergeEditParagraphs,
  patchTable,
  readTextsAgain,
  sweepAfterSlideRewrite,
  upsertTableStylePart,
  writeTableCellAnchor,
  writeTableCellParagraphs,
  writeTableColWidth,
  writeTableRowHeight,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { type EditOp, type OpContext, type OpOutcome, refuse } from "../engine/contract.ts";
import { linkedParagraphs } from "../engine/paragraph-values.ts";
import { resolveOpElement } from "../engine/targets.ts";
import {
  checked,
  color,
  distance,
  lineWidth,
  optional,
  textAnchor,
  xmlNamed,
} from "../engine/values.ts";

/** Of rows or columns by one op. */
const MOST_INSERTED = 100;
/**
 * A missing flag stays unset, which is different from false: only a value that was sent reaches
 * the writers.
 */
const yesOrNo = optional(z.boolean());
const cell = z.object({ row: z.number(), col: z.number() });
/**
 * The op itself is checked against this, so "row", "col" and "paragraphs" stand directly on it.
 * The same shape checks each entry of "cells" when many are written.
 */
const cellText = cell.extend({ paragraphs: linkedParagraphs });
const mergeEdit = cell.extend({ kind: z.enum(["merge-right", "merge-down", "split"]) });
/**
 * The index only has to be a number here. Whether that row or column exists is found out by the
 * writer, whose false becomes a refusal.
 */
const structureEdit = z.object({
  kind: z.enum(["insert-row", "delete-row", "insert-col", "delete-col"]),
  index: z.number(),
  before: yesOrNo,
  count: optional(z.int().min(1).max(MOST_INSERTED)),
});
const rowHeight = z.object({ row: z.number(), hEmu: distance });
const colWidth = z.object({ col: z.number(), wEmu: distance });

/**
 * The shading takes the words "none" and "" besides a colour; the union tries them first, so
 * neither reaches the colour check.
 */
const styleEdit = z.object({
  tblPrXml: optional(xmlNamed("a:tblPr")),
  firstRow: yesOrNo,
  bandRow: yesOrNo,
  shadingColor: optional(z.union([z.enum(["none", ""]), color])),
  borderPreset: optional(z.enum(["all", "none"])),
  borderColor: optional(color),
  borderWidthEmu: optional(lineWidth),
  clearDirectFormatting: yesOrNo,
  cells: optional(z.array(cell)),
});

/**
 * The id sent beside the XML must equal the one inside it. Both are handed on when the part is
 * stored, so a pair that disagrees has to fail here.
 */
const stylePart = z
  .object({ styleId: z.string(), styleDefXml: xmlNamed("a:tblStyle") })
  .refine(({ styleId, styleDefXml }) => ownAttribute(styleDefXml, "styleId") === styleId);

/**
 * Each op calls this before it returns its function, so a target that is no table is refused
 * before anything is written.
 */
const resolveTable = (context: OpContext, op: EditOp) =>
  resolveOpElement(context, op, { types: ["table"] });

/** Runs an edit that may drop links or pictures of cells, and removes what only those needed. */
function sweeping(
  { opened }: OpContext,
  { slide, el }: ReturnType<typeof resolveTable>,
  edit: () => boolean,
): boolean {
  // Taken before the edit runs, because the sweep needs the old XML to know what the table
  // referred to.
  const before = el.anchor.originalXml;
  // An edit that reports false is passed on without a sweep; the caller decides whether that is a
  // refusal.
  if (!edit()) return false;
  sweepAfterSlideRewrite(opened, slide, before);
  return true;
}

/** The look of a cell depends on its place in the grid: after a change of the grid the slide is read again. */
function readAgain(
  { opened }: OpContext,
  { index, slide, el }: ReturnType<typeof resolveTable>,
): OpOutcome {
  // The new reading gives elements new ids, so the table is found again by its position, which
  // must be looked up before the slide is read. If nothing stands there afterwards, the id is
  // undefined.
  const position = slide.elements.indexOf(el);
  return { after: { elementId: materializeSlide(opened, index)?.elements[position]?.id } };
}

/**
 * Carries over the alignment and the runs alone. The align key is left out when unset, so it does
 * not appear as an undefined value.
 */
const editOf = ({ align, runs }: Paragraph): EditParagraph => ({ ...(align && { align }), runs });

/** The texts of many cells take one reading of the table, which takes long for a large one. */
function writeCells(
  op: EditOp,
  context: OpContext,
  table: ReturnType<typeof resolveTable>,
  cells: readonly z.infer<typeof cellText>[],
): () => OpOutcome {
  const { slide, el } = table;
  // All cells are looked at before the function is returned: with an equation in the third of
  // three cells, the first two are not written either.
  for (const { row, col } of cells)
    if (cellHoldsEquation(table, row, col))
      refuse(op, `cell (${row}, ${col}) holds an equation, which this edit would destroy.`);
  const write = ({ row, col, paragraphs }: z.infer<typeof cellText>) => {
    // A cell outside the grid gives an empty list here; the refusal comes from the writer below.
    const old = el.rows[row]?.[col]?.text?.paragraphs ?? [];
    // With `told` set, the sent paragraphs are first matched against the old ones and then merged
    // with them. Otherwise they are written as they came.
    const written = op.told
      ? mergeEditParagraphs(old, storedParagraphs(old, paragraphs.map(editOf))).paragraphs
      : paragraphs;
    // Links get their relationships before the cell is written, as the XML of a run refers to
    // them.
    allocateRunLinks(context.opened, slide, written);
    if (!writeTableCellParagraphs(slide, el.id, row, col, written))
      refuse(op, `cell (${row}, ${col}) does not exist on table "${el.id}".`);
  };
  return () => {
    // One sweep and one reading serve the whole list: fifty cells still cost one of each. The edit
    // can return true because a cell that fails refuses by itself.
    sweeping(context, table, () => {
      cells.forEach(write);
      return true;
    });
    readTextsAgain(context.opened, table);
    return {};
  };
}

export const tableOps = {
  setTableCell(op, context) {
    const table = resolveTable(context, op);
    const cell = checked(op, op, cellText, `"row", "col" and "paragraphs".`);
    return writeCells(op, context, table, [cell]);
  },

  setTableCells(op, context) {
    const table = resolveTable(context, op);
    const cells = checked(op, op.cells, z.array(cellText).min(1), `"cells": a list of cells.`);
    return writeCells(op, context, table, cells);
  },

  tableMerge(op, context) {
    const table = resolveTable(context, op);
    const edit = checked(op, op, mergeEdit, `"kind", "row" and "col".`);
    return () =>
      editTableMerge(table, edit)
        ? readAgain(context, table)
        : refuse(
            op,
            `${edit.kind} is not possible at (${edit.row}, ${edit.col}) — check merge boundaries.`,
          );
  },

  tableStructure(op, context) {
    const table = resolveTable(context, op);
    const edit = checked(op, op, structureEdit, `"kind" and "index".`);
    // Deleted rows or columns may take links and pictures along, hence the sweep. It runs before
    // the slide is read again, and a failed edit gets neither.
    return () =>
      sweeping(context, table, () => editTableStructure(table, edit))
        ? readAgain(context, table)
        : refuse(op, `${edit.kind} at index ${edit.index} failed (merges crossing the boundary?).`);
  },

  setTableRowHeight(op, context) {
    const table = resolveTable(context, op);
    const { row, hEmu } = checked(op, op, rowHeight, `"row" and "hEmu".`);
    return () =>
      writeTableRowHeight(table, row, hEmu)
        ? {}
        : refuse(op, `row ${row} does not exist on "${table.el.id}".`);
  },

  setTableCellAnchor(op, context) {
    const table = resolveTable(context, op);
    const { row, col } = checked(op, op, cell, `"row" and "col".`);
    // Checked apart from the place, so that a wrong anchor gets its own message.
    const anchor = checked(op, op.anchor, textAnchor, `"anchor": top/middle/bottom.`);
    return () =>
      writeTableCellAnchor(table, row, col, anchor)
        ? {}
        : refuse(op, `cell (${row}, ${col}) does not exist on "${table.el.id}".`);
  },

  setTableColWidth(op, context) {
    const table = resolveTable(context, op);
    const { col, wEmu } = checked(op, op, colWidth, `"col" and "wEmu".`);
    return () =>
      writeTableColWidth(table, col, wEmu)
        ? {}
        : refuse(op, `column ${col} does not exist on "${table.el.id}".`);
  },

  /** Changes the XML only: the cells show the new style once the slide is read again. */
  setTableStyle(op, context) {
    const table = resolveTable(context, op);
    const edit = checked(op, op.edit, styleEdit, `"edit": a TableStyleEdit object.`);
    const style = checked(
      op,
      op.stylePart,
      optional(stylePart),
      `"stylePart": {styleId, styleDefXml} of one a:tblStyle.`,
    );
    return () => {
      // The definition goes into the archive first, so it is there by the time the table's
      // properties can name it.
      if (style) upsertTableStylePart(context.opened.archive, style.styleId, style.styleDefXml);
      // The result is not looked at: a patch that reports false is no refusal, and the outcome
      // repeats the edit as it was sent.
      sweeping(context, table, () => patchTable(table, xml => applyTableStyleEdit(xml, edit)));
      return { after: op.edit };
    };
  },
} satisfies OpGroup;
