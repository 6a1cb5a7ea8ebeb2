/** Columns, lines, areas and stock charts, alone or combined over one category axis. */
import { clamp } from "../../numbers.ts";
import type { Point } from "../../scene/index.ts";
import {
  drawLegend,
  LEGEND_ROW,
  legendIsRow,
  legendRowStart,
  legendRowWidth,
  seriesEntries,
} from "../legend.ts";
import type { ChartSheet } from "../sheet.ts";
import { drawAxes, drawCategoryGrid, drawPlotRect, drawValueGrid } from "./axes.ts";
import { drawCategoryLabels } from "./labels.ts";
import { type CategoryPlot, planPlot } from "./plot.ts";
import { categoryScales } from "./scales.ts";
import { drawColumns, drawLinesAndAreas, drawStockMarks } from "./series.ts";

/**
 * Returns false, with nothing drawn, when the series hold no value. The plot is planned before the
 * first drawing call because all of them read its measures. Texts collect in call order, and a
 * test counts on axis numbers, category names and data labels following one another.
 */
export function layoutCategoryChart(sheet: ChartSheet): boolean {
  const scales = categoryScales(sheet);
  if (!scales) return false;
  const plot = planPlot(sheet, scales);
  drawPlotRect(sheet, plot);
  drawValueGrid(sheet, plot);
  drawAxes(sheet, plot);
  drawCategoryGrid(sheet, plot);
  drawCategoryLabels(sheet, plot);
  drawColumns(sheet, plot);
  drawLinesAndAreas(sheet, plot);
  drawStockMarks(sheet, plot);
  placeLegend(sheet, plot);
  return true;
}

/** Where the chart says, but always inside its box. */
function placeLegend(sheet: ChartSheet, plot: CategoryPlot): void {
  const { chart, w, h, margin } = sheet;
  const { legendFont: font } = plot;
  const entries = seriesEntries(sheet);
  const row = legendIsRow(chart);
  const width = row ? legendRowWidth(sheet, entries, font) : plot.legendWidth - 8;
  const height = (row ? 1.2 : entries.length * LEGEND_ROW) * font.px;
  const usual = row ? legendRowStart(sheet, width, font, margin) : columnStart(sheet, plot, height);
  // A given position is a share of the box: in "edge" mode it counts from the box's edge,
  // otherwise it shifts the usual place. With x 1.2 from the edge of a box 400 wide, 480 is cut
  // back until the legend ends at the margin.
  const place = (axis: "x" | "y", room: number, size: number) => {
    const moved = chart.legendLayout?.[axis];
    const origin =
      moved !== undefined && chart.legendLayout?.[`${axis}Mode`] === "edge" ? 0 : usual[axis];
    // The inner maximum keeps the upper limit from falling below the lower one, so a legend larger
    // than the box starts at the margin.
    return clamp(origin + (moved ?? 0) * room, margin, Math.max(room - size - margin, margin));
  };
  drawLegend(sheet, entries, { x: place("x", w, width), y: place("y", h, height) }, font);
}

function columnStart(
  { chart, w, margin, valueFont }: ChartSheet,
  plot: CategoryPlot,
  height: number,
): Point {
  const y = chart.legendPos === "tr" ? plot.y : Math.max(plot.y + (plot.h - height) / 2, margin);
  if (!chart.legendOverlay)
    return { x: plot.x + plot.w + 8 + (plot.secondary ? plot.secondaryWidth + 8 : 0), y };
  // This is the x that the legend would have beside a plot that made room for it, going by the
  // gaps in `planPlot`; only the plot underneath is wider.
  const over = w - margin - plot.legendWidth + (plot.secondary ? 6 : 8 - 0.7 * valueFont.px);
  return { x: Math.max(over, plot.x + 4), y };
}
