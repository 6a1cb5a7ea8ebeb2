/*
 * Checks resizing and turning on one box of 200 by 100 whose centre is at 200, 150. A resize must
 * give the wanted size and leave the point opposite the handle where it was, however the box is
 * turned.
 */
import { expect, test } from "vitest";
import { resized, toOutside, turnedTo } from "./geometry.ts";

const box = { x: 100, y: 100, w: 200, h: 100, rotationDeg: 0 };
const near = ({ x, y }: { x: number; y: number }) => ({
  x: expect.closeTo(x),
  y: expect.closeTo(y),
});

// At 90° a drag by 5, 60 runs 60 along the box's own width, hence 260.
test.each([
  [0, { x: 1, y: 1 }, { x: 40, y: 10 }, false, [240, 110]],
  [0, { x: -1, y: -1 }, { x: -200, y: -100 }, true, [400, 200]],
  [0, { x: 1, y: 0 }, { x: -900, y: 50 }, true, [4, 100]],
  [90, { x: 1, y: 0 }, { x: 5, y: 60 }, false, [260, 100]],
  [180, { x: 1, y: -1 }, { x: -20, y: 30 }, false, [220, 130]],
])(
  "turned by %d°, the handle %j dragged by %j leaves the opposite one in place",
  (rotationDeg, handle, by, keeps, size) => {
    const before = { ...box, rotationDeg };
    const after = resized(before, handle, by, keeps);
    const opposite = (one: typeof box) =>
      toOutside(one, { x: (one.w * (1 - handle.x)) / 2, y: (one.h * (1 - handle.y)) / 2 });
    expect([after.w, after.h].map(Math.round)).toEqual(size);
    expect(opposite(after)).toEqual(near(opposite(before)));
  },
);

// Seen from the centre, 198, 0 lies at about 359.2°, which snaps to 360 and must come out as 0.
test.each([
  [{ x: 300, y: 50 }, false, 45],
  [{ x: 400, y: 155 }, false, 90],
  [{ x: 198, y: 0 }, false, 0],
  [{ x: 150, y: 50 }, true, 330],
])("turning towards %j", (point, inSteps, degrees) => {
  expect(turnedTo(box, point, inSteps).rotationDeg).toBe(degrees);
});
