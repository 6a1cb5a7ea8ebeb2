import { z } from "zod";
import {
  drawingIndex,
  drawingPath,
  filledText,
  flag,
  listUpTo,
  natural,
  number,
  optional,
  positive,
  sheetId,
  text,
} from "./fields.ts";
import {
  ChartGrouping,
  DataLabelPosition,
  DataLabels,
  DrawingAnchor,
  LegendPlace,
} from "./shared.ts";

const fraction = number.min(0).max(1);

export const ChartAxisMeta = z.strictObject({
  ...optional({ title: text, min: number, max: number, majorUnit: number, numFmt: text }),
  majorGridlines: flag,
  hidden: flag.default(false),
  reversed: flag.default(false),
});
export type ChartAxisMeta = z.infer<typeof ChartAxisMeta>;

export const ChartSeriesMeta = z.strictObject({
  name: text,
  categories: z.array(text),
  values: z.array(number),
  ...optional({
    nameRef: text,
    numberFormat: text,
    categoryFormat: text,
    color: text,
    trendline: text,
    valuesRef: text,
    categoriesRef: text,
    pointColors: z.array(z.strictObject({ index: natural, color: text })),
    explosionPct: number,
    pointExplosions: z.array(z.strictObject({ index: natural, pct: number })),
    lineColor: text,
    /** In CSS pixels. */
    lineWidth: number,
    smooth: flag,
    marker: text,
    /** The outer level of the categories; `end` is the first category after a group. */
    categoryGroups: z.array(z.strictObject({ label: text, start: natural, end: natural })),
  }),
});
export type ChartSeriesMeta = z.infer<typeof ChartSeriesMeta>;

export const ChartMeta = z.strictObject({
  chartTypes: z.array(text),
  title: text,
  series: z.array(ChartSeriesMeta),
  ...optional({
    barDirection: text,
    legend: LegendPlace,
    axisTitles: z.strictObject({ category: text.nullish(), value: text.nullish() }),
    dataLabels: z.enum([...DataLabels.options, "category-value-percent"]),
    dataLabelPosition: DataLabelPosition,
    dataLabelFormat: text,
    grouping: ChartGrouping,
    gridlines: flag,
    valueAxis: z.strictObject({ min: number, max: number }).partial(),
    categoryAxisFormat: text,
    gapWidthPct: number,
    holeSizePct: number,
    xAxis: ChartAxisMeta,
    yAxis: ChartAxisMeta,
    secondaryYAxis: ChartAxisMeta,
    scatterStyle: text,
    lineMarkers: flag,
    titleStyle: z.strictObject({ size: number, bold: flag, color: text }).partial(),
  }),
});
export type ChartMeta = z.infer<typeof ChartMeta>;

const ShapeRunMeta = z.strictObject({
  text,
  ...optional({ color: text, bold: flag, italic: flag, underline: flag, size: number }),
});

export const ShapeParagraphMeta = z.strictObject({
  align: text.optional(),
  runs: z.array(ShapeRunMeta),
});
export type ShapeParagraphMeta = z.infer<typeof ShapeParagraphMeta>;

/** An outline as SVG path data, in a space of its own size. */
export const CustomPathMeta = z.strictObject({
  width: positive,
  height: positive,
  d: text,
  ...optional({ strokeOnly: flag, fillD: text }),
});
export type CustomPathMeta = z.infer<typeof CustomPathMeta>;

export const GradientMeta = z.strictObject({
  /** Degrees clockwise; 0 runs from left to right. */
  angle: number,
  stops: z.array(z.strictObject({ position: fraction, color: text })).min(2),
});
export type GradientMeta = z.infer<typeof GradientMeta>;

/** A chart, picture or shape of an open workbook. */
export const VisualMeta = z.strictObject({
  id: filledText,
  sheetId,
  kind: z.enum(["chart", "image", "shape"]),
  anchor: DrawingAnchor,
  ...optional({
    chart: ChartMeta,
    chartPath: text,
    mediaPath: text,
    mediaType: text,
    opacity: fraction,
    fillMediaPath: text,
    fillMediaType: text,
    /** Set by the page alone, for a picture that is not saved yet. */
    mediaDataUrl: text,
    name: text,
    shapeType: text,
    customPath: CustomPathMeta,
    fillColor: text,
    fillGradient: GradientMeta,
    lineColor: text,
    /** In points. */
    lineWidth: number,
    lineDash: text,
    lineCap: text,
    flipH: flag,
    flipV: flag,
    textColor: text,
    textAnchor: text,
    paragraphs: listUpTo(ShapeParagraphMeta, 200),
    text,
    rotation: number,
    /** In EMU, before rotation: the anchor of a rotated shape holds the box around it. */
    frameWidth: positive,
    frameHeight: positive,
    drawingPath,
    /** The place among all anchors of the drawing part, also those that show nothing. */
    drawingIndex,
  }),
});
export type VisualMeta = z.infer<typeof VisualMeta>;
