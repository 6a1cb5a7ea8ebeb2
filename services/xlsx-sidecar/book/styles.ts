/*
 * Turns the formats of a stylesheet into flat cell styles. A cell format holds mostly numbers that
 * point into separate lists of fonts, fills, borders and number formats, so those lists are
 * converted first and then joined for each format. Differential formats carry their parts within
 * themselves and go through the same helpers, apart from plain fills. Colours are resolved against
 * the palette, and fonts and fills also keep the theme slot and tint they came from.
 */
import { getFormatFromId } from "numfmt";
import { flag, lookup } from "../../../main/common/values.ts";
import { firstChild, type XmlElement } from "../../../main/common/xml/tree.ts";
import { mixColors } from "../../../main/deck/reader/theme/color-math.ts";
import type { CellBorderMeta, CellStyle } from "../../../main/workbook/records/index.ts";
import {
  descendants,
  type Found,
  listOf,
  notOff,
  numberIn,
  on,
  oneOf,
  switchedOn,
  val,
  wholeIn,
} from "../package/xml.ts";
import { colorOf, type Palette, themeReference } from "./colors.ts";

/** How much of a cell a pattern covers; it is shown as the colour that it makes from afar. */
const patternShares = {
  darkGray: 0.75,
  mediumGray: 0.5,
  lightGray: 0.25,
  gray125: 0.125,
  gray0625: 0.0625,
};

/** The code of a number format that every workbook knows by its number. */
export function builtinFormat(id: number, shortDate: string | undefined): string {
  // The two numbers that follow the user's short date: with "dd/mm/yyyy", 22 becomes "dd/mm/yyyy
  // h:mm".
  if (shortDate && id === 14) return shortDate;
  if (shortDate && id === 22) return `${shortDate} h:mm`;
  // A number from 82 up, or one without a known code, counts as "General".
  return (id < 82 && getFormatFromId(id)) || "General";
}

/** The formats of cells, in the file's order; at least the one that cells have by default. */
export function readCellStyles(sheet: Found, palette: Palette, shortDate?: string): CellStyle[] {
  const fonts = listOf(sheet, "fonts").map(font => fontStyle(font, palette));
  const fills = listOf(sheet, "fills").map(fill => fillStyle(fill, palette));
  const borders = listOf(sheet, "borders").map(border => borderStyle(border, palette));
  // Keyed by the number as it is written in the file, which is why the lookup below turns its
  // number into text.
  const codes = new Map(
    listOf(sheet, "numFmts").map(({ attributes }) => [attributes.numFmtId, attributes.formatCode]),
  );
  const formats: Found[] = listOf(sheet, "cellXfs");
  // Without any formats, one is made from nothing: all its numbers are then 0.
  return (formats.length > 0 ? formats : [undefined]).map(format => {
    const id = (name: string) => wholeIn(format?.attributes[name]) ?? 0;
    // A code from the file goes before the built-in one of the same number.
    const code = codes.get(String(id("numFmtId"))) ?? builtinFormat(id("numFmtId"), shortDate);
    // A number that points past the end of its list gives an empty font or border and no fill.
    // "General" in any case, like an empty code, is left undefined.
    return {
      ...(fonts[id("fontId")] ?? fontStyle(undefined, palette)),
      ...fills[id("fillId")],
      ...(borders[id("borderId")] ?? borderStyle(undefined, palette)),
      ...alignmentStyle(firstChild(format, "alignment")),
      unlocked: flag(!notOff(firstChild(format, "protection"), "locked")),
      numberFormat: /^(?:general)?$/i.test(code) ? undefined : code,
    };
  });
}

/** A format that only says what differs, as conditional formats and table styles have them. */
export function differentialStyle(format: XmlElement, palette: Palette): CellStyle {
  const pattern = firstChild(format, "fill", "patternFill");
  // Here a plain fill is the background of its pattern.
  const plain = (pattern?.attributes.patternType ?? "solid") === "solid";
  // Without a background colour the fill is read like that of a cell: "solid" then takes the
  // foreground, and a missing type gives no fill.
  const ground = plain ? firstChild(pattern, "bgColor") : undefined;
  return {
    ...fontStyle(firstChild(format, "font"), palette),
    ...(colorOf(ground, palette)
      ? fillOf(ground, palette)
      : fillStyle(firstChild(format, "fill"), palette)),
    ...borderStyle(firstChild(format, "border"), palette),
    ...alignmentStyle(firstChild(format, "alignment")),
    numberFormat: firstChild(format, "numFmt")?.attributes.formatCode,
  };
}

/** What a font of the stylesheet says, or the properties of a run of text. */
export function fontStyle(font: Found, palette: Palette) {
  const color = firstChild(font, "color");
  const { slot, tint } = themeReference(color);
  const fontScheme = oneOf(val(font, "scheme"), "major", "minor");
  // A font that follows the theme takes the theme's name for it, and its own name counts when the
  // theme has none. Runs of text write their name as rFont.
  const ofTheme = fontScheme && palette.theme[`${fontScheme}Font`];
  return {
    fontFamily: ofTheme ?? val(font, "name") ?? val(font, "rFont"),
    fontSize: numberIn(val(font, "sz"), 0) || undefined,
    bold: switchedOn(font, "b"),
    italic: switchedOn(font, "i"),
    underline: switchedOn(font, "u") && val(font, "u") !== "none",
    strikethrough: switchedOn(font, "strike"),
    fontColor: colorOf(color, palette),
    fontColorTheme: slot,
    fontColorTint: tint,
    fontScheme,
  };
}

/**
 * The colour already includes the tint; slot and tint tell where it came from and must not be
 * applied to it again.
 */
function fillOf(color: Found, palette: Palette): Partial<CellStyle> {
  const { slot, tint } = themeReference(color);
  return { fillColor: colorOf(color, palette), fillColorTheme: slot, fillColorTint: tint };
}

function fillStyle(fill: Found, palette: Palette): Partial<CellStyle> {
  const stops = descendants(firstChild(fill, "gradientFill"), "color");
  // A gradient is shown as one colour, halfway between its first and last stops. Stops between
  // them are ignored, and if either end has no colour the pattern is tried instead.
  const [first, last] = [stops[0], stops.at(-1)].map(stop => colorOf(stop, palette));
  if (first && last) return { fillColor: mixColors(first, 0.5, last) };
  const pattern = firstChild(fill, "patternFill");
  const type = pattern?.attributes.patternType ?? "none";
  if (type === "none") return {};
  if (type === "solid") return fillOf(firstChild(pattern, "fgColor"), palette);
  // Black on white where the pattern leaves its colours out.
  const ink = colorOf(firstChild(pattern, "fgColor"), palette) ?? "#000000";
  const ground = colorOf(firstChild(pattern, "bgColor"), palette) ?? "#FFFFFF";
  // Patterns outside the table go by their name: "darkGrid" counts as half covered, "lightUp" as a
  // quarter.
  const share = lookup(patternShares, type) ?? (type.startsWith("dark") ? 0.5 : 0.25);
  return { fillColor: mixColors(ink, share, ground) };
}

export function borderLine(line: Found, palette: Palette): CellBorderMeta | undefined {
  const style = line?.attributes.style;
  // A side without a style is no line, even if it has a colour.
  if (!style || style === "none") return undefined;
  return { style, color: colorOf(firstChild(line, "color"), palette) };
}

function borderStyle(border: Found, palette: Palette) {
  // Start and end stand in where left and right are absent or have no line.
  const line = (side: string) => borderLine(firstChild(border, side), palette);
  return {
    borderTop: line("top"),
    borderBottom: line("bottom"),
    borderLeft: line("left") ?? line("start"),
    borderRight: line("right") ?? line("end"),
    borderDiagonal: line("diagonal"),
    diagonalUp: on(border, "diagonalUp"),
    diagonalDown: on(border, "diagonalDown"),
  };
}

function alignmentStyle(alignment: Found) {
  // Cell formats often have no alignment element, and then every value here starts out undefined.
  const { horizontal, vertical, indent, textRotation } = alignment?.attributes ?? {};
  return {
    wrapText: on(alignment, "wrapText"),
    shrinkToFit: flag(on(alignment, "shrinkToFit")),
    horizontalAlignment: horizontal === "general" ? undefined : horizontal,
    verticalAlignment: vertical,
    indent: wholeIn(indent, 1),
    textRotation: wholeIn(textRotation, 1, 255),
  };
}
