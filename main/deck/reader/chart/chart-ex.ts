/*
 * Turns the XML of an extended chart into the chart model. The chosen series leads by its data id
 * to a data block, and that block becomes parallel lists of labels and sizes in which a point's
 * index is its place. Without a drawable series, a data block or at least one readable size, the
 * result is undefined. Points are paid for before the lists are made, and each list is capped, so
 * a huge count in the XML cannot decide how much memory is taken.
 */
import { clamp } from "../../../common/values.ts";
import {
  childrenNamed,
  elementsOf,
  firstChild,
  textContent,
  tryParseXml,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import type { ChartModel, Color, SunburstData } from "../../model/index.ts";
import type { ReadingBudget } from "../budget.ts";
import type { Theme } from "../theme/theme.ts";
import { defined, integerOf, parseIntOr } from "../values.ts";
import { themePalette } from "./chart-space.ts";
import { mostPoints, payForPoints } from "./data.ts";
import { fillColor, lightTextColor } from "./text.ts";

/** Reads an extended chart part; only funnels and sunbursts are drawn, others give nothing. */
export function parseChartEx(
  xml: string,
  theme: Theme | undefined,
  budget?: ReadingBudget,
): ChartModel | undefined {
  budget?.spendOnXml(xml);
  const space = tryParseXml(xml);
  const chart = firstChild(space, "cx:chart");
  const series = firstChild(chart, "cx:plotArea", "cx:plotAreaRegion", "cx:series");
  const kind = series?.attributes.layoutId;
  if (!series || (kind !== "funnel" && kind !== "sunburst")) return undefined;
  // A series without a data id takes block "0"; when no block has the wanted id, the first one
  // stands in.
  const dataId = firstChild(series, "cx:dataId")?.attributes.val ?? "0";
  const datas = childrenNamed(firstChild(space, "cx:chartData"), "cx:data");
  const data = datas.find(({ attributes }) => attributes.id === dataId) ?? datas[0];
  if (!data || !payForPoints(data, budget)) return undefined;
  const levels = childrenNamed(data, "cx:strDim").flatMap(dimension =>
    childrenNamed(dimension, "cx:lvl").map(readChartExLevel),
  );
  const sizes = readChartExLevel(firstChild(data, "cx:numDim", "cx:lvl")).map(leadingNumber);
  // This also holds for an empty list, so a level that declares 0 points gives no chart.
  if (sizes.every(size => size === null)) return undefined;
  // The gap is written as a share: "0.5" becomes 50 percent below, and a missing, unreadable or
  // negative one becomes undefined.
  const gap = leadingNumber(
    firstChild(chart, "cx:plotArea", "cx:axis", "cx:catScaling")?.attributes.gapWidth ?? "",
  );
  return defined<ChartModel>({
    kind,
    categories: levels[0] ?? [],
    series: [{ values: sizes, dataLabels: false }],
    title: readTitle(firstChild(chart, "cx:title")),
    themePalette: themePalette(theme),
    textColor: lightTextColor(theme),
    ...(kind === "sunburst"
      ? { sunburst: readSunburst(series, levels, sizes, theme) }
      : { gapWidthPct: gap !== null && gap >= 0 ? gap * 100 : undefined }),
  });
}

/**
 * The declared count fixes the length and each point goes to its index: with a count of 2, a point
 * at 9 is dropped and a missing one stays an empty text.
 */
function readChartExLevel(level: XmlElement | undefined): string[] {
  const count = clamp(parseIntOr(level?.attributes.ptCount, 0), 0, mostPoints);
  const texts = new Array<string>(count).fill("");
  for (const point of childrenNamed(level, "cx:pt")) {
    const idx = integerOf(point.attributes.idx) ?? -1;
    if (idx >= 0 && idx < count) texts[idx] = textContent(point);
  }
  return texts;
}

/**
 * Takes the number a text begins with, so "12 kg" gives 12; an empty text gives null, which marks
 * the gaps among the sizes.
 */
function leadingNumber(text: string): number | null {
  const number = Number.parseFloat(text);
  return Number.isFinite(number) ? number : null;
}

function readTitle(title: XmlElement | undefined): string | undefined {
  return title && (collectTexts(firstChild(title, "cx:tx")) || "Chart Title");
}

/** All a:t texts below an element, joined. */
function collectTexts(element: XmlElement | undefined): string {
  return elementsOf(element)
    .map(child => (child.name === "a:t" ? textContent(child) : collectTexts(child)))
    .join("");
}

function readSunburst(
  series: XmlElement,
  levels: string[][],
  sizes: (number | null)[],
  theme: Theme | undefined,
): SunburstData {
  const pointColors: Color[] = [];
  for (const point of childrenNamed(series, "cx:dataPt")) {
    const idx = integerOf(point.attributes.idx) ?? -1;
    const color = fillColor(firstChild(point, "cx:spPr"), theme);
    // The limit keeps a huge index from stretching the list; a single colour at 1 leaves a hole at
    // 0.
    if (idx >= 0 && idx < mostPoints && color !== undefined) pointColors[idx] = color;
  }
  return { levels, sizes, ...(pointColors.length > 0 && { pointColors }) };
}
