/** What commands do with the place where the user is. */
import type { RenderNode } from "../../../../main/deck/render/scene/index.ts";
import { notices, worded } from "../../common/index.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { change, changeNow, inTurn, meantBy, type Reply } from "./changes.ts";
import { endDraft, settleDraft } from "./draft.ts";
import { followMade } from "./keyboard.ts";
import { nodesIn } from "./nodes.ts";
import {
  chosenAgain,
  type DeckState,
  deck,
  fitWidthPx,
  nothing,
  type Selection,
  sceneOf,
  showScenes,
} from "./state.ts";

/**
 * The slide that was shown in an earlier state and what was selected on it, as they are now, in the fields that
 * requests have. Fails when the slide is gone; elements that are gone are left out.
 */
export function targetOf(given: DeckState) {
  const chosen = chosenAgain(given);
  if (!chosen) throw worded(texts.slideGone);
  const { slideIndex, selection } = chosen;
  const sourceIds = selection.nodes.map(({ sourceId }) => sourceId);
  const [sourceId = ""] = sourceIds;
  const { row = 0, col = 0 } = selection.cell ?? {};
  const groupId = selection.group?.sourceId;
  return { slideIndex, fitWidthPx, sourceId, sourceIds, groupId, row, col };
}
export type Target = ReturnType<typeof targetOf>;
type Ask = (target: Target) => Promise<Reply>;

/** The elements that a target names, as they are now. */
export function nodesOf({ slideIndex, sourceIds, groupId }: Target): RenderNode[] {
  const nodes = nodesIn(sceneOf({ ...deck.now, slideIndex }), groupId);
  return sourceIds.flatMap(id => nodes.find(({ sourceId }) => sourceId === id) ?? []);
}

/**
 * An edit that the user may cancel in a dialog, or that often has nothing to do. It is asked for when all edits before
 * it are done, and acts on what was chosen in the state `given`, wherever the user has gone since. Gives the state in
 * which its result is chosen, for an edit that follows up; nothing when nothing changed.
 */
export async function tryEdit(ask: Ask, given = deck.now): Promise<DeckState | undefined> {
  beginEdit();
  const meant = meantBy(given);
  const follow = followMade();
  return inTurn(async () => {
    const chosen = meant();
    const made = await changeNow(() => ask(targetOf(chosen)), chosen);
    if (made) follow.made(chosen, made);
    return made;
  }).finally(follow.end);
}

/** An edit whose refusal is a failure. */
export async function edit(ask: Ask, given = deck.now): Promise<DeckState> {
  return made(await tryEdit(ask, given));
}

/**
 * `tryEdit`, for what concerns the deck and not the slide that is shown. A text stays open: without its field, the next
 * Backspace would delete the whole element.
 */
export async function tryDeckEdit(
  ask: () => Promise<Reply>,
  given = deck.now,
): Promise<DeckState | undefined> {
  notices.clear("note");
  settleDraft();
  return change(ask, given);
}

/** Whoever waited for the draft to end would come after what the user does next. */
function beginEdit(): void {
  notices.clear("note");
  void endDraft();
}

/** `edit`, for what concerns the deck and not the slide that is shown. */
export async function deckEdit(ask: () => Promise<Reply>): Promise<DeckState> {
  return made(await tryDeckEdit(ask));
}

function made(state: DeckState | undefined): DeckState {
  if (!state) throw worded(texts.refused);
  return state;
}

const steps = new Set<Promise<unknown>>();

/** Several edits as one step of undo. Gives the id by which the deck before them can be restored. */
export function asOneStep(work: () => Promise<unknown>): Promise<number | null> {
  const step = makeStep(work).finally(() => steps.delete(step));
  steps.add(step);
  return step;
}

/** Ends the typing, and resolves when all that was asked for is done, with each of its edits. */
export async function allDone(): Promise<void> {
  const ended = endDraft();
  await Promise.allSettled(steps);
  await ended;
}

async function makeStep(work: () => Promise<unknown>): Promise<number | null> {
  void endDraft();
  await inTurn(tavri.history.beginBatch);
  let snapshot: number | null;
  try {
    await work();
  } finally {
    snapshot = await inTurn(tavri.history.endBatch);
  }
  return snapshot;
}

/**
 * The same edit of every selected element, for the channels that take one. All of them have one turn: what is asked for
 * next must not come between, and be taken for what was selected.
 */
export async function editEach(ask: Ask, given = deck.now): Promise<void> {
  beginEdit();
  const meant = meantBy(given);
  const step = inTurn(async () => {
    const chosen = meant();
    let count = 0;
    await tavri.history.beginBatch();
    try {
      for (const node of chosen.selection.nodes) {
        const alone = { ...chosen, selection: { ...chosen.selection, nodes: [node] } };
        if (await changeNow(() => ask(targetOf(alone)), alone)) count++;
      }
    } finally {
      await tavri.history.endBatch();
    }
    return count;
  }).finally(() => steps.delete(step));
  steps.add(step);
  if (!(await step)) throw worded(texts.refused);
}

export function select(selection: Selection): void {
  void endDraft();
  const { nodes, cell } = deck.now.selection;
  const isSame =
    nodes.length === selection.nodes.length &&
    nodes.every(node => selection.nodes.includes(node)) &&
    cell?.row === selection.cell?.row &&
    cell?.col === selection.cell?.col;
  deck.set({ selection, moves: deck.now.moves + (isSame ? 0 : 1) });
}

/** Brings a slide, or in the master view a master or layout, into the middle. */
export async function goTo(index: number): Promise<void> {
  select(nothing);
  const { masters, slideIndex, moves } = deck.now;
  if (!masters) {
    return showScenes({ slideIndex: index, moves: moves + (index === slideIndex ? 0 : 1) });
  }
  const item = masters[index];
  if (!item) return;
  await inTurn(async () => {
    const slide = await tavri.master.open(item.partPath);
    const shown = deck.now.masters;
    if (slide && shown) {
      showScenes({ masters: shown.with(index, { ...item, slide }), masterIndex: index });
    }
  });
}
