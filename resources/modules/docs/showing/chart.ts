/** A chart is the same in a document as on a slide, and is drawn by the same code. */
import type { ChartElement } from "../../../../main/deck/model/index.ts";
import { parseChartSpace } from "../../../../main/deck/reader/chart/chart-space.ts";
import { parseTheme } from "../../../../main/deck/reader/theme/theme.ts";
import { FallbackMetrics } from "../../../../main/deck/render/metrics.ts";
import { renderChart } from "../../../../main/deck/render/nodes/chart.ts";
import { drawNode } from "../../../../main/deck/svg/node.ts";
import type { DocxReadContext } from "../../../../main/docx/context.ts";
import type { DocxChart } from "../../../../main/docx/index.ts";
import { themeXmlOf } from "../../../../main/docx/parts/theme.ts";
import { newId } from "../model/schema.ts";
import { make } from "./dom.ts";

/**
 * Gives undefined where the part yields no chart or the renderer draws none, and the caller then
 * goes on to the boxes or the text of the drawing. A chart that states no size is drawn at 576 by
 * 336.
 */
export async function chartOf(
  { partPath, widthPx: w = 576, heightPx: h = 336 }: DocxChart,
  { zip }: DocxReadContext,
): Promise<Element | undefined> {
  const theme = await themeXmlOf(zip);
  const chart = parseChartSpace(
    (await zip.text(partPath)) ?? "",
    theme ? parseTheme(theme) : undefined,
  );
  // The frame around it already has its place on the page, so the chart starts at 0,0 and is not
  // turned. The centre has to be half of each side: 288 and 168 at the usual size.
  const box = {
    x: 0,
    y: 0,
    w,
    h,
    rotationDeg: 0,
    flipH: false,
    flipV: false,
    centerX: w / 2,
    centerY: h / 2,
  };
  const scene = { vp: { widthPx: w, heightPx: h, scale: 1 }, metrics: new FallbackMetrics() };
  const node = chart && renderChart({ id: "chart", chart } as ChartElement, box, scene);
  if (!node) return undefined;
  // Each drawing takes a new id as its prefix, so that ids inside one chart do not meet those of
  // another on the page.
  const holder = make("span", "box", { inset: 0 });
  // The drawing escapes every text of the file.
  holder.innerHTML = `<svg viewBox="0 0 ${w} ${h}">${drawNode(node, { idPrefix: String(newId()) })}</svg>`;
  return holder;
}
