/*
 * Turns a chart model into rows of text: a mark with the titles, a header with the series names,
 * then a row for each point up to a limit, with a closing note on how many were left out.
 */
import { mark } from "../../common/told/marks.ts";
import type { ChartModel } from "../model/index.ts";
import { formatWithNumFmt } from "../render/chart/number-text.ts";

/** A chart can take whole columns of a sheet. */
const mostPoints = 500;

/** A chart as a table: a line for each category, with the value of each series. */
export function toldChart(chart: ChartModel): string[][] {
  const { title, categories, categoryGroups, series, catAxis, valAxis, valAxis2 } = chart;
  const format = chart.dataLabelFmt ?? valAxis?.numFmt;
  const shown = (value: number | null | undefined) =>
    value === null || value === undefined ? "" : formatWithNumFmt(value, format);
  // A group holds until the next one starts, which needs `start` in ascending order: with starts 0
  // and 3, point 2 is in the first group.
  const groupOf = (point: number) => categoryGroups?.findLast(({ start }) => start <= point)?.label;
  // Series may be longer than the category list; such points, or ones with an empty category, are
  // named by the first series' x value.
  const count = Math.max(categories.length, ...series.map(({ values }) => values.length));
  const points = Array.from({ length: Math.min(count, mostPoints) }, (_, i) => [
    [groupOf(i), categories[i] || shown(series[0]?.xValues?.[i])].filter(Boolean).join(", "),
    ...series.map(({ values }) => shown(values[i])),
  ]);
  const titles = [title, valAxis?.title, valAxis2?.title].filter(Boolean).join("; ");
  return [
    [mark("chart", titles)],
    [catAxis?.title ?? "", ...series.map(({ name = "" }) => name)],
    ...points,
    ...(count > mostPoints ? [[`[${count - mostPoints} more points are not listed.]`]] : []),
  ];
}
