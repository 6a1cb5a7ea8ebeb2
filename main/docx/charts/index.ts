/*
 * Finds the chart part that a drawing refers to, reads it with the reader for its root element,
 * and adds the size of the drawing. A part is read once per package, however many drawings show
 * it.
 */
import type { DocxReadContext } from "../context.ts";
import { readDrawingSize } from "../drawings/placement.ts";
import type { DocxChart } from "../model/index.ts";
import { relPartPath } from "../package/relationships.ts";
import { parseXml } from "../xml/nodes.ts";
import { attributeIn } from "../xml/raw.ts";
import { defined } from "../xml/values.ts";
import { readClassicChart } from "./classic.ts";
import { readChartExPart } from "./extended.ts";

/** The chart that a paragraph shows; nothing when it has no values. Fails on a part that is not well-formed. */
export async function readChartReference(
  xml: string,
  context: DocxReadContext,
): Promise<DocxChart | undefined> {
  const path = relPartPath(context.rels, attributeIn(xml, "c:chart|cx:chart", "r:id"));
  const chart =
    path && (await context.zip.readOnce("chart", path, () => readChartPart(path, context)));
  // The size belongs to the drawing, so it goes into a copy; the chart from readOnce is shared and
  // must stay unchanged.
  return chart ? defined({ ...chart, ...readDrawingSize(xml) }) : undefined;
}

async function readChartPart(
  path: string,
  { zip, themeColors, chartParts }: DocxReadContext,
): Promise<DocxChart | undefined> {
  const part = await zip.text(path);
  if (!part) return undefined;
  const space = parseXml(part);
  if (space.name === "cx:chartSpace") return readChartExPart(space, path);
  const chart = readClassicChart(space, path, themeColors);
  // Only classic charts that could be read leave their source text in chartParts.
  if (chart) chartParts.set(path, part);
  return chart;
}
