import { z } from "zod";
import { flag, natural, number, optional, positive, text } from "./fields.ts";

export const HexColor = text.regex(/^#[\da-f]{6}$/i);
export type HexColor = z.infer<typeof HexColor>;

/** A rectangle of cells: 0-based, both ends included. */
export const CellRange = z.strictObject({
  startRow: natural,
  startColumn: natural,
  endRow: natural,
  endColumn: natural,
});
export type CellRange = z.infer<typeof CellRange>;

/** What a cell holds; null is an empty cell. */
export const CellValue = z.union([text, number, flag, z.null()]);
export type CellValue = z.infer<typeof CellValue>;

export const RichTextRun = z.strictObject({
  text,
  bold: flag,
  italic: flag,
  underline: flag,
  strikethrough: flag,
  ...optional({
    color: text,
    size: positive,
    family: text,
    vertAlign: z.enum(["subscript", "superscript"]),
  }),
});
export type RichTextRun = z.infer<typeof RichTextRun>;

/** Where a drawing sits: the cells of two corners, and offsets inside those cells in EMU. */
export const DrawingAnchor = z.strictObject({
  fromRow: natural,
  fromColumn: natural,
  fromRowOffset: z.int(),
  fromColumnOffset: z.int(),
  toRow: natural,
  toColumn: natural,
  toRowOffset: z.int(),
  toColumnOffset: z.int(),
  /** The file names the end itself, so its offsets stop at the edge of their cell. */
  explicitTo: flag.optional(),
});
export type DrawingAnchor = z.infer<typeof DrawingAnchor>;

export const LegendPlace = z.enum(["none", "right", "bottom", "top", "left"]);
export type LegendPlace = z.infer<typeof LegendPlace>;

export const DataLabels = z.enum(["none", "value", "percent", "category-percent"]);
export type DataLabels = z.infer<typeof DataLabels>;

export const DataLabelPosition = z.enum(["center", "inside-end", "outside-end"]);
export type DataLabelPosition = z.infer<typeof DataLabelPosition>;

export const ChartGrouping = z.enum(["clustered", "stacked", "percentStacked", "standard"]);
export type ChartGrouping = z.infer<typeof ChartGrouping>;

export const SparklineType = z.enum(["line", "column", "stacked"]);
export type SparklineType = z.infer<typeof SparklineType>;

export const Orientation = z.enum(["portrait", "landscape"]);
export type Orientation = z.infer<typeof Orientation>;
