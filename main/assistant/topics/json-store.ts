/*
 * Keeps messages and topics in two maps by id, filled from a JSON file at construction, and
 * answers queries by filtering and sorting them. The methods that change a map end in #write,
 * which saves both maps unless a cungLuc call is still running. A failed write is logged and not
 * thrown, so the maps stay ahead of the file until a later write succeeds.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { TopicMessage, TopicRecord } from "../../../bridge/records/topics.ts";
import { asideName } from "../../common/json-file.ts";
import type { TopicStore } from "./store.ts";

/**
 * Equal times are settled by id, so the order does not depend on when a message was added.
 */
const byTime = (a: TopicMessage, b: TopicMessage) =>
  a.taiLuc - b.taiLuc || (a.id < b.id ? -1 : a.id > b.id ? 1 : 0);

/** The topic store as one file, held in memory and written whole at every change. */
export class KhoJson implements TopicStore {
  readonly #path: string;
  readonly #messages = new Map<string, TopicMessage>();
  readonly #topics = new Map<string, TopicRecord>();
  #damaged = false;
  /** Depth of the changes that are stored together. */
  #together = 0;

  constructor(path: string) {
    this.#path = path;
    if (!existsSync(path)) return;
    try {
      const { tin, chuDe } = JSON.parse(readFileSync(path, "utf8"));
      if (Array.isArray(tin)) for (const message of tin) this.#messages.set(message.id, message);
      if (Array.isArray(chuDe)) for (const topic of chuDe) this.#topics.set(topic.chuDeId, topic);
    } catch {
      // Kept as a flag because reading must not touch the file: the first write moves it aside.
      this.#damaged = true;
    }
  }

  themTin(message: TopicMessage): void {
    // The first message with an id wins; a repeated one changes nothing and causes no write.
    if (this.#messages.has(message.id)) return;
    this.#messages.set(message.id, { ...message });
    this.#write();
  }
  tinTheoId(id: string): TopicMessage | null {
    return this.#messages.get(id) ?? null;
  }
  tinChuDe(topicId: string): TopicMessage[] {
    return this.#where(message => message.chuDeId === topicId).sort(byTime);
  }
  cuoiChuDe(topicId: string, n: number): TopicMessage[] {
    return this.tinChuDe(topicId).slice(-n);
  }
  tinCuoiThread(threadId: string): TopicMessage | null {
    return this.tinThreadTruoc(threadId, Number.POSITIVE_INFINITY, 1)[0] ?? null;
  }
  demTinChuDe(topicId: string): number {
    return this.#where(message => message.chuDeId === topicId).length;
  }
  soTinThread(threadId: string): number {
    return this.#where(message => message.threadId === threadId).length;
  }
  doiChuDeTin(ids: readonly string[], topicId: string): void {
    for (const id of ids) {
      const message = this.#messages.get(id);
      if (message) this.#messages.set(id, { ...message, chuDeId: topicId });
    }
    this.#write();
  }
  chotTin(message: TopicMessage): void {
    const stored = this.#messages.get(message.id);
    if (!stored) return;
    // Text, role, time and thread stay as first stored. A field of these four that the given
    // message lacks is cleared.
    const { chuDeId, moChuDe, traLoiId, meta } = message;
    this.#messages.set(message.id, { ...stored, chuDeId, moChuDe, traLoiId, meta });
    this.#write();
  }
  luuChuDe(topic: TopicRecord): void {
    this.#topics.set(topic.chuDeId, { ...topic });
    this.#write();
  }
  chuDe(id: string): TopicRecord | null {
    return this.#topics.get(id) ?? null;
  }
  tinThreadTruoc(threadId: string, before: number, n: number): TopicMessage[] {
    return this.#where(message => message.threadId === threadId && message.taiLuc < before)
      .sort((a, b) => byTime(b, a))
      .slice(0, n);
  }
  cacChuDe(_threadId: string, limit = 0): TopicRecord[] {
    const topics = [...this.#topics.values()].sort((a, b) => b.moLuc - a.moLuc);
    return limit ? topics.slice(0, limit) : topics;
  }
  chuDeDangMo(threadId: string): TopicRecord | null {
    return this.cacChuDe(threadId).find(topic => topic.trangThai === "dang_mo") ?? null;
  }

  /**
   * Calls can nest, and only the end of the outermost one writes. After a throw the changes made
   * so far stay and are written too. The callback has to be synchronous: a promise would be
   * returned, and the write done, before its work had ended.
   */
  cungLuc<T>(changes: () => T): T {
    this.#together++;
    try {
      return changes();
    } finally {
      this.#together--;
      this.#write();
    }
  }

  /** Every change is in the file already. */
  dong(): void {}

  #where(fits: (message: TopicMessage) => boolean): TopicMessage[] {
    return [...this.#messages.values()].filter(fits);
  }

  #write(): void {
    if (this.#together) return;
    const temporary = `${this.#path}.tam`;
    const document = { tin: [...this.#messages.values()], chuDe: [...this.#topics.values()] };
    try {
      mkdirSync(dirname(this.#path), { recursive: true });
      // The flag falls only after the rename, so if that fails the unreadable file is not
      // overwritten and the next write tries again.
      if (this.#damaged) renameSync(this.#path, asideName(this.#path));
      this.#damaged = false;
      // Writing beside the file and then renaming means that a write cut short leaves the previous
      // contents in place.
      writeFileSync(temporary, JSON.stringify(document));
      renameSync(temporary, this.#path);
    } catch (error) {
      console.warn("[chu-de] kho JSON ghi hỏng:", error);
    }
  }
}
