/** The ways in which ops reach the deck of a session. */
import { attempt } from "../../common/attempt.ts";
import { isRecord } from "../../common/loose-values.ts";
import { defined } from "../../common/values.ts";
import { asMayCome, ownOf } from "../../deck/brought/index.ts";
import {
  applyOps,
  type EditOp,
  type OpRecord,
  type TxnRequest,
  type TxnResult,
} from "../../deck/ops/index.ts";
import {
  loadMasterOrLayoutView,
  restoreDeckSnapshot,
  takeDeckSnapshot,
} from "../../deck/writers/index.ts";
import { foundBy } from "./as-of-now.ts";
import { mayHaveRoom, numbered } from "./before-room.ts";
import { prepareRelay, withSharedKeys } from "./cowork.ts";
import { noteFrames } from "./fitted-pictures.ts";
import { inOneStep } from "./history.ts";
import { logAppliedOps } from "./journal.ts";
import { scheduleDeckBroadcast } from "./notices.ts";
import { tidyAfter } from "./refit.ts";
import { isShared, noteOwn } from "./room-order.ts";
import { noteOthersStep, noteOwnStep } from "./room-steps.ts";
import {
  markChanged,
  type OpSource,
  type SharedTransaction,
  type SlidesSession,
} from "./session.ts";

export interface Transaction extends TxnRequest {
  /** By default "edit". */
  readonly source?: OpSource;
  /** The ops came from the room, and do not go back to it. */
  readonly fromPeer?: boolean;
  readonly undoes?: SharedTransaction["undoes"];
}

export type Applied = TxnResult & { readonly records: readonly [OpRecord, ...OpRecord[]] };

export const isApplied = (result: TxnResult): result is Applied => result.applied;

/**
 * Applies a transaction with what follows from it, and lets the journal, the room and the other views know. Undo is the
 * caller's concern.
 */
export function applyAndLog(session: SlidesSession, transaction: Transaction): TxnResult {
  const isForRoom = !transaction.fromPeer && isShared(session);
  const goesToRoom = isForRoom || (!transaction.fromPeer && mayHaveRoom(session));
  const ready = (op: EditOp) => {
    if (isForRoom) return numbered(asMayCome(op, ownOf(session.opened)));
    // Alone a theme has a memory of the first colours.
    return isRecord(op) && op.op !== "applyTheme" ? numbered(op) : op;
  };
  const request = goesToRoom ? { ...transaction, ops: transaction.ops.map(ready) } : transaction;
  const before = goesToRoom ? takeDeckSnapshot(session.opened) : undefined;
  const found = new Map(
    // A bad op is refused further on.
    goesToRoom
      ? request.ops.map(op => [
          op,
          attempt(() => foundBy(session.opened, withSharedKeys(session, op))),
        ])
      : [],
  );
  const relay = transaction.fromPeer ? undefined : prepareRelay(session, request.ops);
  const result = applyOps(session.opened, request);
  if (!isApplied(result)) return result;
  tidyAfter(session, result.records);
  noteFrames(session, result.records);
  const ops = result.records.map(({ op, slideId, elementKey, created }) =>
    defined({ op, slideId, elementKey, created }),
  );
  markChanged(session);
  if (!transaction.parts) followMaster(session);
  logAppliedOps(session, transaction.source ?? "edit", ops);
  if (before && transaction.source !== "reset") {
    const start = session.historyBatch?.before ?? session.stepStart ?? session.undoStack.at(-1);
    noteOwnStep(session, start ?? before, before, result.records);
  }
  const relayed = relay?.(ops) ?? [];
  if (before) {
    const created = ops.flatMap(one => one.created ?? []);
    noteOwn(session, before, {
      ops: relayed.map(({ op }) => op),
      found: ops.map(({ op }) => found.get(op) ?? []),
      created,
      undoes: transaction.undoes,
    });
  }
  scheduleDeckBroadcast(session);
  return result;
}

/** `applyAndLog`, for one op within a step. */
export function applyOp(session: SlidesSession, op: EditOp): OpRecord | null {
  return applyAndLog(session, { ops: [op] }).records?.[0] ?? null;
}

/** One step of undo, without a trial; also of a refusal it gives what the engine said. */
export function applyAsStep(session: SlidesSession, transaction: Transaction): TxnResult {
  let result: TxnResult = { applied: false };
  inOneStep(session, () => {
    result = applyAndLog(session, transaction);
    return result.applied || null;
  });
  return result;
}

/** `applyAsStep`, for whoever needs no reason. */
export function applyDirectly(session: SlidesSession, transaction: Transaction): Applied | null {
  const result = applyAsStep(session, transaction);
  return isApplied(result) ? result : null;
}

/** The failures for which a trial refuses a transaction; nothing when it may be applied. */
export function refusalsOf(session: SlidesSession, request: TxnRequest): TxnResult["failures"] {
  const { failures } = applyOps(session.opened, { ...request, dryRun: true });
  const somePass = request.isolation === "per_op" && (failures?.length ?? 0) < request.ops.length;
  return somePass ? undefined : failures;
}

/** One step of undo. What its trial refuses leaves even the steps of redo as they are. */
export function applyOpsChecked(session: SlidesSession, transaction: Transaction): Applied | null {
  return refusalsOf(session, transaction) ? null : applyDirectly(session, transaction);
}

/** Like `applyOpsChecked`, for whoever has to say why it failed. */
export function applyOrExplain(session: SlidesSession, transaction: Transaction): TxnResult {
  const failures = refusalsOf(session, transaction);
  return failures ? { applied: false, failures } : applyAsStep(session, transaction);
}

/** `applyOpsChecked`, for one op. */
export function checkedOp(session: SlidesSession, op: EditOp): OpRecord | null {
  return applyOpsChecked(session, { ops: [op] })?.records[0] ?? null;
}

/** What a peer has made. Null when it is refused. */
export function applyOfPeer(session: SlidesSession, ops: readonly EditOp[]): TxnResult | null {
  const before = takeDeckSnapshot(session.opened);
  try {
    const held = ops.map(op => asMayCome(op, ownOf(session.opened)));
    const result = applyOpsChecked(session, { ops: held, source: "script", fromPeer: true });
    noteOthersStep(session, before, result?.records ?? []);
    return result;
  } catch (error) {
    // Whoever sent it must not end the meeting of all others.
    console.error("[slides] a change from the room was passed over:", error);
    restoreDeckSnapshot(session.opened, before);
    return null;
  }
}

/** A part that was rewritten behind the master view is read again: the next edit there would write its old text back. */
export function followMaster(session: SlidesSession): void {
  const { masterEdit, opened } = session;
  if (!masterEdit) return;
  const { partPath } = masterEdit;
  if (opened.archive.readText(partPath) === masterEdit.slide.originalXml) return;
  const slide = loadMasterOrLayoutView(opened.archive, partPath);
  session.masterEdit = slide ? { partPath, slide } : undefined;
}
