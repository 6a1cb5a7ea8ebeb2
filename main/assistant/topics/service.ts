/*
 * Runs the topic service for one account over a single store, the gateway and a periodic sync. A
 * request goes through chuanBiGui, which places its message in a topic, then through optional
 * changes to its pending turn, and ends in ghiXong, which takes that turn and stores it with the
 * answer. The request id ties these calls together through the shared `turns`. A turn that fails
 * to store waits in memory and is tried again at the next ghiXong, the next exchange and at
 * dongApp. Failures in placing, commands and storing are logged rather than thrown, so the chat
 * goes on without its topics.
 */
import { join } from "node:path";
import type { TopicCommandResult, TopicEventData } from "../../../bridge/records/chat.ts";
import type { TopicService } from "../../common/shell/topic-service.ts";
import { applyTopicCommand, parseTopicCommands } from "./commands.ts";
import type { TopicThresholds } from "./decision.ts";
import { inBackground, type TopicDesk } from "./desk.ts";
import { readDeviceId } from "./device-id.ts";
import { type GatewayAccess, topicGateway } from "./gateway.ts";
import { importConversationCache } from "./import-cache.ts";
import { openTopicStore } from "./open-store.ts";
import { PendingTurns } from "./pending-turns.ts";
import { placeMessage } from "./place-message.ts";
import { MAIN_THREAD_ID, type TopicStore } from "./store.ts";
import { storeTurn } from "./store-turn.ts";
import { createTopicSync } from "./sync.ts";
import { UnsentChanges } from "./unsent-changes.ts";

export interface TopicServiceOptions extends GatewayAccess {
  /** The topics' folder "chu-de" lies in it. */
  readonly duongDanUserData: string;
  /** The page's conversation cache, taken into an empty store. */
  readonly duongDanConversations?: string;
  readonly bayGio?: () => number;
  readonly cauHinh?: Partial<TopicThresholds>;
}

const syncEveryMs = 5 * 60_000;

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
  // Awaited before the service exists, so the first exchange starts only after the import has
  // ended.
  await importConversationCache(store, options.duongDanConversations);
  return topicServiceOf(store, folder, options);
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

function topicServiceOf(
  store: TopicStore,
  folder: string,
  options: TopicServiceOptions,
): TopicService {
  const deviceId = readDeviceId(folder);
  const unsent = new UnsentChanges(folder);
  const now = options.bayGio ?? Date.now;
  const gateway = topicGateway(options);
  const turns = new PendingTurns();
  // The sync holds the same `unsent` object that nhanLenhChuDe adds to, and its push and pull both
  // carry this installation's device id.
  const sync = createTopicSync(
    store,
    MAIN_THREAD_ID,
    now,
    snapshot => gateway.push(snapshot, deviceId),
    since => gateway.pull(since, deviceId),
    unsent,
  );
  const desk: TopicDesk = { store, gateway, sync, turns, now, thresholds: options.cauHinh };

  /** Turns that the disk had no room for yet, each as what would store it. */
  const unstored = new Set<() => TopicEventData>();
  // Tries the waiting turns in the order they were added and drops each one that succeeds; a
  // failed one stays for the next call. The result belongs to the last entry, which is the turn
  // that ghiXong has just added.
  const storeAll = () => {
    let latest: TopicEventData | null = null;
    for (const store of unstored) {
      // Reset for each entry, so an older turn's data is not returned for a newer one. With two
      // waiting, if the first is stored and the second throws, the result is null.
      latest = null;
      try {
        latest = store();
        unstored.delete(store);
      } catch (error) {
        console.warn("[chu-de] ghiXong hỏng:", error);
      }
    }
    return latest;
  };

  // Waiting turns go first, so that the sync finds them in the store.
  const exchange = () => {
    storeAll();
    inBackground(sync.keo());
    inBackground(sync.dayLai());
  };
  exchange();
  // The first exchange has run at once; later ones come every 300,000 ms. An unreferenced timer
  // does not keep the process alive.
  const timer = setInterval(exchange, syncEveryMs).unref();

  return {
    async chuanBiGui(requestId, body) {
      if (typeof body.message !== "string" || !body.message.trim()) return body;
      try {
        // The await keeps a rejection inside this try; a bare return of the promise would let it
        // pass the catch and reach the caller.
        return await placeMessage(desk, requestId, body);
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
          // Splits the outcome: the caller gets `result`, while the changed topics are marked as
          // unsent and a new current topic redirects the pending turn. If a later command throws,
          // the results gathered so far are still returned.
          const { chuDeHienTai, changed, ...result } = applyTopicCommand(store, command, now());
          for (const topic of changed) unsent.add(topic.chuDeId);
          results.push(result);
          if (chuDeHienTai) turns.change(requestId, { chu_de_id: chuDeHienTai });
        }
      } catch (error) {
        console.warn("[chu-de] nhanLenhChuDe hỏng:", error);
      }
      return results;
    },

    ghiXong(requestId, done, answer) {
      const turn = turns.take(requestId);
      if (!turn) return null;
      // Fixed now, outside the closure, so a turn that is stored minutes later keeps the time of
      // its answer.
      const answeredAt = now();
      unstored.add(() => storeTurn(desk, turn, done, answer, answeredAt));
      return storeAll();
    },

    danhSachChuDe: limit => store.cacChuDe(MAIN_THREAD_ID, limit),
    tinChuDe: topicId => store.tinChuDe(topicId),
    chuDeDangMo: () => store.chuDeDangMo(MAIN_THREAD_ID),
    tinCu: (beforeMs, n = 50) => store.tinThreadTruoc(MAIN_THREAD_ID, beforeMs, n),

    dongApp() {
      // Stopped first, because an exchange after the close would work on a closed store.
      clearInterval(timer);
      storeAll();
      inBackground(sync.snapshotLanCuoi());
      // The push has read what it sends.
      store.dong();
    },
  };
}
