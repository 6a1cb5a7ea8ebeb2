import type { Color, ColorChange, GradientStop, Luminance, Sides } from "../../model/paint.ts";

export interface Point {
  x: number;
  y: number;
}

export interface Rect extends Point {
  w: number;
  h: number;
}

/** The slide's size in pixels; at scale 1 it has its real size at 96 dpi. */
export interface Viewport {
  widthPx: number;
  heightPx: number;
  scale: number;
}

/** A node's place in the slide or in its group. It is flipped, then turned about its centre. */
export interface RenderBox extends Rect {
  rotationDeg: number;
  flipH: boolean;
  flipV: boolean;
  centerX: number;
  centerY: number;
}

export interface RenderGradient {
  stops: GradientStop[];
  /** 0 runs from left to right. */
  angleDeg: number;
}

export interface GradientRenderFill extends RenderGradient {
  kind: "gradient";
  radial?: true;
  path?: "circle" | "rect" | "shape";
  /** Fractions of the box. */
  center?: Point;
}

/** How a picture's colours are changed. */
export interface Recolouring {
  duotone?: [dark: Color, light: Color];
  lum?: Luminance;
  clrChange?: ColorChange;
}

export interface ImageRenderFill extends Recolouring {
  kind: "image";
  dataUrl?: string;
  mode: "stretch" | "tile";
  alpha?: number;
  /** Fractions of the box. */
  fillRect?: Sides;
  /** The scales turn the picture's own pixels into those of the scene. */
  tile?: { scaleX: number; scaleY: number; txPx: number; tyPx: number; algn: string };
}

export interface PatternRenderFill {
  kind: "pattern";
  preset: string;
  fg: Color;
  bg: Color;
  cellPx: number;
}

export type RenderFill =
  | { kind: "none" }
  | { kind: "solid"; color: Color }
  | GradientRenderFill
  | ImageRenderFill
  | PatternRenderFill;

export interface RenderStroke {
  color: Color;
  widthPx: number;
  widthPt: number;
  /** Lengths, drawn and left out in turn. */
  dash?: number[];
  dashPreset?: string;
  cap?: "butt" | "round" | "square";
  join?: "round" | "bevel" | "miter";
  compound?: "dbl" | "thickThin" | "thinThick" | "tri";
  gradient?: RenderGradient;
}

export interface RenderGlow {
  color: Color;
  blurPx: number;
}

export interface DropShadow extends RenderGlow {
  offsetX: number;
  offsetY: number;
}

export interface RenderShadow extends DropShadow {
  distPx: number;
  dirDeg: number;
  inner?: true;
  /** Fractions. */
  scaleX?: number;
  scaleY?: number;
  skewXDeg?: number;
  skewYDeg?: number;
  /** The point of the box that scale and skew leave in place, such as "bl". */
  algn?: string;
}

export interface RenderReflection {
  blurPx: number;
  /** Fractions. */
  startAlpha: number;
  endPos: number;
  distPx: number;
}
