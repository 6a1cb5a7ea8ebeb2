/*
 * Keeps messages and topics in one SQLite file through node:sqlite. Opening creates the folder,
 * sets the journal, creates the tables and only then builds the store, whose methods run named
 * statements that are prepared on first use and kept. Writes turn absent optional fields into NULL
 * or a default, and the row readers at the end turn rows back into records, replacing values they
 * don't recognise. Changes that belong together go through cungLuc, which makes one transaction of
 * them and lets calls nest. All calls are synchronous, and none may follow dong.
 */
import { mkdirSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname } from "node:path";
import type { DatabaseSync, SQLOutputValue, StatementSync } from "node:sqlite";
import type { TopicMessage, TopicRecord } from "../../../bridge/records/topics.ts";
import type { TopicStore } from "./store.ts";

/**
 * Run at every opening, so each statement must be harmless on a database that has its tables
 * already. For the same reason a column added here does not reach an existing table; that needs an
 * ALTER TABLE.
 */
const schema = `
  CREATE TABLE IF NOT EXISTS messages (
    id TEXT PRIMARY KEY,
    thread_id TEXT NOT NULL,
    role TEXT NOT NULL,
    content TEXT NOT NULL,
    tai_luc INTEGER NOT NULL,
    chu_de_id TEXT NOT NULL,
    mo_chu_de INTEGER NOT NULL DEFAULT 0,
    tra_loi_id TEXT,
    meta TEXT,
    dong_bo INTEGER NOT NULL DEFAULT 1
  );
  CREATE INDEX IF NOT EXISTS idx_thread_time ON messages (thread_id, tai_luc);
  CREATE INDEX IF NOT EXISTS idx_chude ON messages (chu_de_id);
  -- The end of a long topic is read before every question.
  CREATE INDEX IF NOT EXISTS idx_chude_time ON messages (chu_de_id, tai_luc);
  CREATE TABLE IF NOT EXISTS chu_de (
    chu_de_id TEXT PRIMARY KEY,
    ten TEXT,
    trang_thai TEXT NOT NULL,
    giai_quyet INTEGER NOT NULL DEFAULT 0,
    trong_tam TEXT,
    mo_luc INTEGER NOT NULL,
    dong_luc INTEGER,
    phien INTEGER NOT NULL DEFAULT 1
  );
  -- The centroids are long: without this every look at the latest topics reads all of them.
  CREATE INDEX IF NOT EXISTS idx_mo_luc ON chu_de (mo_luc DESC);
`;

/**
 * The orderings have tie-breakers so that equal times give a stable result: messages fall back on
 * id, topics on rowid, the order of first saving. A topic is saved by an upsert, which keeps its
 * rowid; INSERT OR REPLACE would give it a new one and move it among topics with the same mo_luc.
 * A message whose id is already stored is ignored, so the first copy stays.
 */
const statements = {
  addMessage: `INSERT OR IGNORE INTO messages
    (id, thread_id, role, content, tai_luc, chu_de_id, mo_chu_de, tra_loi_id, meta, dong_bo)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  messageById: "SELECT * FROM messages WHERE id = ?",
  messagesOfTopic: "SELECT * FROM messages WHERE chu_de_id = ? ORDER BY tai_luc, id",
  endOfTopic: "SELECT * FROM messages WHERE chu_de_id = ? ORDER BY tai_luc DESC, id DESC LIMIT ?",
  lastOfThread: "SELECT * FROM messages WHERE thread_id = ? ORDER BY tai_luc DESC, id DESC LIMIT 1",
  countOfTopic: "SELECT count(*) AS n FROM messages WHERE chu_de_id = ?",
  countOfThread: "SELECT count(*) AS n FROM messages WHERE thread_id = ?",
  moveMessage: "UPDATE messages SET chu_de_id = ? WHERE id = ?",
  settleMessage:
    "UPDATE messages SET chu_de_id = ?, mo_chu_de = ?, tra_loi_id = ?, meta = ? WHERE id = ?",
  saveTopic: `INSERT INTO chu_de
    (chu_de_id, ten, trang_thai, giai_quyet, trong_tam, mo_luc, dong_luc, phien)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?)
    ON CONFLICT (chu_de_id) DO UPDATE SET
      ten = excluded.ten, trang_thai = excluded.trang_thai, giai_quyet = excluded.giai_quyet,
      trong_tam = excluded.trong_tam, mo_luc = excluded.mo_luc, dong_luc = excluded.dong_luc,
      phien = excluded.phien`,
  topicById: "SELECT * FROM chu_de WHERE chu_de_id = ?",
  messagesBefore: `SELECT * FROM messages WHERE thread_id = ? AND tai_luc < ?
    ORDER BY tai_luc DESC, id DESC LIMIT ?`,
  topics: "SELECT * FROM chu_de ORDER BY mo_luc DESC, rowid LIMIT ?",
  openTopic: `SELECT * FROM chu_de WHERE trang_thai NOT IN ('da_dong', 'da_gop')
    ORDER BY mo_luc DESC, rowid LIMIT 1`,
} as const;

type Row = Record<string, SQLOutputValue>;

/** Opens the database at a path, with its folder and its tables. Throws when the engine or the file refuses. */
export function moKhoSqlite(path: string): KhoSqlite {
  mkdirSync(dirname(path), { recursive: true });
  // Loaded here, so that a runtime without the engine still has the store's twin.
  const engine = createRequire(import.meta.url)("node:sqlite") as typeof import("node:sqlite");
  // Another connection may hold the lock for a while: a statement waits up to 2000 ms for it
  // before it throws.
  const database = new engine.DatabaseSync(path, { timeout: 2000 });
  // A crash may cost the last messages, never the file; a turn then needs no wait for the disk.
  database.exec("PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;");
  // Must come before any statement is prepared, since preparing fails on a table that does not
  // exist.
  database.exec(schema);
  return new KhoSqlite(database);
}

/** The topic store as a database that any SQLite client opens. */
class KhoSqlite implements TopicStore {
  readonly #database: DatabaseSync;
  readonly #prepared = new Map<keyof typeof statements, StatementSync>();

  constructor(database: DatabaseSync) {
    this.#database = database;
  }

  /**
   * Gives the prepared statement for a name, and the caller executes it. Preparing happens once
   * per name and connection, at the first use.
   */
  #run(name: keyof typeof statements): StatementSync {
    let statement = this.#prepared.get(name);
    if (!statement) {
      statement = this.#database.prepare(statements[name]);
      this.#prepared.set(name, statement);
    }
    return statement;
  }
  #count(name: "countOfTopic" | "countOfThread", id: string): number {
    return Number(this.#run(name).get(id)?.n ?? 0);
  }

  /**
   * Adding is safe to repeat: a second message with a known id changes nothing, and the caller is
   * not told. Without dongBo the column gets 1.
   */
  themTin(message: TopicMessage): void {
    this.#run("addMessage").run(
      message.id,
      message.threadId,
      message.vai,
      message.noiDung,
      message.taiLuc,
      message.chuDeId,
      message.moChuDe,
      message.traLoiId ?? null,
      message.meta ?? null,
      message.dongBo ?? 1,
    );
  }
  tinTheoId(id: string): TopicMessage | null {
    const row = this.#run("messageById").get(id);
    return row ? messageOf(row) : null;
  }
  tinChuDe(topicId: string): TopicMessage[] {
    return this.#run("messagesOfTopic").all(topicId).map(messageOf);
  }
  cuoiChuDe(topicId: string, n: number): TopicMessage[] {
    // The query takes the newest n in descending order, and the reversal restores reading order.
    // With a at 10 and b and c at 20, n = 2 reads c, b and returns b, c.
    return this.#run("endOfTopic").all(topicId, n).map(messageOf).reverse();
  }
  tinCuoiThread(threadId: string): TopicMessage | null {
    const row = this.#run("lastOfThread").get(threadId);
    return row ? messageOf(row) : null;
  }
  demTinChuDe(topicId: string): number {
    return this.#count("countOfTopic", topicId);
  }
  soTinThread(threadId: string): number {
    return this.#count("countOfThread", threadId);
  }
  /**
   * One transaction for the whole list, so either all the moves are kept or none. An unknown id
   * matches no row and is passed over.
   */
  doiChuDeTin(ids: readonly string[], topicId: string): void {
    this.cungLuc(() => {
      for (const id of ids) this.#run("moveMessage").run(topicId, id);
    });
  }
  /**
   * Updates only the topic, the opening mark, the reply link and the meta; text, time and role
   * stay as stored. A traLoiId or meta that is absent from the argument is cleared, so callers
   * must pass on what they want to keep.
   */
  chotTin({ id, chuDeId, moChuDe, traLoiId, meta }: TopicMessage): void {
    this.#run("settleMessage").run(chuDeId, moChuDe, traLoiId ?? null, meta ?? null, id);
  }
  /**
   * Writes the full record over the old one: a topic passed without its trongTam or dongLuc loses
   * the stored value. The centroid is kept as JSON text.
   */
  luuChuDe(topic: TopicRecord): void {
    this.#run("saveTopic").run(
      topic.chuDeId,
      topic.ten,
      topic.trangThai,
      topic.giaiQuyet,
      topic.trongTam ? JSON.stringify(topic.trongTam) : null,
      topic.moLuc,
      topic.dongLuc ?? null,
      topic.phien,
    );
  }
  chuDe(id: string): TopicRecord | null {
    const row = this.#run("topicById").get(id);
    return row ? topicOf(row) : null;
  }
  /**
   * Newest first, and strictly before the given time, so the time of the oldest message shown can
   * be passed for the next page. Messages sharing exactly that time are then left out.
   */
  tinThreadTruoc(threadId: string, before: number, n: number): TopicMessage[] {
    return this.#run("messagesBefore").all(threadId, before, n).map(messageOf);
  }
  cacChuDe(_threadId: string, limit = 0): TopicRecord[] {
    return this.#run("topics")
      .all(limit || -1)
      .map(topicOf);
  }
  /**
   * The chu_de table has no thread column, so the answer is the latest unclosed and unmerged topic
   * in the whole database.
   */
  chuDeDangMo(_threadId: string): TopicRecord | null {
    const row = this.#run("openTopic").get();
    return row ? topicOf(row) : null;
  }

  /**
   * Runs the changes as one transaction and returns their result. A nested call joins the
   * transaction already open, so only the outermost one commits, and an error undoes the work only
   * if it travels up to that one. The callback must be synchronous: a promise would be returned
   * and the COMMIT run before its later writes.
   */
  cungLuc<T>(changes: () => T): T {
    if (this.#database.isTransaction) return changes();
    // IMMEDIATE takes the write lock at the start, so a busy database is met here, before any
    // change has run.
    this.#database.exec("BEGIN IMMEDIATE");
    try {
      const result = changes();
      this.#database.exec("COMMIT");
      return result;
    } catch (error) {
      // A full disk has taken the changes back already.
      if (this.#database.isTransaction) this.#database.exec("ROLLBACK");
      throw error;
    }
  }

  dong(): void {
    this.#database.close();
  }
}

const text = (value: SQLOutputValue | undefined) => (value == null ? "" : String(value));
/**
 * Only a stored 1 counts as set; NULL, 0 and any other number read as 0.
 */
const flag = (value: SQLOutputValue | undefined) => (Number(value) === 1 ? 1 : 0);

/**
 * Builds a message from a row. A role other than "assistant" reads as "user", a NULL dong_bo as 1,
 * and a NULL tra_loi_id or meta leaves its key out of the record.
 */
function messageOf(row: Row): TopicMessage {
  const traLoiId = text(row.tra_loi_id);
  const meta = text(row.meta);
  return {
    id: text(row.id),
    threadId: text(row.thread_id),
    vai: row.role === "assistant" ? "assistant" : "user",
    noiDung: text(row.content),
    taiLuc: Number(row.tai_luc ?? 0),
    chuDeId: text(row.chu_de_id),
    moChuDe: flag(row.mo_chu_de),
    ...(traLoiId ? { traLoiId } : {}),
    ...(meta ? { meta } : {}),
    dongBo: row.dong_bo == null ? 1 : flag(row.dong_bo),
  };
}

/**
 * Any state but the two finished ones reads as "dang_mo", which agrees with the openTopic query.
 * dong_luc is tested for NULL and not for falsiness, so a stored 0 survives.
 */
function topicOf(row: Row): TopicRecord {
  const trongTam = centroidOf(row.trong_tam);
  const state = row.trang_thai;
  return {
    chuDeId: text(row.chu_de_id),
    ten: text(row.ten),
    trangThai: state === "da_dong" || state === "da_gop" ? state : "dang_mo",
    giaiQuyet: flag(row.giai_quyet),
    ...(trongTam ? { trongTam } : {}),
    moLuc: Number(row.mo_luc ?? 0),
    ...(row.dong_luc == null ? {} : { dongLuc: Number(row.dong_luc) }),
    phien: Number(row.phien ?? 1),
  };
}

/**
 * Text that is not valid JSON or not an array gives no centroid instead of an error, so one bad
 * cell does not make the whole topic list fail. The elements themselves are not checked.
 */
function centroidOf(stored: SQLOutputValue | undefined): number[] | undefined {
  if (typeof stored !== "string") return undefined;
  try {
    const value = JSON.parse(stored);
    return Array.isArray(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
