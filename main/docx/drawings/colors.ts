/** The colours of drawings, and of text that is filled like one. What cannot be resolved is nothing. */
import { average, changeHsl, hexToRgb, type Rgb, rgbToHex, shade, tint } from "../colors.ts";
import type { DocxThemeColors } from "../model/index.ts";
import { SCHEME_COLOR_SLOTS, slotColor } from "../parts/theme.ts";
import { attributesOf, childrenNamed, firstChild, type Maybe } from "../xml/nodes.ts";
import { clamp, ifSet, integerOf, lookup, notNegative } from "../xml/values.ts";

type Theme = DocxThemeColors | null;

/**
 * A preset name outside this table stays unresolved.
 */
const DRAWING_PRESET_COLORS: Readonly<Record<string, string>> = {
  black: "000000",
  white: "FFFFFF",
  red: "FF0000",
  green: "008000",
  blue: "0000FF",
  yellow: "FFFF00",
  cyan: "00FFFF",
  magenta: "FF00FF",
  gray: "808080",
};

/** The colour that an element such as `a:solidFill` holds. */
export function fillColorHex(holder: Maybe, theme: Theme): string | undefined {
  return ifSet(resolveDrawingColor(holder, theme), rgbToHex);
}

/** One colour for the gradient that an element holds. */
export function averageGradientColor(holder: Maybe, theme: Theme): string | undefined {
  // Where each stop lies is not read. Stops of 000000 and FFFFFF give 808080.
  const stops = childrenNamed(firstChild(holder, "a:gradFill", "a:gsLst"), "a:gs");
  return averageHex(stops.map(stop => resolveDrawingColor(stop, theme)));
}

/** The colour of a run's `w14:textFill`. */
export function textFillColor(rPr: Maybe, theme: Theme): string | undefined {
  const fill = firstChild(rPr, "w14:textFill");
  const solid = firstChild(fill, "w14:solidFill");
  // A solid fill is treated as a gradient of one stop, so both take the same path.
  const holders = solid
    ? [solid]
    : childrenNamed(firstChild(fill, "w14:gradFill", "w14:gsLst"), "w14:gs");
  return averageHex(holders.map(holder => resolveW14Color(holder, theme)));
}

function averageHex(colors: readonly (Rgb | undefined)[]): string | undefined {
  // Stops that cannot be resolved are left out, so they do not pull the average towards black.
  return ifSet(average(colors.filter(color => color !== undefined)), rgbToHex);
}

function schemeRgb(name: string | undefined, theme: Theme): Rgb | undefined {
  return hexToRgb(slotColor(lookup(SCHEME_COLOR_SLOTS, name), theme));
}

/** Only a colour of the scheme is modified. */
function resolveDrawingColor(holder: Maybe, theme: Theme): Rgb | undefined {
  // A system colour uses the value last recorded for it; without one, window text is black and any
  // other is white.
  const system = firstChild(holder, "a:sysClr")?.attributes;
  const plain =
    attributesOf(holder, "a:srgbClr").val ??
    (system && (system.lastClr ?? (system.val === "windowText" ? "000000" : "FFFFFF"))) ??
    lookup(DRAWING_PRESET_COLORS, attributesOf(holder, "a:prstClr").val);
  // A plain value ends the search even if it is no readable hex colour; the scheme is not tried
  // after it.
  if (plain !== undefined) return hexToRgb(plain);
  const scheme = firstChild(holder, "a:schemeClr");
  // Values are in thousandths of a percent, so 60000 is 0.6. Anything above 100000 counts as 1
  // here, unlike in `resolveW14Color`, which sets no upper limit.
  const share = (name: string) =>
    ifSet(integerOf(attributesOf(scheme, `a:${name}`).val), value => clamp(value / 100_000, 0, 1));
  return ifSet(schemeRgb(scheme?.attributes.val, theme), rgb => modified(rgb, share));
}

function resolveW14Color(holder: Maybe, theme: Theme): Rgb | undefined {
  const plain = firstChild(holder, "w14:srgbClr");
  const color = plain ?? firstChild(holder, "w14:schemeClr");
  const value = color?.attributes["w14:val"];
  const base = plain ? hexToRgb(value) : schemeRgb(value, theme);
  if (!base) return undefined;
  // A negative value counts as absent, so `modified` falls back to its neutral default.
  const share = (name: string) =>
    ifSet(
      notNegative(integerOf(attributesOf(color, `w14:${name}`)["w14:val"])),
      value => value / 100_000,
    );
  // Saturation is changed last, on the colour already modified. A factor of 1 skips the trip
  // through HSL.
  const factor = share("satMod") ?? 1;
  const rgb = modified(base, share);
  return factor === 1 ? rgb : changeHsl(rgb, { saturation: was => was * factor });
}

/**
 * A missing modifier is neutral: 1 for `lumMod`, `shade` and `tint`, 0 for `lumOff`.
 */
function modified(rgb: Rgb, share: (modifier: string) => number | undefined): Rgb {
  // Works on each RGB channel. For 4472C4 with `lumMod` 0.6 and `lumOff` 0.4, red is 68 * 0.6 +
  // 255 * 0.4 = 142.8, which rounds to 8F; the whole colour becomes 8FAADC.
  const lit = rgb.map(channel => channel * (share("lumMod") ?? 1) + 255 * (share("lumOff") ?? 0));
  return tint(shade(lit, share("shade") ?? 1), share("tint") ?? 1);
}
