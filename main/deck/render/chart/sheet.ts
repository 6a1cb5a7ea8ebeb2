import { defined, flag } from "../../../common/values.ts";
import type { ChartAxis, ChartModel, ChartSeries } from "../../model/index.ts";
import type { FontMetricsProvider } from "../metrics.ts";
import { largest } from "../numbers.ts";
import {
  CHART_FONT_FAMILY,
  type ChartLine,
  type ChartPrimitives,
  type Rect,
} from "../scene/index.ts";
import { ptToPx } from "../units.ts";
import { formatAxisNumber, formatWithNumFmt } from "./number-text.ts";
import { isPercent } from "./values.ts";

const SLIDE_CHART_PALETTE = ["#4472C4", "#ED7D31", "#A5A5A5", "#FFC000", "#5B9BD5", "#70AD47"];
export const AXIS_COLOR = "#888888";
export const WALL_COLOR = "#D9D9D9";
export const LABEL_INSIDE = "#FFFFFF";
export const LABEL_BESIDE = "#404040";

/** In font sizes: from the top of a label to the line that it is centred on. */
export const LABEL_MIDDLE = 0.55;

export interface ChartFont {
  px: number;
  color: string;
  bold?: boolean;
  italic?: boolean;
}

/** Which end of a text lies at its x. */
export type LabelSide = "start" | "middle" | "end";
const SHARE_BEFORE = { start: 0, middle: 0.5, end: 1 };

/** One chart while it is laid out: its sizes and colours, and what was drawn so far. */
export class ChartSheet {
  readonly drawn: ChartPrimitives = {
    gridLines: [],
    axisLines: [],
    labels: [],
    bars: [],
    polylines: [],
    markers: [],
    swatches: [],
  };
  readonly chart: ChartModel;
  readonly w: number;
  h: number;
  readonly scale: number;
  readonly margin: number;
  readonly textPx: number;
  readonly valueFont: ChartFont;
  readonly categoryFont: ChartFont;
  /** Of lines and markers that name no size. */
  readonly lineWidth: number;
  readonly markerRadius: number;
  readonly #metrics: FontMetricsProvider;

  constructor(
    chart: ChartModel,
    w: number,
    h: number,
    scale: number,
    metrics: FontMetricsProvider,
  ) {
    const { valAxis, catAxis, defaultTextPt = 10 } = chart;
    this.chart = chart;
    this.w = w;
    this.h = h;
    this.scale = scale;
    this.#metrics = metrics;
    this.margin = Math.max(4, 0.01 * w);
    this.textPx = ptToPx(defaultTextPt, scale);
    const color = valAxis?.labelColor ?? this.textColor(chart.hasStylePart ? "#666666" : "#000000");
    this.valueFont = { px: this.px(valAxis?.labelSizePt, this.textPx), color };
    this.categoryFont = {
      px: this.px(catAxis?.labelSizePt, this.valueFont.px),
      color: catAxis?.labelColor ?? color,
    };
    this.lineWidth = Math.max(1.5, ptToPx(1.5, scale));
    this.markerRadius = Math.max(2, ptToPx(3, scale));
  }

  /** The colour of a text that names none, where dark texts have this one. */
  textColor(dark: string): string {
    return this.chart.textColor ?? dark;
  }

  /** The margin of charts without axes. */
  get wideMargin(): number {
    return Math.max(6, 0.03 * Math.min(this.w, this.h));
  }

  /** A size that the chart may give in points. */
  px(points: number | undefined, otherwisePx: number): number {
    return points === undefined ? otherwisePx : ptToPx(points, this.scale);
  }

  measure(text: string, { px, bold = false, italic = false }: Omit<ChartFont, "color">): number {
    return this.#metrics.measure(text, {
      fontFamily: CHART_FONT_FAMILY,
      fontSizePx: px,
      bold,
      italic,
    });
  }

  widest(texts: readonly string[], font: Omit<ChartFont, "color">): number {
    return largest(texts.map(text => this.measure(text, font)));
  }

  widestName(font: ChartFont): number {
    return this.widest(
      this.chart.series.map(({ name = "" }) => name),
      font,
    );
  }

  /** The text's words on lines of at most this width; a wider word stands alone. */
  wrapWords(text: string, width: number, font: ChartFont): string[] {
    if (this.measure(text, font) <= width) return [text];
    const lines: string[] = [];
    for (const word of text.match(/\S+/g) ?? []) {
      const longer = `${lines.at(-1)} ${word}`;
      if (lines.length && this.measure(longer, font) <= width) lines[lines.length - 1] = longer;
      else lines.push(word);
    }
    return lines;
  }

  paletteColor(index: number): string {
    const palette = this.chart.themePalette?.length ? this.chart.themePalette : SLIDE_CHART_PALETTE;
    return palette[index % palette.length] ?? "#000000";
  }

  /** The colour of a series, or of one of its points. */
  colorOf(series: ChartSeries, point = -1): string {
    const own = series.pointColors?.[point] || series.color;
    return own ?? this.paletteColor(series.paletteIdx ?? this.chart.series.indexOf(series));
  }

  majorGridlineColor(axis: ChartAxis | undefined): string | undefined {
    if (!axis?.gridColor || !axis.gridColorAuto) return axis?.gridColor;
    return this.chart.hasStylePart ? "#E6E6E6" : "#868686";
  }

  minorGridlineColor(axis: ChartAxis | undefined): string | undefined {
    return (
      axis?.minorGridColor ??
      (axis?.minorGridAuto && !this.chart.hasStylePart ? "#B7B7B7" : undefined)
    );
  }

  tickText(tick: number, format?: string): string {
    return isPercent(this.chart) ? `${formatAxisNumber(tick)}%` : formatWithNumFmt(tick, format);
  }

  /** Nothing when the series shows no labels. */
  dataLabelText(series: ChartSeries, point: number, valueText: string): string | undefined {
    const { chart } = this;
    if (!series.dataLabels) return undefined;
    const parts = [
      chart.dataLabelSerName && series.name,
      chart.dataLabelCatName && chart.categories[point],
      !chart.dataLabelNoValue && valueText,
    ];
    return parts.filter(Boolean).join(", ");
  }

  /** `y` is the text's top. Without a text nothing is drawn. */
  label(
    text: string | undefined,
    x: number,
    y: number,
    font: ChartFont,
    side: LabelSide = "start",
    rotationDeg?: number,
  ): void {
    if (text === undefined) return;
    const { px: fontSizePx, color } = font;
    const left = side === "start" ? x : x - this.measure(text, font) * SHARE_BEFORE[side];
    const [bold, italic] = [flag(font.bold), flag(font.italic)];
    this.drawn.labels.push(
      defined({ text, x: left, y, fontSizePx, color, bold, italic, rotationDeg }),
    );
  }

  /** A label centred on the height `y`. */
  labelAt(text: string | undefined, x: number, y: number, font: ChartFont, side: LabelSide): void {
    this.label(text, x, y - LABEL_MIDDLE * font.px, font, side);
  }

  /** Without a colour nothing is drawn. */
  gridLine(x1: number, y1: number, x2: number, y2: number, { color, ...look }: LineLook): void {
    if (color) this.drawn.gridLines.push(defined({ x1, y1, x2, y2, color, ...look }));
  }

  axisLine(x1: number, y1: number, x2: number, y2: number, look: LineLook = {}): void {
    const { valAxis, catAxis } = this.chart;
    const color = look.color ?? valAxis?.lineColor ?? catAxis?.lineColor ?? AXIS_COLOR;
    this.drawn.axisLines.push({ x1, y1, x2, y2, color, widthPx: look.widthPx ?? this.thinLine });
  }

  /** One point, and never less than a pixel. */
  get thinLine(): number {
    return Math.max(1, ptToPx(1, this.scale));
  }
}

export type LineLook = Partial<Pick<ChartLine, "color" | "widthPx" | "dash">>;

/** Draws one kind of chart; false, with nothing drawn, when the chart has nothing to show. */
export type ChartLayout = (sheet: ChartSheet) => boolean;

export const labelsTakeRoom = (axis: ChartAxis | undefined): boolean =>
  !axis?.hidden && !axis?.tickLblHidden;
export const labelsDrawn = (axis: ChartAxis | undefined): boolean =>
  labelsTakeRoom(axis) && !axis?.tickLblGarbage;

/** The clip of a line that leaves its plot. */
export const clipTo = ({ x, y, w, h }: Rect): Rect => ({ x, y, w, h });

/** The look of gridlines in charts that know one kind of dash. */
export const plainGrid = (axis: ChartAxis | undefined, color = axis?.gridColor): LineLook => ({
  color,
  dash: axis?.gridDash && [4, 4],
});
