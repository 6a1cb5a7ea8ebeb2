/**
 * What the file of a deck has that its room may lack: the words of whoever has written far from it, saved and closed. When
 * she is there again they are made anew, on what the others have made of the deck meanwhile.
 */
import type {
  EarlierSteps,
  MadeRoom,
  OthersDeck,
  TypedIn,
} from "../../../bridge/records/slides.ts";
import { attempt } from "../../common/attempt.ts";
import { jsonWithBytes, parsedWithBytes } from "../../common/json-bytes.ts";
import { defined } from "../../common/values.ts";
import type { EditOp } from "../../deck/ops/index.ts";
import type { OpenedDeck } from "../../deck/reader/index.ts";
import { takeDeckSnapshot } from "../../deck/writers/index.ts";
import { keepSteps, othersVersion, stepsAhead } from "../../work/drive/steps-ahead.ts";
import { openForeignDeck } from "../worker/foreign-deck.ts";
import { applyOfPeer, followMaster } from "./apply.ts";
import { earlierSteps, mayHaveRoom, shownIn } from "./before-room.ts";
import { scheduleDeckBroadcast } from "./notices.ts";
import { inRoomOrder, withoutUndone } from "./room-order.ts";
import { noSteps } from "./room-steps.ts";
import {
  type Ahead,
  markChanged,
  nothingAhead,
  type SlidesSession,
  stepsAheadOfRoom,
} from "./session.ts";
import { writtenAtOnce } from "./written-at-once.ts";

/** For a deck that is opened from a file with this content. */
export async function aheadInFile(path: string, sha256 = ""): Promise<Ahead | undefined> {
  const found = await stepsAhead(path, sha256);
  const steps = found && attempt(() => parsedWithBytes(found.steps));
  return steps && { steps, base: found.base };
}

/** Those whose file has a note of steps that the room lacks. */
const noted = new WeakSet<SlidesSession>();

/** To be called when a deck is about to be written. What it gives notes beside the file how that came about. */
export function stepsWritten(session: SlidesSession): () => Promise<void> {
  const { ahead } = session;
  const steps = stepsAheadOfRoom(session);
  return async () => {
    if (!ahead || !mayHaveRoom(session)) return;
    await note(session, { steps, base: ahead.base });
    // The room may have taken them meanwhile.
    noteConfirmed(session);
  };
}

async function note(session: SlidesSession, { steps, base }: Ahead): Promise<void> {
  const { path, guard, ahead } = session;
  const { hash = "" } = guard.stampOf(path) ?? {};
  const kept = {
    base,
    // Written only where the file has a room: they may hold films. Another run gives its own names to what they make.
    get steps() {
      return jsonWithBytes(steps.map(step => ({ ...step, created: [] })));
    },
  };
  // Without a note the file is kept as it is, as on a full disk.
  const began = await keepSteps(path, hash, kept).catch(() => base);
  if (session.ahead === ahead && ahead) session.ahead = { ...ahead, base: began };
  if (steps.length) noted.add(session);
  else noted.delete(session);
}

/** To be called when the room has put something that was done here in its place. */
export function noteConfirmed(session: SlidesSession): void {
  if (noted.has(session) && !stepsAheadOfRoom(session).length) void note(session, nothingAhead);
}

const met = new WeakMap<SlidesSession, { opened: OpenedDeck; version: number }>();

/** Null while Drive does not tell. */
export async function othersDeck(session: SlidesSession): Promise<OthersDeck | null> {
  try {
    const { isBehind, version, lend } = await othersVersion(session.path, session.ahead?.base);
    if (!session.ahead) return { isBehind };
    const opened = await lend(openForeignDeck);
    met.set(session, { opened, version });
    return { isBehind, shown: await shownIn(session, takeDeckSnapshot(opened)) };
  } catch (error) {
    console.warn("[slides] the others' deck cannot be had:", error);
    return null;
  }
}

/**
 * Goes on with the deck that `othersDeck` has found. `known`: the numbers of ops that the room has; `later`: the
 * transactions that it has made since. All of them come first: a place that is missing there may be one that they make.
 */
export async function takeOthersDeck(
  session: SlidesSession,
  known: readonly number[],
  later: readonly (readonly EditOp[])[],
  typedIn?: TypedIn,
): Promise<(EarlierSteps & Pick<MadeRoom, "kept" | "keepsBoth">) | null> {
  const others = met.get(session);
  if (!others) return null;
  met.delete(session);
  const isKnown = new Set<unknown>(known);
  const steps = stepsAheadOfRoom(session).filter(
    ({ ops }) => !ops.some(({ firstNumber }) => isKnown.has(firstNumber)),
  );
  const transactions = writtenAtOnce(withoutUndone(steps));
  session.unconfirmed = { before: takeDeckSnapshot(session.opened), transactions, confirmed: 0 };
  const change = () => {
    session.opened = others.opened;
    for (const ops of later) applyOfPeer(session, ops);
  };
  const making = inRoomOrder(session, change, typedIn, "lines");
  // Whatever was there before lacks the others' words.
  const past = { undoStack: [], redoStack: [], roomSteps: noSteps, madeBy: new WeakMap() };
  Object.assign(session, past, { ahead: { steps: [], base: others.version } });
  const { kept, keepsBoth } = await making;
  markChanged(session);
  followMaster(session);
  scheduleDeckBroadcast(session);
  return defined({ ...(await earlierSteps(session)), kept, keepsBoth });
}
