/** A chart, from the values that its part keeps ready. */
export interface DocxChart {
  partPath: string;
  kind: "bar" | "line" | "pie" | "area" | "scatter" | "bubble" | "other";
  horizontal?: true;
  grouping?: "stacked" | "percentStacked";
  markers?: true;
  title?: string;
  categories: string[];
  /** At least one. */
  series: DocxChartSeries[];
  /** Six colours, for series without one of their own. */
  palette?: string[];
  widthPx?: number;
  heightPx?: number;
}

export interface DocxChartSeries {
  name?: string;
  values: (number | null)[];
  color?: string;
  pointColors?: (string | null)[];
  xValues?: (number | null)[];
  sizes?: (number | null)[];
  /** The points of a scatter chart are joined. */
  line?: true;
}
