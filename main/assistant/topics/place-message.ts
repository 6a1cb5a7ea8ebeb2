import type { ChatRequest } from "../../../bridge/records/chat.ts";
import type { TopicRecord } from "../../../bridge/records/topics.ts";
import { baseName } from "../../common/base-name.ts";
import { updateCentroid } from "./centroid.ts";
import { buildTopicContext } from "./context.ts";
import { decideTopic, type TopicDecision } from "./decision.ts";
import { currentTopic, cutTopic, freeMessageId, openTopic, type TopicDesk } from "./desk.ts";
import { MAIN_THREAD_ID } from "./store.ts";

/** Latest messages of a topic that a decision or a context can need. */
const tailLength = 100;
/** Which topics a message may return to. */
const recentTopics = { looked: 20, kept: 5, ageMs: 48 * 3_600_000 };

/** Gives a message its topic, and the request the topic's context. */
export async function placeMessage(
  desk: TopicDesk,
  requestId: string,
  body: ChatRequest,
): Promise<ChatRequest> {
  const { store, turns } = desk;
  const taiLuc = desk.now();
  const open = currentTopic(desk, taiLuc);
  const tenTep = attachmentNames(body.attachments);

  const decision = await decide(desk, body, open, taiLuc, tenTep);
  const { topicId, opened } = settle(desk, decision, open, body.message, taiLuc);

  const placed = {
    chu_de_id: topicId,
    mo_chu_de: opened,
    ...(decision.catBoi ? { cat_boi: decision.catBoi } : {}),
  };
  const ngu_canh = buildTopicContext(
    store.cuoiChuDe(topicId, tailLength),
    opened ? { chuDeTruoc: { ten: open.ten || "(chủ đề trước)" } } : {},
  );
  const tinUserId = freeMessageId(desk, "u_", taiLuc);
  turns.add(requestId, { ...placed, taiLuc, tinUserId, noiDung: body.message, tenTep });
  return { ...body, ...placed, ngu_canh };
}

function decide(
  { store, gateway, thresholds }: TopicDesk,
  { message, tra_loi_id }: ChatRequest,
  open: TopicRecord,
  taiLuc: number,
  tenTep: readonly string[],
): Promise<TopicDecision> {
  const latest = store.tinCuoiThread(MAIN_THREAD_ID);
  return decideTopic(
    {
      noiDung: message,
      taiLuc,
      ...(tenTep.length ? { tenTep } : {}),
      ...(typeof tra_loi_id === "string" ? { traLoiId: tra_loi_id } : {}),
    },
    {
      ...(open.trongTam ? { trongTam: open.trongTam } : {}),
      cacTin: store.cuoiChuDe(open.chuDeId, tailLength),
      ...(latest ? { tinCuoi: latest } : {}),
      ungVien: store
        .cacChuDe(MAIN_THREAD_ID, recentTopics.looked)
        .filter(topic => topic.chuDeId !== open.chuDeId && isRecent(topic, taiLuc))
        .flatMap(({ chuDeId, trongTam }) => (trongTam ? [{ chuDeId, trongTam }] : []))
        .slice(0, recentTopics.kept),
    },
    {
      embed: gateway.embed,
      phanLoai: gateway.classifier(tenTep),
      cuoiChuDeCua: id => buildTopicContext(store.cuoiChuDe(id, tailLength)),
      ...(thresholds ? { cauHinh: thresholds } : {}),
    },
  );
}

function isRecent({ trangThai, dongLuc = 0 }: TopicRecord, now: number): boolean {
  return trangThai === "dang_mo" || now - dongLuc < recentTopics.ageMs;
}

/**
 * Gives the message the topic that the decision names. Where that cannot be stored, as on a full disk, it stays with
 * the open one: the question and its answer are stored once there is room.
 */
function settle(
  desk: TopicDesk,
  decision: TopicDecision,
  open: TopicRecord,
  text: string,
  at: number,
): { topicId: string; opened: boolean } {
  try {
    return desk.store.cungLuc(() => {
      const placed = follow(desk, decision, open, text, at);
      learn(desk, placed.topicId, decision.embed);
      return placed;
    });
  } catch (error) {
    console.warn("[chu-de] không ghi được chủ đề:", error);
    return { topicId: open.chuDeId, opened: false };
  }
}

/** The topic that the decision names, opened when it is a new one. */
function follow(
  desk: TopicDesk,
  decision: TopicDecision,
  open: TopicRecord,
  text: string,
  at: number,
): { topicId: string; opened: boolean } {
  if (decision.cungChuDe) return { topicId: open.chuDeId, opened: false };
  if (decision.chuDeUngVien) return { topicId: decision.chuDeUngVien, opened: false };
  cutTopic(desk, open.chuDeId, at);
  return { topicId: openTopic(desk, text, at).chuDeId, opened: true };
}

/** Moves the topic's centroid towards the message. */
function learn({ store }: TopicDesk, topicId: string, embedding: number[] | undefined): void {
  const topic = store.chuDe(topicId);
  if (!topic || !embedding) return;
  store.luuChuDe({ ...topic, trongTam: updateCentroid(topic.trongTam, embedding) });
}

function attachmentNames(attachments: unknown): string[] {
  if (!Array.isArray(attachments)) return [];
  return attachments
    .flatMap(({ id }) => (typeof id === "string" ? [baseName(id)] : []))
    .filter(name => name !== "");
}
