/** Takes the ops that were applied here to the room, and those of the others to the host. */
import type { RoomTicket } from "../../../../bridge/records/cowork.ts";
import type { RoomCommit } from "../../../../bridge/records/cowork-room.ts";
import type { Cowork, RoomStart, SharedWork } from "../../common/cowork/index.ts";
import { jsonBytes, MAX_CONTENT_BYTES } from "../../common/cowork/room-client.ts";
import { errorOf, filled, notices, textsOf, worded } from "../../common/index.ts";
import { change, inTurn } from "../deck/changes.ts";
import { sendDraft } from "../deck/draft.ts";
import { deck } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { isMark, markOf, opsOf, type Step, stepOf, stepsAfter } from "./steps.ts";

const texts = textsOf({
  notOnDrive: ["tệp cần được lưu trên Drive trước.", "the file has to be on Drive first."],
  otherCopy: [
    "bản bạn đang mở khác bản của mọi người. Hãy nhờ họ lưu, rồi đóng tệp này và mở lại từ Drive.",
    "your copy differs from the others'. Ask them to save, then close this file and open it again from Drive.",
  ],
  notApplied: [
    "Một thay đổi của {name} không áp dụng được ở đây, nên hai bản có thể đã khác nhau.",
    "A change by {name} does not apply here, so your copies may differ now.",
  ],
});

class SharedDeck implements SharedWork {
  /** Confirmed, since the room's present meeting began. */
  #history: Step[] = [];
  #pending: Step[] = [];
  /** Own steps that were applied here before steps which the room has put first. */
  readonly #overtaken = new WeakSet<Step>();

  add(step: Step): void {
    this.#pending.push(step);
  }

  async begin({ base, log, isFirst }: RoomStart): Promise<void> {
    await sendDraft();
    const own = await inTurn(() => {
      // The mark holds all that was done so far.
      this.#pending = [];
      return markOf(deck.now.slides);
    });
    if (isFirst) {
      this.#history = [];
      this.#pending.unshift(own);
      return;
    }
    this.#history = [...(Array.isArray(base) ? base : []), ...log.flatMap(({ steps }) => steps)];
    const lacking = stepsAfter(this.#history, own);
    if (!lacking) throw worded(texts.otherCopy);
    if (!(await apply(lacking))) throw worded(texts.otherCopy);
  }

  async receive({ steps, nguoi = "" }: RoomCommit, isOwn: boolean): Promise<void> {
    this.#history.push(...(steps as Step[]));
    if (isOwn) {
      // Where two have set the same thing at once, the later in the room's order wins everywhere.
      const confirmed = this.#pending.splice(0, steps.length);
      if (confirmed.some(step => this.#overtaken.has(step)))
        await apply([...confirmed, ...this.#pending].filter(onlySets));
      return;
    }
    if (!(await apply(steps as Step[]))) notices.problem(filled(texts.notApplied, nguoi));
    // A mark would now stand behind steps that its deck did not have.
    this.#pending = this.#pending.filter(step => !isMark(step));
    for (const step of this.#pending) this.#overtaken.add(step);
  }

  unconfirmed(): readonly Step[] {
    return this.#pending;
  }

  /** As far back as a message holds. */
  base(): Step[] {
    let room = MAX_CONTENT_BYTES;
    const tooEarly = this.#history.findLastIndex(step => {
      room -= jsonBytes(step) + 1;
      return room < 1;
    });
    this.#history = this.#history.slice(tooEarly + 1);
    return this.#history;
  }
}

/** It can be applied twice. */
const onlySets = (step: Step) => opsOf(step).every(({ op }) => op.startsWith("set"));

/** False when one of them was refused. */
async function apply(steps: readonly Step[]): Promise<boolean> {
  const transactions = steps.filter(step => !isMark(step)).map(opsOf);
  let isWhole = true;
  await change(async () => {
    for (const ops of transactions) if (!(await tavri.cowork.apply(ops))?.applied) isWhole = false;
    return transactions.length > 0 && tavri.deck.scenes();
  });
  return isWhole;
}

let visit: { readonly work: SharedDeck; room?: Cowork["room"] } | undefined;

/** What `useCowork` needs of the deck. */
export const deckRoom = {
  work(): SharedWork {
    visit = { work: new SharedDeck() };
    return visit.work;
  },
  async ticket(): Promise<RoomTicket> {
    const session = await tavri.cowork.session();
    if (!session.ok) throw errorOf(session);
    if (!session.url) throw worded(texts.notOnDrive);
    return { ...session, port: 0 };
  },
};

/** For as long as the page is in a room; gives the function that ends it. */
export function relayOps(room: Cowork["room"]): () => void {
  if (visit) visit.room = room;
  deck.set({ isShared: true });
  tavri.cowork.setInRoom(true);
  const stop = tavri.cowork.onOps(ops => send(stepOf(ops)));
  return () => {
    stop();
    tavri.cowork.setInRoom(false);
    deck.set({ isShared: false });
  };
}

/** Before a save: tells the room how the deck looks that newcomers will get from Drive. */
export async function markSave(): Promise<void> {
  if (!deck.now.isShared) return;
  await sendDraft();
  await inTurn(async () => send(await markOf(deck.now.slides)));
}

function send(step: Step): void {
  visit?.work.add(step);
  visit?.room?.flush();
}
