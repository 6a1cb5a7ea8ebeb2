/*
 * Describes what is known of a workbook once it is opened: its sheets, formats, names, visuals and
 * theme. Column spans, tables, comments, pivots, sparklines and cell images are gathered into a
 * sheet's record, and the sheets into the workbook form, which is then extended for the page.
 * Because the records are nested and strict, one unknown key or one list above its limit fails the
 * whole workbook. Fields with a default are filled in by parsing, so readers of the parsed result
 * find them present.
 */
import { z } from "zod";
import { csvSeparators } from "../../common/delimited.ts";
import {
  filledText,
  filledTextUpTo,
  flag,
  integer,
  listUpTo,
  natural,
  number,
  optional,
  positive,
  sheetId,
  text,
  uuid,
} from "./fields.ts";
import { CellRange, SparklineType } from "./shared.ts";
import { VisualMeta } from "./visuals.ts";

const tint = number.min(-1).max(1);
/**
 * Zero is allowed, unlike with `positive`, so a column of width 0 can be reported.
 */
const size = number.min(0);

/**
 * The style is any filled text, not one of the names in `BorderLineStyle`, so reading accepts line
 * styles that an edit could not write.
 */
export const CellBorderMeta = z.strictObject({ style: filledText, color: text.optional() });
export type CellBorderMeta = z.infer<typeof CellBorderMeta>;

/** A cell format with its colours resolved; theme slots and tints let a page resolve them anew. */
export const CellStyle = z.strictObject({
  bold: flag,
  italic: flag,
  underline: flag,
  strikethrough: flag,
  wrapText: flag,
  diagonalUp: flag,
  diagonalDown: flag,
  ...optional({
    fontFamily: text,
    fontSize: positive,
    shrinkToFit: flag,
    /** Its cells take input while their sheet is protected. */
    unlocked: flag,
    fontColor: text,
    fillColor: text,
    fontColorTheme: natural,
    fontColorTint: tint,
    fillColorTheme: natural,
    fillColorTint: tint,
    fontScheme: z.enum(["major", "minor"]),
    horizontalAlignment: text,
    verticalAlignment: text,
    indent: natural,
    /** Up to 90: degrees counterclockwise; up to 180: 90 more than the degrees clockwise; 255: stacked. */
    textRotation: integer(1, 255),
    numberFormat: text,
    borderTop: CellBorderMeta,
    borderBottom: CellBorderMeta,
    borderLeft: CellBorderMeta,
    borderRight: CellBorderMeta,
    borderDiagonal: CellBorderMeta,
  }),
});
/**
 * The seven flags at the top must be given even when false; the rest is left out where it does not
 * apply. A rotation of 0 is refused, so unrotated text omits the field, while `StyleDelta` accepts
 * 0. A value of 135 means 45 degrees clockwise, since 135 - 90 = 45.
 */
export type CellStyle = z.infer<typeof CellStyle>;

/**
 * One entry covers a run of columns. Outline level 0 and style index 0 are refused: a span without
 * them omits the field, although the outline operations of `StructuralOp` do take level 0.
 */
export const ColumnSpanMeta = z.strictObject({
  startColumn: natural,
  endColumn: natural,
  hidden: flag,
  ...optional({
    width: size,
    outlineLevel: integer(1, 7),
    collapsed: flag,
    styleIndex: z.int().min(1),
  }),
});
export type ColumnSpanMeta = z.infer<typeof ColumnSpanMeta>;

/** A table with its style resolved into colours and line styles. */
export const TableMeta = z.strictObject({
  range: CellRange,
  headerRowCount: natural,
  showRowStripes: flag,
  showColumnStripes: flag,
  ...optional({
    name: text,
    columns: z.array(text),
    styleName: text,
    headerFill: text,
    headerFontColor: text,
    stripeFill: text,
    secondRowStripeFill: text,
    columnStripeFill: text,
    secondColumnStripeFill: text,
    wholeTableFill: text,
    firstColumnFill: text,
    lastColumnFill: text,
    totalRowFill: text,
    totalRowFontColor: text,
    totalRowBorderColor: text,
    totalRowBorderStyle: text,
    bodyFontColor: text,
    firstHeaderCellFontColor: text,
    totalsRowCount: natural,
    borderColor: text,
    wholeTableBorderColor: text,
    wholeTableBorderStyle: text,
    innerHorizontalBorderColor: text,
    innerHorizontalBorderStyle: text,
    innerVerticalBorderColor: text,
    innerVerticalBorderStyle: text,
    headerBottomBorderColor: text,
    headerBottomBorderStyle: text,
  }),
});
/**
 * A header row count of 0 is valid, so code that places the body or its stripes must not assume a
 * header.
 */
export type TableMeta = z.infer<typeof TableMeta>;

/**
 * The last field is named `text` and also uses the `text` schema, hence the shorthand. Both it and
 * the author may be empty.
 */
export const CommentMeta = z.strictObject({ row: natural, column: natural, author: text, text });
export type CommentMeta = z.infer<typeof CommentMeta>;

/**
 * `cachePath` must be present but may be null. `PivotDefinitionRequest` needs both paths, so the
 * definition of a pivot without a cache path cannot be requested.
 */
export const PivotTableMeta = z.strictObject({
  path: filledText,
  cachePath: filledText.nullable(),
  outputRef: filledText,
  ...optional({
    name: text,
    headerFill: text,
    headerFontColor: text,
    wholeTableFill: text,
    stripeFill: text,
    styled: flag,
    firstDataRow: natural,
    rowGrandTotals: flag,
  }),
});
export type PivotTableMeta = z.infer<typeof PivotTableMeta>;

/**
 * The shortest cell name, such as "A1", has two characters, hence the minimum. With 500 cells in a
 * group and 100 groups in a sheet, a sheet can report at most 50,000 sparklines.
 */
export const SparklineGroupMeta = z.strictObject({
  type: SparklineType,
  ...optional({ color: text, negativeColor: text }),
  cells: listUpTo(z.strictObject({ cell: text.min(2), sourceRef: filledText }), 500),
});
export type SparklineGroupMeta = z.infer<typeof SparklineGroupMeta>;

/** A picture inside a cell; its bytes are asked for by `id`, like those of a visual. */
export const CellImageMeta = z.strictObject({ id: filledText, row: natural, column: natural });
export type CellImageMeta = z.infer<typeof CellImageMeta>;

/**
 * Even an empty sheet reports at least one row and one column. The three lists with a default may
 * be missing from the input and become empty lists; null is still refused. `pivotRanges` has no
 * default and must be sent even when there are no pivots.
 */
export const SheetMeta = z.strictObject({
  id: sheetId,
  name: filledText,
  rowCount: z.int().min(1),
  columnCount: z.int().min(1),
  columnWidths: z.array(ColumnSpanMeta),
  /** In points; null or 0 when the sheet declares none. */
  defaultRowHeight: size.nullable(),
  /** In characters. */
  defaultColumnWidth: size.nullable(),
  freeze: z.strictObject({ frozenColumns: natural, frozenRows: natural }).nullable(),
  hidden: flag,
  tabColor: text.nullable(),
  showGridLines: flag,
  tables: z.array(TableMeta),
  comments: z.array(CommentMeta),
  pivotRanges: listUpTo(CellRange, 1000),
  pivotTables: listUpTo(PivotTableMeta, 100).default([]),
  sparklines: listUpTo(SparklineGroupMeta, 100).default([]),
  cellImages: listUpTo(CellImageMeta, 500).default([]),
  ...optional({
    sourceXmlBytes: natural,
    defaultRowHeightFixed: flag,
    baseColumnWidth: size.nullable(),
    showFormulas: flag,
    showRowColHeaders: flag,
    rightToLeft: flag,
    printArea: filledTextUpTo(2000),
    printTitles: filledTextUpTo(2000),
  }),
});
export type SheetMeta = z.infer<typeof SheetMeta>;

/**
 * `sheetIndex` is a number, where other records name a sheet by its text id. Since 0 is a valid
 * index, test its absence against undefined and not by truthiness.
 */
export const DefinedNameMeta = z.strictObject({
  name: filledText,
  formula: filledText,
  sheetIndex: natural.optional(),
});
export type DefinedNameMeta = z.infer<typeof DefinedNameMeta>;

/** A workbook as the sidecar reports it on opening. */
export const WorkbookOpenForm = z.strictObject({
  sessionId: uuid,
  name: filledText,
  entryCount: natural,
  sheets: z.array(SheetMeta).min(1),
  activeTab: natural.default(0),
  styles: z.array(CellStyle),
  dxfStyles: z.array(CellStyle),
  visuals: z.array(VisualMeta),
  definedNames: z.array(DefinedNameMeta),
  ...optional({
    path: filledText,
    needsSaveAs: flag,
    /** It was an XLS file, of whose formats only those of numbers are kept. */
    lostFormats: flag,
    untitled: flag,
    csvPath: filledText,
    csvSeparator: z.enum(csvSeparators),
    restoredFromRecovery: flag,
    automaticRecoveryDisabled: flag,
    /** lt1, dk1, lt2, dk2, accent1 to accent6, hlink, folHlink. */
    themeColors: z.array(text).length(12),
    themeFonts: z.strictObject({ major: text, minor: text, minorEa: text.optional() }),
    normalFontName: text,
    workbookProtection: z.strictObject({ lockStructure: flag, hasPassword: flag }),
    date1904: flag,
    shortDateFormat: text,
  }),
});
/**
 * At least one sheet is required, which gives the default `activeTab` of 0 something to point at.
 * Theme colours come as all twelve or not at all, because a slot number in `CellStyle` relies on
 * their order: slot 4 is accent1, after lt1, dk1, lt2 and dk2.
 */
export type WorkbookOpenForm = z.infer<typeof WorkbookOpenForm>;

/** An open workbook as the page receives it. */
export const WorkbookOpenResult = WorkbookOpenForm.extend({
  sha256: text.length(64),
  readOnly: flag,
});
/**
 * Fields added to the form reach this record by themselves. The reverse does not hold: the strict
 * form refuses `sha256` and `readOnly`, so they have to be added after the form is parsed. The
 * hash has 64 characters, as 256 bits take in hexadecimal.
 */
export type WorkbookOpenResult = z.infer<typeof WorkbookOpenResult>;
