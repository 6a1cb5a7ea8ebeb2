import { worded } from "../../common/index.ts";
import { change, type Reply } from "../deck/changes.ts";
import { asOneStep, leaveMasterView } from "../deck/edit.ts";
import { nodesIn } from "../deck/nodes.ts";
import { deck } from "../deck/state.ts";
import { sceneAt } from "./describe.ts";

/** A change by the agent: one step of undo, which the user can also take back later. Fails when nothing changed. */
export async function agentStep(
  slideIndex: number,
  refusal: string,
  ask: () => Promise<Reply>,
): Promise<void> {
  if (deck.now.masters) await leaveMasterView();
  const beforeAgent = await asOneStep(async () => {
    if (!(await change(slideIndex, ask))) throw worded(refusal);
  });
  deck.set({ beforeAgent: beforeAgent ?? undefined });
}

/** The element that the model names, as the channels for single elements want it. */
export function elementAt(slideIndex: number, id: string) {
  const node = nodesIn(sceneAt(slideIndex)).find(
    ({ durableId, sourceId }) => id === durableId || id === sourceId,
  );
  if (!node) throw new Error(`No element ${id} on slide ${slideIndex}. read_slide lists them.`);
  return { slideIndex, sourceId: node.sourceId };
}

/** For what no op describes. */
export function refuseInRoom(): void {
  if (deck.now.isShared) throw new Error("This cannot be done while others edit the deck too.");
}
