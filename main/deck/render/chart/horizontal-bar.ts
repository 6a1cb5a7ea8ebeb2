/*
 * Lays out bars that run sideways, clustered or stacked. The plot rectangle is cut from the sheet
 * first, leaving room for names, tick labels and legend. Within it the value scale gives the
 * horizontal places and equal category slots the vertical ones. Each bar span becomes a rectangle,
 * and its data label is placed from that same rectangle.
 */
import { clamp } from "../numbers.ts";
import type { Rect } from "../scene/index.ts";
import { cutTo, niceAxisScale, shareOn } from "./axis-scale.ts";
import { layoutChartLegend, legendBands, legendColumnWidth, seriesEntries } from "./legend.ts";
import { formatWithNumFmt } from "./number-text.ts";
import {
  type ChartSheet,
  LABEL_BESIDE,
  LABEL_INSIDE,
  labelsDrawn,
  labelsTakeRoom,
  plainGrid,
} from "./sheet.ts";
import {
  type BarSpan,
  chartExtent,
  clusteredBars,
  isStacked,
  numbersOf,
  stackedBars,
  stackedValues,
} from "./values.ts";

/** Bars that lie: the first category, and in it the first series, at the bottom. */
export function layoutHorizontalBarChart(sheet: ChartSheet): boolean {
  const { chart, valueFont } = sheet;
  const { series, categories, valAxis, catAxis } = chart;
  if (!numbersOf(series).length) return false;
  // One tick for every 4.5 font sizes of width: a sheet 225 wide with a 10 px font gets at most 5.
  const maxTicks = clamp(Math.floor(sheet.w / (4.5 * valueFont.px)), 2, 8);
  const scale = niceAxisScale(chartExtent(chart), valAxis, { roughSteps: true, maxTicks });
  const plot = plotOf(sheet);
  const bottom = plot.y + plot.h;
  // On a reversed axis a value a quarter of the way along the scale lands three quarters across
  // the plot.
  const x = (value: number) =>
    plot.x + plot.w * (valAxis?.reversed ? 1 - shareOn(scale, value) : shareOn(scale, value));
  const slots = Math.max(categories.length, 1);
  const slot = plot.h / slots;
  // Slots are counted from the bottom unless the axis is reversed: of three categories, the first
  // begins two slots below the plot's top.
  const slotTop = (category: number) =>
    plot.y + (catAxis?.reversed ? category : slots - 1 - category) * slot;

  const grid = plainGrid(valAxis, sheet.majorGridlineColor(valAxis));
  for (const [i, tick] of scale.ticks.entries()) {
    if (i) sheet.gridLine(x(tick), plot.y, x(tick), bottom, grid);
    sheet.label(sheet.tickText(tick), x(tick), bottom + 0.75 * valueFont.px, valueFont, "middle");
  }
  sheet.axisLine(plot.x, bottom, plot.x + plot.w, bottom);
  sheet.axisLine(plot.x, plot.y, plot.x, bottom);
  if (labelsDrawn(catAxis))
    for (const [i, text] of categories.entries())
      sheet.labelAt(text, plot.x - 8, slotTop(i) + slot / 2, sheet.categoryFont, "end");

  const bars = isStacked(chart)
    ? stackedBars(chart, series, stackedValues(chart, series))
    : clusteredBars(chart, series, Math.max(scale.min, 0));
  for (const bar of bars) {
    const [from, to] = [x(cutTo(scale, bar.from)), x(cutTo(scale, bar.to))];
    // The offset is measured up from the slot's lower edge, while y grows downwards. With offset
    // 0, thickness 0.4 and a slot of 50, the bar begins 30 below the slot's top and ends on its
    // lower edge.
    const y = slotTop(bar.point) + (1 - bar.offset - bar.thickness) * slot;
    // A bar may run left from its starting value, so the smaller place becomes x. The least width
    // of 0.5 keeps a bar of no length visible.
    const rect = {
      x: Math.min(from, to),
      y,
      w: Math.max(Math.abs(to - from), 0.5),
      h: bar.thickness * slot,
    };
    sheet.drawn.bars.push({ ...rect, color: sheet.colorOf(bar.series, bar.point) });
    placeHorizontalBarLabel(sheet, bar, rect);
  }
  // Reversed because the first series lies lowest in its slot, while a legend column is written
  // from the top down.
  layoutChartLegend(
    sheet,
    { x: plot.x + plot.w, y: plot.y },
    sheet.margin,
    seriesEntries(sheet).reverse(),
  );
  return true;
}

/**
 * Long category names take at most 0.35 of the sheet's width. The plot keeps at least 10 each way,
 * however little the margins, labels and legend leave.
 */
function plotOf(sheet: ChartSheet): Rect {
  const { chart, w, h, margin, valueFont } = sheet;
  const legend = legendBands(chart, valueFont.px);
  const labels = labelsTakeRoom(chart.catAxis)
    ? sheet.widest(chart.categories, sheet.categoryFont)
    : 0;
  const [x, y] = [
    margin + Math.min(labels, 0.35 * w) + 8,
    margin + legend.top + 0.6 * valueFont.px,
  ];
  // An overlaid legend takes no width from the plot.
  const right =
    w -
    margin -
    0.7 * valueFont.px -
    (chart.legendOverlay ? 0 : legendColumnWidth(sheet, valueFont));
  const bottom = h - margin - 2 * valueFont.px - legend.bottom;
  return { x, y, w: Math.max(right - x, 10), h: Math.max(bottom - y, 10) };
}

/** Inside a stacked bar, else past its end. */
function placeHorizontalBarLabel(
  sheet: ChartSheet,
  { series, point, value }: BarSpan,
  { x, y, w, h }: Rect,
): void {
  const { chart } = sheet;
  const text = sheet.dataLabelText(series, point, formatWithNumFmt(value, chart.dataLabelFmt));
  const font = {
    px: 0.9 * sheet.valueFont.px,
    color: isStacked(chart) ? LABEL_INSIDE : sheet.textColor(LABEL_BESIDE),
  };
  // A positive value on a plain axis and a negative one on a reversed axis both run to the right,
  // so their labels start 4 past the right end. In the two other cases the label ends 4 before the
  // left end.
  if (isStacked(chart)) sheet.labelAt(text, x + w / 2, y + h / 2, font, "middle");
  else if (value >= 0 !== !!chart.valAxis?.reversed)
    sheet.labelAt(text, x + w + 4, y + h / 2, font, "start");
  else sheet.labelAt(text, x - 4, y + h / 2, font, "end");
}
