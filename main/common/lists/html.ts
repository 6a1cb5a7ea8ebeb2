/** Lists in the HTML that other programs are given. */
import { xmlElement } from "../xml/patch.ts";
import { escapeXmlText } from "../xml/tags.ts";
import { type Numerals, readLabel, usualBullet } from "./labels.ts";

export interface Item {
  /** From 0. */
  readonly level: number;
  readonly label: string;
  /** With which it is counted; absent for a sign. */
  readonly numerals?: Numerals | undefined;
  /** Programs count headings by their styles: one keeps its number as text. */
  readonly isHeading?: boolean;
}

/**
 * Tells our own pages what HTML cannot: of a label that is text, its list, by the level and the numerals of one that
 * counts; and of a list, the dots that are not the usual sign there.
 */
export const TOLD = "data-tavri-item";

interface HtmlList {
  readonly tag: "ul" | "ol";
  readonly attributes: { readonly type?: string | undefined; readonly [TOLD]?: string | undefined };
  readonly number?: number;
}

/** The signs that HTML has, by their names there. */
export const BULLETS = { disc: "•", circle: "◦", square: "▪" } as const;
const numeralTypes = {
  digits: undefined,
  ...{ upperLetter: "A", lowerLetter: "a", upperRoman: "I", lowerRoman: "i" },
} as const;

/** The list that HTML has for an item. There are programs that show a dot before each item of one without signs. */
function listOf({ level, label, numerals, isHeading }: Item): HtmlList | undefined {
  if (isHeading) return undefined;
  if (numerals) {
    const { number, sign } = readLabel(label, numerals) ?? {};
    const attributes = { type: numeralTypes[numerals] };
    return sign === "%." ? { tag: "ol", attributes, number } : undefined;
  }
  const type = Object.entries(BULLETS).find(([, sign]) => sign === label)?.[0];
  if (!type) return undefined;
  if (label === usualBullet(level)) return { tag: "ul", attributes: {} };
  // Some programs draw a much larger dot where its name stands.
  return { tag: "ul", attributes: type === "disc" ? { [TOLD]: type } : { type } };
}

/** What stands before the words of an item as HTML; nothing where its list shows that. */
export const labelHtml = (item: Item): string =>
  listOf(item)
    ? ""
    : xmlElement(
        "span",
        { [TOLD]: [item.level, item.numerals].filter(part => part !== undefined).join(" ") },
        `${escapeXmlText(item.label)} `,
      );

/** Paragraphs within the lists that they are items of. One whose label is text stands within the item above it. */
export function withLists(
  paragraphs: readonly { readonly html: string; readonly item?: Item | undefined }[],
): string {
  const open: { start: string; tag: string; last?: number | undefined; hasItem?: boolean }[] = [];
  let html = "";
  const endTo = (depth: number) => {
    for (const { tag, hasItem } of open.splice(depth).reverse())
      html += `${hasItem ? "</li>" : ""}</${tag}>`;
  };
  for (const { html: paragraph, item } of paragraphs) {
    const list = item && listOf(item);
    if (!item || !list) {
      endTo(item?.level ?? 0);
      html += paragraph;
      continue;
    }
    const { tag, attributes, number } = list;
    const start = xmlElement(tag, attributes);
    endTo(item.level + 1);
    const around = open[item.level];
    if (around?.start !== start || (number && around.last !== number - 1)) endTo(item.level);
    while (open.length < item.level) {
      html += `<${tag}>`;
      open.push({ start: "", tag });
    }
    if (open.length === item.level) {
      const from = number === 1 ? undefined : number;
      html += xmlElement(tag, { ...attributes, start: from }).replace("/>", ">");
      open.push({ start, tag });
    }
    const own = open[item.level] as (typeof open)[number];
    html += `${own.hasItem ? "</li>" : ""}<li>${paragraph}`;
    Object.assign(own, { hasItem: true, last: number });
  }
  endTo(0);
  return html;
}
