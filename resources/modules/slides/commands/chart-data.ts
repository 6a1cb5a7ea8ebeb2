import { decimalMarksOf, typedNumber } from "../../../../main/common/typed-numbers.ts";

/** A chart's numbers as lines of text: the names of the series first, then a line for each category. */
export interface ChartData {
  categories: string[];
  series: { name: string; values: (number | null)[] }[];
}

/** To fifteen digits, since what a computer adds behind them is no part of the number. */
const written = (value: number | null | undefined) =>
  typeof value === "number" ? String(Number(value.toPrecision(15))).replace(".", ",") : "";

export function chartText({ categories, series }: ChartData): string {
  const rows = [
    ["", ...series.map(({ name }) => name)],
    ...categories.map((name, i) => [name, ...series.map(({ values }) => written(values[i]))]),
  ];
  // Names may hold semicolons themselves.
  const gap = rows.flat().some(cell => cell.includes(";")) ? "\t" : "; ";
  return rows.map(row => row.map(cell => cell.replace(/\s+/g, " ")).join(gap)).join("\n");
}

/** Cells end at tabs, as a spreadsheet copies them, else at semicolons. Gives the first cell that is no number. */
export function chartDataOf(text: string): ChartData | { notNumber: string } {
  const gap = text.includes("\t") ? "\t" : ";";
  const lines = text.split("\n").filter(line => line.trim());
  const [[, ...names] = [], ...rows] = lines.map(line => line.split(gap).map(cell => cell.trim()));
  const count = Math.max(names.length, ...rows.map(row => row.length - 1));
  const columns = Array.from({ length: count }, (_, i) => rows.map(row => row[i + 1] ?? ""));
  const series = columns.map((cells, i) => {
    const marks = decimalMarksOf(cells);
    return { name: names[i] ?? "", values: cells.map(cell => typedNumber(cell, marks) ?? null) };
  });
  const notNumber = columns.flat().find(cell => cell && typedNumber(cell) === undefined);
  if (notNumber) return { notNumber };
  return { categories: rows.map(([name = ""]) => name), series };
}
