import type { TextContent, TextItem } from "pdfjs-dist/types/src/display/api.d.ts";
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
  readonly text: string;
  readonly width: number;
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

/** Whether some of it shows in an area of its page: what was cropped off is still in the file. */
export function isInSight(line: Baseline & { readonly width: number }, area: PdfRect): boolean {
  const middle = 0.35 * line.size;
  const ends = [...pointOn(line, 0, middle), ...pointOn(line, line.width, middle)];
  const [x0, y0, x1, y1] = boundsOf(ends);
  return x1 >= area[0] && x0 <= area[2] && y1 >= area[1] && y0 <= area[3];
}

/** What the file draws at once, seen along its baseline. */
interface Piece extends TextLine {
  /** Its place in the order of drawing. */
  readonly index: number;
  readonly isAfterBlank: boolean;
  readonly start: number;
  readonly end: number;
  /** How high its baseline lies. */
  readonly level: number;
}

export function linesOf(
  { items, styles }: TextContent,
  nameOf: (font: string) => string,
): TextLine[] {
  const runs: [Piece, ...Piece[]][] = [];
  const sizeIn = sizesOf(items);
  let [index, isAfterBlank] = [0, false];
  for (const item of items) {
    if (!("str" in item)) continue;
    if (!item.str.trim()) {
      isAfterBlank ||= item.str !== "";
      continue;
    }
    const { origin, angle, size: drawnSize } = baselineOf(item);
    const size = sizeIn(item.fontName, drawnSize);
    const [start, level] = seenFrom({ origin: [0, 0], angle, size }, origin);
    const piece: Piece = {
      text: item.str,
      origin,
      angle,
      size,
      width: item.width,
      fontName: nameOf(item.fontName),
      family: styles[item.fontName]?.fontFamily ?? "sans-serif",
      index: index++,
      isAfterBlank,
      start,
      end: start + item.width,
      level,
    };
    const run = runs.at(-1);
    if (run && goesOn(run, piece)) run.push(piece);
    else runs.push([piece]);
    isAfterBlank = false;
  }
  return withLateLetters(runs).map(lineOf);
}

export function baselineOf({ transform: [a, b, c, d, x, y] }: TextItem): Baseline {
  const angle = Math.round((Math.atan2(b, a) * 180) / Math.PI);
  return { origin: [x, y], angle, size: Math.hypot(c, d) };
}

/** A font that is made of drawings may count in units of its own: the width of its letters tells how large it shows. */
function sizesOf(items: TextContent["items"]): (font: string, size: number) => number {
  const keyOf = (font: string, size: number) => `${font} ${size}`;
  const letters = new Map<string, { count: number; width: number }>();
  for (const item of items) {
    if (!("str" in item) || !item.str.trim()) continue;
    const key = keyOf(item.fontName, Math.hypot(item.transform[2], item.transform[3]));
    const { count, width } = letters.get(key) ?? { count: 0, width: 0 };
    letters.set(key, { count: count + item.str.length, width: width + item.width });
  }
  return (font, size) => {
    const { count, width } = letters.get(keyOf(font, size)) ?? { count: 1, width: 0 };
    return width / count > 4 * size ? (2 * width) / count : size;
  };
}

function goesOn(run: readonly [Piece, ...Piece[]], piece: Piece): boolean {
  const [{ angle, level, size }] = run;
  const gap = (piece.start - (run.at(-1) ?? run[0]).end) / size;
  const isLevel = piece.angle === angle && Math.abs(piece.level - level) <= 0.2 * size;
  return isLevel && gap >= -0.5 && gap <= 0.7;
}

/** Letters that a font lacks come from another one, and are drawn behind the others into the gaps left for them. */
function withLateLetters(runs: readonly [Piece, ...Piece[]][]): [Piece, ...Piece[]][] {
  const lines: [Piece, ...Piece[]][] = [];
  for (const run of runs) {
    const [line, ...others] = lines.filter(line => standsBeside(line, run));
    if (line) line.push(...run, ...others.flat());
    else lines.push([...run]);
    for (const other of others) lines.splice(lines.indexOf(other), 1);
  }
  return lines;
}

/** With no more than a blank between them, and not drawn over each other. */
function standsBeside(line: readonly [Piece, ...Piece[]], run: readonly [Piece, ...Piece[]]) {
  const [{ angle, level, size }] = line;
  const [first] = run;
  if (first.angle !== angle || Math.abs(first.level - level) > 0.02 * size) return false;
  const gaps = line.flatMap(a => run.map(b => Math.max(b.start - a.end, a.start - b.end) / size));
  return gaps.every(gap => gap > -0.2) && gaps.some(gap => gap < 0.35);
}

function lineOf(pieces: readonly [Piece, ...Piece[]]): TextLine {
  const [{ angle, size, family, fontName }] = pieces;
  const ordered = pieces.toSorted((a, b) => a.start - b.start);
  const [first = pieces[0]] = ordered;
  let text = "";
  for (const [i, piece] of ordered.entries()) {
    const before = ordered[i - 1];
    const isNext = piece.index - 1 === before?.index;
    const gap = before ? (piece.start - before.end) / size : 0;
    const isBlank = isNext ? piece.isAfterBlank || gap > 0.18 : gap > 0.08;
    text += `${isBlank && !text.endsWith(" ") ? " " : ""}${piece.text}`;
  }
  const width = Math.max(...pieces.map(({ end }) => end)) - first.start;
  return { text, origin: first.origin, angle, size, width, family, fontName };
}
