// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ChatAttachment, ChatMessage } from "../../bridge/records/index.ts";
import { signedOut } from "../account/index.ts";
import { type AppState, initialAppState } from "../store/index.ts";
import { createAppStore } from "../store/store.ts";
import { type Answers, testBridge } from "../testing/bridge.ts";
import { teacher } from "../testing/example.ts";
import { putConversationAway, sendMessage, stopTurn } from "./turn.ts";

/**
 * Sent as the message when there are files but no written text.
 */
const fileQuestion = "Xem giúp tôi tệp này.";
/**
 * A null from doctabs:ask means that no document takes the question, and the turn goes on to
 * pirro:chat.
 */
const answering = { "doctabs:ask": () => null, "pirro:cancel": () => {} } satisfies Answers;

/** A page on which a message is written, and the main process that it is sent to. */
function page(state: Partial<AppState> = {}, answers: Answers = {}) {
  // The answers of a test come last and so replace the defaults.
  const bridge = testBridge({ ...answering, "pirro:chat": () => ({ broken: false }), ...answers });
  vi.stubGlobal("tavri", bridge.tavri);
  const store = createAppStore({ ...initialAppState, draft: "Chào Pirro", ...state });
  const send = () => sendMessage(store, fileQuestion);
  /** An event of the turn under way, or of another one. */
  const hear = (event: string, data: unknown, requestId = store.state().requestId ?? "") =>
    bridge.emit("pirro:event", { requestId, event, data });
  const answer = () => store.state().messages.at(-1)?.content;
  return { bridge, store, send, hear, answer };
}
const done = { message_id: "m_1", conversation_id: "c_gateway", title: "Tên" };
const topic = { chu_de_id: "cd_1", tai_luc: 7, tin_user_id: "x" };
const file = (id: string): ChatAttachment => ({
  type: "local_upload_entity",
  id,
  path: id,
  title: "Đề.docx",
  ext: "docx",
  sizeBytes: 3,
});

// The fixed clock gives the request id req_1000, and frames pass when a test says so.
beforeEach(() => vi.useFakeTimers({ now: 1000 }));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a turn goes to Pirro with its defaults, and its events come to the page", async () => {
  const { bridge, store, send, hear, answer } = page({ attachments: [file("/a")] });
  await send();
  // The conversation id agrees with the clock too: 1000 in base 36 is rs, as 27 * 36 + 28.
  expect(bridge.calls("pirro:chat")[0]).toMatchObject([
    {
      requestId: "req_1000",
      body: {
        conversation_id: "c_rs",
        message: "Chào Pirro",
        attachments: [{ type: "local_upload_entity", id: "/a" }],
        model_alias: "pirro",
        scope: { org: true },
      },
    },
  ]);
  hear("delta", { text: "Chào " });
  hear("delta", { text: "ai đó" }, "req_other");
  hear("delta", { text: "cô" });
  // Text waits for the next frame, so the last message is still the question. Then "Chào " and
  // "cô" appear together, without the words of the other request.
  expect(answer()).toBe("Chào Pirro");
  vi.advanceTimersToNextFrame();
  expect(answer()).toBe("Chào cô");

  hear("delta", { text: "!" });
  hear("done", done);
  expect(store.state()).toMatchObject({ streaming: false, activeId: "c_gateway" });
  // The topic may come after the end and puts its time on both question and answer, while a late
  // status is dropped.
  hear("chu_de", topic);
  expect(store.state().messages.map(({ tai_luc }) => tai_luc)).toEqual([7, 7]);
  hear("status", { text: "muộn" });
  expect(store.state().status).toBeUndefined();
});

test("whoever signs in next finds nothing of a conversation, and hears no answer to it", async () => {
  const { bridge, store, send, hear } = page();
  await send();
  const requestId = store.state().requestId;
  store.dispatch({ type: "draft", text: "riêng" });
  store.dispatch({ type: "attach", item: file("/a") });
  putConversationAway(store);
  // The old turn is still running in the main process, since putting a conversation away does not
  // cancel it. Its id must no longer find a place on the page.
  hear("delta", { text: "cô Lan" }, requestId);
  vi.advanceTimersToNextFrame();
  expect(store.state()).toMatchObject({
    messages: [],
    draft: "",
    attachments: [],
    streaming: false,
  });
  expect(bridge.calls("pirro:cancel")).toEqual([]);
});

// The number is how many messages go out, and also how many the thread then holds.
test.each<[string, Partial<AppState>, number]>([
  ["while another turn runs", { streaming: true }, 0],
  ["without a network", { online: false }, 0],
  ["with nothing written", { draft: "  " }, 0],
  ["with a text that is too long", { draft: "x".repeat(16_001) }, 0],
  ["with files alone", { draft: "", attachments: [file("/a")] }, 1],
])("a message %s", async (_, state, sent) => {
  const { bridge, store, send } = page(state);
  await send();
  expect(bridge.calls("pirro:chat")).toHaveLength(sent);
  expect(store.state().messages).toHaveLength(sent);
  // A message that is refused must stay in the draft, or the writer would lose it.
  if (!sent) expect(store.state().draft).toBe(state.draft ?? "Chào Pirro");
  else expect(bridge.calls("pirro:chat")).toMatchObject([[{ body: { message: fileQuestion } }]]);
});

test("the assistant of an open document is asked first, with the last of the talk", async () => {
  const said = (id: number, content = `${id}`): ChatMessage => ({
    id: `m${id}`,
    role: id % 2 ? "assistant" : "user",
    content,
    citations: [],
    tables: [],
    charts: [],
  });
  const messages = [0, 1, 2, 3, 4, 5, 6, 7, 8].map(id => said(id));
  // The blank message is left out before the last eight are counted, so the talk begins at "2";
  // counted in, it would push that one out. The longest text is cut from 20,001 to 20,000.
  const { bridge, store, send } = page(
    { activeId: "c_1", messages: [...messages, said(9, " "), said(10, "x".repeat(20_001))] },
    { "doctabs:ask": () => ({ kind: "docs", accepted: true }), "doctabs:cancel": () => true },
  );
  store.dispatch({ type: "attach", item: file("/a") });
  // This attachment has no local path, and the document's assistant is not given it.
  store.dispatch({ type: "attach", item: { type: "drive_entity", id: "d" } });
  await send();
  const [requestId, text, conversationId, files, history] = bridge.calls("doctabs:ask")[0] ?? [];
  expect([requestId, text, conversationId]).toEqual(["req_1000", "Chào Pirro", "c_1"]);
  expect(files).toEqual([{ path: "/a", name: "Đề.docx", ext: "docx", sizeBytes: 3 }]);
  const talk = (history as { content: string }[]).map(({ content }) => content);
  expect(talk).toEqual(["2", "3", "4", "5", "6", "7", "8", "x".repeat(20_000)]);
  expect(bridge.calls("pirro:chat")).toEqual([]);

  stopTurn(store);
  // The stop goes to the one that took the question, under the id it was asked with.
  expect(bridge.calls("doctabs:cancel")).toEqual([["req_1000"]]);
  expect(store.state().streaming).toBe(false);
});

test("nothing more of a stopped turn reaches the page", async () => {
  const { bridge, store, send, hear, answer } = page();
  await send();
  hear("delta", { text: "Chào" });
  const { requestId } = store.state();
  stopTurn(store);
  hear("delta", { text: " cô" }, requestId);
  hear("error", { code: "x", message_vi: "Hỏng" }, requestId);
  vi.advanceTimersToNextFrame();
  expect(bridge.calls("pirro:cancel")).toEqual([["req_1000"]]);
  expect(store.state()).toMatchObject({ streaming: false, status: undefined });
  // "Chào" was still waiting for its frame when the turn stopped, and is dropped with it.
  expect(answer()).toBe("Chào Pirro");
});

test("a turn that is stopped before its document has answered is not asked anywhere else", async () => {
  // Holds the document's answer back, so that the stop falls between the two questions. The null
  // that follows would otherwise send the turn on to pirro:chat.
  const offered = Promise.withResolvers<null>();
  const { bridge, store, send } = page({}, { "doctabs:ask": () => offered.promise });
  const sent = send();
  stopTurn(store);
  offered.resolve(null);
  await sent;
  expect(bridge.calls("pirro:chat")).toEqual([]);
});

test.each<[string, Answers, RegExp]>([
  ["breaks off", { "pirro:chat": () => ({ broken: true }) }, /bị ngắt/],
  [
    "cannot be sent",
    { "pirro:chat": () => Promise.reject(new Error("Mất kết nối")) },
    /^Không gửi được yêu cầu: Mất kết nối$/,
  ],
])("a turn that %s says so", async (_, answers, status) => {
  const { store, send } = page({}, answers);
  // No event is heard here: the reply to pirro:chat, or its failure, ends the turn by itself.
  await send();
  expect(store.state().streaming).toBe(false);
  expect(store.state().status).toMatch(status);
});

test("a turn that fails since the session has ended leads to the sign-in, and its question stays", async () => {
  const { store, send, hear } = page(
    {},
    { "auth:status": () => teacher, "auth:me": () => signedOut },
  );
  await send();
  hear("error", { code: "model_error", message_vi: "Gateway trả 401." });
  // The account is asked again after the error, so the new state arrives later and is polled for.
  await expect.poll(() => store.state().auth).toEqual({ ...signedOut, expired: true });
  expect(store.state().messages).toHaveLength(1);
});

test.each(["done", "error"])("a turn whose end (%s) cannot be read has ended", async event => {
  const { store, send, hear } = page();
  await send();
  // Neither field has a type that can be read. The turn must end all the same, as a page that is
  // still streaming refuses the next message.
  hear(event, { message_id: {}, code: 5 });
  expect(store.state()).toMatchObject({ streaming: false, status: expect.stringMatching(/ngắt/) });
});

test("events after the end go to the turn's own thread", async () => {
  const { store, send, hear } = page();
  await send();
  hear("delta", { text: "Chào" });
  hear("done", done);
  // Opens an empty thread, so the topic has to find the messages under c_gateway, the id that
  // "done" gave them.
  store.dispatch({ type: "open" });
  hear("chu_de", topic, "req_1000");
  expect(store.state().messages).toEqual([]);
  expect(store.state().messagesByConv.c_gateway?.map(({ tai_luc }) => tai_luc)).toEqual([7, 7]);
});
