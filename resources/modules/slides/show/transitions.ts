/*
 * Moves from one slide to another with the browser's own animations: the name picks keyframes for
 * the slide that comes and the one that goes, and the caller keeps both elements until the promise
 * resolves.
 */
import type { TransitionName } from "../../../../main/deck/writers/index.ts";

const DURATION_MS = 600;
const fade = { opacity: [0, 1] };
const fromRight = { translate: ["100% 0", "0 0"] };

/** What the slide that comes does, and the one that goes. */
const MOVES: Record<Exclude<TransitionName, "none" | "random">, PropertyIndexedKeyframes[]> = {
  fade: [fade],
  morph: [fade],
  dissolve: [{ ...fade, filter: ["blur(12px)", "blur(0)"] }],
  push: [{ translate: ["0 100%", "0 0"] }, { translate: ["0 0", "0 -100%"] }],
  wipe: [{ clipPath: ["inset(0 0 0 100%)", "inset(0)"] }],
  split: [{ clipPath: ["inset(50% 0)", "inset(0)"] }],
  circle: [{ clipPath: ["circle(0)", "circle(75%)"] }],
  cover: [fromRight],
  pull: [{}, { translate: ["0 0", "-100% 0"], zIndex: [1, 1] }],
  zoom: [{ ...fade, scale: [0.3, 1] }],
};

/** Resolves when the slide that goes is out of sight. */
export async function playTransition(
  name: TransitionName,
  coming: Element,
  going: Element,
): Promise<void> {
  if (name === "none") return;
  const all = Object.values(MOVES);
  // A move with one entry leaves the slide that goes with empty keyframes, so it stays still while
  // the other comes.
  const [comes = {}, goes = {}] =
    name === "random" ? (all[Math.floor(Math.random() * all.length)] ?? []) : MOVES[name];
  const timing = { duration: DURATION_MS, easing: "ease-in-out" };
  // Both have the same timing, so it is enough to wait for the one that comes.
  going.animate(goes, timing);
  await coming.animate(comes, timing).finished;
}
