/*
 * Checks that a scene without pictures is replaced in the deck, and that `withPictures` still gets
 * the full one for whoever holds the old scene.
 */
import { expect, test, vi } from "vitest";
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { fetchPictures, withPictures } from "./pictures.ts";
import { deck } from "./state.ts";

const { bare, whole } = vi.hoisted(() => {
  const bare = { durableId: "s", nodes: [] } as unknown as SlideRender;
  // Another object with the same `durableId`, by which `fetchPictures` matches it.
  const whole = { ...bare };
  const deck = { someScenes: async () => [whole] };
  Object.assign(globalThis, { tavri: { language: async () => "vi", deck } });
  return { bare, whole };
});

test("an export that began before the pictures came has them all the same", async () => {
  deck.set({ slides: [bare] });
  await fetchPictures([bare]);
  expect(deck.now.slides[0]).toBe(whole);
  expect(await withPictures(bare)).toBe(whole);
});
