import type { ChartAxis } from "../../model/index.ts";
import { clamp } from "../numbers.ts";
import { roundNoise } from "./number-text.ts";

export interface AxisScale {
  min: number;
  max: number;
  /** Rising from `min`. */
  ticks: number[];
}

/** What the values span, 0 included. `fixed` ends are used as they are. */
export interface Extent {
  min: number;
  max: number;
  fixed?: boolean;
}

export interface ScaleOptions {
  /** About eight steps. */
  roughSteps?: boolean;
  maxTicks?: number;
  /** The largest value may touch the top. */
  noHeadroom?: boolean;
  majorUnit?: number;
}

/** A unit of the file that asks for more steps is not followed. */
export const MOST_STEPS = 200;
/** Among huge numbers a step may add nothing. */
const MOST_TICKS = 1000;
const HEADROOM = 0.05;

/** Round bounds and ticks for the values; an end that the axis fixes is kept. */
export function niceAxisScale(
  extent: Extent,
  axis: Pick<ChartAxis, "min" | "max"> | undefined,
  options: ScaleOptions = {},
): AxisScale {
  const autoMin = !extent.fixed && axis?.min === undefined;
  const autoMax = !extent.fixed && axis?.max === undefined;
  const low = axis?.min ?? extent.min;
  const given = axis?.max ?? extent.max;
  const high = given <= low ? low + 1 : given;
  const spare = HEADROOM * (high - low);
  const top = autoMax && high > 0 && !options.noHeadroom ? high + spare : high;
  const bottom = autoMin && low < 0 ? low - spare : low;
  const step = stepFor(top - bottom, options);
  const min = autoMin ? Math.floor(bottom / step) * step : low;
  const max = autoMax ? Math.ceil(top / step) * step : high;
  const ticks: number[] = [];
  for (let at = min; at <= max + step * 1e-6 && ticks.length < MOST_TICKS; at += step) {
    ticks.push(roundNoise(at) || 0);
    if (at + step === at) break;
  }
  return { min, max, ticks };
}

function stepFor(span: number, { majorUnit, roughSteps, maxTicks }: ScaleOptions): number {
  if (majorUnit && majorUnit > 0 && span / majorUnit <= MOST_STEPS) return majorUnit;
  let step = roughSteps ? niceStep(span / 8) : defaultAxisStep(span);
  while (maxTicks !== undefined && Math.ceil(span / step) > maxTicks) step = coarserStep(step);
  return step;
}

/** The power of ten that a number reaches, and how many times. */
function split(value: number): [power: number, times: number] {
  const power = 10 ** Math.floor(Math.log10(Math.max(value, 1e-12)));
  return [power, value / power];
}

function niceStep(least: number): number {
  const [power, times] = split(least);
  return power * ([1, 2, 5].find(nice => times <= nice) ?? 10);
}

function defaultAxisStep(span: number): number {
  const [power, times] = split(span);
  if (times >= 5) return power;
  return power / (times >= 2 ? 2 : 5);
}

function coarserStep(step: number): number {
  const [power, times] = split(step);
  if (times < 1.5) return 2 * power;
  return (times < 3.5 ? 5 : 10) * power;
}

/** Where a value lies on a scale, from 0 at its minimum to 1. */
export const shareOn = ({ min, max }: AxisScale, value: number): number =>
  (value - min) / (max - min || 1);

/** False for a value beyond a fixed end, which gets no marker and no label. */
export const liesOn = (scale: AxisScale, value: number): boolean =>
  Math.abs(shareOn(scale, value) - 0.5) <= 0.5 + 1e-9;

/** Where a bar or an area that runs to this value ends: at the end of its axis, not somewhere on the slide. */
export const cutTo = ({ min, max }: AxisScale, value: number): number => clamp(value, min, max);
