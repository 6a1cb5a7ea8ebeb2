import type { TopicMessage, TopicRecord } from "../../../bridge/records/topics.ts";

/** The one thread that all messages with Pirro belong to. */
export const MAIN_THREAD_ID = "luong_chinh";

/** Messages and topics on this device. Two stores keep this promise: a database, and a file in its place. */
export interface TopicStore {
  /** A message whose id is stored already is ignored. */
  themTin(message: TopicMessage): void;
  tinTheoId(id: string): TopicMessage | null;
  /** By time, then id. */
  tinChuDe(topicId: string): TopicMessage[];
  /** The latest messages of a topic, by time. */
  cuoiChuDe(topicId: string, n: number): TopicMessage[];
  tinCuoiThread(threadId: string): TopicMessage | null;
  demTinChuDe(topicId: string): number;
  soTinThread(threadId: string): number;
  doiChuDeTin(ids: readonly string[], topicId: string): void;
  /** Gives a stored message the topic, opening mark, answered message and details of this one. */
  chotTin(message: TopicMessage): void;
  luuChuDe(topic: TopicRecord): void;
  chuDe(id: string): TopicRecord | null;
  /** Messages older than a time, newest first. */
  tinThreadTruoc(threadId: string, before: number, n: number): TopicMessage[];
  /** Newest first; all of them without a limit. */
  cacChuDe(threadId: string, limit?: number): TopicRecord[];
  /** Of the open topics the one opened last. */
  chuDeDangMo(threadId: string): TopicRecord | null;
  /** Stores several changes with one write. */
  cungLuc<T>(changes: () => T): T;
  /** Leaves everything in the store's one file and lets go of it. */
  dong(): void;
}
