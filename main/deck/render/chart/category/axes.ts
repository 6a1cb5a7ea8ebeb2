/** The plot's background, gridlines, axes and their titles. Grid and value axis stand on the back wall. */

import { defined } from "../../../../common/values.ts";
import type { ChartAxis } from "../../../model/index.ts";
import { chartDashPattern } from "../../paint.ts";
import { emuToPx } from "../../units.ts";
import { type AxisScale, MOST_STEPS } from "../axis-scale.ts";
import { formatAxisNumber } from "../number-text.ts";
import { type ChartFont, type ChartSheet, type LineLook, labelsDrawn } from "../sheet.ts";
import type { CategoryPlot } from "./plot.ts";

/**
 * Bars with depth push the wall right by half that depth and up by all of it; at depth 0 it is the
 * plot's own rectangle.
 */
const backWall = ({ x, y, w, h, depth }: CategoryPlot) => ({
  x: x + depth / 2,
  y: y - depth,
  w,
  h,
});

/**
 * An unset width stays undefined, so that a caller can use its own fallback; a set one never gets
 * thinner than 0.75 pixels.
 */
const lineWidth = ({ scale }: ChartSheet, emu: number | undefined) =>
  emu === undefined ? undefined : Math.max(emuToPx(emu, scale), 0.75);

export function drawPlotRect(sheet: ChartSheet, plot: CategoryPlot): void {
  const { plotFill, plotBorder } = sheet.chart;
  if (!plotFill && !plotBorder) return;
  const borderWidthPx = lineWidth(sheet, plotBorder?.widthEmu);
  sheet.drawn.plotRect = defined({
    ...backWall(plot),
    borderColor: plotBorder?.color,
    borderWidthPx,
  });
}

function gridLooks(
  sheet: ChartSheet,
  axis: ChartAxis | undefined,
): { major: LineLook; minor: LineLook } {
  const widthPx = lineWidth(sheet, axis?.gridWidthEmu);
  // Dashes are sized by the line's width, taken as 1 pixel where the axis names none.
  const dash = axis?.gridDash && chartDashPattern(axis.gridDashVal, widthPx ?? 1);
  return {
    major: { color: sheet.majorGridlineColor(axis), widthPx, dash },
    minor: {
      color: sheet.minorGridlineColor(axis),
      widthPx: lineWidth(sheet, axis?.minorGridWidthEmu),
    },
  };
}

export function drawValueGrid(sheet: ChartSheet, plot: CategoryPlot): void {
  const { valAxis } = sheet.chart;
  const { major, minor } = gridLooks(sheet, valAxis);
  const { x, w } = backWall(plot);
  // Subtracting the depth lifts lines and labels to the back wall, where the value axis stands.
  const y = (value: number) => plot.first.y(value) - plot.depth;
  const font = { ...sheet.valueFont, bold: valAxis?.labelBold };
  if (minor.color)
    for (const value of minorTicks(plot.primary, valAxis?.minorUnit))
      sheet.gridLine(x, y(value), x + w, y(value), minor);
  for (const tick of plot.primary.ticks) {
    sheet.gridLine(x, y(tick), x + w, y(tick), major);
    if (labelsDrawn(valAxis))
      sheet.labelAt(sheet.tickText(tick, valAxis?.numFmt), x - plot.labelGap, y(tick), font, "end");
  }
}

/**
 * Values between the major ticks. A positive `unit` counts if it gives at most MOST_STEPS steps;
 * otherwise a fifth of the first major distance is used. For 0 to 20 with ticks at 0, 10 and 20
 * the step is 2, which gives 2 to 18, and 10 drops out: 8 lines.
 */
function minorTicks({ min, max, ticks }: AxisScale, unit = 0): number[] {
  const [first = 0, second = first + 1] = ticks;
  const step = unit > 0 && (max - min) / unit <= MOST_STEPS ? unit : (second - first) / 5;
  // The tiny subtraction keeps `max` itself out when the step divides the range exactly: 20 / 2
  // counts 9, not 10. If `min` equals `max`, the count falls below 0 and the list is empty.
  const count = Math.min(Math.floor((max - min) / step - 1e-6), 5 * MOST_STEPS);
  const values = Array.from({ length: count }, (_, i) => min + (i + 1) * step);
  // Sums of fractional steps rarely hit a tick exactly, so anything within a thousandth of a step
  // counts as the same value.
  return values.filter(value => !ticks.some(tick => Math.abs(tick - value) < step * 0.001));
}

export function drawCategoryGrid(sheet: ChartSheet, plot: CategoryPlot): void {
  const { catAxis } = sheet.chart;
  const { major, minor } = gridLooks(sheet, catAxis);
  const { x, y, h } = backWall(plot);
  const line = (slot: number, look: LineLook) =>
    sheet.gridLine(x + slot * plot.slotWidth, y, x + slot * plot.slotWidth, y + h, look);
  // The step is at least 1, since a skip of 0 would never end the loop. Slot 0 gets no major line
  // because the value axis runs there.
  for (let i = 0; i <= plot.slots; i += Math.max(catAxis?.tickMarkSkip ?? 1, 1)) {
    if (i > 0) line(i, major);
    if (i < plot.slots) line(i + 0.5, minor);
  }
}

export function drawAxes(sheet: ChartSheet, plot: CategoryPlot): void {
  const {
    chart: { valAxis, catAxis },
    h,
    margin,
    valueFont,
    categoryFont,
  } = sheet;
  const wall = backWall(plot);
  // Without depth the axis line follows the zero line, so negative bars hang below it; with depth
  // it stays at the plot's bottom.
  const floor = plot.depth > 0 ? plot.bottom : plot.first.zeroY;
  // The tests read the category axis as the first axis line and the value axis as the second, so
  // keep this order.
  sheet.axisLine(plot.x, floor, plot.x + plot.w, floor);
  if (!valAxis?.hidden) sheet.axisLine(wall.x, wall.y, wall.x, wall.y + wall.h);
  if (plot.secondary) drawSecondaryAxis(sheet, plot, plot.secondary);
  if (catAxis?.title) {
    const font = titleFont(sheet, catAxis, categoryFont);
    sheet.label(
      catAxis.title,
      plot.x + plot.w / 2,
      h - margin - plot.legendBelow - 1.2 * font.px,
      font,
      "middle",
    );
  }
  drawUprightTitle(sheet, plot, valAxis, valueFont, margin, -90);
}

/**
 * Tick texts must go through `formatAxisNumber` in `secondaryFont`, because `planPlot` measured
 * the room for them that way.
 */
function drawSecondaryAxis(sheet: ChartSheet, plot: CategoryPlot, { ticks }: AxisScale): void {
  const { valAxis2 } = sheet.chart;
  const x = plot.x + plot.w;
  sheet.axisLine(x, plot.y, x, plot.bottom, { color: valAxis2?.lineColor });
  for (const tick of ticks)
    sheet.labelAt(formatAxisNumber(tick), x + 6, plot.second.y(tick), plot.secondaryFont, "start");
  const edge = sheet.w - sheet.margin - (sheet.chart.legendOverlay ? 0 : plot.legendWidth);
  drawUprightTitle(sheet, plot, valAxis2, plot.secondaryFont, edge, 90);
}

function drawUprightTitle(
  sheet: ChartSheet,
  plot: CategoryPlot,
  axis: ChartAxis | undefined,
  labels: ChartFont,
  x: number,
  turn: number,
): void {
  if (!axis?.title) return;
  const font = titleFont(sheet, axis, labels);
  // The text starts at `y` and runs along its turn, so centring depends on the direction. In a
  // plot from 0 to 300, a title 100 long starts at 200 and rises for -90, or starts at 100 and
  // falls for 90.
  const y = plot.y + (plot.h - Math.sign(turn) * sheet.measure(axis.title, font)) / 2;
  sheet.label(axis.title, x, y, font, "start", turn);
}

function titleFont(sheet: ChartSheet, axis: ChartAxis, labels: ChartFont): ChartFont {
  const color = axis.titleColor ?? labels.color;
  return {
    px: sheet.px(axis.titleSizePt, labels.px),
    color,
    bold: axis.titleBold,
    italic: axis.titleItalic,
  };
}
