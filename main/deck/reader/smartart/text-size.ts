import { EMU_PER_POINT } from "../../../common/units.ts";

const largest = 26;
/** The width of an average letter and the height of a line, as shares of the font's size. */
const letter = 0.62;
const lineHeight = 1.35;

/** The size in points at which a number of lines fit a height in EMU. */
export function fitFontSize(height: number, lines: number, most = largest): number {
  return Math.max(
    8,
    Math.min(most, ((height / EMU_PER_POINT) * 0.82) / Math.max(lines, 1) / lineHeight),
  );
}

/** The size in points at which texts fit a box, no word being broken. */
export function fitTextSize(
  height: number,
  width: number,
  texts: readonly string[],
  most = largest,
): number {
  const usableWidth = (width / EMU_PER_POINT) * 0.92;
  const usableHeight = (height / EMU_PER_POINT) * 0.9;
  const words = texts.flatMap(text => text.split(/\s+/));
  const longest = words.reduce((length, word) => Math.max(length, word.length), 0);
  let size = fitFontSize(height, Math.max(texts.length, 1), most);
  if (longest > 0) size = Math.min(size, usableWidth / (longest * letter));
  for (let tries = 0; tries < 3; tries++) {
    const lines = texts.reduce(
      (sum, text) => sum + Math.max(1, Math.ceil((text.length * letter * size) / usableWidth)),
      0,
    );
    const needed = lines * lineHeight * size;
    if (needed <= usableHeight) break;
    size *= Math.sqrt(usableHeight / needed);
  }
  return Math.max(6, size);
}
