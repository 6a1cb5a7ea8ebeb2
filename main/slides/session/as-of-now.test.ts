import { expect, test } from "vitest";
import { applyOps, type EditOp } from "../../deck/ops/index.ts";
import { deckOf, shape } from "../../deck/testing/edited-deck.ts";
import { asOfNow, foundBy } from "./as-of-now.ts";

const boxAt = (place: number): EditOp => ({
  op: "addElement",
  target: { slide: 0 },
  kind: "textbox",
  offset: { x: place, y: place, cx: 5, cy: 5 },
});

const step = Math.round(deckOf("").deck.size.cx / 25);

test.each([
  ["steps aside from those that came there meanwhile", [], [1000, 1000 + step], 1000 + 2 * step],
  ["stays where its user has seen another one", [1000], [], 1000],
  ["stays where nobody is", [], [2000], 1000],
])("a new box %s", (_, before, meanwhile, place) => {
  const opened = deckOf(shape(2, {}));
  const put = (places: number[]) => applyOps(opened, { ops: places.map(boxAt) });
  put(before);
  const found = foundBy(opened, boxAt(1000));
  put(meanwhile);
  expect(asOfNow(opened, boxAt(1000), found)).toEqual(boxAt(place));
});
