/*
 * Reads the series of one plot element into the model, together with their colours, lines,
 * markers, labels and single-point settings. readPlotSeries takes the values first and drops a
 * series without them; readSeries then combines what the series, its line, its marker and its plot
 * say. The kind of the plot decides which source elements are read and whether the line or the
 * fill gives the colour. Each result stays paired with its XML element, which is also what
 * readCategoryGroups takes to find the outer category labels.
 */
import { EMU_PER_POINT } from "../../../common/units.ts";
import {
  childrenNamed,
  firstChild,
  textContent,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import {
  type CategoryGroup,
  type ChartSeries,
  type Color,
  UNSEEN_SERIES,
} from "../../model/index.ts";
import type { Theme } from "../theme/theme.ts";
import { defined, flag, parseIntOr, withContent } from "../values.ts";
import {
  integerValOf,
  readCachePoints,
  readNumberValues,
  readStringValues,
  valOf,
} from "./data.ts";
import { dashOf, fillColor, lineOf, widthOf } from "./text.ts";

/** The kinds that a plot of a chart part can have. */
export type PlotKind = "bar" | "area" | "line" | "pie" | "scatter" | "radar";

/** One plot element of a chart, such as a c:barChart, and how its series take part in the chart. */
export interface PlotGroup {
  /**
   * "scatter" also covers plots with bubble sizes; readSeries tells them apart by the sizes it
   * finds.
   */
  readonly kind: PlotKind;
  readonly plot: XmlElement;
  /**
   * Gives a line series markers even when it names no symbol, unless the symbol is "none".
   */
  readonly isStock?: boolean;
  readonly secondaryAxis?: boolean;
}

/** The series of a plot that hold values, in document order, each beside its element. */
export function readPlotSeries(
  group: PlotGroup,
  isCombination: boolean,
  theme: Theme | undefined,
): { readonly element: XmlElement; readonly series: ChartSeries }[] {
  return childrenNamed(group.plot, "c:ser").flatMap(element => {
    const values = readNumberValues(firstChild(element, isScatter(group) ? "c:yVal" : "c:val"));
    // Only a source without any points is dropped. A cache that claims three points and holds none
    // gives three nulls, and its series stays.
    if (values.length === 0) return [];
    return { element, series: readSeries(element, values, group, isCombination, theme) };
  });
}

const isScatter = ({ kind }: PlotGroup) => kind === "scatter";

function readSeries(
  element: XmlElement,
  values: (number | null)[],
  group: PlotGroup,
  isCombination: boolean,
  theme: Theme | undefined,
): ChartSeries {
  const { kind } = group;
  const numbers = (source: string) => {
    // Outside scatter plots these sources are not read, so xValues and bubbleSizes stay undefined
    // there. An empty list also becomes undefined, which matters below, where bubbleSizes is
    // tested for truth.
    const read = isScatter(group) ? readNumberValues(firstChild(element, source)) : [];
    return read.length > 0 ? read : undefined;
  };
  const bubbleSizes = numbers("c:bubbleSize");
  const drawsLines = kind === "line" || kind === "scatter" || kind === "radar";
  // Matters only if neither fill nor outline gives a colour: such a bar or area gets
  // UNSEEN_SERIES, so that it is not mistaken for one that leaves its colour open.
  const isUnfilled =
    (kind === "bar" || kind === "area") && firstChild(element, "c:spPr", "a:noFill");
  const line = lineOf(element);
  const marker = firstChild(element, "c:marker");
  // Points without a joining line, for line and scatter plots only. Their colour is then looked up
  // in the marker first, and a marker without a symbol counts as "auto", so the points still show.
  const unjoined =
    drawsLines && !bubbleSizes && kind !== "radar" && firstChild(line, "a:noFill") !== undefined;
  const width = widthOf(line);
  // For the whole series 0 equals no setting, but readPoints keeps a 0 that a single point sets.
  const explosion = integerValOf(element, "c:explosion") ?? 0;
  return defined<ChartSeries>({
    values,
    name: readStringValues(firstChild(element, "c:tx"))[0],
    color:
      (unjoined ? fillColor(firstChild(marker, "c:spPr"), theme) : undefined) ??
      seriesColorOf(element, theme, drawsLines && !bubbleSizes) ??
      (isUnfilled ? UNSEEN_SERIES : undefined),
    plotKind:
      isCombination && (kind === "bar" || kind === "area" || kind === "line") ? kind : undefined,
    paletteIdx: integerValOf(element, "c:idx"),
    secondaryAxis: flag(group.secondaryAxis),
    fromStock: flag(group.isStock),
    xValues: numbers("c:xVal"),
    bubbleSizes,
    smooth: flag(valOf(element, "c:smooth") === "1"),
    pointLabels: readPointLabels(element),
    dash: dashOf(line),
    lineWidthPt: width && width / EMU_PER_POINT,
    unjoined: flag(unjoined),
    dataLabels: showsValues(
      withContent(firstChild(element, "c:dLbls")) ?? firstChild(group.plot, "c:dLbls"),
    ),
    marker: hasMarkers(valOf(marker, "c:symbol") ?? (unjoined ? "auto" : undefined), group),
    explosionPct: explosion > 0 ? explosion : undefined,
    ...readPoints(element, values.length, theme),
  });
}

function seriesColorOf(
  element: XmlElement,
  theme: Theme | undefined,
  preferLine: boolean,
): Color | undefined {
  // The other source is the fallback: a line series with only a shape fill takes that, and a bar
  // with only an outline takes the outline's colour.
  const line = fillColor(lineOf(element), theme);
  const fill = fillColor(firstChild(element, "c:spPr"), theme);
  return preferLine ? (line ?? fill) : (fill ?? line);
}

/** Lines carry markers only when they name one, but for stock charts; other kinds leave it to their style. */
function hasMarkers(symbol: string | undefined, { kind, isStock }: PlotGroup): boolean | undefined {
  // False is a definite answer for line plots; the undefined below means that the file does not
  // say.
  if (kind === "line") return (isStock || symbol !== undefined) && symbol !== "none";
  const named = (kind === "scatter" || kind === "radar") && symbol !== undefined;
  return named ? symbol !== "none" : undefined;
}

function showsValues(labels: XmlElement | undefined): boolean {
  if (!labels || valOf(labels, "c:delete") === "1") return false;
  return valOf(labels, "c:showVal") === "1" || valOf(labels, "c:showPercent") === "1";
}

function extensionsOf(element: XmlElement | undefined): XmlElement[] {
  return childrenNamed(firstChild(element, "c:extLst"), "c:ext");
}

/** Labels taken from a range of cells, when the series' labels show them. */
function readPointLabels(element: XmlElement): string[] | undefined {
  const shown = extensionsOf(firstChild(element, "c:dLbls")).some(
    extension => valOf(extension, "c15:showDataLabelsRange") === "1",
  );
  if (!shown) return undefined;
  // The switch sits in the extensions of c:dLbls, the texts in those of the series itself. The
  // first extension that holds a cache is used.
  const cache = extensionsOf(element)
    .map(extension => firstChild(extension, "c15:datalabelsRange", "c15:dlblRangeCache"))
    .find(found => found !== undefined);
  // Gaps become empty texts so that each label keeps its point's place; a range with nothing but
  // blanks counts as none.
  const labels = readCachePoints(cache).map(text => text ?? "");
  return labels.some(label => label !== "") ? labels : undefined;
}

/** The colours and distances that single points set, at the points' places. */
function readPoints(
  element: XmlElement,
  count: number,
  theme: Theme | undefined,
): Pick<ChartSeries, "pointColors" | "pointExplosionPct"> {
  const pointColors: Color[] = [];
  const pointExplosionPct: number[] = [];
  for (const point of childrenNamed(element, "c:dPt")) {
    const idx = integerValOf(point, "c:idx");
    // An index outside the values would stretch the arrays past the series, so it is skipped.
    if (idx === undefined || idx < 0 || idx >= count) continue;
    const color = fillColor(firstChild(point, "c:spPr"), theme);
    const explosion = integerValOf(point, "c:explosion");
    // The arrays can have holes: if only point 2 has a colour, the length is 3 and places 0 and 1
    // are unset. A later c:dPt with the same index overwrites an earlier one.
    if (color !== undefined) pointColors[idx] = color;
    if (explosion !== undefined) pointExplosionPct[idx] = explosion;
  }
  return {
    pointColors: pointColors.length > 0 ? pointColors : undefined,
    pointExplosionPct: pointExplosionPct.length > 0 ? pointExplosionPct : undefined,
  };
}

/** The outer labels of a series' categories, when they have two levels. */
export function readCategoryGroups(element: XmlElement): CategoryGroup[] {
  const cache = firstChild(element, "c:cat", "c:multiLvlStrRef", "c:multiLvlStrCache");
  // Level 0 holds the inner labels that readStringValues returns, so level 1 is the outer one;
  // further levels are ignored. Outer points at idx 0 and 3 give groups starting at categories 0
  // and 3.
  return childrenNamed(childrenNamed(cache, "c:lvl")[1], "c:pt")
    .map(point => ({
      label: textContent(firstChild(point, "c:v")),
      start: parseIntOr(point.attributes.idx, 0),
    }))
    .sort((a, b) => a.start - b.start);
}
