/** How layouts measure text: the contract, and two measurers. */
import type { ScriptHint } from "../model/index.ts";
import { isCjkCodePoint, splitGraphemes } from "./text/characters.ts";

/** The font that a piece of text asks for. */
export interface FontStyle {
  fontFamily: string;
  /** Which fonts stand in when the family is missing. */
  substScript?: ScriptHint;
  fontSizePx: number;
  bold: boolean;
  italic: boolean;
  /** On unless it is false. */
  kerning?: boolean;
}

/** Pixels; the descent is positive. */
export interface FontMetrics {
  ascent: number;
  descent: number;
  lineHeight: number;
  externalLeading?: number;
}

/** Always answers: a missing font gives estimates. */
export interface FontMetricsProvider {
  metrics(style: FontStyle): FontMetrics;
  /** The advance of the whole text in pixels. */
  measure(text: string, style: FontStyle): number;
  /** The family that must draw the text, so that it is as wide as it was measured. */
  displayFamily?(style: FontStyle, text?: string): string | undefined;
  /** Another family stands in for the one asked for. */
  substituted?(style: FontStyle): boolean;
}

/** One face of a font, in its own units; the descender is negative. */
export interface MetricsFace {
  unitsPerEm: number;
  ascender: number;
  descender: number;
  lineGap?: number;
  /** 0 when the face lacks the character. */
  charToGlyphIndex?(character: string): number;
  getAdvanceWidth(text: string, sizePx: number, options: { kerning: boolean }): number;
}

/** Estimates, without any font. */
export class FallbackMetrics implements FontMetricsProvider {
  metrics({ fontSizePx: size }: FontStyle): FontMetrics {
    return { ascent: 0.8 * size, descent: 0.2 * size, lineHeight: 1.2 * size };
  }

  measure(text: string, { fontSizePx, bold }: FontStyle): number {
    let ems = 0;
    for (const grapheme of splitGraphemes(text)) {
      if (grapheme.length > 1 && emojiPart.test(grapheme)) ems += 1;
      else for (const character of grapheme) ems += estimatedEms(character);
    }
    return ems * fontSizePx * (bold ? 1.04 : 1);
  }
}

const emojiPart = /\u200D|\uFE0F|[\u{1F1E6}-\u{1F1FF}]|[\u{1F3FB}-\u{1F3FF}]/u;
const widthless = /[\p{Mn}\p{Me}\p{Cf}]/u;
const wideSymbol = /[\u25A0-\u27BF\u203B\u{1F000}-\u{10FFFF}]/u;

function estimatedEms(character: string): number {
  if (widthless.test(character)) return 0;
  if (isCjkCodePoint(character.codePointAt(0) ?? 0) || wideSymbol.test(character)) return 1;
  if ("iIlj.,:;'!|".includes(character)) return 0.28;
  if (" ftr".includes(character)) return 0.32;
  return "mwMW".includes(character) ? 0.82 : 0.52;
}

/**
 * Measures with a face; estimates a whole text of which the face lacks a character. Letters count with their marks, as
 * they are drawn: many fonts have "ề", and not what it can be composed of.
 */
export class FontFileMetrics implements FontMetricsProvider {
  readonly #faceOf: (style: FontStyle) => MetricsFace | undefined;
  readonly #fallback = new FallbackMetrics();

  constructor(faceOf: (style: FontStyle) => MetricsFace | undefined) {
    this.#faceOf = faceOf;
  }

  metrics(style: FontStyle): FontMetrics {
    const face = this.#faceOf(style);
    if (!face) return this.#fallback.metrics(style);
    const unit = style.fontSizePx / face.unitsPerEm;
    const [ascent, descent] = [face.ascender * unit, Math.abs(face.descender) * unit];
    const heights = { ascent, descent, lineHeight: ascent + descent };
    const externalLeading = (face.lineGap ?? 0) * unit;
    return externalLeading > 0 ? { ...heights, externalLeading } : heights;
  }

  measure(text: string, style: FontStyle): number {
    const face = this.#faceOf(style);
    const composed = text.normalize("NFC");
    return (face && advanceIn(face, composed, style)) ?? this.#fallback.measure(composed, style);
  }
}

function advanceIn(face: MetricsFace, text: string, style: FontStyle): number | undefined {
  try {
    let shown = "";
    for (const character of text) {
      const letter = letterIn(face, character);
      if (!letter) return undefined;
      shown += letter;
    }
    return face.getAdvanceWidth(shown, style.fontSizePx, { kerning: style.kerning !== false });
  } catch {
    // Tables are read when first used, and may be damaged.
    return undefined;
  }
}

/** For a letter with marks that the face lacks, the plainer one: whatever font draws it, it is about as wide. */
function letterIn(face: MetricsFace, character: string): string | undefined {
  const parts = [...character.normalize("NFD")];
  for (let count = parts.length; count > 0; count--) {
    const letter = count === parts.length ? character : parts.slice(0, count).join("").normalize();
    if ([...letter].every(one => face.charToGlyphIndex?.(one) !== 0)) return letter;
  }
  return undefined;
}
