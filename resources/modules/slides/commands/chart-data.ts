import { language } from "../../common/language.ts";

/** A chart's numbers as lines of text: the names of the series first, then a line for each category. */
export interface ChartData {
  categories: string[];
  series: { name: string; values: (number | null)[] }[];
}

const isVietnamese = language === "vi";
const withThousands = isVietnamese
  ? /^[-+]?[1-9]\d{0,2}(\.\d{3})+(,\d+)?$/
  : /^[-+]?[1-9]\d{0,2}(,\d{3})+(\.\d+)?$/;

/** Thousands are parted as the user's spreadsheet copies them. Elsewhere either sign begins the decimals. */
function numberOf(cell = ""): number | null {
  const plain = withThousands.test(cell) ? cell.replaceAll(isVietnamese ? "." : ",", "") : cell;
  return plain ? Number(plain.replace(",", ".")) : null;
}

const written = (value: number | null | undefined) =>
  String(value ?? "").replace(".", isVietnamese ? "," : ".");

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
  const notNumber = rows
    .flatMap(row => row.slice(1))
    .find(cell => !Number.isFinite(numberOf(cell) ?? 0));
  if (notNumber) return { notNumber };
  const count = Math.max(names.length, ...rows.map(row => row.length - 1));
  return {
    categories: rows.map(([name = ""]) => name),
    series: Array.from({ length: count }, (_, i) => ({
      name: names[i] ?? "",
      values: rows.map(row => numberOf(row[i + 1])),
    })),
  };
}
