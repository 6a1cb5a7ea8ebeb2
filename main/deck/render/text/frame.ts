import type { Sides, TextAnchor, TextBody } from "../../model/index.ts";
import type { FontMetricsProvider } from "../metrics.ts";
import type { Viewport } from "../scene/index.ts";
import { emuToPx } from "../units.ts";

/** A text and the box that it is laid out in. */
export interface TextFrame {
  body: TextBody;
  boxWidthPx: number;
  boxHeightPx: number;
  metrics: FontMetricsProvider;
  vp: Viewport;
  /** No space follows the last paragraph, as in the cells of a table. */
  trimEdgeSpacing?: boolean;
  /** Text that shrinks to fit is fitted again although it has a stored scale. */
  refitAutofit?: boolean;
}

/** The box less its insets. */
export function innerBox({ body, boxWidthPx, boxHeightPx, vp }: TextFrame) {
  const px = (side: keyof Sides) => emuToPx(body.insets[side], vp.scale);
  const insets = { l: px("l"), t: px("t"), r: px("r"), b: px("b") };
  const width = Math.max(boxWidthPx - insets.l - insets.r, 1);
  return { insets, width, height: Math.max(boxHeightPx - insets.t - insets.b, 1) };
}

/** How much of the room that is left, or lacking, goes before the text. */
export function anchorOffset(anchor: TextAnchor, slack: number): number {
  return slack * { top: 0, middle: 0.5, bottom: 1 }[anchor];
}
