/*
 * Tests a chat turn from the page's request to the events that it hears, against a scripted
 * gateway and an in-memory window. Each test sets `chatReply`, starts a turn through the
 * `pirro:chat` channel, and then checks three places: the events sent to the page, the requests
 * that the gateway recorded, and the stored topics. The setup renews window, gateway and account
 * each time, because topics outlive a single test. Other gateway paths get a 503, so the tests
 * also cover what happens when the smaller requests are refused.
 */
import type { ServerResponse } from "node:http";
import { setTimeout as pause } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ChatTurnEnd } from "../../../bridge/records/chat.ts";
import type { MemoryPage } from "../../../platform/memory/index.ts";
import { deleteSession, writeSession } from "../../common/session.ts";
import { handedOffRequests } from "../../shell/document-agent/index.ts";
import { memoryWindow } from "../../shell/tabs/testing.ts";
import { parseSseFrame } from "../event-stream.ts";
import { registerAssistant } from "../index.ts";
import {
  type AskedRequest,
  chatRequest,
  eventsOf,
  type ScriptedReply,
  type ScriptedServer,
  scriptedServer,
  sessionOf,
} from "../testing.ts";

let main: ReturnType<typeof memoryWindow>;
let gateway: ScriptedServer;
/** Another one in each test: topics stay open for a whole run. */
let user = "lan";
let chatReply: (request: AskedRequest) => ScriptedReply;

beforeEach(async () => {
  main = memoryWindow();
  // `chatReply` is looked up at each request, so a test may assign it after the server has started
  // and even replace it between two turns.
  gateway = await scriptedServer(request =>
    request.name === "POST /v1/pirro/chat" ? chatReply(request) : 503,
  );
  process.env.TAVRI_GATEWAY_URL = gateway.url;
  // The name grows by one letter per test, from `lann` to `lannn` and so on, which also changes
  // the token that the gateway sees.
  user += "n";
  writeSession(sessionOf(user));
  registerAssistant();
});
afterEach(() => {
  gateway.close();
  // Assigning undefined would leave the text "undefined" in the environment, so the variable is
  // deleted.
  delete process.env.TAVRI_GATEWAY_URL;
});

const ask = <T>(channel: string, ...args: unknown[]) =>
  main.platform.channels.ask<T>(main.window.page, channel, ...args);
const chat = (message = "Soạn đề toán lớp 5", requestId = "req_1") =>
  ask<ChatTurnEnd>("pirro:chat", { requestId, body: chatRequest(message) });
/**
 * The list grows over all turns of a test, so a second turn is checked by its last entry or by a
 * longer list.
 */
const heard = () => eventsOf(main.window.page);
const kinds = () => heard().map(({ event }) => event);

const frame = (event: string, data: unknown) =>
  `event: ${event}\ndata: ${JSON.stringify(data)}\n\n`;
const streaming = (text: string) => (response: ServerResponse) => void response.end(text);
const done = frame("done", { message_id: "m_1", conversation_id: "c_1", title: "Đề" });

/** Every kind of event, and what a page does not need to see. */
const everything: [string, unknown][] = [
  ["status", { text: "Đang đọc…" }],
  ["delta", { text: "Chào " }],
  ["tool_call", { id: "t", tool: "web_search", display: "Tra cứu" }],
  ["tool_result", { id: "t", summary: "2 nguồn" }],
  ["delta", { text: "bạn." }],
  ["citation", { n: 1, entity: "e", title: "t", scope: "org", page: null }],
  ["table", { title: "t", columns: ["a"], rows: [["1"]] }],
  ["chart", { type: "bar", title: "t", labels: ["a"], datasets: [{ label: "x", data: [1] }] }],
  ["handoff", { id: "h", target: "telvo", kind: "docs", title: "t" }],
  ["usage", { prompt_tokens: 1, completion_tokens: 2, model: "x" }],
  ["chu_de_moi", { chu_de_id: "cd_x" }],
];
/**
 * The opening comment and the ping without data must not reach the page, nor may the last frame,
 * which has no blank line to end it.
 */
const wire = `: hello\n\nevent: ping\n\n${everything.map(([event, data]) => frame(event, data)).join("")}${done}event: cut`;

test.each([
  ["in one piece", "\n", Number.POSITIVE_INFINITY],
  ["byte by byte", "\n", 1],
  ["byte by byte with the other line ending", "\r\n", 1],
  ["in pieces that cut letters and line ends", "\r\n", 7],
])("the answer reaches the page event by event: %s", async (_name, lineEnd, size) => {
  const bytes = Buffer.from(wire.replaceAll("\n", lineEnd));
  chatReply = () => async response => {
    // With an infinite size the first piece is the whole text and the loop ends after one round.
    for (let start = 0; start < bytes.length; start += size) {
      response.write(bytes.subarray(start, start + size));
      // Pauses about once in 256 bytes, so that the pieces arrive in several reads without a wait
      // for each byte. With size 7, start 252 does not pause, but 259 does, since 259 % 256 is 3.
      if (start % 256 < size) await pause(1);
    }
    response.end();
  };
  expect(await chat()).toEqual({ broken: false });
  const expected = everything.map(([event, data]) => ({ event, data }));
  // The array must match in length as well, so a leaked ping or cut frame would fail here. The
  // closing `chu_de` event is added after the gateway's `done`.
  expect(heard()).toMatchObject([
    ...expected,
    { event: "done" },
    {
      event: "chu_de",
      data: { mo_chu_de: true, cat_boi: "model_chinh", ten_chu_de: "Soạn đề toán lớp 5" },
    },
  ]);
  expect(gateway.asked("POST /v1/pirro/chat")[0]).toMatchObject({
    headers: {
      accept: "text/event-stream",
      authorization: `Bearer token-${user}`,
      "user-agent": "Tavri/2.3.16",
    },
    body: { client: "tavri@2.3.16", message: "Soạn đề toán lớp 5", mo_chu_de: false, ngu_canh: [] },
  });
  // The two deltas are stored as one message under the id from `done`. The added millisecond keeps
  // a message stored just now before the time limit.
  expect(await ask("chu-de:tin-cu", Date.now() + 1, 1)).toMatchObject([
    { vai: "assistant", noiDung: "Chào bạn.", id: "m_1" },
  ]);
});

// In the first case the later event name wins and loses its trailing space, and both data lines
// are joined before they are parsed as JSON. Without a name the event is `message`, text that is
// not JSON stays text, and a frame without data yields nothing.
test.each([
  ['event: a\nevent: b \ndata: {"x"\ndata: :1}', { event: "b", data: { x: 1 } }],
  ["id: 1\ndata: text", { event: "message", data: "text" }],
  ["event: a\n:comment", undefined],
])("a frame %j", (text, expected) => expect(parseSseFrame(text)).toEqual(expected));

// The second `done` is passed on, but the topic is announced once, after the first, and already
// under its new name.
test("topic commands are carried out and their results come before the gateway's own frame", async () => {
  const commands = { lenh_json: '[{"lenh":"doi_ten_chu_de","ten":"Toán 5"}]' };
  chatReply = () => streaming(frame("chu_de_lenh", commands) + done + done);
  await chat();
  expect(heard()).toMatchObject([
    {
      event: "chu_de_lenh",
      data: { ok: true, nhat_ky: "Pirro đặt lại tên chủ đề thành “Toán 5”" },
    },
    { event: "chu_de_lenh", data: commands },
    { event: "done" },
    { event: "chu_de", data: { ten_chu_de: "Toán 5" } },
    { event: "done" },
  ]);
});

test("a gateway that does not know topics is asked again without them", async () => {
  chatReply = ({ body }) => ("chu_de_id" in body ? 422 : streaming(done));
  vi.spyOn(console, "warn").mockReturnValue();
  await chat();
  expect(kinds()).toEqual(["done", "chu_de"]);
  chatReply = () => 422;
  await chat();
  // Two requests for each turn: the first turn succeeds on its second try, while the other is
  // refused twice and then gives up with an error.
  expect(gateway.asked("POST /v1/pirro/chat")).toHaveLength(4);
  expect(heard().at(-1)?.data).toEqual({
    code: "model_error",
    message_vi: "Pirro không nhận yêu cầu này. Hãy thử lại; nếu vẫn vậy, hãy báo người quản trị.",
  });
});

// Only an end with neither `done` nor `error` counts as broken. A torn connection gets an `error`
// event added for the page, so it does not. The tear waits until the delta has been written, or
// the page might hear nothing of it.
test.each<[string, (response: ServerResponse) => void, string[], boolean]>([
  ["ends early", response => response.end(frame("delta", { text: "a" })), ["delta"], true],
  ["ends with an error", response => response.end(frame("error", {})), ["error"], false],
  [
    "is torn off",
    response => response.write(frame("delta", { text: "a" }), () => response.destroy()),
    ["delta", "error"],
    false,
  ],
])("a stream that %s", async (_name, answer, expected, broken) => {
  chatReply = () => answer;
  expect(await chat()).toEqual({ broken });
  expect(kinds()).toEqual(expected);
});

test("a stop ends the turn everywhere and says nothing more", async () => {
  const page = main.platform.pages.createView({}).page as MemoryPage;
  handedOffRequests.set("req_1", page);
  let closed = false;
  chatReply = () => response => {
    response.write(frame("delta", { text: "a" }));
    response.once("close", () => {
      closed = true;
    });
  };
  // Not awaited yet: the scripted answer never ends by itself, so the turn can finish only through
  // the cancel below.
  const turn = chat();
  await expect.poll(() => kinds()).toEqual(["delta"]);
  await ask("pirro:cancel", "req_1");
  expect(await turn).toEqual({ broken: false });
  await expect.poll(() => closed).toBe(true);
  // Read afresh at each poll, and undefined until the cancel request has reached the gateway.
  const cancelled = () => gateway.asked("POST /v1/pirro/cancel")[0]?.body;
  await expect.poll(cancelled).toEqual({ run_id: "req_1" });
  expect(page.sent).toEqual([{ channel: "dunmo:agent-cancel", values: ["req_1"] }]);
  // Neither `done`, `error` nor `chu_de` follows the delta, and the handed-off request is
  // forgotten.
  expect([kinds(), handedOffRequests.size]).toEqual([["delta"], 0]);
});

test("without a gateway the direct path answers, or says what it lacks", async () => {
  gateway.close();
  await chat();
  expect(heard()).toMatchObject([{ event: "error", data: { code: "thieu_khoa" } }]);
});

// Signs in as a second account, whose history and context must be empty, then signs out and
// returns to the first.
test("one account never sees or sends what another said", async () => {
  chatReply = () => streaming(done);
  await chat("Điểm của lớp 5A");
  writeSession(sessionOf("minh"));
  expect(await ask("chu-de:tin-cu", Date.now() + 1)).toEqual([]);
  expect(await ask("chu-de:dang-mo")).toBeNull();
  await chat("Lịch họp tuần này");
  const [first, second] = gateway.asked("POST /v1/pirro/chat");
  expect([first, second].map(request => request?.body.ngu_canh)).toEqual([[], []]);
  const pushes = gateway.asked("POST /v1/pirro/chu-de");
  for (const { headers, body } of pushes) {
    // The token in the header tells whose push this is, and so which message it may contain.
    const said =
      headers.authorization === `Bearer token-${user}` ? "Điểm của lớp 5A" : "Lịch họp tuần này";
    expect(body.tin[0].noi_dung).toBe(said);
  }
  deleteSession();
  expect(await ask("chu-de:danh-sach")).toEqual([]);
  writeSession(sessionOf(user));
  // Two entries for the account's single turn; the other account's turn adds none.
  expect(await ask("chu-de:tin-cu", Date.now() + 1)).toHaveLength(2);
});

test("the small requests say what went wrong", async () => {
  const error = "Máy chủ của Pirro đang gặp sự cố. Hãy thử lại sau ít phút.";
  const refused = { ok: false, error };
  expect(await ask("pirro:feedback", { message_id: "m" })).toEqual(refused);
  expect(await ask("pirro:delete-conversation", "a/b")).toEqual(refused);
  // The slash in the id is encoded, so it cannot split the path into a further segment.
  expect(gateway.requests.at(-1)?.name).toBe("DELETE /v1/pirro/conversations/a%2Fb");
  // Base address and path are joined as plain text in `gateway.ts`, so a path that begins with `@`
  // could turn the gateway's host into the user part of another address.
  await expect(ask("pirro:get", "@elsewhere.example/")).rejects.toThrow("slash");
  await expect(ask("pirro:get", "/v1/x")).rejects.toThrow("not JSON");

  // Without a session each channel fails in its own way: the chat through an event, the deletion
  // through its reply, and the plain read by rejecting.
  deleteSession();
  await chat();
  expect(heard()).toEqual([
    {
      event: "error",
      data: { code: "not_logged_in", message_vi: "Chưa đăng nhập nên chưa gọi được Pirro." },
    },
  ]);
  expect(await ask("pirro:delete-conversation", "a")).toEqual({
    ok: false,
    error: "Chưa đăng nhập.",
  });
  await expect(ask("pirro:get", "/v1/x")).rejects.toThrow("not_logged_in");
});
