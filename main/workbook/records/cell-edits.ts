import { z } from "zod";
import { lastRow } from "../references/a1.ts";
import {
  columnIndex,
  filledTextUpTo,
  flag,
  integer,
  listUpTo,
  optional,
  positive,
  rowIndex,
  sheetId,
} from "./fields.ts";
import { CellRange, CellValue, HexColor, RichTextRun } from "./shared.ts";

export const BorderLineStyle = z.enum([
  "thin",
  "medium",
  "thick",
  "dashed",
  "dotted",
  "double",
  "hair",
  "dashDot",
  "dashDotDot",
  "mediumDashed",
  "mediumDashDot",
  "mediumDashDotDot",
  "slantDashDot",
]);
export type BorderLineStyle = z.infer<typeof BorderLineStyle>;

/** The line of one edge; null removes it. */
export const BorderEdit = z
  .strictObject({ style: BorderLineStyle, color: HexColor.optional() })
  .nullable();
export type BorderEdit = z.infer<typeof BorderEdit>;

/** A change of a cell format: what is absent stays, and null returns a colour to its default. */
export const StyleDelta = z
  .strictObject({
    bold: flag,
    italic: flag,
    underline: flag,
    underlineStyle: z.enum(["single", "double"]),
    strikethrough: flag,
    fontFamily: filledTextUpTo(128),
    fontSize: positive.max(409),
    fontColor: HexColor.nullable(),
    fillColor: HexColor.nullable(),
    horizontalAlignment: z.enum(["left", "center", "right", "justify", "distributed"]),
    verticalAlignment: z.enum(["top", "center", "bottom"]),
    wrapText: flag,
    textRotation: z.union([integer(0, 180), z.literal(255)]),
    indent: integer(0, 250),
    protectionLocked: flag,
    protectionHidden: flag,
    numberFormat: filledTextUpTo(255),
    borderTop: BorderEdit,
    borderBottom: BorderEdit,
    borderLeft: BorderEdit,
    borderRight: BorderEdit,
  })
  .partial();
export type StyleDelta = z.infer<typeof StyleDelta>;

/** One write into one cell, at its place after the row and column operations of the same save. */
export const CellEdit = z
  .strictObject({
    sheetId,
    row: rowIndex,
    column: columnIndex,
    /** False changes the format alone. */
    writeValue: flag,
    value: CellValue,
    ...optional({
      formula: filledTextUpTo(8192),
      style: StyleDelta,
      rich: listUpTo(RichTextRun, 1000),
      /** The format starts from the workbook's default instead of the cell's own. */
      styleReset: flag,
    }),
  })
  .refine(
    edit => edit.writeValue || edit.style || edit.styleReset,
    "A style-only edit needs a style delta or a reset.",
  );
export type CellEdit = z.infer<typeof CellEdit>;

/** One value for every cell of a rectangle; edits of single cells are written after it. */
export const BulkConstantFill = z
  .strictObject({
    sheetId,
    startRow: rowIndex,
    endRow: rowIndex,
    startColumn: columnIndex,
    endColumn: columnIndex,
    value: CellValue,
  })
  .refine(
    fill => fill.endRow >= fill.startRow && fill.endColumn >= fill.startColumn,
    "Invalid bulk constant-fill range.",
  );
export type BulkConstantFill = z.infer<typeof BulkConstantFill>;

/** The height in points that a row needs for its words, at its place after all operations. Any program may fit it anew. */
export const FittedRow = z.strictObject({ sheetId, row: rowIndex, height: positive.max(409) });
export type FittedRow = z.infer<typeof FittedRow>;

const block = { index: rowIndex, count: integer(1, 10_000) };
const span = { start: rowIndex, end: rowIndex };

/** An operation on the rows, columns or merged areas of a sheet. */
export const StructuralOp = z
  .discriminatedUnion("kind", [
    z.strictObject({
      sheetId,
      kind: z.enum(["remove-rows", "insert-cols", "remove-cols"]),
      ...block,
    }),
    z.strictObject({
      sheetId,
      kind: z.literal("insert-rows"),
      ...block,
      /** The new rows belong to the list that ends right above them, or begins right below. */
      joins: z.enum(["above", "below"]).optional(),
    }),
    z.strictObject({
      sheetId,
      /** The list that ends right above these rows, or begins right below, takes them in or gives them back. Nothing moves. */
      kind: z.enum(["take-rows", "give-rows"]),
      index: rowIndex,
      count: integer(1, lastRow),
      /** The first pupil of the list without them. */
      first: rowIndex,
      columns: z.strictObject({ start: columnIndex, end: columnIndex }),
    }),
    z.strictObject({
      sheetId,
      kind: z.literal("move-rows"),
      ...block,
      /** The row before which the block lands, counted before the move. */
      before: integer(0, lastRow + 1),
    }),
    z.strictObject({ sheetId, kind: z.enum(["merge-cells", "unmerge-cells"]), range: CellRange }),
    z.strictObject({
      sheetId,
      kind: z.enum(["set-row-size", "set-col-size"]),
      ...span,
      /** Points for rows, characters for columns; null is the sheet's default. */
      size: positive.max(500).nullable(),
    }),
    z.strictObject({ sheetId, kind: z.literal("set-col-style"), ...span, style: StyleDelta }),
    z.strictObject({
      sheetId,
      kind: z.enum(["set-rows-hidden", "set-cols-hidden"]),
      ...span,
      hidden: flag,
    }),
    z.strictObject({
      sheetId,
      kind: z.enum(["set-rows-outline", "set-cols-outline"]),
      ...span,
      level: integer(0, 7),
      collapsed: flag.optional(),
    }),
  ])
  .refine(
    op => op.kind !== "move-rows" || op.before < op.index || op.before > op.index + op.count,
    "A row move target must lie outside the moved block.",
  )
  .refine(
    op => !("start" in op) || (op.end >= op.start && op.end - op.start < 100_000),
    "Invalid axis span.",
  );
export type StructuralOp = z.infer<typeof StructuralOp>;

export const SheetNameText = filledTextUpTo(31).regex(/^(?!')[^\\/?*[\]:]*(?<!')$/);

/** An operation on the workbook's sheets; a new sheet's id is made by the page. */
export const SheetOp = z.discriminatedUnion("kind", [
  z.strictObject({ kind: z.literal("rename-sheet"), sheetId, newName: SheetNameText }),
  z.strictObject({ kind: z.literal("add-sheet"), sheetId, name: SheetNameText }),
  z.strictObject({
    kind: z.literal("duplicate-sheet"),
    sheetId,
    name: SheetNameText,
    sourceSheetId: sheetId,
  }),
  z.strictObject({ kind: z.literal("remove-sheet"), sheetId }),
  z.strictObject({ kind: z.literal("set-sheet-hidden"), sheetId, hidden: flag }),
  z.strictObject({ kind: z.literal("reorder-sheets") }),
]);
export type SheetOp = z.infer<typeof SheetOp>;

export const HyperlinkEdit = z.strictObject({
  sheetId,
  row: rowIndex,
  column: columnIndex,
  /** After "#" a place in the workbook, else an address outside it; null removes the link. */
  target: filledTextUpTo(2083).nullable(),
});
export type HyperlinkEdit = z.infer<typeof HyperlinkEdit>;
