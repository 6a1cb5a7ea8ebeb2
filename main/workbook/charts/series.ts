/*
 * Patches the `c:ser` elements in a chart's XML and hands back new text, keeping no state between
 * calls. A series is reached either by its place among those of all plots, through `editSeries`,
 * or as the first one of a pie or doughnut plot, through `patchFirstPieSeries`. Both paths meet in
 * `editPoint` when single points change. Replacing the whole set works on one plot instead and
 * builds each series anew, carrying over only whether its lines were curved. A series without the
 * structure that an edit needs raises a `ChartPatchError`.
 */
import {
  childSpans,
  childXml,
  childXmls,
  contentOf,
  editChildren,
  editElements,
  elementSpans,
  elementXml,
  nameOf,
  putChild,
  sliceOf,
  splice,
} from "../../common/xml/patch.ts";
import { ChartPatchError } from "../errors.ts";
import { changeChild, insertChild } from "../package/elements.ts";
import type { SeriesEdit, SeriesSetEntry } from "../records/object-edits.ts";
import {
  basicPlots,
  childValue,
  editInPlotArea,
  editOnlyPlot,
  orders,
  requireSeries,
  roundPlots,
  setChild,
} from "./parts.ts";
import {
  byIndex,
  fillXml,
  group,
  leaf,
  lineXml,
  numberData,
  seriesDataXml,
  seriesNameXml,
  smoothXml,
  textData,
} from "./pieces.ts";

const refusals = {
  unknown: "This chart type does not support series replacement.",
  combo: "Combo charts cannot have their series replaced.",
  unsupported: (plot: string) => `Replacing series on a ${plot} is not supported.`,
};

/** A chart with these series in the place of all it had. */
export function replaceChartSeries(xml: string, entries: readonly SeriesSetEntry[]): string {
  return editOnlyPlot(xml, [...basicPlots, "c:radarChart", "c:scatterChart"], refusals, plot => {
    requireSeries(plot);
    const scatter = nameOf(plot) === "c:scatterChart";
    // Lines and scatter series show their color on the stroke, so it goes into `a:ln`; other plots
    // get a solid fill.
    const paint = scatter || /line|radar/.test(nameOf(plot)) ? lineXml : fillXml;
    // Read before the old series go, and matched by place: the third new series is curved if the
    // third old one was. Places beyond the old count give undefined, which `smoothXml` writes as
    // 0.
    const isCurve = childXmls(plot, "c:ser").map(one => childValue(one, "smooth") === "1");
    const series = entries.map((entry, i) =>
      group(
        "ser",
        leaf("idx", i),
        leaf("order", i),
        seriesNameXml(entry.name),
        entry.color && group("spPr", paint(entry.color)),
        seriesDataXml(entry, scatter),
        /line|scatter/.test(nameOf(plot)) && smoothXml(isCurve[i]),
      ),
    );
    // All new series take the place of the first old one and the others become empty text, so what
    // stands around them in the plot keeps its order.
    return editChildren(plot, "c:ser", (_, i) => (i === 0 ? series.join("") : ""));
  });
}

/** Edits a series by its place among the series of all plots. */
function editSeries(xml: string, position: number, change: (series: string) => string): string {
  // Checked first, because the edit below would otherwise match nothing and return the chart
  // unchanged without a word.
  if (!elementSpans(xml, "c:ser")[position])
    throw new ChartPatchError(`Chart has no series with index ${position}.`);
  return editElements(xml, "c:ser", (series, i) => (i === position ? change(series) : series));
}

/**
 * Needs the element itself, `c:tx` or `c:order` to be there already, as proof that the series has
 * a head to place the new child behind.
 */
function setAfterOrder(series: string, name: string, element: string): string {
  if (!childXml(series, [`c:${name}`, "c:tx", "c:order"]))
    throw new ChartPatchError("Chart series is missing idx/order structure.");
  return setChild(series, "series", name, element);
}

export function setSeriesColor(xml: string, position: number, color: string): string {
  return editSeries(xml, position, series =>
    setAfterOrder(series, "spPr", group("spPr", fillXml(color), lineXml(color))),
  );
}

/** Edits a data point of a series, which is made among the others when it is missing. */
function editPoint(series: string, index: number, change: (point: string) => string): string {
  const indexOf = (span: { start: number; end: number }) =>
    Number(childValue(sliceOf(series, span), "idx"));
  // Relies on points standing in ascending `idx`. With points 1 and 4, index 4 edits the second,
  // index 3 is put before it, and index 6 finds none and goes behind the last.
  const next = childSpans(series, "c:dPt").find(span => indexOf(span) >= index);
  if (next && indexOf(next) === index) return splice(series, next, change(sliceOf(series, next)));
  if (!childXml(series, ["c:dPt", "c:dLbls", "c:cat", "c:val", "c:xVal", "c:yVal"]))
    throw new ChartPatchError("Chart series has no data element to anchor a point.");
  // `change` gets a new point that already has its `idx`, so callers treat new and old points
  // alike.
  const point = change(group("dPt", leaf("idx", index), leaf("bubble3D", 0)));
  return next
    ? splice(series, { start: next.start, end: next.start }, point)
    : insertChild(series, point, orders.series);
}

/**
 * The order of children in a shape's properties; names in an inner list are alternatives that
 * share one place.
 */
const shapeOrder = [
  "a:xfrm",
  ["a:custGeom", "a:prstGeom"],
  ["a:noFill", "a:solidFill", "a:gradFill", "a:pattFill", "a:blipFill", "a:grpFill"],
  "a:ln",
  ["a:effectLst", "a:effectDag"],
  "a:scene3d",
  "a:sp3d",
  "a:extLst",
];

/** Fills single points of a series; their outlines stay. */
export function setPointColors(
  xml: string,
  position: number,
  colors: Record<string, string>,
): string {
  // Works inside the point's existing `c:spPr`, or an empty one when there is none, so that
  // properties other than the fill survive.
  const fill = (point: string, color: string) =>
    changeChild(point, "c:spPr", orders.point, shape =>
      putChild(shape, fillXml(color), shapeOrder),
    );
  // Each step gets the text that the previous one returned, since an insertion moves the offsets
  // of everything behind it.
  return editSeries(xml, position, series =>
    byIndex(colors).reduce(
      (result, [index, color]) => editPoint(result, index, point => fill(point, color)),
      series,
    ),
  );
}

function patchFirstPieSeries(
  xml: string,
  feature: string,
  change: (series: string) => string,
): string {
  return editInPlotArea(
    xml,
    roundPlots,
    `Only pie and doughnut charts support ${feature}.`,
    plot => {
      requireSeries(plot);
      return editChildren(plot, "c:ser", (series, i) => (i === 0 ? change(series) : series));
    },
  );
}

export function setPieExplosion(xml: string, percent: number): string {
  return patchFirstPieSeries(xml, "explosion", series =>
    setChild(series, "series", "explosion", leaf("explosion", percent)),
  );
}

export function setPointExplosions(xml: string, percents: Record<string, number>): string {
  const explode = (series: string, [index, percent]: [number, number]) =>
    editPoint(series, index, point =>
      setChild(point, "point", "explosion", leaf("explosion", percent)),
    );
  return patchFirstPieSeries(xml, "per-slice explosion", series =>
    byIndex(percents).reduce(explode, series),
  );
}

/**
 * Blank text is ruled out by itself because `Number("")` is 0 and would pass as finite.
 */
const isNumber = (text: string) => text.trim() !== "" && Number.isFinite(Number(text));
/**
 * The format code is left escaped as it was read, since `numberData` puts it into the XML as it
 * is.
 */
const formatOf = (data = "") => contentOf(elementXml(data, "c:formatCode") ?? "") || "General";

/** Gives a series a new name or new data. Data without a reference is no longer linked to cells. */
export function rewriteChartSeries(
  xml: string,
  { index, name, nameRef, categories, categoriesRef, values, valuesRef }: SeriesEdit,
): string {
  return editSeries(xml, index, old => {
    // The name goes in first, and the data edits below build on that result, so one call can
    // change both.
    let series = name === undefined ? old : setAfterOrder(old, "tx", seriesNameXml(name, nameRef));
    if (!categories && !values) return series;
    const oldValues = childXml(series, ["c:val", "c:yVal"]);
    if (!oldValues) throw new ChartPatchError("Chart series has no value element.");
    const scatter = nameOf(oldValues) === "c:yVal";
    const set = (element: string, data: string) =>
      setChild(series, "series", element, group(element, data));
    if (categories && scatter) {
      // Text that is no number becomes its zero-based position: "5", "x", "7" give 5, 1, 7.
      const x = categories.map((text, i) => (isNumber(text) ? Number(text) : i));
      series = set("xVal", numberData(x, categoriesRef, "General"));
    } else if (categories)
      series = set("cat", categoryData(childXml(series, "c:cat"), categories, categoriesRef));
    // The number format comes from the old values, so new ones keep showing as, say, percentages.
    return values
      ? set(scatter ? "yVal" : "val", numberData(values, valuesRef, formatOf(oldValues)))
      : series;
  });
}

/** Categories that were numbers, such as dates, stay numbers with their format as long as they can. */
function categoryData(old: string | undefined, texts: readonly string[], ref?: string): string {
  // The length is tested because `every` is true for an empty list. A single text that is no
  // number turns the whole list into text, and the old format is dropped.
  const numeric =
    childXml(old, ["c:numRef", "c:numLit"]) && texts.length > 0 && texts.every(isNumber);
  return numeric ? numberData(texts.map(Number), ref, formatOf(old)) : textData(texts, ref);
}
