import { sum } from "../../../common/values.ts";
import type { ChartModel } from "../../model/index.ts";
import type { Point } from "../scene/index.ts";
import type { ChartFont, ChartSheet } from "./sheet.ts";

export interface LegendEntry {
  text: string;
  color: string;
}

/** In font sizes. */
export const LEGEND_ROW = 1.5;

export const legendIsRow = ({ legendPos }: ChartModel): boolean =>
  legendPos === "t" || legendPos === "b";
export const legendIsColumn = (chart: ChartModel): boolean =>
  !!chart.legendPos && !legendIsRow(chart);

/** What a legend above or below the plot takes from it. */
export function legendBands(
  { legendPos }: ChartModel,
  fontPx: number,
): { top: number; bottom: number } {
  const band = 1.6 * fontPx;
  return { top: legendPos === "t" ? band + 4 : 0, bottom: legendPos === "b" ? band : 0 };
}

/** One for each series; none without a legend, and when no series has a name. */
export function seriesEntries(sheet: ChartSheet): LegendEntry[] {
  const { legendPos, series } = sheet.chart;
  if (!legendPos || !series.some(({ name }) => name)) return [];
  return series.map(one => ({ text: one.name ?? "", color: sheet.colorOf(one) }));
}

/** The width of the series' legend beside the plot; 0 when there is none. */
export function legendColumnWidth(sheet: ChartSheet, font: ChartFont): number {
  const shown = legendIsColumn(sheet.chart) && seriesEntries(sheet).length;
  return shown ? 0.5 * font.px + 4 + sheet.widestName(font) + 8 : 0;
}

const entryWidth = (sheet: ChartSheet, { text }: LegendEntry, font: ChartFont) =>
  font.px + 4 + sheet.measure(text, font);

export function legendRowWidth(
  sheet: ChartSheet,
  entries: readonly LegendEntry[],
  font: ChartFont,
): number {
  return sum(entries.map(entry => entryWidth(sheet, entry, font)));
}

/** Where a row begins: in the middle, `inset` from the top or the bottom. */
export function legendRowStart(
  sheet: ChartSheet,
  width: number,
  font: ChartFont,
  margin: number,
  inset = margin,
): Point {
  const y = sheet.chart.legendPos === "t" ? inset : sheet.h - inset - 1.2 * font.px;
  return { x: Math.max((sheet.w - width) / 2, margin), y };
}

/** A row or a column, as the chart's legend position asks. `swatchDrop` is in font sizes. */
export function drawLegend(
  sheet: ChartSheet,
  entries: readonly LegendEntry[],
  { x, y }: Point,
  font: ChartFont,
  swatchDrop = 0.3,
): void {
  const size = 0.5 * font.px;
  for (const entry of entries) {
    sheet.drawn.swatches.push({
      x,
      y: y + swatchDrop * font.px,
      w: size,
      h: size,
      color: entry.color,
    });
    sheet.label(entry.text, x + size + 4, y, font);
    if (legendIsRow(sheet.chart)) x += entryWidth(sheet, entry, font);
    else y += LEGEND_ROW * font.px;
  }
}

/** The series' legend: a row in the middle, or a column that begins beside the plot's top right corner. */
export function layoutChartLegend(
  sheet: ChartSheet,
  corner: Point,
  margin = sheet.margin,
  entries = seriesEntries(sheet),
): void {
  const font = sheet.valueFont;
  const start = legendIsRow(sheet.chart)
    ? legendRowStart(sheet, legendRowWidth(sheet, entries, font), font, margin)
    : { x: corner.x + 8, y: corner.y };
  drawLegend(sheet, entries, start, font);
}
