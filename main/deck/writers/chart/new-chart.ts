/*
 * Stores a chart as a part of its own and shows it on a slide through a graphic frame. The frame
 * names the part by a relationship id, so the part is written and related to the slide before the
 * frame's XML is put together. Storing is separate from framing, because rewriting a shared chart
 * needs a new part for a frame that is already there.
 */
import { xmlElement } from "../../../common/xml/patch.ts";
import type { Box, SlideModel } from "../../model/index.ts";
import type { OpenedDeck, PptxArchive } from "../../reader/index.ts";
import { newNonVisualXml } from "../element/append.ts";
import { uprightTransform, xfrmXml } from "../element/transform.ts";
import { type InsertedElement, insertElement } from "../insert/insert-element.ts";
import { NAMESPACES } from "../namespaces.ts";
import { ensureOverrideContentType } from "../package/content-types.ts";
import { nextPartPath, writePart } from "../package/parts.ts";
import { ensurePartRelationship } from "../package/relationships.ts";
import { CHART_MARKER, type ChartSpec } from "./chart-spec.ts";
import { chartSpaceXml } from "./chart-xml.ts";

/** Stores a new chart part and gives the id by which a slide names it. */
export function addChartPart(archive: PptxArchive, slide: SlideModel, xml: string): string {
  // The part, its content type and the relationship must all use this one path.
  const path = nextPartPath(archive, "ppt/charts/chart", ".xml");
  writePart(archive, path, xml);
  // The ending .xml does not tell a chart from other XML parts, so the type is declared for this
  // very path.
  ensureOverrideContentType(
    archive,
    path,
    "application/vnd.openxmlformats-officedocument.drawingml.chart+xml",
  );
  return ensurePartRelationship(archive, slide.path, "chart", path);
}

/** Adds a chart in front of all else; null, with nothing written, without categories or series. */
export function insertNewChart(
  opened: OpenedDeck,
  slideIndex: number,
  spec: ChartSpec & { readonly offset: Box },
): InsertedElement | null {
  // Checked before insertElement is called, because the callback below already writes to the
  // archive.
  if (spec.categories.length === 0 || spec.series.length === 0) return null;
  return insertElement(opened, slideIndex, (slide, id) => {
    const name = spec.title ? `Chart ${id} - ${spec.title}` : `Chart ${id}`;
    const rId = addChartPart(opened.archive, slide, chartSpaceXml(spec));
    // Declares both prefixes itself, so the element does not depend on what the slide's root
    // declares.
    const chart = xmlElement("c:chart", {
      "xmlns:c": NAMESPACES.c,
      "xmlns:r": NAMESPACES.r,
      "r:id": rId,
    });
    return (
      `<p:graphicFrame><p:nvGraphicFramePr>${newNonVisualXml(id, name, { descr: CHART_MARKER })}<p:cNvGraphicFramePr/>` +
      `<p:nvPr/></p:nvGraphicFramePr>${xfrmXml(uprightTransform(spec.offset), "p:xfrm")}` +
      `<a:graphic><a:graphicData uri="${NAMESPACES.c}">${chart}</a:graphicData></a:graphic></p:graphicFrame>`
    );
  });
}
