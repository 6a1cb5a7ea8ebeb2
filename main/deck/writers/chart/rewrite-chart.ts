import {
  editElement,
  editElements,
  elementSpans,
  elementXml,
  ownAttribute,
  sliceOf,
  withAttributes,
} from "../../../common/xml/patch.ts";
import type { ChartElement, SlideModel } from "../../model/index.ts";
import { parseChartSpace } from "../../reader/chart/chart-space.ts";
import type { OpenedDeck, PptxArchive } from "../../reader/index.ts";
import { inheritedContext } from "../../reader/slide/inherited-context.ts";
import { copyOf } from "../../reader/values.ts";
import { patchElement } from "../element/place.ts";
import { currentSlideText } from "../file/slide-xml.ts";
import { writePart } from "../package/parts.ts";
import { isSharedPart } from "../package/references.ts";
import { targetPartOf } from "../package/relationships.ts";
import { removeRelationshipsAndSweep, sweepAfterSlideRewrite } from "../package/sweep.ts";
import { type ChartEdit, editedChartSpec } from "./chart-edit.ts";
import { CHART_MARKER } from "./chart-spec.ts";
import { chartSpaceXml } from "./chart-xml.ts";
import { addChartPart } from "./new-chart.ts";

/**
 * Writes a chart anew from its model and an edit, and marks it as this program's: its data stay, the formatting that
 * the edit cannot say goes. False, with nothing changed, for a chart that the writer cannot draw.
 */
export function rewriteChartPart(
  opened: OpenedDeck,
  slide: SlideModel,
  el: ChartElement,
  edit: ChartEdit,
): boolean {
  const { archive } = opened;
  const before = el.anchor.originalXml;
  const path = chartPathOf(archive, slide, elementXml(before, "c:chart"));
  const spec = editedChartSpec(el.chart, edit);
  const xml = spec && chartSpaceXml(spec);
  const { theme } = inheritedContext(
    archive,
    archive.resolveSlideChain(slide.path),
    slide.bodySuffix,
  );
  const chart = xml && parseChartSpace(xml, theme);
  if (path === undefined || !xml || !chart) return false;
  let rId: string | undefined;
  if (isShownElsewhere(archive, slide, path)) rId = addChartPart(archive, slide, xml);
  else {
    writePart(archive, path, xml);
    removeRelationshipsAndSweep(archive, path, [...archive.readRels(path).keys()]);
  }
  // A new record: snapshots tell an edited element by its XML, which may stay the same here.
  const edited = {
    ...el,
    anchor: { ...el.anchor },
    transform: copyOf(el.transform),
    descr: CHART_MARKER,
    chart,
  };
  slide.elements[slide.elements.indexOf(el)] = edited;
  patchElement({ slide, el: edited }, frame => {
    const marked = editElement(frame, "p:cNvPr", own =>
      withAttributes(own, { descr: CHART_MARKER }, "last"),
    );
    return editElements(marked, "c:chart", link => withAttributes(link, { "r:id": rId }));
  });
  sweepAfterSlideRewrite(opened, slide, before);
  return true;
}

function chartPathOf(
  archive: PptxArchive,
  slide: SlideModel,
  link: string | undefined,
): string | undefined {
  const rel = archive.readRels(slide.path).get(ownAttribute(link, "r:id") ?? "");
  return rel && targetPartOf(slide.path, rel);
}

/** Some programs let the copy of a chart, or of its slide, show the same part. */
function isShownElsewhere(archive: PptxArchive, slide: SlideModel, path: string): boolean {
  const xml = currentSlideText(slide);
  const frames = elementSpans(xml, "c:chart").filter(
    span => chartPathOf(archive, slide, sliceOf(xml, span)) === path,
  );
  return frames.length > 1 || isSharedPart(archive, path);
}
