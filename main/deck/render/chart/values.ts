/** What the series of a chart span, alone and stacked. */

import { sum } from "../../../common/values.ts";
import type { ChartModel, ChartSeries } from "../../model/index.ts";
import { largest, smallest, upTo } from "../numbers.ts";
import type { Extent } from "./axis-scale.ts";

export type Values = readonly (number | null)[];

export const isStacked = ({ grouping }: ChartModel): boolean =>
  grouping === "stacked" || grouping === "percentStacked";
export const isPercent = ({ grouping }: ChartModel): boolean => grouping === "percentStacked";

/** All values that are not missing. */
export const numbersOf = (series: readonly ChartSeries[]): number[] =>
  series.flatMap(({ values }) => values.filter(value => value !== null));

/** How many places the categories and the longest series need. */
export const pointCount = ({ categories, series }: ChartModel): number =>
  largest(
    series.map(({ values }) => values.length),
    Math.max(categories.length, 1),
  );

export const extentOf = (numbers: readonly number[]): Extent => ({
  min: smallest(numbers),
  max: largest(numbers),
});

/** The values of series that stack, as they are drawn: in percent of their category where the chart says so. */
export function stackedValues(chart: ChartModel, series: readonly ChartSeries[]): Values[] {
  if (!isPercent(chart)) return series.map(({ values }) => values);
  const totals = upTo(pointCount(chart)).map(k =>
    sum(series.map(({ values }) => Math.abs(values[k] ?? 0))),
  );
  return series.map(({ values }) =>
    values.map((value, k) => value && (value / (totals[k] || 1)) * 100),
  );
}

/** What the value axis must show: the `stacking` series, piled up where the chart stacks, and `others`. */
export function chartExtent(
  chart: ChartModel,
  stacking = chart.series,
  others: readonly number[] = [],
): Extent {
  if (!isStacked(chart)) return extentOf([...numbersOf(stacking), ...others]);
  const pile = (side: (a: number, b: number) => number) =>
    upTo(pointCount(chart)).map(k => sum(stacking.map(({ values }) => side(values[k] ?? 0, 0))));
  const extent = extentOf([...pile(Math.max), ...pile(Math.min), ...others]);
  return isPercent(chart) ? { min: extent.min < 0 ? -100 : 0, max: 100, fixed: true } : extent;
}

/** One bar: the values between which it runs, and where it lies across the room of its category, in shares. */
export interface BarSpan {
  series: ChartSeries;
  point: number;
  value: number;
  from: number;
  to: number;
  offset: number;
  thickness: number;
}

/** The share of a category's room that lies between its bars and the next one's, in bar widths. */
export const gapOf = ({ gapWidthPct = 150 }: { gapWidthPct?: number }): number => gapWidthPct / 100;

/** Bars on top of each other: positive values pile up from 0 one way, negative ones the other. */
export function stackedBars(
  chart: ChartModel,
  series: readonly ChartSeries[],
  drawn: readonly Values[],
): BarSpan[] {
  const thickness = 1 / (1 + gapOf(chart));
  return upTo(Math.max(chart.categories.length, 1)).flatMap(point => {
    const piles = { up: 0, down: 0 };
    return series.flatMap((one, i) => {
      const size = drawn[i]?.[point];
      if (!size) return [];
      const side = size > 0 ? "up" : "down";
      const from = piles[side];
      piles[side] += size;
      const value = one.values[point] ?? 0;
      return {
        series: one,
        point,
        value,
        from,
        to: piles[side],
        offset: (1 - thickness) / 2,
        thickness,
      };
    });
  });
}

/** Bars side by side, each from `base` to its value. */
export function clusteredBars(
  chart: ChartModel,
  series: readonly ChartSeries[],
  base: number,
): BarSpan[] {
  const apart = 1 - Math.max(-1, Math.min((chart.overlapPct ?? 0) / 100, 1));
  const thickness = 1 / (1 + apart * (series.length - 1) + gapOf(chart));
  const first = (thickness * gapOf(chart)) / 2;
  return series.flatMap((one, i) =>
    one.values.slice(0, Math.max(chart.categories.length, 1)).flatMap((value, point) => {
      const offset = first + i * thickness * apart;
      return value === null
        ? []
        : { series: one, point, value, from: base, to: value, offset, thickness };
    }),
  );
}
