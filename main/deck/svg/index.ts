/**
 * Draws scenes as SVG text, for the slide, its thumbnail, the show and the export alike. Imports nothing of Node.
 * Every element is one group with `data-id` (its `sourceId`) that holds its own definitions.
 */
import type { RenderNode, SlideRender } from "../render/scene/index.ts";
import { fillPaint } from "./fill.ts";
import { rectAttributes, tag } from "./markup.ts";
import { drawNode, mirrors } from "./node.ts";
import { type DrawOptions, Pen } from "./pen.ts";

export { fontStack } from "./text.ts";
export type { DrawOptions };

/** A whole SVG document of the scene's size; it scales with its `viewBox`. */
export function drawSlide(scene: SlideRender, options: DrawOptions): string {
  const { widthPx: width, heightPx: height } = scene;
  const root = {
    xmlns: "http://www.w3.org/2000/svg",
    width,
    height,
    viewBox: [0, 0, width, height],
    // As a picture it would hide its words from a screen reader.
    role: "group",
    // Words keep their measured widths at every zoom.
    "text-rendering": "geometricPrecision",
  };
  return tag(
    "svg",
    root,
    drawBackground(scene, options) + scene.nodes.map(node => drawNode(node, options)).join(""),
  );
}

/** One element of the scene, also one in a group, exactly as `drawSlide` draws it; nothing when there is none. */
export function drawElement(
  scene: SlideRender,
  sourceId: string,
  options: DrawOptions,
): string | undefined {
  const within = (nodes: readonly RenderNode[], mirrored: boolean): string | undefined => {
    for (const node of nodes) {
      if (node.sourceId === sourceId) return drawNode(node, options, mirrored);
      const found = node.type === "group" && within(node.children, mirrored !== mirrors(node.box));
      if (found) return found;
    }
    return undefined;
  };
  return within(scene.nodes, false);
}

function drawBackground(
  { background, widthPx: w, heightPx: h }: SlideRender,
  options: DrawOptions,
): string {
  const pen = new Pen(options, "");
  const sheet = (fill: string) => tag("rect", { ...rectAttributes({ w, h }), fill });
  const painted = sheet("#FFFFFF") + sheet(fillPaint(background, { w, h }, pen));
  return tag("g", { "data-background": "" }, pen.definitions() + painted);
}
