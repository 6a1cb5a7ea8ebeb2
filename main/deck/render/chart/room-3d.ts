/** The walls and the floor that 3D columns and 3D areas stand in, seen at a slant. */
import { path } from "../geometry/path-builder.ts";
import { cosDeg, type Pair, sinDeg } from "../numbers.ts";
import type { Rect } from "../scene/index.ts";
import { type AxisScale, cutTo, shareOn } from "./axis-scale.ts";
import { LEGEND_ROW, layoutChartLegend, legendBands } from "./legend.ts";
import { type ChartSheet, labelsDrawn, labelsTakeRoom, WALL_COLOR } from "./sheet.ts";

/** Along the categories, down from the wall's top, back from the front. */
export type Place = readonly [u: number, v: number, d: number];

/** How a room is seen and how it fills the free part of the box. */
export interface RoomShape {
  rotX: number;
  rotY: number;
  serAxLabels: boolean;
  categoryLabels: boolean;
  /** Its depth, in front widths. */
  depth: number;
  /** The shares of the free width and height that it takes. */
  fills: Pair;
  /** The shares of what is left that lie left of it and above it. */
  before: Pair;
}

export interface Room {
  scale: AxisScale;
  free: Rect;
  width: number;
  height: number;
  depth: number;
  project(place: Place): Pair;
  /** How far below the wall's top a value lies. */
  v(value: number): number;
  /** The path data of a flat face. */
  face(corners: readonly Place[]): string;
}

function sideLegendWidth(sheet: ChartSheet): number {
  const {
    chart: { legendPos },
    valueFont,
  } = sheet;
  return legendPos === "r" || legendPos === "l"
    ? valueFont.px + sheet.widestName(valueFont) + 12
    : 0;
}

function freeRect(sheet: ChartSheet, { ticks }: AxisScale, shape: RoomShape): Rect {
  const { chart, w, h, margin, valueFont, categoryFont } = sheet;
  const legend = legendBands(chart, valueFont.px);
  const labels = labelsTakeRoom(chart.valAxis)
    ? sheet.widest(
        ticks.map(tick => sheet.tickText(tick)),
        valueFont,
      )
    : 0;
  const [x, y] = [margin + labels + 8, margin + legend.top + 0.6 * valueFont.px];
  const right =
    w -
    margin -
    sideLegendWidth(sheet) -
    (shape.serAxLabels ? (sheet.widestName(categoryFont) + 8) / 2 : 0);
  const bottom = h - margin - (shape.categoryLabels ? 1.6 * categoryFont.px : 0) - legend.bottom;
  return { x, y, w: Math.max(right - x, 20), h: Math.max(bottom - y, 20) };
}

export function fitRoom(sheet: ChartSheet, scale: AxisScale, shape: RoomShape): Room {
  const free = freeRect(sheet, scale, shape);
  const [sx, cx, sy, cy] = [
    sinDeg(shape.rotX),
    cosDeg(shape.rotX),
    sinDeg(shape.rotY),
    cosDeg(shape.rotY),
  ];
  const width = (shape.fills[0] * free.w) / (cy + shape.depth * sy);
  const depth = shape.depth * width;
  const floor = width * sx * sy + depth * sx * cy;
  const height = Math.max((shape.fills[1] * free.h - floor) / cx, 20);
  const x0 = free.x + (free.w - width * cy - depth * sy) * shape.before[0];
  const y0 = free.y + (free.h - height * cx - floor) * shape.before[1] + depth * sx * cy;
  const project = ([u, v, d]: Place): Pair => [
    x0 + u * cy + d * sy,
    y0 + v * cx + u * sx * sy - d * sx * cy,
  ];
  return {
    scale,
    free,
    width,
    height,
    depth,
    project,
    v: value => height * (1 - shareOn(scale, cutTo(scale, value))),
    face: corners => path().polygon(corners.map(project)).d(),
  };
}

/** The grid on the walls, the front edge and the value labels. */
export function drawWalls(
  sheet: ChartSheet,
  { scale, width, height, depth, project, v }: Room,
): void {
  const { valAxis } = sheet.chart;
  const look = { color: valAxis?.gridColor ?? WALL_COLOR };
  const line = (from: Place, to: Place) => sheet.gridLine(...project(from), ...project(to), look);
  for (const tick of scale.ticks) {
    line([0, v(tick), depth], [width, v(tick), depth]);
    line([0, v(tick), 0], [0, v(tick), depth]);
    const [x, y] = project([0, v(tick), 0]);
    if (labelsDrawn(valAxis)) sheet.labelAt(sheet.tickText(tick), x - 6, y, sheet.valueFont, "end");
  }
  line([0, height, 0], [0, height, depth]);
  line([width, height, 0], [width, height, depth]);
  line([0, height, depth], [width, height, depth]);
  line([0, 0, depth], [0, height, depth]);
  sheet.axisLine(...project([0, height, 0]), ...project([width, height, 0]));
}

/** Category names along the front edge, at the places that `u` gives. */
export function drawFloorLabels(
  sheet: ChartSheet,
  room: Room,
  u: (category: number) => number,
): void {
  const { chart, categoryFont: font } = sheet;
  if (!labelsDrawn(chart.catAxis)) return;
  for (const [i, text] of chart.categories.entries()) {
    const [x, y] = room.project([u(i), room.height, 0]);
    if (text) sheet.label(text, x, y + 0.4 * font.px, font, "middle");
  }
}

/** Series names along the right edge, one for each row of this depth. */
export function drawRowLabels(sheet: ChartSheet, room: Room, pitch: number): void {
  const { chart, categoryFont: font } = sheet;
  for (const [i, { name }] of chart.series.entries()) {
    const [x, y] = room.project([room.width, room.height, (i + 0.5) * pitch]);
    if (name) sheet.label(name, x + 6, y - 0.35 * font.px, font);
  }
}

export function drawRoomLegend(sheet: ChartSheet, { free }: Room): void {
  const width = sideLegendWidth(sheet);
  const spare = free.h - sheet.chart.series.length * LEGEND_ROW * sheet.valueFont.px;
  layoutChartLegend(sheet, {
    x: sheet.w - sheet.margin - width,
    y: free.y + (width ? Math.max(spare / 2, 0) : 0),
  });
}
