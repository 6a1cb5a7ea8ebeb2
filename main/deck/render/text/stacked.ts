/** Text whose characters stand one under the other, in columns. */

import { defined, sum } from "../../../common/values.ts";
import type { Paragraph } from "../../model/index.ts";
import type { FontStyle } from "../metrics.ts";
import { largest } from "../numbers.ts";
import { type LineRun, type TextLayout, type TextLine, TURNED_ASCENT } from "../scene/index.ts";
import { type Bullet, paragraphBullets } from "./bullets.ts";
import { isCjk, splitGraphemes } from "./characters.ts";
import { anchorOffset, innerBox, type TextFrame } from "./frame.ts";
import { lineHeightPx } from "./lines.ts";
import { alignOffset, spaceAfter, spaceBefore } from "./paragraphs.ts";
import { makePieces, pieceRun, runFontStyle, type TextPass, type TextPiece } from "./pieces.ts";

/** A character or a turned word, with its baseline counted from its own top. */
interface Glyph {
  /**
   * `baselineY` counts from the glyph's top until `stackParagraph` adds the height already filled.
   */
  run: LineRun;
  advance: number;
}

interface Stack {
  /**
   * Runs count from the column's top and have no final `x` until `layoutStackedVertical` knows
   * where the column stands.
   */
  runs: LineRun[];
  height: number;
  softBreakAfter?: number;
}

/**
 * Height and width change roles here: a column wraps at the box's height, the paragraph's
 * alignment moves it up or down, and the anchor places all columns across the width.
 */
export function layoutStackedVertical(frame: TextFrame): TextLayout {
  const { body, metrics, vp } = frame;
  const { anchor = "top", wrap, autofit, vert } = body;
  const { insets, width, height } = innerBox(frame);
  // A stored scale is taken as it is; no smaller one is tried here.
  const fontScale = autofit === "shrink" ? (body.fontScale ?? 1) : 1;
  const pass = { metrics, scale: vp.scale, fontScale, lnSpcReduction: 0 };
  const upright = vert === "wordArtVert";
  const bullets = paragraphBullets(body.paragraphs, pass);
  const room = wrap ? height : Number.POSITIVE_INFINITY;
  const columns = body.paragraphs.flatMap((paragraph, i) =>
    spaceColumns(stackParagraph(paragraph, bullets[i], room, upright, pass), paragraph, pass),
  );

  const total = sum(columns.map(column => column.before + column.width + column.after));
  let across = anchorOffset(anchor, width - total);
  const lines = columns.map((column): TextLine => {
    const { runs, paraStart, softBreakAfter, align } = column;
    // The space before must be added before `left` is taken, and width and space after only then,
    // or the column would stand inside its own spacing.
    across += column.before;
    // Columns run from right to left unless upright. In a box 100 wide, a first column of 24
    // starts at 76, or at 0 when upright.
    const left = upright ? across : width - across - column.width;
    across += column.width + column.after;
    const top = alignOffset(align, height, column.height);
    for (const run of runs) {
      // A turned run is centred by its font size, an upright one by its width. In a column of 24,
      // a turned 20-pixel font gets 22 and an upright character 10 wide gets 7.
      run.x = left + (column.width + (run.rotate90 ? run.fontSizePx : -run.widthPx)) / 2;
      run.baselineY += top;
    }
    return defined({ runs, top, height: column.height, paraStart, softBreakAfter, align });
  });
  const contentHeight = largest(lines.map(line => line.top + line.height));
  return { lines, insets, anchor, fontScale, contentHeight, wrap, autofit, vert };
}

/**
 * `add` fills the open column and `close` puts it away, at a line break, at an overflow and at the
 * end. The result has at least one column, so an empty paragraph still takes up width.
 */
function stackParagraph(
  paragraph: Paragraph,
  bullet: Bullet | undefined,
  room: number,
  upright: boolean,
  pass: TextPass,
): Stack[] {
  const closed: Stack[] = [];
  let open: Stack = { runs: [], height: 0 };
  const close = (softBreakAfter?: number) => {
    closed.push({ ...open, softBreakAfter });
    open = { runs: [], height: 0 };
  };
  const add = ({ run, advance }: Glyph) => {
    // A glyph higher than the room stays in a column of its own; without the first test an empty
    // column would precede it. Glyphs are judged one by one, so an upright word can go on in the
    // next column.
    if (open.runs.length && open.height + advance > room) close();
    open.runs.push({ ...run, baselineY: run.baselineY + open.height });
    open.height += advance;
  };
  if (bullet) add(uprightGlyph(bullet.run, bullet.style, 0, pass));
  for (const piece of makePieces(paragraph, pass)) {
    if (piece.isBreak) close(piece.format.srcRun);
    else glyphsOf(piece, upright, pass).forEach(add);
  }
  close();
  return closed;
}

/** Words of other scripts lie on their side between East Asian characters, unless all must stand upright. */
function glyphsOf(piece: TextPiece, upright: boolean, pass: TextPass): Glyph[] {
  // Raised text gets no shift here, but `baselinePct` stays, so `pieceWidth` still measures it
  // smaller.
  const { baselineShiftPx: _, ...drawn } = piece.format.drawn;
  const { style, ls } = piece.format;
  // A space has no visible character and so is not turned: it takes the height of an upright
  // glyph.
  if (!upright && /\S/.test(piece.text) && ![...piece.text].some(isCjk)) {
    const run = pieceRun({ ...piece, format: { ...piece.format, drawn } }, 0, pass.metrics);
    const baselineY = TURNED_ASCENT * run.fontSizePx;
    return [{ run: { ...run, baselineY, rotate90: true }, advance: run.widthPx }];
  }
  // Letter spacing goes into the advance instead of the width. Left in the width, it would push
  // the character off the middle of its column.
  const { letterSpacingPx: __, ...unspaced } = drawn;
  const format = { ...piece.format, ls: 0, drawn: unspaced };
  return splitGraphemes(piece.text).map(text =>
    uprightGlyph(pieceRun({ text, format }, 0, pass.metrics), style, ls, pass),
  );
}

function uprightGlyph(run: LineRun, style: FontStyle, spacing: number, pass: TextPass): Glyph {
  const { ascent, descent } = pass.metrics.metrics(style);
  return { run: { ...run, baselineY: ascent }, advance: ascent + descent + spacing };
}

/** A paragraph's columns with their widths, and the space before the first and after the last. */
function spaceColumns(stacks: Stack[], paragraph: Paragraph, pass: TextPass) {
  const widths = stacks.map(({ runs }) => {
    // An empty column has no runs to measure and takes the default font size.
    const size =
      largest(runs.map(run => run.fontSizePx)) || runFontStyle(undefined, pass).fontSizePx;
    return lineHeightPx(paragraph, size, pass.scale);
  });
  // Percentages for the space before and after refer to the first column's width, which includes
  // the paragraph's line spacing.
  const [first = 0] = widths;
  return stacks.map((stack, i) => ({
    ...stack,
    width: widths[i] ?? 0,
    paraStart: i === 0,
    align: paragraph.align,
    before: i === 0 ? spaceBefore(paragraph, first, pass.scale) : 0,
    after: i === stacks.length - 1 ? spaceAfter(paragraph, first, pass.scale) : 0,
  }));
}
