import type { DocxThemeFonts } from "../model/index.ts";
import type { XmlElement } from "../xml/nodes.ts";
import { lookup, notEmpty } from "../xml/values.ts";

const themeFontFields = {
  majorAscii: "major",
  majorHAnsi: "major",
  minorAscii: "minor",
  minorHAnsi: "minor",
  majorEastAsia: "majorEastAsia",
  minorEastAsia: "eastAsia",
  majorBidi: "majorCs",
  minorBidi: "minorCs",
} as const;

const EAST_ASIA_SCRIPT_BY_LANGUAGE: Readonly<Record<string, string>> = {
  ko: "Hang",
  ja: "Jpan",
  zh: "Hans",
  "zh-cn": "Hans",
  "zh-sg": "Hans",
  "zh-tw": "Hant",
  "zh-hk": "Hant",
  "zh-mo": "Hant",
};

const EAST_ASIA_FALLBACK_FONTS = {
  ja: { major: "Yu Gothic", minor: "Yu Mincho" },
  ko: { major: "Malgun Gothic", minor: "Malgun Gothic" },
};

const DEFAULT_EAST_ASIA_FONT = "DengXian";

export interface RunFonts {
  /** The ASCII font, else the high-ANSI one. */
  latin?: string;
  eastAsia?: string;
  cs?: string;
  /** `eastAsia` stands in for a font that the theme leaves empty. */
  eaSlotEmpty?: true;
}

/** The fonts of a `w:rFonts`; one that names a slot of the theme is taken from there. */
export function resolveRunFonts(
  written: XmlElement["attributes"],
  theme: DocxThemeFonts | null | undefined,
): RunFonts {
  const ofSlot = (attribute: string) => {
    const field = lookup(themeFontFields, written[attribute]);
    return field && notEmpty(theme?.[field]);
  };
  const font = (slot: string, literal: string) => ofSlot(slot) ?? notEmpty(written[literal]);
  const fonts = {
    latin: font("w:asciiTheme", "w:ascii") ?? font("w:hAnsiTheme", "w:hAnsi"),
    eastAsia: font("w:eastAsiaTheme", "w:eastAsia"),
    cs: font("w:cstheme", "w:cs"),
  };
  const slot = written["w:eastAsiaTheme"];
  if (!theme || ofSlot("w:eastAsiaTheme") || (slot !== "majorEastAsia" && slot !== "minorEastAsia"))
    return fonts;
  return {
    ...fonts,
    eastAsia: themeEastAsiaFontForLanguage(theme, slot) ?? DEFAULT_EAST_ASIA_FONT,
    eaSlotEmpty: true,
  };
}

/** The font for an empty East Asian slot, by the language that the theme is set to. */
export function themeEastAsiaFontForLanguage(
  theme: DocxThemeFonts,
  slot: string | undefined,
): string | undefined {
  const language = theme.eaLang?.toLowerCase();
  const primary = language?.split("-")[0];
  const script =
    lookup(EAST_ASIA_SCRIPT_BY_LANGUAGE, language) ?? lookup(EAST_ASIA_SCRIPT_BY_LANGUAGE, primary);
  const group = slot === "majorEastAsia" ? "major" : "minor";
  return (
    lookup(theme[`${group}Scripts`], script) ?? lookup(EAST_ASIA_FALLBACK_FONTS, primary)?.[group]
  );
}
