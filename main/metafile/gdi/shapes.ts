/** The figures of EMF and WMF, given in logical units. */
import { type Outline, rectangle, trace, transformOutline } from "../canvas/outline.ts";
import {
  centreOf,
  isUpright,
  type Point,
  type Rectangle,
  transformPoint,
  transformVector,
} from "../geometry.ts";
import { applyBrush, applyPen, type Device, fillRuleOf } from "./state.ts";

export type Paint = "stroke" | "fill" | "both";

/** Paints the canvas's current path with the selected brush and pen. */
export function paintPath(device: Device, paint: Paint): void {
  if (paint !== "stroke") {
    applyBrush(device);
    device.ctx.fill(fillRuleOf(device));
  }
  if (paint !== "fill") {
    applyPen(device);
    device.ctx.stroke();
  }
}

function drawFigure(device: Device, paint: Paint, build: () => void): void {
  if (!device.inPath) device.ctx.beginPath();
  build();
  if (!device.inPath) paintPath(device, paint);
}

/** Adds an outline to the canvas's current path. */
export function traceOutline(device: Device, outline: Outline): void {
  trace(device.ctx, transformOutline(device.matrix(), outline));
}

export function drawOutline(device: Device, outline: Outline, paint: Paint): void {
  drawFigure(device, paint, () => traceOutline(device, outline));
}

/** Draws on from the current position, which an open path knows by itself, and leaves it at `end`. */
export function drawOn(device: Device, outline: Outline, end: Point): void {
  const { state, inPath } = device;
  drawOutline(device, inPath ? outline : [["moveTo", state.position], ...outline], "stroke");
  state.position = end;
}

/** Lets `draw` cover a rectangle, without touching the current path. */
export function inRectangle(device: Device, box: Rectangle, draw: (box: Rectangle) => void): void {
  const matrix = device.matrix();
  const [x, y, width, height] = box;
  if (isUpright(matrix)) {
    draw([...transformPoint(matrix, [x, y]), ...transformVector(matrix, [width, height])]);
    return;
  }
  device.ctx.setTransform(...matrix);
  draw(box);
  device.ctx.resetTransform();
}

export function fillRectangle(device: Device, box: Rectangle, colour: string): void {
  device.ctx.fillStyle = colour;
  inRectangle(device, box, mapped => device.ctx.fillRect(...mapped));
}

export function drawRectangle(device: Device, box: Rectangle): void {
  // A turned one goes by its corners: its pen must not turn and grow with it.
  if (device.inPath || !isUpright(device.matrix())) {
    drawOutline(device, rectangle(box), "both");
    return;
  }
  inRectangle(device, box, mapped => {
    applyBrush(device);
    device.ctx.fillRect(...mapped);
    applyPen(device);
    device.ctx.strokeRect(...mapped);
  });
}

/** Lets `build` add a round figure about the origin, which is the middle of the box; `halved` gives its pixels. */
function aboutCentre(
  device: Device,
  box: Rectangle,
  build: (radii: Point, halved: (size: Point) => Point) => void,
): void {
  const matrix = device.matrix();
  const [a, b, c, d] = matrix;
  const [across, down] = [Math.hypot(a, b), Math.hypot(c, d)];
  const turn = [a / across || 0, b / across || 0, c / down || 0, d / down || 0] as const;
  const halved = ([x, y]: Point): Point => [Math.abs(x * across) / 2, Math.abs(y * down) / 2];
  device.ctx.setTransform(...turn, ...transformPoint(matrix, centreOf(box)));
  build(halved([box[2], box[3]]), halved);
  device.ctx.resetTransform();
}

export function drawEllipse(device: Device, box: Rectangle): void {
  const { ctx } = device;
  drawFigure(device, "both", () =>
    aboutCentre(device, box, radii => {
      ctx.moveTo(radii[0], 0);
      ctx.ellipse(0, 0, ...radii, 0, 0, 2 * Math.PI);
    }),
  );
}

/** Its corners are arcs of one circle. */
export function drawRoundRectangle(device: Device, box: Rectangle, corner: Point): void {
  const { ctx } = device;
  drawFigure(device, "both", () =>
    aboutCentre(device, box, ([x, y], halved) => {
      const radius = Math.min(x, y, ...halved(corner));
      ctx.moveTo(0, -y);
      ctx.arcTo(x, -y, x, 0, radius);
      ctx.arcTo(x, y, 0, y, radius);
      ctx.arcTo(-x, y, -x, 0, radius);
      ctx.arcTo(-x, -y, 0, -y, radius);
      ctx.closePath();
    }),
  );
}

export type ArcKind = "arc" | "arcTo" | "chord" | "pie";

/**
 * The part of the ellipse in the box from the ray through `start` to the one through `end`; all of it when they are
 * the same. `clockwise` is meant in logical units, with y pointing down.
 */
export function drawArc(
  device: Device,
  kind: ArcKind,
  box: Rectangle,
  start: Point,
  end: Point,
  clockwise: boolean,
): void {
  const { ctx, state, inPath } = device;
  const [cx, cy] = centreOf(box);
  const angleOf = ([x, y]: Point) =>
    Math.atan2((y - cy) / (Math.abs(box[3]) / 2 || 1), (x - cx) / (Math.abs(box[2]) / 2 || 1));
  const [from, to] = [angleOf(start), angleOf(end)];
  const until = to === from ? from + (clockwise ? 2 : -2) * Math.PI : to;
  const isClosed = kind === "chord" || kind === "pie";
  drawFigure(device, isClosed ? "both" : "stroke", () => {
    if (kind === "pie") traceOutline(device, [["moveTo", [cx, cy]]]);
    if (kind === "arcTo" && !inPath) traceOutline(device, [["moveTo", state.position]]);
    aboutCentre(device, box, radii => ctx.ellipse(0, 0, ...radii, 0, from, until, !clockwise));
    if (isClosed) ctx.closePath();
  });
  if (kind === "arcTo") state.position = end;
}
