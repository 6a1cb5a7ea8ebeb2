import { readChartReference } from "../charts/index.ts";
import type { DocxReadContext } from "../context.ts";
import { readSmartArtText } from "../drawings/smart-art.ts";
import type { DocxChart } from "../model/index.ts";

/** What the charts and diagrams of a document say, by the relationships that lead to them. */
export async function tellGraphics(context: DocxReadContext): Promise<Map<string, string>> {
  const told = new Map<string, string>();
  for (const [id, { type }] of context.rels) {
    const kind = /\/(chart|chartEx|diagramData)$/.exec(type)?.[1];
    if (!kind) continue;
    // One that is damaged is a sign without words.
    const words = await (kind === "diagramData"
      ? readSmartArtText(`<dgm:relIds r:dm="${id}"/>`, context)
      : readChartReference(`<c:chart r:id="${id}"/>`, context).then(toldChart)
    ).catch(() => undefined);
    if (words) told.set(id, words.replaceAll("\n", " ¶ "));
  }
  return told;
}

/** A line for the names of the series, and one for each category with its values. */
function toldChart(chart: DocxChart | undefined): string | undefined {
  if (!chart) return undefined;
  const { title = "", categories, series } = chart;
  const count = Math.max(categories.length, ...series.map(({ values }) => values.length));
  const rows = Array.from({ length: count }, (_, i) => [
    categories[i] ?? series[0]?.xValues?.[i] ?? "",
    ...series.map(({ values }) => values[i] ?? ""),
  ]);
  const table = [["", ...series.map(({ name = "" }) => name)], ...rows];
  return [title, ...table.map(row => row.join(" | "))].filter(Boolean).join("\n");
}
