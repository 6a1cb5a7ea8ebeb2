import { z } from "zod";
import {
  BulkConstantFill,
  CellEdit,
  FittedRow,
  HyperlinkEdit,
  SheetOp,
  StructuralOp,
} from "./cell-edits.ts";
import {
  filledListUpTo,
  filledText,
  filledTextUpTo,
  flag,
  integer,
  listUpTo,
  natural,
  number,
  optional,
  partPath,
  sheetId,
  text,
  textUpTo,
  uuid,
} from "./fields.ts";
import { ChartPartEdit, TableAddition, VisualAddition, VisualEdit } from "./object-edits.ts";
import { WorkbookOpenResult } from "./open.ts";
import { PivotAddition } from "./pivots.ts";
import { HexColor, SparklineType } from "./shared.ts";
import {
  CondFormatState,
  DataValidationState,
  FilterState,
  NoteState,
  PageSetupState,
} from "./sheet-states.ts";

/** The most edits that a request carries itself; more travel ahead of it, as a transfer. */
const MAX_SAVE_EDITS = 1_000_000;
export const MAX_CHUNK_EDITS = 100_000;
const MAX_TRANSFER_EDITS = 10_000_000;
export const MAX_CSV_CONTENT_CHARS = 64_000_000;

const name = filledTextUpTo(255);

/** The computed result of a formula, stored for readers that compute nothing. */
export const FormulaValue = z.strictObject({
  sheetId,
  row: natural,
  column: natural,
  value: z.union([textUpTo(10_000), number, flag, z.null()]),
});
export type FormulaValue = z.infer<typeof FormulaValue>;

/** The new output area of a pivot table, and its new layout when that changed too. */
const PivotRefreshUpdate = z.strictObject({
  cachePath: partPath,
  sheetId,
  newOutputRef: text.min(3).max(64),
  relayout: PivotAddition.optional(),
});

const SheetProtectionState = z.strictObject({ sheetId, protected: flag });

export const SparklineAddition = z.strictObject({
  sheetId,
  type: SparklineType,
  color: HexColor.optional(),
  cells: filledListUpTo(
    z.strictObject({
      cell: text.regex(/^[A-Z]{1,3}[1-9]\d{0,6}$/),
      sourceRef: filledTextUpTo(512),
    }),
    500,
  ),
});
export type SparklineAddition = z.infer<typeof SparklineAddition>;

/** All names of the workbook; those of `preserveNames`, built-in and hidden ones stay as the file has them. */
export const DefinedNamesState = z.strictObject({
  names: listUpTo(
    z.strictObject({ name, formula: filledTextUpTo(8192), sheetIndex: natural.optional() }),
    2000,
  ),
  preserveNames: listUpTo(name, 2000),
});
export type DefinedNamesState = z.infer<typeof DefinedNamesState>;

export const WorkbookThemeState = z
  .strictObject({
    /** lt1, dk1, lt2, dk2, accent1 to accent6, hlink, folHlink. */
    colors: z.strictObject({ name: filledTextUpTo(64), values: z.array(HexColor).length(12) }),
    fonts: z.strictObject({
      name: filledTextUpTo(64),
      major: filledTextUpTo(128),
      minor: filledTextUpTo(128),
    }),
  })
  .partial();
export type WorkbookThemeState = z.infer<typeof WorkbookThemeState>;

const WorkbookProtectionState = z.strictObject({ lockStructure: flag });

/** All ranges of a sheet that stay editable under protection. */
export const ProtectedRangeState = z.strictObject({
  sheetId,
  ranges: listUpTo(z.strictObject({ name, sqref: filledTextUpTo(1024) }), 1000),
});
export type ProtectedRangeState = z.infer<typeof ProtectedRangeState>;

/** A folder of this computer or of the Drive; null is the Drive's top. */
export const SaveDestination = z.discriminatedUnion("loai", [
  z.strictObject({ loai: z.literal("may"), may: z.enum(["documents", "desktop", "downloads"]) }),
  z.strictObject({
    loai: z.literal("drive"),
    thuMucId: text.nullable(),
    dacBiet: z.literal("tai-lieu").optional(),
  }),
]);
export type SaveDestination = z.infer<typeof SaveDestination>;

const changes = {
  edits: listUpTo(CellEdit, MAX_SAVE_EDITS),
  bulkConstantFills: listUpTo(BulkConstantFill, 1000).optional(),
  fittedRows: listUpTo(FittedRow, MAX_SAVE_EDITS).optional(),
  structuralOps: listUpTo(StructuralOp, 1000),
  chartEdits: listUpTo(ChartPartEdit, 100),
  visualEdits: listUpTo(VisualEdit, 100),
  visualAdditions: listUpTo(VisualAddition, 50),
  tableAdditions: listUpTo(TableAddition, 50),
  pivotAdditions: listUpTo(PivotAddition, 20),
  sheetOps: listUpTo(SheetOp, 100),
  filterStates: listUpTo(FilterState, 1000),
  hyperlinkEdits: listUpTo(HyperlinkEdit, 1000),
  cfStates: listUpTo(CondFormatState, 1000),
  dvStates: listUpTo(DataValidationState, 1000),
  pageSetupStates: listUpTo(PageSetupState, 1000),
  noteStates: listUpTo(NoteState, 1000),
  pivotCacheRefreshPaths: listUpTo(partPath, 100),
  pivotRefreshUpdates: listUpTo(PivotRefreshUpdate, 100),
  sheetProtections: listUpTo(SheetProtectionState, 1000),
  sparklineAdditions: listUpTo(SparklineAddition, 50).default([]),
  definedNamesState: DefinedNamesState.nullable(),
  themeState: WorkbookThemeState.nullable().default(null),
  workbookProtectionState: WorkbookProtectionState.nullable().default(null),
  protectedRangeStates: listUpTo(ProtectedRangeState, 1000).default([]),
};
const changeFamilies = Object.keys(changes) as (keyof typeof changes)[];
const holdsSomething = (family: unknown) => (Array.isArray(family) ? family.length > 0 : !!family);

/** All pending edits of a workbook session, and where they are to be saved. */
export const WorkbookSaveRequest = z
  .strictObject({
    sessionId: uuid,
    mode: z.enum(["save", "save-as"]),
    ...changes,
    /** The ids of all sheets in their final order. */
    sheetOrder: listUpTo(sheetId, 1000),
    formulaValues: listUpTo(FormulaValue, MAX_SAVE_EDITS),
    ...optional({
      /** A restored session writes back to its file even without an edit. */
      restoreWriteBack: flag,
      csvContent: textUpTo(MAX_CSV_CONTENT_CHARS),
      editsTransferId: uuid,
      tenLuu: textUpTo(200),
      imLang: flag,
      dich: SaveDestination,
    }),
  })
  .refine(
    request =>
      request.mode === "save-as" ||
      request.restoreWriteBack ||
      request.editsTransferId ||
      changeFamilies.some(family => holdsSomething(request[family])),
    "A save needs at least one edit.",
  )
  .refine(
    request => request.sheetOps.length === 0 || request.sheetOrder.length > 0,
    "Sheet operations need the final sheet order.",
  );
export type WorkbookSaveRequest = z.infer<typeof WorkbookSaveRequest>;

/** The part of a request that changes the workbook; a family that is absent is empty. */
export type WorkbookEdits = Partial<
  Pick<WorkbookSaveRequest, keyof typeof changes | "sheetOrder" | "formulaValues">
>;

export const WorkbookSaveReply = z.discriminatedUnion("canceled", [
  z.strictObject({ canceled: z.literal(true), csvSaveAsPath: filledText.optional() }),
  z.strictObject({
    canceled: z.literal(false),
    file: WorkbookOpenResult,
    touchedEntries: listUpTo(text, MAX_SAVE_EDITS),
  }),
]);
export type WorkbookSaveReply = z.infer<typeof WorkbookSaveReply>;

export const SaveTransferAbort = z.strictObject({ sessionId: uuid, transferId: uuid });
export type SaveTransferAbort = z.infer<typeof SaveTransferAbort>;

export const SaveTransferBegin = SaveTransferAbort.extend({
  total: integer(1, MAX_TRANSFER_EDITS),
});
export type SaveTransferBegin = z.infer<typeof SaveTransferBegin>;

export const SaveTransferChunk = SaveTransferAbort.extend({
  seq: natural,
  edits: filledListUpTo(CellEdit, MAX_CHUNK_EDITS),
});
export type SaveTransferChunk = z.infer<typeof SaveTransferChunk>;
