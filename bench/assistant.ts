/*
 * Runs the assistant's own handlers on the memory platform with a local gateway, and times them in
 * turn with bare counterparts: a plain fetch to the same gateway, and a SELECT on a second
 * connection to the same database. The top-level steps depend on their order: the platform is in
 * use and the store is full before the assistant is registered, and the gateway's address and the
 * session are set before the first question. Both pairs go through `shortest`, and `report` makes
 * the process fail when a limit is exceeded.
 */
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { mainBridge } from "../bridge/main.ts";
import { registerAssistant } from "../main/assistant/index.ts";
import { moKhoSqlite } from "../main/assistant/topics/sqlite-store.ts";
import { MAIN_THREAD_ID } from "../main/assistant/topics/store.ts";
import { writeSession } from "../main/common/session.ts";
import { usePlatform } from "../platform/current.ts";
import { memoryPlatform } from "../platform/memory/index.ts";
import { startGateway } from "../services/gateway/index.ts";
import { report, shortest } from "./common/measure.ts";

/**
 * How long a user waits for the first word of an answer and for a page of older messages, with 100,000 messages
 * stored, beside the least that any client must do.
 */

const messageCount = 100_000;
const messagesPerTopic = 50;
const start = Date.UTC(2026, 0, 1);

const folder = mkdtempSync(join(tmpdir(), "tavri-bench-assistant-"));
const platform = memoryPlatform({ folder });
usePlatform(platform);
const database = join(platform.app.folder("userData"), "chu-de", "chu-de.sqlite");
mkdirSync(platform.app.folder("userData"), { recursive: true });
fillStore();

const account = { user: "lan", fullName: "Lan", email: "", school: null };
const gateway = await startGateway({
  folder: join(folder, "gateway"),
  pieceEveryMs: 0,
  accountOf: () => account,
});
process.env.TAVRI_GATEWAY_URL = gateway.url;
writeSession({
  ...account,
  siteUrl: "https://account.korvo.example",
  mode: "personal",
  roleLabel: "",
  kind: "korvo-session",
  accessToken: "token",
});
registerAssistant();
const { page } = platform.windows.create({ title: "Tavri", bridge: mainBridge });

const body = {
  message: "Một câu hỏi về kế hoạch năm học của tổ toán",
  attachments: [],
  model_alias: "pirro",
};

/** From the question to the first piece of the answer that the page is sent. */
async function firstWord(): Promise<number> {
  // Empties the record of sent messages, so that it does not grow from turn to turn.
  page.sent.length = 0;
  const asked = performance.now();
  let heard = 0;
  const { send } = page;
  // Wraps `send` for this one question. `||=` keeps the time of the first message only, since
  // `heard` is no longer 0 after it. `send` was taken off its object, hence the `call` with
  // `page`.
  page.send = (channel, ...values) => {
    heard ||= performance.now();
    return send.call(page, channel, ...values);
  };
  await platform.channels.ask(page, "pirro:chat", { requestId: `req_${asked}`, body });
  // Without this, each turn would wrap the wrapper of the turn before.
  page.send = send;
  return heard - asked;
}

async function firstWordOfBareClient(): Promise<number> {
  const asked = performance.now();
  const reply = await fetch(`${gateway.url}/v1/pirro/chat`, {
    method: "POST",
    headers: { Authorization: "Bearer token", "Content-Type": "application/json" },
    body: JSON.stringify(body),
  });
  const reader = reply.body?.getReader();
  await reader?.read();
  // Taken before the rest of the answer is cancelled, so that closing the stream does not count.
  const heard = performance.now();
  await reader?.cancel();
  return heard - asked;
}

/**
 * The middle of the conversation. Message i has the time start + i * 1000, so the page asked for
 * holds the messages 49,999 down to 49,950.
 */
const olderThan = start + (messageCount / 2) * 1000;
const client = new DatabaseSync(database, { readOnly: true });
const query = client.prepare(
  "SELECT * FROM messages WHERE thread_id = ? AND tai_luc < ? ORDER BY tai_luc DESC LIMIT 50",
);

/** Mean time of one page of older messages, over the channel that the chat uses. */
async function olderMessages(): Promise<number> {
  const asked = performance.now();
  for (let i = 0; i < 100; i++) await platform.channels.ask(page, "chu-de:tin-cu", olderThan, 50);
  // `shortest` takes a returned number as the run's own time, so it compares means of 100
  // requests.
  return (performance.now() - asked) / 100;
}
async function bareQuery(): Promise<number> {
  const asked = performance.now();
  for (let i = 0; i < 100; i++) query.all(MAIN_THREAD_ID, olderThan);
  return (performance.now() - asked) / 100;
}

const word = await shortest(firstWord, firstWordOfBareClient, 20);
// A difference and not a ratio: the gateway's own time is in both figures and cancels out.
report(
  "the first word of an answer, more than for a bare client",
  word.ours - word.plain,
  50,
  " ms",
);
const page50 = await shortest(olderMessages, bareQuery, 20);
report("50 older messages, against the bare query", page50.ours / page50.plain, 3, "×");

// Closed before the folder that holds the database is removed.
client.close();
await gateway.close();
rmSync(folder, { recursive: true, force: true });

/**
 * Called further up, which works because function declarations are hoisted. The constants it reads
 * are not, so they have to stay above that call.
 */
function fillStore(): void {
  const store = moKhoSqlite(database);
  const trongTam = Array.from({ length: 1024 }, (_, i) => Math.sin(i) / 32);
  store.cungLuc(() => {
    for (let i = 0; i < messageCount; i++) {
      const taiLuc = start + i * 1000;
      const chuDeId = `cd_${Math.floor(i / messagesPerTopic)}`;
      store.themTin({
        id: `m_${i}`,
        threadId: MAIN_THREAD_ID,
        vai: i % 2 ? "assistant" : "user",
        noiDung: "Một câu về kế hoạch năm học. ".repeat(i % 2 ? 30 : 2),
        taiLuc,
        chuDeId,
        moChuDe: 0,
      });
      // The topic is stored once, with the first of its 50 messages: at i = 0, 50, 100 and so on,
      // 2,000 topics in all.
      if (i % messagesPerTopic) continue;
      // Only the last topic stays "dang_mo": it begins at message 99,950, and 99,950 + 50 is not
      // below 100,000.
      store.luuChuDe({
        chuDeId,
        ten: `Chủ đề ${i}`,
        trangThai: i + messagesPerTopic < messageCount ? "da_dong" : "dang_mo",
        giaiQuyet: 0,
        trongTam,
        moLuc: taiLuc,
        dongLuc: taiLuc,
        phien: 1,
      });
    }
  });
}
