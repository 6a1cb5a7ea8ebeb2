import { appendFile, mkdir, rm } from "node:fs/promises";
import type { RoomCommit, RoomHistory, RoomSnapshot } from "../../../bridge/records/cowork-room.ts";
import { endsTorn, parseJsonLines, toJsonLines } from "../../common/json-lines.ts";
import { recordOf, tryParseJson } from "../../common/loose-values.ts";
import { inTurn } from "../../common/turns.ts";
import { readRoomFile, roomFileStem, writeRoomFileAtomic } from "./room-files.ts";

/** The stored history of one document: a snapshot, and the commits after it. Writes take effect in their order. */
export class RoomLog {
  readonly #stem: string;
  readonly #logFile: string;
  readonly #snapFile: string;
  #snap: RoomSnapshot | null = null;
  #log: RoomCommit[] = [];
  /** Held, but not in the file yet. They go before any later commit, so that the file has no hole. */
  readonly #unwritten: RoomCommit[] = [];
  #mayEndTorn = false;
  #snapshots: Promise<unknown> = Promise.resolve();

  private constructor(stem: string) {
    this.#stem = stem;
    this.#logFile = `${stem}.log.jsonl`;
    this.#snapFile = `${stem}.snap.json`;
  }

  /** Opens the history of a room's branch, which may be empty. Damaged lines are passed over. */
  static async mo(folder: string, room: string, branch?: string): Promise<RoomLog> {
    await mkdir(folder, { recursive: true });
    const opened = new RoomLog(roomFileStem(folder, room, branch));
    await inTurn(opened.#stem, () => opened.#read());
    return opened;
  }

  get version(): number {
    return this.#log.at(-1)?.v ?? this.#snap?.tai ?? 0;
  }

  layNguon(): RoomHistory {
    return { snap: this.#snap, log: this.#log };
  }

  /** Holds a commit at once; resolves when it is written. After a failure the next write takes it along. */
  append(commit: RoomCommit): Promise<void> {
    const stored = { ...commit, luc: Date.now() };
    this.#log.push(stored);
    this.#unwritten.push(stored);
    return this.#flush();
  }

  /** Stores the document as it was at a version; the commits up to there are no longer needed. */
  async snapshot(doc: unknown, tai: number): Promise<void> {
    if (tai > this.version) throw new Error(`snapshot tại ${tai} vượt version ${this.version}`);
    const storing = this.#snapshots.then(() => this.#store({ tai, doc, luc: Date.now() }));
    this.#snapshots = storing.catch(() => {});
    await storing;
  }

  /** Forgets all that is stored. */
  clear(): Promise<void> {
    this.#snap = null;
    this.#log = [];
    return inTurn(this.#stem, async () => {
      for (const file of [this.#logFile, this.#snapFile]) await rm(file, { force: true });
    });
  }

  /** Resolves when all that is held is on the disk. */
  async dong(): Promise<void> {
    await this.#snapshots;
    await this.#flush();
  }

  async #read(): Promise<void> {
    const snap = recordOf(tryParseJson(await readRoomFile(this.#snapFile)));
    if (typeof snap.tai === "number" && snap.tai >= 0) this.#snap = snap as unknown as RoomSnapshot;
    const text = await readRoomFile(this.#logFile);
    this.#mayEndTorn = endsTorn(text);
    for (const line of parseJsonLines(text)) {
      // A write that failed halfway and was made again leaves some lines twice.
      if (typeof line.v !== "number" || !Array.isArray(line.steps) || line.v <= this.version)
        continue;
      this.#log.push({ ...line, luc: line.luc ?? 0 } as RoomCommit);
    }
  }

  #flush(): Promise<void> {
    return this.#writeHeld(async () => {
      if (!this.#unwritten.length) return;
      const lines = (this.#mayEndTorn ? "\n" : "") + toJsonLines(this.#unwritten);
      this.#mayEndTorn = true;
      await appendFile(this.#logFile, lines);
      this.#mayEndTorn = false;
    });
  }

  async #store(snap: RoomSnapshot): Promise<void> {
    // The snapshot first: a stop in between leaves commits that reading drops. Appends go on meanwhile.
    await writeRoomFileAtomic(this.#snapFile, JSON.stringify(snap));
    this.#snap = snap;
    this.#log = this.#log.filter(commit => commit.v > snap.tai);
    await this.#writeHeld(() => writeRoomFileAtomic(this.#logFile, toJsonLines(this.#log)));
  }

  /** Runs a write that covers every commit held when it begins. */
  #writeHeld(write: () => Promise<void>): Promise<void> {
    return inTurn(this.#stem, async () => {
      const covered = this.#unwritten.length;
      await write();
      this.#unwritten.splice(0, covered);
    });
  }
}
