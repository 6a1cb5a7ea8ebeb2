/** A paragraph cut into the pieces between which a line may break. */

import { hasSigns } from "../../../common/fonts/symbol-font.ts";
import { defined, flag } from "../../../common/values.ts";
import type { Paragraph, TextRun } from "../../model/index.ts";
import { DEFAULT_FONT_SIZE_PT } from "../../reader/text/text-box.ts";
import { colorAlpha, scaleColorAlpha } from "../colors.ts";
import type { FontMetricsProvider, FontStyle } from "../metrics.ts";
import { cosDeg, sinDeg } from "../numbers.ts";
import { renderGradient } from "../paint.ts";
import { type LineRun, RAISED_SIZE, type TextLook } from "../scene/index.ts";
import { emuToPx, ptToPx } from "../units.ts";
import { characterCount, isCjk, splitGraphemes, splitWords } from "./characters.ts";
import { applyCaps, isSymbolFont, mapSymbolText } from "./symbols.ts";

const DEFAULT_FONT_FAMILY = "Arial";
const DEFAULT_KERNING_FROM_PT = 12;
const DOWNWARD = 5_400_000;
export const DEFAULT_TEXT_COLOR = "#000000";

/** What holds for all text in one pass of a layout. */
export interface TextPass {
  metrics: FontMetricsProvider;
  /** The viewport's. */
  scale: number;
  /** What shrinking text to fit its box takes from it, as fractions. */
  fontScale: number;
  lnSpcReduction: number;
}

/** What the pieces of one run share. */
export interface RunFormat {
  style: FontStyle;
  /** Letter spacing in pixels. */
  ls: number;
  srcRun: number;
  /** A line's run without text and place. It has all fields: a copy that gets no new ones is made much faster. */
  drawn: LineRun;
}

export interface TextPiece {
  text: string;
  format: RunFormat;
  /** One space or tab. */
  isSpace?: true;
  isBreak?: true;
  /** It goes on with the word before it, which looks the same and belongs to another run. */
  continues?: true;
  /** Odd in text that runs from right to left. */
  level?: number;
  logicalOrder?: number;
}

/** The font of a run, or of a paragraph without one. Shrunk sizes are whole points. */
export function runFontStyle(run: TextRun | undefined, { scale, fontScale }: TextPass): FontStyle {
  const own = run?.fontSize ?? DEFAULT_FONT_SIZE_PT;
  const size = fontScale === 1 ? own : Math.max(1, Math.round(own * fontScale));
  const kerningFrom = run?.kern ?? DEFAULT_KERNING_FROM_PT;
  return {
    fontFamily: run?.fontFamily || DEFAULT_FONT_FAMILY,
    substScript: run?.fontScriptHint,
    fontSizePx: ptToPx(size, scale),
    bold: run?.bold ?? false,
    italic: run?.italic ?? false,
    kerning: kerningFrom > 0 && size >= kerningFrom,
  };
}

/** The pieces in reading order. None spans two runs. */
export function makePieces(paragraph: Paragraph, pass: TextPass): TextPiece[] {
  const all: TextPiece[] = [];
  for (const [index, run] of paragraph.runs.entries()) {
    const format = runFormat(run, index, pass);
    const symbols = isSymbolFont(format.style.fontFamily);
    const pieces = cut(
      symbols ? mapSymbolText(run.text, "symbol", run.signFont) : applyCaps(run.text, run.cap),
      format,
    );
    const [first, last] = [pieces[0], all.at(-1)];
    if (first && last && isOneWord(last, first)) first.continues = true;
    all.push(...pieces);
  }
  return all;
}

/** Programs cut words into runs that differ only in what nobody sees, such as their language. */
function isOneWord(last: TextPiece, next: TextPiece): boolean {
  const isWord = ({ text, isSpace, isBreak }: TextPiece) => !isSpace && !isBreak && !isCjk(text);
  const look = ({ format }: TextPiece) => JSON.stringify({ ...format.drawn, srcRunIdx: 0 });
  return (
    isWord(last) &&
    isWord(next) &&
    splitWords(last.text + next.text).length === 1 &&
    look(last) === look(next)
  );
}

function cut(text: string, format: RunFormat): TextPiece[] {
  const pieces: TextPiece[] = [];
  let word = "";
  const endWord = (next?: TextPiece) => {
    if (word) for (const part of splitWords(word)) pieces.push({ text: part, format });
    if (next) pieces.push(next);
    word = "";
  };
  for (const one of splitGraphemes(text)) {
    if (one === "\n" || one === "\v" || one === "\r\n")
      endWord({ text: "\n", format, isBreak: true });
    else if (one === " " || one === "\t") endWord({ text: one, format, isSpace: true });
    else if (isCjk(one)) endWord({ text: one, format });
    else word += one === "\u00A0" ? " " : one;
  }
  endWord();
  return pieces;
}

function runFormat(run: TextRun, srcRun: number, pass: TextPass): RunFormat {
  const style = kerningOffIfSubstituted(runFontStyle(run, pass), pass.metrics);
  const { fontSizePx, bold, italic } = style;
  const ls = ptToPx(run.letterSpacing ?? 0, pass.scale) * pass.fontScale;
  const drawn = defined({
    text: "",
    x: 0,
    baselineY: 0,
    widthPx: 0,
    logicalOrder: 0,
    fontFamily: style.fontFamily,
    ascentPx: pass.metrics.metrics(style).ascent,
    ...runLook(run, pass),
    srcFontFamily: run.fontFamily || undefined,
    signFont: hasSigns(run.text) ? (run.signFont ?? run.fontFamily) : undefined,
    fontSizePx,
    fullSize: pass.fontScale === 1 ? undefined : (run.fontSize ?? DEFAULT_FONT_SIZE_PT),
    bold,
    italic,
    letterSpacingPx: ls || undefined,
    kerningOff: flag(!style.kerning),
    baselineShiftPx: run.baseline ? (fontSizePx * run.baseline) / 100 : undefined,
    baselinePct: run.baseline || undefined,
    srcRunIdx: srcRun,
  });
  return { style, ls, srcRun, drawn };
}

/** The pairs of a font that only stands in are not those of the font that was meant. */
function kerningOffIfSubstituted(style: FontStyle, metrics: FontMetricsProvider): FontStyle {
  return style.kerning && metrics.substituted?.(style) ? { ...style, kerning: false } : style;
}

function runLook(run: TextRun, { scale, fontScale }: TextPass): TextLook {
  const { color = DEFAULT_TEXT_COLOR, outline, gradient, glow, shadow } = run;
  const px = (emu: number) => emuToPx(emu, scale) * fontScale;
  return {
    color,
    underline: run.underline ?? false,
    strike: run.strike,
    highlight: run.highlight,
    link: run.hyperlink,
    reflection: run.reflection,
    outline: outline && { color: outline.color, widthPx: px(outline.widthEmu) },
    gradient: gradient && renderGradient(gradient.stops, gradient.angle ?? DOWNWARD),
    glow: glow && { color: glow.color, blurPx: px(glow.radius) },
    shadow: shadow && {
      color: scaleColorAlpha(shadow.color, colorAlpha(color)),
      blurPx: px(shadow.blurRad),
      offsetX: px(shadow.dist) * cosDeg(shadow.dirDeg),
      offsetY: px(shadow.dist) * sinDeg(shadow.dirDeg),
    },
  };
}

/** With its letter spacing. */
export function pieceWidth({ text, format }: TextPiece, metrics: FontMetricsProvider): number {
  const { style, ls, drawn } = format;
  const size = drawn.baselinePct ? RAISED_SIZE : 1;
  return size * metrics.measure(text, style) + (ls && ls * characterCount(text));
}

/** Parts that each fit the width, or hold one character. */
export function splitPieceToWidth(
  piece: TextPiece,
  width: number,
  metrics: FontMetricsProvider,
): TextPiece[] {
  const parts: TextPiece[] = [];
  let text = "";
  for (const one of splitGraphemes(piece.text)) {
    if (text && pieceWidth({ ...piece, text: text + one }, metrics) > width) {
      parts.push({ ...piece, text });
      text = "";
    }
    text += one;
  }
  return [...parts, { ...piece, text }];
}

/** The family in which a text must be drawn. */
export function drawnFamily(text: string, style: FontStyle, metrics: FontMetricsProvider): string {
  return metrics.displayFamily?.(style, text) ?? style.fontFamily;
}

/** A piece as a line's run at `x`; its baseline is set when the line is placed. */
export function pieceRun(piece: TextPiece, x: number, metrics: FontMetricsProvider): LineRun {
  const { text, format, level = 0, logicalOrder } = piece;
  const run = { ...format.drawn };
  run.text = text;
  run.x = x;
  run.fontFamily = drawnFamily(text, format.style, metrics);
  run.widthPx = pieceWidth(piece, metrics);
  if (logicalOrder === undefined) delete run.logicalOrder;
  else run.logicalOrder = logicalOrder;
  if (level % 2) run.rtl = true;
  return run;
}
