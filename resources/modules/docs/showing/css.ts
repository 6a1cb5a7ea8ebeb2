/** The measures and colours of a file in the words of CSS. What a file says never reaches a style unchecked. */
import { fontForWords } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { hexToRgb } from "../../../../main/docx/colors.ts";
import type { DocxBorderSide, StyleSpacing } from "../../../../main/docx/index.ts";
import { familyInStyles } from "../../common/old-fonts.ts";

export type Declarations = Readonly<Record<string, string | number | false | undefined>>;

export const TWIPS_PER_PX = 15;

export function css(declarations: Declarations): string {
  let text = "";
  for (const name in declarations) {
    const value = declarations[name];
    if (value !== undefined && value !== false && !/[;{}]/.test(String(value)))
      text += `${name}:${value};`;
  }
  return text;
}

export const px = (twips: number | undefined) =>
  twips === undefined ? undefined : `${Math.round((twips / TWIPS_PER_PX) * 100) / 100}px`;

export const colourCss = (hex: string | undefined) =>
  hex && /^[\da-f]{6}$/i.test(hex) ? `#${hex}` : undefined;

/** A colour that letters have of their own, and keep on any ground. */
export const letterCss = (hex: string | undefined): Declarations => ({
  color: colourCss(hex),
  "--own-colour": colourCss(hex),
});

/** What letters without a colour of their own are on a ground, so that they can be read. */
export function onGroundCss(hex: string | undefined): Declarations {
  const ground = hexToRgb(hex);
  if (!ground) return {};
  const [red = 0, green = 0, blue = 0] = ground;
  const isDark = (76 * red + 151 * green + 29 * blue) / 256 < 63;
  return { "--automatic": isDark ? "#fff" : "#000" };
}

export function borderCss(side: DocxBorderSide | undefined): string | undefined {
  if (!side || side.style === "none" || side.style === "nil") return undefined;
  const style = /dot/i.test(side.style)
    ? "dotted"
    : /dash/i.test(side.style)
      ? "dashed"
      : side.style === "double"
        ? "double"
        : "solid";
  const width = Math.max(style === "double" ? 3 : 1, Math.round((side.szEighths ?? 4) / 6));
  return `${width}px ${style} ${colourCss(side.color) ?? "#000"}`;
}

/** What "automatic" spacing comes to. */
const AUTO_SPACE = 280;

/** As variables, so that a paragraph takes from its table and from the document what it does not say itself. */
export function spacingCss(spacing: StyleSpacing): Declarations {
  const { lineRawTwips: line, lineRule = "auto" } = spacing;
  return {
    "--before": px(spacing.spaceBeforeAuto ? AUTO_SPACE : spacing.spaceBeforeTwips),
    "--after": px(spacing.spaceAfterAuto ? AUTO_SPACE : spacing.spaceAfterTwips),
    ...(line !== undefined && {
      "--lines": lineRule === "auto" ? line / 240 : 1,
      "--exactly": lineRule === "exact" ? px(line) : "initial",
      "--least": lineRule === "atLeast" ? px(line) : "0px",
    }),
  };
}

/** Fonts that many computers lack, with one of the same widths, and how high a line of each is. */
// biome-ignore format: a table
const families: readonly (readonly [names: RegExp, instead: string, leading: number])[] = [
  [/^calibri/i, "Carlito,sans-serif", 1.2207],
  [/^cambria/i, "Caladea,serif", 1.172],
  [/courier|consolas|mono|console/i, '"Liberation Mono",monospace', 1.133],
  [/^aptos|segoe/i, "Carlito,sans-serif", 1.25],
  [/arial|helvet|sans|tahoma|verdana|gothic|trebuchet/i, '"Liberation Sans",sans-serif', 1.149],
];

export function fontCss(name: string | undefined): Declarations {
  if (!name) return {};
  const [, instead = '"Liberation Serif",serif', leading = 1.149] =
    families.find(([names]) => names.test(name)) ?? [];
  return {
    "font-family": `${familyInStyles(name)},${instead}`,
    "--leading": leading,
    // Some of these fonts have a letter under the soft hyphen.
    hyphens: fontForWords(name) ? "none" : "manual",
  };
}
