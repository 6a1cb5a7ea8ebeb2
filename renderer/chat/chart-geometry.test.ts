/*
 * Checks the numbers a chart is drawn from without drawing one: the top of the axis, the bars, the
 * labels and the answer to empty input. The helper turns bare lists of numbers into datasets, one
 * for each list.
 */
import { expect, test } from "vitest";
import { layOutChart, niceAxisMax } from "./chart-geometry.ts";

const chart = (labels: string[], ...data: number[][]) =>
  layOutChart({
    type: "bar",
    title: "",
    labels,
    datasets: data.map((values, index) => ({ label: `${index}`, data: values })),
  });

test.each([-3, 0, 0.05, 0.5, 1, 3.3, 9.99, 10, 11, 40, 101, 121, 1e6, 1.21e9])(
  "the axis for %s holds it, and its quarters read well",
  value => {
    const top = niceAxisMax(value);
    expect(top).toBeGreaterThan(0);
    expect(top).toBeGreaterThanOrEqual(value);
    // A quarter must survive rounding to one decimal, as the grid writes it: 121 gives a top of
    // 160 and quarters of 40.
    const quarter = top / 4;
    expect(Number(quarter.toFixed(1))).toBeCloseTo(quarter, 9);
  },
);

test("bars stand side by side on the base line; none is drawn for what is below it", () => {
  // The empty dataset is dropped and leaves no gap. The axis ends at 4 and the plot is 214 high,
  // so 4 fills it, 2 takes 107, and -2 is held at 0.
  const drawn = chart(["a", "b"], [0, 4], [], [-2, 2]);
  expect(drawn?.datasets).toHaveLength(2);
  const [first, second] = drawn?.datasets.map(({ bars }) => bars) ?? [];
  expect(first?.map(({ height }) => height)).toEqual([0, 214]);
  expect(second?.map(({ height }) => height)).toEqual([0, 107]);
  expect(second?.[1]?.x).toBeCloseTo((first?.[1]?.x ?? 0) + (first?.[1]?.width ?? 0));
});

test("labels are cut after ten letters and never run into each other", () => {
  const drawn = chart(["Mười chữ ạ", "Mười một ch"], [1]);
  expect(drawn?.labels.map(({ text }) => text)).toEqual(["Mười chữ ạ", "Mười một …"]);
  // At the least width 24 labels would have 17.5 units each. Eight letters ask for 8 * 6.2 + 6 =
  // 55.6, so the drawing grows to 1395.
  const { labels = [] } = chart(Array(24).fill("Tháng 12"), [1]) ?? {};
  expect(labels).toHaveLength(24);
  expect((labels[1]?.x ?? 0) - (labels[0]?.x ?? 0)).toBeGreaterThan(45);
});

test("nothing to draw without labels or values", () => {
  expect(chart([], [1])).toBeUndefined();
  expect(chart(["a"], [])).toBeUndefined();
});
