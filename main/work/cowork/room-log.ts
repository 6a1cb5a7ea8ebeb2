import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { readJsonOrNull } from "../../common/json-file.ts";

/** The edits that one person made at once. */
export interface RoomCommit {
  /** The version after them: every step counts one. */
  v: number;
  cid: string;
  steps: unknown[];
  nguoi?: string;
  ghiChu?: string;
  luc: number;
}

/** A whole document as it was at a version. */
export interface RoomSnapshot {
  tai: number;
  doc: unknown;
  luc: number;
}

export interface RoomHistory {
  snap: RoomSnapshot | null;
  log: RoomCommit[];
}

/** The stored history of one document: a snapshot, and the commits after it. */
export class RoomLog {
  readonly #logFile: string;
  readonly #snapFile: string;
  #snap: RoomSnapshot | null = null;
  #log: RoomCommit[] = [];

  private constructor(folder: string, room: string) {
    this.#logFile = join(folder, `${room}.log.jsonl`);
    this.#snapFile = join(folder, `${room}.snap.json`);
  }

  /** Opens a room's history, which may be empty. Damaged lines are passed over. */
  static async mo(folder: string, room: string): Promise<RoomLog> {
    await mkdir(folder, { recursive: true });
    const opened = new RoomLog(folder, room);
    const snap = (await readJsonOrNull(opened.#snapFile)) as RoomSnapshot | null;
    if (snap && typeof snap.tai === "number" && snap.tai >= 0) opened.#snap = snap;
    const text = await readFile(opened.#logFile, "utf8").catch(() => "");
    opened.#log = text
      .split("\n")
      .flatMap(parseCommit)
      .filter(commit => commit.v > opened.#start);
    return opened;
  }

  get #start(): number {
    return this.#snap?.tai ?? 0;
  }

  get version(): number {
    return this.#log.at(-1)?.v ?? this.#start;
  }

  layNguon(): RoomHistory {
    return { snap: this.#snap, log: this.#log };
  }

  /** Stores the document as it was at a version; the commits up to there are no longer needed. */
  async snapshot(doc: unknown, tai: number): Promise<void> {
    if (tai > this.version) throw new Error(`snapshot tại ${tai} vượt version ${this.version}`);
    const snap = { tai, doc, luc: Date.now() };
    // The snapshot first: a stop in between leaves commits that reading drops.
    await write(this.#snapFile, JSON.stringify(snap));
    this.#snap = snap;
    this.#log = this.#log.filter(commit => commit.v > tai);
    await write(this.#logFile, this.#log.map(commit => `${JSON.stringify(commit)}\n`).join(""));
  }
}

function write(path: string, text: string): Promise<void> {
  return writeFileAtomic(path, text, {
    whenRefused: "fail",
    retryAfter: Array.from({ length: 8 }, () => 50),
  });
}

function parseCommit(line: string): RoomCommit[] {
  try {
    const commit = JSON.parse(line) as RoomCommit;
    const whole = typeof commit.v === "number" && Array.isArray(commit.steps);
    return whole ? [{ ...commit, luc: commit.luc ?? 0 }] : [];
  } catch {
    return [];
  }
}
