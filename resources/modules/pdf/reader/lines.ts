import type { TextContent } from "pdfjs-dist/types/src/display/api.d.ts";
import type { PdfPoint, PdfRect } from "../../../../bridge/records/pdf.ts";
import { boundsOf } from "../../../../main/pdf/geometry.ts";

/** Where a stretch of text stands. */
export interface Baseline {
  readonly origin: PdfPoint;
  /** Degrees, counter-clockwise. */
  readonly angle: number;
  readonly size: number;
}

/** Text on one baseline without a wide gap: a line of a paragraph, or a cell of a table. */
export interface TextLine extends Baseline {
  text: string;
  width: number;
  /** Of the browser's, the nearest to its font. */
  readonly family: string;
  /** What the file calls its font; empty before the page was drawn. */
  readonly fontName: string;
}

/** The point that lies so far along a baseline, and so far above it. */
export function pointOn({ origin: [x, y], angle }: Baseline, along: number, up: number): PdfPoint {
  const [cos, sin] = [Math.cos((angle * Math.PI) / 180), Math.sin((angle * Math.PI) / 180)];
  return [x + along * cos - up * sin, y + along * sin + up * cos];
}

/** How far a point lies along a baseline, and how far above it. */
export function seenFrom(line: Baseline, [x, y]: PdfPoint): PdfPoint {
  const turnedBack: Baseline = { ...line, origin: [0, 0], angle: -line.angle };
  return pointOn(turnedBack, x - line.origin[0], y - line.origin[1]);
}

/** The corners around a stretch of a line, in the order of a markup: top left, top right, bottom left, bottom right. */
export function quadOf(line: Baseline, from: number, to: number): number[] {
  return [0.9, -0.22].flatMap(up =>
    [from, to].flatMap(along => pointOn(line, along, up * line.size)),
  );
}

export function rectOf(line: TextLine): PdfRect {
  return boundsOf(quadOf(line, 0, line.width));
}

export function linesOf(
  { items, styles }: TextContent,
  nameOf: (font: string) => string,
): TextLine[] {
  const lines: TextLine[] = [];
  let isSpaced = false;
  for (const item of items) {
    if (!("str" in item)) continue;
    if (!item.str.trim()) {
      isSpaced ||= item.str !== "";
      continue;
    }
    const [a, b, c, d, x, y] = item.transform;
    const piece: TextLine = {
      text: item.str,
      origin: [x, y],
      angle: Math.round((Math.atan2(b, a) * 180) / Math.PI),
      size: Math.hypot(c, d),
      width: item.width,
      fontName: nameOf(item.fontName),
      family: styles[item.fontName]?.fontFamily ?? "sans-serif",
    };
    const line = lines.at(-1);
    if (!line || !extend(line, piece, isSpaced)) lines.push(piece);
    isSpaced = false;
  }
  return lines;
}

function extend(line: TextLine, piece: TextLine, isSpaced: boolean): boolean {
  const [along, up] = seenFrom(line, piece.origin);
  const gap = (along - line.width) / line.size;
  if (piece.angle !== line.angle || Math.abs(up) > 0.2 * line.size || gap < -0.5 || gap > 0.7)
    return false;
  line.text += (isSpaced || gap > 0.18) && !line.text.endsWith(" ") ? ` ${piece.text}` : piece.text;
  line.width = along + piece.width;
  return true;
}
