import type {
  BlockRange,
  RoomIssue,
  TurnAnswer,
  TurnRecord,
} from "../../../../bridge/records/cowork-room.ts";

const DONE_KEPT_MS = 5 * 60_000;
const MOST_DONE = 50;

/** Touching ends count; an empty list overlaps nothing. */
export function rangesOverlap(a: readonly BlockRange[], b: readonly BlockRange[]): boolean {
  return a.some(x => b.some(y => x.tu <= y.den && y.tu <= x.den));
}

/** Which assistant may edit which blocks now, who waits, and the one issue that is open. */
export class TurnBook {
  readonly #threads = new Map<string, TurnRecord>();
  /** First come first. */
  readonly #queue = new Set<string>();
  readonly #agreed = new Set<string>();
  #issue: RoomIssue | null = null;

  get vanDeMo(): RoomIssue | null {
    return this.#issue;
  }

  thread(id: string): Readonly<TurnRecord> | undefined {
    return this.#threads.get(id);
  }

  /** Registers a thread, in the place of one with its id. */
  dangKy(id: string, cid: string, chu: string, noiDung: string): void {
    this.#threads.set(id, { id, cid, chu, noiDung, khoi: null, trangThai: "moi", luc: Date.now() });
    this.#prune();
  }

  /** Asks for the turn over some blocks. A thread that has it may change its blocks without queueing. */
  xinLuot(id: string, khoi: BlockRange[]): TurnAnswer {
    const thread = this.#threads.get(id);
    if (!thread) return "tu-choi";
    const wasRunning = thread.trangThai === "dang-chay";
    thread.khoi = khoi;
    if (wasRunning) thread.trangThai = "moi";
    if (this.#isRefused(thread)) return "tu-choi";
    const othersWait = this.#queue.values().some(other => other !== id);
    if (this.#isBlocked(thread) || (!wasRunning && othersWait)) {
      this.#queue.add(id);
      return "cho";
    }
    this.#queue.delete(id);
    thread.trangThai = "dang-chay";
    return "cap";
  }

  /** Ends a thread. */
  traLuot(id: string, tomTat?: string): void {
    const thread = this.#threads.get(id);
    if (thread) Object.assign(thread, { trangThai: "xong", tomTat, luc: Date.now() });
    this.#queue.delete(id);
  }

  /** Lets through every waiting thread that nothing stops. One pass does: letting one through frees no other. */
  capTiep(): TurnRecord[] {
    const granted: TurnRecord[] = [];
    for (const id of this.#queue) {
      const thread = this.#threads.get(id);
      const waits = thread && thread.trangThai !== "xong" && thread.trangThai !== "hoa-giai";
      if (waits && (this.#isBlocked(thread) || this.#isRefused(thread))) continue;
      this.#queue.delete(id);
      if (waits) granted.push(Object.assign(thread, { trangThai: "dang-chay" }));
    }
    return granted;
  }

  /** Releases what a client that has left for good holds, and takes it out of the open issue. */
  khachRoi(cid: string, name: string): void {
    for (const { id, trangThai } of this.#threads.values().filter(thread => thread.cid === cid)) {
      if (trangThai === "dang-chay") this.traLuot(id);
      else if (trangThai !== "xong") this.#threads.delete(id);
    }
    const issue = this.#issue;
    if (!issue) return;
    delete issue.canhTranh[name];
    this.#agreed.delete(name);
    const hasOpponent = Object.keys(issue.canhTranh).some(party => party !== issue.chu);
    if (issue.cidChu === cid || !hasOpponent) this.huyVanDe();
  }

  /** Opens an issue; one that was open is cancelled. Its thread no longer holds the turn. */
  datVanDe(issue: Omit<RoomIssue, "luc">): void {
    this.huyVanDe();
    this.#issue = { ...issue, luc: Date.now() };
    const thread = this.#threads.get(issue.luongId);
    if (thread) thread.trangThai = "hoa-giai";
  }

  /** Counts a party's agreement; "du" when it was the last one, and the issue is settled. */
  dongThuan(name: string): "khong-co-van-de" | "chua" | "du" {
    const issue = this.#issue;
    if (!issue) return "khong-co-van-de";
    const parties = Object.keys(issue.canhTranh);
    if (!parties.includes(name)) return "chua";
    this.#agreed.add(name);
    if (!parties.every(party => this.#agreed.has(party))) return "chua";
    if (this.#threads.get(issue.luongId)?.trangThai !== "xong") {
      this.traLuot(issue.luongId, "đã chốt hoà giải — chờ lệnh mới");
    }
    this.huyVanDe();
    return "du";
  }

  huyVanDe(): void {
    const thread = this.#issue && this.#threads.get(this.#issue.luongId);
    if (thread?.trangThai === "hoa-giai") thread.trangThai = "moi";
    this.#issue = null;
    this.#agreed.clear();
  }

  /** The threads in the order of their registration. */
  snapshot(): TurnRecord[] {
    this.#prune();
    return [...this.#threads.values()];
  }

  reset(): void {
    this.huyVanDe();
    this.#threads.clear();
    this.#queue.clear();
  }

  #isBlocked({ id, khoi }: TurnRecord): boolean {
    return this.#threads
      .values()
      .filter(other => other.id !== id && other.trangThai === "dang-chay")
      .some(other => rangesOverlap(other.khoi ?? [], khoi ?? []));
  }

  #isRefused({ khoi }: TurnRecord): boolean {
    if (!this.#issue) return false;
    return this.#issue.khoi === null || rangesOverlap(this.#issue.khoi, khoi ?? []);
  }

  #prune(): void {
    const done = [...this.#threads.values()].filter(thread => thread.trangThai === "xong");
    const kept = done.filter(({ luc }) => Date.now() - luc <= DONE_KEPT_MS).slice(-MOST_DONE);
    for (const thread of done) if (!kept.includes(thread)) this.#threads.delete(thread.id);
  }
}
