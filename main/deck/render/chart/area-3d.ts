/*
 * Draws an area chart with depth: each series becomes a slab made of a front, a top and a right
 * end, all as filled paths. A room is fitted twice, first to learn its height and then with a tick
 * limit that suits it; the walls, faces, labels and legend all use the second one. Stacked series
 * share one row and pile up, while others stand in rows one behind the other. Both ways build
 * their faces from the same helpers, and the order of the returned paths decides which face comes
 * later.
 */
import type { Area3DSettings, ChartSeries } from "../../model/index.ts";
import { scaleChannels } from "../colors.ts";
import { clamp, upTo } from "../numbers.ts";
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
import { type ChartSheet, labelsDrawn } from "./sheet.ts";
import { chartExtent, isStacked, numbersOf, pointCount, stackedValues } from "./values.ts";

/** The depth of a room with one row, and of each further row, in front widths. */
const FIRST_ROW = 0.225;
const FURTHER_ROW = 0.135;
/** The share of its row that an area takes. */
const RIBBON = 0.62;

/** An area as a slab: its upper edge at the front, how far it reaches back, and its colour. */
interface Slab {
  /**
   * One place per category, from left to right, as position across, height and depth.
   */
  tops: Place[];
  thickness: number;
  color: string;
}

/** Areas as slabs one behind the other, or piled up in one row. */
export function layoutArea3dChart(sheet: ChartSheet): boolean {
  const { chart } = sheet;
  // Leaves before anything is drawn, so a false result means an untouched sheet.
  if (!chart.area3D || !numbersOf(chart.series).length) return false;
  const stacked = isStacked(chart);
  const rows = stacked ? 1 : chart.series.length;
  // How many ticks fit is known only once the wall's height is.
  const trial = areaRoom(sheet, chart.area3D, rows);
  // One tick per 1.75 font sizes: a wall 100 high with a 10 px font allows 5, and one 200 high
  // would allow 11 but is held to 10.
  const room = areaRoom(
    sheet,
    chart.area3D,
    rows,
    clamp(Math.floor(trial.height / (1.75 * sheet.valueFont.px)), 2, 10),
  );
  const count = pointCount(chart);
  // A single category stands in the middle, which also avoids a division by zero.
  const u = (category: number) => room.width * (count > 1 ? category / (count - 1) : 0.5);
  const edge = (value: (k: number) => number, d: number) =>
    upTo(count).map((k): Place => [u(k), room.v(value(k)), d]);

  drawWalls(sheet, room);
  sheet.drawn.paths = stacked ? piledFaces(sheet, room, edge) : rowFaces(sheet, room, edge);
  drawFloorLabels(sheet, room, u);
  // The same pitch as in `rowFaces`, so that names and slabs line up.
  if (chart.area3D.serAxLabels && !stacked) drawRowLabels(sheet, room, room.depth / rows);
  drawRoomLegend(sheet, room);
  return true;
}

/**
 * With three rows `extra` is 0.27, which gives a depth of 0.495 and fills of about 0.80 and 0.42.
 */
function areaRoom(sheet: ChartSheet, view: Area3DSettings, rows: number, maxTicks?: number): Room {
  const { chart } = sheet;
  const extra = FURTHER_ROW * (rows - 1);
  return fitRoom(
    sheet,
    niceAxisScale(chartExtent(chart), chart.valAxis, { maxTicks, noHeadroom: true }),
    {
      ...view,
      categoryLabels: labelsDrawn(chart.catAxis) && chart.categories.some(Boolean),
      depth: FIRST_ROW + extra,
      fills: [0.88 * (1 - 0.35 * extra), 0.78 * (1 - 1.7 * extra)],
      before: [0.42 + 1.5 * extra, 0.37],
    },
  );
}

type Edge = (value: (category: number) => number, d: number) => Place[];
/**
 * A zero counts as a value; only a series of nothing but nulls is left out.
 */
const hasValue = (series: ChartSeries) => series.values.some(value => value !== null);

/**
 * Values of 3 and 2 give slabs from 0 to 3 and from 3 to 5. Negative or missing values add
 * nothing. Only the last slab gets a top surface, since the next slab stands on each of the
 * others.
 */
function piledFaces(sheet: ChartSheet, room: Room, edge: Edge): ChartPath[] {
  const { chart } = sheet;
  const values = stackedValues(chart, chart.series);
  let pile = upTo(pointCount(chart)).fill(0);
  let last: Slab | undefined;
  const faces = chart.series.flatMap((series, i) => {
    if (!hasValue(series)) return [];
    // Must be taken before `pile` grows, as it is the upper edge of the slab below.
    const lower = edge(k => pile[k] ?? 0, 0);
    pile = pile.map((total, k) => total + Math.max(values[i]?.[k] ?? 0, 0));
    last = {
      tops: edge(k => pile[k] ?? 0, 0),
      thickness: RIBBON * room.depth,
      color: sheet.colorOf(series),
    };
    return [
      shaded(room, last, 1, [...last.tops, ...lower.toReversed()]),
      ...endFace(room, last, lower.at(-1)?.[1] ?? 0),
    ];
  });
  return last ? [...faces, ...topSurface(room, last)] : faces;
}

function rowFaces(sheet: ChartSheet, room: Room, edge: Edge): ChartPath[] {
  const { series } = sheet.chart;
  // The slabs stand on the point of the scale nearest to 0: on a scale from 10 to 50 that is 10,
  // and lower values are raised to it.
  const base = clamp(0, room.scale.min, room.scale.max);
  const [pitch, floor] = [room.depth / series.length, room.v(base)];
  // Farthest row first, so that the faces of nearer rows come later and can cover it.
  return [...series.entries()].reverse().flatMap(([row, one]) => {
    if (!hasValue(one)) return [];
    const d = row * pitch;
    const tops = edge(k => Math.max(one.values[k] ?? 0, base), d);
    const slab = { tops, thickness: RIBBON * pitch, color: sheet.colorOf(one) };
    const front = shaded(room, slab, 1, [...tops, [room.width, floor, d], [0, floor, d]]);
    return [...topSurface(room, slab), ...endFace(room, slab, floor), front];
  });
}

function shaded(room: Room, { color }: Slab, light: number, corners: Place[]): ChartPath {
  return {
    d: room.face(corners),
    fill: light === 1 ? color : scaleChannels(color, light),
    stroke: scaleChannels(color, 0.62),
  };
}

/**
 * One face between each two neighbouring categories, so a single category has none. Because of
 * `slice(1)`, `tops[i]` is the point just before `to`.
 */
function topSurface(room: Room, slab: Slab): ChartPath[] {
  const behind = ([u, v, d]: Place): Place => [u, v, d + slab.thickness];
  return slab.tops.slice(1).map((to, i) => {
    const from = slab.tops[i] as Place;
    return shaded(room, slab, 0.82, [from, to, behind(to), behind(from)]);
  });
}

/** What shows at the right wall, down to `bottom`. */
// biome-ignore format: the corners of a face read best side by side
function endFace(room: Room, slab: Slab, bottom: number): ChartPath[] {
  const [, top, near] = slab.tops.at(-1) as Place;
  const [u, far] = [room.width, near + slab.thickness];
  // A slab with next to no height at its right end gets no end face.
  if (Math.abs(bottom - top) < 0.5) return [];
  return [shaded(room, slab, 0.72, [[u, top, near], [u, top, far], [u, bottom, far], [u, bottom, near]])];
}
