/*
 * Reads the newer chart parts, which keep their data apart from their series. The data blocks are
 * read first into a map by id, then each series fetches its block through cx:dataId. The result
 * has the same model as a classic chart, but without colours or a palette.
 */
import type { DocxChart } from "../model/index.ts";
import {
  attributesOf,
  childrenNamed,
  elementsOf,
  firstChild,
  type Maybe,
  textContent,
  type XmlElement,
} from "../xml/nodes.ts";
import { defined, lookup, notEmpty } from "../xml/values.ts";
import { joinedTexts } from "./classic.ts";
import { mostSeries, placePoints, toNumbers } from "./points.ts";

const CHARTEX_KIND_BY_LAYOUT: Readonly<Record<string, DocxChart["kind"]>> = {
  clusteredColumn: "bar",
  boxWhisker: "bar",
  waterfall: "bar",
  funnel: "bar",
  paretoLine: "line",
  sunburst: "pie",
  treemap: "pie",
};

/** A `cx:chartSpace`, the newer kinds of chart, as the classic kind that is most like it. */
export function readChartExPart(space: XmlElement, partPath: string): DocxChart | undefined {
  const container =
    firstChild(space, "cx:chartData") ??
    elementsOf(space).find(child => firstChild(child, "cx:data"));
  // The limit applies to data blocks here; a series that points to one beyond it finds no data and
  // is dropped.
  const dataById = new Map(
    childrenNamed(container, "cx:data")
      .slice(0, mostSeries)
      .map(data => [data.attributes.id ?? "", readData(data)]),
  );
  const chart = firstChild(space, "cx:chart");
  const elements = childrenNamed(
    firstChild(chart, "cx:plotArea", "cx:plotAreaRegion"),
    "cx:series",
  );
  // Several series may name the same block, and each then gets its values.
  const read = elements.flatMap(series => {
    const data = dataById.get(attributesOf(series, "cx:dataId").val ?? "");
    const name = notEmpty(textContent(firstChild(series, "cx:tx", "cx:txData", "cx:v")));
    return data?.values.length ? [{ ...data, name }] : [];
  });
  if (read.length === 0) return undefined;
  // The kind comes from the first series with a listed layout, even if that series had no values
  // and was dropped.
  return defined<DocxChart>({
    partPath,
    kind:
      elements
        .map(({ attributes }) => lookup(CHARTEX_KIND_BY_LAYOUT, attributes.layoutId))
        .find(Boolean) ?? "other",
    title: notEmpty(joinedTexts(firstChild(chart, "cx:title"), "a:t")),
    categories: read.find(({ categories }) => categories.length > 0)?.categories ?? [],
    series: read.map(({ name, values }) => defined({ name, values })),
  });
}

function readData(data: XmlElement) {
  const dimension = (name: string) => pointsOf(childrenNamed(data, name).at(-1));
  return {
    categories: dimension("cx:strDim").map(label => label ?? ""),
    values: toNumbers(dimension("cx:numDim")),
  };
}

/**
 * Only the first cx:lvl is read, so categories of several levels lose the others. A single point
 * with idx 1 and text "b" gives [null, "b"].
 */
function pointsOf(dimension: Maybe): (string | null)[] {
  return placePoints(
    childrenNamed(firstChild(dimension, "cx:lvl"), "cx:pt").map(
      point => [point.attributes.idx, textContent(point)] as const,
    ),
  );
}
