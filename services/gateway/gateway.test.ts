/*
 * Starts the gateway as a running service and tests it over HTTP: the chat's events, its refusals,
 * topics shared between devices, and the model's endpoint. One gateway serves the tests in turn,
 * and one test replaces it by a restart. The temporary folder outlives that restart, so what was
 * stored before can be read after it. Requests are signed with made-up tokens that carry the
 * user's name, and a pace of 0 spares the waits between pieces.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { httpOpen, httpRequest } from "../../main/common/http.ts";
import type { RunningService } from "../service.ts";
import { startGateway } from "./index.ts";

const folder = mkdtempSync(join(tmpdir(), "tavri-gateway-"));
/**
 * Reassigned by the restart below, so the helpers read its url at each call and do not keep a
 * copy.
 */
let gateway: RunningService;
const start = () =>
  startGateway({
    folder,
    pieceEveryMs: 0,
    // Any token that begins with "token-" is an account: "token-lan" is the user "lan". Others are
    // unknown, which the 401 case uses.
    accountOf: token =>
      token.startsWith("token-")
        ? { user: token.slice(6), fullName: token, email: "", school: null }
        : undefined,
  });
beforeAll(async () => {
  gateway = await start();
});
afterAll(async () => {
  // Closed first, so that the folder is not removed under a running service.
  await gateway.close();
  rmSync(folder, { recursive: true, force: true });
});

const signed = (user = "lan") => ({ Authorization: `Bearer token-${user}` });
const ask = (path: string, json?: object, user?: string) =>
  httpRequest(gateway.url + path, { headers: signed(user), ...(json ? { json } : {}) });
/**
 * A body that the chat accepts. The refusal cases change it only where they need to, so that each
 * fails for one reason.
 */
const question = { message: "x", attachments: [], model_alias: "pirro" };
const chat = async (message: string) =>
  (await ask("/v1/pirro/chat", { ...question, message })).text;

// The questions also cover a word inside a longer sentence and one in capitals.
test.each([
  ["công cụ", "tool_call"],
  ["có nguồn nào không", "citation"],
  ["BẢNG", "table"],
  ["biểu đồ", "chart"],
  ["chủ đề", "chu_de_lenh"],
  ["chuyện khác", "chu_de_moi"],
  ["chuyển giao", "handoff"],
])("asked for %s it shows %s", async (message, event) => {
  const stream = await chat(message);
  expect(stream).toContain(`event: ${event}\n`);
  // The dot does not cross a line break and the pattern ends at the end of the text, so done has
  // to be the last event.
  expect(stream).toMatch(/event: done\ndata: .*\n\n$/);
});

test("it says that it is no model, and ends in an error or early on request", async () => {
  // No demonstration matches this question, so the introduction comes back.
  expect(await chat("Thủ đô của Pháp?")).toContain("**không");
  expect(await chat("lỗi")).toMatch(/event: error\ndata: .*\n\n$/);
  expect(await chat("đứt")).not.toContain("event: done");
});

// The sizes are one above the limits: 16,001 characters and 6 files.
test.each([
  ["an unknown token", { Authorization: "Bearer other" }, question, 401],
  ["a message too long", signed(), { ...question, message: "x".repeat(16_001) }, 422],
  ["too many files", signed(), { ...question, attachments: Array(6).fill({}) }, 422],
  [
    "topics asked of an old server",
    signed(),
    { ...question, message: "máy chủ cũ", chu_de_id: "a" },
    422,
  ],
])("it refuses %s", async (_name, headers, json, status) => {
  const reply = await httpRequest(`${gateway.url}/v1/pirro/chat`, { headers, json });
  expect(reply).toMatchObject({ status, json: { detail: { message_vi: expect.any(String) } } });
});

test("a user's other devices get the topics, also after a restart", async () => {
  const message = (id: string) => ({ id, noi_dung: id });
  const push = (thiet_bi: string, ...ids: string[]) =>
    ask("/v1/pirro/chu-de", { thiet_bi, chu_de_id: "cd_1", ten: thiet_bi, tin: ids.map(message) });
  // Both devices push to the same topic, so its parts have to be merged: the later name stands and
  // the messages add up.
  await push("a", "1", "2");
  await push("b", "3");
  // The restart shows that topics are read from the folder and not just from memory.
  await gateway.close();
  gateway = await start();
  const pull = async (device: string, user?: string) =>
    (await ask(`/v1/pirro/chu-de?tu_luc=0&thiet_bi=${device}`, undefined, user)).json;
  expect(await pull("a")).toEqual({
    data: [{ chu_de_id: "cd_1", ten: "b", tin: ["1", "2", "3"].map(message) }],
  });
  // The device that pushed last gets nothing back, and another user sees none of it.
  expect(await pull("b")).toEqual({ data: [] });
  expect(await pull("a", "minh")).toEqual({ data: [] });
});

test("the model's endpoint calls an offered tool once and then tells its answer", async () => {
  const tool = {
    type: "function",
    function: {
      name: "drive_search",
      parameters: { required: ["tu_khoa"], properties: { tu_khoa: {} } },
    },
  };
  // Grows during the test, as a conversation does: complete sends the list as it stands at each
  // call.
  const messages: object[] = [{ role: "user", content: "đề toán" }];
  const complete = async () => {
    const json = { messages, tools: [tool], tool_choice: "auto", stream: true };
    const reply = await httpOpen(`${gateway.url}/v1/chat/completions`, { headers: signed(), json });
    return reply.text();
  };
  expect(await complete()).toContain('"name":"drive_search"');
  // A tool message in the conversation is what makes the endpoint answer and not call again.
  messages.push({ role: "tool", tool_call_id: "call_1", content: "kết-quả" });
  // The result has no space in it, so it is streamed within one piece and can be found whole.
  expect(await complete()).toMatch(/kết-quả.*data: \[DONE\]\n\n$/s);
});
