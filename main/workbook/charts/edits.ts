/*
 * Applies the properties of one edit to the XML text of a chart part and returns the new text.
 * applyChartPartEdit fixes the order of the steps, which matters because a later step sees the
 * plot, series and grouping that earlier ones left. The setters below it find their element
 * through editChart or editInPlotArea, put one child in its place among its siblings, and throw a
 * ChartPatchError when the chart lacks what they need. An error therefore ends the whole edit, and
 * no half-changed text is returned.
 */
import {
  childXml,
  editChildren,
  editElements,
  elementXml,
  nameOf,
  replaceContent,
} from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import { ChartPatchError } from "../errors.ts";
import { withChartPrefixes } from "../package/namespaces.ts";
import type { ChartPartEdit } from "../records/object-edits.ts";
import type { LegendPlace } from "../records/shared.ts";
import { convertChartType } from "./conversion.ts";
import { setDataLabels, speaksOfLabels, withoutForeignPositions } from "./labels.ts";
import {
  basicPlots,
  editChart,
  editInPlotArea,
  requireSeries,
  setChild,
  stackablePlots,
} from "./parts.ts";
import { byIndex, group, leaf, legendXml, titleXml } from "./pieces.ts";
import {
  replaceChartSeries,
  rewriteChartSeries,
  setPieExplosion,
  setPointColors,
  setPointExplosions,
  setSeriesColor,
} from "./series.ts";

/** A chart part with the given properties changed, each on the result of the one before. */
export function applyChartPartEdit(chartXml: string, edit: ChartPartEdit): string {
  // The lookups that follow search for names with the `c:` prefix, so a part that uses a default
  // namespace has to be brought to that form first.
  let xml = withChartPrefixes(chartXml);
  // The type comes first so that the other properties meet the new plot: a line chart turned into
  // columns can take a gap width in the same edit.
  if (edit.chartType) xml = convertChartType(xml, edit.chartType);
  if (edit.title !== undefined) xml = setChartTitle(xml, edit.title);
  // Colours come after this step, so their indexes refer to the new series.
  if (edit.seriesSet) xml = replaceChartSeries(xml, edit.seriesSet);
  for (const [position, color] of byIndex(edit.seriesColors))
    xml = setSeriesColor(xml, position, color);
  for (const [position, colors] of byIndex(edit.pointColors))
    xml = setPointColors(xml, position, colors);
  if (edit.legend) xml = setChartLegend(xml, edit.legend);
  // The grouping decides which positions labels may have, so it comes before them.
  if (edit.grouping) xml = setChartGrouping(xml, edit.grouping);
  if (speaksOfLabels(edit)) xml = setChartLabels(xml, edit);
  // Undefined leaves the title alone, whereas null removes it.
  if (edit.axisTitles?.category !== undefined)
    xml = setAxisTitle(xml, "category", edit.axisTitles.category);
  if (edit.axisTitles?.value !== undefined) xml = setAxisTitle(xml, "value", edit.axisTitles.value);
  if (edit.gridlines !== undefined) xml = setValueGridlines(xml, edit.gridlines);
  if (edit.valueAxis) xml = setValueAxisBounds(xml, edit.valueAxis);
  // Compared with undefined because 0 is a width to be set, not a missing one.
  if (edit.gapWidthPct !== undefined) xml = setGapWidth(xml, edit.gapWidthPct);
  if (edit.holeSizePct !== undefined) xml = setHoleSize(xml, edit.holeSizePct);
  if (edit.explosionPct !== undefined) xml = setPieExplosion(xml, edit.explosionPct);
  if (edit.pointExplosions) xml = setPointExplosions(xml, edit.pointExplosions);
  return (edit.series ?? []).reduce(rewriteChartSeries, xml);
}

/** A title that has text keeps its runs and their formats; the first takes the new text. */
function setChartTitle(xml: string, text: string): string {
  return editChart(xml, "Chart part has no c:chart element.", chart => {
    const old = childXml(chart, "c:title");
    // With the runs `Sales ` and `total`, the new text goes into the first and the second is
    // emptied but kept. A title without text runs is replaced as a whole.
    const title =
      old && elementXml(old, "a:t")
        ? editElements(old, "a:t", (run, i) =>
            replaceContent(run, i === 0 ? escapeXmlText(text) : ""),
          )
        : titleXml(text);
    const titled = setChild(chart, "chart", "title", title);
    // A 1 left from a deleted title would contradict the new one, so it becomes 0. Only a chart
    // that had a title and lacked this element goes on without it.
    return old && !childXml(chart, "c:autoTitleDeleted")
      ? titled
      : setChild(titled, "chart", "autoTitleDeleted", leaf("autoTitleDeleted", 0));
  });
}

function setChartLegend(xml: string, place: LegendPlace): string {
  return editChart(xml, "Chart part has no plot area.", chart =>
    setChild(chart, "chart", "legend", legendXml(place)),
  );
}

function setChartLabels(xml: string, edit: ChartPartEdit): string {
  return editInPlotArea(xml, basicPlots, "This chart type does not support data labels.", plot => {
    // Removing labels needs no series, so `none` passes even for an empty plot.
    if (edit.dataLabels !== "none") requireSeries(plot, "This chart has no series to label.");
    return setDataLabels(plot, edit);
  });
}

function setChartGrouping(xml: string, grouping: NonNullable<ChartPartEdit["grouping"]>): string {
  const sideBySide = grouping === "clustered";
  return editInPlotArea(
    xml,
    stackablePlots,
    "Only bar, line, and area charts support stacking.",
    plot => {
      // Lines and areas have no clustered grouping; their form without stacking is called
      // standard.
      if (nameOf(plot) !== "c:barChart")
        return setChild(
          plot,
          "plot",
          "grouping",
          leaf("grouping", sideBySide ? "standard" : grouping),
        );
      // The overlap belongs before the axis ids, so a plot with neither gives no place to put it.
      if (!childXml(plot, ["c:overlap", "c:axId"]))
        throw new ChartPatchError("Chart has no axes for a stacking edit.");
      // The grouping has to be in the plot before the positions are filtered, since stacked bars
      // no longer admit outEnd. An overlap of 100 puts the bars of a stack in one column; -27
      // leaves a gap between neighbours.
      const grouped = setChild(plot, "plot", "grouping", leaf("grouping", grouping));
      return withoutForeignPositions(
        setChild(grouped, "plot", "overlap", leaf("overlap", sideBySide ? -27 : 100)),
      );
    },
  );
}

function editAxis(
  xml: string,
  axis: "category" | "value",
  change: (axisXml: string) => string,
): string {
  // Categories may lie on a date axis instead, which is tried when there is no catAx.
  const name = axis === "value" ? "c:valAx" : elementXml(xml, "c:catAx") ? "c:catAx" : "c:dateAx";
  return editInPlotArea(xml, name, `Chart has no ${axis} axis.`, change);
}

function setAxisChild(axis: string, name: string, element: string): string {
  // A new child is placed by these neighbours; a removal passes an empty text and needs neither.
  if (element && !childXml(axis, ["c:axPos", "c:delete"]))
    throw new ChartPatchError("Chart axis is missing its position element.");
  return setChild(axis, "axis", name, element);
}

function setAxisTitle(xml: string, axis: "category" | "value", text: string | null): string {
  return editAxis(xml, axis, old =>
    setAxisChild(old, "title", text === null ? "" : titleXml(text)),
  );
}

function setValueGridlines(xml: string, on: boolean): string {
  // Gridlines that are already there are put back as they were, so switching them on again keeps
  // their format.
  return editAxis(xml, "value", axis =>
    setAxisChild(
      axis,
      "majorGridlines",
      on ? (childXml(axis, "c:majorGridlines") ?? group("majorGridlines")) : "",
    ),
  );
}

function setValueAxisBounds(xml: string, bounds: NonNullable<ChartPartEdit["valueAxis"]>): string {
  // A bound has three states: undefined keeps it, a number sets it and null removes it. After min
  // 1 and max 2.5, an edit with min null leaves only the maximum.
  const setBound = (scaling: string, name: "max" | "min") =>
    bounds[name] === undefined
      ? scaling
      : setChild(scaling, "scaling", name, leaf(name, bounds[name] ?? undefined));
  return editAxis(xml, "value", axis => {
    if (!childXml(axis, "c:scaling"))
      throw new ChartPatchError("Chart value axis has no scaling element.");
    return editChildren(axis, "c:scaling", scaling => setBound(setBound(scaling, "max"), "min"));
  });
}

function setGapWidth(xml: string, percent: number): string {
  return editInPlotArea(xml, "c:barChart", "Only bar charts have a gap width.", plot => {
    requireSeries(plot);
    return setChild(plot, "plot", "gapWidth", leaf("gapWidth", percent));
  });
}

function setHoleSize(xml: string, percent: number): string {
  return editInPlotArea(xml, "c:doughnutChart", "Only doughnut charts have a hole size.", plot =>
    setChild(plot, "plot", "holeSize", leaf("holeSize", percent)),
  );
}
