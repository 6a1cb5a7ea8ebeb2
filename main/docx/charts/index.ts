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
  const part = await context.zip.text(path);
  if (!path || !part) return undefined;
  const space = parseXml(part);
  const isClassic = space.name !== "cx:chartSpace";
  const chart = isClassic
    ? readClassicChart(space, path, context.themeColors)
    : readChartExPart(space, path);
  if (chart && isClassic) context.chartParts.set(path, part);
  return chart && defined({ ...chart, ...readDrawingSize(xml) });
}
