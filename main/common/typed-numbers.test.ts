/*
 * Reads typed numbers alone, as values with a format, and as a group whose members settle each
 * other's marks. The hard case throughout is one mark before three digits, which may part
 * thousands or begin decimals.
 */
import { expect, test } from "vitest";
import { decimalMarksOf, typedNumber } from "./typed-numbers.ts";
import { typedValue } from "./typed-values.ts";

// Alone, 12.345 has thousands and 12,345 decimals, but 250,000 ends in ",000" and is read as
// thousands. 1234.567 has too many digits before its point for a group, so decimals follow.
test.each<[text: string, value: number | undefined]>([
  ["7,5", 7.5],
  ["7.5", 7.5],
  ["9.", 9],
  [",5", 0.5],
  ["0.125", 0.125],
  ["12,345", 12.345],
  ["12.345", 12_345],
  ["250,000", 250_000],
  ["1234.567", 1234.567],
  ["1.250.000", 1_250_000],
  ["1,250,000", 1_250_000],
  ["1.250,5", 1250.5],
  ["1,250.5", 1250.5],
  ["1 250 000,5", 1_250_000.5],
  ["−3", -3],
  ["1,2,3", undefined],
  ["5.9.2025", undefined],
  ["1.250.00", undefined],
  ["10A", undefined],
  ["-", undefined],
])("the number %j", (text, value) => {
  expect(typedNumber(text)).toBe(value);
  expect(typedValue(text)?.value).toBe(value);
});

test.each<[text: string, value: number | boolean | undefined, numberFormat?: string]>([
  ["1.250", 1250, "#,##0"],
  ["12,345%", 0.12345, "0.00%"],
  ["12.345%", 0.12345, "0.00%"],
  ["1.125E+20", 1.125e20, "0.00E+00"],
  ["(7,5)", -7.5],
  ["7,666666666666667", 23 / 3],
  ["5/9/2025", 45_905, "dd/mm/yyyy"],
  ["5/9/2025 8:30", 45_905 + 8.5 / 24, "dd/mm/yyyy h:mm"],
  ["5-Sep-2025", 45_905, "dd/mm/yyyy"],
  ["250.000 ₫", 250_000, '#,##0 "₫";[Red]-#,##0 "₫"'],
  ["12,345 ₫", 12_345, '#,##0 "₫";[Red]-#,##0 "₫"'],
  ["€5", undefined],
  ["1 - 2", undefined],
  ["9 -10", undefined],
  ["5- 6", undefined],
  ["7 / 8", undefined],
  ["5 - 6 - 7", undefined],
  ["12 / 5 / 2014", 41_771, "dd/mm/yyyy"],
  ["- 350.000", -350_000, "#,##0"],
  ["+84 912 345 678", undefined],
  ["+1.250.000", 1_250_000, "#,##0"],
  ["true", true],
])("the value %j", (text, value, numberFormat) => {
  // `toEqual` passes over undefined properties, so a row without a format also fits a result that
  // has none.
  expect(typedValue(text)).toEqual(value === undefined ? undefined : { value, numberFormat });
});

// In the second row 250,000 shows that commas part thousands, so 12,345 is over twelve thousand.
// In "0.500 1.000 1.500" the leading zero marks measures, and 1.000 is 1.
test.each<[texts: string, values: number[]]>([
  ["250,000 1,250,000 300,000", [250_000, 1_250_000, 300_000]],
  ["250,000 12,345 900", [250_000, 12_345, 900]],
  ["12.345 1,250.5", [12.345, 1250.5]],
  ["1,250 0,500 2,000", [1.25, 0.5, 2]],
  ["8.5 7.125 6,5", [8.5, 7.125, 6.5]],
  ["7.125 1.250.000 8.5", [7125, 1_250_000, 8.5]],
  ["2.5 45.000 12.500", [2.5, 45_000, 12_500]],
  ["0 2.5 45.000", [0, 2.5, 45_000]],
  ["0.500 1.000 1.500", [0.5, 1, 1.5]],
  ["12,500", [12.5]],
])("%s, read together", (texts, values) => {
  const numbers = texts.split(" ");
  const marks = decimalMarksOf(numbers);
  expect(numbers.map(number => typedNumber(number, marks))).toEqual(values);
});
