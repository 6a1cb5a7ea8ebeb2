/**
 * What was done in a deck of Drive before its page was in the room of that file: she who types while nobody has told yet
 * whether she is invited brings her words along, as she who is away from the room does.
 */
import { isDeepStrictEqual } from "node:util";
import type { EarlierSteps } from "../../../bridge/records/slides.ts";
import { asMayCome, noteFile, type Own, openedOwn, ownOf } from "../../deck/brought/index.ts";
import type { EditOp } from "../../deck/ops/index.ts";
import { PptxArchive } from "../../deck/reader/index.ts";
import {
  type DeckSnapshot,
  restoreDeckSnapshot,
  takeDeckSnapshot,
} from "../../deck/writers/index.ts";
import { driveEntityOfPath } from "../../work/drive/index.ts";
import { broadcastDeck, scheduleHistoryNotify } from "./notices.ts";
import { isShared, makeOwnAgain, newNumber } from "./room-order.ts";
import { telling } from "./said.ts";
import { renderAllSlides } from "./scenes.ts";
import type { SharedTransaction, SlidesSession, Unconfirmed } from "./session.ts";

/** Each is drawn when the page comes into the room. */
const MOST_SAVES = 5;

export const mayHaveRoom = ({ path }: SlidesSession): boolean => driveEntityOfPath(path) !== null;

/** The op with a number for what it makes, which nobody else gives. */
export const numbered = (op: EditOp): EditOp => ({ firstNumber: newNumber(), ...op });

/** To be called before a change that is no transaction yet: all that was done here begins before it. */
export function noteBeginning(session: SlidesSession): void {
  if (session.unconfirmed || !mayHaveRoom(session) || isShared(session)) return;
  const before = takeDeckSnapshot(session.opened);
  session.unconfirmed = { before, transactions: [], confirmed: 0 };
}

/** The present state, for undo. */
export function keepState(session: SlidesSession): DeckSnapshot {
  const state = takeDeckSnapshot(session.opened);
  if (session.unconfirmed) session.madeBy.set(state, session.unconfirmed);
  return state;
}

/** What is undone goes to no room. */
export function putStateBack(session: SlidesSession, state: DeckSnapshot): void {
  restoreDeckSnapshot(session.opened, state);
  if (!isShared(session)) session.unconfirmed = session.madeBy.get(state);
}

/** To be called when a deck is about to be written. What it gives notes that its file holds that state now. */
export function stateWritten(session: SlidesSession): () => void {
  const deck = takeDeckSnapshot(session.opened);
  const made = session.unconfirmed?.transactions ?? [];
  return () => {
    if (isShared(session) || !mayHaveRoom(session)) return;
    noteFile(session.opened);
    const { unconfirmed } = session;
    const isUndone = unconfirmed?.transactions[made.length - 1] !== made.at(-1);
    if (!unconfirmed || !made.length || isUndone) return;
    const saves = [...(unconfirmed.saves ?? []), { behind: made.length, deck }];
    session.unconfirmed = { ...unconfirmed, saves: saves.slice(-MOST_SAVES) };
  };
}

/** What the page takes into its room. From now on all that was done here is held to what may come there. */
export async function earlierSteps(session: SlidesSession): Promise<EarlierSteps> {
  const { opened } = session;
  scheduleHistoryNotify(session);
  const past = session.unconfirmed && withoutKeptForeigners(session.unconfirmed, openedOwn(opened));
  session.unconfirmed = past;
  const isAhead = Boolean(session.ahead?.steps.length);
  if (!past) return { states: [], steps: [], isAhead };
  const { before, transactions, saves = [] } = past;
  const heldOp = (op: EditOp) => numbered(asMayCome(op, ownOf(opened)));
  const held = transactions.map(one => ({ ...one, ops: one.ops.map(heldOp) }));
  const isRemade = !isDeepStrictEqual(held, transactions);
  if (isRemade) {
    session.unconfirmed = { ...past, transactions: held };
    makeOwnAgain(session);
  }
  const steps = (session.unconfirmed?.transactions ?? []).map(({ ops }) => ops);
  const states = [{ behind: 0, deck: before }, ...saves].map(async ({ behind, deck }) => ({
    behind,
    ...(await shownIn(session, deck)),
  }));
  if (isRemade) await broadcastDeck(session);
  return { steps, states: await Promise.all(states), isAhead };
}

/** What may not come into a room stays in a deck whose file has it: there the room begins with that file. */
function withoutKeptForeigners(past: Unconfirmed, own: Own): Unconfirmed {
  const { transactions, saves = [] } = past;
  const mayCome = ({ ops }: SharedTransaction) =>
    ops.every(op => isDeepStrictEqual(asMayCome(op, own), op));
  const kept = transactions.slice(0, saves.at(-1)?.behind ?? 0);
  const last = kept.findLastIndex(one => !mayCome(one));
  const first = last < 0 ? undefined : saves.find(({ behind }) => behind > last);
  if (!first) return past;
  const later = saves.filter(({ behind }) => behind > first.behind);
  return {
    ...past,
    before: first.deck,
    transactions: transactions.slice(first.behind),
    saves: later.map(({ behind, deck }) => ({ behind: behind - first.behind, deck })),
  };
}

/** How a state of the deck looks. */
export async function shownIn(session: SlidesSession, state: DeckSnapshot) {
  const { deck } = session.opened;
  const opened = { ...session.opened, deck: { ...deck }, archive: new PptxArchive(new Map()) };
  restoreDeckSnapshot(opened, state);
  const slides = await renderAllSlides({ ...session, opened }, session.fitWidthPx, () => false);
  return { slides, ...telling(opened) };
}
