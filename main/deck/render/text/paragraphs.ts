/** Paragraphs one under the other, in a column of a given width. */

import { defined, sum } from "../../../common/values.ts";
import type { Align, Paragraph } from "../../model/index.ts";
import { type LineRun, MARGIN_PER_LEVEL, type TextLine } from "../scene/index.ts";
import { emuToPx, ptToPx } from "../units.ts";
import { paragraphLooksRtl } from "./bidi.ts";
import { type Bullet, paragraphBullets } from "./bullets.ts";
import { justify } from "./justify.ts";
import { breakParagraphLines } from "./lines.ts";
import type { TextPass } from "./pieces.ts";

/**
 * Without `wrap` lines end only at line breaks, but `width` still serves to align them.
 */
export interface Column {
  width: number;
  wrap: boolean;
  /** No space follows the last paragraph. */
  trimEdgeSpacing?: boolean;
}

export interface PlacedLines {
  lines: TextLine[];
  contentHeight: number;
  /** 0 when it is not known. */
  inkBottom: number;
}

/**
 * `placed.contentHeight` is both the result and the cursor: `appendParagraph` puts each line at
 * its present value and then moves it down. Paragraphs must therefore be appended in reading
 * order.
 */
export function layoutParagraphs(
  paragraphs: readonly Paragraph[],
  column: Column,
  pass: TextPass,
): PlacedLines {
  const placed: PlacedLines = { lines: [], contentHeight: 0, inkBottom: 0 };
  const bullets = paragraphBullets(paragraphs, pass);
  for (const [i, paragraph] of paragraphs.entries()) {
    const singleH = appendParagraph(placed, paragraph, bullets[i], column, pass);
    if (column.trimEdgeSpacing && i === paragraphs.length - 1) break;
    placed.contentHeight += spaceAfter(paragraph, singleH, pass.scale);
  }
  return placed;
}

/**
 * The fixed and the relative part add up. 6 points are 8 pixels at scale 1, and 50 % of a 24-pixel
 * line are 12 more.
 */
export const spaceBefore = (paragraph: Paragraph, line: number, scale: number): number =>
  ptToPx(paragraph.spaceBefore ?? 0, scale) + (line * (paragraph.spaceBeforePct ?? 0)) / 100;
export const spaceAfter = (paragraph: Paragraph, line: number, scale: number): number =>
  ptToPx(paragraph.spaceAfter ?? 0, scale) + (line * (paragraph.spaceAfterPct ?? 0)) / 100;

/** How much of the room that is left goes before the text. */
export function alignOffset(align: Align | undefined, available: number, used: number): number {
  // Text wider than its room gives a negative offset, so centred text sticks out equally on both
  // sides: 100 - 120 gives -10.
  if (align === "center") return (available - used) / 2;
  return align === "right" ? available - used : 0;
}

const widthOf = (runs: readonly LineRun[]) => sum(runs.map(run => run.widthPx));

/** Gives the height of a single-spaced line of the paragraph. */
function appendParagraph(
  placed: PlacedLines,
  paragraph: Paragraph,
  bullet: Bullet | undefined,
  column: Column,
  pass: TextPass,
): number {
  // A margin of 0 counts as given; only a missing one is derived from the level.
  const marL = emuToPx(paragraph.marL ?? (paragraph.level ?? 0) * MARGIN_PER_LEVEL, pass.scale);
  const indent = emuToPx(paragraph.indent ?? 0, pass.scale);
  const width = Math.max(column.width - marL, 1);
  // With a margin of 4, an indent of -20 and a bullet 10 wide, the bullet stands at 0 rather than
  // -16. The first line's offset is then 0 + 10 - 4 = 6, which puts the text at 10, right behind
  // the bullet.
  const bulletX = Math.max(marL + indent, 0);
  // Like a bullet, a first line never hangs out of its column.
  const firstOffset = bullet
    ? Math.max(bulletX + bullet.run.widthPx - marL, 0)
    : Math.max(indent, -marL);
  const align = paragraph.align ?? (paragraphLooksRtl(paragraph) ? "right" : undefined);
  const room = column.wrap ? width : Number.POSITIVE_INFINITY;
  const lines = breakParagraphLines(paragraph, room, pass, firstOffset);
  const singleH = lines[0]?.singleH ?? 0;
  // This must come before the paragraph's own lines are added, since an empty list is what marks
  // the first paragraph.
  if (placed.lines.length) placed.contentHeight += spaceBefore(paragraph, singleH, pass.scale);

  for (const [i, line] of lines.entries()) {
    const top = placed.contentHeight;
    const baseline = top + line.leadAbove + line.ascent;
    const offset = i ? 0 : firstOffset;
    // The paragraph's last line and a line ended by a break keep their natural width when
    // justified.
    const wrapped = i < lines.length - 1 && line.softBreakAfter === undefined;
    const runs =
      align === "justify" && wrapped
        ? justify(line.runs, width - offset - widthOf(line.runs), pass.metrics)
        : line.runs;
    // The first line's offset counts as used room. In a column of 100, right-aligned text 20 wide
    // with an indent of 30 moves by 50 and starts at 80, so it still ends at the edge.
    const aligned = alignOffset(align, width, offset + widthOf(runs));
    for (const run of runs) {
      run.x += marL + offset + aligned;
      run.baselineY = baseline - (run.baselineShiftPx ?? 0);
    }
    // Added after the loop, because its `x` already counts from the column's edge and would
    // otherwise get the margin twice.
    if (bullet && !i) runs.unshift({ ...bullet.run, x: bulletX + aligned, baselineY: baseline });
    placed.lines.push(
      defined({
        runs,
        top,
        height: line.height,
        leadAbove: line.leadAbove || undefined,
        paraStart: !i,
        trailingSpace: line.trailingSpace,
        softBreakAfter: line.softBreakAfter,
        align: paragraph.align,
        level: paragraph.level || undefined,
        marLPx: marL || undefined,
        indentPx: indent || undefined,
      }),
    );
    placed.inkBottom = Math.max(placed.inkBottom, baseline + line.descent);
    placed.contentHeight += line.height;
  }
  return singleH;
}

/**
 * `top` and `baselineY` both count from the same origin and must move together.
 */
export function moveLine(line: TextLine, dx: number, dy: number): void {
  line.top += dy;
  for (const run of line.runs) {
    run.x += dx;
    run.baselineY += dy;
  }
}

/** Moves the lines of one long column into several; the last takes all that remain. */
export function flowColumns(
  lines: TextLine[],
  height: number,
  count: number,
  stride: number,
): PlacedLines {
  let [column, columnTop, contentHeight] = [0, 0, 0];
  for (const line of lines) {
    // `line.top` still counts from the top of the one long column here, as does `columnTop`; the
    // line is moved only afterwards.
    const top = line.top - columnTop;
    // A line at the top of a column stays there even if it is too high, as a new column would not
    // help it.
    if (column < count - 1 && top > 0 && top + line.height > height) {
      column++;
      columnTop = line.top;
    }
    moveLine(line, column * stride, -columnTop);
    contentHeight = Math.max(contentHeight, line.top + line.height);
  }
  return { lines, contentHeight, inkBottom: 0 };
}
