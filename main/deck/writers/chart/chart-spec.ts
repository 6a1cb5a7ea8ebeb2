import type { Color } from "../../model/index.ts";

export const CHART_KINDS = [
  "bar",
  "barStacked",
  "barPercentStacked",
  "line",
  "area",
  "radar",
  "pie",
  "pie3D",
  "bar3D",
  "doughnut",
  "scatter",
  "comboBarLine",
] as const;

export const LEGEND_POSITIONS = ["b", "t", "l", "r", "tr", "none"] as const;

/** The description of the frames of charts that this program wrote. */
export const CHART_MARKER = "deckora-chart";

export interface ChartSpecSeries {
  name: string;
  /** A missing value, or one that is no finite number, leaves a gap. */
  values: readonly (number | null | undefined)[];
  /** Of a scatter chart; without them the categories are read as numbers. */
  xValues?: readonly (number | null)[] | undefined;
  /** Its bars or its area have no fill and no labels, whatever colours the others take. */
  unfilled?: boolean | undefined;
}

/** All that a written chart holds. */
export interface ChartSpec {
  /** One of `CHART_KINDS`; any other draws clustered columns. */
  kind: string;
  /** Their number bounds every series. */
  categories: readonly string[];
  series: readonly ChartSpecSeries[];
  title?: string | undefined;
  /** "bar" lays bars on their side. */
  barDir?: string | undefined;
  /** At the bottom unless it is given. */
  legendPos?: string | undefined;
  dataLabels?: boolean | undefined;
  gridlines?: boolean | undefined;
  catAxisTitle?: string | undefined;
  valAxisTitle?: string | undefined;
  gapWidthPct?: number | undefined;
  /** The series take these in turn; without any the theme decides. */
  seriesColors?: readonly Color[] | undefined;
  /** By series, then by point. */
  pointColors?: readonly (readonly (Color | null | undefined)[] | undefined)[] | undefined;
}
