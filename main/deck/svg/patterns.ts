/*
 * Makes the paint for a preset pattern. The preset's rows of bits become one path of filled dots
 * over a background square, and the pen stores both as an SVG pattern. What comes back is the
 * `url(#…)` value to use as a fill, and equal patterns within one element share one definition.
 */
import type { PatternRenderFill } from "../render/scene/index.ts";
import { tag } from "./markup.ts";
import type { Pen } from "./pen.ts";

/** A cell of 8 by 8 dots: one byte for each row, and rows that are missing repeat from the first. */
// biome-ignore format: a table
const CELLS = new Map(Object.entries({
  pct5: "8000000008000000", pct10: "80000800", pct20: "88002200", pct25: "8822", pct30: "aa44aa11",
  pct40: "aa55aa51aa55aa15", pct50: "aa55", pct60: "ee55bb55", pct70: "77dd", pct75: "77ffddff",
  pct80: "effffeff", pct90: "fffffff7ffffff7f",
  horz: "ff00000000000000", ltHorz: "ff000000", narHorz: "ff00", dkHorz: "ffff0000", dashHorz: "f00000000f000000",
  vert: "80", ltVert: "88", narVert: "55", dkVert: "cc", dashVert: "8080808008080808",
  dnDiag: "8040201008040201", ltDnDiag: "88442211", dkDnDiag: "cc663399", wdDnDiag: "c1e070381c0e0783",
  upDiag: "0102040810204080", ltUpDiag: "11224488", dkUpDiag: "3366cc99", wdUpDiag: "83070e1c3870e0c1",
  dashDnDiag: "0000884422110000", dashUpDiag: "0000112244880000",
  cross: "ff80808080808080", lgGrid: "ff80808080808080", smGrid: "ff888888", dotGrid: "aa00800080008000",
  diagCross: "8142241818244281", smCheck: "99666699", lgCheck: "f0f0f0f00f0f0f0f",
  smConfetti: "8008400210012004", lgConfetti: "b130031bd8c00c8d",
  horzBrick: "ff808080ff080808", diagBrick: "0102040818244281",
  solidDmnd: "10387cfe7c381000", openDmnd: "8244281028448201", dotDmnd: "8000220008002200",
  plaid: "aa55aa55f0f0f0f0", sphere: "77898f8f7798f8f8", weave: "8854224588142251", divot: "0010081000800180",
  shingle: "038448300c020101", wave: "001825c0", trellis: "ff66ff99", zigZag: "81422418",
}));

export function patternPaint({ preset, fg, bg, cellPx }: PatternRenderFill, pen: Pen): string {
  // Two hex digits make a row. A preset that is not in the table is drawn with the rows of
  // `pct50`.
  const rows = (CELLS.get(preset) ?? "aa55").match(/../g) ?? [];
  let dots = "";
  // With only two rows, y = 0, 2, 4, 6 take the first and the others the second.
  for (let y = 0; y < 8; y++) {
    // The padding keeps a bit's index equal to its column: 0c is 1100 in binary and must become
    // 00001100.
    const bits = Number.parseInt(rows[y % rows.length] ?? "0", 16)
      .toString(2)
      .padStart(8, "0");
    // Neighbouring dots become one rectangle: 00001100 in row 2 gives `M4 2h2v1h-2z`.
    for (const { index, 0: set } of bits.matchAll(/1+/g))
      dots += `M${index} ${y}h${set.length}v1h-${set.length}z`;
  }
  // The viewBox scales the 8 by 8 dots to `cellPx`, so the path can count in whole dots.
  const cell = {
    patternUnits: "userSpaceOnUse",
    width: cellPx,
    height: cellPx,
    viewBox: [0, 0, 8, 8],
  };
  return pen.define(
    "pattern",
    cell,
    tag("rect", { width: 8, height: 8, fill: bg }) + tag("path", { d: dots, fill: fg }),
  );
}
