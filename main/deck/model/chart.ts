import type { Color, Fill } from "./paint.ts";

/** The outer level of two-level category labels. */
export interface CategoryGroup {
  label: string;
  /** Place of its first category. */
  start: number;
}

export interface StockSettings {
  hiLowLines: boolean;
  upDownBars: boolean;
  gapWidthPct?: number;
}

/** Degrees and percent. */
export interface Bar3DSettings {
  rotX: number;
  rotY: number;
  depthPct: number;
  rAngAx: boolean;
  gapDepthPct: number;
  serAxLabels: boolean;
}

export interface Area3DSettings {
  rotX: number;
  rotY: number;
  gapDepthPct: number;
  serAxLabels: boolean;
}

/** Fractions of the chart's box; "factor" counts from the place the legend would take by itself. */
export interface LegendLayout {
  x?: number;
  xMode?: "edge" | "factor";
  y?: number;
  yMode?: "edge" | "factor";
}

export interface ChartBorder {
  color: Color;
  widthEmu: number;
}

/** A straight line drawn over the chart, in fractions of its box. */
export interface ChartUserLine {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  color: Color;
  widthEmu: number;
}

export interface SunburstData {
  /** One list of labels for each ring. */
  levels: string[][];
  sizes: (number | null)[];
  /** By data point; places without a colour are empty. */
  pointColors?: Color[];
}

/** The colour of bars and areas that have neither fill nor outline: they only lift those stacked on them. */
export const UNSEEN_SERIES: Color = "#FFFFFF00";

export interface ChartSeries {
  /** One entry for each point, null where it is missing or no number. */
  values: (number | null)[];
  name?: string;
  color?: Color;
  /** The kind of its plot, on every series of a combination chart. */
  plotKind?: "bar" | "area" | "line";
  /** By which the default palette is chosen from. */
  paletteIdx?: number;
  secondaryAxis?: true;
  fromStock?: true;
  xValues?: (number | null)[];
  bubbleSizes?: (number | null)[];
  smooth?: true;
  pointLabels?: string[];
  dash?: string;
  lineWidthPt?: number;
  /** No line joins its markers. */
  unjoined?: true;
  /** Its values or percentages are shown. */
  dataLabels: boolean;
  marker?: boolean;
  explosionPct?: number;
  /** By point; places without one are empty. */
  pointColors?: Color[];
  pointExplosionPct?: number[];
}

export interface ChartAxis {
  hidden?: true;
  min?: number;
  max?: number;
  reversed?: true;
  tickLblHidden?: true;
  /** The labels stay beside the plot, also where the axis crosses it. */
  tickLblLow?: true;
  labelColor?: Color;
  labelSizePt?: number;
  labelBold?: true;
  /** The labels' text is written so that it cannot be seen: none are drawn. */
  tickLblGarbage?: true;
  labelRotDeg?: number;
  numFmt?: string;
  lineColor?: Color;
  gridColor?: Color;
  gridColorAuto?: true;
  gridDash?: true;
  gridDashVal?: string;
  gridWidthEmu?: number;
  minorGridColor?: Color;
  minorGridWidthEmu?: number;
  minorGridAuto?: true;
  majorUnit?: number;
  minorUnit?: number;
  tickLblSkip?: number;
  tickMarkSkip?: number;
  title?: string;
  titleOverlay?: true;
  titleSizePt?: number;
  titleBold?: true;
  titleItalic?: true;
  titleColor?: Color;
  isDate?: true;
}

export type ChartKind =
  "bar" | "area" | "line" | "pie" | "scatter" | "radar" | "funnel" | "sunburst";

/**
 * A chart as it is drawn and edited. Doughnuts are pies with a hole, bubbles are scatter charts with sizes, stock
 * charts are lines with `stock`.
 */
export interface ChartModel {
  kind: ChartKind;
  categories: string[];
  categoryGroups?: CategoryGroup[];
  /** At least one. */
  series: ChartSeries[];
  grouping?: string;
  /** "bar" lies, "col" stands. */
  barDir?: "bar" | "col";
  gapWidthPct?: number;
  overlapPct?: number;
  holePct?: number;
  firstSliceAngDeg?: number;
  /** Slices take different colours unless this is false. */
  varyColors?: false;
  scatterStyle?: string;
  bubbleScale?: number;
  bubbleSizeIsWidth?: true;
  radarStyle?: "standard" | "marker" | "filled";
  stock?: StockSettings;
  pseudo3D?: true;
  rotXDeg?: number;
  bar3D?: Bar3DSettings;
  area3D?: Area3DSettings;
  /** Absent: no legend is drawn. */
  legendPos?: string;
  legendOverlay?: true;
  legendLayout?: LegendLayout;
  legendPt?: number;
  legendBold?: true;
  /** The plot without its axis labels, in fractions of the chart's box. */
  plotLayout?: { x: number; y: number; w: number; h: number };
  plotFill?: Fill;
  plotBorder?: ChartBorder;
  bgFill?: Fill;
  border?: ChartBorder;
  /** The theme's six accent colours. */
  themePalette?: Color[];
  defaultTextPt?: number;
  /** Of texts that name none: absent where they are dark, as usual. */
  textColor?: Color;
  title?: string;
  titleOverlay?: true;
  titlePt?: number;
  titleBold?: boolean;
  titleItalic?: true;
  titleColor?: Color;
  dataLabels?: true;
  dataLabelsPct?: true;
  dataLabelSerName?: true;
  dataLabelCatName?: true;
  dataLabelNoValue?: true;
  dataLabelFmt?: string;
  dataLabelPt?: number;
  dataLabelBold?: true;
  /** For scatter charts the horizontal and the vertical value axis. */
  catAxis?: ChartAxis;
  valAxis?: ChartAxis;
  /** Of a combination chart. */
  valAxis2?: ChartAxis;
  /** The chart follows a chart style: lighter default colours apply. */
  hasStylePart?: true;
  userLines?: ChartUserLine[];
  sunburst?: SunburstData;
}
