/** Undo and redo, batches of edits that count as one step, and the states that the assistant can go back to. */
import type { DeckSnapshot } from "../../deck/writers/index.ts";
import type { DeckChannels } from "../channels.ts";
import { keepState, putStateBack } from "./before-room.ts";
import { logAppliedOps } from "./journal.ts";
import { scheduleDeckBroadcast, scheduleHistoryNotify } from "./notices.ts";
import { leaveCopy } from "./room-order.ts";
import { noSteps } from "./room-steps.ts";
import { renderAllSlides } from "./scenes.ts";
import { isSessionDirty, markChanged, type SlidesSession } from "./session.ts";

const UNDO_LIMIT = 50;
const AI_SNAPSHOT_LIMIT = 20;
let lastAiSnapshot = 0;

/** Makes a state, by default the present one, the newest that undo goes back to. */
export function pushUndo(session: SlidesSession, step = keepState(session)): void {
  session.undoStack = [...session.undoStack, step].slice(-UNDO_LIMIT);
  forgetRedo(session);
}

function forgetRedo(session: SlidesSession): void {
  session.redoStack = [];
  scheduleHistoryNotify(session);
}

/** Runs an edit as one step of undo. It gives null when it changed nothing: then there is no step, and no redo either. */
export function inOneStep<T>(session: SlidesSession, edit: () => T | null): T | null {
  const before = keepState(session);
  const { stepStart } = session;
  session.stepStart ??= before;
  let result: T | null;
  try {
    result = edit();
  } finally {
    session.stepStart = stepStart;
  }
  if (result === null) forgetRedo(session);
  else pushUndo(session, before);
  return result;
}

/** Puts a state back. The deck may differ from its file afterwards, whatever it did when the state was taken. */
export function restoreSlidesSnapshot(session: SlidesSession, snapshot: DeckSnapshot): void {
  putStateBack(session, snapshot);
  session.roomSteps = noSteps;
  // A drag that was never ended has lost its step: the next move needs one of its own.
  session.transformPreview = false;
  if (session.opLog.length > 0) logAppliedOps(session, "reset", []);
  markChanged(session);
  scheduleHistoryNotify(session);
  scheduleDeckBroadcast(session);
}

function beginHistoryBatch(session: SlidesSession): void {
  leaveCopy(session);
  const { undoStack, changes } = session;
  session.historyBatch ??= {
    depth: 0,
    before: keepState(session),
    undoStack: [...undoStack],
    changes,
  };
  session.historyBatch.depth++;
}

/** Ends the batch at every depth. Gives the id of the state before it, when anything changed. */
export function closeHistoryBatches(session: SlidesSession): number | null {
  const batch = session.historyBatch;
  delete session.historyBatch;
  if (!batch || batch.changes === session.changes) return null;
  session.undoStack = [...batch.undoStack];
  pushUndo(session, batch.before);
  return saveAiSnapshot(session, batch.before);
}

function saveAiSnapshot({ aiSnapshots }: SlidesSession, snapshot: DeckSnapshot): number {
  aiSnapshots.set(++lastAiSnapshot, snapshot);
  for (const id of [...aiSnapshots.keys()].slice(0, -AI_SNAPSHOT_LIMIT)) aiSnapshots.delete(id);
  return lastAiSnapshot;
}

type Stack = "undoStack" | "redoStack";

/** Takes back the last step, or makes it again, as a state of the whole deck. */
export function travel(session: SlidesSession, from: Stack, to: Stack) {
  if (session.masterEdit) return null;
  closeHistoryBatches(session);
  const step = session[from].pop();
  if (!step) return null;
  session[to].push(keepState(session));
  restoreSlidesSnapshot(session, step);
  return renderAllSlides(session);
}

export const historyChannels = {
  "slides:is-dirty": isSessionDirty,

  "slides:history-batch-begin"(session) {
    beginHistoryBatch(session);
    return true;
  },

  "slides:history-batch-end"(session) {
    const batch = session.historyBatch;
    return batch && --batch.depth === 0 ? closeHistoryBatches(session) : null;
  },

  "slides:ai-snapshot-restore"(session, id) {
    const snapshot = session.aiSnapshots.get(id);
    if (!snapshot || session.masterEdit || session.historyBatch) return null;
    session.aiSnapshots.delete(id);
    pushUndo(session);
    restoreSlidesSnapshot(session, snapshot);
    return renderAllSlides(session);
  },
} satisfies DeckChannels;
