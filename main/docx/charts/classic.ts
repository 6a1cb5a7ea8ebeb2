/*
 * Reads a parsed classic chart into the model. The first chart group of the plot area gives the
 * kind and the settings, and its series give names, values, colours and categories. Points come
 * out of the caches saved in the chart, so no workbook is opened. A chart in which no series has
 * values gives undefined.
 */
import type { DocxChart, DocxChartSeries, DocxThemeColors } from "../model/index.ts";
import {
  attributesOf,
  childrenNamed,
  collectElements,
  elementsOf,
  firstChild,
  type Maybe,
  textContent,
  type XmlElement,
} from "../xml/nodes.ts";
import { defined, flag, isTrue, lookup, numberOf, oneOf } from "../xml/values.ts";
import { readChartPalette, readPointColors, readSolidFillColor } from "./colors.ts";
import { cacheOf, mostSeries, readChartStrings, toNumbers } from "./points.ts";

/**
 * A group that is not listed, such as a radar chart, is still read, with the kind "other".
 */
const CHART_KIND_BY_TAG: Readonly<Record<string, DocxChart["kind"]>> = {
  "c:barChart": "bar",
  "c:bar3DChart": "bar",
  "c:lineChart": "line",
  "c:line3DChart": "line",
  "c:pieChart": "pie",
  "c:pie3DChart": "pie",
  "c:doughnutChart": "pie",
  "c:areaChart": "area",
  "c:area3DChart": "area",
  "c:scatterChart": "scatter",
  "c:bubbleChart": "bubble",
};

/**
 * Stands for an automatic title without text; readClassicChart compares with it to put the name of
 * a single series there instead.
 */
const defaultTitle = "Chart Title";

/** A `c:chartSpace`. Of a chart that combines several kinds, the first is read. */
export function readClassicChart(
  space: XmlElement,
  partPath: string,
  theme: DocxThemeColors | null,
): DocxChart | undefined {
  const chart = firstChild(space, "c:chart");
  // The suffix passes over the layout and the axes, which are children of the plot area too.
  const group = elementsOf(firstChild(chart, "c:plotArea")).find(({ name }) =>
    name.endsWith("Chart"),
  );
  const kind = lookup(CHART_KIND_BY_TAG, group?.name) ?? "other";
  const setting = (name: string) => attributesOf(group, name).val;
  // Left empty for other kinds, so that neither pattern below matches them. "lineMarker" matches
  // both: joined points with markers.
  const scatterStyle = kind === "scatter" ? (setting("c:scatterStyle") ?? "marker") : "";
  // The limit counts series before the empty ones are dropped. Each element is kept beside its
  // series because the categories are read from it later.
  const read = childrenNamed(group, "c:ser")
    .slice(0, mostSeries)
    .map(element => ({
      element,
      series: readSeries(element, theme, kind, /line|smooth/i.test(scatterStyle)),
    }))
    .filter(({ series }) => series.values.length > 0);
  if (read.length === 0) return undefined;
  const title = readChartTitle(chart);
  // The first series that has categories supplies them for the whole chart.
  return defined<DocxChart>({
    partPath,
    kind,
    horizontal: flag(kind === "bar" && setting("c:barDir") === "bar"),
    grouping:
      oneOf(kind, "bar", "area") && oneOf(setting("c:grouping"), "stacked", "percentStacked"),
    markers: flag(kind === "line" ? setting("c:marker") === "1" : /marker/i.test(scatterStyle)),
    title: (title === defaultTitle && read.length === 1 && read[0]?.series.name) || title,
    categories:
      read
        .values()
        .map(({ element }) => readCategories(element))
        .find(list => list.length > 0) ?? [],
    series: read.map(({ series }) => series),
    palette: readChartPalette(space, theme),
  });
}

function readSeries(
  series: XmlElement,
  theme: DocxThemeColors | null,
  kind: DocxChart["kind"],
  joined: boolean,
): DocxChartSeries {
  const numbers = (source: Maybe) => toNumbers(readChartStrings(source));
  // A list without a single number is left out: x values that are words serve only as categories.
  const ofPoints = (name: string) => {
    const list = oneOf(kind, "scatter", "bubble") ? numbers(firstChild(series, name)) : [];
    return list.some(value => value !== null) ? list : undefined;
  };
  const name = firstChild(series, "c:tx");
  // A name is either written straight into c:tx or kept in the cache of a cell reference, of which
  // the first point is taken.
  const written = firstChild(name, "c:v");
  return defined<DocxChartSeries>({
    name: written ? textContent(written) : (readChartStrings(name)[0] ?? undefined),
    values: numbers(firstChild(series, "c:val") ?? firstChild(series, "c:yVal")),
    color: readSolidFillColor(series, theme),
    pointColors: readPointColors(series, theme),
    xValues: ofPoints("c:xVal"),
    sizes: ofPoints("c:bubbleSize"),
    line: flag(joined && !firstChild(series, "c:spPr", "a:ln", "a:noFill")),
  });
}

function readCategories(series: XmlElement): string[] {
  const source = firstChild(series, "c:cat") ?? firstChild(series, "c:xVal");
  const labels = readChartStrings(source).map(label => label ?? "");
  // "[Red]" and quoted words are no parts of a date.
  const format = textContent(firstChild(cacheOf(source), "c:formatCode")).replace(
    /\[[^[\]]*\]|"[^"]*"|\\./g,
    "",
  );
  // An "m" alone does not make a date, since it can also mean minutes.
  if (/[yd]/i.test(format)) return labels.map(label => serialDateText(label) ?? label);
  if (source?.name !== "c:xVal") return labels;
  // Only x values are rounded, to four places: 1.234567 becomes "1.2346". Labels that are no
  // numbers stay as they are.
  return labels.map(label => {
    const number = label ? numberOf(label) : undefined;
    return number === undefined ? label : String(Math.round(number * 1e4) / 1e4);
  });
}

/** A count of days as a spreadsheet keeps a date, written month/day/year. */
function serialDateText(text: string): string | undefined {
  const days = numberOf(text) ?? 0;
  // Text that is no number counts as 0 and ends here. The upper limit falls early in 2119; larger
  // numbers keep their own text.
  if (days <= 0 || days > 80_000) return undefined;
  // Date.UTC carries surplus days into later months and years: December 30, 1899 plus 45000 days
  // is 3/15/2023. Reading it back in UTC keeps the local time zone from shifting the day.
  const date = new Date(Date.UTC(1899, 11, 30 + Math.round(days)));
  return `${date.getUTCMonth() + 1}/${date.getUTCDate()}/${date.getUTCFullYear()}`;
}

export function joinedTexts(parent: Maybe, name: string): string {
  return collectElements(parent, name).map(textContent).join("");
}

function readChartTitle(chart: Maybe): string | undefined {
  const title = firstChild(chart, "c:title");
  const removed = firstChild(chart, "c:autoTitleDeleted");
  // The element without a val counts as true, and then a title without text gives nothing.
  const automatic = removed && isTrue(removed.attributes.val ?? "1") ? undefined : defaultTitle;
  return title && (joinedTexts(title, "a:t") || joinedTexts(title, "c:v") || automatic);
}
