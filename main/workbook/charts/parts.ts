import {
  childSpans,
  childXml,
  editChildren,
  editElement,
  elementXml,
  nameOf,
  ownAttribute,
  sliceOf,
  splice,
} from "../../common/xml/patch.ts";
import { ChartPatchError } from "../errors.ts";
import { changeChild } from "../package/elements.ts";

const order = (names: string) => names.split(" ").map(name => `c:${name}`);

/** The children of a chart's elements in the order of the standard; one list serves all kinds of plot, series and axis. */
export const orders = {
  chart: order(
    "title autoTitleDeleted pivotFmts view3D floor sideWall backWall plotArea legend plotVisOnly dispBlanksAs showDLblsOverMax extLst",
  ),
  plot: order(
    "barDir radarStyle scatterStyle grouping varyColors ser dLbls dropLines hiLowLines upDownBars gapWidth gapDepth overlap serLines marker smooth shape firstSliceAng holeSize axId extLst",
  ),
  series: order(
    "idx order tx spPr invertIfNegative pictureOptions marker explosion dPt dLbls trendline errBars cat xVal val yVal smooth shape bubbleSize bubble3D extLst",
  ),
  point: order("idx invertIfNegative marker bubble3D explosion spPr pictureOptions extLst"),
  labels: order(
    "dLbl numFmt spPr txPr dLblPos showLegendKey showVal showCatName showSerName showPercent showBubbleSize separator showLeaderLines leaderLines extLst",
  ),
  axis: order(
    "axId scaling delete axPos majorGridlines minorGridlines title numFmt majorTickMark minorTickMark tickLblPos spPr txPr crossAx",
  ),
  scaling: order("logBase orientation max min extLst"),
};

export const stackablePlots = order("barChart lineChart areaChart");
export const roundPlots = order("pieChart doughnutChart");
export const basicPlots = [...stackablePlots, ...roundPlots];
const knownPlots = [
  ...basicPlots,
  ...order("scatterChart radarChart bar3DChart line3DChart area3DChart pie3DChart"),
];

/** The `val` of a child. */
export const childValue = (xml: string, name: string) =>
  ownAttribute(childXml(xml, `c:${name}`), "val");

/** An element in which another takes the place of the child of a name; an empty text removes that child. */
export function setChild(
  xml: string,
  kind: keyof typeof orders,
  name: string,
  element: string,
): string {
  return changeChild(xml, `c:${name}`, orders[kind], () => element);
}

/** Edits the first plot or axis of some kinds; fails with a message when the chart has none. */
export function editInPlotArea(
  chart: string,
  names: string | readonly string[],
  missing: string,
  change: (xml: string) => string,
): string {
  const [span] = childSpans(elementXml(chart, "c:plotArea") ?? "", names);
  if (!span) throw new ChartPatchError(missing);
  return editElement(chart, "c:plotArea", area => splice(area, span, change(sliceOf(area, span))));
}

/** The plots of a chart; a combination has several. */
function plotNames(chart: string): string[] {
  return childSpans(elementXml(chart, "c:plotArea") ?? "")
    .map(({ name }) => name)
    .filter(name => name.endsWith("Chart"));
}

/** Edits the plot of a chart that has just one, of a kind that is supported. */
export function editOnlyPlot(
  chart: string,
  supported: readonly string[],
  refusals: { unknown: string; combo: string; unsupported: (plot: string) => string },
  change: (plot: string) => string,
): string {
  return editInPlotArea(chart, knownPlots, refusals.unknown, plot => {
    if (plotNames(chart).length > 1) throw new ChartPatchError(refusals.combo);
    if (!supported.includes(nameOf(plot)))
      throw new ChartPatchError(refusals.unsupported(nameOf(plot).slice(2)));
    return change(plot);
  });
}

/** Fails for a plot without series. */
export function requireSeries(plot: string, message = "This chart has no series."): void {
  if (!childXml(plot, "c:ser")) throw new ChartPatchError(message);
}

/** Edits the `c:chart` element of a part. */
export function editChart(xml: string, missing: string, change: (chart: string) => string): string {
  if (!childXml(xml, "c:chart")) throw new ChartPatchError(missing);
  return editChildren(xml, "c:chart", change);
}
