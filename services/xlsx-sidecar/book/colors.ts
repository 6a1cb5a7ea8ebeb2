import { clamp } from "../../../main/common/values.ts";
import { firstChild } from "../../../main/common/xml/tree.ts";
import {
  hexToRgb,
  hslToRgb,
  rgbToHex,
  rgbToHsl,
} from "../../../main/deck/reader/theme/color-math.ts";
import type { Theme } from "../../../main/deck/reader/theme/theme.ts";
import { type Found, listOf, numberIn, wholeIn } from "../package/xml.ts";

/** What the colours and fonts of a workbook refer to. */
export interface Palette {
  /** With the usual colours where the workbook's own theme lacks them. */
  readonly theme: Theme;
  readonly indexed: readonly (string | undefined)[];
}

/** The theme's colours in the order in which cell formats count them, as they are in a workbook without a theme. */
const usualTheme = {
  lt1: "#FFFFFF",
  dk1: "#000000",
  lt2: "#E7E6E6",
  dk2: "#44546A",
  accent1: "#4472C4",
  accent2: "#ED7D31",
  accent3: "#A5A5A5",
  accent4: "#FFC000",
  accent5: "#5B9BD5",
  accent6: "#70AD47",
  hlink: "#0563C1",
  folHlink: "#954F72",
};
export const themeSlots = Object.keys(usualTheme);

const usualIndexed = `000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF
  000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF
  800000 008000 000080 808000 800080 008080 C0C0C0 808080
  9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF
  000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF
  00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99
  3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696
  003366 339966 003300 333300 993300 993366 333399 333333`.split(/\s+/);

function fromArgb(digits: string | undefined): string | undefined {
  const rgb = /[\da-f]{6}$/i.exec(digits ?? "")?.[0];
  return rgb && `#${rgb.toUpperCase()}`;
}

export function readPalette(theme: Theme | undefined, stylesheet: Found): Palette {
  const own = listOf(firstChild(stylesheet, "colors"), "indexedColors");
  return {
    theme: { ...theme, colors: { ...usualTheme, ...theme?.colors } },
    indexed: usualIndexed.map((usual, i) => fromArgb(own[i]?.attributes.rgb ?? usual)),
  };
}

/** A colour moved towards white by a tint above 0, towards black by one below. */
function tinted(color: string | undefined, tint: number | undefined): string | undefined {
  if (!color || !tint) return color;
  const [h, s, l] = rgbToHsl(hexToRgb(color));
  return rgbToHex(hslToRgb([h, s, clamp(l + tint * (tint < 0 ? l : 1 - l), 0, 1)]));
}

export const themeColor = (palette: Palette, slot: number, tint?: number) =>
  tinted(palette.theme.colors[themeSlots[slot] ?? ""], tint);

/** The slot of the theme that a colour element names, and its tint. */
export function themeReference(element: Found): { slot?: number; tint?: number } {
  const slot = wholeIn(element?.attributes.theme);
  return slot === undefined ? {} : { slot, tint: numberIn(element?.attributes.tint, -1, 1) };
}

/** "#RRGGBB" of a colour element; nothing for the automatic colour. */
export function colorOf(element: Found, palette: Palette): string | undefined {
  const { theme, rgb, indexed, tint } = element?.attributes ?? {};
  const base =
    themeColor(palette, wholeIn(theme) ?? -1) ??
    fromArgb(rgb) ??
    palette.indexed[wholeIn(indexed) ?? -1];
  return tinted(base, numberIn(tint, -1, 1));
}
