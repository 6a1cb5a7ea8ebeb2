/** What EMF and WMF draw with alike: the selected pen, brush and font, and the modes. */
import type { BlendMode, CanvasHost, Context, FillRule } from "../canvas/contract.ts";
import type { Handler } from "../fields.ts";
import { identity, type Matrix, type Point } from "../geometry.ts";
import type { MetafileOptions } from "../limits.ts";
import { colorRefToHex, invertColor, transparent } from "./colours.ts";

export interface Pen {
  readonly style: number;
  readonly width: number;
  readonly color: string;
}

export interface Brush {
  readonly style: number;
  readonly color: string;
}

export interface Font {
  readonly height: number;
  /** The angle of the text, in tenths of a degree against the clock. */
  readonly escapement: number;
  readonly weight: number;
  readonly italic: boolean;
  readonly underline: boolean;
  readonly strikeOut: boolean;
  readonly family: string;
}

/** What selecting an object changes. One of a kind that is not drawn changes nothing. */
export type GdiObject = Partial<Pick<EmfPlaybackState, "pen" | "brush" | "font">>;

/** A shallow copy is a whole one: no field is changed in place. */
export interface EmfPlaybackState {
  pen: Pen;
  brush: Brush;
  font: Font;
  textColor: string;
  bkColor: string;
  bkMode: number;
  rop2: number;
  position: Point;
  polyFillMode: number;
  textAlign: number;
  /** 1 is against the clock, 2 with it. */
  arcDirection: number;
  worldTransform: Matrix;
}

/** A replay as shapes, texts and bitmaps see it. */
export interface Device {
  readonly host: CanvasHost;
  readonly ctx: Context;
  readonly options: MetafileOptions;
  state: EmfPlaybackState;
  /** Figures join the current path, and a later record draws it. */
  inPath: boolean;
  /** From the picture's logical units to the pixels of the canvas, whose own transform stays the identity. */
  matrix(): Matrix;
}

/** A rectangle that is mapped onto another. */
export interface MappedArea {
  origin: Point;
  extent: Point;
}

/** The raster operation that fills with the brush alone. */
export const patternCopy = 0x00f00021;
export const nullPen = 5;
export const nullBrush = 1;

export const defaultFont: Font = {
  height: 12,
  escapement: 0,
  weight: 400,
  italic: false,
  underline: false,
  strikeOut: false,
  family: "sans-serif",
};

export function createDefaultPlaybackState(): EmfPlaybackState {
  return {
    pen: { style: 0, width: 1, color: "#000000" },
    brush: { style: 0, color: "#ffffff" },
    font: defaultFont,
    textColor: "#000000",
    bkColor: "#ffffff",
    bkMode: 1,
    rop2: 13,
    position: [0, 0],
    polyFillMode: 1,
    textAlign: 0,
    arcDirection: 1,
    worldTransform: identity,
  };
}

/** The handler of a record that sets one colour. */
export function setColour(name: "textColor" | "bkColor"): Handler<Device> {
  return [4, ({ state }, data) => Object.assign(state, { [name]: colorRefToHex(data, 0) })];
}

/** The handler of a record that sets one mode, written in so many bytes. */
export function setMode(
  name: "bkMode" | "polyFillMode" | "rop2" | "textAlign" | "arcDirection",
  size: 2 | 4,
): Handler<Device> {
  return [size, ({ state }, data) => Object.assign(state, { [name]: data.u16(0) })];
}

/** An extent of 0 counts as 1. */
export function windowToViewport(window: MappedArea, viewport: MappedArea): Matrix {
  const scale = (axis: 0 | 1) => (viewport.extent[axis] || 1) / (window.extent[axis] || 1);
  const offset = (axis: 0 | 1) => viewport.origin[axis] - window.origin[axis] * scale(axis);
  return [scale(0), 0, 0, scale(1), offset(0), offset(1)];
}

type Mix = readonly [mode: BlendMode, recolour?: (colour: string) => string];

/** The bitwise mixes of pen and ground, as near as a canvas comes to them. */
const mixes: Readonly<Record<number, Mix>> = {
  1: ["source-over", () => "#000000"],
  2: ["darken", invertColor],
  3: ["darken", invertColor],
  4: ["source-over", invertColor],
  5: ["difference"],
  6: ["difference", () => "#ffffff"],
  7: ["difference"],
  8: ["lighten", invertColor],
  9: ["darken"],
  10: ["difference", invertColor],
  11: ["source-over", () => transparent],
  12: ["lighten", invertColor],
  14: ["lighten"],
  15: ["lighten"],
  16: ["source-over", () => "#ffffff"],
};

/** By pen style, in pixels. */
const dashes = [[], [8, 4], [2, 2], [8, 4, 2, 4], [8, 4, 2, 4, 2, 4]];

/** Sets how the canvas mixes, and gives the colour to paint with. */
function mix({ ctx, state }: Device, colour: string): string {
  const [mode, recolour] = mixes[state.rop2] ?? ["source-over"];
  ctx.globalCompositeOperation = mode;
  return recolour?.(colour) ?? colour;
}

export function applyPen(device: Device): void {
  const { ctx } = device;
  const { style, width, color } = device.state.pen;
  const colour = mix(device, color);
  ctx.strokeStyle = style === nullPen ? transparent : colour;
  // A pen of one unit is a hairline at any scale.
  const [across, slant] = device.matrix();
  ctx.lineWidth = width > 1 ? Math.max(width * Math.hypot(across, slant), 1) : 1;
  ctx.setLineDash(dashes[style] ?? []);
}

/** Hatches and patterns fill with their plain colour. */
export function applyBrush(device: Device): void {
  const { style, color } = device.state.brush;
  const colour = mix(device, color);
  device.ctx.fillStyle = style === nullBrush ? transparent : colour;
}

export function fillRuleOf({ state }: Device): FillRule {
  return state.polyFillMode === 2 ? "nonzero" : "evenodd";
}
