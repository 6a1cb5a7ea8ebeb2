/*
 * Draws one centred bar for each positive value, its width in proportion to the largest size, with
 * the category names in a column that ends where the bars' room begins.
 */
import { largest } from "../numbers.ts";
import type { ChartSheet } from "./sheet.ts";

/** The first series as centred bars, one under the other. */
export function layoutFunnelChart(sheet: ChartSheet): boolean {
  const { chart, w, h, wideMargin: margin } = sheet;
  const { values = [], color = sheet.paletteColor(0) } = chart.series[0] ?? {};
  // Negative values count by their size, so -200 beside 100 leaves the 100 at half the room.
  const most = largest(values.map(value => Math.abs(value ?? 0)));
  if (!most) return false;
  const font = { px: 0.9 * sheet.textPx, color: sheet.textColor("#595959") };
  const labelsEnd = margin + sheet.widest(chart.categories, font);
  const left = labelsEnd + font.px;
  const room = w - left - margin;
  const slot = (h - 2 * margin) / values.length;
  // The default gap of 6 percent turns a slot of 53 into a bar of 50.
  const height = slot / (1 + (chart.gapWidthPct ?? 6) / 100);
  for (const [i, value] of values.entries()) {
    const middle = margin + (i + 0.5) * slot;
    sheet.label(chart.categories[i] || undefined, labelsEnd, middle - 0.6 * font.px, font, "end");
    // Such a value keeps its slot and its category name but gets no bar.
    if (!value || value < 0) continue;
    const width = (room * value) / most;
    sheet.drawn.bars.push({
      x: left + (room - width) / 2,
      y: middle - height / 2,
      w: width,
      h: height,
      color,
    });
  }
  return true;
}
