/** Takes the ops that were applied here to the room, and those of the others to the host. */
import type { RoomTicket } from "../../../../bridge/records/cowork.ts";
import type { RoomCommit } from "../../../../bridge/records/cowork-room.ts";
import type { EarlierSteps, MadeRoom } from "../../../../bridge/records/slides.ts";
import type { Cowork, RoomStart, SharedWork } from "../../common/cowork/index.ts";
import { jsonBytes, MAX_CONTENT_BYTES } from "../../common/cowork/room-client.ts";
import { errorOf, filled, notices, textsOf, worded } from "../../common/index.ts";
import { change, inTurn, refresh } from "../deck/changes.ts";
import { sendDraft, typedIn } from "../deck/draft.ts";
import { deck } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { notUndone } from "./not-undone.ts";
import {
  isBeginning,
  isMark,
  isOfSameDeck,
  isSame,
  type Mark,
  markOf,
  opsOf,
  readStep,
  type Step,
  stepOf,
  stepsAfter,
  stepsSince,
} from "./steps.ts";

const texts = textsOf({
  notOnDrive: ["tệp cần được lưu trên Drive trước.", "the file has to be on Drive first."],
  otherCopy: [
    "bản bạn đang mở khác bản của mọi người. Hãy nhờ họ lưu, rồi đóng tệp này và mở lại từ Drive.",
    "your copy differs from the others'. Ask them to save, then close this file and open it again from Drive.",
  ],
  copyKept: [
    "Chỗ bạn vừa viết đã bị người khác xoá. Bản còn đủ phần của bạn nằm ở {path}",
    "Somebody has deleted the place where you were writing. The deck with all that you wrote is in {path}",
  ],
  bothKept: [
    "Bạn và người khác đã sửa cùng một chỗ khi mỗi người làm riêng. Phần của cả hai đều được giữ, nên có chỗ đứng hai lần, hoặc chỗ bạn đã xoá vẫn còn.",
    "You and others changed the same place while apart. All of it is kept, so something stands twice, or is still there though you deleted it.",
  ],
  notInFile: [
    "Lần soạn chung trước có phần chưa ai lưu, và không ghép được vào tệp này. Hãy nhờ những người đã soạn lưu bản của họ.",
    "Nobody has saved the end of your last meeting, and it does not fit this file. Ask those who were there to save their copies.",
  ],
  notApplied: [
    "Một thay đổi của {name} không áp dụng được ở đây, nên hai bản có thể đã khác nhau.",
    "A change by {name} does not apply here, so your copies may differ now.",
  ],
});

const tellOfCopy = (path: string) =>
  notices.lasting({ kind: "problem", text: filled(texts.copyKept, path) });

interface Met {
  readonly hasAll: boolean;
  readonly begun: "joined" | undefined;
}

class SharedDeck implements SharedWork {
  /** Confirmed, since the room's present meeting began. */
  #history: Step[] = [];
  #pending: Step[] = [];
  /** What is pending was done far from the others: no line of theirs and hers becomes one. */
  #isApart = false;
  /** The deck is that of the room, and what is pending. */
  #isShared = false;
  /** The deck's revision when its user left, if the room had all of it. */
  #left: number | undefined;
  /** Its user has stepped out, and her deck has all that the room had then. */
  #isAhead = false;

  /** The file of the deck may hold what the room has never heard of. */
  #isAheadInFile = false;
  /** Gives whether the deck was as its user left it when she went in. */
  #entry: Promise<boolean> | undefined;

  add(step: Step): void {
    this.#pending.push(step);
  }

  /**
   * What was done since the file was opened, and all from now on, is for the room, also while that is away: it is pending
   * behind the mark of the deck that the file held.
   */
  enter(): Promise<boolean> {
    this.#entry = inTurn(async () => {
      if (this.#isShared) await tavri.cowork.confirmed();
      const earlier = await tavri.cowork.earlier();
      this.#isAheadInFile = earlier.isAhead;
      await this.#wait(earlier);
      return this.#left === deck.now.revision;
    });
    return this.#entry;
  }

  async #wait({ steps, states }: EarlierSteps): Promise<void> {
    this.#pending = steps.map(stepOf);
    for (const state of states.toReversed())
      this.#pending.splice(state.behind, 0, await markOf(state));
    if (!states.length) this.#pending = [await markOfDeck()];
  }

  leave(): void {
    const isInRoom = this.#isShared && !this.#pending.length;
    this.#isShared = false;
    void inTurn(async () => {
      await tavri.cowork.confirmed();
      this.#left = isInRoom ? deck.now.revision : undefined;
    });
  }

  stepOut(): void {
    this.#isAhead = this.#isShared;
  }

  async begin(start: RoomStart): Promise<"later" | "joined" | undefined> {
    const { base, log, isFirst, isSaved, isReplaced } = start;
    await sendDraft();
    const history = [
      ...(Array.isArray(base) ? base : []),
      ...log.flatMap(({ steps }) => steps),
    ].map(readStep);
    const missed = stepsSince(history, this.#history);
    if (this.#isShared && missed) {
      for (const step of missed) await this.#take([step], isSame(step, this.#pending[0]), true);
      return undefined;
    }
    const isAsLeft = await (this.#entry ?? this.enter());
    this.#entry = undefined;
    // Nobody has written since: the room goes on with her deck, whatever was done to it outside.
    const isAhead = this.#isAhead && isFirst && missed?.length === 0;
    this.#isAhead = false;
    if (isAhead)
      await inTurn(async () => {
        this.#pending = [await markOfDeck()];
        await tavri.cowork.confirmed();
      });
    this.#history = history;
    const since = isAsLeft && !missed?.some(isBeginning) ? missed : undefined;
    const isKnown = !this.#isAheadInFile && this.#latestKnown() >= 0;
    const isPlaced = since || isAhead || isReplaced || isKnown;
    const met = isPlaced ? undefined : await this.#meetOthers(start);
    if (met === "later") return met;
    const own = await this.#startAt(met?.hasAll ? 0 : Math.max(this.#latestKnown(), 0));
    const later = met?.hasAll ? [] : (stepsAfter(history, own) ?? since);
    // An earlier deck that was put back lacks nothing of what came after it.
    const hasGivenUp = isAhead || (isReplaced && later?.some(step => !isMark(step)));
    const lacking = hasGivenUp ? undefined : later;
    if (!lacking && !isFirst) this.#refuse();
    this.#isShared = true;
    if (lacking) {
      this.#isApart = true;
      await this.#takeOthers(lacking);
      return met?.begun;
    }
    // Nobody is there, and the file has gone on since they left.
    if (this.#history.length && !isSaved && !isAhead) notices.problem(texts.notInFile);
    const beginning = { ...own, isAnew: true } as const;
    // At once also for a guest who gets the room's base before this step.
    this.#history = [beginning];
    this.#pending.unshift(beginning);
    return met?.begun;
  }

  /** The place of the latest deck among what is pending that the room has had. */
  #latestKnown(): number {
    return this.#pending.findLastIndex(step => isMark(step) && stepsAfter(this.#history, step));
  }

  /**
   * The room has never had this deck, which may be an old one with what was written far from the others. Then the page
   * goes on with theirs, and with that. "later": Drive does not tell now. `hasAll`: the room has nothing more.
   */
  async #meetOthers({ isFirst, isNewest }: RoomStart): Promise<"later" | Met | undefined> {
    if (isFirst && !this.#isAheadInFile && (await isNewest())) return undefined;
    const wasSaved = !deck.now.isDirty;
    const others = await tavri.cowork.othersDeck();
    if (!others) return "later";
    const { isBehind, shown } = others;
    const later = shown && stepsAfter(this.#history, await markOf(shown));
    if (!later && isFirst && !isBehind) return undefined;
    if (!shown || !(later || isFirst)) this.#refuse();
    const made = (later ?? []).map(opsOf).filter(ops => ops.length > 0);
    const numbers = this.#history.flatMap(opsOf).flatMap(({ firstNumber }) => firstNumber ?? []);
    void sendDraft();
    await inTurn(async () => {
      const taken = await tavri.cowork.takeOthersDeck(numbers as number[], made, typedIn());
      if (!taken) return;
      if (taken.keepsBoth) notices.lasting({ kind: "note", text: texts.bothKept });
      if (taken.kept) tellOfCopy(taken.kept);
      await this.#wait(taken);
    });
    void change(scenesInView);
    const hasMore = this.#pending.some(step => !isMark(step));
    return { hasAll: later !== undefined, begun: wasSaved && hasMore ? "joined" : undefined };
  }

  /** Takes what is pending up to a mark for what the room has, and gives the mark. */
  async #startAt(place: number): Promise<Mark> {
    const before = this.#pending.splice(0, place + 1);
    await tavri.cowork.confirmed(before.filter(step => !isMark(step)).length);
    return before.at(-1) as Mark;
  }

  async receive(commits: readonly RoomCommit[], own: string, isMissed: boolean): Promise<void> {
    for (const { steps, cid, nguoi } of commits)
      await this.#take(steps.map(readStep), cid === own, isMissed, nguoi);
  }

  async #take(
    steps: readonly Step[],
    isOwn: boolean,
    isMissed: boolean,
    author?: string,
  ): Promise<void> {
    this.#history.push(...steps);
    if (isMissed) this.#isApart = true;
    if (isOwn) {
      this.#pending.splice(0, steps.length);
      this.#isApart &&= this.#pending.length > 0;
      await tavri.cowork.confirmed(steps.filter(step => !isMark(step)).length);
      return;
    }
    for (const step of steps) {
      // Whoever came while this page was away has begun with another deck. While it is there, nobody can.
      if (isMissed && isBeginning(step) && !isOfSameDeck(step, await inTurn(markOfDeck)))
        this.#refuse();
    }
    await this.#takeOthers(steps, author);
  }

  async #takeOthers(steps: readonly Step[], author?: string): Promise<void> {
    if (!steps.length) return;
    await this.#apply(steps, author);
    // A mark would now stand behind steps that its deck did not have.
    this.#pending = this.#pending.filter(step => !isMark(step));
    this.#isApart &&= this.#pending.length > 0;
  }

  /** Has the host make the changes of others, and tells what became of them. */
  async #apply(steps: readonly Step[], author = ""): Promise<void> {
    const transactions = steps.map(opsOf).filter(ops => ops.length > 0);
    if (!transactions.length) return;
    // Going back there would take these changes away.
    deck.set({ beforeAgent: undefined });
    // What was typed so far takes part in it. The typing may end before its turn.
    const typed = typedIn();
    void sendDraft();
    const applied = inTurn(async () => {
      const place = typedIn() ?? typed;
      let keepsBoth = false;
      for (const ops of transactions) {
        const reply = await tavri.cowork.apply(ops, place, this.#isApart);
        if (reply?.notUndone) notices.note(notUndone[reply.notUndone]);
        if (reply?.kept) tellOfCopy(reply.kept);
        // One that is numbered is refused by all alike: what it was about is gone.
        else if (!reply?.applied && !ops.every(({ firstNumber }) => firstNumber))
          notices.problem(filled(texts.notApplied, author));
        this.#remake(reply?.remade ?? []);
        keepsBoth ||= reply?.keepsBoth === true;
      }
      if (keepsBoth) notices.lasting({ kind: "note", text: texts.bothKept });
    });
    // Right behind it, and not awaited: who is slow to draw would never come before somebody who types on and on.
    void change(scenesInView);
    await applied;
  }

  /** The room takes a step only as it is made on all that it has. */
  #remake(remade: NonNullable<MadeRoom["remade"]>): void {
    const places = [...this.#pending.keys()].filter(i => !isMark(this.#pending[i]));
    for (const { at, ops } of remade) this.#pending[places[at] ?? -1] = stepOf(ops);
  }

  #refuse(): never {
    this.#isShared = false;
    throw worded(texts.otherCopy);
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

/** Of the slides, or in the master view of the part that is shown there. */
async function scenesInView() {
  const { masters, masterIndex } = deck.now;
  const part = masters?.[masterIndex];
  return part ? tavri.master.open(part.partPath) : tavri.deck.scenes();
}

async function markOfDeck() {
  const { slides } = deck.now;
  return markOf({ slides, ...(await tavri.cowork.telling()) });
}

let visit: { readonly work: SharedDeck; room?: Cowork["room"]; end?(): void } | undefined;

/** What `useCowork` needs of the deck. */
export const deckRoom = {
  work(): SharedWork {
    visit = { work: visit?.work ?? new SharedDeck() };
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
  void visit?.work.enter();
  const stop = tavri.cowork.onOps(ops => send(stepOf(ops.map(({ op }) => op))));
  let hasEnded = false;
  const end = () => {
    if (hasEnded) return;
    hasEnded = true;
    stop();
    visit?.work.leave();
    tavri.cowork.setInRoom(false);
    deck.set({ isShared: false });
  };
  if (visit) visit.end = end;
  return end;
}

/** Whether nobody else is there who would have to be told of a change. */
export const isAlone = (): boolean => !deck.now.isShared || visit?.room?.isAlone === true;

/**
 * To be called before a change that no op describes: whoever is alone in the room makes it outside, and is there again
 * when the deck is saved. False while others are there, who would not get it.
 */
export function stepOut(): boolean {
  if (!deck.now.isShared) return true;
  if (!visit?.room?.isAlone) return false;
  visit.work.stepOut();
  visit.room.stepOut();
  visit.end?.();
  return true;
}

/** Before a save: tells the room how the deck looks that newcomers will get from Drive. */
export async function markSave(): Promise<void> {
  if (!deck.now.isShared) return;
  await sendDraft();
  await inTurn(async () => send(await markOfDeck()));
}

/** Somebody else has saved all of the deck. */
export async function takeAsSaved(): Promise<void> {
  await inTurn(async () => {
    await tavri.cowork.savedByOthers();
    await refresh();
  });
}

function send(step: Step): void {
  visit?.work.add(step);
  visit?.room?.flush();
}
