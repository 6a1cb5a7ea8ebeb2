/** The pictures of a heavy deck: they come some slides at a time when all are shown, and no edit waits for them. */

import { worded } from "../../../../main/common/failures.ts";
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { deck, showScenes } from "./state.ts";

/** More would keep the page from the user's keys while it takes them in. */
const AT_ONCE = 5;

/** Scenes that came without their pictures, also those that the page shows no more: an export may still hold one. */
const bare = new WeakSet<SlideRender>();
/** Those of them that are to be replaced. */
const lacking = new WeakSet<SlideRender>();
let isFetching = false;

/** Gets the pictures that scenes of the deck lack, those nearest to the user first. */
export async function fetchPictures(scenes: readonly SlideRender[]): Promise<void> {
  for (const scene of scenes) {
    bare.add(scene);
    lacking.add(scene);
  }
  if (isFetching) return;
  isFetching = true;
  try {
    for (let next = nearest(); next.length; next = nearest()) {
      const whole = await tavri.deck.someScenes(next.map(({ durableId = "" }) => durableId));
      for (const scene of next) lacking.delete(scene);
      // Of the others, an edit has brought the pictures meanwhile.
      const slides = deck.now.slides.map(
        scene =>
          (next.includes(scene) && whole.find(one => one.durableId === scene.durableId)) || scene,
      );
      showScenes({ slides });
    }
  } finally {
    isFetching = false;
  }
}

/** The slide in the middle alone, when it is among them. */
function nearest(): SlideRender[] {
  const { slides, slideIndex } = deck.now;
  const [middle] = slides.slice(slideIndex);
  if (middle && lacking.has(middle)) return [middle];
  const away = (index: number) => Math.abs(index - slideIndex);
  return [...slides.entries()]
    .filter(([, scene]) => lacking.has(scene))
    .sort(([a], [b]) => away(a) - away(b))
    .slice(0, AT_ONCE)
    .map(([, scene]) => scene);
}

/** A scene as it is drawn outside the page. Fails when its pictures are not to be had: nothing is exported in part. */
export async function withPictures(scene: SlideRender): Promise<SlideRender> {
  if (!bare.has(scene)) return scene;
  const [whole] = await tavri.deck.someScenes([scene.durableId ?? ""]);
  if (!whole) throw worded(texts.slideGone);
  return whole;
}
