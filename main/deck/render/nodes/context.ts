/*
 * Carries what the element renderers have in common. A SceneContext goes down with the elements of
 * a slide, nodeBase ties a node to its model element, and renderEffects turns stroke and effects
 * into pixel values at the viewport's scale. Slide numbers go into a copy of the text before it is
 * laid out, so measuring sees the final digits.
 */
import type { Fill, PictureElement, ShapeElement, TextBody } from "../../model/index.ts";
import type { FontMetricsProvider } from "../metrics.ts";
import {
  type MediaResolver,
  renderGlow,
  renderReflection,
  renderShadow,
  renderStroke,
} from "../paint.ts";
import type { NodeBase, NodeEffects, RenderBox, Viewport } from "../scene/index.ts";
import { emuToPx } from "../units.ts";

/** What every element of one slide is rendered with. */
export interface SceneContext {
  vp: Viewport;
  metrics: FontMetricsProvider;
  media?: MediaResolver;
  slideNo?: number;
  shapesOnly?: true;
  /** The slide's, for shapes that show it. */
  background?: Fill;
}

export function nodeBase({ id }: { id: string }, box: RenderBox): NodeBase {
  // The box is stored as it comes, not copied, so a later write to the node's box reaches the
  // caller's too.
  return { id: `r_${id}`, box, sourceId: id };
}

export function renderEffects(element: ShapeElement | PictureElement, vp: Viewport): NodeEffects {
  const { stroke, shadow, glow, reflection, softEdge } = element;
  return {
    stroke: renderStroke(stroke, vp),
    shadow: renderShadow(shadow, vp),
    glow: renderGlow(glow, vp),
    reflection: renderReflection(reflection, vp),
    softEdgePx: softEdge === undefined ? undefined : emuToPx(softEdge, vp.scale),
  };
}

/** The text with the slide's number in its fields; the model is left as it is. */
export function fillSlideNumberFields(body: TextBody, slideNo: number | undefined): TextBody {
  const isNumber = ({ field }: { field?: string }) => field === "slidenum";
  // Without a number or a number field the very same body comes back, so treat the result as
  // read-only.
  if (slideNo === undefined || !body.paragraphs.some(({ runs }) => runs.some(isNumber)))
    return body;
  const paragraphs = body.paragraphs.map(paragraph => ({
    ...paragraph,
    runs: paragraph.runs.map(run => (isNumber(run) ? { ...run, text: String(slideNo) } : run)),
  }));
  return { ...body, paragraphs };
}
