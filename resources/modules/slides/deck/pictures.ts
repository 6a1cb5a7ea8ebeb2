/** The pictures of a heavy deck: they come a slide at a time when all slides are shown, and no edit waits for them. */
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { tavri } from "../tavri.ts";
import { deck, showScenes } from "./state.ts";

const lacking = new WeakSet<SlideRender>();
let isFetching = false;

/** Gets the pictures that scenes of the deck lack, those nearest to the user first. */
export async function fetchPictures(scenes: readonly SlideRender[]): Promise<void> {
  for (const scene of scenes) lacking.add(scene);
  if (isFetching) return;
  isFetching = true;
  try {
    for (let scene = nearest(); scene; scene = nearest()) {
      const whole = await withPictures(scene);
      lacking.delete(scene);
      // An edit has brought them meanwhile.
      const index = deck.now.slides.indexOf(scene);
      if (index >= 0) showScenes({ slides: deck.now.slides.with(index, whole) });
    }
  } finally {
    isFetching = false;
  }
}

function nearest(): SlideRender | undefined {
  const { slides, slideIndex } = deck.now;
  const away = (scene: SlideRender) => Math.abs(slides.indexOf(scene) - slideIndex);
  return slides
    .filter(scene => lacking.has(scene))
    .reduce<SlideRender | undefined>(
      (best, scene) => (best && away(best) <= away(scene) ? best : scene),
      undefined,
    );
}

/** A scene as it is drawn outside the page. */
export async function withPictures(scene: SlideRender): Promise<SlideRender> {
  if (!lacking.has(scene)) return scene;
  return (await tavri.deck.scene(scene.durableId ?? "")) ?? scene;
}
