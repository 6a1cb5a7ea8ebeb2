/*
 * Works out the label of each list item by replaying the items in document order and keeping
 * running counters per abstract numbering definition. A label thus depends on the items before it,
 * so a caller has to pass the whole sequence at once. Bullets skip the counters and turn into a
 * readable sign. Lines of a table of contents that are list items go through the same count, mixed
 * in with the real items, and get their label written back as their number.
 */
import { isSymbolFont } from "../../common/fonts/symbol-font.ts";
import { usualBullet } from "../../common/lists/labels.ts";
import { readableSigns, SIGN } from "../../common/told/symbols.ts";
import type { DocxBlock, NumberingDef, NumberingLevel, TocLineDisplay } from "../model/index.ts";
import { attributeIn, elementBlock } from "../xml/raw.ts";
import { lookup, parseStrictInt } from "../xml/values.ts";
import { formatListNumber } from "./number-formats.ts";

export interface ListItem {
  readonly numId: string | undefined;
  readonly ilvl: number;
}

const privateUseBullets: Readonly<Record<string, string>> = {
  "\uF0B7": "•",
  "\uF0A7": "▪",
  "\uF0D8": "➢",
  "\uF076": "❖",
  "\uF0FC": "✓",
  o: "◦",
};

/** No label of a real list comes near this; a forged one could repeat a long number a million times. */
const longestLevelText = 255;

/** The label of each item of a document's lists, given in their order; nothing for an item that has none. */
export function makeListLabels(
  items: readonly ListItem[],
  defs: ReadonlyMap<string, NumberingDef>,
): (string | undefined)[] {
  // Keyed by the abstract definition, so two lists that share one continue each other's count.
  // Each array holds the current number by level.
  const countersByAbstract = new Map<string, number[]>();
  const usedOverrides = new Set<string>();
  const takeOverride = ({ numId, startOverrides }: NumberingDef, ilvl: number) => {
    // A start override counts once per list and level; a second item of that list just counts on.
    const key = `${ilvl} ${numId}`;
    if (usedOverrides.has(key)) return undefined;
    usedOverrides.add(key);
    return startOverrides.get(ilvl);
  };
  return items.map(item => {
    const def = defs.get(item.numId ?? "");
    const ilvl = Math.max(item.ilvl, 0);
    const level = def?.levels.get(ilvl);
    if (!def || !level) return undefined;
    // Returns before the counters are touched, so a bulleted item neither counts nor restarts
    // deeper levels.
    if (level.numFmt === "bullet") return bulletText(level, ilvl);
    const counters = countersByAbstract.get(def.abstractNumId) ?? [];
    countersByAbstract.set(def.abstractNumId, counters);
    for (let above = 0; above < ilvl; above++)
      counters[above] ??= takeOverride(def, above) ?? def.levels.get(above)?.start ?? 1;
    // An override is taken as it stands, while a fresh level begins at start - 1 + 1. With an
    // override of 7, two items become 7 and 8.
    counters[ilvl] = takeOverride(def, ilvl) ?? (counters[ilvl] ?? level.start - 1) + 1;
    // Without a restart value, an item at any higher level clears this one. With restart 2 on
    // level 3, items at levels 0 and 1 clear it and one at level 2 does not; 0 means it runs on.
    for (let below = ilvl + 1; below < counters.length; below++)
      if (ilvl < (def.levels.get(below)?.restart ?? below)) delete counters[below];
    const label = level.lvlText.slice(0, longestLevelText).replace(/%(\d)/g, (_, digit) => {
      const { start = 1, numFmt = "decimal", customFormat } = def.levels.get(digit - 1) ?? {};
      const format = level.inDigits ? "decimal" : numFmt;
      return formatListNumber(counters[digit - 1] ?? start, format, customFormat);
    });
    // An empty label counts as no label, except for the format "none", where the emptiness is
    // meant.
    return label || level.numFmt === "none" ? label : undefined;
  });
}

function bulletText({ font, lvlText }: NumberingLevel, ilvl: number): string {
  const text = isSymbolFont(font)
    ? readableSigns(lvlText, font)
    : (lookup(privateUseBullets, lvlText) ?? lvlText);
  return text && !text.includes(SIGN) && !/[\uE000-\uF8FF]/.test(text) ? text : usualBullet(ilvl);
}

/** Gives those lines of a table of contents that are items of a list their labels as numbers. */
export function labelTocLines(
  blocks: readonly DocxBlock[],
  defs: ReadonlyMap<string, NumberingDef>,
): void {
  // Real items stay in the sequence, because a contents line may share their counters.
  const items = blocks.flatMap(
    ({ list, fieldDisplay, originalXml }): (ListItem & { line?: TocLineDisplay })[] => {
      if (list) return [list];
      if (fieldDisplay?.kind !== "tocLine") return [];
      const numPr = elementBlock(originalXml, "w:numPr");
      const numId = attributeIn(numPr, "w:numId", "w:val");
      const ilvl = parseStrictInt(attributeIn(numPr, "w:ilvl", "w:val")) ?? 0;
      return numId ? [{ numId, ilvl, line: fieldDisplay }] : [];
    },
  );
  if (!items.some(({ line }) => line)) return;
  for (const [i, label] of makeListLabels(items, defs).entries()) {
    const line = items[i]?.line;
    // A bullet from the table is a label but no number, so it is left out.
    if (line && label && !Object.values(privateUseBullets).includes(label)) line.num = label;
  }
}
