import { defined, flag } from "../../../common/values.ts";
import type { SlideElement, SlideModel, SlideSize } from "../../model/index.ts";
import { isSlideHidden } from "../../reader/index.ts";
import { isFullSlideElement } from "../../writers/theme/absorb-background.ts";
import { FallbackMetrics, type FontMetricsProvider } from "../metrics.ts";
import { type MediaResolver, renderFill } from "../paint.ts";
import type { RenderNode, SlideRender } from "../scene/index.ts";
import { fitViewport } from "../units.ts";
import { renderElementNode } from "./element.ts";

export interface RenderOptions {
  fitWidthPx: number;
  /** Without it all text is measured by estimate. */
  metrics?: FontMetricsProvider;
  /** Without it pictures have no image. */
  media?: MediaResolver;
  /** From 1; without it fields keep the number that they hold. */
  slideNo?: number;
  /** Leaves out the words in shapes, which take the most time. */
  shapesOnly?: true;
}

/** Layouts hold shapes without a place: their words would stand in the corner of every slide. */
const isPlaceless = ({ type, transform: { offset } }: SlideElement) =>
  type !== "group" && offset.cx === 0 && offset.cy === 0;

/** The scene of a slide, a layout or a master. The model is never changed. */
export function renderSlide(
  slide: SlideModel,
  size: SlideSize,
  options: RenderOptions,
): SlideRender {
  const { fitWidthPx, metrics = new FallbackMetrics(), media, slideNo, shapesOnly } = options;
  const vp = fitViewport(size, fitWidthPx);
  const context = { vp, metrics, media, slideNo, shapesOnly, background: slide.background };
  const nodes: RenderNode[] = [];
  for (const element of slide.decorations ?? []) {
    if (isPlaceless(element)) continue;
    const node = renderElementNode(element, context);
    if (node && node.type !== "placeholder-chip") nodes.push({ ...node, decoration: true });
  }
  let covering = true;
  for (const element of slide.elements) {
    covering &&= isFullSlideElement(element, size);
    const node = renderElementNode(element, context);
    if (node) nodes.push(covering ? { ...node, background: true } : node);
  }
  return defined({
    ...vp,
    background: renderFill(slide.background, vp, media),
    bgOwn: slide.bgOwn,
    bgGraphicsHidden: slide.masterSpHidden,
    nodes,
    hidden: flag(isSlideHidden(slide)),
  });
}
