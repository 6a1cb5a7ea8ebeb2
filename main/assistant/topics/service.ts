import { join } from "node:path";
import type {
  ChatRequest,
  TopicCommandResult,
  TopicEventData,
} from "../../../bridge/records/chat.ts";
import type { TopicRecord } from "../../../bridge/records/topics.ts";
import { baseNameOf } from "../agent-messages.ts";
import type { TopicService } from "../topic-service.ts";
import { updateCentroid } from "./centroid.ts";
import { applyTopicCommand, freeTopicId, parseTopicCommands, topicNameLimit } from "./commands.ts";
import { buildTopicContext } from "./context.ts";
import { decideTopic, type TopicDecision, type TopicThresholds } from "./decision.ts";
import { readDeviceId } from "./device-id.ts";
import { type GatewayAccess, topicGateway } from "./gateway.ts";
import { importConversationCache } from "./import-cache.ts";
import { openTopicStore } from "./open-store.ts";
import { type PendingTopicTurn, PendingTurns } from "./pending-turns.ts";
import { MAIN_THREAD_ID, type TopicStore } from "./store.ts";
import { createTopicSync } from "./sync.ts";

export interface TopicServiceOptions extends GatewayAccess {
  /** The topics' folder "chu-de" lies in it. */
  readonly duongDanUserData: string;
  /** The page's conversation cache, taken into an empty store. */
  readonly duongDanConversations?: string;
  readonly bayGio?: () => number;
  readonly cauHinh?: Partial<TopicThresholds>;
}

const syncEveryMs = 5 * 60_000;
const recentTopics = { looked: 20, kept: 5, ageMs: 48 * 3_600_000 };

/**
 * Opens the topics of one account and begins to exchange them with the gateway. With no store to open, the
 * service does nothing.
 */
export async function createTopicService(options: TopicServiceOptions): Promise<TopicService> {
  const folder = join(options.duongDanUserData, "chu-de");
  let store: TopicStore;
  try {
    store = openTopicStore(join(folder, "chu-de.sqlite"));
  } catch (error) {
    console.warn("[chu-de] không mở được kho, thác chủ đề tắt:", error);
    return noTopics;
  }
  await importConversationCache(store, options.duongDanConversations);
  return topicServiceOf(store, readDeviceId(folder), options);
}

const noTopics: TopicService = {
  chuanBiGui: async (_requestId, body) => body,
  khaiChuDeMoi: () => {},
  nhanLenhChuDe: () => [],
  ghiXong: () => null,
  danhSachChuDe: () => [],
  tinChuDe: () => [],
  chuDeDangMo: () => null,
  tinCu: () => [],
  dongApp: () => {},
};

/** Messages of the open topic that a decision and a context can need. */
const tailLength = 100;

function topicServiceOf(
  store: TopicStore,
  deviceId: string,
  options: TopicServiceOptions,
): TopicService {
  const now = options.bayGio ?? Date.now;
  const gateway = topicGateway(options);
  const turns = new PendingTurns();
  const sync = createTopicSync(
    store,
    MAIN_THREAD_ID,
    now,
    snapshot => gateway.push(snapshot, deviceId),
    since => gateway.pull(since, deviceId),
  );
  const exchange = () => {
    inBackground(sync.keo());
    inBackground(sync.dayLai());
  };
  exchange();
  const timer = setInterval(exchange, syncEveryMs).unref();

  function saveNewTopic(chuDeId: string, name: string, moLuc: number): TopicRecord {
    const ten = name.trim().slice(0, topicNameLimit);
    const opened = { trangThai: "dang_mo", giaiQuyet: 0, moLuc, phien: 1 } as const;
    const topic: TopicRecord = { chuDeId, ten, ...opened };
    store.luuChuDe(topic);
    return topic;
  }

  /** Closes a topic and tells the gateway so. */
  function cut(topic: TopicRecord, at: number): void {
    store.luuChuDe({ ...topic, trangThai: "da_dong", dongLuc: at });
    inBackground(sync.sauKhiCatChuDe(MAIN_THREAD_ID, topic.chuDeId));
  }

  /** Topics that a message may return to. */
  function recent(open: TopicRecord, at: number) {
    return store
      .cacChuDe(MAIN_THREAD_ID, recentTopics.looked)
      .filter(
        ({ chuDeId, trangThai, dongLuc = 0 }) =>
          chuDeId !== open.chuDeId &&
          (trangThai === "dang_mo" || at - dongLuc < recentTopics.ageMs),
      )
      .flatMap(({ chuDeId, trongTam }) => (trongTam ? [{ chuDeId, trongTam }] : []))
      .slice(0, recentTopics.kept);
  }

  /** The topic that the decision names, opened when it is a new one. */
  function follow(decision: TopicDecision, open: TopicRecord, text: string, at: number) {
    if (decision.cungChuDe) return { topic: open, opened: false };
    const returned = decision.chuDeUngVien ? store.chuDe(decision.chuDeUngVien) : null;
    if (returned) return { topic: returned, opened: false };
    cut(open, at);
    return { topic: saveNewTopic(freeTopicId(store, at), text, at), opened: true };
  }

  function freeMessageId(start: string, time: number): string {
    for (let n = time; ; n++) {
      const id = start + n.toString(36);
      if (!store.tinTheoId(id) && !turns.holdsMessage(id)) return id;
    }
  }

  async function prepare(requestId: string, body: ChatRequest): Promise<ChatRequest> {
    const taiLuc = now();
    const open = store.chuDeDangMo(MAIN_THREAD_ID) ?? saveNewTopic("cd_goc", "", taiLuc);
    const latest = store.tinCuoiThread(MAIN_THREAD_ID);
    const tenTep = attachmentNames(body.attachments);
    const decision = await decideTopic(
      {
        noiDung: body.message,
        taiLuc,
        ...(tenTep.length ? { tenTep } : {}),
        ...(typeof body.tra_loi_id === "string" ? { traLoiId: body.tra_loi_id } : {}),
      },
      {
        ...(open.trongTam ? { trongTam: open.trongTam } : {}),
        cacTin: store.cuoiChuDe(open.chuDeId, tailLength),
        ...(latest ? { tinCuoi: latest } : {}),
        ungVien: recent(open, taiLuc),
      },
      {
        embed: gateway.embed,
        phanLoai: gateway.classifier(tenTep),
        cuoiChuDeCua: id => buildTopicContext(store.cuoiChuDe(id, tailLength)),
        ...(options.cauHinh ? { cauHinh: options.cauHinh } : {}),
      },
    );
    const { topic, opened } = follow(decision, open, body.message, taiLuc);
    if (decision.embed) {
      // The topic may have changed while the services were asked.
      const stored = store.chuDe(topic.chuDeId) ?? topic;
      store.luuChuDe({ ...stored, trongTam: updateCentroid(stored.trongTam, decision.embed) });
    }
    const placed = {
      chu_de_id: topic.chuDeId,
      mo_chu_de: opened,
      ...(decision.catBoi ? { cat_boi: decision.catBoi } : {}),
    };
    const ngu_canh = buildTopicContext(store.cuoiChuDe(topic.chuDeId, tailLength), {
      ...(opened ? { chuDeTruoc: { ten: open.ten || "(chủ đề trước)" } } : {}),
    });
    const tinUserId = freeMessageId("u_", taiLuc);
    turns.add(requestId, { ...placed, taiLuc, tinUserId, noiDung: body.message, tenTep });
    return { ...body, ...placed, ngu_canh };
  }

  /** The topic that the gateway has declared for a turn, in place of the one that the turn was given. */
  function declaredTopic({ chu_de_id, noiDung, taiLuc }: PendingTopicTurn): TopicRecord {
    const before = store.chuDe(chu_de_id);
    if (before?.trangThai === "dang_mo") cut(before, taiLuc);
    return saveNewTopic(freeTopicId(store, taiLuc, "_t3b"), noiDung, taiLuc);
  }

  function storeTurn(turn: PendingTopicTurn, done: unknown, answer: string): TopicEventData {
    const { taiLuc, tinUserId, noiDung, tenTep, khaiChuDeMoi } = turn;
    const chuDeId = khaiChuDeMoi ? declaredTopic(turn).chuDeId : turn.chu_de_id;
    const opens = khaiChuDeMoi || turn.mo_chu_de;
    const reason = khaiChuDeMoi ? "model_chinh" : turn.cat_boi;
    const meta = {
      ...(reason ? { cat_boi: reason } : {}),
      ...(tenTep.length ? { dinh_kem_ten: tenTep } : {}),
    };
    store.cungLuc(() => {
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
        id: messageIdOf(done) ?? freeMessageId("a_", now()),
        threadId: MAIN_THREAD_ID,
        vai: "assistant",
        noiDung: answer,
        taiLuc: now(),
        chuDeId,
        moChuDe: 0,
      });
    });
    inBackground(sync.sauKhiGhiTin(MAIN_THREAD_ID));
    return {
      chu_de_id: chuDeId,
      mo_chu_de: opens,
      cat_boi: reason ?? null,
      tai_luc: taiLuc,
      tin_user_id: tinUserId,
      ten_chu_de: store.chuDe(chuDeId)?.ten ?? "",
    };
  }

  return {
    async chuanBiGui(requestId, body) {
      if (typeof body.message !== "string" || !body.message.trim()) return body;
      try {
        return await prepare(requestId, body);
      } catch (error) {
        console.warn("[chu-de] chuanBiGui hỏng, gửi như cũ:", error);
        return body;
      }
    },

    khaiChuDeMoi: requestId => turns.change(requestId, { khaiChuDeMoi: true }),

    nhanLenhChuDe(requestId, commands) {
      const results: TopicCommandResult[] = [];
      try {
        for (const command of parseTopicCommands(commands)) {
          const { chuDeHienTai, ...result } = applyTopicCommand(store, command, now());
          results.push(result);
          if (chuDeHienTai) turns.change(requestId, { chu_de_id: chuDeHienTai });
        }
      } catch (error) {
        console.warn("[chu-de] nhanLenhChuDe hỏng:", error);
      }
      return results;
    },

    ghiXong(requestId, done, answer) {
      try {
        const turn = turns.take(requestId);
        return turn ? storeTurn(turn, done, answer) : null;
      } catch (error) {
        console.warn("[chu-de] ghiXong hỏng:", error);
        return null;
      }
    },

    danhSachChuDe: limit => store.cacChuDe(MAIN_THREAD_ID, limit),
    tinChuDe: topicId => store.tinChuDe(topicId),
    chuDeDangMo: () => store.chuDeDangMo(MAIN_THREAD_ID),
    tinCu: (beforeMs, n = 50) => store.tinThreadTruoc(MAIN_THREAD_ID, beforeMs, n),

    dongApp() {
      clearInterval(timer);
      inBackground(sync.snapshotLanCuoi());
      // The push has read what it sends.
      store.dong();
    },
  };
}

function inBackground(work: Promise<unknown>): void {
  work.catch(error => console.warn("[chu-de] đồng bộ hỏng:", error));
}

function attachmentNames(attachments: unknown): string[] {
  if (!Array.isArray(attachments)) return [];
  return attachments
    .flatMap(({ id }) => (typeof id === "string" ? [baseNameOf(id)] : []))
    .filter(name => name !== "");
}

function messageIdOf(done: unknown): string | undefined {
  const id = (done as { message_id?: unknown } | null)?.message_id;
  return typeof id === "string" && id ? id : undefined;
}
