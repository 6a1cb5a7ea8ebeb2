/*
 * Exercises the direct path, mostly from the page's channel down to the model's HTTP requests. The
 * gateway cannot be reached, so a question asked through the chat channel falls through to a
 * scripted local server that plays the model. A test fills replies, asks, and then compares the
 * events the page received and the bodies the server recorded. Some tests call the attachment
 * reader, the markup reader or the hand-over to a document by themselves. Window, server and
 * signed-in user are set up anew before each test.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { documentAgentMembers } from "../../../bridge/document-agent.ts";
import type { ChatAttachment, ChatRequest } from "../../../bridge/records/chat.ts";
import type { MemoryPage } from "../../../platform/memory/index.ts";
import { fixedAddresses, redirectFixedAddresses } from "../../common/fixed-addresses.ts";
import { writeSession } from "../../common/session.ts";
import { writeProviderKey } from "../../shell/account/ai-settings.ts";
import { lendAccount } from "../../shell/account/index.ts";
import { registerDocumentAgent } from "../../shell/document-agent/index.ts";
import { memoryWindow } from "../../shell/tabs/testing.ts";
import { registerAssistant } from "../index.ts";
import {
  chatRequest,
  eventsOf,
  type ScriptedServer,
  scriptedServer,
  sessionOf,
} from "../testing.ts";
import type { Turn } from "../turn.ts";
import { readChatAttachments } from "./attachments.ts";
import { agentAttachments, handOver } from "./hand-off.ts";
import { extractDsmlToolCalls } from "./tool-calls.ts";

const root = mkdtempSync(join(tmpdir(), "tavri-direct-"));
afterAll(() => rmSync(root, { recursive: true, force: true }));

let main: ReturnType<typeof memoryWindow>;
let model: ScriptedServer;
/** What the model says to one request after the other. */
let replies: (number | ((response: ServerResponse) => void))[];
/**
 * Grows by one letter before each test ("ann", "annn" and so on), so that every test signs in as a
 * user of its own.
 */
let user = "an";
/**
 * A copy made before the first redirect, for afterEach to put back.
 */
const usual = { ...fixedAddresses };

beforeEach(async () => {
  main = memoryWindow(undefined, {}, { kind: "test", members: { agent: documentAgentMembers } });
  replies = [];
  // The variable is read at each request, so a test can assign a new list after the server has
  // started. A request beyond the script gets a 500 and shows up as an error.
  model = await scriptedServer(() => replies.shift() ?? 500);
  redirectFixedAddresses({ completions: `${model.url}/v1/chat/completions` });
  // Nobody listens there: the gateway is away.
  process.env.TAVRI_GATEWAY_URL = "http://127.0.0.1:2";
  user += "n";
  writeSession(sessionOf(user));
  writeProviderKey("kv-12345678_secret");
  registerAssistant();
  registerDocumentAgent();
});
afterEach(() => {
  vi.useRealTimers();
  model.close();
  redirectFixedAddresses(usual);
  delete process.env.TAVRI_GATEWAY_URL;
});

/**
 * Sends each delta as an event of its own. These end in CRLF and the closing ones in plain LF, so
 * both kinds of line end are read.
 */
const saying =
  (...deltas: object[]) =>
  (response: ServerResponse) => {
    for (const delta of deltas)
      response.write(`data: ${JSON.stringify({ choices: [{ delta }] })}\r\n\r\n`);
    // "oops" is not JSON and has to be passed over without harm to the answer; [DONE] then counts
    // as the proper end.
    response.end("data: oops\n\ndata: [DONE]\n\n");
  };
const text = (content: string) => saying({ content });
/** A tool call in three pieces. */
const calling = (name: string, args: string) =>
  saying(
    { tool_calls: [{ index: 0, function: { name, arguments: args.slice(0, 3) } }] },
    { tool_calls: [{ index: 0, function: { arguments: args.slice(3) } }] },
  );

/**
 * Resolves when the turn has ended. Every turn is called req_1, the id that the stops and the
 * agents' events below refer to.
 */
function chat(message: string, more: Partial<ChatRequest> = {}): Promise<unknown> {
  const turn = { requestId: "req_1", body: chatRequest(message, more) };
  return main.platform.channels.ask(main.window.page, "pirro:chat", turn);
}
const heard = () => eventsOf(main.window.page);
/**
 * One line for each event: its name and the first of text, tool, summary and code that it has. A
 * delta with "Ba " reads "delta Ba", because the line is trimmed, and an event with none of them
 * is its bare name.
 */
const shown = () =>
  heard().map(({ event, data }) => {
    const { text, tool, summary, code } = data as Record<string, string>;
    return [event, text ?? tool ?? summary ?? code ?? ""].join(" ").trim();
  });
const bodies = () => model.requests.map(({ body }) => body);

test("a question is answered by the model, and the next one remembers it", async () => {
  replies = [saying({ content: "Ba " }, { content: "ý." }), text("Ý hai.")];
  await chat("Nêu ba ý chính", { model_alias: "pirro-pro" });
  expect(shown()).toEqual([
    "status Đang soạn câu trả lời…",
    "delta Ba",
    "delta ý.",
    "done",
    "chu_de",
  ]);
  // The event at index 3 is done, after the status and two deltas.
  expect(heard()[3]?.data).toMatchObject({ conversation_id: "c_1", title: "Nêu ba ý chính" });
  expect(model.requests[0]).toMatchObject({
    headers: { authorization: "Bearer kv-12345678_secret", "user-agent": "Tavri/2.3.16" },
    body: { model: "pirro-pro", stream: true, reasoning_effort: "xhigh", tool_choice: "auto" },
  });
  await chat("Ý hai là gì vậy");
  const roles = bodies()[1].messages.map(({ role }: { role: string }) => role);
  // The first question and its answer stand between the system message and the new question.
  expect(roles).toEqual(["system", "user", "assistant", "user"]);
  expect(bodies()[1]).toMatchObject({ reasoning_effort: "none", thinking: { type: "disabled" } });
});

// Without accents and the closing mark the text is "chao pirro", one of the fixed phrases with the
// name added. Not even a status comes before the reply.
test("a greeting needs no model", async () => {
  await chat("Chào Pirro!");
  expect(shown().slice(0, 2)).toEqual([
    "delta Xin chào! Mình là Pirro. Bạn cần mình giúp gì?",
    "done",
  ]);
  expect(model.requests).toEqual([]);
});

test("a question of the day is searched at once, and the model only writes", async () => {
  replies = [text("Không tìm được.")];
  // Nobody listens at this address either, so the search fails quickly and the model has to write
  // from a failed result.
  process.env.TAVRI_ACCOUNT_URL = "http://127.0.0.1:2";
  lendAccount();
  await chat("thời tiết hôm nay thế nào");
  // Cleared before the expectations, since a failed one would end the test and leave the address
  // to later tests; afterEach does not remove it.
  delete process.env.TAVRI_ACCOUNT_URL;
  const steps = shown();
  expect(steps.slice(0, 2)).toEqual(["status Đang soạn câu trả lời…", "tool_call web_search"]);
  expect(steps[2]).toMatch(/^tool_result search: máy chủ đang không hoạt động/);
  expect(bodies()).toHaveLength(1);
  // The search is already done when the model is first asked, so it may not call tools of its own.
  expect(bodies()[0].tool_choice).toBe("none");
  expect(bodies()[0].messages.at(-1)).toMatchObject({ role: "tool", tool_call_id: "tc_web_0" });
});

test("the model calls tools, in pieces or as markup, and then answers from them", async () => {
  replies = [
    calling("rilla_doc_viec", "{}"),
    text('<｜DSML｜invoke name="rilla_doc_viec"></｜DSML｜invoke>'),
    text("Chưa nối máy chủ."),
  ];
  await chat("việc của tôi hôm nay");
  expect(shown().filter(step => step.startsWith("tool"))).toEqual([
    "tool_call rilla_doc_viec",
    "tool_result Chưa nối tới máy chủ Fennik.",
    "tool_call rilla_doc_viec",
    "tool_result Chưa nối tới máy chủ Fennik.",
  ]);
  // The third request ends with both rounds: call, result, call, result. Index -4 is therefore the
  // first call and -1 the second result.
  const last = bodies()[2].messages;
  // The streamed pieces carry no id, so one is made from the round and the place within it: tc_0_0
  // here, and dsml_1_0 for the markup of the second round.
  expect(last.at(-4).tool_calls).toEqual([
    { id: "tc_0_0", type: "function", function: { name: "rilla_doc_viec", arguments: "{}" } },
  ]);
  expect(last.at(-1)).toMatchObject({ tool_call_id: "dsml_1_0" });
  expect(last.at(-1).content).toContain("KHÔNG được diễn giải");
});

const insisting = calling("rilla_doc_viec", "{}");
// Each row gives a script, the code of the last event and the number of requests. A fourth reply
// that still calls tools ends the turn. A blank answer after tools is asked for once more, and " "
// counts as blank. A 401 is not tried again.
test.each<[string, typeof replies, string, number]>([
  [
    "never stops calling tools",
    [insisting, insisting, insisting, insisting],
    "model_tool_limit",
    4,
  ],
  ["says nothing after its tools", [insisting, text(" "), text("")], "model_empty_after_tools", 3],
  ["refuses", [401], "model_error", 1],
])("a model that %s", async (_name, script, code, requests) => {
  // A copy, because the server shifts replies off the list and would empty the row itself.
  replies = [...script];
  await chat("việc của tôi hôm nay");
  expect(shown().at(-1)).toBe(`error ${code}`);
  expect(bodies()).toHaveLength(requests);
  if (code === "model_error") {
    expect(heard().at(-1)?.data).toMatchObject({
      message_vi:
        'Pirro không nhận khoá của máy này nữa. Mở Cài đặt rồi bấm "Cấp lại khoá" để máy này dùng tiếp.',
    });
  }
});

const begun = 'data: {"choices":[{"delta":{"content":"Ba"}}]}\n\n';
// A row without a message expects success. The stream cut at {"cho is a failure because its last
// record does not parse and no end was seen. [DONE] counts even without the blank line after it,
// and a whole message without a delta is its own end.
test.each([
  ["an error in its stream", `${begun}data: {"error":{"message":"Quá tải"}}\n\n`, "Quá tải"],
  ["an error in one piece", '{"message":"Hết tiền"}', "Hết tiền"],
  ["nothing but its end", "data: [DONE]\n\n", "Pirro không trả lời gì. Vui lòng hỏi lại."],
  ["no end", `${begun}data: {"cho`, "Câu trả lời bị ngắt giữa chừng. Vui lòng hỏi lại."],
  ["an end without a blank line", `${begun}data: [DONE]`, undefined],
  ["a completion in one piece", '{"choices":[{"message":{"content":"Ba"}}]}', undefined],
])("a successful reply with %s", async (_name, body, message_vi) => {
  replies = [response => response.end(body)];
  await chat("Nêu ba ý chính");
  // Index 0 is the status event, so the answer begins at 1.
  if (message_vi) expect(heard().at(-1)).toMatchObject({ event: "error", data: { message_vi } });
  else expect(shown().slice(1, 3)).toEqual(["delta Ba", "done"]);
});

test("when nothing can be reached she reads why, and what she can do", async () => {
  // With the model's server closed as well, both the gateway and the direct path fail to connect.
  model.close();
  await chat("Nêu ba ý chính");
  expect(heard().at(-1)?.data).toMatchObject({
    code: "model_error",
    message_vi:
      "Chưa hỏi được Pirro: máy chủ đang không hoạt động. Hãy xem lại mạng rồi thử lần nữa.",
  });
});

test("calls written as markup are read leniently, and only those of known tools", () => {
  // Varies the tag on purpose: plain and full-width bars, a doubled L, extra spaces, and another
  // case in the closing tag.
  const call = (name: string, body: string) =>
    `< | DSMLL | invoke name="${name}" >${body}</ ｜｜dsml｜ INVOKE >`;
  const parameter = '<｜DSML｜parameter name="query" string="true"> giá\nvàng </｜DSML｜parameter>';
  // The unknown tool rm is dropped and uses up no number, so the call after it becomes dsml_0_1.
  // The value of query loses its outer spaces but keeps the line break inside.
  const said = call("web_search", parameter) + call("rm", "") + call("rilla_doc_viec", "");
  expect(extractDsmlToolCalls(`Để tôi tìm. ${said}`, 0)).toEqual([
    { id: "dsml_0_0", ten: "web_search", thamSo: '{"query":"giá\\nvàng"}' },
    { id: "dsml_0_1", ten: "rilla_doc_viec", thamSo: "{}" },
  ]);
  expect(extractDsmlToolCalls("invoke DSML", 0)).toEqual([]);
});

const MiB = 1024 * 1024;
/**
 * A number gives a file of that many zero bytes, for the size limits.
 */
function attached(name: string, content: string | number | Buffer): ChatAttachment {
  const path = join(root, name);
  writeFileSync(path, typeof content === "number" ? Buffer.alloc(content) : content);
  return { type: "local_upload_entity", id: path };
}
/**
 * This letter takes three bytes in UTF-8, so 30,000 of them overrun the 72,008 bytes that are
 * read. The cut falls inside a letter; dropping that one leaves 24,002, which is over 24,000 and
 * brings the note. Four such files keep 96,000 characters, the limit of a turn, so the fifth is
 * not opened.
 */
const letters = (n: number) => "ữ".repeat(n);

// Each row holds its files, the content expected of them and the notes. In the first row the sixth
// file leaves neither content nor note, as only five attachments are looked at. A.TXT is UTF-16
// with a byte order mark, which is not counted among its three characters, and d.JPG is one byte
// over its limit.
test.each<[string, () => ChatAttachment[], string[], string[]]>([
  [
    "text, pictures and what cannot be used",
    () => [
      attached("A.TXT", Buffer.from("\ufeffchữ", "utf16le")),
      attached("b.png", "png"),
      attached("c.pdf", "pdf"),
      attached("d.JPG", 5 * MiB + 1),
      { type: "local_upload_entity", id: join(root, "gone.txt") },
      attached("sixth.txt", "not looked at"),
    ],
    ["A.TXT 3 chữ", "image/png cG5n"],
    [
      "c.pdf: Pirro chưa đọc trực tiếp được định dạng này — hãy mở tệp trong một tab tài liệu rồi hỏi",
      "d.JPG: ảnh quá lớn (trần 5MB), không gửi được",
      "gone.txt: không đọc được tệp",
    ],
  ],
  [
    "five long texts",
    () => [1, 2, 3, 4, 5].map(n => attached(`${n}.md`, letters(30_000))),
    [1, 2, 3, 4].map(n => `${n}.md 24000 ữữữ`),
    [
      ...[1, 2, 3, 4].map(n => `${n}.md: chỉ đọc được 24.000 ký tự đầu, phần sau không gửi được`),
      "5.md: đã đạt trần nội dung đính kèm của lượt hỏi",
    ],
  ],
  [
    "files from Drive and files too large",
    () => [{ type: "drive_entity", id: "e1" }, attached("big.csv", 20 * MiB + 1)],
    [],
    ["big.csv: tệp quá lớn (trần 20MB)"],
  ],
])("attachments: %s", async (_name, attachments, content, notes) => {
  const read = await readChatAttachments(attachments());
  expect([
    ...read.tepVanBan.map(({ ten, noiDung }) => `${ten} ${noiDung.length} ${noiDung.slice(0, 3)}`),
    ...read.anhDinhKem.map(({ mime, base64 }) => `${mime} ${base64}`),
  ]).toEqual(content);
  // The Drive entry of the last row has no local path and is passed over without a note.
  expect(read.ghiChu).toEqual(notes);
});

test("the model reads the attachments with the question; memory keeps only the notes", async () => {
  replies = [text("Xong."), text("Vẫn xong.")];
  // What c.pdf contains does not matter: its extension is turned down before the file is opened.
  const attachments = [attached("a.md", "# Đề"), attached("b.png", "png"), attached("c.pdf", "")];
  await chat("Xem giúp", { attachments });
  await chat("Còn gì nữa không");
  const note =
    "\n\n[Lưu ý tệp đính kèm — báo lại người dùng]\n- c.pdf: Pirro chưa đọc trực tiếp được định dạng này — hãy mở tệp trong một tab tài liệu rồi hỏi";
  // A picture turns the content into a list of parts. Texts and notes are joined to the question
  // in the text part.
  expect(bodies()[0].messages.at(-1).content).toEqual([
    { type: "text", text: `Xem giúp\n\n---\n[Nội dung tệp đính kèm: a.md]\n# Đề${note}` },
    { type: "image_url", image_url: { url: "data:image/png;base64,cG5n" } },
  ]);
  expect(JSON.stringify(bodies()[1].messages)).not.toContain("cG5n");
});

test("a document's agent gets the files that have a path", () => {
  const drive = { type: "drive_entity", id: "e1" };
  // The first entry has no path and is left out. A local upload uses its id as the path, an
  // unknown size becomes 0, and the extension comes out in lower case without its dot.
  expect(
    agentAttachments([
      drive,
      { ...drive, path: "/x/a.B.DOCX" },
      { type: "local_upload_entity", id: "C:\\b", ext: ".MD", sizeBytes: 2 },
    ]),
  ).toEqual([
    { path: "/x/a.B.DOCX", name: "a.B.DOCX", ext: "docx", sizeBytes: 0 },
    { path: "C:\\b", name: "b", ext: "md", sizeBytes: 2 },
  ]);
});

/**
 * While a test is still polling there may be no page yet, which counts as no questions.
 */
const asksOf = (page: MemoryPage | undefined) =>
  (page?.sent ?? []).filter(({ channel }) => channel === "dunmo:agent-ask");
const agentSays = (page: MemoryPage, event: string, data: object) =>
  main.platform.channels.tell(page, "dunmo:agent-event", { requestId: "req_1", event, data });

/** Asks for a new document, and waits until its agent was asked. */
async function openByChat() {
  replies = [calling("tao_tep_office", '{"loai":"doc"}')];
  // Not awaited, since the turn stays open until the document's agent begins or the user stops it.
  const turn = chat("tạo tệp docx về tuần 3");
  // The newest view is looked up on every poll, because the document's tab opens only during the
  // turn.
  const asks = () => asksOf(main.views.at(-1)?.page);
  await expect.poll(() => asks()).toHaveLength(1);
  const page = main.views.at(-1)?.page as MemoryPage;
  const says = (event: string, data: object) => agentSays(page, event, data);
  // The turn is returned inside an object. An async function that returned the bare promise would
  // wait for the turn to end, and the tests have to act before that.
  return { turn, asks, says };
}

test("a new document's agent takes the question over as soon as it is ready", async () => {
  const { turn, asks, says } = await openByChat();
  expect(asks()[0]?.values[0]).toMatchObject({
    requestId: "req_1",
    text: "tạo tệp docx về tuần 3",
    conversationId: "c_1",
  });
  // This error is not shown to the user; it only makes the question be asked again.
  says("error", { code: "not_ready" });
  await expect.poll(() => asks()).toHaveLength(2);
  // The agent's first real event ends the turn, while the done sent after that still reaches the
  // page.
  says("status", { text: "Đang ghi…" });
  await turn;
  says("done", {});
  expect(shown().slice(-3)).toEqual([
    "status Đã mở tài liệu, đang ghi…",
    "status Đang ghi…",
    "done",
  ]);
});

test("an agent that begins while the question is about to be asked again is heard", async () => {
  const { turn, asks, says } = await openByChat();
  says("error", { code: "not_ready" });
  says("status", { text: "Đang ghi…" });
  says("done", {});
  await turn;
  // The agent's status came before the repeat was due, so the question is not sent twice.
  expect(asks()).toHaveLength(1);
  expect(shown().at(-1)).toBe("done");
});

test("a stop ends the wait for the document's agent", async () => {
  const { turn, asks } = await openByChat();
  await main.platform.channels.ask(main.window.page, "pirro:cancel", "req_1");
  await turn;
  expect(asks()).toHaveLength(1);
  // The wait ends without an error: the last thing shown is the status from before the stop.
  expect(shown().at(-1)).toBe("status Đã mở tài liệu, đang ghi…");
});

test("the question stays with the new document when the user turns to another tab", async () => {
  const tabId = main.tabs.open("docs") ?? "";
  // Makes another tab the active one, so the question can reach the first document only by its
  // tabId.
  main.tabs.open("sheets");
  const turn = { requestId: "req_1", signal: new AbortController().signal, send: vi.fn() };
  const handed = handOver(
    turn as Partial<Turn> as Turn,
    { kind: "docs", duongDan: "", tabId },
    { text: "Viết tuần 3", conversationId: "c_1", attachments: [], history: [] },
  );
  const [made, other] = main.views.map(({ page }) => page);
  // Checked without an await in between: the question is sent as soon as handOver is called, and
  // the promise stays open until the agent answers.
  expect([asksOf(made).length, asksOf(other).length]).toEqual([1, 0]);
  agentSays(made as MemoryPage, "status", {});
  expect(await handed).toBe(true);
});

test("a tool that ends after the stop is not shown any more", async () => {
  // The response is held back so that the test decides when the search ends.
  let search: ServerResponse | undefined;
  const web = await scriptedServer(() => response => {
    search = response;
  });
  process.env.TAVRI_ACCOUNT_URL = web.url;
  lendAccount();
  const turn = chat("thời tiết hôm nay thế nào");
  // Waits until the search has reached the server, so that the stop falls while the tool is
  // running.
  await expect.poll(() => search).toBeDefined();
  await main.platform.channels.ask(main.window.page, "pirro:cancel", "req_1");
  search?.end("{}");
  await turn;
  delete process.env.TAVRI_ACCOUNT_URL;
  web.close();
  // The search did end, but its tool_result came after the stop and was not sent to the page.
  expect(shown().at(-1)).toBe("tool_call web_search");
});
