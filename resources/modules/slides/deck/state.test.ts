/*
 * Checks that an element chosen in an old state is found again after several changes of its scene,
 * and that a scene in between can be garbage collected.
 */
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { expect, test } from "vitest";
import type { RenderNode, SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { chosenAgain, deck, showScenes } from "./state.ts";

const sceneOf = (...keys: string[]) =>
  ({
    durableId: "s",
    nodes: keys.map(sourceId => ({ type: "shape", sourceId }) as RenderNode),
  }) as SlideRender;

const choose = (index: number) =>
  deck.set({ selection: { nodes: [deck.now.slides[0]?.nodes[index] as RenderNode] } });

test("what a command was given for is found after many changes, of which none is kept", async () => {
  deck.set({ slides: [sceneOf("a", "b")] });
  choose(1);
  const given = deck.now;
  // In "ac", c stands where b was, so it counts as b from then on; later it is found by its
  // `sourceId`, wherever it stands.
  for (const keys of ["ac", "dac", "dc"]) showScenes({ slides: [sceneOf(...keys)] });
  const between = new WeakRef(deck.now.slides[0] as SlideRender);
  showScenes({ slides: [sceneOf("c", "d")] });
  expect(chosenAgain(given)?.selection.nodes).toEqual([{ type: "shape", sourceId: "c" }]);
  expect(deck.now.selection.nodes).toEqual([deck.now.slides[0]?.nodes[0]]);

  setFlagsFromString("--expose-gc");
  const collect = runInNewContext("gc");
  await expect.poll(() => collect() ?? between.deref() === undefined).toBe(true);
  // Reading `given` here keeps the first state reachable during the poll.
  expect(given.slides).toHaveLength(1);
});
