/** Fonts as the parser reads them, and as layouts measure with them. */
import { createRequire } from "node:module";
import { attempt } from "../../common/attempt.ts";
import type { MetricsFace } from "../render/metrics.ts";
import { clamp } from "../render/numbers.ts";
import { extractFontFace, type Face, readFaceTable } from "./faces.ts";
import { pairKerning } from "./pair-kerning.ts";

interface Glyph {
  index: number;
  advanceWidth?: number;
}

/** What is used of the parser's font. */
export interface ParsedFont {
  unitsPerEm: number;
  ascender: number;
  descender: number;
  tables: {
    hhea?: { lineGap: number };
    os2?: { usWinAscent?: number; usWinDescent?: number };
    fvar?: { axes: { tag: string; minValue: number; defaultValue: number; maxValue: number }[] };
    hvar?: unknown;
  };
  variation?: {
    getTransform(glyph: Glyph, coordinates: Record<string, number>): Glyph | undefined;
  };
  charToGlyph(character: string): Glyph;
  getKerningValue(left: Glyph, right: Glyph): number;
}

/** The parser refuses some of their forms, and widths can be had without them. */
const OPTIONAL_LAYOUT_TABLES = ["GSUB", "GPOS", "GDEF"];

/** Nothing when the face cannot be read. */
export function parseFace(face: Face): ParsedFont | undefined {
  const parser: { parse(bytes: ArrayBuffer, options: object): ParsedFont } = createRequire(
    import.meta.url,
  )("opentype.js");
  const parse = (dropped: readonly string[]) =>
    attempt(() =>
      parser.parse(new Uint8Array(extractFontFace(face, dropped)).buffer, { lowMemory: true }),
    );
  const font = parse([]) ?? parse(OPTIONAL_LAYOUT_TABLES);
  const listed = attempt(() => {
    const gpos = readFaceTable(face, "GPOS");
    return gpos && pairKerning(gpos);
  });
  if (font && listed) {
    const parsed = font.getKerningValue.bind(font);
    font.getKerningValue = (left, right) => listed(left.index, right.index) ?? parsed(left, right);
  }
  return font;
}

/** The face to measure with; a variable font is measured at the weight that a page draws it with. */
export function metricsFace(font: ParsedFont, family: string, bold: boolean): MetricsFace {
  const glyphOf = remembered((character: string) => font.charToGlyph(character));
  const wght = weightToSet(font, bold);
  const advanceOf = remembered((glyph: Glyph) => {
    const weighted =
      wght === undefined ? undefined : attempt(() => font.variation?.getTransform(glyph, { wght }));
    return weighted?.advanceWidth ?? glyph.advanceWidth ?? 0;
  });
  const pairsOf = remembered((left: Glyph) =>
    remembered((right: Glyph) => attempt(() => font.getKerningValue(left, right)) || 0),
  );
  return {
    unitsPerEm: font.unitsPerEm,
    ...heightsOf(font, family),
    charToGlyphIndex: character => glyphOf(character).index,
    getAdvanceWidth(text, sizePx, { kerning }) {
      let units = 0;
      let previous: Glyph | undefined;
      for (const character of text) {
        const glyph = glyphOf(character);
        units += advanceOf(glyph) + (previous ? pairsOf(previous)(glyph) : 0);
        if (kerning && wght === undefined) previous = glyph;
      }
      return (units / font.unitsPerEm) * sizePx;
    },
  };
}

function heightsOf({ ascender, descender, tables: { os2, hhea } }: ParsedFont, family: string) {
  // Only these heights of Carlito are those of the font that it stands for.
  if (/^carlito/i.test(family) && os2?.usWinAscent && os2.usWinDescent !== undefined)
    return { ascender: os2.usWinAscent, descender: -Math.abs(os2.usWinDescent) };
  return { ascender, descender, lineGap: hhea?.lineGap };
}

/** Nothing when the font has the wanted weight as it is, or cannot vary. */
function weightToSet({ tables, variation }: ParsedFont, bold: boolean): number | undefined {
  const axis = tables.fvar?.axes.find(({ tag }) => tag === "wght");
  if (!axis || !variation || !tables.hvar) return undefined;
  const weight = clamp(bold ? 700 : 400, axis.minValue, axis.maxValue);
  return weight === axis.defaultValue ? undefined : weight;
}

function remembered<Key, Value>(find: (key: Key) => Value): (key: Key) => Value {
  const known = new Map<Key, Value>();
  return key => known.getOrInsertComputed(key, find);
}
