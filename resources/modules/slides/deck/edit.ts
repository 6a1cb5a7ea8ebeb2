/** What commands do with the place where the user is. */
import { notices, worded } from "../../common/index.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { change, inTurn, type Reply } from "./changes.ts";
import { endDraft } from "./draft.ts";
import { deck, fitWidthPx, nothing, type Selection, showScenes } from "./state.ts";

/** The slide and what is selected on it, in the fields that requests have. */
export function targetNow() {
  const { slideIndex, selection } = deck.now;
  const sourceIds = selection.nodes.map(({ sourceId }) => sourceId);
  const [sourceId = ""] = sourceIds;
  const { row = 0, col = 0 } = selection.cell ?? {};
  const groupId = selection.group?.sourceId;
  return { slideIndex, fitWidthPx, sourceId, sourceIds, groupId, row, col };
}
export type Target = ReturnType<typeof targetNow>;
type Ask = (target: Target) => Promise<Reply>;

/** An edit that the user may cancel in a dialog, or that often has nothing to do. False when nothing changed. */
export async function tryEdit(ask: Ask): Promise<boolean> {
  notices.clear("note");
  await endDraft();
  return change(deck.now.slideIndex, () => ask(targetNow()));
}

/** An edit whose refusal is a failure. */
export async function edit(ask: Ask): Promise<void> {
  if (!(await tryEdit(ask))) throw worded(texts.refused);
}

/** Several edits as one step of undo. Gives the id by which the deck before them can be restored. */
export async function asOneStep(work: () => Promise<unknown>): Promise<number | null> {
  await endDraft();
  await inTurn(tavri.history.beginBatch);
  let snapshot: number | null;
  try {
    await work();
  } finally {
    snapshot = await inTurn(tavri.history.endBatch);
  }
  return snapshot;
}

/** The same edit of every selected element, for the channels that take one. */
export async function editEach(ask: Ask): Promise<void> {
  const { nodes } = deck.now.selection;
  let count = 0;
  await asOneStep(async () => {
    // From the end: a deleted element leaves the selection, and those before it keep their places.
    for (let i = nodes.length - 1; i >= 0; i--) {
      if (await tryEdit(all => ask({ ...all, sourceId: all.sourceIds[i] ?? "" }))) count++;
    }
  });
  if (!count) throw worded(texts.refused);
}

export function select(selection: Selection): void {
  void endDraft();
  deck.set({ selection });
}

/** Brings a slide, or in the master view a master or layout, into the middle. */
export async function goTo(index: number): Promise<void> {
  select(nothing);
  const { masters } = deck.now;
  if (!masters) return showScenes({ slideIndex: index });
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

export async function enterMasterView(): Promise<void> {
  await endDraft();
  const entered = await tavri.master.enter(fitWidthPx);
  if (!entered) throw worded(texts.refused);
  showScenes({ masters: entered.items, masterIndex: 0, selection: nothing });
  await goTo(0);
}

export function leaveMasterView(): Promise<void> {
  return edit(async () => {
    const slides = await tavri.master.close();
    deck.set({ masters: undefined, selection: nothing });
    return slides;
  });
}
