/*
 * Describes changes to the objects a workbook holds besides plain cells: charts, placed drawings
 * and tables. Edits find an existing object by its part path, with an index for a drawing, while
 * additions name a sheet and a place on it. Chart edits and chart additions draw on the same
 * limits and the same group of look fields, so a change to one of these reaches both. The objects
 * are strict and refuse unknown keys, and refinements turn away edits that would change nothing.
 */
import { z } from "zod";
import {
  drawingIndex,
  drawingPath,
  filledListUpTo,
  filledTextUpTo,
  flag,
  integer,
  listUpTo,
  number,
  optional,
  sheetId,
  text,
  textUpTo,
} from "./fields.ts";
import { PresetShapeName } from "./shape-names.ts";
import {
  CellRange,
  ChartGrouping,
  DataLabelPosition,
  DataLabels,
  DrawingAnchor,
  HexColor,
  LegendPlace,
} from "./shared.ts";

/**
 * Unlike `filledTextUpTo`, this lets an empty string through, so a title or series name may be
 * blank.
 */
const caption = textUpTo(255);
const reference = textUpTo(512);
const values = listUpTo(number, 1000);
const categories = listUpTo(caption, 1000);
const explosion = integer(0, 400);
/**
 * Keys are strings of one to three digits, "0" to "999". "7" and "07" both pass and stay two
 * separate entries.
 */
const byIndex = <T extends z.ZodType>(entry: T) => z.record(text.regex(/^\d{1,3}$/), entry);

/**
 * `ChartAddition` spreads these options and adds three more, so scatter, radar and combo charts
 * can be created, but an existing chart cannot be switched to them. A type added here becomes
 * valid in both places.
 */
const ChangeableChartType = z.enum(["column", "bar", "line", "area", "pie", "doughnut"]);

/**
 * A bare set of fields, not a schema, so that both chart records can spread it inside `optional`,
 * which lets each field be absent.
 */
const chartLook = {
  legend: LegendPlace,
  dataLabels: DataLabels,
  dataLabelPosition: DataLabelPosition,
  dataLabelFormat: textUpTo(64),
  gridlines: flag,
  gapWidthPct: integer(0, 500),
  holeSizePct: integer(10, 90),
};

/**
 * Carries a whole series, so name and values are required, where `SeriesEdit` may bring just one
 * of them.
 */
export const SeriesSetEntry = z.strictObject({
  name: caption,
  values,
  ...optional({ valuesRef: reference, categories, categoriesRef: reference, color: HexColor }),
});
export type SeriesSetEntry = z.infer<typeof SeriesSetEntry>;

/** A rewrite of one series. A reference counts only together with its data. */
export const SeriesEdit = z
  .strictObject({
    index: integer(0, 255),
    ...optional({
      name: caption,
      nameRef: reference,
      valuesRef: reference,
      values,
      categoriesRef: reference,
      categories,
    }),
  })
  .refine(
    edit => edit.name !== undefined || edit.values || edit.categories,
    "A series edit needs a name or data.",
  );
/**
 * An empty name or an empty list still counts as a change, because the check looks for undefined
 * or a missing array. An edit with only `index` and `valuesRef` is refused.
 */
export type SeriesEdit = z.infer<typeof SeriesEdit>;

/**
 * False and 0 count as changes, so `gridlines: false` alone makes a valid edit. Null, an empty
 * list and an empty map do not: `seriesColors: {}` has no keys and says nothing.
 */
const saysSomething = (value: unknown) =>
  value !== undefined && (typeof value !== "object" || Object.keys(value ?? {}).length > 0);

/** Changes of a chart that the workbook holds; what is absent stays. */
export const ChartPartEdit = z
  .strictObject({
    chartPath: text.regex(/^xl\/charts\/[\w.-]+\.xml$/),
    ...optional({
      ...chartLook,
      title: caption,
      chartType: ChangeableChartType,
      seriesColors: byIndex(HexColor),
      axisTitles: z.strictObject({ category: caption.nullish(), value: caption.nullish() }),
      pointColors: byIndex(byIndex(HexColor)),
      grouping: ChartGrouping.exclude(["standard"]),
      valueAxis: z
        .strictObject({ min: number.nullish(), max: number.nullish() })
        .refine(
          axis => axis.min !== undefined || axis.max !== undefined,
          "A value-axis edit needs min or max.",
        ),
      explosionPct: explosion,
      pointExplosions: byIndex(explosion),
      seriesSet: filledListUpTo(SeriesSetEntry, 24),
      series: listUpTo(SeriesEdit, 24),
    }),
  })
  .refine(
    ({ chartPath: _, axisTitles, valueAxis, ...rest }) =>
      axisTitles || valueAxis || Object.values(rest).some(saysSomething),
    "A chart edit needs at least one property.",
  );
/**
 * `chartPath` is taken out before the check, since it is required and would make every edit seem
 * to say something. `pointColors` nests two index maps, one more than in `ChartSeriesAddition`,
 * where the series is already given.
 */
export type ChartPartEdit = z.infer<typeof ChartPartEdit>;

/** The removal or the new place of a drawing, named as it was before any edit of the save. */
export const VisualEdit = z
  .strictObject({
    drawingPath,
    drawingIndex,
    ...optional({
      remove: z.literal(true),
      anchor: DrawingAnchor,
      /** In EMU: the size of a rotated shape before its rotation. */
      frameSize: z.strictObject({ width: z.int().min(1), height: z.int().min(1) }),
    }),
  })
  .refine(edit => edit.remove || edit.anchor, "A visual edit needs a removal or a new anchor.");
/**
 * A `frameSize` without an anchor is refused, because it neither removes nor places the drawing.
 */
export type VisualEdit = z.infer<typeof VisualEdit>;

/**
 * Extending replaces the optional `categories` of `SeriesSetEntry` with a required one, so a new
 * chart's series must bring its own.
 */
export const ChartSeriesAddition = SeriesSetEntry.extend({
  categories,
  ...optional({
    pointColors: byIndex(HexColor),
    explosionPct: explosion,
    pointExplosions: byIndex(explosion),
  }),
});
export type ChartSeriesAddition = z.infer<typeof ChartSeriesAddition>;

/**
 * Axis titles and bounds may be absent but not null here, whereas `ChartPartEdit` accepts null as
 * distinct from absent.
 */
export const ChartAddition = z.strictObject({
  chartType: z.enum([...ChangeableChartType.options, "scatter", "radar", "combo"]),
  title: caption,
  series: filledListUpTo(ChartSeriesAddition, 24),
  ...optional({
    ...chartLook,
    axisTitles: z.strictObject({ category: caption, value: caption }).partial(),
    grouping: ChartGrouping,
    valueAxis: z.strictObject({ min: number, max: number }).partial(),
  }),
});
export type ChartAddition = z.infer<typeof ChartAddition>;

export const ShapeAddition = z.strictObject({
  shapeType: PresetShapeName,
  ...optional({ fillColor: HexColor, text: textUpTo(1000), isTextBox: flag }),
});
export type ShapeAddition = z.infer<typeof ShapeAddition>;

/**
 * Base64 spends four characters on three bytes, so the limit of 28,000,000 characters admits a
 * picture of about 21,000,000 bytes.
 */
export const ImageAddition = z.strictObject({
  mediaType: z.enum(["image/png", "image/jpeg", "image/gif"]),
  base64: filledTextUpTo(28_000_000),
});
export type ImageAddition = z.infer<typeof ImageAddition>;

/**
 * Counts the kinds present: none gives 0, a chart with an image gives 2, and both are refused.
 */
export const VisualAddition = z
  .strictObject({
    sheetId,
    anchor: DrawingAnchor,
    ...optional({ chart: ChartAddition, shape: ShapeAddition, image: ImageAddition }),
  })
  .refine(
    ({ chart, shape, image }) => [chart, shape, image].filter(Boolean).length === 1,
    "A visual addition carries exactly one of chart, shape, or image.",
  );
export type VisualAddition = z.infer<typeof VisualAddition>;

/** A new table; its header cells travel as cell edits of the same save. */
export const TableAddition = z.strictObject({
  sheetId,
  area: CellRange,
  name: filledTextUpTo(255),
  columnNames: filledListUpTo(caption, 1000),
  style: text.regex(/^TableStyle(?:Light|Medium|Dark)[1-9]\d?$/).optional(),
  bandedRows: flag,
});
/**
 * The style pattern takes a number from 1 to 99 without a leading zero: "TableStyleMedium2"
 * passes, "TableStyleMedium02" does not.
 */
export type TableAddition = z.infer<typeof TableAddition>;
