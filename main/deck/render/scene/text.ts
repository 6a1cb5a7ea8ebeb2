import type { Color, Sides } from "../../model/paint.ts";
import type { Align, TextAnchor, TextBody } from "../../model/text.ts";
import type { DropShadow, RenderGlow, RenderGradient } from "./paint.ts";

/** In font sizes: from the top of a turned run to its baseline. */
export const TURNED_ASCENT = 0.8;

/** Of its size, at which a power or an index is measured and drawn. Its line is as high as if it were whole. */
export const RAISED_SIZE = 2 / 3;

/** In EMU, how much further in a level of a text begins than the one above it, unless its margin says otherwise. */
export const MARGIN_PER_LEVEL = 457_200;

/** How a stretch of text looks, apart from its font. */
export interface TextLook {
  color: Color;
  underline: boolean;
  strike?: true;
  highlight?: Color;
  outline?: { color: Color; widthPx: number };
  gradient?: RenderGradient;
  glow?: RenderGlow;
  reflection?: true;
  shadow?: DropShadow;
  link?: string;
}

/** A word, a space or a bullet, placed in the box less its insets. */
export interface LineRun extends TextLook {
  text: string;
  x: number;
  baselineY: number;
  /** The family that measured it, and must draw it. */
  fontFamily: string;
  /** The family that the deck names. */
  srcFontFamily?: string;
  /** Whose signs its private codes are, where its own family draws none. */
  signFont?: string;
  fontSizePx: number;
  /** In points, what a text that was shrunk has without that. */
  fullSize?: number;
  bold: boolean;
  italic: boolean;
  /** With its letter spacing. */
  widthPx: number;
  ascentPx: number;
  letterSpacingPx?: number;
  kerningOff?: true;
  /** Already part of `baselineY`. */
  baselineShiftPx?: number;
  baselinePct?: number;
  rtl?: true;
  /** Place of its run in the paragraph; a bullet has none. */
  srcRunIdx?: number;
  /** Its place in reading order. */
  logicalOrder?: number;
  isBullet?: true;
  /** Added after every character of a justified line. */
  justifyExtraPx?: number;
  /** Turned about its top left corner, which lies at `x` and `TURNED_ASCENT` above `baselineY`. */
  rotate90?: true;
  rotate270?: true;
}

export interface TextLine {
  /** From left to right. */
  runs: LineRun[];
  top: number;
  height: number;
  /** From the top to the tallest ascent; may be negative. */
  leadAbove?: number;
  /** The first line of its paragraph. */
  paraStart: boolean;
  /** Spaces at its end were dropped. */
  trailingSpace?: true;
  /** The run whose line break ended it. */
  softBreakAfter?: number;
  /** The paragraph's own, never a default. */
  align?: Align;
  level?: number;
  marLPx?: number;
  indentPx?: number;
}

export interface TextLayout {
  lines: TextLine[];
  insets: Sides;
  anchor: TextAnchor;
  /** What was used in the end, as fractions. */
  fontScale: number;
  lnSpcReduction?: number;
  contentHeight: number;
  /** The lowest descent, before the anchor moved the lines. */
  inkBottom?: number;
  wrap: boolean;
  autofit: TextBody["autofit"];
  extrusion?: { color: Color; dx: number; dy: number };
  vert?: TextBody["vert"];
}

/** A text whose width at 100 pixels only a page can tell. */
export interface PageMeasureItem {
  key: string;
  family: string;
  text: string;
  bold: boolean;
  italic: boolean;
}
