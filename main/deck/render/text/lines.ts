/** One paragraph broken into lines. Boxes, bullets and alignment are not known here. */

import { sum } from "../../../common/values.ts";
import type { Paragraph } from "../../model/index.ts";
import type { LineRun } from "../scene/index.ts";
import { ptToPx } from "../units.ts";
import { assignBidiLevels, reorderPiecesVisually } from "./bidi.ts";
import { cannotEndLine, cannotStartLine } from "./characters.ts";
import {
  DEFAULT_TEXT_COLOR,
  makePieces,
  pieceRun,
  pieceWidth,
  runFontStyle,
  splitPieceToWidth,
  type TextPass,
  type TextPiece,
} from "./pieces.ts";

const LINE_HEIGHT_FACTOR = 1.2;
const FIRST_BASELINE_RATIO = 0.88 / 1.2;

export interface BrokenLine {
  /** From left to right, starting at 0. */
  runs: LineRun[];
  height: number;
  leadAbove: number;
  /** The largest of its fonts. */
  ascent: number;
  descent: number;
  /** Its height if it were single-spaced. */
  singleH: number;
  trailingSpace?: true;
  softBreakAfter?: number;
}

/** At least one line. `width` is infinite for text that does not wrap. */
export function breakParagraphLines(
  paragraph: Paragraph,
  width: number,
  pass: TextPass,
  firstLineOffset = 0,
): BrokenLine[] {
  const { metrics } = pass;
  const pieces = assignBidiLevels(makePieces(paragraph, pass));
  const lines: BrokenLine[] = [];
  let line: TextPiece[] = [];
  let used = 0;
  const room = () => (lines.length ? width : width - firstLineOffset);
  const finish = (done: TextPiece[], carried: TextPiece[] = []): BrokenLine => {
    const built = buildLine(done, paragraph, pass);
    lines.push(built);
    line = carried;
    used = sum(carried.map(piece => pieceWidth(piece, metrics)));
    return built;
  };

  for (const [order, piece] of pieces.entries()) {
    piece.logicalOrder = order;
    if (piece.isBreak) {
      finish(line).softBreakAfter = piece.format.srcRun;
      continue;
    }
    const needed = pieceWidth(piece, metrics);
    while (line.length && !piece.isSpace && used + needed > room()) {
      const end = allowedEnd(line, piece);
      finish(line.slice(0, end), line.slice(end));
    }
    if (!line.length && needed > room() && piece.text.length > 1) {
      const parts = splitPieceToWidth(piece, room(), metrics);
      for (const part of parts.slice(0, -1)) finish([part]);
      // No word joins the last part, but the space or line break after it does.
      line = parts.slice(-1);
      used = Number.POSITIVE_INFINITY;
    } else {
      line.push(piece);
      used += needed;
    }
  }
  if (line.length || !lines.length || pieces.at(-1)?.isBreak) finish(line);
  return lines;
}

/** How many pieces stay on a full line, so that no word is torn, no closing mark begins the next and no opening one ends it. */
function allowedEnd(line: readonly TextPiece[], overflowing: TextPiece): number {
  let end = line.length;
  for (; end > 1; end--) {
    const [last, next] = [line[end - 1] as TextPiece, line[end] ?? overflowing];
    if (last.isSpace || !(next.continues || cannotStartLine(next) || cannotEndLine(last))) break;
  }
  return end;
}

function buildLine(pieces: readonly TextPiece[], paragraph: Paragraph, pass: TextPass): BrokenLine {
  const kept = pieces.slice(0, pieces.findLastIndex(piece => !piece.isSpace) + 1);
  const styles = kept.length
    ? new Set(kept.map(({ format }) => format.style))
    : [runFontStyle(paragraph.runs[0], pass)];
  let [ascent, descent, size] = [0, 0, 0];
  for (const style of styles) {
    const font = pass.metrics.metrics(style);
    ascent = Math.max(ascent, font.ascent);
    descent = Math.max(descent, font.descent);
    size = Math.max(size, style.fontSizePx);
  }
  const height = lineHeightPx(paragraph, size, pass.scale, pass.lnSpcReduction);
  const line: BrokenLine = {
    runs: kept.length ? placeRuns(kept, pass) : caretRuns(paragraph, ascent, pass),
    height,
    leadAbove: firstBaselineOffset(paragraph, height, descent) - ascent,
    ascent,
    descent,
    singleH: LINE_HEIGHT_FACTOR * size,
  };
  if (kept.length < pieces.length) line.trailingSpace = true;
  return line;
}

function placeRuns(pieces: readonly TextPiece[], { metrics }: TextPass): LineRun[] {
  let x = 0;
  return reorderPiecesVisually(pieces).map(piece => {
    const run = pieceRun(piece, x, metrics);
    x += run.widthPx;
    return run;
  });
}

/** An empty line keeps a run without text, which tells an editor in what font typing goes on. */
function caretRuns({ runs: [first] }: Paragraph, ascentPx: number, pass: TextPass): LineRun[] {
  if (!first) return [];
  const { fontFamily, fontSizePx, bold, italic } = runFontStyle(first, pass);
  const { color = DEFAULT_TEXT_COLOR, underline = false } = first;
  const font = { fontFamily, fontSizePx, bold, italic, ascentPx };
  return [{ text: "", x: 0, baselineY: 0, widthPx: 0, srcRunIdx: 0, color, underline, ...font }];
}

/** Exact spacing is neither shrunk nor reduced. */
export function lineHeightPx(
  { lineExact, lineHeight = 100 }: Paragraph,
  fontSizePx: number,
  scale: number,
  reduction = 0,
): number {
  if (lineExact !== undefined) return ptToPx(lineExact, scale);
  return LINE_HEIGHT_FACTOR * fontSizePx * (lineHeight / 100) * (1 - reduction);
}

/** From a line's top to its baseline. */
function firstBaselineOffset(
  { lineExact, lineHeight = 100 }: Paragraph,
  height: number,
  descent: number,
) {
  const spaced = lineExact !== undefined || lineHeight !== 100;
  return spaced ? FIRST_BASELINE_RATIO * height : height - descent;
}
