/** Points by two values, and bubbles by three. */

import { defined, flag } from "../../../common/values.ts";
import type { ChartModel, ChartSeries } from "../../model/index.ts";
import { largest } from "../numbers.ts";
import type { Point, Rect } from "../scene/index.ts";
import { type AxisScale, liesOn, niceAxisScale, shareOn } from "./axis-scale.ts";
import { layoutChartLegend, legendBands, legendColumnWidth } from "./legend.ts";
import { formatAxisNumber, formatWithNumFmt } from "./number-text.ts";
import { type ChartSheet, clipTo, LABEL_BESIDE, LABEL_MIDDLE, plainGrid } from "./sheet.ts";
import { extentOf } from "./values.ts";

/**
 * Keeps the position in the series, because dropping missing values shifts the places in the list
 * while colours, labels and bubble sizes are still looked up by the old ones.
 */
interface DataPoint extends Point {
  index: number;
}

interface ScatterPlot extends Rect {
  across: AxisScale;
  up: AxisScale;
  toX(value: number): number;
  toY(value: number): number;
  /** The radius of a bubble; nothing when the chart has none. */
  bubbleRadius?: (size: number) => number;
}

/**
 * The points of all series are gathered first, since they share one pair of scales. The plot must
 * be measured before anything is drawn, and an empty chart leaves before that.
 */
export function layoutScatterChart(sheet: ChartSheet): boolean {
  const points = sheet.chart.series.flatMap(pointsOf);
  if (!points.length) return false;
  const plot = plotOf(sheet, points);
  drawAxes(sheet, plot);
  for (const series of sheet.chart.series) drawSeries(sheet, plot, series);
  layoutChartLegend(sheet, { x: plot.x + plot.w, y: plot.y });
  return true;
}

function pointsOf({ values, xValues }: ChartSeries): DataPoint[] {
  // Without an x, a point takes its place counted from 1: the values 3, null, 5 become (1, 3) with
  // index 0 and (3, 5) with index 2.
  return values.flatMap((y, index) =>
    y === null ? [] : { x: xValues?.[index] ?? index + 1, y, index },
  );
}

/** The radius of the largest bubble, as a share of the plot. */
function bubbleShare({ series, bubbleScale = 100 }: ChartModel): number {
  // At a scale of 100 this gives 0.125, so the largest bubble is a quarter of the plot's shorter
  // side across. Without bubble sizes it is 0, which also switches off the widening of the scales.
  return series.some(one => one.bubbleSizes) ? (0.25 * bubbleScale) / 100 / 2 : 0;
}

function plotOf(sheet: ChartSheet, points: readonly DataPoint[]): ScatterPlot {
  const {
    chart,
    margin,
    valueFont: { px },
  } = sheet;
  const scaleOf = (side: "x" | "y") => {
    const { min, max } = extentOf(points.map(point => point[side]));
    const spare = (max - min) * bubbleShare(chart);
    const axis = side === "x" ? chart.catAxis : chart.valAxis;
    // Widens the range so that bubbles at its ends have room. The lower end moves only when it is
    // already negative: at a share of 0.125, -10 to 30 becomes -15 to 35, but 0 to 40 becomes 0 to
    // 45.
    return niceAxisScale({ min: min < 0 ? min - spare : min, max: max + spare }, axis, {
      roughSteps: true,
    });
  };
  // The scales come before the rectangle because the width of the tick labels decides where its
  // left edge lies.
  const [across, up] = [scaleOf("x"), scaleOf("y")];
  const legend = legendBands(chart, px);
  const x = margin + sheet.widest(up.ticks.map(formatAxisNumber), { px }) + 10;
  const y = margin + legend.top + 0.6 * px;
  const right = sheet.w - margin - 0.7 * px - legendColumnWidth(sheet, sheet.valueFont);
  const w = Math.max(right - x, 10);
  const h = Math.max(sheet.h - margin - 1.5 * px - legend.bottom - y, 10);
  // Taken over all series, so that bubbles of different series can be compared. Negative sizes
  // count by their magnitude and missing ones as 0.
  const biggest = largest(
    chart.series.flatMap(one => one.bubbleSizes ?? []).map(size => Math.abs(size ?? 0)),
  );
  // By default the area follows the size: a quarter of the biggest size gets half its radius. When
  // the size is the width, it gets a quarter of the radius.
  const bubbleRadius = (size: number) =>
    Math.min(w, h) *
    bubbleShare(chart) *
    (Math.abs(size) / biggest) ** (chart.bubbleSizeIsWidth ? 1 : 0.5);
  return {
    x,
    y,
    w,
    h,
    across,
    up,
    toX: value => x + w * shareOn(across, value),
    // Shares count from the bottom while y grows downward, so a share of 0.25 in a plot 200 high
    // lies 150 below its top.
    toY: value => y + h * (1 - shareOn(up, value)),
    bubbleRadius: biggest > 0 ? bubbleRadius : undefined,
  };
}

function drawAxes(sheet: ChartSheet, { x, y, w, h, across, up, toX, toY }: ScatterPlot): void {
  const {
    chart: { valAxis, catAxis },
    valueFont,
  } = sheet;
  for (const [i, tick] of up.ticks.entries()) {
    if (i) sheet.gridLine(x, toY(tick), x + w, toY(tick), plainGrid(valAxis));
    sheet.labelAt(formatAxisNumber(tick), x - 6, toY(tick), valueFont, "end");
  }
  const font = { ...sheet.categoryFont, px: valueFont.px };
  for (const [i, tick] of across.ticks.entries()) {
    // The first tick gets a label but no gridline, as on the other axis.
    if (i) sheet.gridLine(toX(tick), y, toX(tick), y + h, plainGrid(catAxis));
    sheet.label(formatAxisNumber(tick), toX(tick), y + h + 0.35 * font.px, font, "middle");
  }
  sheet.axisLine(x, y + h, x + w, y + h);
  sheet.axisLine(x, y, x, y + h);
}

function drawSeries(sheet: ChartSheet, plot: ScatterPlot, series: ChartSeries): void {
  const { toX, toY, across, up, bubbleRadius } = plot;
  const {
    chart: { scatterStyle: style = "lineMarker" },
    valueFont: { px },
  } = sheet;
  const { bubbleSizes } = series;
  const marked = series.marker ?? !["line", "smooth", "none"].includes(style);
  const font = { px: 0.9 * px, color: sheet.textColor(LABEL_BESIDE) };
  const points: number[] = [];
  let clip: Rect | undefined;
  for (const { index, ...values } of pointsOf(series)) {
    const [x, y] = [toX(values.x), toY(values.y)];
    // Added before the check below, so that the line still runs towards a point off the scales.
    // Such a point gets no marker or label, and the line is clipped to the plot.
    points.push(x, y);
    if (!liesOn(across, values.x) || !liesOn(up, values.y)) {
      clip = clipTo(plot);
      continue;
    }
    const bubble = bubbleSizes && bubbleRadius?.(bubbleSizes[index] ?? 0);
    const r = bubble || sheet.markerRadius;
    // A bubble of radius 0 draws nothing, even where markers are on; only a series without bubbles
    // falls back to the marker setting.
    if (bubble ?? marked)
      sheet.drawn.markers.push({ x, y, r, color: sheet.colorOf(series, index) });
    sheet.label(series.pointLabels?.[index] || undefined, x + r + 4, y - LABEL_MIDDLE * px, font);
    sheet.label(
      sheet.dataLabelText(series, index, formatWithNumFmt(values.y)),
      x,
      y - 1.3 * px,
      font,
      "middle",
    );
  }
  const isJoined = /^(line|smooth)/.test(style) && !series.unjoined;
  // Each point adds two numbers, so fewer than four means there is no second point to join.
  if (!isJoined || bubbleSizes || points.length < 4) return;
  const smooth = flag(series.smooth || style.startsWith("smooth"));
  sheet.drawn.polylines.push(
    defined({ points, color: sheet.colorOf(series), widthPx: sheet.lineWidth, smooth, clip }),
  );
}
