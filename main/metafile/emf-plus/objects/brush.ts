/*
 * Reads a brush into a flat colour and, for linear and path gradients, a shape with colour stops.
 * The entry point steps over an optional version word and picks a reader by brush type; both
 * gradient readers then take the matrix and the stops from the same trailing data. The matrix is
 * applied to the points here, so whoever paints with the gradient needs no brush transform. Stops
 * leave in rising order between 0 and 1, as the canvas needs them. A brush whose type or data
 * cannot be used becomes opaque black.
 */
import { clamp } from "../../../common/values.ts";
import type { Fields } from "../../fields.ts";
import { argbToRgba, mixArgb } from "../../gdi/colours.ts";
import {
  identity,
  type Matrix,
  type Point,
  readMatrix,
  readPoint,
  readPoints,
  transformPoint,
} from "../../geometry.ts";
import { parseEmfPlusPathObject } from "./path.ts";

/**
 * The order matches the arguments of addColorStop, into which a stop is spread.
 */
type Stop = readonly [offset: number, colour: string];

export interface BrushObject {
  readonly kind: "plus-brush";
  /** Also stands for the gradient, where that cannot be drawn. */
  readonly color: string;
  readonly gradient?: { readonly stops: readonly Stop[] } & (
    | { readonly type: "linear"; readonly from: Point; readonly to: Point }
    | { readonly type: "radial"; readonly centre: Point; readonly radius: number }
  );
}

export const opaqueBlack = "rgba(0,0,0,1)";

const MAX_GRADIENT_ENTRIES = 4096;
/**
 * Bits of a gradient's flags. `path` tells whether the boundary is a path object or a bare list of
 * points.
 */
const has = { path: 0x01, transform: 0x02, presetColours: 0x04, blendFactors: 0x08 };

type Paint = Omit<BrushObject, "kind">;

/** By brush type. A hatch is its foreground colour; a texture is black. */
const paints: Readonly<Record<number, (data: Fields) => Paint | undefined>> = {
  0: data => ({ color: argbToRgba(data.u32(0)) }),
  // The reader gets the data behind the type word, of which four bytes are certain; the foreground
  // is the second word, so it needs its own check.
  1: data => (data.has(4, 4) ? { color: argbToRgba(data.u32(4)) } : undefined),
  3: parsePathGradientBrush,
  4: parseLinearGradientBrush,
};

/** Most writers begin an object with the version of their graphics; some leave it out. */
export function isEmfPlusVersion(word: number): boolean {
  // The unsigned shift drops the low 12 bits, which may differ: 0xdbc01002 gives 0xdbc01. A signed
  // shift would give a negative number and match nothing.
  return word >>> 12 === 0xdbc01;
}

export function parseEmfPlusBrushObject(data: Fields): BrushObject | undefined {
  const brush = data.size >= 8 && isEmfPlusVersion(data.u32(0)) ? data.from(4) : data;
  if (brush.size < 8) return undefined;
  return {
    kind: "plus-brush",
    ...(paints[brush.u32(0)]?.(brush.from(4)) ?? { color: opaqueBlack }),
  };
}

function parseLinearGradientBrush(data: Fields): Paint | undefined {
  if (data.size < 40) return undefined;
  const [flags, start, end] = [data.u32(0), data.u32(24), data.u32(28)];
  const [[x, y], [width, height]] = [readPoint(data, 8, "f32"), readPoint(data, 16, "f32")];
  const { matrix, stops } = readBlend(data.from(40), flags, start, end);
  // The line runs between the middles of the left and right sides: a box at 0, 0 of 100 by 50 goes
  // from (0, 25) to (100, 25) before the matrix turns or scales it.
  const from = transformPoint(matrix, [x, y + height / 2]);
  const to = transformPoint(matrix, [x + width, y + height / 2]);
  const gradient = { type: "linear", from, to, stops: normalizeStops(stops) } as const;
  return { color: argbToRgba(start), gradient };
}

/** Drawn as the circle around its centre that holds its whole boundary. */
function parsePathGradientBrush(data: Fields): Paint | undefined {
  if (data.size < 24) return undefined;
  const [flags, middle, count] = [data.u32(0), data.u32(8), data.u32(20)];
  const color = argbToRgba(middle);
  if (count > MAX_GRADIENT_ENTRIES || !data.has(24 + 4 * count, 4)) return { color };
  const { points, rest } = readBoundary(data.from(24 + 4 * count), flags);
  // The first boundary colour stands for all of them; with none, the centre colour serves at both
  // ends.
  const { matrix, stops } = readBlend(rest, flags, count ? data.u32(24) : middle, middle);
  const centre = transformPoint(matrix, readPoint(data, 12, "f32"));
  const radius = points.reduce((farthest, point) => {
    const [x, y] = transformPoint(matrix, point);
    return Math.max(farthest, Math.hypot(x - centre[0], y - centre[1]));
  }, 0);
  // Written this way round to catch NaN as well as 0, the radius of a boundary that could not be
  // read.
  if (!(radius > 0)) return { color };
  // The format counts from the boundary inwards.
  const outwards = normalizeStops(stops.map(([offset, colour]) => [1 - offset, colour]));
  return { color, gradient: { type: "radial", centre, radius, stops: outwards } };
}

function readBoundary(data: Fields, flags: number): { points: readonly Point[]; rest: Fields } {
  const [count, isPath] = [data.i32(0), (flags & has.path) !== 0];
  // The count is a number of bytes for a path, but of points of eight bytes for a list.
  const size = isPath ? count : 8 * count;
  if (count < 1 || !data.has(4, size) || (!isPath && count > MAX_GRADIENT_ENTRIES)) {
    // Without points the radius stays 0 and the caller falls back to the flat colour, so it does
    // not matter what is then read from this rest.
    return { points: [], rest: data.from(4) };
  }
  const points = isPath
    ? (parseEmfPlusPathObject(data.from(4, size))?.points ?? [])
    : readPoints(data, 4, count, "f32");
  return { points, rest: data.from(4 + size) };
}

/** What may follow a gradient: its matrix, then colours of its own or shares of the way from one to the other. */
function readBlend(
  data: Fields,
  flags: number,
  from: number,
  to: number,
): { matrix: Matrix; stops: Stop[] } {
  const hasMatrix = (flags & has.transform) !== 0 && data.has(0, 24);
  const matrix = hasMatrix ? readMatrix(data, 0) : identity;
  const list = data.from(hasMatrix ? 24 : 0);
  // The list is a count, that many offsets, then as many colours or shares. With a count of 2, the
  // offsets are at 4 and 8 and their values at 12 and 16. If both bits are set, the colours win.
  const length = flags & (has.presetColours | has.blendFactors) && list.has(0, 4) ? list.u32(0) : 0;
  if (length < 1 || length > MAX_GRADIENT_ENTRIES || !list.has(4, 8 * length)) {
    return {
      matrix,
      stops: [
        [0, argbToRgba(from)],
        [1, argbToRgba(to)],
      ],
    };
  }
  const colourAt = (at: number) =>
    flags & has.presetColours ? argbToRgba(list.u32(at)) : mixArgb(from, to, list.f32(at) || 0);
  const stop = (index: number): Stop => [
    list.f32(4 + 4 * index),
    colourAt(4 + 4 * (length + index)),
  ];
  return { matrix, stops: Array.from({ length }, (_, index) => stop(index)) };
}

/**
 * The canvas throws on an offset outside 0 to 1, so each is clamped, and one that is not finite
 * becomes 0. Sorting also puts the stops of a path gradient, reversed by the flip, back in rising
 * order; equal offsets keep their order.
 */
function normalizeStops(stops: readonly Stop[]): Stop[] {
  const within = (offset: number) => (Number.isFinite(offset) ? clamp(offset, 0, 1) : 0);
  return stops
    .map(([offset, colour]): Stop => [within(offset), colour])
    .sort((a, b) => a[0] - b[0]);
}
