import { z } from "zod";
import {
  columnIndex,
  filledText,
  filledTextUpTo,
  flag,
  integer,
  listUpTo,
  natural,
  number,
  optional,
  partPath,
  rowIndex,
  sheetId,
  text,
  textUpTo,
  uuid,
} from "./fields.ts";
import { CellRange, CellValue, Orientation, RichTextRun } from "./shared.ts";
import { FilterColumn } from "./sheet-states.ts";

/** The most cells of one read, and the most entries of each list in its answer. */
export const MAX_READ_CELLS = 20_000;

/** Refuses ranges that run backwards or together hold more than one read may. */
function checkRanges(ranges: readonly CellRange[], what: string, context: z.RefinementCtx): void {
  const reversed = (r: CellRange) => r.startRow > r.endRow || r.startColumn > r.endColumn;
  const size = (r: CellRange) => (r.endRow - r.startRow + 1) * (r.endColumn - r.startColumn + 1);
  if (ranges.some(reversed)) context.addIssue("Range boundaries are reversed.");
  else if (ranges.reduce((sum, range) => sum + size(range), 0) > MAX_READ_CELLS)
    context.addIssue(`${what} exceeds ${MAX_READ_CELLS} cells.`);
}

export const RangeReadRequest = z
  .strictObject({ sessionId: uuid, sheetId, range: CellRange })
  .superRefine(({ range }, context) => checkRanges([range], "Range", context));
export type RangeReadRequest = z.infer<typeof RangeReadRequest>;

export const CellData = z.strictObject({
  row: natural,
  column: natural,
  value: CellValue,
  ...optional({
    /** As a user types it, with its "=". */
    formula: text,
    /** On the first cell of an array formula: the range that it fills. */
    arrayRef: textUpTo(64),
    styleIndex: natural,
    rich: z.array(RichTextRun),
  }),
});
export type CellData = z.infer<typeof CellData>;

export const RowMeta = z.strictObject({
  row: natural,
  hidden: flag,
  ...optional({
    height: number.min(0),
    customHeight: flag,
    outlineLevel: integer(1, 7),
    collapsed: flag,
    styleIndex: z.int().min(1),
  }),
});
export type RowMeta = z.infer<typeof RowMeta>;

export const HyperlinkMeta = z.strictObject({ row: natural, column: natural, target: text });
export type HyperlinkMeta = z.infer<typeof HyperlinkMeta>;

export const ConditionalRuleMeta = z.strictObject({
  ranges: z.array(CellRange),
  ruleType: text,
  formulas: z.array(text),
  priority: z.int(),
  percent: flag,
  bottom: flag,
  cfvos: z.array(z.strictObject({ kind: text, ...optional({ value: text, gte: flag }) })),
  colors: z.array(text),
  iconReverse: flag,
  showValue: flag,
  ...optional({
    operator: text,
    text,
    dxfIndex: natural,
    /** No later rule formats a cell that passes this one. */
    stopIfTrue: flag,
    rank: natural,
    iconSetName: text,
    negativeColor: text,
    negativeSameAsPositive: flag,
    gradient: flag,
  }),
});
export type ConditionalRuleMeta = z.infer<typeof ConditionalRuleMeta>;

export const DataValidationMeta = z.strictObject({
  ranges: z.array(CellRange),
  ruleType: text,
  formulas: z.array(text),
  allowBlank: flag,
  suppressDropdown: flag,
  showInputMessage: flag,
  showErrorMessage: flag,
  ...optional({
    operator: text,
    errorStyle: text,
    errorTitle: text,
    error: text,
    promptTitle: text,
    prompt: text,
  }),
});
export type DataValidationMeta = z.infer<typeof DataValidationMeta>;

const inches = number.min(0).max(10);

export const PageSetupMeta = z
  .strictObject({
    orientation: Orientation,
    paperSize: integer(1, 256),
    scale: integer(10, 400),
    fitToWidth: integer(0, 32_767),
    fitToHeight: integer(0, 32_767),
    fitToPage: flag,
    margins: z.strictObject({
      left: inches,
      right: inches,
      top: inches,
      bottom: inches,
      header: inches,
      footer: inches,
    }),
    printGridlines: flag,
    printHeadings: flag,
    oddHeader: filledTextUpTo(500),
    oddFooter: filledTextUpTo(500),
  })
  .partial();
export type PageSetupMeta = z.infer<typeof PageSetupMeta>;

export const ProtectedRangeMeta = z.strictObject({
  name: filledText,
  sqref: filledText,
  hasPassword: flag,
});
export type ProtectedRangeMeta = z.infer<typeof ProtectedRangeMeta>;

/** The cells of a range; filter, protection, breaks and page setup are those of the whole sheet. */
export const RangeReadResult = z.strictObject({
  cells: listUpTo(CellData, MAX_READ_CELLS),
  rows: listUpTo(RowMeta, MAX_READ_CELLS),
  merges: listUpTo(CellRange, MAX_READ_CELLS),
  hyperlinks: listUpTo(HyperlinkMeta, MAX_READ_CELLS),
  conditionalRules: listUpTo(ConditionalRuleMeta, MAX_READ_CELLS),
  autoFilter: CellRange.nullable(),
  /** The criteria of the filter, as far as a save could write them again. */
  filterColumns: listUpTo(FilterColumn, 1000).optional(),
  dataValidations: listUpTo(DataValidationMeta, MAX_READ_CELLS),
  sheetProtection: z.strictObject({ protected: flag, hasPassword: flag }).nullable(),
  rowBreaks: listUpTo(natural, 1024),
  colBreaks: listUpTo(natural, 1024),
  pageSetup: PageSetupMeta.nullable().default(null),
  protectedRanges: listUpTo(ProtectedRangeMeta, 1024),
  indexedThroughRow: natural.nullable(),
  indexingComplete: flag,
});
export type RangeReadResult = z.infer<typeof RangeReadResult>;

export const FormulaCellsRequest = z.strictObject({ sessionId: uuid, sheetId });
export type FormulaCellsRequest = z.infer<typeof FormulaCellsRequest>;

export const FormulaCellsResult = z.strictObject({
  cells: listUpTo(CellData, 100_000),
  indexingComplete: flag,
  truncated: flag,
});
export type FormulaCellsResult = z.infer<typeof FormulaCellsResult>;

/** How many cells an array formula fills, from its own on. */
export const ArraySize = z.strictObject({ rows: z.int().min(1), columns: z.int().min(1) });
export type ArraySize = z.infer<typeof ArraySize>;

/** What the user typed into a cell: a formula, or a constant with "." before its decimals; "'" begins a text. */
export const RecalcEdit = z.strictObject({
  sheetId,
  row: rowIndex,
  column: columnIndex,
  input: textUpTo(32_767),
});
export type RecalcEdit = z.infer<typeof RecalcEdit>;

export const RecalcRead = z.strictObject({ sheetId, range: CellRange });
export type RecalcRead = z.infer<typeof RecalcRead>;

export const RecalcRequest = z
  .strictObject({
    sessionId: uuid,
    edits: listUpTo(RecalcEdit, 10_000),
    reads: listUpTo(RecalcRead, 200),
  })
  .superRefine(({ reads }, context) => {
    const ranges = reads.map(read => read.range);
    checkRanges(ranges, "Recalc read", context);
  });
export type RecalcRequest = z.infer<typeof RecalcRequest>;

/**
 * Why a cell shows an old result although what it rests on has changed: its formula, or one on which it rests, calls
 * something that cannot be computed here, or stands in a circle.
 */
export const Uncomputed = z.enum(["unknown", "circle"]);
export type Uncomputed = z.infer<typeof Uncomputed>;

export const RecalcCell = z.strictObject({
  sheetId,
  row: natural,
  column: natural,
  formatted: text,
  number: number.optional(),
  /** Tells the text "TRUE" from the truth value. Not every sidecar says it. */
  isText: flag.optional(),
  isFormula: flag,
  uncomputed: Uncomputed.optional(),
});
export type RecalcCell = z.infer<typeof RecalcCell>;

export const RecalcResult = z.strictObject({ cells: listUpTo(RecalcCell, MAX_READ_CELLS) });
export type RecalcResult = z.infer<typeof RecalcResult>;

export const MediaRequest = z.strictObject({ sessionId: uuid, visualId: filledText });
export type MediaRequest = z.infer<typeof MediaRequest>;

export const MediaResult = z.strictObject({
  mediaType: text.startsWith("image/"),
  base64: filledText,
});
export type MediaResult = z.infer<typeof MediaResult>;

export const PivotDefinitionRequest = z.strictObject({
  sessionId: uuid,
  path: partPath,
  cachePath: partPath,
});
export type PivotDefinitionRequest = z.infer<typeof PivotDefinitionRequest>;
