/** The names under a category axis: as they are, wrapped, or turned. */
import { cosDeg, largest, sinDeg } from "../../numbers.ts";
import { AXIS_COLOR, type ChartSheet, labelsDrawn } from "../sheet.ts";
import type { CategoryPlot } from "./plot.ts";

const MOST_LINES = 3;
const USUAL_ROTATION = -45;

interface FittedLabels {
  /** The lines of each category. */
  lines: string[][];
  /** Degrees; 0 for labels that lie. */
  rotation: number;
  widest: number;
}

/**
 * Called twice: `planPlot` passes slots of the free room to learn how high the band must be, and
 * `drawCategoryLabels` passes the final slots.
 */
export function fitCategoryLabels(sheet: ChartSheet, slotWidth: number): FittedLabels {
  const { categories, catAxis } = sheet.chart;
  const room = slotWidth * (catAxis?.tickLblSkip ?? 1);
  const widest = Math.max(sheet.widest(categories, sheet.categoryFont), 1);
  const whole = {
    lines: categories.map(text => [text]),
    rotation: catAxis?.labelRotDeg ?? 0,
    widest,
  };
  // A rotation that the chart names, even 0, rules out wrapping and turning, and a single name has
  // no neighbour to run into.
  if (catAxis?.labelRotDeg !== undefined || categories.length < 2) return whole;
  // Wrapping is tried before turning. With room for 100, a widest name of 103 stays whole, one of
  // 120 wraps or else stays whole, and one of 140 wraps or else turns. Dates turn as soon as they
  // exceed the room.
  const wrapped = widest > 1.05 * room && wrapCategoryLabels(sheet, room);
  if (wrapped) return { ...whole, lines: wrapped };
  return widest > room * (catAxis?.isDate ? 1 : 1.3)
    ? { ...whole, rotation: USUAL_ROTATION }
    : whole;
}

function wrapCategoryLabels(sheet: ChartSheet, room: number): string[][] | undefined {
  const font = sheet.categoryFont;
  const wrapped = sheet.chart.categories.map(text => sheet.wrapWords(text, 0.95 * room, font));
  // Lines are broken at 95% of the room but accepted up to 105%. One name that needs too many
  // lines, or stays too wide, rejects wrapping for all of them.
  const fits = wrapped.every(
    lines => lines.length <= MOST_LINES && sheet.widest(lines, font) <= 1.05 * room,
  );
  return fits && wrapped.some(lines => lines.length > 1) ? wrapped : undefined;
}

/** The height that the labels take. */
export function categoryBand(
  { categoryFont: { px }, h }: ChartSheet,
  { lines, rotation, widest }: FittedLabels,
): number {
  const lineCounts = lines.map(({ length }) => length);
  if (!rotation) return px * (0.9 + 1.2 * largest(lineCounts, 1));
  // Height of the turned text's bounding box, at most 35% of the chart, plus a small gap. At -45
  // degrees, a width of 100 in size 10 takes about 70.7 + 7.1 + 2 = 79.8.
  return (
    Math.min(widest * Math.abs(sinDeg(rotation)) + px * Math.abs(cosDeg(rotation)), 0.35 * h) +
    0.2 * px
  );
}

export function drawCategoryLabels(sheet: ChartSheet, plot: CategoryPlot): void {
  const { catAxis, valAxis } = sheet.chart;
  if (!labelsDrawn(catAxis)) return;
  const font = { ...sheet.categoryFont, bold: catAxis?.labelBold };
  const { lines, rotation } = fitCategoryLabels(sheet, plot.slotWidth);
  const axisY = plot.labelsAtZero ? plot.first.zeroY : plot.bottom;
  // On a reversed value axis positive bars hang down from zero, so the names move to the other
  // side of the line.
  const above = plot.labelsAtZero && valAxis?.reversed;
  for (const [i, label] of lines.entries()) {
    if (i % (catAxis?.tickLblSkip ?? 1)) continue;
    const centre = plot.slotX(i) + plot.slotWidth / 2;
    const top = axisY + font.px * (above ? -0.55 - 1.2 * label.length : 0.75);
    for (const [j, line] of label.entries()) {
      // Turned labels have a single line, since wrapping happens only at rotation 0. They hang
      // from the plot's bottom because `planPlot` allows labels at zero only when they lie.
      if (!rotation) sheet.label(line, centre, top + j * 1.2 * font.px, font, "middle");
      else {
        // A label that rises must end at its category, one that falls begins there.
        const back = rotation < 0 ? sheet.measure(line, font) : 0;
        const x = centre - back * cosDeg(rotation) - 0.5 * font.px;
        sheet.label(
          line,
          x,
          plot.bottom + 0.15 * font.px - back * sinDeg(rotation),
          font,
          "start",
          rotation,
        );
      }
    }
  }
  drawCategoryGroups(sheet, plot);
}

function drawCategoryGroups(sheet: ChartSheet, plot: CategoryPlot): void {
  const { catAxis, categoryGroups = [] } = sheet.chart;
  const font = { ...sheet.categoryFont, bold: catAxis?.labelBold };
  // Turns a position in slots into x, mirrored on a reversed axis. Of 5 slots, groups starting at
  // 0 and 3 have their middles at 1.5 and 4, or at 3.5 and 1 when reversed.
  const edge = (at: number) => plot.x + (catAxis?.reversed ? plot.slots - at : at) * plot.slotWidth;
  const top = plot.bottom + plot.labelBand;
  const separator = { color: catAxis?.lineColor ?? AXIS_COLOR, widthPx: 1 };
  for (const [i, { label, start }] of categoryGroups.entries()) {
    const end = categoryGroups[i + 1]?.start ?? plot.slots;
    sheet.label(label, edge((start + end) / 2), top + 0.35 * font.px, font, "middle");
    if (start > 0)
      sheet.axisLine(edge(start), plot.bottom, edge(start), top + 1.5 * font.px, separator);
  }
}
