/*
 * Reads the fonts and colours of a theme from its raw XML and resolves the colour names of text
 * against them. Colours are kept by slot, and two tables translate the names used by text and by
 * drawings into slots. A resolved name goes from its slot to the theme's colour, then through
 * shade and tint. The default colours serve as a whole when there is no theme part, and for two
 * slots when a theme leaves them out.
 */
import { hexToRgb, rgbToHex, shade, tint } from "../colors.ts";
import type { DocxThemeColors, DocxThemeFonts, ThemeSlot } from "../model/index.ts";
import type { DocxPackage } from "../package/package.ts";
import { attributeIn, elementBlock, rawAttribute, tagsOf } from "../xml/raw.ts";
import { clamp, defined, filled, isHexColor, lookup, notEmpty } from "../xml/values.ts";

/**
 * The keys are also the list of slots that are looked for in a theme, so a key added here is read
 * there too.
 */
const DEFAULT_THEME_COLORS: Readonly<Record<ThemeSlot, string>> = {
  dk1: "000000",
  lt1: "FFFFFF",
  dk2: "44546A",
  lt2: "E7E6E6",
  accent1: "4472C4",
  accent2: "ED7D31",
  accent3: "A5A5A5",
  accent4: "FFC000",
  accent5: "5B9BD5",
  accent6: "70AD47",
  hlink: "0563C1",
  folHlink: "954F72",
};

const slots = Object.keys(DEFAULT_THEME_COLORS) as ThemeSlot[];

/**
 * In the order of the default table, accent1 to accent6.
 */
export const accentSlots = slots.filter(slot => slot.startsWith("accent"));

/** What text calls the colours of the scheme. */
const THEME_COLOR_SLOTS: Readonly<Record<string, ThemeSlot>> = {
  dark1: "dk1",
  text1: "dk1",
  light1: "lt1",
  background1: "lt1",
  dark2: "dk2",
  text2: "dk2",
  light2: "lt2",
  background2: "lt2",
  hyperlink: "hlink",
  followedHyperlink: "folHlink",
  ...Object.fromEntries(accentSlots.map(slot => [slot, slot])),
};

/** What drawings call them. */
export const SCHEME_COLOR_SLOTS: Readonly<Record<string, ThemeSlot>> = {
  tx1: "dk1",
  bg1: "lt1",
  tx2: "dk2",
  bg2: "lt2",
  ...Object.fromEntries(slots.map(slot => [slot, slot])),
};

/**
 * Each half can be null by itself: a theme part with fonts but no colour scheme gives fonts and
 * null colours.
 */
export interface DocxTheme {
  readonly fonts: DocxThemeFonts | null;
  readonly colors: DocxThemeColors | null;
}

/** A theme only dresses the words, which can be read without it: a damaged one counts as missing. */
export const themeXmlOf = (zip: DocxPackage): Promise<string | undefined> =>
  zip.text("word/theme/theme1.xml").catch(() => undefined);

/** The fonts and colours of a theme part; without one, no fonts and the default colours. */
export function readDocxTheme(xml: string | undefined, settings: string): DocxTheme {
  // The copy keeps the shared table unchanged when a caller alters its colours.
  if (xml === undefined) return { fonts: null, colors: { ...DEFAULT_THEME_COLORS } };
  // The language comes from the settings, since the theme lists fonts by script without saying
  // which one the document uses.
  const eaLang = notEmpty(attributeIn(settings, "w:themeFontLang", "w:eastAsia"));
  return { fonts: readThemeFonts(xml, eaLang), colors: readThemeColors(xml) };
}

function readThemeFonts(xml: string, eaLang: string | undefined): DocxThemeFonts | null {
  const major = readFontGroup(elementBlock(xml, "a:majorFont"));
  const minor = readFontGroup(elementBlock(xml, "a:minorFont"));
  // One Latin face is enough, and the missing one becomes the empty text: a major "A" alone gives
  // major "A" and minor "". East Asian faces do not count here, so a theme with those alone has no
  // fonts.
  if (!major.latin && !minor.latin) return null;
  return defined({
    major: major.latin ?? "",
    minor: minor.latin ?? "",
    eastAsia: minor.eastAsia,
    majorEastAsia: major.eastAsia,
    minorCs: minor.cs,
    majorCs: major.cs,
    majorScripts: major.scripts,
    minorScripts: minor.scripts,
    eaLang,
  });
}

/**
 * Works for the major and the minor block alike. An empty typeface counts as absent, and a script
 * is kept when both its name and its font are there, as in Jpan with "J".
 */
function readFontGroup(xml: string) {
  const typeface = (name: string) => notEmpty(attributeIn(xml, name, "typeface"));
  const scripts = tagsOf(xml, "a:font")
    .map(tag => [rawAttribute(tag, "script") ?? "", rawAttribute(tag, "typeface") ?? ""] as const)
    .filter(([script, font]) => script && font);
  return {
    latin: typeface("a:latin"),
    eastAsia: typeface("a:ea"),
    cs: typeface("a:cs"),
    scripts: filled(Object.fromEntries(scripts)),
  };
}

function readThemeColors(xml: string): DocxThemeColors | null {
  const scheme = elementBlock(xml, "a:clrScheme");
  const colors: DocxThemeColors = { name: attributeIn(scheme, "a:clrScheme", "name") };
  for (const slot of slots) {
    const element = elementBlock(scheme, `a:${slot}`);
    // A system colour has a name as its val; the hexadecimal value last used for it stands in
    // lastClr.
    const color =
      attributeIn(element, "a:srgbClr", "val") ?? attributeIn(element, "a:sysClr", "lastClr");
    // Anything but a hexadecimal colour leaves the slot unset, so that slotColor can decide on a
    // fallback.
    if (isHexColor(color)) colors[slot] = color.toUpperCase();
  }
  return filled(colors) ?? null;
}

/** The colour of a slot. Text and background have one even where the theme names none. */
export function slotColor(
  slot: ThemeSlot | undefined,
  theme: DocxThemeColors | null,
): string | undefined {
  if (!slot) return undefined;
  // The other slots stay undefined, so a caller can tell that the theme has no such colour.
  return (
    theme?.[slot] ?? (slot === "dk1" || slot === "lt1" ? DEFAULT_THEME_COLORS[slot] : undefined)
  );
}

/** The colour that a `w:themeColor` names, darkened and lightened by shares written in hexadecimal 255ths. */
export function resolveThemeColor(
  name: string,
  theme: DocxThemeColors,
  themeTint?: string,
  themeShade?: string,
): string | undefined {
  const rgb = hexToRgb(slotColor(lookup(THEME_COLOR_SLOTS, name), theme));
  // "80" is 128 and gives 128 / 255, about 0.5. Missing or unreadable text gives 1, the same as
  // "FF", and larger numbers are cut to 255 first.
  const shareOf = (hex = "") => {
    const value = Number.parseInt(hex, 16);
    return Number.isNaN(value) ? 1 : clamp(value, 0, 255) / 255;
  };
  // The shade goes first and the tint works on its result. A name without a colour gives no
  // result, whatever the shares are.
  return rgb && rgbToHex(tint(shade(rgb, shareOf(themeShade)), shareOf(themeTint)));
}
