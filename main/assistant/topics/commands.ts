/*
 * Carries out the topic commands that come with the gateway's answer. `parseTopicCommands` lets
 * through entries whose `lenh` is a key of the `commands` table, and `applyTopicCommand` calls the
 * handler of that name on the store. Only the name has been checked by then, so the handlers test
 * the other fields themselves and refuse, before writing anything, what they cannot use. Their
 * results carry a log line, the topics touched and, where the command picks one, the new current
 * topic.
 */
import type { TopicCommandResult } from "../../../bridge/records/chat.ts";
import type { TopicRecord } from "../../../bridge/records/topics.ts";
import { MAIN_THREAD_ID, type TopicStore } from "./store.ts";

/** What the gateway's answer may ask of the topics. */
export type TopicCommand = { readonly lenh: keyof typeof commands } & Readonly<
  Record<string, unknown>
>;

/** A command's result, the topics that it changed, and the one that is the current one after it. */
export interface AppliedCommand extends TopicCommandResult {
  /**
   * Entries may be records read before the change, so rely on the id alone and read the topic
   * again for its present state.
   */
  readonly changed: readonly Pick<TopicRecord, "chuDeId">[];
  /**
   * Left out by commands that pick no current topic, such as closing or renaming, and by refusals.
   */
  readonly chuDeHienTai?: string;
}

/** The known commands in a JSON text or value; none when it cannot be read. */
export function parseTopicCommands(value: unknown): TopicCommand[] {
  // Values that are not text take the way through JSON as well. `undefined` has no JSON form, so
  // parsing it throws and yields no commands.
  try {
    const parsed = JSON.parse(typeof value === "string" ? value : JSON.stringify(value));
    const list: unknown[] = Array.isArray(parsed) ? parsed : [parsed];
    // Checks own keys, so an inherited name such as "toString" is no command. A null entry is
    // looked up as "undefined" and dropped.
    return list.filter((entry): entry is TopicCommand =>
      Object.hasOwn(commands, String((entry as TopicCommand | null)?.lenh)),
    );
  } catch {
    return [];
  }
}

/** Carries a command out in the store and says what happened. */
export function applyTopicCommand(
  store: TopicStore,
  command: TopicCommand,
  now: number,
): AppliedCommand {
  return store.cungLuc(() => commands[command.lenh](store, command, now));
}

/** A topic id made from a time. Ids of the same millisecond take the next free one. */
export function freeTopicId(store: TopicStore, time: number, ending = ""): string {
  // With the time 36 and the ending "_ml" the first try is `cd_10_ml`; if that is taken,
  // `cd_11_ml` follows.
  for (let n = time; ; n++) {
    const id = `cd_${n.toString(36)}${ending}`;
    if (!store.chuDe(id)) return id;
  }
}

/**
 * For names taken from a message's text; a name given in a command may be longer.
 */
export const topicNameLimit = 48;
const commandNameLimit = 80;

const nameOf = (topic: TopicRecord) => topic.ten || topic.chuDeId;
const done = (
  nhat_ky: string,
  changed: AppliedCommand["changed"],
  chuDeHienTai?: string,
): AppliedCommand => ({
  ok: true,
  nhat_ky,
  changed,
  ...(chuDeHienTai === undefined ? {} : { chuDeHienTai }),
});
const refused = (nhat_ky: string): AppliedCommand => ({ ok: false, nhat_ky, changed: [] });
/**
 * "" stands for a missing, blank or non-text name. Opening a topic then uses a placeholder, while
 * renaming refuses.
 */
const givenName = (value: unknown) =>
  typeof value === "string" ? value.trim().slice(0, commandNameLimit) : "";

/**
 * The keys are the words that the gateway writes in `lenh`, and the type `TopicCommand` is derived
 * from them. A method added here is therefore accepted from the gateway at once.
 */
const commands = {
  mo_chu_de(store: TopicStore, { ten }: TopicCommand, now: number): AppliedCommand {
    // Read before the new topic is saved, because that one is stored as open too and could be
    // found in its place.
    const before = store.chuDeDangMo(MAIN_THREAD_ID);
    const name = givenName(ten) || "(không tên)";
    const chuDeId = freeTopicId(store, now, "_ml");
    store.luuChuDe({
      chuDeId,
      ten: name,
      trangThai: "dang_mo",
      giaiQuyet: 0,
      moLuc: now,
      phien: 1,
    });
    if (before) store.luuChuDe({ ...before, trangThai: "da_dong", dongLuc: now });
    return done(
      `Pirro mở chủ đề mới “${name}”`,
      [{ chuDeId }, ...(before ? [before] : [])],
      chuDeId,
    );
  },

  dong_chu_de(store: TopicStore, { ket_luan }: TopicCommand, now: number): AppliedCommand {
    const open = store.chuDeDangMo(MAIN_THREAD_ID);
    if (!open) return refused("Pirro định đóng chủ đề nhưng không có chủ đề đang mở");
    store.luuChuDe({ ...open, trangThai: "da_dong", dongLuc: now });
    const conclusion = typeof ket_luan === "string" && ket_luan ? ` — ${ket_luan}` : "";
    return done(`Pirro đóng chủ đề “${nameOf(open)}”${conclusion}`, [open]);
  },

  doi_ten_chu_de(store: TopicStore, { ten }: TopicCommand): AppliedCommand {
    const open = store.chuDeDangMo(MAIN_THREAD_ID);
    if (!open) return refused("Pirro định đổi tên nhưng không có chủ đề đang mở");
    const name = givenName(ten);
    if (!name) return refused("Pirro định đổi tên chủ đề nhưng tên rỗng");
    store.luuChuDe({ ...open, ten: name });
    return done(`Pirro đặt lại tên chủ đề thành “${name}”`, [open]);
  },

  gop_chu_de(store: TopicStore, { tu, vao }: TopicCommand, now: number): AppliedCommand {
    const from = store.chuDe(String(tu ?? ""));
    const into = store.chuDe(String(vao ?? ""));
    if (!from || !into) return refused("Pirro định gộp chủ đề nhưng thiếu một phía");
    // Merged into itself a topic would only lose its open state.
    if (from.chuDeId !== into.chuDeId) {
      // The messages move first; the emptied topic is then kept as a record marked `da_gop`, not
      // deleted.
      moveMessages(store, store.tinChuDe(from.chuDeId), into.chuDeId);
      store.luuChuDe({ ...from, trangThai: "da_gop", dongLuc: now });
    }
    return done(`Pirro gộp “${nameOf(from)}” vào “${nameOf(into)}”`, [from, into], into.chuDeId);
  },

  tach_chu_de(store: TopicStore, { tu_tin }: TopicCommand, now: number): AppliedCommand {
    const anchor = store.tinTheoId(String(tu_tin ?? ""));
    const open = store.chuDeDangMo(MAIN_THREAD_ID);
    if (!anchor || !open) {
      return refused("Pirro định tách chủ đề nhưng không tìm thấy tin mốc");
    }
    const chuDeId = freeTopicId(store, now, "_tc");
    // The anchor and everything from its time on move: of messages at 1, 2 and 3 with the anchor
    // at 2, the last two go. Those of the same millisecond as the anchor go along. The new topic's
    // `moLuc` is the anchor's time, not the time of the split.
    const moved = store.tinChuDe(open.chuDeId).filter(message => message.taiLuc >= anchor.taiLuc);
    store.luuChuDe({
      chuDeId,
      ten: anchor.noiDung.trim().slice(0, topicNameLimit) || `Tách từ ${nameOf(open)}`,
      trangThai: "dang_mo",
      giaiQuyet: 0,
      moLuc: anchor.taiLuc,
      phien: 1,
    });
    moveMessages(store, moved, chuDeId);
    return done(
      `Pirro tách ${moved.length} tin thành chủ đề mới “${chuDeId}”`,
      [open, { chuDeId }],
      chuDeId,
    );
  },

  di_chuyen_tin(store: TopicStore, { ids, chu_de }: TopicCommand): AppliedCommand {
    // Ids that are not texts are dropped; if none remain, the command is refused.
    const messages = (Array.isArray(ids) ? ids : []).filter(id => typeof id === "string");
    const target = store.chuDe(String(chu_de ?? ""));
    if (!messages.length || !target) {
      return refused("Pirro định dời tin nhưng thiếu tin hoặc chủ đề đích");
    }
    // Must be read before the move, while the messages still name the topics that they leave. They
    // then serve as entries of `changed`, where a topic appears once per message taken from it.
    // Unknown ids add nothing.
    const left = messages.flatMap(id => store.tinTheoId(id) ?? []);
    store.doiChuDeTin(messages, target.chuDeId);
    return done(`Pirro dời ${messages.length} tin vào “${nameOf(target)}”`, [target, ...left]);
  },
};

function moveMessages(store: TopicStore, messages: readonly { id: string }[], topicId: string) {
  store.doiChuDeTin(
    messages.map(({ id }) => id),
    topicId,
  );
}
