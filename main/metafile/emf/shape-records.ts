/** Lines, shapes, and the paths that are made of them. */
import { type Outline, type PathCommand, polygon, polyline } from "../canvas/outline.ts";
import type { Fields, Handler, Handlers } from "../fields.ts";
import { colorRefToHex } from "../gdi/colours.ts";
import {
  type ArcKind,
  drawArc,
  drawEllipse,
  drawOn,
  drawOutline,
  drawRectangle,
  drawRoundRectangle,
  paintPath,
  traceOutline,
} from "../gdi/shapes.ts";
import type { Device } from "../gdi/state.ts";
import {
  type Coordinates,
  type Point,
  readPoint,
  readPoints,
  transformPoint,
} from "../geometry.ts";
import { readBox } from "./header.ts";
import { EMR } from "./records.ts";

/**
 * A record that announces this many figures or more draws none of them.
 */
const mostFigures = 10_000;
/**
 * The same limit for the points of all figures in one record together.
 */
const mostPoints = 100_000;

const point = (data: Fields, at: number) => readPoint(data, at, "i32");

/** What each kind of record makes of its points. */
const figures = {
  line: (device, points) => drawOutline(device, polyline(points), "stroke"),
  polygon: (device, points) => drawOutline(device, polygon(points), "both"),
  // The first point is the start and the rest are taken three at a time, so four points make one
  // curve.
  curve: (device, points) =>
    drawOutline(device, [...polyline(points.slice(0, 1)), ...curves(points.slice(1))], "stroke"),
  // Gives only lineTo commands and the end point, with no start of its own.
  lineTo: (device, points, last) =>
    drawOn(
      device,
      points.map(to => ["lineTo", to]),
      last,
    ),
  curveTo: (device, points, last) => drawOn(device, curves(points), last),
} satisfies Record<string, (device: Device, points: Point[], last: Point) => void>;

/**
 * The order of the path records matters: BEGINPATH empties the canvas path and sets inPath, while
 * ENDPATH only clears inPath. The path itself stays on the canvas for the record that fills,
 * strokes or clips with it.
 */
export const shapeRecords: Handlers<Device> = {
  [EMR.SETPIXELV]: [12, setPixel],
  [EMR.MOVETOEX]: [8, moveTo],
  [EMR.LINETO]: [8, (device, data) => drawOn(device, [["lineTo", point(data, 0)]], point(data, 0))],
  [EMR.RECTANGLE]: [16, (device, data) => drawRectangle(device, readBox(data, 0))],
  [EMR.ROUNDRECT]: [
    24,
    (device, data) => drawRoundRectangle(device, readBox(data, 0), point(data, 16)),
  ],
  [EMR.ELLIPSE]: [16, (device, data) => drawEllipse(device, readBox(data, 0))],
  [EMR.ARC]: arc("arc"),
  [EMR.ARCTO]: arc("arcTo"),
  [EMR.CHORD]: arc("chord"),
  [EMR.PIE]: arc("pie"),

  [EMR.POLYLINE]: poly("line", "i32"),
  [EMR.POLYGON]: poly("polygon", "i32"),
  [EMR.POLYBEZIER]: poly("curve", "i32"),
  [EMR.POLYLINETO]: poly("lineTo", "i32"),
  [EMR.POLYBEZIERTO]: poly("curveTo", "i32"),
  [EMR.POLYLINE16]: poly("line", "i16"),
  [EMR.POLYGON16]: poly("polygon", "i16"),
  [EMR.POLYBEZIER16]: poly("curve", "i16"),
  [EMR.POLYLINETO16]: poly("lineTo", "i16"),
  [EMR.POLYBEZIERTO16]: poly("curveTo", "i16"),
  [EMR.POLYPOLYLINE]: [
    20,
    (device, data) => drawOutline(device, polyPoly(data, "i32", polyline), "stroke"),
  ],
  [EMR.POLYPOLYGON]: [
    20,
    (device, data) => drawOutline(device, polyPoly(data, "i32", polygon), "both"),
  ],
  [EMR.POLYPOLYGON16]: [
    20,
    (device, data) => drawOutline(device, polyPoly(data, "i16", polygon), "both"),
  ],

  [EMR.BEGINPATH]: [0, device => Object.assign(device, { inPath: true }).ctx.beginPath()],
  [EMR.ENDPATH]: [0, device => Object.assign(device, { inPath: false })],
  [EMR.CLOSEFIGURE]: [0, ({ ctx }) => ctx.closePath()],
  [EMR.FILLPATH]: [0, device => paintPath(device, "fill")],
  [EMR.STROKEANDFILLPATH]: [0, device => paintPath(device, "both")],
  [EMR.STROKEPATH]: [0, device => paintPath(device, "stroke")],
};

function setPixel(device: Device, data: Fields): void {
  device.ctx.fillStyle = colorRefToHex(data, 8);
  // The point is mapped but the size is not, so a pixel of the file covers 1 by 1 on the canvas at
  // every scale.
  device.ctx.fillRect(...transformPoint(device.matrix(), point(data, 0)), 1, 1);
}

function moveTo(device: Device, data: Fields): void {
  device.state.position = point(data, 0);
  // Within a path the canvas has to start a new part there too; outside one, the stored position
  // is enough.
  if (device.inPath) traceOutline(device, [["moveTo", device.state.position]]);
}

/**
 * After the box, the data holds two points that bound the arc, at 16 and at 24.
 */
function arc(kind: ArcKind): Handler<Device> {
  const draw = (device: Device, data: Fields) => {
    // Read when the arc is drawn and not when the table is built, as SETARCDIRECTION can change it
    // between two arcs.
    const clockwise = device.state.arcDirection === 2;
    drawArc(device, kind, readBox(data, 0), point(data, 16), point(data, 24), clockwise);
  };
  return [32, draw];
}

/**
 * Makes the handler for a record with one list of points: their number is at 16 and they start at
 * 20. The form says how wide the coordinates are, which is all that separates the records whose
 * names end in 16 from the others.
 */
function poly(figure: keyof typeof figures, form: Coordinates): Handler<Device> {
  const draw = (device: Device, data: Fields) => {
    const points = readPoints(data, 20, data.u32(16), form);
    const last = points.at(-1);
    // A record with no points, or with fewer than it announces, is left out as a whole and does
    // not move the position.
    if (!last || points.length < data.u32(16)) return;
    figures[figure](device, points, last);
    device.state.position = last;
  };
  return [20, draw];
}

/** Three points a curve; one or two that are left over are dropped. */
function curves(points: readonly Point[]): PathCommand[] {
  // Each group is two control points and an end, as bezierCurveTo takes them; the curve starts
  // where the path stands. Seven points make two curves.
  return Array.from({ length: Math.floor(points.length / 3) }, (_, index) => [
    "bezierCurveTo",
    ...(points.slice(3 * index, 3 * index + 3) as [Point, Point, Point]),
  ]);
}

/** Several figures in one record; none when it does not hold what it announces. */
function polyPoly(data: Fields, form: Coordinates, figure: typeof polygon): Outline {
  // The table asks for only 20 bytes, so the total at 20 needs a check of its own.
  const [count, total] = [data.u32(16), data.has(20, 4) ? data.u32(20) : 0];
  if (count >= mostFigures || total >= mostPoints) return [];
  // The lengths of the figures come first, four bytes each from 24 on, so with two figures the
  // points start at 32.
  const points = readPoints(data, 24 + 4 * count, total, form);
  if (!total || points.length < total) return [];
  // Each call takes its points off the front of the shared list, so the figures must be made in
  // order: lengths of 3 and 4 take points 0 to 2 and then 3 to 6.
  const figureAt = (index: number) => figure(points.splice(0, data.u32(24 + 4 * index)));
  return Array.from({ length: count }, (_, index) => figureAt(index)).flat();
}
