// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { ChatAttachment, ChatMessage } from "../../bridge/records/index.ts";
import { signedOut } from "../../bridge/signed-out.ts";
import type { AppAction } from "./actions.ts";
import { appReducer } from "./reducer.ts";
import { type AppState, initialAppState } from "./state.ts";

/**
 * Folds the actions over the initial state from left to right, so their order in the array is the
 * order of events. The second argument replaces single fields before the first action.
 */
const after = (actions: AppAction[], state: Partial<AppState> = {}) =>
  actions.reduce(appReducer, { ...initialAppState, ...state });
const file = (id: string): ChatAttachment => ({ type: "local_upload_entity", id });
const message = (id: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: "user",
  content: id,
  citations: [],
  tables: [],
  charts: [],
  ...fields,
});
const ask = (conversationId?: string, content = "Chào Pirro"): AppAction => ({
  type: "user",
  content,
  requestId: "req_1",
  conversationId,
});
const sse = (event: string, data: unknown, conversationId?: string): AppAction => ({
  type: "sse",
  event,
  data,
  conversationId,
});
const done = (id: string) => ({ message_id: "m_1", conversation_id: id, title: "Tên" });
const texts = (messages?: ChatMessage[]) => messages?.map(({ content }) => content);

// Seven are attached. The second "a" is ignored and is not named as left out; "f" is the sixth
// different one and, having no title, is named by its id.
test("at most five attachments, each once, and the names of the others", () => {
  const attach = ["a", "b", "a", "c", "d", "e", "f"].map(id => ({
    type: "attach" as const,
    item: file(id),
  }));
  const full = after(attach);
  expect(full.attachments.map(({ id }) => id)).toEqual(["a", "b", "c", "d", "e"]);
  expect(full.leftOut).toEqual(["f"]);
  // Removing one makes room, so the names of those left out are cleared as well.
  expect(after([{ type: "detach", id: "a" }], full).leftOut).toEqual([]);
});

test("a sent message takes the draft's place, opens its conversation and begins a turn", () => {
  const state = after([ask("c_1", "  Xin chào  ")], {
    draft: "Xin chào",
    attachments: [file("a")],
    conversations: [{ id: "c_0", title: "Cũ", pinned: false, last_message_at: 1 }],
  });
  expect(state).toMatchObject({
    draft: "",
    attachments: [],
    streaming: true,
    requestId: "req_1",
    activeId: "c_1",
    route: { name: "chat", id: "c_1" },
  });
  expect(state.messages[0]).toMatchObject({ role: "user", attachments: [file("a")] });
  // The open thread and its entry by id are the same array, not two equal copies.
  expect(state.messagesByConv.c_1).toBe(state.messages);
  // The title is trimmed although the message keeps its spaces, and the new conversation stands
  // before the older one.
  expect(state.conversations.map(({ title }) => title)).toEqual(["Xin chào", "Cũ"]);
});

// Sixty letters are cut to 48. Two spaces trim to an empty title, for which the dots step in.
test.each([
  ["the first 48 letters", "x".repeat(60), "x".repeat(48)],
  ["dots for a message of files alone", "  ", "…"],
])("a new conversation is called by %s", (_, content, title) => {
  expect(after([ask("c_1", content)]).conversations[0]?.title).toBe(title);
});

// Message 2 is in both lists and appears once. With conThem false there is nothing older to fetch,
// and opening another thread forgets that again.
test("older messages come first, each once, and may be the last there are", () => {
  const state = after(
    [{ type: "ginLichSu", messages: [message("1"), message("2")], conThem: false }],
    { messages: [message("2"), message("3")] },
  );
  expect(texts(state.messages)).toEqual(["1", "2", "3"]);
  expect(state.hetLichSu).toBe(true);
  expect(after([{ type: "open" }], state).hetLichSu).toBeFalsy();
});

test("older messages have the tables they came with, and a question that the topics number anew stands there once", () => {
  // The question comes back as u_5 with the same tai_luc and chu_de_id, so it is taken for the
  // same one and keeps its id u_1.
  const question = message("u_1", { tai_luc: 5, chu_de_id: "cd_1" });
  // The answer is matched by its id. It comes back without tables, so the kept ones are put in,
  // while the new tai_luc of 7 is taken over.
  const answer = message("m_1", {
    role: "assistant",
    tables: [{ title: "", columns: ["Lớp"], rows: [] }],
  });
  const state = after(
    [
      {
        type: "ginLichSu",
        messages: [
          { ...question, id: "u_5" },
          { ...answer, tables: [], tai_luc: 7 },
          message("u_9", { tai_luc: 9, chu_de_id: "cd_1" }),
        ],
        conThem: false,
      },
    ],
    {
      messages: [message("u_8", { tai_luc: 9, chu_de_id: "cd_1" })],
      messagesByConv: { c_1: [question, answer] },
    },
  );
  // u_9 is missing because u_8, with the same tai_luc and chu_de_id, is already on the screen.
  expect(state.messages.map(({ id }) => id)).toEqual(["u_1", "m_1", "u_8"]);
  expect(state.messages[1]).toEqual({ ...answer, tai_luc: 7 });
});

test("the way home begins only on a pane", () => {
  expect(after([{ type: "veTrangChu" }]).veTrangChu).toBe(false);
  expect(after([{ type: "veTrangChu" }], { route: { name: "telvo" } }).veTrangChu).toBe(true);
});

test("a link to a conversation opens its thread, even one that is read later", () => {
  const messagesByConv = { c_1: [message("Chào")] };
  const open: AppAction = { type: "route", route: { name: "chat", id: "c_1" } };
  expect(texts(after([open], { messagesByConv }).messages)).toEqual(["Chào"]);
  // Here the route comes first and opens an empty thread; reading the conversations afterwards has
  // to fill it.
  const read: AppAction = { type: "conversations", list: [], messagesByConv };
  expect(texts(after([open, read]).messages)).toEqual(["Chào"]);
});

test("a turn goes on in its own thread while another one is open", () => {
  const away = after([
    ask("c_1"),
    sse("delta", { text: "Một " }, "c_1"),
    { type: "open" },
    sse("delta", { text: "hai" }, "c_1"),
  ]);
  expect(away.messages).toEqual([]);
  // Only the question is stored under c_1 so far. The growing answer is parked until its thread is
  // opened again or the turn ends.
  expect(away.messagesByConv.c_1).toHaveLength(1);

  // Going back joins the stored question and the parked answer, including the piece that arrived
  // while the thread was out of sight.
  const back = after([{ type: "route", route: { name: "chat", id: "c_1" } }], away);
  expect(texts(back.messages)).toEqual(["Chào Pirro", "Một hai"]);
  expect(back.parked).toBeUndefined();

  // Starts again from the state with the other thread open: the end of the turn stores the answer
  // under c_1 and leaves the empty thread on the screen.
  const ended = after([sse("done", done("c_1"), "c_1")], away);
  expect(ended).toMatchObject({ streaming: false, messages: [], activeId: undefined });
  expect(texts(ended.messagesByConv.c_1)).toEqual(["Chào Pirro", "Một hai"]);

  const placed = { chu_de_id: "cd_1", tai_luc: 5, tin_user_id: "x" };
  // This event comes after the turn has ended and still finds its thread by id, giving both
  // question and answer the tai_luc 5.
  const late = after([sse("chu_de", placed, "c_1")], ended);
  expect(late.messagesByConv.c_1?.map(({ tai_luc }) => tai_luc)).toEqual([5, 5]);
});

test.each<[string, AppAction]>([
  ["stopped", { type: "stop" }],
  ["followed by a message elsewhere", ask("c_2")],
])("a turn that is %s keeps what it had written to its thread", (_, action) => {
  // The turn fails while its thread is out of sight, and then the action clears what is parked.
  // The text "Một" must be stored before that, or it would be lost.
  const state = after([
    ask("c_1"),
    sse("delta", { text: "Một" }, "c_1"),
    { type: "open" },
    sse("error", { code: "model_error", message_vi: "Hỏng" }, "c_1"),
    action,
  ]);
  expect(texts(state.messagesByConv.c_1)).toEqual(["Chào Pirro", "Một"]);
});

// A new batch drops what has ended and keeps what still waits: "a" has arrived and goes, "b" stays
// before "c".
test("files that are still on their way stay in sight beside the next ones", () => {
  const file = (id: string) => ({ id, ten: id, soByte: 1, state: "cho" as const });
  const actions: AppAction[] = [
    { type: "uploads", batch: ["a", "b"].map(file) },
    { type: "uploaded", id: "a", state: "xong" },
    { type: "uploads", batch: [file("c")] },
  ];
  expect(actions.reduce(appReducer, initialAppState).uploads.map(({ id }) => id)).toEqual([
    "b",
    "c",
  ]);
});

test("a conversation shows only to its account", () => {
  // Unlike the outer helper, this one goes on from a whole state, so one history can be continued
  // by different sessions.
  const after = (state: AppState, ...actions: AppAction[]) => actions.reduce(appReducer, state);
  // An empty user stands for signing out.
  const session = (user: string): AppAction => ({
    type: "ready",
    auth: { ...signedOut, loggedIn: user !== "", user },
  });
  const link: AppAction = { type: "route", route: { name: "chat", id: "c_1" } };
  // Lan leaves a message, a draft, a sixth attachment that is left out and a waiting upload, then
  // signs out. Each of these could show up for the next person.
  const refused = after(
    initialAppState,
    session("lan"),
    { type: "user", content: "Điểm của An", requestId: "r", conversationId: "c_1" },
    { type: "draft", text: "và của Bình" },
    ...["a", "b", "c", "d", "e", "f"].map(id => ({ type: "attach" as const, item: file(id) })),
    { type: "uploads", batch: [{ id: "u", ten: "Điểm.xlsx", soByte: 1, state: "cho" }] },
    session(""),
  );
  const his = { messages: [], draft: "", leftOut: [], uploads: [], activeId: undefined };
  const hers = { messages: [{ content: "Điểm của An" }] };
  // Signing out keeps the account in the state, so the same user finds thread and draft again.
  expect(after(refused, session("lan"))).toMatchObject({ ...hers, draft: "và của Bình" });
  // For another user the screen is emptied, and the link to c_1 is refused because the
  // conversation carries Lan's account.
  expect(after(refused, session("minh"), link)).toMatchObject(his);
  // Lan's conversation survives Minh's session and opens by its link; her draft does not, so it is
  // not expected here.
  expect(after(refused, session("minh"), session("lan"), link)).toMatchObject(hers);

  // The link comes before the kept conversations are read.
  const { conversations: list, messagesByConv } = refused;
  const read: AppAction = { type: "conversations", list, messagesByConv };
  // While nothing is read yet, the link cannot be known as foreign and opens an empty c_1. Reading
  // the list then closes it for Minh and fills it for Lan.
  expect(after(initialAppState, session("minh"), link, read)).toMatchObject(his);
  expect(after(initialAppState, session("lan"), link, read)).toMatchObject(hers);
});
