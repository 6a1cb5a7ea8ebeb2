/*
 * Turns the XML of one chart series into a record of its names, data, colours and point overrides.
 * The title, categories and values each pass through the same extraction, which yields a
 * reference, a format and a list of points without holes. Labels of an outer category level are
 * then turned into ranges over the inner points.
 */
import {
  childrenNamed,
  firstChild,
  textContent,
  type XmlElement,
} from "../../../main/common/xml/tree.ts";
import type { Theme } from "../../../main/deck/reader/theme/theme.ts";
import type { ChartSeriesMeta } from "../../../main/workbook/records/index.ts";
import { descendants, type Found, numberIn, switchedOn, val, wholeIn } from "../package/xml.ts";
import { lineWidthOf, paintOf } from "./paint.ts";

/**
 * Bounds both the highest index and the declared count, so a file cannot ask for an arbitrarily
 * long list.
 */
const mostPoints = 32_000;
/**
 * A line of 1.5 points becomes 2 pixels.
 */
const pixelsPerPoint = 96 / 72;

/** A series of a chart with the values that the file keeps of it; a gap counts as 0. */
export function readSeries(series: XmlElement, theme: Theme): ChartSeriesMeta {
  const title = firstChild(series, "tx");
  const name = descendants(title, "v").map(textContent).join(" ");
  const categories = dataOf(childrenNamed(series, "cat", "xVal")[0]);
  const values = dataOf(childrenNamed(series, "val", "yVal")[0]);
  const line = firstChild(series, "spPr", "a:ln");
  const width = lineWidthOf(line);
  // A switched-off paint becomes undefined here, so the `??` chain for `color` moves on to the
  // line and then the marker. `lineColor` calls `paintOf` directly and keeps "none".
  const colorOf = (properties: Found) => {
    const paint = paintOf(properties, theme);
    return paint === "none" ? undefined : paint;
  };
  const points = childrenNamed(series, "dPt").map(point => ({
    index: wholeIn(val(point, "idx")) ?? 0,
    color: colorOf(firstChild(point, "spPr")),
    pct: numberIn(val(point, "explosion")),
  }));
  return {
    name,
    nameRef: name ? undefined : dataOf(title).reference,
    categories: categories.points,
    categoriesRef: categories.reference,
    categoryFormat: categories.format,
    categoryGroups: categories.outer && groupsOf(categories.outer),
    values: values.points.map(text => numberIn(text) ?? 0),
    valuesRef: values.reference,
    numberFormat: values.format,
    color:
      colorOf(firstChild(series, "spPr")) ??
      colorOf(line) ??
      colorOf(firstChild(series, "marker", "spPr")),
    lineColor: paintOf(line, theme),
    lineWidth: width && width * pixelsPerPoint,
    smooth: firstChild(series, "smooth") && switchedOn(series, "smooth"),
    marker: val(series, "marker", "symbol"),
    trendline: val(series, "trendline", "trendlineType"),
    explosionPct: numberIn(val(series, "explosion")),
    pointColors: unlessEmpty(points.flatMap(({ index, color }) => (color ? { index, color } : []))),
    pointExplosions: unlessEmpty(points.flatMap(({ index, pct }) => (pct ? { index, pct } : []))),
  };
}

const unlessEmpty = <T>(list: T[]) => (list.length > 0 ? list : undefined);

function dataOf(source: Found) {
  const text = (name: string) => textContent(descendants(source, name)[0]) || undefined;
  const declared = wholeIn(descendants(source, "ptCount")[0]?.attributes.val);
  // With several levels the first holds the innermost labels and the second the outer ones;
  // further levels are not read. Without levels the source itself holds the points.
  const [inner = source, outer] = descendants(source, "lvl");
  const pointsOf = (level: Found) => {
    const points: (string | undefined)[] = [];
    for (const point of descendants(level, "pt")) {
      const index = wholeIn(point.attributes.idx, 0, mostPoints - 1);
      if (index !== undefined) points[index] = textContent(firstChild(point, "v"));
    }
    // Points may be left out of the file: a count of 5 with points at 0 and 2 gives five entries,
    // three of them "".
    const length = Math.max(points.length, Math.min(declared ?? 0, mostPoints));
    return Array.from({ length }, (_, i) => points[i] ?? "");
  };
  const format = text("formatCode");
  return {
    reference: text("f"),
    format: format === "General" ? undefined : format,
    points: pointsOf(inner),
    outer: outer && pointsOf(outer),
  };
}

/** A label of the outer level holds until the next one. */
function groupsOf(labels: readonly string[]): ChartSeriesMeta["categoryGroups"] {
  // ["2023", "", "2024", ""] gives 2023 from 0 to 2 and 2024 from 2 to 4, the end being exclusive.
  // Entries before the first label belong to no group.
  const starts = labels.flatMap((label, start) => (label ? { label, start } : []));
  return starts.map((group, i) => ({ ...group, end: starts[i + 1]?.start ?? labels.length }));
}
