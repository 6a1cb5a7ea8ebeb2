/** The words of charts that have a colour of their own: a theme changes the ground under them, and not their part. */
import { childXml, editElements, elementXml, ownAttribute } from "../../../common/xml/patch.ts";
import { parseXml } from "../../../common/xml/tree.ts";
import type { Color, SlideModel } from "../../model/index.ts";
import type { PptxArchive } from "../../reader/index.ts";
import { inheritedContext } from "../../reader/slide/inherited-context.ts";
import { resolveColor } from "../../reader/theme/color.ts";
import type { Ground } from "../../render/grounds.ts";
import { targetPartOf } from "../package/relationships.ts";
import { fillXml } from "../paint/fill.ts";
import { withTextFill } from "../text/patch-runs.ts";
import { chooseWordColors, contrastOf, type PlacedColors, type Seen } from "./word-colors.ts";

/** Under this contrast with the chart's ground, words stand on something else, as on a column. */
const ON_GROUND = 1.5;

const textProperties = ["a:defRPr", "a:rPr"];

/** The parts of a slide's charts, each with the id of its element. */
export function chartPartsOf(
  archive: PptxArchive,
  slide: SlideModel,
): [id: string, path: string][] {
  return slide.elements.flatMap(({ type, id, anchor }): [string, string][] => {
    const link = type === "chart" ? elementXml(anchor.originalXml, "c:chart") : undefined;
    const rel = archive.readRels(slide.path).get(ownAttribute(link, "r:id") ?? "");
    const path = rel && targetPartOf(slide.path, rel);
    return path ? [[id, path]] : [];
  });
}

/** The words of a slide's charts by the path of their part, in the order of the file. */
export function chartWordsOf(
  archive: PptxArchive,
  slide: SlideModel,
  grounds: ReadonlyMap<string, Ground>,
): Map<string, Seen[]> {
  const found = new Map<string, Seen[]>();
  for (const [id, path] of chartPartsOf(archive, slide)) {
    if (!grounds.has(id)) continue;
    const chain = archive.resolveSlideChain(slide.path);
    const { theme } = inheritedContext(archive, chain, slide.bodySuffix);
    const words: Seen[] = [];
    editTexts(archive.readText(path) ?? "", properties => {
      const fill = childXml(properties, "a:solidFill");
      const color = fill && resolveColor(parseXml(fill), theme);
      words.push({ color: color ?? "", grounds: [grounds.get(id)] });
      return properties;
    });
    found.set(path, words);
  }
  return found;
}

/** The colours that words of a chart need now, by their places. */
export function chooseChartColors(
  before: readonly Seen[] | undefined,
  words: readonly Seen[],
  theme: readonly Color[],
): PlacedColors {
  const changed = words.map((now, text) => {
    return { now, was: before?.[text] ?? now, isMarked: false, text };
  });
  const chosen = chooseWordColors(changed, theme);
  const needed = changed.flatMap(({ now, was }, place): [number, Color][] => {
    const [color, ground] = [chosen[place], was.grounds[0]];
    if (!now.color || !ground || !color || color === now.color) return [];
    return contrastOf(was.color, ground) >= ON_GROUND ? [[place, color]] : [];
  });
  return Object.fromEntries(needed);
}

/** Gives words of a chart their colours. */
export function paintChart(archive: PptxArchive, path: string, colors: PlacedColors): void {
  let place = 0;
  const painted = editTexts(archive.readText(path) ?? "", properties => {
    const color = colors[place++];
    return color ? withTextFill(properties, fillXml(color)) : properties;
  });
  archive.writeText(path, painted);
}

const editTexts = (xml: string, edit: (properties: string) => string): string =>
  textProperties.reduce((text, name) => editElements(text, name, edit), xml);
