import type { RoomTicket } from "../../../../bridge/records/cowork.ts";
import type {
  BlockRange,
  RoomCommit,
  RoomInit,
  RoomServerMessage,
} from "../../../../bridge/records/cowork-room.ts";
import { type FailureCode, worded } from "../../../../main/common/failures.ts";
import {
  filesBefore,
  filesWithAll,
  markOfBeginning,
  markOfSave,
  type RoomSaves,
  type SaveMark,
  savesAfter,
  savesOf,
  withoutSaveMarks,
  withoutSaves,
  withSaves,
} from "../../../../main/common/room-saves.ts";
import type { RoomClientMessage } from "../../../../main/work/cowork/room/protocol.ts";
import { CALL_EVERY_MS, type Person, Presence } from "./presence.ts";
import type { SharedWork } from "./shared-work.ts";

const MAX_STEPS = 1000;
/** A room cuts the line on a frame over 16 MiB; the message needs a little around its content. */
export const MAX_CONTENT_BYTES = 16 * 1024 ** 2 - 1024;
/** Another text has taken the place of the one that a page knows. */
const isReplacement = ({ cid }: RoomCommit) => cid === "";
const isRefusal = (error: unknown) => (error as { code?: FailureCode }).code === "MAY_NOT_WRITE";
const RETRY_MS = [200, 1000, 3000];
/** How long to wait before the next attempt. `failures`: of those before the last. */
export const retryAfter = (failures: number): number => RETRY_MS[failures] ?? 10_000;
/** A dead line may take minutes to close. */
const LATE_AFTER_MS = 2 * CALL_EVERY_MS;
/** Whoever has had no answer for so much longer than before has not seen what the others were writing. */
const APART_AFTER_MS = 1000;

/** "away": the line is broken or silent, and the client keeps trying. */
export type RoomState = "outside" | "joining" | "inside" | "away";

export interface RoomClientOptions {
  /** The others meet the user there: the client tries until it is in their room, and goes into no other. */
  readonly isAwaited?: boolean;
  readonly work: SharedWork;
  /** Asked before every attempt: a room's token ends with its server's run. */
  ticket(): Promise<RoomTicket>;
  /** Whether the page's file is the newest one, and took the place of one of these, named by SHA-256. */
  hasReplaced(files: string[]): Promise<boolean>;
  /** Whether the page's file is the newest one. */
  isNewest(): Promise<boolean>;
  changed(state: RoomState, people: readonly Person[]): void;
  /** What only the page's own file had is in the document of all now: a file should have all of it again. */
  joined(): void;
  /** The visit is over against the user's will. */
  failed(error: unknown): void;
}

/** Why a visit ended, where the page has words of its own for it. */
export class RoomFailure extends Error {
  declare readonly message: "unreachable" | "tooLarge";
}

/** The gateway checks a member's right at the door alone. */
const ASK_AGAIN_MS = 12 * CALL_EVERY_MS;

/** How much of a frame a value takes. */
export const jsonBytes = (value: unknown): number => new Blob([JSON.stringify(value)]).size;

/** One visit to a room: keeps a document in step with the others', also across a broken line. */
export class RoomClient {
  /** Marks this page's commits. */
  readonly cid = crypto.randomUUID();
  readonly #options: RoomClientOptions;
  readonly #presence = new Presence();
  readonly #calling = setInterval(() => this.#callOut(), CALL_EVERY_MS);
  readonly #asking = setInterval(() => this.#askAgain(), ASK_AGAIN_MS);
  #state: RoomState = "joining";
  #socket: WebSocket | undefined;
  #ticket: RoomTicket | undefined;
  #version = 0;
  /** When the call or the steps were sent that have no answer yet. */
  #sentAt: number | undefined;
  /** The room's quickest answer: a line may be slow without faltering. */
  #quickestMs = 0;
  /** How many of the page's steps the room has to take until it has all that was written apart from the others. */
  #apart = 0;
  /** Of saves that the room has not been told of. */
  #marks: SaveMark[] = [];
  #saves: RoomSaves = { lastEdit: 0, files: [] };
  /** The room's text is this page's, which nobody could read before. */
  #hasBegunAnew = false;
  /** As soon as the room has all that the page's own file had: only then does a save count as one of everything. */
  #isToSave = false;
  #selection: BlockRange = { tu: 0, den: 0 };
  #hasSteppedOut = false;
  #failures = 0;
  #turn = Promise.resolve();

  constructor(options: RoomClientOptions) {
    this.#options = options;
    void this.#connect();
  }

  /** To be called whenever the document has new unconfirmed steps. Resolves when they are on their way. */
  flush(): Promise<void> {
    return this.#inTurn(() => {});
  }

  /** Only pages of this application reach the room. */
  get isOnThisComputer(): boolean {
    return this.#ticket !== undefined && !this.#ticket.url;
  }

  /** The version that a save which begins now holds at the least. */
  get version(): number {
    return this.#version;
  }

  /** Tells the room which file now holds its document. */
  noteSave(saved: string, upTo: number): Promise<void> {
    this.#marks.push(markOfSave(saved, upTo));
    return this.flush();
  }

  /** The room has confirmed all that the page shows. */
  get hasAll(): boolean {
    return this.#state === "inside" && this.#options.work.unconfirmed().length === 0;
  }

  /** The files that hold all that the page shows, whoever has saved them. */
  get filesWithAll(): string[] {
    return this.hasAll ? filesWithAll(this.#saves) : [];
  }

  /** Tells the others where the user is. */
  select(selection: BlockRange): void {
    this.#selection = selection;
    if (this.#state === "inside") this.#say({ t: "hien-dien", selection });
  }

  /** Nobody else has been heard, and the room has all that was sent. */
  get isAlone(): boolean {
    const { people } = this.#presence;
    return this.#state === "inside" && !people.length && this.#sentAt === undefined;
  }

  /** Until her next save, and for what the others could not be told: only who is alone leaves so. False for all others. */
  stepOut(): boolean {
    if (!this.isAlone) return false;
    this.#hasSteppedOut = true;
    this.leave();
    return true;
  }

  get hasSteppedOut(): boolean {
    return this.#hasSteppedOut;
  }

  leave(): void {
    this.#say({ t: "hien-dien" });
    clearInterval(this.#calling);
    clearInterval(this.#asking);
    this.#socket?.close();
    this.#become("outside");
  }

  async #connect(): Promise<void> {
    if (this.#state === "outside") return;
    try {
      const ticket = await this.#options.ticket();
      // While the gateway is away the ticket leads to a room on this computer, where nobody else is.
      const isElsewhere = this.#ticket
        ? ticket.phong !== this.#ticket.phong
        : this.#options.isAwaited && !ticket.url;
      if (isElsewhere) throw new RoomFailure("unreachable");
      this.#inTurn(() => this.#open(ticket));
    } catch (error) {
      this.#inTurn(() => this.#retry(error));
    }
  }

  #open(ticket: RoomTicket): void {
    const socket = new WebSocket(ticket.url ?? `ws://127.0.0.1:${ticket.port}`);
    this.#socket = socket;
    this.#ticket = ticket;
    socket.onopen = () => this.#enter();
    socket.onmessage = ({ data }) => this.#inTurn(() => this.#hear(JSON.parse(data)));
    socket.onclose = () => this.#inTurn(() => this.#retry(new RoomFailure("unreachable")));
  }

  /** Whoever may no longer write to the file leaves: the others would go on getting what she types. */
  async #askAgain(): Promise<void> {
    if (this.#state !== "inside" || !this.#ticket?.url) return;
    await this.#options.ticket().catch(error => {
      if (isRefusal(error)) void this.#inTurn(() => Promise.reject(error));
    });
  }

  #retry(error: unknown): void {
    const isOver = this.#state === "joining" && !this.#options.isAwaited;
    if (isRefusal(error) || isOver) throw error;
    this.#become("away");
    setTimeout(() => this.#connect(), retryAfter(this.#failures++));
  }

  #enter(): void {
    const { phong = "", token = "" } = this.#ticket ?? {};
    this.#sentAt = Date.now();
    this.#say({ t: "vao", phong, token, tu: this.#version, cid: this.cid });
  }

  async #hear(message: RoomServerMessage): Promise<void> {
    switch (message.t) {
      case "init":
        return this.#begin(message);
      case "commit":
        // Those that come before the welcome are part of it.
        if (this.#state !== "inside") return;
        if (isReplacement(message) && !this.#hasBegunAnew) return this.#startOver();
        if (this.#waitedMs > this.#quickestMs + APART_AFTER_MS) this.#apart = Infinity;
        return this.#receive([message], this.#apart > 0 && message.cid !== this.cid);
      case "nack":
        this.#sentAt = undefined;
        return;
      case "can-base":
        return this.#giveBase();
      case "hien-dien":
        if (this.#presence.hear(message.ten, message.selection)) this.select(this.#selection);
        return this.#become(this.#state);
      case "loi":
        if (!message.msg.startsWith("version lạc")) throw worded(message.msg);
        this.#version = 0;
        return this.#enter();
    }
  }

  async #begin({ base, baseTai, log, version, vai, datLai }: RoomInit): Promise<void> {
    this.#quickestMs = this.#waitedMs;
    const isReturning = this.#version > 0 && !datLai;
    if (isReturning && log.some(isReplacement)) return this.#startOver();
    if (isReturning) {
      this.#apart = Infinity;
      await this.#receive(log, true);
      // What was saved far from the room lacks what the others have written.
      this.#isToSave ||= this.#marks.some(({ upTo }) => upTo < this.#saves.lastEdit);
    } else {
      this.#saves = savesOf(base, baseTai, log);
      const isFirst = vai === "chu";
      const saved = filesWithAll(this.#saves);
      let isNewest: Promise<boolean> | undefined;
      const begun = await this.#options.work.begin({
        base: withoutSaves(base),
        baseTai,
        log: log.map(withoutSaveMarks),
        version,
        cid: this.cid,
        isFirst,
        files: filesBefore(this.#saves),
        isSaved: saved.length > 0,
        isReplaced: isFirst && saved.length > 0 && (await this.#options.hasReplaced(saved)),
        isAnew: log.some(isReplacement),
        // Whoever types meanwhile begins again, and Drive may be slow.
        isNewest: () => (isNewest ??= this.#options.isNewest()),
      });
      if (begun === "later" || (begun === "unreadable" && !isFirst)) return this.#startOver();
      this.#hasBegunAnew = begun === "unreadable";
      if (begun === "anew" || this.#hasBegunAnew) this.#marks.push(markOfBeginning);
      this.#isToSave = begun === "joined" || begun === "anew";
    }
    if (this.#state === "outside") return;
    this.#version = version;
    this.#sentAt = undefined;
    this.#failures = 0;
    this.#become("inside");
    // Whoever comes while this page is away must not take another text for the room's.
    if (!isReturning && (base === null || this.#hasBegunAnew)) await this.#giveBase();
    this.#callOut();
  }

  /** Comes in again, as somebody who knows nothing of the room. */
  #startOver(): void {
    this.#version = 0;
    this.#socket?.close();
  }

  async #receive(commits: readonly RoomCommit[], isMissed: boolean): Promise<void> {
    const edits = commits.map(withoutSaveMarks).filter(({ steps }) => steps.length > 0);
    if (edits.length > 0) await this.#options.work.receive(edits, this.cid, isMissed);
    for (const commit of commits) {
      this.#version = commit.v;
      this.#saves = savesAfter(this.#saves, commit);
      if (commit.cid !== this.cid) continue;
      const { length } = withoutSaveMarks(commit).steps;
      this.#marks.splice(0, commit.steps.length - length);
      this.#apart -= length;
      this.#quickestMs = Math.min(this.#quickestMs, this.#waitedMs);
      this.#sentAt = undefined;
    }
    // A merge has made them anew.
    if (this.#apart > 0) this.#apart = this.#options.work.unconfirmed().length;
  }

  async #giveBase(): Promise<void> {
    // Whoever still waits for the document has none to give, and all who had it are gone.
    if (this.#state !== "inside") return this.#socket?.close();
    const doc = withSaves(await this.#options.work.base(), this.#saves);
    if (jsonBytes(doc) > MAX_CONTENT_BYTES) throw new RoomFailure("tooLarge");
    this.#say({ t: "base", doc, tai: this.#version });
  }

  #sendSteps(): void {
    if (this.#state !== "inside" || this.#sentAt !== undefined) return;
    const steps: unknown[] = [];
    let room = MAX_CONTENT_BYTES;
    for (const step of [...this.#options.work.unconfirmed(), ...this.#marks].slice(0, MAX_STEPS)) {
      room -= jsonBytes(step) + 1;
      if (room >= 0) steps.push(step);
      else if (steps.length) break;
      else throw new RoomFailure("tooLarge");
    }
    if (!steps.length) return;
    this.#sentAt = Date.now();
    this.#say({ t: "steps", base: this.#version, steps, cid: this.cid });
  }

  #callOut(): void {
    this.#presence.forgetSilent();
    this.select(this.#selection);
    this.#become(this.#state);
  }

  /** The document is never asked for its steps while it takes a commit. */
  #inTurn(work: () => unknown): Promise<void> {
    this.#turn = this.#turn.then(async () => {
      if (this.#state === "outside") return;
      try {
        await work();
        this.#sendSteps();
        this.#saveWhenTold();
      } catch (error) {
        this.leave();
        this.#options.failed(error);
      }
    });
    return this.#turn;
  }

  #saveWhenTold(): void {
    if (!this.#isToSave || this.#state !== "inside" || this.#sentAt !== undefined) return;
    this.#isToSave = false;
    this.#options.joined();
  }

  /** How long an answer has been due. */
  get #waitedMs(): number {
    return Date.now() - (this.#sentAt ?? Date.now());
  }

  #say(message: RoomClientMessage): void {
    if (this.#socket?.readyState === WebSocket.OPEN) this.#socket.send(JSON.stringify(message));
  }

  #become(state: RoomState): void {
    this.#state = state;
    const isLate = state === "inside" && this.#waitedMs > LATE_AFTER_MS;
    const shown = isLate ? "away" : state;
    this.#options.changed(shown, shown === "inside" ? this.#presence.people : []);
  }
}
