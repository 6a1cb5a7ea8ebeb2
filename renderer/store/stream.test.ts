// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import type { ChatMessage } from "../../bridge/records/index.ts";
import { appReducer } from "./reducer.ts";
import { type AppState, initialAppState } from "./state.ts";
import { applyStreamEvent } from "./stream.ts";

type Event = [kind: string, data: unknown];
/**
 * Streams start from this state unless a test gives another. Sharing it between tests works
 * because folding an event builds new objects and leaves the old ones as they were.
 */
const asked = appReducer(initialAppState, {
  type: "user",
  content: "Hỏi",
  requestId: "req_1",
  conversationId: "c_1",
});
/**
 * Without a conversation id each event goes to the open thread, and each starts from the state
 * that the one before it left.
 */
const stream = (events: Event[], state: AppState = asked) =>
  events.reduce((next, [kind, data]) => applyStreamEvent(next, kind, data), state);

const delta = (text: string): Event => ["delta", { text }];
const call = (id: string, display = id): Event => ["tool_call", { id, tool: "tra", display }];
const cite = (n: number, title: string): Event => [
  "citation",
  { n, entity: "e", title, scope: "s", page: null },
];
const done: Event = ["done", { message_id: "m_1", conversation_id: "c_1", title: "Tên" }];
const table: Event = ["table", { title: "T", columns: ["a"], rows: [["1"]] }];

/**
 * Service lines have the assistant's role too, so they count among the answers here.
 */
const answers = (state: AppState) => state.messages.filter(({ role }) => role === "assistant");
const brief = ({ id, content }: ChatMessage) => `${id}: ${content}`;

test.each<[string, Event[], string[]]>([
  ["pieces join", [delta("Xin "), delta("chào")], ["a_live: Xin chào"]],
  ["a tool empties the answer", [delta("Để xem"), call("1"), delta("Đây")], ["a_live: Đây"]],
  ["the end names it", [delta("Xin"), done], ["m_1: Xin"]],
  [
    "an error leaves it",
    [delta("Xin"), ["error", { code: "x", message_vi: "H" }]],
    ["a_live: Xin"],
  ],
])("answer text: %s", (_, events, expected) => {
  expect(answers(stream(events)).map(brief)).toEqual(expected);
});

// Asking for step 1 again takes its old entry out and adds the new one at the end, hence the order
// 2, 1. The result for the unknown id 9 matches no step and leaves no trace.
test("tool steps are kept once each, with their results", () => {
  const result: Event = ["tool_result", { id: "1", summary: "3 tệp" }];
  const unknown: Event = ["tool_result", { id: "9", summary: "?" }];
  const [answer] = answers(stream([call("1", "cũ"), call("2"), call("1", "mới"), result, unknown]));
  expect(answer?.tools).toEqual([
    { id: "2", tool: "tra", display: "2" },
    { id: "1", tool: "tra", display: "mới", summary: "3 tệp" },
  ]);
});

test("a citation replaces the one of its number and shows the sources", () => {
  const state = stream([delta("x"), cite(2, "cũ"), cite(3, "ba"), cite(2, "mới")]);
  expect(state.sourcesOpen).toBe(true);
  expect(state.sources.map(({ title }) => title)).toEqual(["ba", "mới"]);
  expect(answers(state)[0]?.citations.map(({ title }) => title)).toEqual(["ba", "mới"]);
});

const command: Event = ["chu_de_lenh", { ok: true, nhat_ky: "Đã mở" }];
const source = cite(1, "Luật");

// The expected texts read content, tables, citations; " 0 0" is a service line. In the last row
// the table and the source reach x past the service line, while y, begun after them, takes over
// x's citation but not its table: "y 0 1".
test.each<[string, Event[], string[]]>([
  ["after the text", [delta("x"), table, table, source], ["x 2 1"]],
  ["before the text", [table, source, delta("x")], ["x 1 1"]],
  ["after a command", [command, table, source, delta("x")], [" 0 0", "x 1 1"]],
  ["amid the text", [delta("x"), command, table, source, delta("y")], ["x 1 1", " 0 0", "y 0 1"]],
])("tables and citations %s show with their answer", (_, events, expected) => {
  const counted = ({ content, tables, citations }: ChatMessage) =>
    `${content} ${tables.length} ${citations.length}`;
  expect(answers(stream(events)).map(counted)).toEqual(expected);
});

test.each([
  ["Đang soạn câu trả lời…", "Đang soạn câu trả lời…"],
  ["Đang Tra cứu nguồn…", undefined],
  ["LOOKING UP SOURCES", undefined],
])("the status %s shows as %s", (text, status) => {
  expect(stream([["status", { text }]]).status).toBe(status);
});

test("the end of a turn stores the thread and leaves a pane and new attachments alone", () => {
  const attachments = [{ type: "drive_entity" as const, id: "d" }];
  const state = stream([delta("x"), done], { ...asked, attachments, route: { name: "telvo" } });
  expect(state).toMatchObject({ streaming: false, attachments, route: { name: "telvo" } });
  // The same array must stand in both places, not an equal copy.
  expect(state.messagesByConv.c_1).toBe(state.messages);
  expect(state.conversations).toMatchObject([{ id: "c_1", title: "Tên" }]);
});

test("topic events mark the turn's messages and are told to the page", () => {
  const told = vi.fn();
  // The listener goes after its first call, so the chu_de event further down, which also tells the
  // page, does not reach it.
  window.addEventListener("tavri-chu-de", told, { once: true });
  const lines = stream([
    delta("a"),
    ["chu_de_lenh", { ok: true, nhat_ky: "Đã mở" }],
    delta("b"),
    done,
  ]);
  expect(lines.messages.map(({ content, meta }) => meta?.dich_vu ?? content)).toEqual([
    "Hỏi",
    "a",
    "Đã mở",
    "b",
  ]);
  expect(told).toHaveBeenCalledOnce();

  const topic = {
    chu_de_id: "cd_1",
    mo_chu_de: true,
    tai_luc: 7,
    tin_user_id: "x",
    ten_chu_de: "Toán",
  };
  // The topic arrives after the end of the turn and still marks the question and the three
  // messages behind it. Only the question gets the title, and a missing cat_boi becomes an empty
  // text.
  const { messages } = stream([["chu_de", topic]], lines);
  expect(messages.map(({ chu_de_id }) => chu_de_id)).toEqual(Array(4).fill("cd_1"));
  expect(messages[0]).toMatchObject({ mo_chu_de: true, meta: { ten_chu_de: "Toán", cat_boi: "" } });
  expect(messages[1]?.meta).toBeUndefined();
});

// The usage event is well formed but has no case of its own, while the other rows fail the check:
// undefined, for one, turns into the text "undefined", which is no JSON. toBe asks for the very
// same state, by which the store knows that it need not call its listeners.
test.each<Event>([
  ["message", { text: "x" }],
  ["delta", "x"],
  ["delta", undefined],
  ["chu_de_lenh", { lenh_json: "[]" }],
  ["citation", { n: "1", entity: "e", title: "t", scope: "s" }],
  ["usage", { prompt_tokens: 1, completion_tokens: 1, model: "m" }],
])("%s with %j changes nothing", (kind, data) => {
  expect(applyStreamEvent(asked, kind, data)).toBe(asked);
});
