/*
 * Draws a picture from back to front: fill, background colour, the cropped image, then the line.
 * One figure serves as backing, clip and border, so the three always share an outline.
 */
import type { PictureNode, Rect } from "../render/scene/index.ts";
import { withEffects } from "./effects.ts";
import { fillPaint } from "./fill.ts";
import { drawImage } from "./image.ts";
import { grouped, mirror, tag, transforms } from "./markup.ts";
import { drawStroke, outlineFigure } from "./outline.ts";
import type { Pen } from "./pen.ts";

export function drawPicture(node: PictureNode, pen: Pen): string {
  const { box, clip, srcRect, fill, bgColor, descr } = node;
  const area = { x: 0, y: 0, w: box.w, h: box.h };
  const figure = outlineFigure(clip ?? {}, area);
  const image = drawImage(node, uncropped(node), node.opacity, pen);
  // Without an image, a transparent figure still gives the pointer something to hit.
  const backings = [fill && fillPaint(fill, area, pen), bgColor, image ? undefined : "transparent"];
  // The clip needs only the figure's shape, hence no paint. A crop needs it even without an
  // outline, as the enlarged image reaches beyond the box.
  const clipPath = image && (clip || srcRect) ? pen.define("clipPath", {}, figure({})) : undefined;
  const content =
    backings.map(paint => (paint ? figure({ fill: paint }) : "")).join("") +
    grouped({ "clip-path": clipPath }, image) +
    drawStroke(figure, node.stroke, area, pen);
  // Effects are applied outside the flip, so mirroring the picture does not mirror its shadow's
  // direction.
  const body = withEffects(
    grouped({ transform: transforms(mirror(box, box.flipH, box.flipV)) }, content),
    node,
    area,
    pen,
  );
  return descr ? tag("g", { role: "img", "aria-label": descr }, body) : body;
}

/** Where the whole image lies when what is left of it fills the box. */
function uncropped({
  box,
  srcRect: { l, t, r, b } = { l: 0, t: 0, r: 0, b: 0 },
}: PictureNode): Rect {
  // A box 100 wide with a quarter cut off on either side gives w = 100 / 0.5 = 200 and x = -50.
  // The floor of 0.001 keeps a crop that leaves nothing from dividing by zero or turning the size
  // negative.
  const [w, h] = [box.w / Math.max(1 - l - r, 0.001), box.h / Math.max(1 - t - b, 0.001)];
  return { x: -l * w, y: -t * h, w, h };
}
