/** Pies, doughnuts and tilted pies: the first series only. */

import { sum, toHundredths } from "../../../common/values.ts";
import type { ChartSeries } from "../../model/index.ts";
import { scaleChannels } from "../colors.ts";
import { clamp, cosDeg, largest, type Pair, sinDeg } from "../numbers.ts";
import type { ChartPath, Rect } from "../scene/index.ts";
import { emuToPx } from "../units.ts";
import {
  drawLegend,
  LEGEND_ROW,
  legendIsColumn,
  legendIsRow,
  legendRowStart,
  legendRowWidth,
} from "./legend.ts";
import { formatAxisNumber } from "./number-text.ts";
import { type ChartSheet, LABEL_INSIDE } from "./sheet.ts";

const LABEL_RESERVE_EMU = 144_000;
/** Of a tilted pie, in vertical radii. */
const THICKNESS = 0.38;

/**
 * Where the pie lies and how large it is. The two radii are equal unless it is tilted, when `ry`
 * is the smaller.
 */
interface Disc {
  cx: number;
  cy: number;
  rx: number;
  ry: number;
  /** The hole's share of the radius. */
  hole: number;
  tilted: boolean;
}

/** With its own centre, which an exploded slice moves. */
interface Slice extends Disc {
  /**
   * The index in the series' values, not among the slices shown, so colours and labels still match
   * when values are left out.
   */
  point: number;
  value: number;
  /**
   * In degrees, clockwise from the right; it may be below 0 or above 360.
   */
  start: number;
  sweep: number;
  color: string;
}

/**
 * Fits one disc into the plot area, then cuts it into slices by each value's share of the total. A
 * flat pie is given as wedges and a tilted one as paths, while labels and legend work from the
 * same slices and disc for both.
 */
export function layoutPieChart(sheet: ChartSheet): boolean {
  const { chart, drawn } = sheet;
  const [series] = chart.series;
  // Null, zero and negative values get no slice and do not count in the total.
  const shown =
    series?.values.flatMap((value, point) => (value && value > 0 ? { value, point } : [])) ?? [];
  if (!series || !shown.length) return false;
  const total = sum(shown.map(({ value }) => value));
  // A point's own percentage, even 0, wins over that of the series, and a negative one counts as
  // 0.
  const explosion = (point: number) =>
    Math.max(series.pointExplosionPct?.[point] ?? series.explosionPct ?? 0, 0) / 100;
  const disc = discIn(sheet, plotArea(sheet), largest(shown.map(({ point }) => explosion(point))));
  // Angles grow clockwise from the right, so -90 starts the first slice at the top. Values 1 and 3
  // then sweep from -90 to 0 and from 0 to 270.
  let angle = -90 + (chart.firstSliceAngDeg ?? 0);
  const slices = shown.map(({ value, point }): Slice => {
    const [start, sweep] = [angle, (value / total) * 360];
    angle += sweep;
    // The centre moves outwards along the slice's middle by twice the explosion. This matches the
    // shrinking in `discIn`: at 25 percent the radius is divided by 1.5 and the slice moves half a
    // radius, so its rim ends where the unshrunk one would.
    const [cx, cy] = pointOn(disc, start + sweep / 2, 2 * explosion(point));
    return { ...disc, cx, cy, point, value, start, sweep, color: sliceColor(sheet, series, point) };
  });
  drawn.wedges = (disc.tilted ? [] : slices).map(({ cx, cy, rx, hole, start, sweep, color }) => {
    return { cx, cy, outerR: rx, innerR: rx * hole, startDeg: start, sweepDeg: sweep, color };
  });
  // The walls of all slices are listed before the tops, so no wall comes after a neighbour's top.
  if (disc.tilted) drawn.paths = [...slices.flatMap(frontWalls), ...slices.map(top)];
  for (const slice of slices) drawLabel(sheet, series, slice, total);
  if (chart.legendPos) drawCategoryLegend(sheet, series, disc);
  return true;
}

function sliceColor(sheet: ChartSheet, series: ChartSeries, point: number): string {
  const usual =
    sheet.chart.varyColors === false
      ? (series.color ?? sheet.paletteColor(0))
      : sheet.paletteColor(point);
  return series.pointColors?.[point] || usual;
}

/**
 * A share of 0 is the centre and 1 the rim; a share above 1 lies outside the disc.
 */
function pointOn({ cx, cy, rx, ry }: Disc, degrees: number, share = 1): Pair {
  return [cx + cosDeg(degrees) * rx * share, cy + sinDeg(degrees) * ry * share];
}

/**
 * Used both to reserve the column and to place it, so the two agree.
 */
function legendWidth(sheet: ChartSheet): number {
  const { chart, w, textPx: px } = sheet;
  return legendIsColumn(chart)
    ? Math.min(0.4 * w, sheet.widest(chart.categories, { px }) + 2.2 * px)
    : 0;
}

/**
 * A legend at the left or the top also moves the area's origin; at the right or the bottom it only
 * makes the area smaller.
 */
function plotArea(sheet: ChartSheet): Rect {
  const { chart, w, h, wideMargin: margin } = sheet;
  const [column, row] = [legendWidth(sheet), legendIsRow(chart) ? LEGEND_ROW * sheet.textPx : 0];
  const [x, y] = [
    margin + (chart.legendPos === "l" ? column : 0),
    margin + (chart.legendPos === "t" ? row : 0),
  ];
  return { x, y, w: w - 2 * margin - column, h: h - 2 * margin - row };
}

function discIn(
  { chart, wideMargin, scale }: ChartSheet,
  { x, y, w, h }: Rect,
  explosion: number,
): Disc {
  const [cx, cy, shrink] = [x + w / 2, y + h / 2, 1 + 2 * explosion];
  const hole = clamp(chart.holePct ?? 0, 0, 90) / 100;
  // A chart with a hole is drawn flat even when a tilt is asked for.
  if (chart.pseudo3D && !hole) {
    const squash = clamp(sinDeg(chart.rotXDeg ?? 30), 0.35, 0.9);
    // Disc and wall together are 2.38 vertical radii high and may fill 0.81 of the height. At 30
    // degrees the squash is 0.5, so a height of 238 allows a horizontal radius of 162.
    const rx = Math.max(Math.min(w / 2, (0.81 * h) / (squash * (2 + THICKNESS))), 5) / shrink;
    // Raised by half the wall's height, so that disc and wall together are centred.
    return { cx, cy: cy - (THICKNESS * rx * squash) / 2, rx, ry: rx * squash, hole, tilted: true };
  }
  // The area has already lost the margin on each side; adding it back measures to the sheet's
  // edge, from which the label reserve is then taken. The next two lines keep the disc out of a
  // legend at the left or the top.
  let room = Math.min(w, h) / 2 + wideMargin;
  if (chart.legendPos === "l") room = Math.min(room, w / 2);
  if (chart.legendPos === "t") room = Math.min(room, h / 2);
  const radius = Math.max(room - emuToPx(LABEL_RESERVE_EMU, scale), 5) / shrink;
  return { cx, cy, rx: radius, ry: radius, hole, tilted: false };
}

const written = (numbers: readonly number[]) => numbers.map(toHundredths).join(" ");
const arcTo = (disc: Disc, degrees: number, large: boolean, clockwise = true) =>
  `A ${written([disc.rx, disc.ry, 0, Number(large), Number(clockwise), ...pointOn(disc, degrees)])}`;

/** Only the rim between 0 and 180 degrees faces the viewer. */
function frontWalls(slice: Slice): ChartPath[] {
  const lower = { ...slice, cy: slice.cy + THICKNESS * slice.ry };
  // Slice angles can lie outside 0 to 360, so each slice is also tried a full turn back and ahead.
  // One from 100 to 400 shows two walls: 100 to 180, and 0 to 40.
  return [-360, 0, 360].flatMap(shift => {
    const [from, to] = [
      Math.max(slice.start + shift, 0),
      Math.min(slice.start + shift + slice.sweep, 180),
    ];
    if (to <= from) return [];
    // Runs clockwise along the upper rim, drops to the lower one and returns the other way.
    // Neither arc passes 180 degrees, so the large-arc flag stays off.
    const upper = `M ${written(pointOn(slice, from))} ${arcTo(slice, to, false)}`;
    const d = `${upper} L ${written(pointOn(lower, to))} ${arcTo(lower, from, false, false)} Z`;
    return { d, fill: scaleChannels(slice.color, 0.72) };
  });
}

function top(slice: Slice): ChartPath {
  const { cx, cy, start, sweep, color } = slice;
  const rim = written(pointOn(slice, start));
  // An SVG arc that ends where it starts draws nothing, so a full pie is made of two half turns.
  const d =
    sweep >= 359.999
      ? `M ${rim} ${arcTo(slice, start + 180, true)} ${arcTo(slice, start, true)} Z`
      : `M ${written([cx, cy])} L ${rim} ${arcTo(slice, start + sweep, sweep > 180)} Z`;
  return { d, fill: color, stroke: "#ffffff" };
}

function drawLabel(sheet: ChartSheet, series: ChartSeries, slice: Slice, total: number): void {
  const { dataLabelsPct, dataLabelPt, dataLabelBold: bold } = sheet.chart;
  // Each share is rounded by itself, so three equal slices read 33% and do not add up to 100.
  const value = dataLabelsPct
    ? `${Math.round((slice.value / total) * 100)}%`
    : formatAxisNumber(slice.value);
  const font = { px: sheet.px(dataLabelPt, 0.9 * sheet.textPx), color: LABEL_INSIDE, bold };
  // Measured from the slice's own centre, so the label follows an exploded slice. In a ring it
  // sits midway between hole and rim: a hole of 0.5 gives 0.75.
  const place = pointOn(
    slice,
    slice.start + slice.sweep / 2,
    slice.hole ? (1 + slice.hole) / 2 : 0.66,
  );
  sheet.labelAt(sheet.dataLabelText(series, slice.point, value), ...place, font, "middle");
}

function drawCategoryLegend(sheet: ChartSheet, series: ChartSeries, { cy }: Disc): void {
  const { chart, w, wideMargin: margin } = sheet;
  const font = { ...sheet.valueFont, px: sheet.textPx };
  // Categories without a slice are listed as well.
  const entries = chart.categories.map((text, point) => ({
    text,
    color: sliceColor(sheet, series, point),
  }));
  // A column is centred on the disc's height but never starts above the margin: four entries at 10
  // px begin 30 above the centre.
  const start = legendIsRow(chart)
    ? legendRowStart(sheet, legendRowWidth(sheet, entries, font), font, margin, margin / 2)
    : {
        x: chart.legendPos === "l" ? margin : w - legendWidth(sheet),
        y: Math.max(cy - (entries.length * LEGEND_ROW * font.px) / 2, margin),
      };
  drawLegend(sheet, entries, start, font, 0.25);
}
