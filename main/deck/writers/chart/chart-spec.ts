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

/** How a combination chart draws one of its series. */
export interface SeriesPlot {
  readonly kind: "bar" | "line";
  /** Its values are those of the axis on the right. */
  readonly secondaryAxis?: boolean | undefined;
}

export interface ChartSpecSeries {
  name: string;
  /** A missing value, or one that is no finite number, leaves a gap. */
  values: readonly (number | null | undefined)[];
  /** Of a scatter chart; without them the categories are read as numbers. */
  xValues?: readonly (number | null)[] | undefined;
  /** Its bars or its area have no fill and no labels, whatever colours the others take. */
  unfilled?: boolean | undefined;
  /** Its line is a curve. */
  smooth?: boolean | undefined;
  /** No line joins its marks. */
  unjoined?: boolean | undefined;
  /** When no series says it, a combination has columns, and its last series as a line with an axis on the right. */
  plot?: SeriesPlot | undefined;
}

/** All that a written chart holds. */
export interface ChartSpec {
  /** One of `CHART_KINDS`; any other draws clustered columns. */
  kind: string;
  /** Their number bounds every series. */
  categories: readonly string[];
  series: readonly ChartSpecSeries[];
  /** How lines, areas and the columns of a combination are stacked. Other bars say it by their kind. */
  grouping?: string | undefined;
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

const COLUMN: SeriesPlot = { kind: "bar" };

/** How each series of a combination is drawn; those of all other charts are columns. */
export function plotsOfCombination({ kind, series }: ChartSpec): SeriesPlot[] {
  if (kind !== "comboBarLine") return series.map(() => COLUMN);
  if (!series.some(({ plot }) => plot))
    return series.map((_, k) =>
      k > 0 && k === series.length - 1 ? { kind: "line", secondaryAxis: true } : COLUMN,
    );
  const plots = series.map(({ plot }) => plot ?? COLUMN);
  // An axis on the right stands beside another one.
  return plots.every(({ secondaryAxis }) => secondaryAxis)
    ? plots.map(({ kind }) => ({ kind }))
    : plots;
}
