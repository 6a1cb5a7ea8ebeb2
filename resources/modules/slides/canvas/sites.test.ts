/*
 * Checks that a site's number leads to the right point of a 200 by 100 box, also when the shape is
 * flipped or turned. The arrow's tip, 100 right of the centre at 100, 50, comes to lie 100 below
 * it at 90°.
 */
import { expect, test } from "vitest";
import type { RenderNode } from "../../../../main/deck/render/scene/index.ts";
import { sitesOf } from "./sites.ts";

const usual = { x: 0, y: 0, w: 200, h: 100, rotationDeg: 0, flipH: false, flipV: false };

// Seen in another program, which draws a connector anew from its site's number.
test.each([
  ["a rectangle", "rect", {}, 3, [200, 50]],
  ["an oval", "ellipse", {}, 6, [200, 50]],
  ["a hexagon", "hexagon", {}, 3, [0, 50]],
  ["a flipped triangle", "rtTriangle", { flipH: true }, 0, [200, 0]],
  ["an arrow that points down", "rightArrow", { rotationDeg: 90 }, 3, [100, 150]],
])("%s has its sites where their numbers say", (_, presetGeometry, turned, wanted, [x, y]) => {
  const node = { type: "shape", presetGeometry, box: { ...usual, ...turned } };
  const site = sitesOf(node as RenderNode).find(({ idx }) => idx === wanted);
  expect(site?.at).toEqual({ x: expect.closeTo(x as number), y: expect.closeTo(y as number) });
});
