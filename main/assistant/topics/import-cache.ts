/*
 * Reads a JSON cache of conversations and turns it into closed topics and messages of the main
 * thread. topicsOf keeps the entries that have an id and at least one message object, and builds
 * both lists in memory before anything is stored. The import then stores the messages piece by
 * piece and the topics in one last change. Once the store holds a topic, a further call leaves it
 * as it is.
 */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import type { TopicMessage, TopicRecord } from "../../../bridge/records/topics.ts";
import { storeInPieces } from "./pieces.ts";
import { MAIN_THREAD_ID, type TopicStore } from "./store.ts";

/**
 * Takes the conversations that the page has kept into an empty store, each as a closed topic. Never fails the
 * start of the topics.
 */
export async function importConversationCache(
  store: TopicStore,
  path: string | undefined,
): Promise<void> {
  try {
    if (!path || !existsSync(path) || store.cacChuDe(MAIN_THREAD_ID, 1).length) return;
    const { topics, messages } = topicsOf(JSON.parse(await readFile(path, "utf8")));
    if (!topics.length) return;
    // The topics go last: they mark the store as filled, so an import that was cut short starts again.
    await storeInPieces(store, messages, message => store.themTin(message));
    // luuChuDe is passed unbound, so forEach has to hand it the store as its this value. One
    // shared change keeps the topics together: a single stored topic is enough to stop a later
    // import.
    store.cungLuc(() => topics.forEach(store.luuChuDe, store));
    console.info(`[chu-de] migration: ${topics.length} chủ đề, ${messages.length} tin`);
  } catch (error) {
    console.warn("[chu-de] migration hỏng (bỏ qua, không chặn app):", error);
  }
}

type Loose = Record<string, unknown>;
const listOf = (value: unknown): Loose[] =>
  Array.isArray(value) ? value.filter(entry => typeof entry === "object" && entry !== null) : [];

function topicsOf(cache: Loose): { topics: TopicRecord[]; messages: TopicMessage[] } {
  const threads = (cache.messagesByConv ?? {}) as Record<string, unknown>;
  const conversations = listOf(cache.conversations)
    .map(entry => ({
      id: String(entry.id ?? ""),
      title: typeof entry.title === "string" ? entry.title : "",
      lastAt: typeof entry.last_message_at === "number" ? entry.last_message_at : undefined,
    }))
    .filter(({ id }) => id !== "")
    .map(conversation => ({ ...conversation, messages: listOf(threads[conversation.id]) }))
    .filter(({ messages }) => messages.length > 0)
    .sort((a, b) => (a.lastAt ?? 0) - (b.lastAt ?? 0));

  const topics: TopicRecord[] = [];
  const messages: TopicMessage[] = [];
  for (const { id, title, lastAt, messages: thread } of conversations) {
    // The times are derived from the conversation's, one millisecond apart, so that sorting by
    // time keeps the order of the thread. Three messages from 1000 get 1000, 1001 and 1002, and
    // the topic closes at 1002.
    const start = Math.floor(lastAt ?? Date.now());
    topics.push({
      chuDeId: id,
      ten: title,
      trangThai: "da_dong",
      giaiQuyet: 0,
      moLuc: start,
      dongLuc: start + thread.length - 1,
      phien: 1,
    });
    thread.forEach((message, position) => {
      messages.push({
        id: String(message.id ?? ""),
        threadId: MAIN_THREAD_ID,
        vai: message.role === "assistant" ? "assistant" : "user",
        noiDung: typeof message.content === "string" ? message.content : "",
        taiLuc: start + position,
        chuDeId: id,
        moChuDe: position === 0 ? 1 : 0,
      });
    });
  }
  return { topics, messages };
}
