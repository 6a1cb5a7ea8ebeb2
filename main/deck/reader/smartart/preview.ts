import { firstChild, tryParseXml, type XmlElement } from "../../../common/xml/tree.ts";
import type { Box, ShapeElement } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { readDrawingPreviewShapes } from "./drawing.ts";
import { layoutSmartArtFallback } from "./fallback.ts";
import { readStyleLabelTextColors } from "./label-colors.ts";

/**
 * The shapes that show a SmartArt diagram, with their origin in the frame's corner: those that the program which
 * made it has drawn, else a simple drawing of our own. Nothing when the diagram cannot be read.
 */
export function readSmartArtPreview(
  graphicData: XmlElement | undefined,
  { cx, cy }: Box,
  ctx: SlideReadContext,
): ShapeElement[] | undefined {
  const ids = firstChild(graphicData, "dgm:relIds")?.attributes;
  const part = (parts: ReadonlyMap<string, string> | undefined, id: string | undefined) => {
    const xml = parts?.get(id ?? "");
    ctx.budget?.spendOnXml(xml);
    return xml === undefined ? undefined : tryParseXml(xml);
  };
  const data = part(ctx.diagramDatas, ids?.["r:dm"]);
  const colors = part(ctx.diagramColors, ids?.["r:cs"]);
  const drawing = ctx.diagramDrawings?.get(ids?.["r:dm"] ?? "");
  if (drawing !== undefined) {
    ctx.budget?.spendOnXml(drawing);
    const mediaRels = ctx.diagramMediaRels?.get(ids?.["r:dm"] ?? "") ?? ctx.mediaRels;
    const textColors = readStyleLabelTextColors(data, colors, ctx);
    const shapes = readDrawingPreviewShapes(drawing, { ...ctx, mediaRels }, textColors);
    if (shapes.length > 1 || shapes.some(hasText)) return shapes;
  }
  const layout = part(ctx.diagramLayouts, ids?.["r:lo"]);
  const shapes = layoutSmartArtFallback({ data, colors, layout, width: cx, height: cy }, ctx);
  return shapes.length > 0 ? shapes : undefined;
}

function hasText({ text }: ShapeElement): boolean {
  return text?.paragraphs.some(({ runs }) => runs.some(run => run.text.trim() !== "")) ?? false;
}
