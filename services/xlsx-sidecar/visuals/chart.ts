/*
 * Translates the XML of a chart part into the chart record of the workbook. The plots in the plot
 * area give the types, series and shared settings, while labels and axes are read from the first
 * plot only. Titles, label formats and axes have helpers that return undefined or an empty object
 * when the file says nothing, so their results can be spread or replaced by defaults. Without a
 * plot area there is no chart.
 */
import { isTrue, lookup } from "../../../main/common/values.ts";
import {
  childrenNamed,
  elementsOf,
  firstChild,
  textContent,
  type XmlElement,
} from "../../../main/common/xml/tree.ts";
import type { Theme } from "../../../main/deck/reader/theme/theme.ts";
import type { ChartAxisMeta, ChartMeta } from "../../../main/workbook/records/index.ts";
import { descendants, type Found, numberIn, on, oneOf, switchedOn, val } from "../package/xml.ts";
import { fontSizeOf, paintOf, wordsOf } from "./paint.ts";
import { readSeries } from "./series.ts";

const legendPlaces = { r: "right", tr: "right", b: "bottom", t: "top", l: "left" } as const;
const labelPlaces = { ctr: "center", inEnd: "inside-end", outEnd: "outside-end" } as const;

/** The content of a chart part. Its types are named as the file names its plots: "barChart", "pie3DChart". */
export function readChart(space: Found, theme: Theme): ChartMeta | undefined {
  const chart = firstChild(space, "chart");
  const area = firstChild(chart, "plotArea");
  if (!area) return undefined;
  const plots = elementsOf(area).filter(({ name }) => name.endsWith("Chart"));
  const series = plots.flatMap(plot => childrenNamed(plot, "ser").map(s => readSeries(s, theme)));
  // Takes the first plot that has a value, so in a mixed chart a later plot can supply what the
  // first leaves out.
  const setting = (name: string) => plots.map(plot => val(plot, name)).find(Boolean);
  const title = firstChild(chart, "title");
  const legend = firstChild(chart, "legend");
  // Stays undefined if no line plot says anything, which is kept apart from markers turned off.
  const markers = val(firstChild(area, "lineChart"), "marker");
  // A title element without words takes the name of the only series. With several series, or
  // without a title element, the title stays empty.
  const automaticTitle = title && series.length === 1 ? series[0]?.name : undefined;
  // No legend element means "none", while a legend whose place is missing or unknown goes to the
  // right.
  return {
    chartTypes: [...new Set(plots.map(({ name }) => name))],
    title: titleOf(title) ?? automaticTitle ?? "",
    titleStyle: title && titleStyleOf(title, theme),
    series,
    legend: legend ? (lookup(legendPlaces, val(legend, "legendPos")) ?? "right") : "none",
    barDirection: setting("barDir"),
    grouping: oneOf(setting("grouping"), "clustered", "stacked", "percentStacked", "standard"),
    gapWidthPct: numberIn(setting("gapWidth")),
    holeSizePct: numberIn(setting("holeSize")),
    scatterStyle: setting("scatterStyle"),
    lineMarkers: markers === undefined ? undefined : isTrue(markers),
    ...labelsOf(plots[0]),
    ...axesOf(area, plots[0]),
  };
}

function titleOf(title: Found): string | undefined {
  const source = firstChild(title, "tx");
  // Words typed into the title come first, then the first stored value of the cell it refers to.
  // An empty result becomes undefined so that the automatic title can step in.
  const words = wordsOf(firstChild(source, "rich")) || textContent(descendants(source, "v")[0]);
  return words || undefined;
}

function titleStyleOf(title: XmlElement, theme: Theme): ChartMeta["titleStyle"] {
  // Properties of runs stand before the defaults, so the first find prefers them. Size, weight and
  // colour are looked up separately and may come from different elements.
  const properties = [...descendants(title, "a:rPr"), ...descendants(title, "a:defRPr")];
  // A bold attribute that says off also counts, and ends the search before a default that says on.
  const weighed = properties.find(({ attributes }) => attributes.b !== undefined);
  return {
    size: properties.map(fontSizeOf).find(Boolean),
    bold: weighed && on(weighed, "b"),
    color: properties.map(run => paintOf(run, theme)).find(Boolean),
  };
}

/** What the first series says of its labels holds over what its plot says. */
function labelsOf(plot: Found): Partial<ChartMeta> {
  const labels = firstChild(plot, "ser", "dLbls") ?? firstChild(plot, "dLbls");
  if (!labels) return {};
  const [value, share, category] = ["showVal", "showPercent", "showCatName"].map(name =>
    switchedOn(labels, name),
  );
  // Value, share and category together give "category-value-percent". Share and value without a
  // category give just "percent", and a category alone gives "none".
  const withCategory = value ? "category-value-percent" : "category-percent";
  return {
    dataLabels: share ? (category ? withCategory : "percent") : value ? "value" : "none",
    dataLabelPosition: lookup(labelPlaces, val(labels, "dLblPos")),
    dataLabelFormat: ownFormatOf(labels),
  };
}

function ownFormatOf(element: Found): string | undefined {
  const format = firstChild(element, "numFmt");
  const code = format?.attributes.formatCode;
  // A format linked to the source cells, or "General", is not the chart's own and is reported as
  // undefined.
  return on(format, "sourceLinked") || code === "General" ? undefined : code;
}

function axesOf(area: XmlElement, plot: Found): Partial<ChartMeta> {
  const axes = childrenNamed(area, "catAx", "dateAx", "valAx");
  const ids = childrenNamed(plot, "axId").map(id => id.attributes.val);
  // The order of the plot's axis ids decides, not the kind of axis: the first is the category axis
  // and the second the value axis. This also serves plots with two valAx elements.
  const [categories, values] = ids.map(id => axes.find(axis => val(axis, "axId") === id));
  if (!categories || !values) return {};
  const [category, value] = [axisOf(categories), axisOf(values)];
  // Lying bars have their values along the horizontal axis, so xAxis and yAxis change places
  // below.
  const lying = val(plot, "barDir") === "bar";
  // A value axis that the first plot does not use belongs to another plot. If there are several,
  // the last is taken.
  const second = axes.findLast(axis => axis.name === "valAx" && !ids.includes(val(axis, "axId")));
  // One bound is enough; the other then stays undefined.
  const bounded = value.min !== undefined || value.max !== undefined;
  return {
    axisTitles: { category: category.title ?? null, value: value.title ?? null },
    gridlines: value.majorGridlines,
    valueAxis: bounded ? { min: value.min, max: value.max } : undefined,
    categoryAxisFormat: category.numFmt,
    xAxis: lying ? value : category,
    yAxis: lying ? category : value,
    secondaryYAxis: second && axisOf(second),
  };
}

/**
 * Titles and number formats follow the same rules as those of the chart and its labels. A deleted
 * axis is reported as hidden, and the order "maxMin" as reversed.
 */
function axisOf(axis: XmlElement): ChartAxisMeta {
  return {
    title: titleOf(firstChild(axis, "title")),
    min: numberIn(val(axis, "scaling", "min")),
    max: numberIn(val(axis, "scaling", "max")),
    majorUnit: numberIn(val(axis, "majorUnit")),
    numFmt: ownFormatOf(axis),
    majorGridlines: firstChild(axis, "majorGridlines") !== undefined,
    hidden: switchedOn(axis, "delete"),
    reversed: val(axis, "scaling", "orientation") === "maxMin",
  };
}
