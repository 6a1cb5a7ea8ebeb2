/*
 * Takes the last step back or makes it again, in one of two ways. A session of its own moves
 * between its two stacks with travel. A shared one asks stepBack for an op that does the same,
 * applies it like another edit and draws all slides, but does nothing while the master is open.
 */
import type { DeckChannels } from "../channels.ts";
import { applyAndLog } from "../session/apply.ts";
import { closeHistoryBatches, travel } from "../session/history.ts";
import { scheduleHistoryNotify } from "../session/notices.ts";
import { isShared, newNumber } from "../session/room-order.ts";
import { stepBack } from "../session/room-steps.ts";
import { renderAllSlides } from "../session/scenes.ts";
import type { SlidesSession } from "../session/session.ts";

export const undoChannels = {
  "slides:undo": session =>
    isShared(session) ? travelInRoom(session, "undo") : travel(session, "undoStack", "redoStack"),
  "slides:redo": session =>
    isShared(session) ? travelInRoom(session, "redo") : travel(session, "redoStack", "undoStack"),
} satisfies DeckChannels;

async function travelInRoom(session: SlidesSession, from: "undo" | "redo") {
  if (session.masterEdit) return null;
  closeHistoryBatches(session);
  const step = stepBack(session, from);
  scheduleHistoryNotify(session);
  if (!step?.op) return step ?? null;
  const firstNumber = newNumber();
  const ops = [{ ...step.op, firstNumber }];
  // "reset": it is no step of its own.
  if (!applyAndLog(session, { ops, source: "reset", undoes: step.undoes }).applied)
    return { notUndone: "others" } as const;
  // Only now, since a step whose op was refused must not count as done. The number is the one that
  // the op carried.
  step.done(firstNumber);
  const slides = await renderAllSlides(session);
  return { slides, ...(!step.isWhole && { notUndone: "partly" as const }) };
}
