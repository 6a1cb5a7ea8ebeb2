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
import { chooseWordColors, contrastOf, type Seen } from "./word-colors.ts";

/** Under this contrast with the chart's ground, words stand on something else, as on a column. */
const ON_GROUND = 1.5;

const textProperties = ["a:defRPr", "a:rPr"];

/** The words of a slide's charts by the path of their part, in the order of the file. */
export function chartWordsOf(
  archive: PptxArchive,
  slide: SlideModel,
  grounds: ReadonlyMap<string, Ground>,
): Map<string, Seen[]> {
  const found = new Map<string, Seen[]>();
  for (const { id, anchor } of slide.elements) {
    const link = grounds.has(id) ? elementXml(anchor.originalXml, "c:chart") : undefined;
    const rel = archive.readRels(slide.path).get(ownAttribute(link, "r:id") ?? "");
    const path = rel && targetPartOf(slide.path, rel);
    if (!path) continue;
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

/** Whether any words of charts needed another colour. */
export function keepChartsLegible(
  archive: PptxArchive,
  before: ReadonlyMap<string, readonly Seen[]>,
  now: ReadonlyMap<string, readonly Seen[]>,
  theme: readonly Color[],
): boolean {
  let isChanged = false;
  for (const [path, words] of now) {
    const changed = words.map((one, text) => ({
      now: one,
      was: before.get(path)?.[text] ?? one,
      isMarked: false,
      text,
    }));
    const chosen = chooseWordColors(changed, theme);
    let count = 0;
    const painted = editTexts(archive.readText(path) ?? "", properties => {
      const [word, color] = [changed[count], chosen[count++]];
      const ground = word?.was.grounds[0];
      if (!word?.now.color || !ground || !color || color === word.now.color) return properties;
      const stoodOnIt = contrastOf(word.was.color, ground) >= ON_GROUND;
      return stoodOnIt ? withTextFill(properties, fillXml(color)) : properties;
    });
    if (painted === archive.readText(path)) continue;
    archive.writeText(path, painted);
    isChanged = true;
  }
  return isChanged;
}

const editTexts = (xml: string, edit: (properties: string) => string): string =>
  textProperties.reduce((text, name) => editElements(text, name, edit), xml);
