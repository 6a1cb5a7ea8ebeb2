/*
 * Builds the XML of a whole chart part from a chart spec. The kind of chart picks one plot element
 * with its axes; a combination, and any kind not listed, is split into up to four groups by
 * columns or lines and by left or right axis. The pieces are joined as strings in the order that
 * the chart schema demands, so moving one of them can make the part invalid.
 */
import { xmlElement } from "../../../common/xml/patch.ts";
import { escapeXmlText } from "../../../common/xml/tags.ts";
import { NAMESPACES, XML_DECLARATION } from "../namespaces.ts";
import { type ChartSpec, plotsOfCombination } from "./chart-spec.ts";
import { seriesXmls, valuesXml } from "./series-xml.ts";

/**
 * Groups and axes refer to each other by these ids, so they must differ within a chart. The third
 * serves two ends: the series axis of 3-D columns, and the hidden category axis of a combination.
 */
const [categoryAxis, valueAxis, thirdAxis, secondaryAxis] = [
  111111111, 222222222, 333333333, 444444444,
];

const CHART_DATA_LABELS = `<c:dLbls>${valuesXml({
  showLegendKey: 0,
  showVal: 1,
  showCatName: 0,
  showSerName: 0,
  showPercent: 0,
  showBubbleSize: 0,
})}</c:dLbls>`;

const views = new Map([
  ["pie3D", { rotX: 30, rotY: 0, rAngAx: 0, perspective: 30 }],
  ["bar3D", { rotX: 15, rotY: 20, rAngAx: 1, perspective: 30 }],
]);

/** A whole chart part. Its data stand in caches only; the cells that it names tell where they would lie in a sheet. */
export function chartSpaceXml(spec: ChartSpec): string {
  const { title, legendPos = "b" } = spec;
  const view = views.get(spec.kind);
  // Without a title autoTitleDeleted is 1, as a chart with a single series could otherwise show
  // that series' name as its title.
  const chart =
    titleXml(title) +
    valuesXml({ autoTitleDeleted: title ? 0 : 1 }) +
    (view ? `<c:view3D>${valuesXml(view)}</c:view3D>` : "") +
    `<c:plotArea><c:layout/>${plotXml(spec)}</c:plotArea>` +
    (legendPos === "none" ? "" : `<c:legend>${valuesXml({ legendPos, overlay: 0 })}</c:legend>`) +
    valuesXml({ plotVisOnly: 1, dispBlanksAs: "gap" });
  const namespaces = { "xmlns:c": NAMESPACES.c, "xmlns:a": NAMESPACES.a, "xmlns:r": NAMESPACES.r };
  return `${XML_DECLARATION.trimEnd()}\n${xmlElement("c:chartSpace", namespaces, `<c:chart>${chart}</c:chart>`)}`;
}

function titleXml(text: string | undefined, rotated = false): string {
  if (!text) return "";
  // Rotation is counted in 60,000ths of a degree, so -5,400,000 is -90 degrees: the text reads
  // upwards along the axis.
  const body = xmlElement("a:bodyPr", rotated ? { rot: -5_400_000, vert: "horz" } : {});
  const rich = `${body}<a:lstStyle/><a:p><a:r><a:t>${escapeXmlText(text)}</a:t></a:r></a:p>`;
  return `<c:title><c:tx><c:rich>${rich}</c:rich></c:tx>${valuesXml({ overlay: 0 })}</c:title>`;
}

function axisXml(
  name: string,
  axId: number,
  axPos: string,
  crossAx: number,
  { content = "", deleted = false, crosses = undefined as string | undefined } = {},
): string {
  const scaling = `<c:scaling>${valuesXml({ orientation: "minMax" })}</c:scaling>`;
  const place = valuesXml({ delete: deleted ? 1 : 0, axPos });
  // Gridlines and title come in as `content`, because the schema wants them between axPos and
  // crossAx.
  return xmlElement(
    name,
    {},
    valuesXml({ axId }) + scaling + place + content + valuesXml({ crossAx, crosses }),
  );
}

/**
 * With `lying` the two axes swap sides, categories to the left and values to the bottom, but keep
 * their ids, so the groups need no change. A scatter chart passes c:valAx as `first`, since its x
 * values are numbers too.
 */
function mainAxesXml(spec: ChartSpec, { lying = false, first = "c:catAx" } = {}): string {
  const grid = spec.gridlines ? "<c:majorGridlines/>" : "";
  return (
    axisXml(first, categoryAxis, lying ? "l" : "b", valueAxis, {
      content: titleXml(spec.catAxisTitle),
    }) +
    axisXml("c:valAx", valueAxis, lying ? "b" : "l", categoryAxis, {
      content: grid + titleXml(spec.valAxisTitle, true),
    })
  );
}

type Values = Parameters<typeof valuesXml>[0];

/** The groups of series of a chart, and its axes. */
function plotXml(spec: ChartSpec): string {
  const all = seriesXmls(spec);
  const lying = spec.barDir === "bar";
  const barDir = lying ? "bar" : "col";
  const gapWidth = spec.gapWidthPct;
  // An empty list of axes marks the pie kinds: their points then vary in colour, and no axis ids
  // are written.
  const group = (
    name: string,
    before: Values,
    after: Values,
    { axes = [categoryAxis, valueAxis], series = all } = {},
  ) =>
    xmlElement(
      name,
      {},
      valuesXml({ ...before, varyColors: axes.length === 0 ? 1 : 0 }) +
        series.join("") +
        (spec.dataLabels ? CHART_DATA_LABELS : "") +
        valuesXml(after) +
        axes.map(axId => valuesXml({ axId })).join(""),
    );
  // Stacked bars pass an overlap of 100, which puts the parts of a stack on top of each other
  // instead of side by side.
  const bars = (grouping: string, overlap?: number) =>
    group("c:barChart", { barDir, grouping }, { gapWidth, overlap }) + mainAxesXml(spec, { lying });
  const { grouping = "standard" } = spec;

  switch (spec.kind) {
    case "bar":
      return bars("clustered");
    case "barStacked":
      return bars("stacked", 100);
    case "barPercentStacked":
      return bars("percentStacked", 100);
    case "line":
      return group("c:lineChart", { grouping }, { marker: 1 }) + mainAxesXml(spec);
    case "area":
      return group("c:areaChart", { grouping }, {}) + mainAxesXml(spec);
    case "radar":
      return group("c:radarChart", { radarStyle: "standard" }, {}) + mainAxesXml(spec);
    case "pie":
      return group("c:pieChart", {}, { firstSliceAng: 0 }, { axes: [] });
    case "pie3D":
      return group("c:pie3DChart", {}, {}, { axes: [] });
    case "doughnut":
      return group("c:doughnutChart", {}, { firstSliceAng: 0, holeSize: 50 }, { axes: [] });
    case "scatter":
      return (
        group("c:scatterChart", { scatterStyle: "lineMarker" }, {}) +
        mainAxesXml(spec, { first: "c:valAx" })
      );
    case "bar3D":
      return (
        group(
          "c:bar3DChart",
          { barDir, grouping: "clustered" },
          { gapWidth, shape: "box" },
          { axes: [categoryAxis, valueAxis, thirdAxis] },
        ) +
        mainAxesXml(spec, { lying }) +
        axisXml("c:serAx", thirdAxis, "b", valueAxis)
      );
  }
  // Reached by comboBarLine and by every kind that the switch does not name; for the latter all
  // plots are columns. Three series of a combination without plots of their own give two columns
  // on the left and a line on the right.
  const plots = plotsOfCombination(spec);
  // Only one kind takes the grouping of the spec: columns if there are any, else lines. The other
  // kind falls back to its plain form.
  const [mainKind = "bar"] = ["bar", "line"].filter(kind => plots.some(plot => plot.kind === kind));
  const combined = (kind: "bar" | "line", onRight: boolean) => {
    const series = all.filter(
      (_, k) => plots[k]?.kind === kind && Boolean(plots[k].secondaryAxis) === onRight,
    );
    // Undefined axes let the default of `group` apply, which is the main pair.
    const own = { axes: onRight ? [thirdAxis, secondaryAxis] : undefined, series };
    const stacking = kind === mainKind ? spec.grouping : undefined;
    if (series.length === 0) return "";
    if (kind === "line")
      return group("c:lineChart", { grouping: stacking ?? "standard" }, { marker: 1 }, own);
    // The pattern ignores case, so it finds "percentStacked" as well as "stacked".
    const overlap = /stacked/i.test(stacking ?? "") ? 100 : undefined;
    const columns = { barDir: "col", grouping: stacking ?? "clustered" };
    return group("c:barChart", columns, { gapWidth, overlap }, own);
  };
  const onLeft = combined("bar", false) + combined("line", false);
  const onRight = combined("bar", true) + combined("line", true);
  if (!onRight) return onLeft + mainAxesXml(spec);
  // A group on the right needs a pair of axes of its own. Its value axis crosses at the maximum
  // and so stands at the far side, while its category axis is marked deleted, so the categories
  // are not shown twice.
  return (
    onLeft +
    onRight +
    mainAxesXml(spec) +
    axisXml("c:valAx", secondaryAxis, "r", thirdAxis, { crosses: "max" }) +
    axisXml("c:catAx", thirdAxis, "b", secondaryAxis, { deleted: true })
  );
}
