/** Where the pieces of a rebuilt text go. */
import type { PdfPoint } from "../../../../bridge/records/pdf.ts";
import type { Matrix } from "../../geometry.ts";
import { isBlank } from "../fold.ts";
import type { KeepRun } from "./keep.ts";
import { type PlannedStyle, type StylePlan, styleRunsOf, type WidthOf } from "./styles.ts";

export interface Setting {
  readonly text: string;
  readonly plan: StylePlan | undefined;
  /** Its translation is where the first line begins. */
  readonly matrix: Matrix;
  readonly leading: number;
  readonly lineXOffsets: readonly number[];
  readonly widthOf: WidthOf;
  sizeOf(style: PlannedStyle | undefined): number;
}

export interface Layout {
  readonly drawn: {
    readonly text: string;
    readonly style: PlannedStyle | undefined;
    readonly at: PdfPoint;
    /** The kept object that it follows. */
    readonly after?: KeepRun | undefined;
  }[];
  /**
   * `by` is a displacement from the run's old origin, not a new position.
   */
  readonly moved: { readonly run: KeepRun; readonly by: PdfPoint }[];
}

/** Of a font's size, for a space that it has no glyph for. */
const spaceWidth = 0.28;

/**
 * Offsets count UTF-16 units, as the plan does. `end` leaves out the line break, so the next line
 * starts at `end + 1`.
 */
function linesOf({ text, leading, lineXOffsets, matrix: [, , c, d, x, y] }: Setting) {
  let next = 0;
  return text.split("\n").map((line, index) => {
    const start = next;
    next += line.length + 1;
    const down = index * leading;
    // Lines advance along the matrix's second axis, so turned text works too. With c 0, d 1, y 700
    // and leading 14, the third line is at 700 - 28 = 672.
    return { start, end: next - 1, x: x + (lineXOffsets[index] ?? 0) - c * down, y: y - d * down };
  });
}

function piecesOf({ text, plan, widthOf }: Setting, start: number, end: number) {
  return styleRunsOf(text.slice(start, end), plan?.slice(start, end), widthOf);
}

/** All of it is drawn anew. */
export function plainLayout(setting: Setting): Layout {
  const [a, b] = setting.matrix;
  const drawn = linesOf(setting).flatMap(({ start, end, x, y }) =>
    piecesOf(setting, start, end).map(({ text, style, xPt }) => ({
      text,
      style,
      at: [x + a * xPt, y + b * xPt] as PdfPoint,
    })),
  );
  return { drawn, moved: [] };
}

/** Only what lies between the kept objects is drawn, in upright text. Undefined when a width is unknown. */
export function layoutAround(setting: Setting, runs: readonly KeepRun[]): Layout | undefined {
  // The runs must come in text order, because `done` jumps to the end of each one. Measured widths
  // are scaled here, while `advW` is added as it is.
  const [scale] = setting.matrix;
  const layout: Layout = { drawn: [], moved: [] };
  for (const line of linesOf(setting)) {
    let pen = line.x;
    let done = line.start;
    let previous: { run: KeepRun; x: number } | undefined;
    const drawUpTo = (end: number) => {
      const after = layout.moved.at(-1)?.run;
      for (const { text, style, xPt } of piecesOf(setting, done, end)) {
        if (isBlank(text)) continue;
        layout.drawn.push({ text, style, at: [pen + xPt * scale, line.y], after });
        // Something visible now stands between the runs, so the next one is placed by the pen and
        // not by its old distance.
        previous = undefined;
      }
      pen += advanceOf(setting, done, end) * scale;
    };
    for (const run of runs.filter(({ startK }) => startK >= line.start && startK < line.end)) {
      drawUpTo(run.startK);
      // Measured widths are ignored here: if runs were at 100 and 130 and the first is now at 120,
      // the second goes to 150.
      if (previous && follows(run, previous.run)) pen = previous.x + run.origX - previous.run.origX;
      layout.moved.push({ run, by: [pen - run.origX, line.y - run.origY] });
      previous = { run, x: pen };
      pen += run.advW;
      done = run.endK;
    }
    drawUpTo(line.end);
    // An unknown width turns the pen into NaN, and later additions keep it, so one check at the
    // line's end is enough.
    if (Number.isNaN(pen)) return undefined;
  }
  return layout;
}

/** Neighbours on one baseline keep their distance exactly. */
function follows(run: KeepRun, earlier: KeepRun): boolean {
  return Math.abs(run.origY - earlier.origY) < 0.5 && run.origX > earlier.origX;
}

function advanceOf({ text, plan, widthOf, sizeOf }: Setting, start: number, end: number): number {
  let advance = 0;
  let offset = start;
  for (const character of text.slice(start, end)) {
    // A surrogate pair is one character but two plan entries, hence `offset` grows by the
    // character's length.
    const style = plan?.[offset];
    // Only a blank has a fallback, 2.8 at size 10.
    const guessed = isBlank(character) ? spaceWidth * sizeOf(style) : Number.NaN;
    advance += widthOf(character, style) ?? guessed;
    offset += character.length;
  }
  return advance;
}
