/** Text that runs from right to left. */
import bidiFactory from "bidi-js";
import type { Paragraph } from "../../model/index.ts";
import { largest, smallest } from "../numbers.ts";
import type { TextPiece } from "./pieces.ts";

const RTL_CHARS = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF]/;
const STRONG_CHARS = /[A-Za-z\u00C0-\uD7FF\uF900-\uFDFF\uFE70-\uFEFF]/;

interface BidiEngine {
  getEmbeddingLevels(text: string): { levels: Uint8Array };
}
let engine: BidiEngine | undefined;

/** The paragraph's first letter is one of a script that runs from right to left. */
export function paragraphLooksRtl({ runs }: Paragraph): boolean {
  for (const { text } of runs) {
    const first = STRONG_CHARS.exec(text);
    if (first) return RTL_CHARS.test(first[0]);
  }
  return false;
}

/** The pieces with their levels, cut where the direction changes; as they came when all runs one way. */
export function assignBidiLevels(pieces: TextPiece[]): TextPiece[] {
  if (!pieces.some(({ text }) => RTL_CHARS.test(text))) return pieces;
  // The package's types describe another export than the one that it has.
  engine ??= (bidiFactory as unknown as () => BidiEngine)();
  // A line feed would begin a paragraph with a direction of its own; the line separator does not.
  const whole = pieces.map(({ text, isBreak }) => (isBreak ? "\u2028" : text)).join("");
  const { levels } = engine.getEmbeddingLevels(whole);
  const parts: TextPiece[] = [];
  let at = 0;
  for (const piece of pieces) {
    let start = 0;
    for (let end = 1; end <= piece.text.length; end++) {
      const level = levels[at + start] ?? 0;
      const inPair = (piece.text.codePointAt(end - 1) ?? 0) > 0xffff;
      if (end < piece.text.length && (inPair || levels[at + end] === level)) continue;
      parts.push({ ...piece, text: piece.text.slice(start, end), level });
      start = end;
    }
    at += piece.text.length;
  }
  return parts;
}

/** The pieces of one line from left to right. */
export function reorderPiecesVisually(pieces: readonly TextPiece[]): readonly TextPiece[] {
  const levels = pieces.map(({ level = 0 }) => level);
  const lowestOdd = smallest(
    levels.filter(level => level % 2),
    Number.POSITIVE_INFINITY,
  );
  let order = pieces;
  for (let level = largest(levels); level >= lowestOdd; level--) order = reverseFrom(order, level);
  return order;
}

function reverseFrom(pieces: readonly TextPiece[], level: number): TextPiece[] {
  const result: TextPiece[] = [];
  let start = 0;
  for (const piece of pieces) {
    if ((piece.level ?? 0) >= level) result.splice(start, 0, piece);
    else start = result.push(piece);
  }
  return result;
}
