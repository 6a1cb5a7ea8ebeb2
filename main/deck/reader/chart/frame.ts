/*
 * Turns the parts of a chart around its data into plain model fields: legend, title, plot area,
 * background and borders. Three independent readers return slices of the chart model, and a field
 * left undefined means that the file sets nothing usable. The title reader needs the series read
 * beforehand, because an automatic title borrows a series name. Colours pass through the theme,
 * while fills other than a plain plot colour come from the reader that the caller hands in.
 */
import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type {
  ChartBorder,
  ChartModel,
  ChartSeries,
  Fill,
  LegendLayout,
} from "../../model/index.ts";
import { solidFillOf } from "../paint/fill.ts";
import type { Theme } from "../theme/theme.ts";
import { flag } from "../values.ts";
import { numberOf, readStringValues, valOf } from "./data.ts";
import {
  defaultRunProperties,
  fillColor,
  isMovedAway,
  lightTextColor,
  lineOf,
  readRichText,
  textSize,
  titleRunProperties,
  widthOf,
} from "./text.ts";

/** Reads the fill of a chart's shape properties; the picture it may name belongs to the chart part. */
export type ChartFillReader = (properties: XmlElement | undefined) => Fill | undefined;

type Legend = Pick<
  ChartModel,
  "legendPos" | "legendOverlay" | "legendLayout" | "legendPt" | "legendBold"
>;

export function readLegend(chart: XmlElement): Legend {
  const legend = firstChild(chart, "c:legend");
  if (!legend) return {};
  // The raw position is kept apart from its default "r", because a legend with neither a position
  // nor an overlay element counts as overlaid, while one that names a position does not.
  const place = valOf(legend, "c:legendPos");
  const overlay = valOf(legend, "c:overlay");
  const text = defaultRunProperties(firstChild(legend, "c:txPr"));
  return {
    legendPos: isMovedAway(text) ? undefined : (place ?? "r"),
    legendOverlay: flag(overlay === undefined ? place === undefined : overlay === "1"),
    legendLayout: readLegendLayout(firstChild(legend, "c:layout", "c:manualLayout")),
    legendPt: textSize(text),
    legendBold: flag(text?.attributes.b === "1"),
  };
}

/**
 * Each axis stands alone, so a legend may set x and leave y out. A missing mode means "factor"
 * here, whereas the plot's layout below takes a missing mode as "edge".
 */
function readLegendLayout(layout: XmlElement | undefined): LegendLayout | undefined {
  const x = numberOf(valOf(layout, "c:x"));
  const y = numberOf(valOf(layout, "c:y"));
  if (x === undefined && y === undefined) return undefined;
  const mode = (name: string) => (valOf(layout, name) === "edge" ? "edge" : "factor");
  return {
    ...(x !== undefined && { x, xMode: mode("c:xMode") }),
    ...(y !== undefined && { y, yMode: mode("c:yMode") }),
  };
}

type Title = Pick<
  ChartModel,
  "title" | "titleOverlay" | "titlePt" | "titleBold" | "titleItalic" | "titleColor"
>;

/** The chart's title. One that is shown without a text of its own is named after the only series. */
export function readChartTitle(
  chart: XmlElement,
  series: readonly ChartSeries[],
  theme: Theme | undefined,
): Title {
  const element = firstChild(chart, "c:title");
  if (!element) return {};
  const titleOverlay = flag(valOf(element, "c:overlay") === "1");
  const source = firstChild(element, "c:tx");
  // A rich text that is blank falls through to the cached cell text. As a c:tx is present then,
  // the title is not automatic, and the chart ends up without one.
  const written = readRichText(firstChild(source, "c:rich")) ?? readStringValues(source)[0];
  const isAutomatic = !source && valOf(chart, "c:autoTitleDeleted") !== "1";
  const onlyName = series.length === 1 ? series[0]?.name : undefined;
  const title = written ?? (isAutomatic ? onlyName || "Chart Title" : undefined);
  if (!title) return { titleOverlay };
  const text = defaultRunProperties(firstChild(element, "c:txPr"));
  const run = titleRunProperties(element);
  // One element gives bold, italic and colour together: a run that leaves out b hides the b of
  // c:txPr. The size goes the other way round, c:txPr first.
  const { b, i } = (run ?? text)?.attributes ?? {};
  return {
    title,
    titleOverlay,
    titlePt: textSize(text) ?? textSize(run),
    titleBold: b === undefined ? undefined : b === "1",
    titleItalic: flag(i === "1"),
    titleColor: fillColor(run ?? text, theme),
  };
}

type PlotFrame = Pick<
  ChartModel,
  "plotLayout" | "plotFill" | "plotBorder" | "bgFill" | "border" | "defaultTextPt" | "textColor"
>;

/** Where the plot lies, what fills and frames the plot and the whole chart, and how its texts look. */
export function readChartFrame(
  space: XmlElement,
  plotArea: XmlElement,
  theme: Theme | undefined,
  readFill: ChartFillReader | undefined,
): PlotFrame {
  const plot = firstChild(plotArea, "c:spPr");
  const plotColor = fillColor(plot, theme);
  const text = defaultRunProperties(firstChild(space, "c:txPr"));
  // A "none" fill from readFill still wins over the plain plot colour and is dropped only
  // afterwards by painted. The background has no such fallback, so without readFill it stays
  // undefined.
  return {
    plotLayout: readPlotLayout(firstChild(plotArea, "c:layout", "c:manualLayout")),
    plotFill: painted(
      readFill?.(plot) ?? (plotColor === undefined ? undefined : solidFillOf(plotColor)),
    ),
    plotBorder: readBorder(plotArea, theme),
    bgFill: painted(readFill?.(firstChild(space, "c:spPr"))),
    border: readBorder(space, theme),
    defaultTextPt: textSize(text),
    textColor: fillColor(text, theme) ?? lightTextColor(theme),
  };
}

function painted(fill: Fill | undefined): Fill | undefined {
  return fill?.type === "none" ? undefined : fill;
}

function readPlotLayout(layout: XmlElement | undefined): ChartModel["plotLayout"] {
  const fromEdge = (name: string) => (valOf(layout, name) ?? "edge") === "edge";
  // Only a layout that measures the inner plot from the chart's edges is used; a missing
  // c:layoutTarget rules it out too.
  if (valOf(layout, "c:layoutTarget") !== "inner" || !fromEdge("c:xMode") || !fromEdge("c:yMode"))
    return undefined;
  // A missing width or height becomes 0 and fails the test below, while an x or y of 0 is a valid
  // place.
  const [x, y, w = 0, h = 0] = ["c:x", "c:y", "c:w", "c:h"].map(name =>
    numberOf(valOf(layout, name)),
  );
  return x !== undefined && y !== undefined && w > 0 && h > 0 ? { x, y, w, h } : undefined;
}

function readBorder(owner: XmlElement, theme: Theme | undefined): ChartBorder | undefined {
  const line = lineOf(owner);
  const color = fillColor(line, theme);
  // A line without a solid colour gives no border, even if it sets a width.
  if (color === undefined || firstChild(line, "a:noFill")) return undefined;
  return { color, widthEmu: widthOf(line) ?? 9525 };
}
