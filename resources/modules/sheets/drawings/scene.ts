/** Charts and shapes are drawn by what draws them on slides. */

import { EMU_PER_POINT, EMU_PER_PX } from "../../../../main/common/units.ts";
import type {
  ChartAxis,
  ChartModel,
  Fill,
  ShapeElement,
} from "../../../../main/deck/model/index.ts";
import type { FontMetricsProvider } from "../../../../main/deck/render/metrics.ts";
import { renderChart } from "../../../../main/deck/render/nodes/chart.ts";
import { renderShape } from "../../../../main/deck/render/nodes/shape.ts";
import { boxFromTransform, fitViewport } from "../../../../main/deck/render/units.ts";
import { drawNode } from "../../../../main/deck/svg/node.ts";
import type { ChartAxisMeta, ChartMeta } from "../../../../main/workbook/records/index.ts";
import { LINE_HEIGHT, PIXELS_PER_POINT, textWidth } from "../grid/text-measure.ts";
import { chartTypeOf } from "../workbook/charts.ts";
import type { Visual } from "../workbook/model.ts";

/**
 * Rotations and gradient angles are handed on in 60,000ths of a degree, so 90 degrees become
 * 5,400,000.
 */
const DEGREE = 60_000;

/**
 * Heights are estimated from the font size alone, whatever the font: at 20 pixels the ascent is 19
 * and the descent 5.4. Only widths are measured.
 */
const metrics: FontMetricsProvider = {
  metrics: ({ fontSizePx: size }) => ({
    ascent: 0.95 * size,
    descent: 0.27 * size,
    lineHeight: LINE_HEIGHT * size,
  }),
  // The renderer gives sizes in pixels, while `textWidth` is passed points.
  measure: (text, style) =>
    textWidth(text, { ...style, fontSize: style.fontSizePx / PIXELS_PER_POINT }),
};

/**
 * Width and height are those of the box on the sheet, in pixels.
 */
export interface Drawn {
  readonly visual: Visual;
  readonly width: number;
  readonly height: number;
  readonly accents: string[];
  /** What a shape is filled with. */
  readonly picture?: string;
}

/** The SVG of a chart or shape, in a box of its own size. */
export function drawVisual({ visual, width, height, accents, picture }: Drawn): string {
  // A straight line may have a side of 0, so each side counts as at least one pixel.
  const [boxWidth, boxHeight] = [Math.max(1, width) * EMU_PER_PX, Math.max(1, height) * EMU_PER_PX];
  // A turned shape needs its frame, since its box has the sides as they lie after turning. If a
  // frame side is missing, the box serves as the frame.
  const isTurned = !!visual.rotation && !!visual.frameWidth && !!visual.frameHeight;
  const [cx = 0, cy = 0] = isTurned
    ? [visual.frameWidth, visual.frameHeight]
    : [boxWidth, boxHeight];
  // The unturned frame is centred in the box, as turning keeps the centre. A frame of 200 by 100
  // in a box of 100 by 200 starts at -50, 50.
  const transform = {
    offset: { x: (boxWidth - cx) / 2, y: (boxHeight - cy) / 2, cx, cy },
    rot: (visual.rotation ?? 0) * DEGREE,
    flipH: !!visual.flipH,
    flipV: !!visual.flipV,
  };
  const base = {
    id: visual.id,
    transform,
    anchor: { spIndex: 0, originalXml: "", range: [0, 0] as [number, number] },
  };
  const vp = fitViewport({ cx: boxWidth, cy: boxHeight }, Math.max(1, width));
  // A drawing has one picture at most, so `media` gives it for every reference.
  const [box, context] = [boxFromTransform(transform, vp), { vp, metrics, media: () => picture }];
  // A chart without series gives false here and ends as empty markup. `chartModel` counts on
  // having at least one series.
  const node = visual.chart
    ? visual.chart.series.length > 0 &&
      renderChart(
        { ...base, type: "chart", chart: chartModel(visual.chart, accents) },
        box,
        context,
      )
    : renderShape({ ...base, ...shapeModel(visual) }, box, context);
  return node ? drawNode(node, { idPrefix: "sheet" }) : "";
}

function chartModel(chart: ChartMeta, accents: string[]): ChartModel {
  const type = chartTypeOf(chart);
  // The slide model has fewer kinds. `barDir` below tells columns from bars, `holePct` makes a pie
  // a doughnut, and `plotKind` makes a combo of bars.
  const kind =
    ({ column: "bar", combo: "bar", doughnut: "pie" } as const)[type as string] ??
    (type as ChartModel["kind"]);
  const labels = chart.dataLabels ?? "none";
  // In a chart of lying bars the categories run along the y axis, so the axes change roles.
  const [categoryAxis, valueAxis] =
    type === "bar" ? [chart.yAxis, chart.xAxis] : [chart.xAxis, chart.yAxis];
  // In a combo the last series is the line and all before it are bars; a single series stays a
  // bar.
  const isLast = (i: number) => type === "combo" && i > 0 && i === chart.series.length - 1;
  // NaN stands for a point without a value and is passed on as null.
  const points = (values: number[]) => values.map(value => (Number.isNaN(value) ? null : value));
  const series = chart.series.map((one, i) => ({
    name: one.name,
    values: points(one.values),
    xValues:
      kind === "scatter"
        ? one.values.map((_, x) => scatterPlace(one.categories[x]) ?? x + 1)
        : undefined,
    color: one.color ?? one.lineColor,
    plotKind: type === "combo" ? (isLast(i) ? ("line" as const) : ("bar" as const)) : undefined,
    secondaryAxis: (isLast(i) && !!chart.secondaryYAxis) || undefined,
    smooth: one.smooth || undefined,
    marker: one.marker ? one.marker !== "none" : (chart.lineMarkers ?? kind === "scatter"),
    dataLabels: labels !== "none",
    explosionPct: one.explosionPct,
    pointColors:
      one.pointColors &&
      Object.assign(
        [],
        Object.fromEntries(one.pointColors.map(point => [point.index, point.color])),
      ),
  }));
  // Needed only when no series has categories: three points are then labelled 1, 2 and 3.
  const longest = Math.max(...series.map(one => one.values.length));
  // The first series that has categories names them for the whole chart.
  const { categories = [] } = chart.series.find(one => one.categories.length) ?? {};
  // Covers every grouping with "stacked" in its name, in either case. The full overlap puts the
  // bars of a category over one another instead of side by side.
  const isStacked = /stacked/i.test(chart.grouping ?? "");
  return {
    kind,
    series,
    categories: categories.length
      ? categories
      : Array.from({ length: longest }, (_, i) => String(i + 1)),
    grouping: chart.grouping,
    overlapPct: isStacked ? 100 : undefined,
    barDir: type === "bar" ? "bar" : "col",
    gapWidthPct: chart.gapWidthPct,
    holePct: type === "doughnut" ? (chart.holeSizePct ?? 50) : undefined,
    scatterStyle: chart.scatterStyle ?? "marker",
    legendPos: chart.legend === "none" ? undefined : chart.legend?.[0],
    bgFill: { type: "solid", color: "#FFFFFF" },
    border: { color: "#D9D9D9", widthEmu: EMU_PER_PX },
    themePalette: accents,
    defaultTextPt: 10,
    title: chart.title || undefined,
    titlePt: chart.titleStyle?.size ?? 14,
    titleBold: chart.titleStyle?.bold,
    titleColor: chart.titleStyle?.color,
    dataLabels: labels !== "none" || undefined,
    dataLabelsPct: labels.endsWith("percent") || undefined,
    dataLabelCatName: labels.startsWith("category") || undefined,
    dataLabelFmt: chart.dataLabelFormat,
    catAxis: { ...axisModel(categoryAxis), title: chart.axisTitles?.category ?? undefined },
    valAxis: {
      ...axisModel(valueAxis),
      numFmt: valueAxis?.numFmt ?? chart.series[0]?.numberFormat,
      ...{ min: chart.valueAxis?.min, max: chart.valueAxis?.max },
      title: chart.axisTitles?.value ?? undefined,
      gridColor: chart.gridlines ? "#D9D9D9" : undefined,
    },
    valAxis2: chart.secondaryYAxis && axisModel(chart.secondaryYAxis),
  };
}

/**
 * Empty text is ruled out separately, because `Number("")` is 0. Where this gives nothing the
 * caller takes the point's position: "2.5", "" and "x" are placed at 2.5, 2 and 3.
 */
function scatterPlace(text = ""): number | undefined {
  const place = Number(text);
  return text && Number.isFinite(place) ? place : undefined;
}

/**
 * A missing axis gives a model with every field undefined, and a false flag becomes undefined too.
 */
function axisModel(axis?: ChartAxisMeta): ChartAxis {
  const { min, max, majorUnit, numFmt, hidden, reversed } = axis ?? {};
  return {
    min,
    max,
    majorUnit,
    numFmt,
    hidden: hidden || undefined,
    reversed: reversed || undefined,
  };
}

function shapeModel(visual: Visual): Omit<ShapeElement, "id" | "anchor" | "transform"> {
  const { customPath, lineColor, textColor = "#000000" } = visual;
  // Paragraphs with their own formatting come before plain text, which makes one paragraph of each
  // line. With neither, the shape has no text at all.
  const lines = visual.paragraphs ?? visual.text?.split("\n").map(text => ({ runs: [{ text }] }));
  // A run without a size or colour gets 11 and the shape's text colour. The font family is set
  // after the spread, so it replaces one that the run may have.
  const paragraphs = (lines as Visual["paragraphs"])?.map(({ align, runs }) => ({
    align:
      ({ ctr: "center", r: "right", just: "justify" } as const)[align ?? ""] ?? ("left" as const),
    runs: runs.map(({ size = 11, color = textColor, ...run }) => ({
      ...run,
      color,
      fontSize: size,
      fontFamily: "Calibri",
    })),
  }));
  // A custom path rules out the preset geometry; a shape that has neither is drawn as a rectangle.
  return {
    type: "shape",
    presetGeometry: customPath ? undefined : (visual.shapeType ?? "rect"),
    customGeometry:
      customPath && (customPath.strokeOnly ? { strokePath: customPath.d } : { path: customPath.d }),
    fill: fillOf(visual),
    stroke: lineColor
      ? {
          fill: solid(lineColor),
          width: (visual.lineWidth ?? 1) * EMU_PER_POINT,
          dash: visual.lineDash,
        }
      : undefined,
    text: paragraphs && {
      paragraphs,
      anchor: ({ ctr: "middle", b: "bottom" } as const)[visual.textAnchor ?? ""] ?? "top",
      insets: { l: 91_440, r: 91_440, t: 45_720, b: 45_720 },
      autofit: "none",
      wrap: true,
    },
  };
}

/**
 * A missing colour, or one that is not written with "#", paints nothing.
 */
const solid = (color?: string): Fill =>
  color?.startsWith("#") ? { type: "solid", color } : { type: "none" };

/**
 * A picture comes before a gradient, and a gradient before a plain colour. The reference only says
 * that there is a picture; the address itself comes from `media` in `drawVisual`.
 */
function fillOf({ fillGradient, fillMediaPath, fillColor }: Visual): Fill {
  if (fillMediaPath) return { type: "image", mediaRef: fillMediaPath, mode: "stretch" };
  if (!fillGradient) return solid(fillColor);
  const stops = fillGradient.stops.map(({ position, color }) => ({ pos: position, color }));
  return { type: "gradient", angle: fillGradient.angle * DEGREE, stops };
}
