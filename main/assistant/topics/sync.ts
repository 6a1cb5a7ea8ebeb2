import * as z from "zod";
import type { TopicMessage, TopicRecord } from "../../../bridge/records/topics.ts";
import { storeInPieces } from "./pieces.ts";
import { MAIN_THREAD_ID, type TopicStore } from "./store.ts";
import type { UnsentChanges } from "./unsent-changes.ts";

/** A topic with all its messages, as this device and the gateway exchange it. */
export interface TopicSnapshot {
  thread_id: string;
  chu_de_id: string;
  ten: string;
  trang_thai: TopicRecord["trangThai"];
  giai_quyet: boolean;
  phien: number;
  mo_luc: number;
  dong_luc?: number;
  tin: SnapshotMessage[];
}
export interface SnapshotMessage {
  id: string;
  vai: "user" | "assistant";
  noi_dung: string;
  tai_luc: number;
  mo_chu_de: boolean;
  tra_loi_id?: string;
  meta?: Record<string, unknown>;
}

/** Keeps the store and the gateway in step, in the background. None of it ever rejects. */
export interface TopicSync {
  /** After a stored turn: pushes the open topic when that is due. */
  sauKhiGhiTin(threadId: string): Promise<void>;
  /** Pushes a topic that was just cut, as closed. */
  sauKhiCatChuDe(threadId: string, topicId: string): Promise<void>;
  /** Takes in what changed on the gateway; `nhan`: how many topics. */
  keo(): Promise<{ nhan: number }>;
  /** Pushes what could not be pushed, and the changes that wait. */
  dayLai(): Promise<void>;
  snapshotLanCuoi(): Promise<void>;
}

const messagesPerPush = 10;
const longestWait = 60_000;
/** Pulls overlap, so that nothing written while one ran is missed. */
const pullOverlap = 5_000;

/** `push` and `pull` reject when the gateway refuses or cannot be reached. */
export function createTopicSync(
  store: TopicStore,
  threadId: string,
  now: () => number,
  push: (snapshot: TopicSnapshot) => Promise<unknown>,
  pull: (since: number) => Promise<unknown[]>,
  unsent: UnsentChanges,
): TopicSync {
  /** What the thread held, and when, at each topic's last push of this run. */
  const pushed = new Map<string, { count: number; at: number }>();
  const failed = new Set<string>();
  let pullFrom = 0;

  async function pushTopic(topicId: string, closing: boolean): Promise<void> {
    const stored = store.chuDe(topicId);
    if (!stored) return;
    const topic: TopicRecord = {
      ...stored,
      phien: stored.phien + 1,
      ...(closing ? { trangThai: "da_dong", dongLuc: now() } : {}),
    };
    store.luuChuDe(topic);
    if (closing) unsent.add(topicId);
    const { moment } = unsent;
    const count = store.soTinThread(threadId);
    try {
      await push(snapshotOf(threadId, topic, store.tinChuDe(topicId)));
      failed.delete(topicId);
      unsent.sent(topicId, moment);
      pushed.set(topicId, { count, at: now() });
    } catch {
      failed.add(topicId);
    }
  }

  return {
    async sauKhiGhiTin() {
      const open = store.chuDeDangMo(threadId);
      if (!open) return;
      const last = pushed.get(open.chuDeId) ?? { count: 0, at: 0 };
      const due =
        store.soTinThread(threadId) - last.count >= messagesPerPush ||
        now() - last.at >= longestWait ||
        failed.has(open.chuDeId);
      if (due) await pushTopic(open.chuDeId, false);
    },

    sauKhiCatChuDe: (_threadId, topicId) => pushTopic(topicId, true),

    async keo() {
      const startedAt = now();
      const { moment } = unsent;
      try {
        const received = await pull(pullFrom);
        const topics = received.flatMap(value => receivedTopic.safeParse(value).data ?? []);
        await storeInPieces(store, topics, topic =>
          merge(store, topic, unsent.isAhead(topic.chu_de_id, moment)),
        );
        pullFrom = Math.max(0, startedAt - pullOverlap);
        return { nhan: topics.length };
      } catch {
        return { nhan: 0 };
      }
    },

    async dayLai() {
      for (const topicId of new Set([...failed, ...unsent.topics])) await pushTopic(topicId, false);
    },

    async snapshotLanCuoi() {
      const open = store.chuDeDangMo(threadId);
      if (open) await pushTopic(open.chuDeId, false);
    },
  };
}

function snapshotOf(
  threadId: string,
  topic: TopicRecord,
  messages: readonly TopicMessage[],
): TopicSnapshot {
  return {
    thread_id: threadId,
    chu_de_id: topic.chuDeId,
    ten: topic.ten,
    trang_thai: topic.trangThai,
    giai_quyet: topic.giaiQuyet === 1,
    phien: topic.phien,
    mo_luc: topic.moLuc,
    ...(topic.dongLuc === undefined ? {} : { dong_luc: topic.dongLuc }),
    tin: messages.map(message => {
      const meta = recordIn(message.meta);
      return {
        id: message.id,
        vai: message.vai,
        noi_dung: message.noiDung,
        tai_luc: message.taiLuc,
        mo_chu_de: message.moChuDe === 1,
        ...(message.traLoiId ? { tra_loi_id: message.traLoiId } : {}),
        ...(meta ? { meta } : {}),
      };
    }),
  };
}

function recordIn(json: string | undefined): Record<string, unknown> | undefined {
  try {
    const value = JSON.parse(json ?? "null");
    return value && typeof value === "object" && !Array.isArray(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/** What another device may have sent: only the ids are certain, and a strange value counts as none. */
const lenient = <T extends z.ZodType>(schema: T) => schema.nullish().catch(undefined);
/** A number beyond this could be stored, but never be read again. */
const wholeNumber = z.number().transform(Math.trunc).pipe(z.int());
const receivedMessage = z.object({
  id: z.string().min(1),
  vai: lenient(z.enum(["user", "assistant"])),
  noi_dung: lenient(z.string()),
  tai_luc: lenient(wholeNumber),
  mo_chu_de: lenient(z.boolean()),
  tra_loi_id: lenient(z.string()),
  meta: lenient(z.record(z.string(), z.unknown())),
});
const receivedTopic = z.object({
  thread_id: lenient(z.string()),
  chu_de_id: z.string().min(1),
  ten: lenient(z.string()),
  trang_thai: lenient(z.enum(["dang_mo", "da_dong", "da_gop"])),
  giai_quyet: lenient(z.boolean()),
  phien: lenient(wholeNumber),
  mo_luc: lenient(wholeNumber),
  dong_luc: lenient(wholeNumber),
  tin: lenient(z.array(z.unknown())),
});

/**
 * Nothing stored is ever removed; where both sides know something, the gateway's word holds, unless this device is
 * ahead of it: then only new messages are taken.
 */
function merge(store: TopicStore, received: z.infer<typeof receivedTopic>, isAhead: boolean): void {
  const stored = store.chuDe(received.chu_de_id);
  const dongLuc = received.dong_luc ?? stored?.dongLuc;
  const kept = isAhead &&
    stored && { ten: stored.ten, trangThai: stored.trangThai, dongLuc: stored.dongLuc };
  store.luuChuDe({
    chuDeId: received.chu_de_id,
    ten: received.ten ?? stored?.ten ?? "",
    trangThai: received.trang_thai ?? stored?.trangThai ?? "dang_mo",
    giaiQuyet: received.giai_quyet || stored?.giaiQuyet ? 1 : 0,
    ...(stored?.trongTam ? { trongTam: stored.trongTam } : {}),
    moLuc: received.mo_luc ?? stored?.moLuc ?? 0,
    ...(dongLuc === undefined ? {} : { dongLuc }),
    ...kept,
    phien: Math.max(received.phien ?? 1, stored?.phien ?? 1),
  });
  for (const value of received.tin ?? []) {
    const message = receivedMessage.safeParse(value);
    if (!message.success || (isAhead && store.tinTheoId(message.data.id))) continue;
    mergeMessage(store, received, message.data);
  }
}

function mergeMessage(
  store: TopicStore,
  topic: z.infer<typeof receivedTopic>,
  message: z.infer<typeof receivedMessage>,
): void {
  const stored = store.tinTheoId(message.id);
  if (!stored) {
    store.themTin({
      id: message.id,
      threadId: topic.thread_id ?? MAIN_THREAD_ID,
      vai: message.vai ?? "user",
      noiDung: message.noi_dung ?? "",
      taiLuc: message.tai_luc ?? 0,
      chuDeId: topic.chu_de_id,
      moChuDe: message.mo_chu_de ? 1 : 0,
      ...(message.tra_loi_id ? { traLoiId: message.tra_loi_id } : {}),
      ...(message.meta ? { meta: JSON.stringify(message.meta) } : {}),
    });
  } else if (message.mo_chu_de && (!stored.moChuDe || stored.chuDeId !== topic.chu_de_id)) {
    store.chotTin({ ...stored, chuDeId: topic.chu_de_id, moChuDe: 1 });
  }
}
