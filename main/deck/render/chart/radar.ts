/*
 * Draws a radar chart as rings, spokes, labels and series polygons, all added to the sheet's
 * `drawn`. One scale is fitted to the values of all series together, and the web is measured from
 * the space that names and legend leave. Both feed the helpers that turn a spoke and a value into
 * a point, which rings and series share. Rings enter the list of polylines before the series do.
 */
import { defined } from "../../../common/values.ts";
import type { ChartSeries } from "../../model/index.ts";
import { rgbaOf } from "../colors.ts";
import { cosDeg, type Pair, sinDeg, upTo } from "../numbers.ts";
import { cutTo, niceAxisScale, shareOn } from "./axis-scale.ts";
import { layoutChartLegend, legendIsColumn, legendIsRow } from "./legend.ts";
import { formatAxisNumber } from "./number-text.ts";
import { type ChartSheet, LABEL_MIDDLE, WALL_COLOR } from "./sheet.ts";
import { extentOf, numbersOf, pointCount } from "./values.ts";

/** Series as polygons over spokes; the first spoke points up. */
export function layoutRadarChart(sheet: ChartSheet): boolean {
  const { chart, valueFont } = sheet;
  const { px } = valueFont;
  const [count, numbers] = [pointCount(chart), numbersOf(chart.series)];
  // Fewer than three spokes enclose no area. Leaving before the first drawing call keeps the sheet
  // empty, as a false result promises.
  if (count < 3 || !numbers.length) return false;
  const scale = niceAxisScale(extentOf(numbers), chart.valAxis, { roughSteps: true });
  const { cx, cy, radius } = webOf(sheet);
  // The angles run clockwise because y grows downward: four spokes lie at -90, 0, 90 and 180
  // degrees, which is up, right, down and left.
  const angle = (spoke: number) => -90 + (spoke / count) * 360;
  const along = (spoke: number, distance: number): Pair => [
    cx + distance * cosDeg(angle(spoke)),
    cy + distance * sinDeg(angle(spoke)),
  ];
  const at = (spoke: number, value: number) =>
    along(spoke, radius * shareOn(scale, cutTo(scale, value)));

  const color = chart.valAxis?.gridColor ?? WALL_COLOR;
  for (const [i, tick] of scale.ticks.entries()) {
    const points = upTo(count).flatMap(spoke => at(spoke, tick));
    if (i) sheet.drawn.polylines.push({ points, color, widthPx: 1, closed: true });
    const [text, [x, y]] = [formatAxisNumber(tick), at(0, tick)];
    sheet.label(text, x - sheet.measure(text, valueFont) - 4, y - LABEL_MIDDLE * px, {
      ...valueFont,
      px: 0.9 * px,
    });
  }
  for (const spoke of upTo(count)) sheet.gridLine(cx, cy, ...along(spoke, radius), { color });
  for (const [spoke, text] of chart.categories.entries()) {
    const [x, y] = along(spoke, radius + 0.5 * px);
    // Names on the right start at their point and names on the left end there, so the text grows
    // away from the web.
    const side = byLean(cosDeg(angle(spoke)), "end", "middle", "start");
    sheet.label(
      text,
      x,
      y - px * byLean(sinDeg(angle(spoke)), 1, LABEL_MIDDLE, 0),
      { ...sheet.categoryFont, px },
      side,
    );
  }
  // A missing value gives no corner, so the polygon joins its neighbours directly; a zero keeps
  // its corner.
  for (const series of chart.series)
    drawSeries(
      sheet,
      series,
      series.values.flatMap((value, spoke) => (value === null ? [] : [at(spoke, value)])),
    );
  layoutChartLegend(sheet, { x: cx + radius, y: cy - radius }, sheet.wideMargin);
  return true;
}

/** Chooses by whether a spoke clearly points backward, neither way, or forward along an axis. */
function byLean<const T>(lean: number, backward: T, neither: T, forward: T): T {
  // For the cosine, a spoke 15 degrees off the vertical gives 0.26 and stays centred, while one 30
  // degrees off gives 0.5 and counts as leaning.
  if (Math.abs(lean) <= 0.3) return neither;
  return lean < 0 ? backward : forward;
}

function webOf(sheet: ChartSheet) {
  const { chart, wideMargin: margin, valueFont } = sheet;
  const { px } = valueFont;
  const labels = sheet.widest(chart.categories, valueFont);
  const column = legendIsColumn(chart) ? sheet.widestName(valueFont) + 2.2 * px : 0;
  const row = legendIsRow(chart) ? 1.6 * px : 0;
  // On a sheet of 400 by 300 with 10 px text, names 40 px wide and no legend, the margin is 9,
  // which leaves 302 by 258 and a radius of 129.
  const [w, h] = [sheet.w - 2 * (margin + labels) - column, sheet.h - 2 * margin - row - 2.4 * px];
  return {
    cx: margin + labels + w / 2 + (chart.legendPos === "l" ? column : 0),
    cy: margin + 1.2 * px + h / 2 + (chart.legendPos === "t" ? row : 0),
    radius: Math.max(Math.min(w, h) / 2, 5),
  };
}

function drawSeries(sheet: ChartSheet, series: ChartSeries, corners: readonly Pair[]): void {
  const {
    chart: { radarStyle },
    drawn,
    markerRadius: r,
    lineWidth: widthPx,
  } = sheet;
  const color = sheet.colorOf(series);
  if (series.marker ?? radarStyle === "marker")
    for (const [x, y] of corners) drawn.markers.push({ x, y, r, color });
  const fill = radarStyle === "filled" ? rgbaOf(color, 0.4) : undefined;
  // A series with one or two corners gets no outline and can show only as markers.
  if (corners.length >= 3)
    drawn.polylines.push(defined({ points: corners.flat(), color, widthPx, closed: true, fill }));
}
