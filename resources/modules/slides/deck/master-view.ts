/** The masters and layouts in the place of the slides. */
import { worded } from "../../common/index.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import type { Reply } from "./changes.ts";
import { endDraft } from "./draft.ts";
import { deckEdit, goTo } from "./edit.ts";
import { deck, fitWidthPx, nothing, showScenes } from "./state.ts";

export async function enterMasterView(): Promise<void> {
  await endDraft();
  const entered = await tavri.master.enter(fitWidthPx);
  if (!entered) throw worded(texts.refused);
  showScenes({ masters: entered.items, masterIndex: 0, selection: nothing });
  await goTo(0);
}

export function leaveMasterView(): Promise<unknown> {
  return deckEdit(close);
}

async function close(): Promise<Reply> {
  const slides = await tavri.master.close();
  deck.set({ masters: undefined, selection: nothing });
  return slides;
}

/**
 * Takes a step back, or makes it again, which the host does only while it has no master open. The view stays as it is,
 * unless the step was made on the slides: then they show, since nobody should take back what she does not see.
 */
export async function travelInView(step: () => Promise<Reply>): Promise<Reply> {
  const { masters, masterIndex } = deck.now;
  const shown = masters?.[masterIndex];
  if (!shown) return step();
  const before = await tavri.master.enter(fitWidthPx);
  await tavri.master.close();
  let made: Reply;
  try {
    made = await step();
  } finally {
    await tavri.master.open(shown.partPath);
  }
  const now = made && (await tavri.master.enter(fitWidthPx));
  if (!now) return made;
  if (looksOf(now) === looksOf(before)) return close();
  const index = now.items.findIndex(({ partPath }) => partPath === shown.partPath);
  showScenes({ masters: now.items, masterIndex: Math.max(index, 0) });
  return made;
}

/** Elements get other ids whenever their part is read. */
const looksOf = (view: unknown): string =>
  JSON.stringify(view, (key, value) => (key === "id" || key === "sourceId" ? undefined : value));
