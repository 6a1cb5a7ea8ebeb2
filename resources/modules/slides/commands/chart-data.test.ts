/*
 * Checks that typed or pasted text becomes chart data, that writing and reading it again changes
 * nothing, and that numbers are written without rounding residue.
 */
import { expect, test } from "vitest";
import { chartDataOf, chartText } from "./chart-data.ts";

/**
 * One category, with a series for each value, named 6A to 6D: four values at most.
 */
const data = (category: string, ...values: (number | null)[]) => ({
  categories: [category],
  series: values.map((value, i) => ({ name: `6${"ABCD"[i]}`, values: [value] })),
});

test.each([
  [
    "; 6A; 6B; 6C; 6D\nSách; 1.250; 1.250.000,5; 1,125; 0.5",
    data("Sách", 1250, 1_250_000.5, 1.125, 0.5),
  ],
  ["; 6A; 6B\n\nGiỏi; 7,5; -2", data("Giỏi", 7.5, -2)],
  ["Lớp\t6A\t6B\nA; B\t\t3", data("A; B", null, 3)],
  ["; 6A\nGiỏi; mười", { notNumber: "mười" }],
])("%j", (text, wanted) => {
  expect(chartDataOf(text)).toEqual(wanted);
  // The case that expects `notNumber` has no series and so skips the round trip.
  if ("series" in wanted) expect(chartDataOf(chartText(wanted))).toEqual(wanted);
});

test("a number is written without the digits that computing has left", () => {
  expect(chartText(data("Giỏi", 0.5900000000000003, 0.1 + 0.2))).toBe("; 6A; 6B\nGiỏi; 0,59; 0,3");
});
