/** The columns, lines and areas themselves, and their labels. */

import { defined } from "../../../../common/values.ts";
import type { ChartSeries } from "../../../model/index.ts";
import { largest, type Pair, smallest, upTo } from "../../numbers.ts";
import { chartDashPattern } from "../../paint.ts";
import type { Rect } from "../../scene/index.ts";
import { cutTo, liesOn } from "../axis-scale.ts";
import { formatWithNumFmt } from "../number-text.ts";
import { type ChartSheet, clipTo, LABEL_BESIDE, LABEL_INSIDE, LABEL_MIDDLE } from "../sheet.ts";
import {
  clusteredBars,
  gapOf,
  isStacked,
  stackedBars,
  stackedValues,
  type Values,
} from "../values.ts";
import type { CategoryPlot } from "./plot.ts";
import { kindOf } from "./scales.ts";

/** In font sizes: from the place that a label belongs to, to its top. */
const LABEL_TOP = { inside: -LABEL_MIDDLE, overBar: -1.15, underBar: 0.15, overPoint: -1.3 };

/**
 * Writes nothing for a missing value or a series without labels. The text comes from the series'
 * own value, so stacked and percent charts still show what was entered rather than the pile's
 * height or the share.
 */
function dataLabel(
  sheet: ChartSheet,
  series: ChartSeries,
  point: number,
  [x, y]: Pair,
  place: keyof typeof LABEL_TOP,
): void {
  const { dataLabelPt, dataLabelBold: bold, dataLabelFmt } = sheet.chart;
  const value = series.values[point] ?? null;
  if (value === null || !series.dataLabels) return;
  const text = sheet.dataLabelText(series, point, formatWithNumFmt(value, dataLabelFmt)) ?? "";
  const px = sheet.px(dataLabelPt, 0.9 * sheet.valueFont.px);
  const beside = sheet.textColor(bold ? "#000000" : LABEL_BESIDE);
  const color = place === "inside" ? LABEL_INSIDE : beside;
  // `x` is the middle of the label, so half of the measured width is taken off to get its left
  // end.
  sheet.label(text, x - sheet.measure(text, { px }) / 2, y + LABEL_TOP[place] * px, {
    px,
    color,
    bold,
  });
}

const centreX = (plot: CategoryPlot, category: number) => plot.slotX(category) + plot.slotWidth / 2;
const mappingOf = (plot: CategoryPlot, series: ChartSeries) =>
  plot.onSecondary.has(series) ? plot.second : plot.first;

export function drawColumns(sheet: ChartSheet, plot: CategoryPlot): void {
  const { chart } = sheet;
  const isBar = (series: ChartSeries) => kindOf(series, chart) === "bar";
  const series = chart.series.filter(isBar);
  const stacked = isStacked(chart);
  // The values are worked out over all of `plot.stacking`, areas included, and then cut down to
  // the bars. Bars never go to the secondary scale and always stack, so the result keeps the order
  // and length of `series`.
  const drawn = stackedValues(chart, plot.stacking).filter((_, i) =>
    isBar(plot.stacking[i] as ChartSeries),
  );
  // Clustered bars grow from 0, or from the axis's minimum when that lies above 0. An axis from 5
  // to 10 therefore has its bars start at 5.
  const bars = stacked
    ? stackedBars(chart, series, drawn)
    : clusteredBars(chart, series, Math.max(plot.primary.min, 0));
  const endAt = (value: number) => plot.first.y(cutTo(plot.primary, value));
  for (const bar of bars) {
    const [from, to] = [endAt(bar.from), endAt(bar.to)];
    // Offset and thickness are shares of a slot. In a slot 200 wide, 0.25 for both puts a bar 50
    // wide 50 pixels from the slot's left edge.
    const [x, w] = [
      plot.slotX(bar.point) + bar.offset * plot.slotWidth,
      bar.thickness * plot.slotWidth,
    ];
    // Negative values and reversed axes swap the two ends, hence the minimum and the absolute
    // height. Half a pixel remains for a bar whose ends coincide.
    const [y, h] = [Math.min(from, to), Math.max(Math.abs(to - from), 0.5)];
    sheet.drawn.bars.push({ x, y, w, h, color: sheet.colorOf(bar.series, bar.point) });
    const label = (at: number, place: keyof typeof LABEL_TOP) =>
      dataLabel(sheet, bar.series, bar.point, [x + w / 2, at], place);
    // Piled bars leave no free end, so their labels go inside. Otherwise the label stands above
    // when exactly one of "negative" and "reversed axis" does not hold against it: a positive bar
    // on an upright axis, or a negative one on a reversed axis. The depth is added to clear the
    // back wall's shift.
    if (stacked) label(y + h / 2, "inside");
    else if (bar.value >= 0 !== !!chart.valAxis?.reversed) label(y - plot.depth, "overBar");
    else label(y + h + plot.depth, "underBar");
  }
}

export function drawLinesAndAreas(sheet: ChartSheet, plot: CategoryPlot): void {
  const { chart } = sheet;
  const stacking = isStacked(chart) ? plot.stacking : [];
  const areas = stacking.filter(series => kindOf(series, chart) === "area");
  // Areas pile on areas and lines on lines, in two separate running totals. Lines are in
  // `stacking` only if the chart's own kind is "line"; over columns or areas they keep their own
  // values and reach the last branch.
  const [areaValues, lineValues] = [stackedValues(chart, areas), stackedValues(chart, stacking)];
  let [areaPile, linePile] = [upTo(plot.slots).fill(0), upTo(plot.slots).fill(0)];
  // Returns a new array, so the old pile stays intact as the lower edge of the next band. A
  // missing value adds 0.
  const add = (pile: number[], values: Values = []) =>
    pile.map((total, k) => total + (values[k] ?? 0));
  for (const series of chart.series) {
    if (kindOf(series, chart) === "bar") continue;
    if (areas.includes(series)) {
      const lower = areaPile;
      areaPile = add(lower, areaValues[areas.indexOf(series)]);
      drawAreaBand(sheet, plot, series, lower, areaPile);
    } else if (stacking.includes(series)) {
      // The pile carries on through a missing value, but the line itself gets null there and so no
      // point. Series of 1, 2 and 3, 4 put the second line at 4 and 6.
      linePile = add(linePile, lineValues[stacking.indexOf(series)]);
      drawSeries(
        sheet,
        plot,
        series,
        series.values.map((value, k) => (value === null ? null : (linePile[k] ?? null))),
      );
    } else drawSeries(sheet, plot, series, series.values);
  }
}

function fillArea(
  sheet: ChartSheet,
  series: ChartSeries,
  points: readonly Pair[],
  clip?: Rect,
): void {
  const color = sheet.colorOf(series);
  sheet.drawn.polylines.push(
    defined({ points: points.flat(), color, widthPx: 1, closed: true, fill: color, clip }),
  );
}

function drawAreaBand(
  sheet: ChartSheet,
  plot: CategoryPlot,
  series: ChartSeries,
  lower: number[],
  upper: number[],
): void {
  const edge = (values: number[]) =>
    values.map((value, k): Pair => [centreX(plot, k), plot.first.y(cutTo(plot.primary, value))]);
  // The outline runs along the upper edge and back along the lower one; without the reversal the
  // band would cross itself.
  fillArea(sheet, series, [...edge(upper), ...edge(lower).reverse()]);
  // Labels stand halfway up their band, at the mean of its two edges: a band from 1 to 4 has them
  // at 2.5.
  const middles = edge(upper.map((value, k) => (value + (lower[k] ?? 0)) / 2));
  for (const [k, middle] of middles.entries()) dataLabel(sheet, series, k, middle, "inside");
}

function drawSeries(
  sheet: ChartSheet,
  plot: CategoryPlot,
  series: ChartSeries,
  values: Values,
): void {
  const mapping = mappingOf(plot, series);
  const color = sheet.colorOf(series);
  const isArea = kindOf(series, sheet.chart) === "area";
  const scale = (plot.onSecondary.has(series) && plot.secondary) || plot.primary;
  const points: Pair[] = [];
  let clip: Rect | undefined;
  for (const [k, value] of values.slice(0, plot.slots).entries()) {
    // Missing values are left out of `points`, so the line joins the neighbours on either side.
    if (value === null) continue;
    const [x, y] = [centreX(plot, k), mapping.y(value)];
    points.push([x, y]);
    // A point off the scale stays in the line, which keeps its true slope up to the plot's edge,
    // where the clip cuts it. It gets no marker and no label.
    if (!liesOn(scale, value)) {
      clip = clipTo(plot);
      continue;
    }
    if (!isArea && series.marker) sheet.drawn.markers.push({ x, y, r: sheet.markerRadius, color });
    dataLabel(sheet, series, k, [x, y], "overPoint");
  }
  const [first, last] = [points[0], points.at(-1)];
  // One point makes no line: `first` and `last` are then the same array. Markers and labels are
  // already drawn by now, so unjoined series still show them.
  if (!first || !last || first === last || series.fromStock || series.unjoined) return;
  // The shape is closed by going down to the zero line, or to the nearest end of the scale, under
  // the first and the last point.
  if (isArea)
    fillArea(sheet, series, [[first[0], mapping.zeroY], ...points, [last[0], mapping.zeroY]], clip);
  else {
    const widthPx = Math.max(1, sheet.px(series.lineWidthPt, sheet.lineWidth));
    const dash = series.dash ? chartDashPattern(series.dash, widthPx) : undefined;
    sheet.drawn.polylines.push(
      defined({ points: points.flat(), color, widthPx, smooth: series.smooth, dash, clip }),
    );
  }
}

/** Lines from the highest to the lowest price, and boxes from the opening to the closing one. */
export function drawStockMarks(sheet: ChartSheet, plot: CategoryPlot): void {
  const { stock } = sheet.chart;
  const series = sheet.chart.series.filter(one => one.fromStock);
  if (!stock || !series[0]) return;
  // All prices are measured on the first stock series' scale.
  const { y } = mappingOf(plot, series[0]);
  const look = { color: "#000000", widthPx: sheet.thinLine };
  // Half the width of a box: the slot is shared between one box and its gap, so a gap of 1.5 box
  // widths in a slot of 100 gives a box of 40 and a half of 20.
  const half = plot.slotWidth / (1 + gapOf(stock)) / 2;
  for (const k of upTo(plot.slots)) {
    const prices = series.map(({ values }) => values[k] ?? null);
    const [one, ...others] = prices.filter(price => price !== null);
    // A range needs two prices or more in the category.
    if (one === undefined || !others.length) continue;
    const x = centreX(plot, k);
    if (stock.hiLowLines)
      sheet.axisLine(x, y(largest(others, one)), x, y(smallest(others, one)), look);
    // The first series is the opening price only if there are at least four; with three there is
    // none, and so no box. The last series is the closing price.
    const [open, close] = [series.length >= 4 ? (prices[0] ?? null) : null, prices.at(-1) ?? null];
    if (!stock.upDownBars || open === null || close === null || open === close) continue;
    const [top, bottom] = [y(Math.max(open, close)), y(Math.min(open, close))];
    const points = [x - half, top, x + half, top, x + half, bottom, x - half, bottom];
    sheet.drawn.polylines.push({
      points,
      ...look,
      closed: true,
      fill: close > open ? "#FFFFFF" : "#404040",
    });
  }
}
