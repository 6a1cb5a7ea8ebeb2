/*
 * Works out the colours of a classic chart as six hex digits: the fill of a series, the fills of
 * single points, and the palette of the chart's style. Theme colours are looked up by slot and
 * then changed by the modifiers inside the colour element. What cannot be resolved, as when there
 * is no theme, gives undefined.
 */
import { changeHsl, hexToRgb, type Rgb, rgbToHex, shade, tint } from "../colors.ts";
import type { DocxThemeColors } from "../model/index.ts";
import { accentSlots, SCHEME_COLOR_SLOTS } from "../parts/theme.ts";
import {
  attributesOf,
  childrenNamed,
  elementsOf,
  firstChild,
  type Maybe,
  type XmlElement,
} from "../xml/nodes.ts";
import { ifSet, integerOf, isHexColor, lookup, oneOf, some } from "../xml/values.ts";
import { placePoints } from "./points.ts";

type Theme = DocxThemeColors | null;

const GREY_CHART_PALETTE = ["595959", "D9D9D9", "A6A6A6", "404040", "BFBFBF", "8C8C8C"];

/** The solid fill of a series or a point. */
export function readSolidFillColor(holder: XmlElement, theme: Theme): string | undefined {
  for (const color of elementsOf(firstChild(holder, "c:spPr", "a:solidFill"))) {
    const rgb = hexToRgb(baseColor(color, theme));
    if (rgb) return rgbToHex(applyColorModifiers(rgb, color));
  }
  return undefined;
}

function baseColor({ name, attributes }: XmlElement, theme: Theme): string | undefined {
  if (name === "a:srgbClr") return attributes.val;
  // A system colour is taken as the value last saved with it.
  if (name === "a:sysClr") return attributes.lastClr;
  const slot = name === "a:schemeClr" ? lookup(SCHEME_COLOR_SLOTS, attributes.val) : undefined;
  return slot && !oneOf(slot, "hlink", "folHlink") ? theme?.[slot] : undefined;
}

/** Unlike in drawings, luminance is that of hue, saturation and lightness, and every step gives whole channels. */
function applyColorModifiers(base: Rgb, color: XmlElement): Rgb {
  // Shares are written in 100000ths, and of a repeated modifier the last one counts.
  const share = (name: string) =>
    ifSet(integerOf(childrenNamed(color, name).at(-1)?.attributes.val), value => value / 100_000);
  const whole = (rgb: Rgb) => hexToRgb(rgbToHex(rgb)) ?? rgb;
  const mixed = whole(tint(whole(shade(base, share("a:shade") ?? 1)), share("a:tint") ?? 1));
  // With lumMod 60000 and lumOff 40000, the lightness of 4472C4 goes from 0.518 to 0.518 * 0.6 +
  // 0.4 = 0.711, which gives 8FAADC.
  return changeHsl(mixed, {
    lightness: was => was * (share("a:lumMod") ?? 1) + (share("a:lumOff") ?? 0),
  });
}

export function readPointColors(series: XmlElement, theme: Theme): (string | null)[] | undefined {
  const points = childrenNamed(series, "c:dPt").flatMap(point => {
    const color = readSolidFillColor(point, theme);
    return color ? [[attributesOf(point, "c:idx").val, color] as const] : [];
  });
  // Each colour goes to the place of its idx: one for point 1 alone gives null and then that
  // colour.
  return some(placePoints(points));
}

/** The six colours of a chart's style. The 48 styles stand in eight columns: grey, all accents, and each accent alone. */
export function readChartPalette(space: Maybe, theme: Theme): string[] | undefined {
  // Style 35 gives 34 % 8 = 2, the first accent alone. Without a usable number style 2 applies,
  // which is column 1, all accents.
  const column = ((readChartStyleNumber(space) ?? 2) - 1) % 8;
  if (column === 0) return [...GREY_CHART_PALETTE];
  const accents = accentSlots.map(slot => theme?.[slot]);
  if (!accents.every(isHexColor)) return undefined;
  // Column 1 looks up index -1 and finds nothing, which is how the line below knows to return all
  // accents. Columns 2 to 7 pick accents 0 to 5.
  const accent = hexToRgb(accents[column - 2]);
  if (!accent) return accents;
  return [
    accent,
    tint(accent, 0.6),
    shade(accent, 0.75),
    tint(accent, 0.3),
    shade(accent, 0.5),
    tint(accent, 0.8),
  ].map(rgbToHex);
}

function readChartStyleNumber(space: Maybe): number | undefined {
  const alternatives = firstChild(space, "mc:AlternateContent");
  // Inside mc:Choice the element has another prefix, so only the end of its name is compared.
  const style =
    firstChild(space, "c:style") ??
    elementsOf(firstChild(alternatives, "mc:Choice")).find(({ name }) => name.endsWith(":style")) ??
    firstChild(alternatives, "mc:Fallback", "c:style");
  const written = integerOf(style?.attributes.val) ?? 0;
  // Numbers above 100 are the same styles shifted by 100: 135 means 35.
  const number = written > 100 ? written - 100 : written;
  return number >= 1 && number <= 48 ? number : undefined;
}
