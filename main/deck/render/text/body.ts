/*
 * Lays out a text body, choosing a horizontal, stacked or rotated layout by `vert`. The horizontal
 * way first finds a font scale that fits, then deals the lines out to columns, and last shifts
 * them for the anchor, which needs the final heights. The rotated way runs the horizontal one in a
 * box with its sides swapped and then moves each run to its upright place.
 */
import { defined } from "../../../common/values.ts";
import type { TextBody } from "../../model/index.ts";
import { cosDeg, largest, sinDeg } from "../numbers.ts";
import { type LineRun, type TextLayout, TURNED_ASCENT } from "../scene/index.ts";
import { emuToPx } from "../units.ts";
import { hasVisibleText } from "./characters.ts";
import { anchorOffset, innerBox, type TextFrame } from "./frame.ts";
import { flowColumns, layoutParagraphs, moveLine, type PlacedLines } from "./paragraphs.ts";
import { layoutStackedVertical } from "./stacked.ts";

// biome-ignore format: a table
const AUTOFIT_STEPS: readonly (readonly [fontScale: number, lnSpcReduction: number])[] = [
  [0.925, 0], [0.85, 0.1], [0.775, 0.1], [0.7, 0.2], [0.625, 0.2],
  [0.55, 0.2], [0.475, 0.2], [0.4, 0.2], [0.325, 0.2], [0.25, 0.2],
];
/**
 * Applies only to the first layout, at the stored scale: for a room of 100, ink of 102 is left
 * alone, but 104 starts the shrinking, which then aims for 100 or less.
 */
const TOLERATED_OVERFLOW = 1.03;

/** Every line of a text with its runs in their places, relative to the box less its insets. */
export function layoutTextBody(frame: TextFrame): TextLayout {
  const { vert } = frame.body;
  if (vert === "vert" || vert === "vert270") return layoutRotatedText(frame, vert);
  return vert ? layoutStackedVertical(frame) : layoutHorizontal(frame);
}

function layoutHorizontal(frame: TextFrame): TextLayout {
  const { body, vp } = frame;
  const { anchor = "top", wrap, autofit } = body;
  const { insets, width, height } = innerBox(frame);
  const columns = Math.max(Math.floor(body.numCol ?? 1), 1);
  const gap = emuToPx(body.spcCol ?? 0, vp.scale);
  // Three columns with gaps of 10 in a width of 200 get (200 - 20) / 3 = 60 each.
  const columnWidth = Math.max((width - (columns - 1) * gap) / columns, 1);
  // The text is fitted as one long strip of column width, so its room is the height of all columns
  // together.
  const fit = fitText(frame, columnWidth, height * columns);
  const { lines, contentHeight, inkBottom } =
    columns > 1 ? flowColumns(fit.lines, height, columns, columnWidth + gap) : fit;
  // The difference turns negative when the text overflows: ink of 120 in a height of 100, anchored
  // in the middle, moves up by 10.
  const offset = anchorOffset(anchor, height - (inkBottom || contentHeight));
  for (const line of lines) moveLine(line, 0, offset);
  return defined({
    lines,
    insets,
    anchor,
    fontScale: fit.fontScale,
    lnSpcReduction: fit.lnSpcReduction || undefined,
    contentHeight,
    inkBottom: inkBottom || undefined,
    wrap,
    autofit,
    extrusion: extrusionOffset(body, vp.scale),
  });
}

/** The text in one column, shrunk step by step where its body asks for that. It never grows again. */
function fitText(frame: TextFrame, width: number, capacity: number) {
  const { body, metrics, vp, trimEdgeSpacing } = frame;
  const column = { width, wrap: body.wrap, trimEdgeSpacing };
  const layOut = (fontScale: number, lnSpcReduction: number) => {
    const pass = { metrics, scale: vp.scale, fontScale, lnSpcReduction };
    return { ...layoutParagraphs(body.paragraphs, column, pass), fontScale, lnSpcReduction };
  };
  if (body.autofit !== "shrink") return layOut(1, 0);
  const stored = layOut(body.fontScale ?? 1, body.lnSpcReduction ?? 0);
  // A stored scale is taken as final, even if the text overflows, unless the frame asks for a new
  // fit.
  const settled = body.fontScale !== undefined && !frame.refitAutofit;
  if (settled || inkHeight(stored) <= capacity * TOLERATED_OVERFLOW) return stored;
  let fit = stored;
  // Steps that would not make the text smaller are skipped: from a stored 0.8 the first one tried
  // is 0.775. The spacing reduction does not drop below the stored one. If no step fits, the last
  // one tried stands.
  for (const [fontScale, reduction] of AUTOFIT_STEPS) {
    if (fontScale >= stored.fontScale - 1e-6) continue;
    fit = layOut(fontScale, Math.max(reduction, stored.lnSpcReduction));
    if (inkHeight(fit) <= capacity) break;
  }
  return fit;
}

/** Empty lines before and after the text do not count. */
function inkHeight({ lines, contentHeight }: PlacedLines): number {
  const [first, last] = [lines.find(hasVisibleText), lines.findLast(hasVisibleText)];
  return first && last ? last.top + last.height - first.top : contentHeight;
}

function extrusionOffset({ extrusion3d }: TextBody, scale: number): TextLayout["extrusion"] {
  if (!extrusion3d) return undefined;
  const { color, depthEmu, latDeg, lonDeg } = extrusion3d;
  const depth = emuToPx(depthEmu, scale);
  // A depth of 10 with latitude 0 and longitude 30 shifts by -5 across and 0 down.
  return { color, dx: -depth * sinDeg(lonDeg), dy: depth * sinDeg(latDeg) * cosDeg(lonDeg) };
}

/** Laid out lying in the box turned on its side, then turned upright. */
function layoutRotatedText(frame: TextFrame, vert: "vert" | "vert270"): TextLayout {
  const { l, t, r, b } = frame.body.insets;
  // Calls the horizontal layout directly, since `vert` is still set in the body and layoutTextBody
  // would come back here. The swapped insets make the lying inner box as wide as the upright one
  // is high. `inkBottom` is left out because it was measured across the lines.
  const { inkBottom: _, ...lying } = layoutHorizontal({
    ...frame,
    body: { ...frame.body, insets: { l: t, t: l, r: b, b: r } },
    boxWidthPx: frame.boxHeightPx,
    boxHeightPx: frame.boxWidthPx,
  });
  const { insets, width, height } = innerBox(frame);
  const turn = (run: LineRun): LineRun => {
    const ascent = TURNED_ASCENT * run.fontSizePx;
    const top = run.baselineY - ascent;
    return vert === "vert"
      ? { ...run, x: width - top, baselineY: run.x + ascent, rotate90: true }
      : { ...run, x: top, baselineY: height - run.x + ascent, rotate270: true };
  };
  // Measured on the lying runs: how far a line reaches there is how far down it reaches once
  // turned.
  const ends = lying.lines.flatMap(({ runs }) => runs.map(run => run.x + run.widthPx));
  const lines = lying.lines.map(line => ({ ...line, runs: line.runs.map(turn) }));
  return { ...lying, lines, insets, vert, contentHeight: largest(ends) };
}
