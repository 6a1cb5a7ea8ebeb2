/** Lengths are EMU unless a field says otherwise. */

/** "#RRGGBB" in upper case, or "#RRGGBBAA" when it is not opaque. Always resolved, never a theme reference. */
export type Color = string;

/** Four sides; a unit is given where it is used. */
export interface Sides {
  l: number;
  t: number;
  r: number;
  b: number;
}

export interface Box {
  x: number;
  y: number;
  cx: number;
  cy: number;
}

export interface GradientStop {
  /** 0 to 1, in the order written. */
  pos: number;
  color: Color;
}

export interface ColorChange {
  from: Color;
  to: Color;
}

/** Fractions from -1 to 1. */
export interface Luminance {
  bright: number;
  contrast: number;
}

export interface NoFill {
  type: "none";
}

export interface SolidFill {
  type: "solid";
  color: Color;
}

export interface GradientFill {
  type: "gradient";
  stops: GradientStop[];
  /** 60000ths of a degree; absent for gradients that follow a path. */
  angle?: number;
  path?: "circle" | "rect" | "shape";
  fillTo?: Sides;
}

export interface ImageFill {
  type: "image";
  /** Part path of the picture. */
  mediaRef: string;
  mode: "tile" | "stretch";
  /** Below 1. */
  alpha?: number;
  /** Fractions of the filled box. */
  fillRect?: Sides;
  duotone?: [dark: Color, light: Color];
  clrChange?: ColorChange;
  lum?: Luminance;
  tile?: { tx: number; ty: number; sx: number; sy: number; algn: string };
}

export interface PatternFill {
  type: "pattern";
  fg: Color;
  bg: Color;
  preset: string;
}

export type Fill = NoFill | SolidFill | GradientFill | ImageFill | PatternFill;

export interface LineEnd {
  type: string;
  w?: "sm" | "med" | "lg";
  len?: "sm" | "med" | "lg";
}

export interface Stroke {
  fill: Fill;
  /** EMU. */
  width: number;
  dash?: string;
  cap?: "flat" | "round" | "square";
  join?: "round" | "bevel" | "miter";
  compound?: "dbl" | "thickThin" | "thinThick" | "tri";
  headEnd?: LineEnd;
  tailEnd?: LineEnd;
}

export interface ShadowEffect {
  color: Color;
  /** EMU. */
  blurRad: number;
  dist: number;
  dirDeg: number;
  inner?: true;
  /** Fractions of the shape's size. */
  sx?: number;
  sy?: number;
  kxDeg?: number;
  kyDeg?: number;
  algn?: string;
}

export interface GlowEffect {
  color: Color;
  /** EMU. */
  radius: number;
}

export interface ReflectionEffect {
  /** EMU. */
  blurRad: number;
  dist: number;
  /** Fractions. */
  startA: number;
  endPos: number;
}

/** 60000ths of a degree. */
export interface Rotation3D {
  lat: number;
  lon: number;
  rev: number;
}

export interface Scene3D {
  cameraPreset: string;
  cameraRot?: Rotation3D;
  lightRig?: string;
  lightDir?: string;
  lightRot?: Rotation3D;
  extrusionEmu?: number;
  zEmu?: number;
  extrusionColor?: Color;
  material?: string;
}

export type { GeometryPaths } from "../../common/geometry/custom-geometry.ts";
