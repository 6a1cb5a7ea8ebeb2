/** What the views of a deck hear without asking: once for all that happened in one turn of the main loop. */
import { tell } from "../channels.ts";
import { sessionViews } from "../views.ts";
import { isShared } from "./room-order.ts";
import { renderDeck } from "./scenes.ts";
import type { SlidesSession } from "./session.ts";

function oncePerTurn(
  notify: (session: SlidesSession) => Promise<void>,
): (session: SlidesSession) => void {
  const scheduled = new WeakSet<SlidesSession>();
  return session => {
    if (scheduled.has(session)) return;
    scheduled.add(session);
    setImmediate(() => {
      scheduled.delete(session);
      notify(session).catch(error => console.error("[slides] a notice failed:", error));
    });
  };
}

export const scheduleHistoryNotify = oncePerTurn(async session => {
  const { undoStack, redoStack, roomSteps } = session;
  const { undo, redo } = isShared(session) ? roomSteps : { undo: undoStack, redo: redoStack };
  const state = { canUndo: undo.length > 0, canRedo: redo.length > 0 };
  tell(sessionViews(session), "slides:history-changed", state);
});

/** A single view needs none: the reply to its request shows the change. */
export const scheduleDeckBroadcast = oncePerTurn(async session => {
  if (sessionViews(session).length > 1) await broadcastDeck(session);
});

export async function broadcastDeck(session: SlidesSession): Promise<void> {
  const deck = await renderDeck(session);
  tell(sessionViews(session), "slides:deck-changed", deck);
}
