import type { WebSocket } from "ws";
import type { RoomCommit, RoomInit } from "../../../../bridge/records/cowork-room.ts";
import { roomLogFrom } from "../../../common/cowork-log.ts";
import { markOfBeginning } from "../../../common/room-saves.ts";
import type { RoomLog } from "../room-log.ts";
import { type Members, tell } from "./members.ts";
import type { Said } from "./protocol.ts";

/** The author of what the room itself says. No member can have this name. */
const ROOM = "";

type CatchUp = Pick<RoomInit, "base" | "baseTai" | "log" | "datLai">;
/** The part of "init" that is not about the document. */
type RoomState = Pick<RoomInit, "troLy" | "soLuong" | "vanDeMo" | "chatLichSu">;

/** The main branch of a room: the order of its commits, and what each joiner lacks. Refusals are thrown. */
export class SharedDocument {
  readonly #members: Members;
  readonly #snapshotEvery: number;
  readonly #roomState: () => RoomState;
  #stored: RoomLog | undefined;
  #history = { version: 0, logTu: 0, log: [] as RoomCommit[] };
  #base: { readonly doc: unknown; readonly tai: number } | undefined;
  /** Guests who wait for the host's document. */
  readonly #waiters = new Set<WebSocket>();
  /** Why the host has been asked for its document and has not answered yet. */
  #baseAskedFor: "guests" | "snapshot" | undefined;
  /** Who has come into the empty room and has changed nothing yet: she may be unable to read the base that is there. */
  #newcomer: WebSocket | undefined;
  #stepsSinceSnapshot = 0;

  constructor(members: Members, snapshotEvery: number, roomState: () => RoomState) {
    this.#members = members;
    this.#snapshotEvery = snapshotEvery;
    this.#roomState = roomState;
  }

  /** Goes on where the stored history ends, and stores from now on. */
  async load(stored: RoomLog): Promise<void> {
    // Without any commit the host's own document begins the room anew: an older snapshot is not its beginning.
    if (stored.version === 0) await stored.clear();
    const { snap, log } = stored.layNguon();
    const [first] = log;
    const logTu = snap?.tai ?? (first ? first.v - first.steps.length : 0);
    this.#history = { version: stored.version, logTu, log: [...log] };
    if (snap?.doc != null) this.#base = snap;
    this.#stored = stored;
  }

  /** Brings a member who holds version `tu` up to date, at once or when the host's document has come. */
  welcome(member: WebSocket, tu: number): void {
    const datLai = tu > this.#history.version;
    if (tu > 0 && !datLai) {
      const log = this.#logFrom(tu);
      if (!log) throw new Error("version lạc — vào lại bằng tu=0");
      this.#init(member, { base: null, baseTai: 0, log, datLai });
    } else if (this.#base || member === this.#members.host) {
      if (this.#members.size === 1) this.#newcomer = member;
      this.#init(member, { ...this.#fromBase(), datLai });
    } else {
      this.#waiters.add(member);
      if (this.#baseAskedFor !== "guests") this.#askForBase("guests");
    }
  }

  /** To be called when the member is out of the room. */
  depart(member: WebSocket, wasHost: boolean): void {
    this.#waiters.delete(member);
    const { host } = this.#members;
    if (!wasHost || !host) return;
    tell(host, { t: "vai", vai: "chu" });
    const reason = this.#base ? this.#baseAskedFor : "guests";
    if (reason) this.#askForBase(reason);
  }

  async commit(author: WebSocket, { base, steps, cid }: Said<"steps">): Promise<void> {
    const { version } = this.#history;
    if (base !== version) return tell(author, { t: "nack", hienTai: version });
    if (author === this.#newcomer) this.#newcomer = undefined;
    await this.#add({ cid, steps, nguoi: this.#members.nameOf(author) });
    if (!this.#stored) return;
    this.#stepsSinceSnapshot += steps.length;
    const isDue = this.#stepsSinceSnapshot >= this.#snapshotEvery;
    if (isDue && !this.#baseAskedFor) this.#askForBase("snapshot");
  }

  async #add(edits: Omit<RoomCommit, "v">): Promise<void> {
    const history = this.#history;
    history.version += edits.steps.length;
    const commit = { v: history.version, ...edits };
    history.log.push(commit);
    // Stored before it is told: after a kill, nobody holds a version whose number the room gives out again.
    await this.#stored?.append(commit).catch(warnOfLogFailure);
    this.#members.broadcast({ t: "commit", ...commit });
  }

  /** Only what somebody needs: a member could put any text in the place of what all the others have. */
  async takeBase(sender: WebSocket, { doc, tai }: Said<"base">): Promise<void> {
    if (sender !== this.#members.host) throw new Error("chỉ host đưa base");
    if (tai > this.#history.version) throw new Error("base vượt version phòng");
    // From such a base no joiner could reach the present; an older one would leave a hole in the stored log.
    if (doc == null || !this.#logFrom(tai) || tai < (this.#base?.tai ?? 0)) return;
    const isAnew = this.#base && !this.#baseAskedFor;
    if (isAnew && sender !== this.#newcomer) return;
    this.#newcomer = undefined;
    this.#base = { doc, tai };
    this.#baseAskedFor = undefined;
    this.#stepsSinceSnapshot = 0;
    const storing = this.#stored
      ?.snapshot(doc, tai)
      .catch(error => console.warn("[cowork] ghi snapshot lỗi:", error));
    if (isAnew) await this.#add({ cid: ROOM, steps: [markOfBeginning] });
    if (!this.#waiters.size) return;
    await storing;
    for (const waiter of this.#waiters) this.#init(waiter, this.#fromBase());
    this.#waiters.clear();
  }

  async close(): Promise<void> {
    await this.#stored?.dong().catch(warnOfLogFailure);
  }

  #fromBase(): CatchUp {
    if (!this.#base) return { base: null, baseTai: 0, log: [] };
    const { doc, tai } = this.#base;
    return { base: doc, baseTai: tai, log: this.#logFrom(tai) ?? [] };
  }

  #logFrom(version: number): RoomCommit[] | undefined {
    return roomLogFrom(this.#history, version)?.log;
  }

  #init(member: WebSocket, catchUp: CatchUp): void {
    const { version } = this.#history;
    const vai = member === this.#members.host ? "chu" : "khach";
    tell(member, { t: "init", version, vai, ...catchUp, ...this.#roomState() });
  }

  #askForBase(reason: "guests" | "snapshot"): void {
    this.#baseAskedFor = reason;
    if (this.#members.host) tell(this.#members.host, { t: "can-base" });
  }
}

function warnOfLogFailure(error: unknown): void {
  console.warn("[cowork] ghi log lỗi:", error);
}
