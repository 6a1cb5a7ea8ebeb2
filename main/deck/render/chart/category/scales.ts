import type { ChartModel, ChartSeries } from "../../../model/index.ts";
import { clamp } from "../../numbers.ts";
import { type AxisScale, niceAxisScale } from "../axis-scale.ts";
import type { ChartSheet } from "../sheet.ts";
import { chartExtent, extentOf, numbersOf } from "../values.ts";

export interface CategoryScales {
  primary: AxisScale;
  secondary?: AxisScale;
  /** The series that the secondary scale measures. */
  onSecondary: ReadonlySet<ChartSeries>;
  /** The series that pile up when the chart stacks. */
  stacking: ChartSeries[];
}

export const kindOf = (series: ChartSeries, chart: ChartModel): string =>
  series.plotKind ?? chart.kind;

/** Nothing when the chart has no value. Bars never use the secondary scale, nor does anything when it is alone. */
export function categoryScales({ chart, h, valueFont }: ChartSheet): CategoryScales | undefined {
  const { series, valAxis, valAxis2 } = chart;
  const values = numbersOf(series).length;
  if (!values) return undefined;
  const asking = series.filter(one => one.secondaryAxis && kindOf(one, chart) !== "bar");
  const secondaryValues = numbersOf(asking);
  const twoScales = secondaryValues.length > 0 && secondaryValues.length < values;
  const onSecondary = new Set(twoScales ? asking : []);
  const onPrimary = series.filter(one => !onSecondary.has(one));
  const stacks = (one: ChartSeries) => chart.kind === "line" || kindOf(one, chart) !== "line";
  const stacking = onPrimary.filter(stacks);
  const extent = chartExtent(chart, stacking, numbersOf(onPrimary.filter(one => !stacks(one))));
  const maxTicks = clamp(Math.floor(h / (1.75 * valueFont.px)), 3, 10);
  return {
    primary: niceAxisScale(extent, valAxis, { maxTicks, majorUnit: valAxis?.majorUnit }),
    secondary: twoScales
      ? niceAxisScale(extentOf(secondaryValues), valAxis2, {
          maxTicks,
          majorUnit: valAxis2?.majorUnit,
        })
      : undefined,
    onSecondary,
    stacking,
  };
}
