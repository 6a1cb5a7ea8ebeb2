/*
 * Lays out upright columns that stand in a room with depth, one row of columns for each series.
 * Thickness, depth and row pitch are worked out as shares of the front width, and `fitRoom` takes
 * the resulting depth and returns the room that turns values and corners into places. The walls
 * are drawn first, then each column is built as three faces between two opposite corners, and
 * labels and legend come last.
 */
import { scaleChannels } from "../colors.ts";
import type { ChartPath } from "../scene/index.ts";
import { niceAxisScale } from "./axis-scale.ts";
import {
  drawFloorLabels,
  drawRoomLegend,
  drawRowLabels,
  drawWalls,
  fitRoom,
  type Place,
  type Room,
} from "./room-3d.ts";
import type { ChartSheet } from "./sheet.ts";
import { chartExtent, gapOf, numbersOf, pointCount } from "./values.ts";

/** Columns in rows one behind the other, the first series in front. */
export function layoutBar3dChart(sheet: ChartSheet): boolean {
  const { chart } = sheet;
  const { bar3D, series } = chart;
  if (!bar3D || !numbersOf(series).length) return false;
  const scale = niceAxisScale(chartExtent(chart), chart.valAxis, { noHeadroom: true });
  const count = pointCount(chart);
  // In front widths.
  const thickness = 1 / count / (1 + gapOf(chart));
  // With 4 points, a gap of 1, and depth and gap depth both 100, a column is 0.125 thick and 0.125
  // deep, rows are 0.25 apart, and two series need a depth of 0.5.
  const deep = (thickness * bar3D.depthPct) / 100;
  const pitch = deep * (1 + bar3D.gapDepthPct / 100);
  const depth = pitch * series.length;
  const room = fitRoom(sheet, scale, {
    ...bar3D,
    categoryLabels: true,
    depth,
    fills: [0.88, 0.84],
    before: [0.42, 0.3],
  });
  // Columns start from zero, or from the scale's minimum when that lies above zero.
  const base = room.v(Math.max(scale.min, 0));
  const centre = (category: number) => ((category + 0.5) / count) * room.width;

  drawWalls(sheet, room);
  // The entries are copied before they are reversed, so each series keeps its own row number while
  // the farthest row is listed first.
  sheet.drawn.paths = [...series.entries()].reverse().flatMap(([row, one]) =>
    one.values.flatMap((value, point) => {
      // A zero on a base of zero falls under this limit too.
      if (value === null || Math.abs(room.v(value) - base) < 0.5) return [];
      const corner = (side: number, v: number): Place => [
        centre(point) + (side * thickness * room.width) / 2,
        v,
        ((row + 0.5) * pitch + (side * deep) / 2) * room.width,
      ];
      // Sorting the two lets a value on the other side of the base hang from it instead of turning
      // the block inside out.
      const [top, bottom] = [Math.min(room.v(value), base), Math.max(room.v(value), base)];
      return block(room, corner(-1, top), corner(1, bottom), sheet.colorOf(one, point));
    }),
  );
  drawFloorLabels(sheet, room, centre);
  if (bar3D.serAxLabels) drawRowLabels(sheet, room, pitch * room.width);
  drawRoomLegend(sheet, room);
  return true;
}

/** The top, the right side and the front of a block between two opposite corners. */
// biome-ignore format: the corners of a face read best side by side
function block({ face }: Room, [l, t, near]: Place, [r, b, far]: Place, color: string): ChartPath[] {
  return [
    { d: face([[l, t, far], [r, t, far], [r, t, near], [l, t, near]]), fill: scaleChannels(color, 0.82) },
    { d: face([[r, t, near], [r, t, far], [r, b, far], [r, b, near]]), fill: scaleChannels(color, 0.62) },
    { d: face([[l, t, near], [r, t, near], [r, b, near], [l, b, near]]), fill: color },
  ];
}
