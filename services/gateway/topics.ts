/*
 * Keeps each account's topics so that its devices can catch up with one another, and compares
 * texts by their words. The stored topics are read once, when the routes are made; after that the
 * object in memory answers, and each accepted snapshot is merged into it and written out whole.
 * The embedding and the same-topic check use nothing but the request's body.
 */
import { join } from "node:path";
import { foldText, jaccardSimilarity } from "../../main/assistant/topics/text.ts";
import { JsonRecord } from "../../main/common/json-file.ts";
import { type GatewayCall, Refusal, type Route } from "./http.ts";

interface StoredTopic {
  /** When this server last took it. */
  at: number;
  device: string;
  snapshot: Record<string, unknown> & { chu_de_id: string; tin: { id: string }[] };
}
/**
 * Keyed by the account's user, then by `chu_de_id`.
 */
type TopicsByAccount = Record<string, Record<string, StoredTopic>>;

/** What a user's devices tell each other of the topics, and the two questions that place a message in one. */
export function topicRoutes(folder: string): Record<string, Route> {
  const file = new JsonRecord<TopicsByAccount>(
    () => join(folder, "topics.json"),
    value => (value ?? {}) as TopicsByAccount,
  );
  const topics = file.read();

  return {
    "POST /v1/pirro/chu-de"({ account, body }) {
      // `thiet_bi` is taken out here, so it is kept as `device` and does not travel inside the
      // snapshot to other devices.
      const { thiet_bi, ...snapshot } = body as GatewayCall["body"] & StoredTopic["snapshot"];
      if (!snapshot.chu_de_id || !thiet_bi || !Array.isArray(snapshot.tin)) {
        throw new Refusal(422, "Chủ đề thiếu chu_de_id, thiet_bi hoặc tin.");
      }
      const mine = topics[account.user] ?? {};
      topics[account.user] = mine;
      // Messages merge by id, while the other fields come from the new snapshot. Stored a, b and
      // incoming b, c give a, the new b, c, so a device that lacks a message does not delete it
      // for the rest.
      const known = new Map(mine[snapshot.chu_de_id]?.snapshot.tin.map(each => [each.id, each]));
      for (const message of snapshot.tin) known.set(message.id, message);
      mine[snapshot.chu_de_id] = {
        at: Date.now(),
        device: String(thiet_bi),
        snapshot: { ...snapshot, tin: [...known.values()] },
      };
      file.write(topics);
    },

    "GET /v1/pirro/chu-de"({ account, query }) {
      // Without `tu_luc` the count starts at 0 and old topics come too.
      const since = Number(query.get("tu_luc") ?? 0);
      const device = query.get("thiet_bi");
      const changed = Object.values(topics[account.user] ?? {}).filter(
        topic => topic.at >= since && topic.device !== device,
      );
      return { data: changed.map(({ snapshot }) => snapshot) };
    },

    "POST /v1/embed"({ body }) {
      const [text] = Array.isArray(body.input) ? body.input : [];
      if (typeof text !== "string") throw new Refusal(422, "Thiếu input.");
      return { data: [{ embedding: embeddingOf(text) }] };
    },

    "POST /v1/chat/phan-loai-chu-de"({ body }) {
      const tail = Array.isArray(body.cuoi_chu_de) ? body.cuoi_chu_de : [];
      const spoken = tail.map(message => String(message?.content)).join(" ");
      return { cung_chu_de: jaccardSimilarity(spoken, String(body.tin_moi)) > 0 };
    },
  };
}

const dimensions = 64;

/** No understanding, only counted words: texts with the same words lie close together. */
function embeddingOf(text: string): number[] {
  const counts = Array.from({ length: dimensions }, () => 0);
  for (const word of foldText(text).split(" ")) {
    let hash = 0;
    // The remainder keeps the hash small enough for exact integers. "ab" gives 97, then 97 * 31 +
    // 98 = 3105, which falls in slot 33 of 64.
    for (const letter of word) hash = (hash * 31 + (letter.codePointAt(0) ?? 0)) % 65_521;
    counts[hash % dimensions] = (counts[hash % dimensions] ?? 0) + 1;
  }
  // Scaled to length 1, so that a long text does not outweigh a short one: counts 3 and 4 become
  // 0.6 and 0.8.
  const length = Math.hypot(...counts) || 1;
  return counts.map(count => count / length);
}
