import type { Point, Rect, RenderFill } from "./paint.ts";

/** Every text of a chart is measured in this family. */
export const CHART_FONT_FAMILY = "Calibri";

export interface ChartLine {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  color: string;
  widthPx?: number;
  dash?: number[];
}

/** One line of text: the top left corner of a box as high as the font's size, turned about that corner. */
export interface ChartLabel extends Point {
  text: string;
  fontSizePx: number;
  color: string;
  bold?: true;
  italic?: true;
  rotationDeg?: number;
}

export interface ChartRect extends Rect {
  color: string;
}

export interface ChartPolyline {
  /** x and y in turn. */
  points: number[];
  color: string;
  widthPx: number;
  closed?: true;
  fill?: string;
  smooth?: true;
  dash?: number[];
  /** Where it leaves a fixed axis: nothing of it shows outside this. */
  clip?: Rect;
}

export interface ChartMarker extends Point {
  r: number;
  color: string;
}

/** A part of a ring; 0 degrees point to the right. */
export interface ChartWedge {
  cx: number;
  cy: number;
  outerR: number;
  innerR: number;
  startDeg: number;
  sweepDeg: number;
  color: string;
}

export interface ChartPath {
  /** SVG path data. */
  d: string;
  fill: string;
  stroke?: string;
  /** Moves it down. */
  dy?: number;
}

export interface ChartPlotRect extends Rect {
  borderColor?: string;
  borderWidthPx?: number;
  fill?: RenderFill;
}

/** What a chart is drawn with, relative to the corner of its box. */
export interface ChartPrimitives {
  gridLines: ChartLine[];
  axisLines: ChartLine[];
  labels: ChartLabel[];
  bars: ChartRect[];
  polylines: ChartPolyline[];
  markers: ChartMarker[];
  swatches: ChartRect[];
  wedges?: ChartWedge[];
  paths?: ChartPath[];
  plotRect?: ChartPlotRect;
}

/** A chart's settings as an editor shows them. */
export interface ChartStyleInfo {
  kind: string;
  /** "none", "t", "b", "l" or "r". */
  legendPos: string;
  dataLabels: boolean;
  gridlines: boolean;
  title?: string;
  catAxisTitle?: string;
  valAxisTitle?: string;
  gapWidthPct?: number;
}
