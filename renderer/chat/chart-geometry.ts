import type { ChatChart } from "../../bridge/records/index.ts";

/** The drawing's least size and its margins, in its own units. */
export const chartSize = { width: 480, height: 260 };
export const chartMargins = { tren: 12, phai: 12, duoi: 34, trai: 48 };

/** Each reaches 3 : 1 on the light and on the dark surface. */
const chartPalette = [
  "#2f7de1",
  "#d9730d",
  "#149a86",
  "#d1498b",
  "#8b63e6",
  "#5f9a1c",
  "#c2574a",
  "#6f7c91",
];

const axisSteps = [12, 16, 20, 24, 32, 40, 60, 80, 100, 120];

/** The top of an axis for values up to this one, such that its quarters read well with one decimal. */
export function niceAxisMax(value: number): number {
  if (value <= 0) return 4;
  if (value <= 0.8) return value <= 0.4 ? 0.4 : 0.8;
  const scale = 10 ** Math.max(0, Math.floor(Math.log10(value)));
  return ((axisSteps.find(step => (step / 10) * scale >= value) ?? 120) / 10) * scale;
}

const { height } = chartSize;
const { tren, phai, duoi, trai } = chartMargins;
const plotHeight = height - tren - duoi;

/** Where everything of a chart stands; nothing when it has no labels or no values. */
export function layOutChart({ labels, datasets }: ChatChart) {
  const kept = datasets.filter(({ data }) => data.length);
  if (!labels.length || !kept.length) return;
  const top = niceAxisMax(Math.max(...kept.flatMap(({ data }) => data)));
  const shown = labels.map(label => (label.length > 10 ? `${label.slice(0, 9)}…` : label));
  // Where labels would run into each other the drawing grows wider.
  const room = Math.max(...shown.map(label => label.length)) * 6.2 + 6;
  const width = Math.max(chartSize.width, Math.ceil(trai + room * labels.length + phai));
  const slot = (width - trai - phai) / labels.length;
  const y = (value: number) => tren + plotHeight - (value / top) * plotHeight;
  const barWidth = Math.max(1, (slot * 0.7) / kept.length);
  return {
    width,
    grid: [0, 1, 2, 3, 4].map(quarter => {
      const value = (top * quarter) / 4;
      return { y: y(value), text: Number.isInteger(value) ? `${value}` : value.toFixed(1) };
    }),
    labels: shown.map((text, index) => ({ text, x: trai + slot * (index + 0.5) })),
    datasets: kept.map(({ label, data }, index) => ({
      label,
      color: chartPalette[index % chartPalette.length],
      points: data.map((value, place) => ({ x: trai + slot * (place + 0.5), y: y(value) })),
      bars: data.map((value, place) => ({
        x: trai + slot * (place + 0.15) + barWidth * index,
        y: y(Math.max(0, value)),
        width: barWidth,
        height: y(0) - y(Math.max(0, value)),
      })),
    })),
  };
}
