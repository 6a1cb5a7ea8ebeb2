import type { OpenedDeck } from "../../reader/index.ts";
import {
  hexToRgb,
  hslToRgb,
  rgbToHex,
  rgbToHsl,
  type Triple,
} from "../../reader/theme/color-math.ts";
import { editPart } from "../package/parts.ts";
import { hexColorVal } from "../paint/fill.ts";
import { isDarkScheme } from "./scheme-roles.ts";
import type { ThemeEdit } from "./theme-edit.ts";

type Colors = ThemeEdit["colors"];

const literalColor = /(?<=<a:srgbClr\s+val=")[\da-fA-F]{6}(?=")/g;

/** Colours whose hues are no further apart, in degrees, take the same accent. */
const sameHue = 35;

/** How light the darkest colours become on a dark ground. */
const LIGHTEST = 0.7;

const hslOf = (color: string) => rgbToHsl(hexToRgb(color));

/**
 * Moves the colours that the slides' parts name by value onto a new scheme, and tells how many different ones changed.
 * Each slide has its scheme before and now. The models are left alone: the caller writes them before and reads them
 * afterwards.
 */
export function recolorSlidesToTheme(
  { archive, deck }: OpenedDeck,
  before: readonly Colors[],
  now: readonly Colors[],
): number {
  const counts = countSrgbColors(deck.slides.map(({ path }) => archive.readText(path) ?? ""));
  const plans = new Map<string, Map<string, string>>();
  for (const [i, { path }] of deck.slides.entries()) {
    const schemes = [before[i] ?? {}, now[i] ?? {}] as const;
    const plan = plans.getOrInsertComputed(JSON.stringify(schemes), () =>
      planThemeRecolor(counts, ...schemes),
    );
    editPart(archive, path, xml =>
      xml.replace(literalColor, color => plan.get(color.toUpperCase()) ?? color),
    );
  }
  return new Set([...plans.values()].flatMap(plan => [...plan.keys()])).size;
}

function countSrgbColors(xmls: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const xml of xmls)
    for (const [color] of xml.matchAll(literalColor))
      counts.set(color.toUpperCase(), (counts.get(color.toUpperCase()) ?? 0) + 1);
  return counts;
}

/**
 * What each colour becomes: greys the scheme's darks and lights, the most used hue the first accent, and so on. Between
 * a dark ground and a light one light and dark change places, or words would vanish in what is behind them.
 */
function planThemeRecolor(
  counts: ReadonlyMap<string, number>,
  before: Colors,
  colors: Colors,
): Map<string, string> {
  const wasDark = isDarkScheme(before);
  // An edit of other colours leaves the ground as it is.
  const isDark = colors.dk1 && colors.lt1 ? isDarkScheme(colors) : wasDark;
  const changesGround = wasDark !== isDark;
  const roles = ["dk1", "lt1", ...(wasDark ? ["dk2", "lt2"] : [])];
  const sameRole = (color: string) => {
    const role = roles.find(slot => before[slot] && hexColorVal(before[slot]) === color);
    return role && (colors[role] ?? (wasDark ? color : undefined));
  };
  const accents = [1, 2, 3, 4, 5, 6].flatMap(i => colors[`accent${i}`] ?? []).map(hslOf);
  const hues: number[] = [];
  const onGround = (lightness: number) => {
    if (!changesGround) return lightness;
    // The palest begin at a dark ground and not below it, or boxes would sink into it.
    const [from, to] = isDark ? [hslOf(colors.lt1 ?? "#000000")[2], LIGHTEST] : [0, 1];
    return from + (to - from) * (1 - lightness);
  };
  const accented = ([hue, , lightness]: Triple) => {
    const near = hues.findIndex(other => hueDistance(hue, other) <= sameHue);
    const accent = accents[(near === -1 ? hues.push(hue) - 1 : near) % accents.length];
    return accent && rgbToHex(hslToRgb([accent[0], accent[1], onGround(lightness)]));
  };
  const plan = new Map<string, string>();
  for (const [color] of [...counts].sort(([a, m], [b, n]) => n - m || (a < b ? -1 : 1))) {
    const hsl = hslOf(color);
    const replacement = hexColorVal(
      sameRole(color) ??
        (isNeutralHsl(hsl)
          ? neutralFor(wasDark ? 1 - hsl[2] : hsl[2], colors, isDark)
          : accented(hsl)) ??
        color,
    );
    if (replacement !== color) plan.set(color, replacement);
  }
  return plan;
}

function isNeutralHsl([, saturation, lightness]: Triple): boolean {
  return saturation < 0.15 || lightness > 0.95 || lightness < 0.07;
}

/** By how light it is on a light ground. */
function neutralFor(lightness: number, colors: Colors, isDark: boolean): string {
  const slot =
    lightness > 0.85 ? "lt1" : lightness > 0.55 ? "lt2" : lightness > 0.28 ? "dk2" : "dk1";
  return colors[slot] ?? (lightness > 0.5 !== isDark ? "FFFFFF" : "000000");
}

/** In degrees, of hues given as shares of a turn. */
function hueDistance(a: number, b: number): number {
  const turn = Math.abs(a - b);
  return 360 * Math.min(turn, 1 - turn);
}
