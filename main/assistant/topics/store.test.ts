/*
 * Holds the SQLite and JSON stores to one contract by running the same tests on both, then checks
 * what is special to each: the table layout, the fallback to JSON, the copy of a damaged file and
 * the device id. Each test works on real files in a temporary folder of its own. Persistence is
 * checked by opening a second store on the same path while the first is still in use, so data must
 * be on disk without a close.
 */
import { mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { TopicMessage, TopicRecord } from "../../../bridge/records/topics.ts";
import { readDeviceId } from "./device-id.ts";
import { importConversationCache } from "./import-cache.ts";
import { KhoJson } from "./json-store.ts";
import { openTopicStore } from "./open-store.ts";
import { moKhoSqlite } from "./sqlite-store.ts";
import { MAIN_THREAD_ID, type TopicStore } from "./store.ts";

let folder: string;
// A new folder per test, so no test finds a database, a cache or a device id left by another.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tavri-topics-"));
});

/**
 * The text equals the id unless overridden, so a test can tell by noiDung which copy of a message
 * was kept.
 */
function message(id: string, taiLuc: number, more: Partial<TopicMessage> = {}): TopicMessage {
  const threadId = MAIN_THREAD_ID;
  return { id, threadId, vai: "user", noiDung: id, taiLuc, chuDeId: "cd_1", moChuDe: 0, ...more };
}
function topic(chuDeId: string, moLuc: number, more: Partial<TopicRecord> = {}): TopicRecord {
  return { chuDeId, ten: "", trangThai: "dang_mo", giaiQuyet: 0, moLuc, phien: 1, ...more };
}
const ids = (messages: TopicMessage[]) => messages.map(({ id }) => id).join(" ");

// The stores are given as functions, because `folder` has no value yet when the tests are
// collected. Calling open() again within a test gives a second store on the same file, which
// stands for a restart.
describe.each([
  ["SQLite", () => moKhoSqlite(join(folder, "chu-de.sqlite"))],
  ["JSON", () => new KhoJson(join(folder, "chu-de.json"))],
] as [string, () => TopicStore][])("the %s store", (_name, open) => {
  test("keeps messages by time and topic, and over a restart", () => {
    const store = open();
    const whole = message("b", 20, { vai: "assistant", moChuDe: 1, traLoiId: "a", meta: "{}" });
    // Added out of order and with b and c both at 20, so the expected "a b c" must come from
    // sorting by time and then id.
    for (const each of [message("c", 20), whole, message("a", 10), message("x", 30)]) {
      store.themTin(each);
    }
    // The same id again with another time and text: the checks below expect the first copy, at 10.
    store.themTin(message("a", 99, { noiDung: "again" }));
    // The unknown id must neither throw nor keep x from moving.
    store.doiChuDeTin(["x", "unknown"], "cd_2");

    for (const reader of [store, open()]) {
      expect(reader.tinTheoId("b")).toMatchObject(whole);
      expect(reader.tinTheoId("a")).toMatchObject({ taiLuc: 10, noiDung: "a" });
      expect(reader.tinTheoId("unknown")).toBeNull();
      expect(ids(reader.tinChuDe("cd_1"))).toBe("a b c");
      // The bound is exclusive: x at 30 drops out, and of a, b and c the newest two come newest
      // first. The next line asks for the end of a topic, which comes oldest first instead.
      expect(ids(reader.tinThreadTruoc(MAIN_THREAD_ID, 30, 2))).toBe("c b");
      expect(ids(reader.cuoiChuDe("cd_1", 2))).toBe("b c");
      expect(reader.tinCuoiThread(MAIN_THREAD_ID)?.id).toBe("x");
      // Only x has moved to cd_2, and the thread holds a, b, c and x, so the repeated a is not
      // counted.
      expect([reader.demTinChuDe("cd_2"), reader.soTinThread(MAIN_THREAD_ID)]).toEqual([1, 4]);
    }
  });

  test("settles a stored message without touching its text", () => {
    const store = open();
    store.themTin(message("a", 10));
    // Passes a different time and text on purpose: only the topic and the other settled fields may
    // change.
    store.chotTin(message("a", 99, { noiDung: "other", chuDeId: "cd_9", moChuDe: 1 }));
    // Settling is an update and not an insert, so the count below stays at 1.
    store.chotTin(message("unknown", 10));
    expect(store.tinTheoId("a")).toMatchObject({ noiDung: "a", taiLuc: 10, chuDeId: "cd_9" });
    expect(store.soTinThread(MAIN_THREAD_ID)).toBe(1);
  });

  test("keeps topics, and knows the one opened last", () => {
    const store = open();
    const closed = topic("cd_3", 30, { trangThai: "da_dong", dongLuc: 31, ten: "ba" });
    for (const each of [topic("cd_1", 10), topic("cd_2", 20, { trongTam: [0.6, 0.8] }), closed]) {
      store.luuChuDe(each);
    }
    // Shares the time 20 with cd_2 but is saved later, so it must come after cd_2 in the list and
    // lose to it as the open topic.
    store.luuChuDe(topic("cd_same", 20));
    // Saving a known id replaces its fields in place; the list below still has four topics.
    store.luuChuDe(topic("cd_1", 10, { ten: "một", giaiQuyet: 1, phien: 4 }));
    for (const reader of [store, open()]) {
      expect(reader.cacChuDe(MAIN_THREAD_ID).map(({ chuDeId }) => chuDeId)).toEqual([
        "cd_3",
        "cd_2",
        "cd_same",
        "cd_1",
      ]);
      expect(reader.cacChuDe(MAIN_THREAD_ID, 1)).toEqual([closed]);
      // cd_3 is the newest at 30 but closed, so the search passes over it to cd_2. The exact match
      // also proves that the centroid comes back as numbers.
      expect(reader.chuDeDangMo(MAIN_THREAD_ID)).toEqual(
        topic("cd_2", 20, { trongTam: [0.6, 0.8] }),
      );
      expect(reader.chuDe("cd_1")).toMatchObject({ ten: "một", giaiQuyet: 1, phien: 4 });
      expect(reader.chuDe("unknown")).toBeNull();
    }
  });

  test("takes the page's conversations in once, as closed topics", async () => {
    const cache = join(folder, "conversations.json");
    const said = (id: string, role = "user") => ({ id, role, content: id });
    // Covers the awkward input: the later conversation listed first, a fractional time, one
    // conversation without messages and one without a usable id. The last two must give no topic.
    const conversations = [
      { id: "late", title: "Sau", last_message_at: 5000.5 },
      { id: "early", title: "Trước", last_message_at: 1000 },
      { id: "empty", title: "Trống", last_message_at: 1 },
      { id: "", title: "Không id" },
    ];
    const messagesByConv = {
      late: [said("m1"), said("m3", "assistant")],
      early: [said("m1"), said("m2", "assistant")],
      empty: [],
    };
    writeFileSync(cache, JSON.stringify({ conversations, messagesByConv }));
    vi.spyOn(console, "info").mockReturnValue();
    const store = open();
    await importConversationCache(store, cache);
    // The second import meets an emptied cache and a filled store; the expectations below hold
    // only if it leaves the stored topics alone.
    writeFileSync(cache, "{}");
    await importConversationCache(store, cache);

    // 5000.5 is cut to the whole millisecond 5000. Both topics arrive closed, with dongLuc 1 ms
    // after moLuc.
    expect(store.cacChuDe(MAIN_THREAD_ID)).toEqual([
      topic("late", 5000, { ten: "Sau", trangThai: "da_dong", dongLuc: 5001 }),
      topic("early", 1000, { ten: "Trước", trangThai: "da_dong", dongLuc: 1001 }),
    ]);
    // The cache gives these messages no times, so they are spaced from the conversation's own: m1
    // at 1000 and m2 at 1001. Only the first one opens the topic.
    expect(store.tinChuDe("early")).toMatchObject([
      { id: "m1", taiLuc: 1000, moChuDe: 1, vai: "user" },
      { id: "m2", taiLuc: 1001, moChuDe: 0, vai: "assistant" },
    ]);
    // Both conversations hold a message "m1": the first one keeps it.
    expect(ids(store.tinChuDe("late"))).toBe("m3");
  });
});

// Pins the columns, their types and their NOT NULL marks as a separate read-only connection sees
// them, while the store is still open. A change to the schema has to be repeated here.
test("any SQLite client reads the database's tables", () => {
  const path = join(folder, "chu-de.sqlite");
  const store = moKhoSqlite(path);
  store.themTin(message("a", 10));
  const client = new DatabaseSync(path, { readOnly: true });
  const columns = (table: string) =>
    client
      .prepare(`PRAGMA table_info(${table})`)
      .all()
      .map(column => `${column.name} ${column.type}${column.notnull ? " !" : ""}`)
      .join(", ");
  // The "!" stands for NOT NULL. The id has none, because SQLite does not imply NOT NULL for a
  // TEXT primary key.
  expect(columns("messages")).toBe(
    "id TEXT, thread_id TEXT !, role TEXT !, content TEXT !, tai_luc INTEGER !, chu_de_id TEXT !, " +
      "mo_chu_de INTEGER !, tra_loi_id TEXT, meta TEXT, dong_bo INTEGER !",
  );
  expect(columns("chu_de")).toBe(
    "chu_de_id TEXT, ten TEXT, trang_thai TEXT !, giai_quyet INTEGER !, trong_tam TEXT, " +
      "mo_luc INTEGER !, dong_luc INTEGER, phien INTEGER !",
  );
  // The message was added without dongBo, so the 1 comes from the store's default.
  expect(client.prepare("SELECT id, dong_bo FROM messages").all()).toEqual([
    { id: "a", dong_bo: 1 },
  ]);
});

test("a database that does not open leaves the conversation to the file beside it", () => {
  const path = join(folder, "chu-de.sqlite");
  // Repeated to well over a thousand bytes, more than SQLite's 100-byte file header, so the engine
  // has a full header to reject.
  writeFileSync(path, "this is no database, and long enough for the engine to see it ".repeat(20));
  const warning = vi.spyOn(console, "warn").mockReturnValue();
  const store = openTopicStore(path);
  store.themTin(message("a", 10));
  // The failure is reported once, and the message then lands in chu-de.json beside the database,
  // under "tin".
  expect(warning).toHaveBeenCalledOnce();
  expect(JSON.parse(readFileSync(join(folder, "chu-de.json"), "utf8")).tin).toHaveLength(1);
});

test("a damaged file is kept aside when the store begins anew", () => {
  const path = join(folder, "chu-de.json");
  // JSON broken off in the middle, as an interrupted write could leave it.
  writeFileSync(path, '{"tin": [{"id": "a"');
  const store = new KhoJson(path);
  store.themTin(message("b", 10));
  // The copy must match the damaged text exactly, so that what is left can still be recovered by
  // hand. The store in its place starts empty and holds only b after reopening.
  expect(readFileSync(`${path}.hong`, "utf8")).toBe('{"tin": [{"id": "a"');
  expect(ids(new KhoJson(path).tinChuDe("cd_1"))).toBe("b");
});

test("an installation keeps its device id and never overwrites a damaged one", () => {
  const id = readDeviceId(folder);
  expect(id).toMatch(/^tb_[0-9a-z]+_[0-9a-z]{1,6}$/);
  expect(readDeviceId(folder)).toBe(id);
  // Valid JSON without a usable id: the reader must not return the former id, and the test leaves
  // open which one it gives.
  writeFileSync(join(folder, "thiet-bi.json"), '{"id":""}');
  expect(readDeviceId(folder)).not.toBe(id);
  // A file that does not parse gives the fixed id "tb_khong_ro" instead of a newly made one.
  writeFileSync(join(folder, "thiet-bi.json"), "{");
  expect(readDeviceId(folder)).toBe("tb_khong_ro");
});
