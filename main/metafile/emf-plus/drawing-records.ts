/** The EMF+ records that draw: figures, filled or stroked, texts and pictures. */
import type { Context } from "../canvas/contract.ts";
import { polygon, polyline, rectangle, trace } from "../canvas/outline.ts";
import type { Fields, Handler, Handlers } from "../fields.ts";
import { resolveFontFamily } from "../gdi/text.ts";
import {
  centreOf,
  type Point,
  pointSize,
  type Rectangle,
  readPoint,
  readPoints,
} from "../geometry.ts";
import { type EmfPlusState, emfPlusDeviceMatrix, objectOf } from "./context.ts";
import { applyEmfPlusPen, resolveEmfPlusBrush } from "./paint.ts";
import { formOf, Plus, readEmfPlusRect } from "./records.ts";

const closesFigure = 0x2000;
const mostGlyphs = 100_000;

/** Lays the figure of a record on the canvas, and calls `paint` for it; some records hold several. */
type Figure = (state: EmfPlusState, data: Fields, flags: number, paint: () => void) => void;

/**
 * Paints box by box, since `paint` begins a new path each time. The first box that cannot be read
 * ends the record, whatever its count says; those before it stay painted.
 */
const rectangles: Figure = ({ ctx }, data, flags, paint) => {
  const [form, count] = [formOf(flags), data.u32(0)];
  for (let index = 0; index < count; index++) {
    const box = readEmfPlusRect(data, 4 + index * 2 * pointSize(form), form);
    if (!box) return;
    trace(ctx, rectangle(box));
    paint();
  }
};

/**
 * The flag matters to strokes: a canvas fill closes an open figure by itself, while an outline
 * would lack its last side.
 */
const lines: Figure = ({ ctx }, data, flags, paint) => {
  const points = readPoints(data, 4, data.u32(0), formOf(flags));
  trace(ctx, flags & closesFigure ? polygon(points) : polyline(points));
  paint();
};

const ellipse: Figure = ({ ctx }, data, flags, paint) => {
  const box = readEmfPlusRect(data, 0, formOf(flags));
  if (box) traceArc(ctx, box, 0, 360);
  paint();
};

/**
 * Start and sweep, in degrees, stand before the box. For a pie, the move to the centre makes the
 * canvas join it to the start of the arc by a straight line, and closePath adds the line back.
 */
const arc =
  (kind: "arc" | "pie"): Figure =>
  ({ ctx }, data, flags, paint) => {
    const box = readEmfPlusRect(data, 8, formOf(flags));
    if (!box) return;
    if (kind === "pie") ctx.moveTo(...centreOf(box));
    traceArc(ctx, box, data.f32(0), data.f32(4));
    if (kind === "pie") ctx.closePath();
    paint();
  };

/**
 * The low byte of the flags names the path here. An id that holds no path gives an empty outline,
 * which paints nothing.
 */
const path: Figure = (state, _, flags, paint) => {
  trace(state.ctx, objectOf(state, "plus-path", flags)?.outline ?? []);
  paint();
};

/**
 * Each number is the least size of the record's data. For FillPie, 12 is the brush word and two
 * angles; the box behind them is not counted, so the figure has to cope without one. DrawPath
 * passes a `penOf` because its flags are taken by the path, which leaves the pen to the first
 * word.
 */
export const drawingRecords: Handlers<EmfPlusState> = {
  [Plus.FillRects]: filled(8, rectangles),
  [Plus.DrawRects]: stroked(4, rectangles),
  [Plus.FillPolygon]: filled(8, lines),
  [Plus.DrawLines]: stroked(4, lines),
  [Plus.FillEllipse]: filled(12, ellipse),
  [Plus.DrawEllipse]: stroked(8, ellipse),
  [Plus.FillPie]: filled(12, arc("pie")),
  [Plus.DrawPie]: stroked(8, arc("pie")),
  [Plus.DrawArc]: stroked(8, arc("arc")),
  [Plus.FillPath]: filled(4, path),
  [Plus.DrawPath]: stroked(4, path, data => data.u32(0)),
  [Plus.DrawString]: [28, drawString],
  [Plus.DrawDriverString]: [16, drawDriverString],
  [Plus.DrawImage]: [
    24,
    (state, data, flags) => deferImage(state, flags, readEmfPlusRect(data, 24, formOf(flags))),
  ],
  [Plus.DrawImagePoints]: [28, drawImagePoints],
};

/** The brush stands before the figure. */
function filled(least: number, figure: Figure): Handler<EmfPlusState> {
  const fill = (state: EmfPlusState, data: Fields, flags: number) => {
    state.ctx.fillStyle = resolveEmfPlusBrush(state, flags, data.u32(0));
    // Skipping the brush word lets one figure reader serve fills and strokes at the same offsets.
    // The painter is an argument, so the transform is set and the old path dropped before the
    // figure traces its first point.
    figure(state, data.from(4), flags, painter(state, "fill"));
  };
  return [least, fill];
}

/** The flags name the pen, unless they name the figure. */
function stroked(
  least: number,
  figure: Figure,
  penOf?: (data: Fields) => number,
): Handler<EmfPlusState> {
  const stroke = (state: EmfPlusState, data: Fields, flags: number) => {
    applyEmfPlusPen(state, penOf?.(data) ?? flags);
    figure(state, data, flags, painter(state, "stroke"));
  };
  return [least, stroke];
}

/** Readies the canvas for a figure, and gives what paints it and begins the next. */
function painter(state: EmfPlusState, how: "fill" | "stroke"): () => void {
  const { ctx } = state;
  // Canvas points are transformed as they are added, so this must come before any tracing. Line
  // widths, dashes and gradients follow the transform in force when painting, which is why pens
  // and brushes can stay in the units of the records.
  ctx.setTransform(...emfPlusDeviceMatrix(state));
  ctx.beginPath();
  return () => {
    ctx[how]();
    ctx.beginPath();
  };
}

/**
 * Turns degrees into radians and a sweep into an end angle: start 90 and sweep -90 run from π/2
 * back to 0, counterclockwise. Sizes lose their sign because the canvas throws on a negative
 * radius.
 */
function traceArc(ctx: Context, box: Rectangle, start: number, sweep: number): void {
  const [from, to] = [(start * Math.PI) / 180, ((start + sweep) * Math.PI) / 180];
  ctx.ellipse(...centreOf(box), Math.abs(box[2]) / 2, Math.abs(box[3]) / 2, 0, from, to, sweep < 0);
}

/** One line, from the top left corner of its box. */
function drawString(state: EmfPlusState, data: Fields, flags: number): void {
  const length = data.u32(8);
  // The length counts UTF-16 units of two bytes each. It comes from the file, so it is checked
  // before the text is read.
  if (!data.has(28, 2 * length)) return;
  const { alignment = 0 } = objectOf(state, "plus-stringformat", data.u32(4)) ?? {};
  state.ctx.textAlign = (["left", "center", "right"] as const)[alignment] ?? "left";
  state.ctx.textBaseline = "top";
  fillText(state, data, flags, data.readUtf16String(28, length), readPoint(data, 12, "f32"));
}

/** All letters follow the first one's place. */
function drawDriverString(state: EmfPlusState, data: Fields, flags: number): void {
  const count = data.u32(12);
  // The places stand behind the letters, two bytes for each letter and eight for each place: 3
  // letters begin at 16, their places at 22, and 24 more bytes must follow.
  const places = 16 + 2 * count;
  if (count === 0 || count >= mostGlyphs || !data.has(places, 8 * count)) return;
  state.ctx.textAlign = "left";
  state.ctx.textBaseline = "alphabetic";
  fillText(state, data, flags, data.readUtf16String(16, count), readPoint(data, places, "f32"));
}

function fillText(state: EmfPlusState, data: Fields, flags: number, text: string, at: Point): void {
  const font = objectOf(state, "plus-font", flags);
  if (!font || !text) return;
  const { ctx } = state;
  const style = `${font.italic ? "italic " : ""}${font.bold ? "bold " : ""}`;
  // The size is in units of the records, though written as px; the transform set below scales it
  // to the canvas.
  ctx.font = `${style}${font.emSize}px ${resolveFontFamily(font.family, state.options)}`;
  ctx.fillStyle = resolveEmfPlusBrush(state, flags, data.u32(0));
  ctx.setTransform(...emfPlusDeviceMatrix(state));
  ctx.fillText(text, ...at);
}

/** Upright at its first corner, with the sides that its three corners give it. */
function drawImagePoints(state: EmfPlusState, data: Fields, flags: number): void {
  // Fewer than three points leave `down` unset and nothing is drawn; more than three are ignored.
  // Corners (10,10), (110,10) and (10,60) give the box 10, 10, 100, 50.
  const [corner, across, down] = readPoints(data, 28, Math.min(data.u32(24), 3), formOf(flags));
  if (!corner || !across || !down) return;
  const distance = ([x, y]: Point) => Math.hypot(x - corner[0], y - corner[1]);
  deferImage(state, flags, [...corner, distance(across), distance(down)]);
}

function deferImage(state: EmfPlusState, flags: number, destination: Rectangle | undefined): void {
  const image = objectOf(state, "plus-image", flags);
  if (!image?.content || !destination) return;
  // The matrix is worked out now, since later records may change the world transform before the
  // picture is drawn. Holding the object itself, not its id, likewise keeps the picture when the
  // id is defined anew.
  state.deferredImages.push({ image, destination, transform: emfPlusDeviceMatrix(state) });
}
