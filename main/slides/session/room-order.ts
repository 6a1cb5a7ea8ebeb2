/**
 * A room puts everybody's changes in one order, and each member makes them in that order: so all have one deck. What
 * was done here and has no place in the order yet is taken back for a change that comes first, and then made again: it
 * is rebased.
 */
import { basename } from "node:path";
import type { MadeRoom, TypedIn } from "../../../bridge/records/slides.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { isInRoom } from "../../common/documents/index.ts";
import { writeUnique } from "../../common/new-file.ts";
import { resolveDefaultSaveDir } from "../../common/save-locations.ts";
import { applyOps } from "../../deck/ops/index.ts";
import {
  type DeckSnapshot,
  type EditParagraph,
  restoreDeckSnapshot,
  serializeDeck,
  takeDeckSnapshot,
} from "../../deck/writers/index.ts";
import { sessionEditorViews } from "../views.ts";
import { asOfNow, foundBy, isThere, type Merging, typedThere } from "./as-of-now.ts";
import { sharedPlace } from "./cowork.ts";
import { tidyAfter } from "./refit.ts";
import {
  nothingAhead,
  type SharedTransaction,
  type SlidesSession,
  stepsAheadOfRoom,
} from "./session.ts";

export function isShared(session: SlidesSession): boolean {
  return sessionEditorViews(session).some(({ page }) => isInRoom(page));
}

/** For things that members of a room make at once: so none counts on from the largest number. */
export const newNumber = (): number => 100_000_000 + Math.floor(Math.random() * 900_000_000);

/** For whoever works alone all day on a deck that could have a room. */
const MOST_ALONE = 10_000;

/** Notes what was done here. `before`: the deck as it was until then. */
export function noteOwn(
  session: SlidesSession,
  before: DeckSnapshot,
  transaction: SharedTransaction,
): void {
  const isLong =
    (session.unconfirmed?.transactions.length ?? 0) >= MOST_ALONE && !isShared(session);
  if (isLong || !session.unconfirmed)
    session.unconfirmed = { before, transactions: [], confirmed: 0 };
  const { transactions } = session.unconfirmed;
  session.unconfirmed = { ...session.unconfirmed, transactions: [...transactions, transaction] };
}

/**
 * The room has put so many more of the own transactions behind all that it had told before. Without a number the user
 * leaves: whoever has never come in is as far ahead of it as before.
 */
export function confirmOwn(session: SlidesSession, count = Number.POSITIVE_INFINITY): void {
  const { unconfirmed, ahead } = session;
  const isLeaving = count === Number.POSITIVE_INFINITY;
  session.ahead = isLeaving
    ? ahead && {
        steps: stepsAheadOfRoom(session),
        base: ahead.steps.length ? ahead.base : undefined,
      }
    : nothingAhead;
  // What was done in a room is never brought into it again.
  if (isLeaving) session.madeBy = new WeakMap();
  if (!unconfirmed) return;
  const confirmed = unconfirmed.confirmed + count;
  const isAll = confirmed >= unconfirmed.transactions.length;
  session.unconfirmed = isAll ? undefined : { ...unconfirmed, confirmed };
}

/**
 * Makes a change of somebody else in its place. Where something that was written here has no place any more, as on a
 * slide that is gone, the deck is kept as it was; so it is for the text in which the user is typing.
 */
export async function inRoomOrder(
  session: SlidesSession,
  change: () => void,
  typedIn?: TypedIn,
  merging?: Merging,
): Promise<MadeRoom> {
  const own = takeDeckSnapshot(session.opened);
  const place = typedIn && sharedPlace(session, typedIn);
  const isTyping = place !== undefined && isThere(session.opened, place);
  const waiting = changeBelowOwn(session, change, own, merging);
  const remade = waiting.flatMap(({ told, now }, at) =>
    told.ops.length === now.ops.length && told.ops.every((op, i) => op === now.ops[i])
      ? []
      : { at, ops: now.ops },
  );
  const isPlaceGone = isTyping && !isThere(session.opened, place);
  const isLost =
    isPlaceGone || waiting.some(({ made, now }) => now === nothingDone && saysSomething(made));
  const keepsBoth = waiting.some(one => one.keepsBoth);
  const isUndoLost = waiting.some(
    ({ made, now }) => now === nothingDone && made.ops.some(({ op }) => op === "putSlidesBack"),
  );
  const kept = isLost ? await keepCopy(session, own) : undefined;
  if (kept && isPlaceGone) typedAway.set(session, { path: kept, deck: own, place });
  return {
    ...(remade.length > 0 && { remade }),
    ...(isUndoLost && { notUndone: "others" }),
    ...(keepsBoth && { keepsBoth }),
    ...(kept && { kept }),
  };
}

/** Stands for what has no place any more: the room still counts it. */
const nothingDone: SharedTransaction = { ops: [], found: [], created: [] };

/** What was taken back before anybody had it goes to nobody, and neither does the taking back. */
export function withoutUndone(transactions: readonly SharedTransaction[]): SharedTransaction[] {
  const numbersOf = ({ ops }: SharedTransaction) => ops.map(({ firstNumber }) => firstNumber);
  let left = [...transactions];
  // The last first: it may make again what an earlier one has taken back.
  for (const one of transactions.toReversed()) {
    if (!one.undoes?.length || !left.includes(one)) continue;
    const undoes = new Set<unknown>(one.undoes);
    const undone = left.filter(other => numbersOf(other).some(number => undoes.has(number)));
    if (undone.flatMap(numbersOf).length === undoes.size)
      left = left.filter(other => other !== one && !undone.includes(other));
  }
  return left;
}

/** Makes the deck of what is noted of the own transactions. */
export function makeOwnAgain(session: SlidesSession): void {
  changeBelowOwn(session, () => {}, takeDeckSnapshot(session.opened));
}

/**
 * Gives the own transactions that wait for their place: as the page has them, as they are wanted still, and as they had
 * to be made now.
 */
function changeBelowOwn(
  session: SlidesSession,
  change: () => void,
  own: DeckSnapshot,
  merging?: Merging,
) {
  const { unconfirmed, undoStack } = session;
  if (!unconfirmed) {
    change();
    return [];
  }
  const { before, transactions, confirmed } = unconfirmed;
  restoreDeckSnapshot(session.opened, before);
  for (const transaction of transactions.slice(0, confirmed)) makeAgain(session, transaction);
  // It may be another deck altogether.
  change();
  // The user has never seen the deck without their own changes.
  if (session.undoStack !== undoStack) session.undoStack = session.undoStack.with(-1, own);
  const changed = takeDeckSnapshot(session.opened);
  const unplaced = transactions.slice(confirmed);
  const wanted = new Set(withoutUndone(unplaced));
  const waiting = unplaced.map(told => {
    const made = wanted.has(told) ? told : nothingDone;
    const { now, keepsBoth } = transactionNow(session, made, merging);
    return { told, made, now: makeAgain(session, now) ?? nothingDone, keepsBoth };
  });
  const now = waiting.map(one => one.now);
  session.unconfirmed = { before: changed, transactions: now, confirmed: 0 };
  return waiting;
}

function transactionNow(
  { opened }: SlidesSession,
  made: SharedTransaction,
  merging?: Merging,
): { now: SharedTransaction; keepsBoth?: boolean } {
  const all = made.ops.flatMap((op, i) => asOfNow(opened, op, made.found[i] ?? [], merging) ?? []);
  if (all.length < made.ops.length) return { now: nothingDone };
  const ops = all.flatMap(({ op }) => op ?? []);
  const now = { ...made, ops, found: ops.map(op => foundBy(opened, op)) };
  return { now, keepsBoth: all.some(({ keepsBoth }) => keepsBoth) };
}

/** Gives it with what its ops have chosen now; nothing when it does not apply any more. */
function makeAgain(
  session: SlidesSession,
  transaction: SharedTransaction,
): SharedTransaction | undefined {
  const { ops, created } = transaction;
  const { records = [] } = applyOps(session.opened, { ops });
  const elements = session.opened.deck.slides.flatMap(slide => slide.elements);
  for (const [i, id] of records.flatMap(record => record.created ?? []).entries()) {
    const element = elements.find(one => one.id === id);
    // The page may have it selected.
    if (element) element.id = created[i] ?? id;
  }
  tidyAfter(session, records);
  return records.length > 0 ? { ...transaction, ops: records.map(({ op }) => op) } : undefined;
}

const saysSomething = ({ ops }: SharedTransaction) =>
  ops.some(({ op }) =>
    /^(add|insert|paste|replace|duplicate|setText$|setTableCells?$|setNotes)/.test(op),
  );

async function keepCopy(session: SlidesSession, deck: DeckSnapshot): Promise<string> {
  const bytes = await bytesOf(session, deck);
  return writeUnique(await resolveDefaultSaveDir(), basename(session.path), bytes);
}

function bytesOf({ opened }: SlidesSession, deck: DeckSnapshot, edit = () => {}) {
  const now = takeDeckSnapshot(opened);
  try {
    restoreDeckSnapshot(opened, deck);
    edit();
    return serializeDeck(opened);
  } finally {
    restoreDeckSnapshot(opened, now);
  }
}

/** The latest copy that was kept because a text was deleted in which the user was typing. */
const typedAway = new WeakMap<
  SlidesSession,
  { path: string; deck: DeckSnapshot; place: TypedIn }
>();

/** To be called when the user begins to type: it is not for a copy that was kept before. */
export const leaveCopy = (session: SlidesSession): void => void typedAway.delete(session);

/** Puts what was typed there until the page knew of it into that copy. */
export async function keepTyped(
  session: SlidesSession,
  typed: readonly EditParagraph[] | string,
): Promise<boolean> {
  const away = typedAway.get(session);
  if (!away) return false;
  const { opened } = session;
  const bytes = await bytesOf(session, away.deck, () => {
    const op = typedThere(opened, away.place, typed);
    if (op) applyOps(opened, { ops: [op] });
  });
  await writeFileAtomic(away.path, bytes);
  return true;
}
