import type { TopicRecord } from "../../../bridge/records/topics.ts";
import { freeTopicId, topicNameLimit } from "./commands.ts";
import type { TopicThresholds } from "./decision.ts";
import type { TopicGateway } from "./gateway.ts";
import type { PendingTurns } from "./pending-turns.ts";
import { MAIN_THREAD_ID, type TopicStore } from "./store.ts";
import type { TopicSync } from "./sync.ts";

/** What all work on one account's topics shares. */
export interface TopicDesk {
  readonly store: TopicStore;
  readonly gateway: TopicGateway;
  readonly sync: TopicSync;
  readonly turns: PendingTurns;
  readonly now: () => number;
  readonly thresholds: Partial<TopicThresholds> | undefined;
}

/** Stores an open topic named after a message. Its id is made from its time and an ending. */
export function openTopic(
  { store }: TopicDesk,
  text: string,
  at: number,
  ending = "",
): TopicRecord {
  return saveOpenTopic(store, freeTopicId(store, at, ending), text, at);
}

/** The topic that messages go to; a first one when none is open. */
export function currentTopic({ store }: TopicDesk, at: number): TopicRecord {
  return store.chuDeDangMo(MAIN_THREAD_ID) ?? saveOpenTopic(store, "cd_goc", "", at);
}

function saveOpenTopic(store: TopicStore, chuDeId: string, text: string, at: number): TopicRecord {
  const topic: TopicRecord = {
    chuDeId,
    ten: text.trim().slice(0, topicNameLimit),
    trangThai: "dang_mo",
    giaiQuyet: 0,
    moLuc: at,
    phien: 1,
  };
  store.luuChuDe(topic);
  return topic;
}

/** Closes a topic that is still open, and lets the gateway know. */
export function cutTopic({ store, sync }: TopicDesk, topicId: string, at: number): void {
  const topic = store.chuDe(topicId);
  if (topic?.trangThai !== "dang_mo") return;
  store.luuChuDe({ ...topic, trangThai: "da_dong", dongLuc: at });
  inBackground(sync.sauKhiCatChuDe(MAIN_THREAD_ID, topicId));
}

/** An id made from a time that no message has, stored or under way. */
export function freeMessageId({ store, turns }: TopicDesk, start: string, time: number): string {
  for (let n = time; ; n++) {
    const id = start + n.toString(36);
    if (!store.tinTheoId(id) && !turns.holdsMessage(id)) return id;
  }
}

/** Lets work go on by itself; a failure is logged and changes nothing else. */
export function inBackground(work: Promise<unknown>): void {
  work.catch(error => console.warn("[chu-de] đồng bộ hỏng:", error));
}
