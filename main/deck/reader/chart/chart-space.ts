/*
 * Builds one chart model from the XML of an ordinary chart. Plots are first gathered into groups,
 * and the first group decides the chart's kind and the settings that go with it; series, axes,
 * labels, title and frame are then read from the same XML and merged. The secondary axis has to be
 * found before the grouping, since groups are matched against it, and the series have to be read
 * before the categories, shades and title that depend on them. XML that cannot be parsed, a
 * refused number of points, no known plot or no series gives undefined.
 */
import {
  childrenNamed,
  firstChild,
  tryParseXml,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import type { ChartModel, ChartSeries, Color } from "../../model/index.ts";
import type { ReadingBudget } from "../budget.ts";
import { scaleLightness } from "../theme/color-math.ts";
import type { Theme } from "../theme/theme.ts";
import { defined, flag, isFalse } from "../values.ts";
import { isDeleted, readChartAxes } from "./axis.ts";
import { integerValOf, payForPoints, readStringValues, valOf, valueFormatOf } from "./data.ts";
import { type ChartFillReader, readChartFrame, readChartTitle, readLegend } from "./frame.ts";
import { readDataLabels } from "./labels.ts";
import { type PlotGroup, type PlotKind, readCategoryGroups, readPlotSeries } from "./series.ts";

/** Plots that share a chart, by kind; the second name counts only where the first does not occur. */
const combinable: readonly (readonly [kind: PlotKind, name: string, otherwise: string])[] = [
  ["bar", "c:barChart", "c:bar3DChart"],
  ["area", "c:areaChart", "c:area3DChart"],
  ["line", "c:lineChart", "c:line3DChart"],
];

/** Plots that fill a chart alone, in the order in which they are looked for. */
const single: readonly (readonly [kind: PlotKind, name: string])[] = [
  ["pie", "c:pieChart"],
  ["pie", "c:pie3DChart"],
  ["pie", "c:doughnutChart"],
  ["scatter", "c:scatterChart"],
  ["scatter", "c:bubbleChart"],
  ["radar", "c:radarChart"],
];

/** Reads a chart part; nothing when it holds no chart that can be drawn. */
export function parseChartSpace(
  xml: string,
  theme: Theme | undefined,
  readFill?: ChartFillReader,
  budget?: ReadingBudget,
): ChartModel | undefined {
  budget?.spendOnXml(xml);
  const space = tryParseXml(xml);
  const chart = firstChild(space, "c:chart");
  const plotArea = firstChild(chart, "c:plotArea");
  // Points are paid for before any series is read, and a refusal drops the whole chart instead of
  // some of its series.
  if (!space || !chart || !plotArea || !payForPoints(plotArea, budget)) return undefined;
  const secondary = secondaryAxisOf(plotArea);
  const groups = plotGroups(plotArea, secondary);
  // Groups come as bars, areas, lines and stock lines whatever their order in the XML, so a chart
  // of lines and bars is of kind bar.
  const [main] = groups;
  if (!main) return undefined;
  const isCombination = groups.length > 1;
  const read = groups.flatMap(group => readPlotSeries(group, isCombination, theme));
  const series = read.map(({ series }) => series);
  if (series.length === 0) return undefined;

  const palette = themePalette(theme);
  // A right-hand axis counts as a second one just when plots are combined; a lone plot may have
  // its one value axis on that side.
  const axes = readChartAxes(
    plotArea,
    main.kind === "scatter",
    isCombination ? secondary : undefined,
    theme,
  );
  // Each plot stands before its own series, because the order decides whose labels are considered
  // first.
  const labelled = groups.flatMap(({ plot }) => [plot, ...childrenNamed(plot, "c:ser")]);
  const elements = read.map(({ element }) => element);
  // The axis of such a plot counts shares, while the labels show the values themselves.
  const showsShares = valOf(main.plot, "c:grouping") === "percentStacked";
  // A value of 26 under such an axis in "0%" would otherwise be labelled 2600%, so the format of
  // the first series' own values is used.
  const labelFormat = showsShares ? valueFormatOf(elements[0]) : axes.valAxis?.numFmt;
  return defined<ChartModel>({
    kind: main.kind,
    categories: readCategories(elements, series),
    categoryGroups: elements.map(readCategoryGroups).find(found => found.length > 0),
    series: shadeByStyle(series, chartStyleOf(space), palette),
    ...readKindSettings(main, plotArea),
    ...readThreeD(chart, plotArea),
    ...readLegend(chart),
    ...readChartFrame(space, plotArea, theme, readFill),
    themePalette: palette,
    ...readChartTitle(chart, series, theme),
    ...readDataLabels(labelled, labelFormat),
    ...axes,
  });
}

/** The value axis on the right, if it shows. */
function secondaryAxisOf(plotArea: XmlElement): XmlElement | undefined {
  return childrenNamed(plotArea, "c:valAx").find(
    axis => valOf(axis, "c:axPos") === "r" && !isDeleted(axis),
  );
}

/** All bars, areas, lines and stock lines of a chart, or else its one other plot. */
function plotGroups(plotArea: XmlElement, secondary: XmlElement | undefined): PlotGroup[] {
  // The second name is tried kind by kind, so flat bars and 3-D lines can share a chart, while 3-D
  // bars beside flat ones are left out.
  const groups: PlotGroup[] = combinable.flatMap(([kind, name, otherwise]) => {
    const plots = childrenNamed(plotArea, name);
    const found = plots.length > 0 ? plots : childrenNamed(plotArea, otherwise);
    return found.map(plot => ({ kind, plot }));
  });
  for (const plot of childrenNamed(plotArea, "c:stockChart"))
    groups.push({ kind: "line", plot, isStock: true });
  if (groups.length > 1) {
    // The test for undefined below matters when no right-hand axis shows: without it, a c:axId
    // that lacks a val would count as a match.
    const axis = valOf(secondary, "c:axId");
    return groups.map(group => ({
      ...group,
      secondaryAxis:
        axis !== undefined &&
        childrenNamed(group.plot, "c:axId").some(({ attributes }) => attributes.val === axis),
    }));
  }
  if (groups.length === 1) return groups;
  for (const [kind, name] of single) {
    const plot = firstChild(plotArea, name);
    if (plot) return [{ kind, plot }];
  }
  return [];
}

/** The labels of the first series that has any; without labels, one empty text for each point. */
function readCategories(elements: readonly XmlElement[], series: readonly ChartSeries[]): string[] {
  for (const element of elements) {
    const labels = readStringValues(firstChild(element, "c:cat"));
    if (labels.length > 0) return labels;
  }
  const longest = series.reduce((most, { values }) => Math.max(most, values.length), 0);
  return new Array<string>(longest).fill("");
}

/** The theme's accent colours, when it has all six. */
export function themePalette(theme: Theme | undefined): Color[] | undefined {
  // A missing accent adds nothing to the list, so a single gap leaves 5 entries and the whole
  // palette is undefined; an index into a palette therefore names the same accent in each theme.
  const accents = [1, 2, 3, 4, 5, 6].flatMap(i => theme?.colors[`accent${i}`] ?? []);
  return accents.length === 6 ? accents : undefined;
}

/** The number of a chart's style; newer programs write it beside one of their own. */
function chartStyleOf(space: XmlElement): number | undefined {
  const older = firstChild(space, "mc:AlternateContent", "mc:Fallback");
  return integerValOf(space, "c:style") ?? integerValOf(older, "c:style");
}

/** How light the series of a one-colour chart style are, from the first to the last. */
const CHART_STYLE_SHADE_STEPS = [0.77, 0.93, 1.44, 1.92] as const;

/** Series without colours of their own in the shades of the accent that the chart's style names, if it names one. */
function shadeByStyle(
  series: ChartSeries[],
  style: number | undefined,
  palette: readonly Color[] | undefined,
): ChartSeries[] {
  // Styles repeat in eights, and the last six of each eight name an accent: style 3 gives index 0,
  // style 8 gives 5, style 11 gives 0 again. Styles 1 and 2 and a missing style give a negative
  // index, which finds no colour.
  const base = palette?.[(((style ?? 0) - 1) % 8) - 2];
  if (base === undefined || series.some(({ color }) => color !== undefined)) return series;
  return series.map((one, i) => {
    // Spreads the series evenly over places 0 to 3, so three series stand at 0, 1.5 and 3. A
    // single one gets the accent at factor 1, which also avoids a division by 0.
    const place = series.length === 1 ? undefined : (3 * i) / (series.length - 1);
    return { ...one, color: scaleLightness(base, place === undefined ? 1 : shadeAt(place)) };
  });
}

/**
 * Interpolates between neighbouring steps: place 1.5 gives 0.93 + (1.44 - 0.93) * 0.5 = 1.185.
 * Capping the step at 2 lets place 3 end at 1.92 without reading past the table.
 */
function shadeAt(place: number): number {
  const step = Math.min(Math.floor(place), 2) as 0 | 1 | 2;
  const from = CHART_STYLE_SHADE_STEPS[step];
  const to = CHART_STYLE_SHADE_STEPS[(step + 1) as 1 | 2 | 3];
  return from + (to - from) * (place - step);
}

/** The settings that only charts of one kind have. */
function readKindSettings({ kind, plot }: PlotGroup, plotArea: XmlElement): Partial<ChartModel> {
  // Looked up in the whole plot area, because with bars beside a stock plot the bars are the main
  // plot.
  const stock = firstChild(plotArea, "c:stockChart");
  return {
    ...((kind === "bar" || kind === "area" || kind === "line") && {
      grouping: valOf(plot, "c:grouping"),
    }),
    ...(kind === "bar" && readBarSettings(plot)),
    ...(kind === "pie" && readPieSettings(plot, plotArea)),
    ...(kind === "scatter" && readScatterSettings(plot)),
    ...(kind === "radar" && { radarStyle: radarStyleOf(valOf(plot, "c:radarStyle")) }),
    stock: stock && readStock(stock),
  };
}

/**
 * A missing overlap stays undefined, while one that is present but unreadable counts as 0.
 */
function readBarSettings(plot: XmlElement): Partial<ChartModel> {
  return {
    barDir: valOf(plot, "c:barDir") === "bar" ? "bar" : "col",
    gapWidthPct: integerValOf(plot, "c:gapWidth") ?? 150,
    overlapPct:
      valOf(plot, "c:overlap") === undefined ? undefined : (integerValOf(plot, "c:overlap") ?? 0),
  };
}

/**
 * Missing and unreadable differ here too: a doughnut without c:holeSize gets 50, one with an
 * unreadable size gets 0. For varyColors just an explicit false is passed on; true and missing
 * both become undefined.
 */
function readPieSettings(plot: XmlElement, plotArea: XmlElement): Partial<ChartModel> {
  const hole = valOf(plot, "c:holeSize");
  const usualHole = firstChild(plotArea, "c:doughnutChart") ? 50 : 0;
  const angle = valOf(plot, "c:firstSliceAng");
  return {
    holePct: hole === undefined ? usualHole : (integerValOf(plot, "c:holeSize") ?? 0),
    firstSliceAngDeg:
      angle === undefined ? undefined : (integerValOf(plot, "c:firstSliceAng") ?? 0),
    varyColors: isFalse(valOf(plot, "c:varyColors")) ? false : undefined,
  };
}

function readScatterSettings(plot: XmlElement): Partial<ChartModel> {
  const scale = integerValOf(plot, "c:bubbleScale") ?? 0;
  return {
    scatterStyle: valOf(plot, "c:scatterStyle"),
    bubbleScale: scale > 0 ? scale : undefined,
    bubbleSizeIsWidth: flag(valOf(plot, "c:sizeRepresents") === "w"),
  };
}

function radarStyleOf(style: string | undefined): NonNullable<ChartModel["radarStyle"]> {
  return style === "filled" || style === "marker" ? style : "standard";
}

/**
 * Both flags record the mere presence of an element; a negative gap is dropped like a missing one.
 */
function readStock(stock: XmlElement): NonNullable<ChartModel["stock"]> {
  const bars = firstChild(stock, "c:upDownBars");
  const gap = integerValOf(bars, "c:gapWidth");
  return defined({
    hiLowLines: firstChild(stock, "c:hiLowLines") !== undefined,
    upDownBars: bars !== undefined,
    gapWidthPct: gap !== undefined && gap >= 0 ? gap : undefined,
  });
}

function readThreeD(chart: XmlElement, plotArea: XmlElement): Partial<ChartModel> {
  const names = ["c:bar3DChart", "c:area3DChart", "c:line3DChart", "c:pie3DChart"];
  if (childrenNamed(plotArea, ...names).length === 0) return {};
  const view = firstChild(chart, "c:view3D");
  const bars = firstChild(plotArea, "c:bar3DChart");
  const areas = firstChild(plotArea, "c:area3DChart");
  const depthAxis = firstChild(plotArea, "c:serAx");
  // Without a depth axis there are no labels along it, just as with a deleted axis or the label
  // position "none".
  const serAxLabels =
    depthAxis !== undefined && !isDeleted(depthAxis) && valOf(depthAxis, "c:tickLblPos") !== "none";
  const rotX = integerValOf(view, "c:rotX");
  // Bars and areas get 15 and 20 degrees where the XML gives no angle, while rotXDeg passes the
  // angle on as read, undefined included.
  const turned = { rotX: rotX ?? 15, rotY: integerValOf(view, "c:rotY") ?? 20 };
  return {
    pseudo3D: true,
    rotXDeg: rotX,
    bar3D: bars && {
      ...turned,
      depthPct: integerValOf(view, "c:depthPercent") ?? 100,
      rAngAx: valOf(view, "c:rAngAx") !== "0",
      gapDepthPct: integerValOf(bars, "c:gapDepth") ?? 150,
      serAxLabels,
    },
    area3D: areas && {
      ...turned,
      gapDepthPct: integerValOf(areas, "c:gapDepth") ?? 150,
      serAxLabels,
    },
  };
}
