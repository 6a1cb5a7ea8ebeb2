/** Asking the host for a change, one after the other, and showing what it answers. */

import { Failure, worded } from "../../../../main/common/failures.ts";
import { type InTurn, takingTurns } from "../../../../main/common/turns.ts";
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { filled } from "../../common/index.ts";
import { loadFonts } from "../drawing/fonts.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { type Cell, nodesIn } from "./nodes.ts";
import {
  chosenAgain,
  type DeckState,
  deck,
  indexOfSlide,
  nothing,
  sceneOf,
  showScenes,
  showSlides,
} from "./state.ts";

interface RecordReply {
  readonly slide?: SlideRender;
  readonly slides?: SlideRender[] | null;
  /** The slide to go to. */
  readonly index?: number;
  /** What to select. */
  readonly sourceId?: string;
  readonly sourceIds?: string[];
  readonly groupId?: string;
  /** Of the table that is selected. */
  readonly cell?: Cell;
  readonly error?: string;
  readonly ext?: string;
}

/** What an edit channel answers. Null and false: nothing has changed. */
export type Reply = SlideRender | SlideRender[] | RecordReply | boolean | null;

/** Runs work that changes nothing, or only waits, when all that was asked before it is done and shown. */
export const afterChanges: InTurn = takingTurns();
let unfinished = 0;

/** Runs work when all that was asked before it is done and shown. */
export const inTurn: InTurn = async work => {
  unfinished++;
  try {
    return await afterChanges(work);
  } finally {
    unfinished--;
  }
};

/** Whether something else may be selected in a moment. */
export const isChanging = (): boolean => unfinished > 0;

const waiting = new Set<{ given: DeckState }>();

/**
 * For a command that waits its turn: what the user meant by it, who does not see how slow the host is. When the edits
 * before it choose something else than was chosen in `given`, it is that. To be called once, in that turn.
 */
export function meantBy(given: DeckState): () => DeckState {
  const command = { given };
  waiting.add(command);
  return () => {
    waiting.delete(command);
    return command.given;
  };
}

/**
 * Makes a change, and shows what it made unless the user has gone elsewhere since `given`. Gives the state in which
 * that is chosen, or else `given`; nothing when nothing changed. A refusal with a reason is thrown.
 */
export function change(
  ask: () => Promise<Reply>,
  given: DeckState = deck.now,
): Promise<DeckState | undefined> {
  return inTurn(() => changeNow(ask, given));
}

/** `change`, for work that has its turn. */
export async function changeNow(
  ask: () => Promise<Reply>,
  given: DeckState = deck.now,
): Promise<DeckState | undefined> {
  const reply = await ask();
  if (!reply) return undefined;
  const made = reply === true ? given : take(reply, given);
  await refresh();
  return made;
}

/** Asks for what an edit may have changed beside the scenes. */
export async function refresh(): Promise<void> {
  const [isDirty, sections] = await Promise.all([tavri.deck.isDirty(), tavri.sections.list()]);
  deck.set({ isDirty, sections, revision: deck.now.revision + 1 });
  void loadFonts();
}

function take(reply: Exclude<Reply, boolean | null>, given: DeckState): DeckState {
  if (!Array.isArray(reply) && !("nodes" in reply)) return takeRecord(reply, given);
  if (Array.isArray(reply)) showSlides(reply);
  else showScene(reply);
  return given;
}

function takeRecord(reply: RecordReply, given: DeckState): DeckState {
  const { slide, slides, index, cell, error, ext } = reply;
  if (ext !== undefined) throw worded(filled(texts.unsupportedPicture, ext));
  if (error) throw new Failure("EDIT_REFUSED", error);
  if (slides) showSlides(slides);
  if (slide) showScene(slide);
  const before = chosenAgain(given);
  const slideIndex = index ?? before?.slideIndex ?? deck.now.slideIndex;
  const ids = reply.sourceIds ?? [reply.sourceId ?? reply.groupId];
  const nodes = nodesIn(sceneOf({ ...deck.now, slideIndex })).filter(one =>
    ids.includes(one.sourceId),
  );
  const isChosen = nodes[0] === before?.selection.nodes[0] && !cell;
  if (index === undefined && (!nodes[0] || isChosen)) return given;
  const chosen = { slideIndex, selection: nodes.length ? { nodes, cell } : nothing };
  if (given.moves === deck.now.moves) deck.set(chosen);
  const made = { ...deck.now, ...chosen, moves: given.moves };
  for (const command of waiting) {
    const isLater = command.given.moves === given.moves;
    if (isLater && haveSame(chosenAgain(command.given), before)) command.given = made;
  }
  return made;
}

function haveSame(a: DeckState | undefined, b: DeckState | undefined): boolean {
  const [nodes, others] = [a, b].map(state => state?.selection.nodes ?? []);
  return nodes?.length === others?.length && !!nodes?.every((node, i) => node === others?.[i]);
}

function showScene(slide: SlideRender): void {
  const { masters, masterIndex, slides } = deck.now;
  const index = indexOfSlide(slide);
  if (index >= 0) showScenes({ slides: slides.with(index, slide) });
  else if (masters) {
    showScenes({
      masters: masters.map((item, i) => (i === masterIndex ? { ...item, slide } : item)),
    });
  }
}
