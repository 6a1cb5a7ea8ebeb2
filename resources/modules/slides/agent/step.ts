import { worded } from "../../common/index.ts";
import { stepOut } from "../cowork/relay.ts";
import { changeNow, inTurn, type Reply } from "../deck/changes.ts";
import { endDraft, isTyping, settleDraft } from "../deck/draft.ts";
import { leaveMasterView } from "../deck/master-view.ts";
import { nodesIn } from "../deck/nodes.ts";
import { deck } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { typing } from "../text/session.ts";
import { sceneAt } from "./describe.ts";
import { keepingNumbers, placeOf } from "./slide-numbers.ts";

/** A change by the agent: one step of undo, which the user can also take back later. Fails when nothing changed. */
export async function agentStep(refusal: string, ask: () => Promise<Reply>): Promise<void> {
  if (deck.now.masters) await leaveMasterView();
  // Nothing takes a user away who is typing.
  const given = isTyping() ? { ...deck.now, moves: -1 } : deck.now;
  // Without its field, her next Backspace would delete the whole element.
  if (typing.now.session) settleDraft();
  else void endDraft();
  const beforeAgent = await inTurn(async () => {
    await tavri.history.beginBatch();
    let snapshot: number | null;
    try {
      if (!(await keepingNumbers(() => changeNow(ask, given)))) throw worded(refusal);
    } finally {
      snapshot = await tavri.history.endBatch();
    }
    return snapshot;
  });
  deck.set({ beforeAgent: beforeAgent ?? undefined });
}

/** The element that the model names, as the channels for single elements want it. */
export function elementAt(slideIndex: number, id: string) {
  const place = placeOf(slideIndex);
  const node = nodesIn(sceneAt(place)).find(
    ({ durableId, sourceId }) => id === durableId || id === sourceId,
  );
  if (!node) throw new Error(`No element ${id} on slide ${slideIndex}. read_slide lists them.`);
  return { slideIndex: place, sourceId: node.sourceId };
}

/** For what no op describes. */
export function refuseInRoom(): void {
  if (!stepOut()) throw new Error("This cannot be done while others edit the deck too.");
}
