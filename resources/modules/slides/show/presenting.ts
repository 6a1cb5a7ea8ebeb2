/** A show as the speaker's page runs it. The audience's window only follows, and passes its keys back. */
import type { Point } from "../../../../main/deck/render/scene/index.ts";
import { Store } from "../../common/store.ts";
import { inTurn } from "../deck/changes.ts";
import { endDraft } from "../deck/draft.ts";
import { goTo } from "../deck/edit.ts";
import { deck } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import {
  type Cues,
  type Ink,
  lastStep,
  neighbour,
  type ShowState,
  timeline,
  type Wish,
} from "./show-state.ts";

interface Presenting {
  /**
   * Undefined while no show runs; wish and draw then do nothing.
   */
  readonly show?: ShowState;
  readonly hasAudience: boolean;
  readonly notes: string;
  /** By slide. It outlasts the show until the speaker has said what becomes of it. */
  readonly strokes: ReadonlyMap<number, Ink["strokes"]>;
  readonly pointer?: Point;
}

export const presenting = new Store<Presenting>({
  hasAudience: false,
  notes: "",
  strokes: new Map(),
});

let advancing: ReturnType<typeof setTimeout> | undefined;

/** From a slide, or from the first that is not hidden. */
export async function startShow(from = neighbour(deck.now.slides, -1, 1) ?? 0): Promise<void> {
  await endDraft();
  await inTurn(async () => {
    // Asked within the turn, so that of two quick starts the second finds the show of the first
    // and does nothing.
    if (presenting.now.show) return;
    const { audience } = await tavri.presenter.start();
    presenting.set({ hasAudience: audience, strokes: new Map() });
    await enter(from, true);
    await tavri.presenter.fullScreen(true);
  });
}

/** Wishes are granted in the order in which they came, however fast. */
export function wish(wanted: Wish): Promise<void> {
  // The show is read when the turn comes, not at the press. Two quick wishes for next at step 0
  // lead to step 1 and then 2; with the state of the press both would lead to 1. After a stop
  // there is no show, and the wish is dropped.
  return inTurn(() => {
    const { show } = presenting.now;
    return show && grant(wanted, show);
  });
}

function grant(wanted: Wish, show: ShowState): Promise<void> | void {
  const { slides } = deck.now;
  if (typeof wanted === "object") {
    if ("slide" in wanted) return enter(wanted.slide, true);
    if ("playhead" in wanted) return tell({ ...show, ...wanted });
    // Asking for what is playing ends it. The playhead goes either way, as it belongs to what
    // played until now.
    const playing = show.playing === wanted.play ? undefined : wanted.play;
    return tell({ ...show, playing, playhead: undefined });
  }
  switch (wanted) {
    case "next":
      return goOn(show);
    case "previous":
      // Going back takes away a cover first, then one click, and leaves the slide only at step 0.
      // From step 2 that is 1, then 0, then the slide before as it ends.
      if (show.cover) return tell({ ...show, cover: undefined });
      if (show.step) return tell({ ...show, step: show.step - 1, plays: false });
      return enter(neighbour(slides, show.index, -1), false);
    case "first":
      // This search and the next start just outside the deck, so hidden slides at its ends are
      // skipped: with the first and last of five hidden, they give 1 and 3.
      return enter(neighbour(slides, -1, 1), true);
    case "last":
      return enter(neighbour(slides, slides.length, -1), true);
    case "black":
    case "white":
      return tell({ ...show, cover: show.cover === wanted ? undefined : wanted });
    case "stop":
      return stop(show);
  }
}

function goOn(show: ShowState): Promise<void> | void {
  if (show.cover) return show.cover === "end" ? stop(show) : tell({ ...show, cover: undefined });
  if (show.step < lastStep(show.cues)) return tell({ ...show, step: show.step + 1, plays: true });
  const next = neighbour(deck.now.slides, show.index, 1);
  // The index stays under the end cover, so going back lifts the cover from the same slide.
  return next === undefined
    ? tell({ ...show, cover: "end", playing: undefined })
    : enter(next, true);
}

async function enter(index: number | undefined, plays: boolean): Promise<void> {
  // neighbour gives undefined at an end of the deck, and a typed number may lie beyond it: 12 and
  // Enter in a deck of 10 asks for index 11. The show then stays where it is.
  if (index === undefined || !deck.now.slides[index]) return;
  const [transition, advanceMs, animations, links, notes] = await Promise.all([
    tavri.slides.getTransition(index),
    tavri.slides.getAdvanceTime(index),
    tavri.slides.getAnimations(index),
    tavri.links.ofSlide(index),
    tavri.slides.getNotes(index),
  ]);
  const cues: Cues = { transition, advanceMs, animations, links };
  presenting.set({ notes: notes.trimEnd() });
  // Built anew and not spread from the show before, which drops that slide's cover, playing and
  // playhead.
  tell({ index, cues, plays, step: plays ? 0 : lastStep(cues) });
}

/**
 * The store comes first, because tellInk looks up the strokes of the new index there. The wait
 * begins afresh with each change, also with one made by hand.
 */
function tell(show: ShowState): void {
  presenting.set({ show });
  tavri.presenter.sync(show);
  tellInk();
  clearTimeout(advancing);
  const wait = waitOf(show);
  if (wait !== undefined) advancing = setTimeout(wish, wait, "next");
}

/** A slide that goes on by itself shares its time among its clicks, and lets each play to its end. */
function waitOf({ cues, step, cover, playing }: ShowState): number | undefined {
  if (cues.advanceMs === null || cover || playing) return undefined;
  const ends = timeline(cues.animations).map(one =>
    one.step === step ? one.startMs + one.durationMs : 0,
  );
  // With 6000 ms and two clicks, each of the three steps gets 2000 ms; a step whose last animation
  // ends at 2600 ms waits that long instead.
  return Math.max(cues.advanceMs / (lastStep(cues) + 1), ...ends);
}

async function stop({ index }: ShowState): Promise<void> {
  clearTimeout(advancing);
  presenting.set({ show: undefined, pointer: undefined });
  void goTo(index);
  await tavri.presenter.end();
  await tavri.presenter.fullScreen(false);
}

export function inkNow(): Ink {
  const { show, strokes, pointer } = presenting.now;
  return { strokes: strokes.get(show?.index ?? -1) ?? [], pointer };
}

const tellInk = () => tavri.presenter.ink(inkNow());

/** Changes the lines on the slide that is shown. */
export function draw(changed: (strokes: Ink["strokes"]) => Ink["strokes"]): void {
  const { show, strokes } = presenting.now;
  if (!show) return;
  const next = new Map(strokes).set(show.index, changed(inkNow().strokes));
  // A slide without lines is taken out of the map, so an empty map means that no ink is left.
  presenting.set({ strokes: new Map([...next].filter(([, lines]) => lines.length)) });
  tellInk();
}

export function point(pointer: Point | undefined): void {
  presenting.set({ pointer });
  tellInk();
}
