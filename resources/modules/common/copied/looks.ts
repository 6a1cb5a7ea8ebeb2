/** What the tags and styles of a piece of HTML say of its words. */
import { hexColor, isTinted } from "../../../../main/common/hex-color.ts";
import { PRESET_COLORS } from "../../../../main/common/preset-colors.ts";
import { sum } from "../../../../main/common/values.ts";
import type { Look } from "./content.ts";

/** What is said so far. Colours stay as they were written until it is known which of them mean something. */
export interface Said extends Omit<Look, "colour" | "highlight"> {
  readonly colour?: string | undefined;
  readonly highlight?: string | undefined;
}

// biome-ignore format: a table
const lookOfTag: Readonly<Record<string, Said>> = {
  B: { bold: true }, STRONG: { bold: true }, TH: { bold: true }, I: { italic: true }, EM: { italic: true },
  U: { underline: true }, S: { strike: true }, STRIKE: { strike: true }, DEL: { strike: true },
  SUP: { height: "superscript" }, SUB: { height: "subscript" }, CODE: { isCode: true }, PRE: { isCode: true },
  MARK: { highlight: "#ffff00" },
};

/** Only words are highlighted: what is behind a block is how its page looks. */
const INLINE = /^(?:SPAN|FONT|MARK|B|STRONG|I|EM|U|S|SUP|SUB|A)$/;
const PROPERTIES = [
  "fontFamily",
  "color",
  "backgroundColor",
  "fontWeight",
  "fontStyle",
  "textDecoration",
  "verticalAlign",
  "textAlign",
] as const;
const names = new Map([...PRESET_COLORS].map(([name, hex]) => [name.toLowerCase(), hex]));
/** The greys with which office programs highlight. */
const OFFICE_GREYS = ["#c0c0c0", "#808080"];

/**
 * Writes on the elements what only a style sheet says of them, as Office's do of most of a text. A page that takes no
 * styles from outside has not read those of the elements either: they are read here.
 */
export function spreadStyles(page: Document): void {
  for (const element of page.querySelectorAll<HTMLElement>("[style]")) {
    const written = element.getAttribute("style") ?? "";
    // A browser drops what it does not know as soon as a style changes.
    element.dataset.style = written;
    if (element.style.length === 0) element.style.cssText = written;
  }
  for (const { textContent } of page.querySelectorAll("style")) {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(textContent);
    for (const rule of [...sheet.cssRules].reverse()) {
      if (!(rule instanceof CSSStyleRule)) continue;
      const said = PROPERTIES.filter(name => rule.style[name]);
      if (said.length === 0) continue;
      for (const { style } of page.querySelectorAll<HTMLElement>(rule.selectorText))
        for (const name of said) style[name] ||= rule.style[name];
    }
  }
}

/** "#rrggbb" of a colour in CSS or of an attribute; nothing for one that cannot be seen, or that is the reader's own. */
export function colourOf(text: string): string | undefined {
  const css = text.trim().toLowerCase();
  const [, hex] = /^#([\da-f]{6}|[\da-f]{3})$/.exec(css) ?? [];
  if (hex) return `#${hex.length === 3 ? hex.replace(/./g, "$&$&") : hex}`;
  const [, channels = ""] = /^rgba?\((.*)\)$/.exec(css) ?? [];
  const [red, green, blue, alpha = 1] = channels.match(/[\d.]+/g)?.map(Number) ?? [];
  if (red !== undefined && green !== undefined && blue !== undefined)
    return alpha > 0.1 ? hexColor([red, green, blue]) : undefined;
  return names.get(css)?.toLowerCase();
}

const channelsOf = (hex: string) => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16));

/** Whether only light letters can be read on it. */
export const isDark = (hex: string): boolean => sum(channelsOf(hex)) < 330;

/** What is said of the words in an element, by itself and by those around it. */
export function saidIn(element: HTMLElement, around: Said): Said {
  const { tagName, style } = element;
  const isHeading = /^H[1-6]$/.test(tagName);
  const isLight = /^(?:normal|[1-5]00)$/.test(style.fontWeight);
  const lines = `${style.textDecoration} ${style.getPropertyValue("--underline")} ${style.getPropertyValue("--strike")}`;
  const colour = style.color || (tagName === "FONT" && element.getAttribute("color"));
  const ground = style.backgroundColor || wordsGround(element);
  const own: Said = {
    ...lookOfTag[tagName],
    ...(style.fontWeight && { bold: !isLight }),
    ...(style.fontStyle && { italic: /italic|oblique/.test(style.fontStyle) }),
    ...(lines.includes("underline") && { underline: true }),
    ...(lines.includes("line-through") && { strike: true }),
    ...(/^su(?:b|per)$/.test(style.verticalAlign) && {
      height: style.verticalAlign === "sub" ? "subscript" : "superscript",
    }),
    // A heading has the colour of its style, here as there.
    ...(colour && !isHeading && { colour }),
    ...(ground && INLINE.test(tagName) && { highlight: ground }),
  };
  return { ...around, ...own };
}

/** Word writes it in a way that browsers cannot read back. */
const wordsGround = (element: HTMLElement) =>
  /(?:^|[;\s])(?:mso-highlight|background):\s*([^;]+)/i.exec(element.dataset.style ?? "")?.[1];

/** The look of words of which that is said. */
export function lookFrom({ colour = "", highlight = "", ...said }: Said): Look {
  const [letters, ground] = [colourOf(colour), colourOf(highlight)];
  const isHighlighted = !!ground && (isTinted(ground) || OFFICE_GREYS.includes(ground));
  const isDark = !!letters && Math.max(...channelsOf(letters)) < 0x60;
  const isLink = !!(said.link || said.slide);
  const hasColour = letters && (isTinted(letters) || (isHighlighted && !isDark));
  const look: Record<string, unknown> = {
    ...said,
    // A link has a look of its own.
    ...(isLink && { underline: undefined }),
    colour: hasColour && !isLink ? letters : undefined,
    highlight: isHighlighted ? ground : undefined,
  };
  return Object.fromEntries(Object.entries(look).filter(([, value]) => value)) as Look;
}

/** Behind a whole cell. The white of a page is none. */
export function fillOf(cell: HTMLElement): string | undefined {
  const fill = colourOf(cell.style.backgroundColor || (cell.getAttribute("bgcolor") ?? ""));
  return fill && Math.min(...channelsOf(fill)) < 0xf8 ? fill : undefined;
}
