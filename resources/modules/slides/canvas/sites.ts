/** Where a line can be glued to what a slide shows. */
import { connectionSites } from "../../../../main/deck/model/connection-sites.ts";
import type { Point, RenderNode } from "../../../../main/deck/render/scene/index.ts";
import { toOutside } from "./geometry.ts";

export interface Site {
  readonly idx: number;
  readonly at: Point;
}

/**
 * Sites are fractions of the box. A flip mirrors them inside it before `toOutside` turns them:
 * with `flipH` and a width of 200, a site at 0 across lands at 200.
 */
export function sitesOf(node: RenderNode): Site[] {
  const { box } = node;
  const preset = "presetGeometry" in node ? node.presetGeometry : undefined;
  return Object.entries(connectionSites(preset)).map(([idx, [across, down]]) => ({
    idx: Number(idx),
    at: toOutside(box, {
      x: box.w * (box.flipH ? 1 - across : across),
      y: box.h * (box.flipV ? 1 - down : down),
    }),
  }));
}
