/*
 * Writes the XML of a new chart part from its type, series and options. buildChartPartXml sets out
 * title, plot area and legend; plotXml turns the series into a plot and adds labels last, because
 * the positions they may take depend on the finished plot. Plots and axes are written by separate
 * functions and joined only by the ids in `axes`. A combo sends its columns down the same path and
 * adds a line plot with a second pair of axes. Children stand in the file in the order in which
 * `group` receives them, so the order of arguments matters.
 */
import { appendContent, xmlElement } from "../../common/xml/patch.ts";
import { namespaces, partXml } from "../package/namespaces.ts";
import type { ChartAddition, ChartSeriesAddition } from "../records/object-edits.ts";
import { setDataLabels, speaksOfLabels } from "./labels.ts";
import {
  axisXml,
  byIndex,
  fillXml,
  group,
  leaf,
  legendXml,
  lineXml,
  seriesDataXml,
  seriesNameXml,
  smoothXml,
  titleXml,
} from "./pieces.ts";

/**
 * A combo is put together from two plots, so it needs no branch of its own in barePlotXml.
 */
type PlotType = Exclude<ChartAddition["chartType"], "combo">;

const CHART_PALETTE = [
  "4472C4",
  "ED7D31",
  "A5A5A5",
  "FFC000",
  "5B9BD5",
  "70AD47",
  "264478",
  "9E480E",
  "636363",
  "997300",
];
/**
 * The colours repeat after ten: position 10 gives 10 % 10 = 0 and so 4472C4 again. The remainder
 * keeps the index inside the list, which is what the cast relies on.
 */
const paletteColor = (position: number) => CHART_PALETTE[position % CHART_PALETTE.length] as string;

const axes = {
  category: 100_000_001,
  value: 100_000_002,
  secondCategory: 100_000_003,
  secondValue: 100_000_004,
};
const markers: Partial<Record<PlotType, string>> = { line: "none", radar: "circle" };
const isRound = (type: string) => type === "pie" || type === "doughnut";

/** The whole text of a new chart part. */
export function buildChartPartXml(chart: ChartAddition): string {
  // Without a legend setting, a single series of columns gets no legend, while two series, or a
  // pie with just one, get it at the bottom.
  const { chartType, title, series, legend } = chart;
  const content = group(
    "chart",
    titleXml(title),
    leaf("autoTitleDeleted", 0),
    group(
      "plotArea",
      group("layout"),
      chartType === "combo" ? comboXml(chart) : plotXml(chart, chartType) + axesXml(chart),
    ),
    legendXml(legend ?? (series.length > 1 || isRound(chartType) ? "bottom" : "none")),
    leaf("plotVisOnly", 1),
  );
  return partXml(
    xmlElement(
      "c:chartSpace",
      { "xmlns:c": namespaces.c, "xmlns:a": namespaces.a, "xmlns:r": namespaces.r },
      content,
    ),
  );
}

function plotXml(chart: ChartAddition, type: PlotType): string {
  const plot = barePlotXml(
    chart,
    type,
    chart.series.map((series, i) => seriesXml(series, i, type)).join(""),
  );
  return speaksOfLabels(chart) ? setDataLabels(plot, chart) : plot;
}

function barePlotXml(
  { grouping, gapWidthPct, holeSizePct = 50 }: ChartAddition,
  type: PlotType,
  series: string,
): string {
  // Other groupings are dropped here, so that each plot falls back on its own default: clustered
  // for bars, standard for lines and areas.
  const stacking = grouping === "stacked" || grouping === "percentStacked" ? grouping : undefined;
  const axisIds = leaf("axId", axes.category) + leaf("axId", axes.value);
  const colored = leaf("varyColors", Number(isRound(type))) + series;
  switch (type) {
    case "column":
    case "bar": {
      const start =
        leaf("barDir", type === "bar" ? "bar" : "col") + leaf("grouping", stacking ?? "clustered");
      // Undefined and false children are left out, so plain columns carry no overlap and, without
      // a setting, no gap width.
      return group(
        "barChart",
        start,
        colored,
        leaf("gapWidth", gapWidthPct),
        stacking && leaf("overlap", 100),
        axisIds,
      );
    }
    case "line":
    case "area":
      return group(`${type}Chart`, leaf("grouping", stacking ?? "standard"), colored, axisIds);
    case "radar":
      return group("radarChart", leaf("radarStyle", "marker"), colored, axisIds);
    case "scatter":
      // Takes the bare series rather than `colored`, so a scatter plot has no varyColors.
      return group("scatterChart", leaf("scatterStyle", "lineMarker"), series, axisIds);
    case "pie":
      return group("pieChart", colored);
    case "doughnut":
      return group("doughnutChart", colored, leaf("holeSize", holeSizePct));
  }
}

function axesXml({ chartType, axisTitles, valueAxis, gridlines }: ChartAddition): string {
  // Pies and doughnuts quote no axis ids, so axes would belong to no plot.
  if (isRound(chartType)) return "";
  const title = (text?: string) => text !== undefined && titleXml(text);
  return (
    axisXml(
      chartType === "scatter" ? "valAx" : "catAx",
      { id: axes.category, crosses: axes.value, position: "b" },
      title(axisTitles?.category),
    ) +
    axisXml(
      "valAx",
      { id: axes.value, crosses: axes.category, position: "l", bounds: valueAxis },
      gridlines && group("majorGridlines"),
      title(axisTitles?.value),
    )
  );
}

/** Columns, and the last of several series as a line on axes of its own. */
function comboXml(chart: ChartAddition): string {
  // Three series give two columns and a line. A single one gives a count of 1, so no series is
  // left for the line and the chart stays a plain column chart.
  const count = Math.max(1, chart.series.length - 1);
  const columns = plotXml(
    { ...chart, grouping: "clustered", series: chart.series.slice(0, count) },
    "column",
  );
  const last = chart.series[count];
  if (!last) return columns + axesXml(chart);
  // The position goes on from the columns: with two series the line has idx 1 and the second
  // palette colour. The plot is built without setDataLabels, so label settings reach only the
  // columns.
  const line = group(
    "lineChart",
    leaf("grouping", "standard"),
    leaf("varyColors", 0),
    seriesXml(last, count, "line"),
    leaf("marker", 1),
    leaf("axId", axes.secondCategory),
    leaf("axId", axes.secondValue),
  );
  // Crossing at the maximum puts this axis at the far end of the categories, on the right, instead
  // of on top of the first value axis.
  const right = appendContent(
    axisXml("valAx", { id: axes.secondValue, crosses: axes.secondCategory, position: "r" }),
    leaf("crosses", "max"),
  );
  // The second value axis needs a category axis to cross, but showing it would repeat the
  // categories, so it is hidden.
  const unseen = axisXml("catAx", {
    id: axes.secondCategory,
    crosses: axes.secondValue,
    position: "b",
    hidden: true,
  });
  return columns + line + axesXml(chart) + right + unseen;
}

function seriesXml(series: ChartSeriesAddition, position: number, type: PlotType): string {
  const round = isRound(type);
  // A round series gets no default colour because its slices are coloured one by one in
  // dataPointsXml.
  const color = series.color ?? (round ? undefined : paletteColor(position));
  const paint = type === "line" || type === "radar" || type === "scatter" ? lineXml : fillXml;
  // Explosion and marker never meet in one series: the first is written only for round types, the
  // second only for line and radar.
  return group(
    "ser",
    leaf("idx", position),
    leaf("order", position),
    seriesNameXml(series.name),
    color && group("spPr", paint(color)),
    round && leaf("explosion", series.explosionPct),
    markers[type] && group("marker", leaf("symbol", markers[type])),
    dataPointsXml(series, round),
    seriesDataXml(series, type === "scatter"),
    (type === "line" || type === "scatter") && smoothXml(),
  );
}

/** Every slice has a colour of its own; other points are written only when they differ from their series. */
function dataPointsXml(series: ChartSeriesAddition, round: boolean): string {
  const [colors, explosions] = [
    new Map(byIndex(series.pointColors)),
    new Map(byIndex(series.pointExplosions)),
  ];
  // A round series gets a point for each value. Otherwise the two sets of indexes are merged
  // without duplicates and sorted as numbers: colours for 5 and 1 with an explosion for 3 give 1,
  // 3, 5.
  const indexes = round
    ? [...series.values.keys()]
    : [...new Set([...colors.keys(), ...explosions.keys()])].sort((a, b) => a - b);
  const points = indexes.map(index => {
    // In a pie of two values with a colour for slice 1 only, slice 0 takes 4472C4 from the
    // palette. Outside round charts a point that has just an explosion gets no colour and keeps
    // that of its series.
    const color = colors.get(index) ?? (round && paletteColor(index));
    return group(
      "dPt",
      leaf("idx", index),
      leaf("bubble3D", 0),
      leaf("explosion", explosions.get(index)),
      color && group("spPr", fillXml(color)),
    );
  });
  return points.join("");
}
