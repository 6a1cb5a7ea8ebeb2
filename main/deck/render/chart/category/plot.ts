/** Where the plot lies once labels, titles and the legend have taken their room. */
import type { ChartAxis } from "../../../model/index.ts";
import { clamp } from "../../numbers.ts";
import type { Rect } from "../../scene/index.ts";
import { type AxisScale, shareOn } from "../axis-scale.ts";
import { legendBands, legendColumnWidth } from "../legend.ts";
import { formatAxisNumber, formatWithNumFmt } from "../number-text.ts";
import { type ChartFont, type ChartSheet, labelsTakeRoom } from "../sheet.ts";
import { gapOf, isStacked } from "../values.ts";
import { categoryBand, fitCategoryLabels } from "./labels.ts";
import { type CategoryScales, kindOf } from "./scales.ts";

/** From a value to its height in the box. */
export interface ValueMapping {
  y(value: number): number;
  /** The height of 0, or of the end of the scale that is nearest to it. */
  zeroY: number;
}

export interface CategoryPlot extends Rect, CategoryScales {
  bottom: number;
  /** By which the back wall lies higher than the bars. */
  depth: number;
  slots: number;
  slotWidth: number;
  /** The left edge of a category's room. */
  slotX(category: number): number;
  first: ValueMapping;
  second: ValueMapping;
  /** Between value labels and their axis. */
  labelGap: number;
  /** Category labels stand at the zero line instead of under the plot. */
  labelsAtZero: boolean;
  labelBand: number;
  legendFont: ChartFont;
  legendWidth: number;
  legendBelow: number;
  secondaryFont: ChartFont;
  /** What the secondary axis's labels and title take. */
  secondaryWidth: number;
}

export function planPlot(sheet: ChartSheet, scales: CategoryScales): CategoryPlot {
  const { chart, w, h, margin, valueFont, categoryFont } = sheet;
  const { valAxis, valAxis2, catAxis, categoryGroups, legendOverlay } = chart;
  const { primary, secondary } = scales;
  const legendFont = {
    ...valueFont,
    px: sheet.px(chart.legendPt, valueFont.px),
    bold: chart.legendBold,
  };
  const legend = legendBands(chart, legendOverlay ? 0 : legendFont.px);
  const legendWidth = legendColumnWidth(sheet, legendFont);
  const secondaryFont = {
    px: sheet.px(valAxis2?.labelSizePt, valueFont.px),
    color: valAxis2?.labelColor ?? valueFont.color,
  };
  const secondaryWidth = secondary
    ? sheet.widest(secondary.ticks.map(formatAxisNumber), secondaryFont) +
      titleBand(sheet, valAxis2, secondaryFont, 0.7)
    : 0;
  const labelGap = labelsTakeRoom(valAxis) ? 0.95 * valueFont.px : 6;

  const left =
    margin + titleBand(sheet, valAxis, valueFont, 0.7) + valueLabelWidth(sheet, primary) + labelGap;
  const right =
    w -
    margin -
    (secondary ? secondaryWidth + 10 : 0.7 * valueFont.px) -
    (legendOverlay ? 0 : legendWidth);
  const top = margin + legend.top + (labelsTakeRoom(valAxis) ? 0.6 * valueFont.px : 0);
  const slots = Math.max(chart.categories.length, 1);
  const labels = fitCategoryLabels(sheet, Math.max(right - left, 10) / slots);
  const labelBand = categoryBand(sheet, labels);
  const plain = !labels.rotation && !categoryGroups && !chart.plotLayout && !chart.pseudo3D;
  const crosses = primary.min < 0 && primary.max > 0 && !catAxis?.tickLblLow;
  const labelsAtZero = plain && crosses && labelsTakeRoom(catAxis);
  const underPlot = labelsAtZero
    ? 0.6 * valueFont.px
    : labelBand + (categoryGroups ? 1.5 * categoryFont.px : 0);
  const bottom =
    h -
    margin -
    (labelsTakeRoom(catAxis) ? underPlot : 0) -
    titleBand(sheet, catAxis, categoryFont, 0.4) -
    legend.bottom;

  const rect = plotRect(sheet, { x: left, y: top, w: right - left, h: bottom - top });
  const slotWidth = rect.w / slots;
  const first = mapping(rect, primary, valAxis);
  return {
    ...rect,
    ...scales,
    bottom: rect.y + rect.h,
    slots,
    slotWidth,
    slotX: category => rect.x + (catAxis?.reversed ? slots - 1 - category : category) * slotWidth,
    first,
    second: secondary ? mapping(rect, secondary, valAxis2) : first,
    labelGap,
    labelsAtZero,
    labelBand,
    legendFont,
    legendWidth,
    legendBelow: legend.bottom,
    secondaryFont,
    secondaryWidth,
  };
}

/** `gap` is in the size of the axis's labels. */
function titleBand(
  sheet: ChartSheet,
  axis: ChartAxis | undefined,
  labels: ChartFont,
  gap: number,
): number {
  return axis?.title && !axis.titleOverlay
    ? 1.2 * sheet.px(axis.titleSizePt, labels.px) + gap * labels.px
    : 0;
}

function valueLabelWidth(sheet: ChartSheet, { ticks }: AxisScale): number {
  const {
    chart: { valAxis },
    valueFont,
  } = sheet;
  if (!labelsTakeRoom(valAxis)) return 0;
  if (valAxis?.tickLblGarbage)
    return 1.2 * sheet.measure(formatWithNumFmt(0, valAxis.numFmt), valueFont);
  return sheet.widest(
    ticks.map(tick => sheet.tickText(tick, valAxis?.numFmt)),
    valueFont,
  );
}

/** The room that is free, or the one the chart names, less what bars with depth need. */
function plotRect({ chart, w: boxW, h: boxH }: ChartSheet, free: Rect): Rect & { depth: number } {
  const own = chart.plotLayout;
  const { x, y, ...size } = own
    ? { x: own.x * boxW, y: own.y * boxH, w: own.w * boxW, h: own.h * boxH }
    : free;
  const [w, h] = [Math.max(size.w, 10), Math.max(size.h, 10)];
  const bars = chart.series.filter(one => kindOf(one, chart) === "bar").length;
  const barWidth =
    w / Math.max(chart.categories.length, 1) / ((isStacked(chart) ? 1 : bars) + gapOf(chart));
  const depth =
    chart.kind === "bar" && chart.pseudo3D && bars
      ? Math.min(0.8 * barWidth, 0.06 * w, 0.15 * h)
      : 0;
  return { x: x + depth, y: y + depth, w: w - 3 * depth, h: h - depth, depth };
}

function mapping(rect: Rect, scale: AxisScale, axis: ChartAxis | undefined): ValueMapping {
  const y = (value: number) =>
    rect.y + rect.h * (axis?.reversed ? shareOn(scale, value) : 1 - shareOn(scale, value));
  return { y, zeroY: y(clamp(0, scale.min, scale.max)) };
}
