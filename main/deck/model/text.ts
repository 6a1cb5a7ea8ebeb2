import type { Color, GlowEffect, GradientStop, ShadowEffect, Sides } from "./paint.ts";

/** A paragraph's or a list level's bullet; always taken whole, never combined from two sources. */
export interface BulletSpec {
  type: "none" | "char" | "number";
  char?: string;
  /** The numbering scheme as written, such as "arabicPeriod". */
  numType?: string;
  /** Above 1. */
  startAt?: number;
  font?: string;
  color?: Color;
  /** Percent of the text's size. */
  sizePct?: number;
}

/** The shadow that a list level gives its text. */
export interface TextShadow {
  color: Color;
  blurRad: number;
  dist: number;
  dirDeg: number;
}

export interface TextGradient {
  stops: GradientStop[];
  angle?: number;
}

export interface TextOutline {
  color: Color;
  widthEmu: number;
}

/**
 * A stretch of text in one format. Values that the run inherits stand beside its own; the flags tell which is
 * which, and only what the run set itself is ever written back.
 */
export interface TextRun {
  /** A line break is a run that holds one line feed. */
  text: string;
  /** The kind of a field, such as "slidenum". */
  field?: string;
  /** Absent only on a run that an edit created without saying: it inherits them. */
  bold?: boolean;
  italic?: boolean;
  cap?: string;
  underline?: boolean;
  underlineStyle?: string;
  /** Underlined only because it is a link. */
  underlineImplicit?: true;
  strike?: true;
  strikeStyle?: string;
  /** The run's own typefaces as written, theme references included. */
  latinFont?: string;
  eaFont?: string;
  csFont?: string;
  /** The run names neither a latin nor an East Asian typeface. */
  fontImplicit?: true;
  /** The font that applies to the run's script. */
  fontFamily?: string;
  /** Draws the signs among its words, which have private codes. */
  signFont?: string;
  fontScriptHint?: ScriptHint;
  /** Points. */
  fontSize?: number;
  fontSizeImplicit?: true;
  letterSpacing?: number;
  kern?: number;
  /** Percent of the font size; positive raises. */
  baseline?: number;
  color?: Color;
  /** The colour does not come from an RGB value of the run. */
  colorFollowsTheme?: true;
  colorInherited?: true;
  gradient?: TextGradient;
  highlight?: Color;
  outline?: TextOutline;
  shadow?: ShadowEffect | TextShadow;
  glow?: GlowEffect;
  reflection?: true;
  hyperlinkRId?: string;
  /** The link's target as written, or "slide:" and the slide's place in the deck from 0. */
  hyperlink?: string;
  hyperlinkAction?: string;
  hyperlinkTooltip?: string;
}

export type ScriptHint = "ja" | "ko" | "sc" | "tc";
export type Align = "left" | "center" | "right" | "justify";
export type TextAnchor = "top" | "middle" | "bottom";

/** Paragraph properties that the paragraph itself sets; all others may be inherited. */
export interface ExplicitParagraphProperties {
  align?: true;
  lnSpc?: true;
  spcBef?: true;
  spcAft?: true;
  bullet?: true;
  marL?: true;
  indent?: true;
}

/** Distances between lines and paragraphs: each in percent of a line, or in points. */
export interface Spacing {
  lineHeight?: number;
  lineExact?: number;
  spaceBefore?: number;
  spaceBeforePct?: number;
  spaceAfter?: number;
  spaceAfterPct?: number;
}

export interface Paragraph extends Spacing {
  runs: TextRun[];
  /** Only without runs: all that the first one will inherit. It is never written. */
  firstRun?: TextRun;
  /** From 0; absent when the paragraph names none. */
  level?: number;
  align?: Align;
  bullet?: BulletSpec;
  /** EMU. */
  marL?: number;
  indent?: number;
  /** Absent on paragraphs that an edit created: all their properties are written. */
  pPrExplicit?: ExplicitParagraphProperties;
}

export interface TextBody {
  paragraphs: Paragraph[];
  anchor?: TextAnchor;
  /** EMU. */
  insets: Sides;
  autofit: "shrink" | "resize" | "none";
  /** The layout lets the text shrink. It is drawn so only once an edit has fitted it. */
  shrinksOnEdit?: true;
  /** Fractions. */
  fontScale?: number;
  lnSpcReduction?: number;
  wrap: boolean;
  vert?: "eaVert" | "vert" | "vert270" | "wordArtVert";
  /** Above 1, with the gap between columns in EMU. */
  numCol?: number;
  spcCol?: number;
  extrusion3d?: { color: Color; depthEmu: number; latDeg: number; lonDeg: number };
}
