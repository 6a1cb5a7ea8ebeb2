/*
 * Turns a finished pending turn into two stored messages, the question and the answer, in the same
 * topic. If a new topic was declared, the given one is cut and another opened first, inside the
 * same transaction as the messages. The sync is told after the commit, and the returned event data
 * describes where the turn went.
 */
import type { TopicEventData } from "../../../bridge/records/chat.ts";
import { cutTopic, freeMessageId, inBackground, openTopic, type TopicDesk } from "./desk.ts";
import type { PendingTopicTurn } from "./pending-turns.ts";
import { MAIN_THREAD_ID } from "./store.ts";

/** Stores a question with its answer, and says where they went. */
export function storeTurn(
  desk: TopicDesk,
  turn: PendingTopicTurn,
  done: unknown,
  answer: string,
  answeredAt: number,
): TopicEventData {
  const { store } = desk;
  const { taiLuc, tinUserId, noiDung, tenTep, khaiChuDeMoi } = turn;
  // A declaration outweighs the earlier placement: it marks the question as opening a topic, and
  // its reason replaces turn.cat_boi.
  const opens = khaiChuDeMoi || turn.mo_chu_de;
  const reason = khaiChuDeMoi ? "model_chinh" : turn.cat_boi;
  const meta = {
    ...(reason ? { cat_boi: reason } : {}),
    ...(tenTep.length ? { dinh_kem_ten: tenTep } : {}),
  };
  // Topic changes and both messages stand or fall together. The caller tries a failed turn again,
  // and a half-stored one would leave a question without its answer.
  const chuDeId = store.cungLuc(() => {
    const chuDeId = khaiChuDeMoi ? declaredTopic(desk, turn) : turn.chu_de_id;
    store.themTin({
      id: tinUserId,
      threadId: MAIN_THREAD_ID,
      vai: "user",
      noiDung,
      taiLuc,
      chuDeId,
      moChuDe: opens ? 1 : 0,
      meta: JSON.stringify(meta),
    });
    store.themTin({
      id: messageIdOf(done) ?? freeMessageId(desk, "a_", answeredAt),
      threadId: MAIN_THREAD_ID,
      vai: "assistant",
      noiDung: answer,
      taiLuc: answeredAt,
      chuDeId,
      moChuDe: 0,
    });
    return chuDeId;
  });
  inBackground(desk.sync.sauKhiGhiTin(MAIN_THREAD_ID));
  return {
    chu_de_id: chuDeId,
    mo_chu_de: opens,
    cat_boi: reason ?? null,
    tai_luc: taiLuc,
    tin_user_id: tinUserId,
    ten_chu_de: store.chuDe(chuDeId)?.ten ?? "",
  };
}

/** The topic that the gateway has declared, in place of the one that the turn was given. */
function declaredTopic(desk: TopicDesk, { chu_de_id, noiDung, taiLuc }: PendingTopicTurn): string {
  // Cut and opened at the question's own time, so the question falls at the start of the new topic
  // and not in the old one.
  cutTopic(desk, chu_de_id, taiLuc);
  return openTopic(desk, noiDung, taiLuc, "_t3b").chuDeId;
}

/**
 * Takes the id only when it is a non-empty string. `done` may be null or of any shape; in the
 * other cases the caller makes an id from the answer's time.
 */
function messageIdOf(done: unknown): string | undefined {
  const id = (done as { message_id?: unknown } | null)?.message_id;
  return typeof id === "string" && id ? id : undefined;
}
