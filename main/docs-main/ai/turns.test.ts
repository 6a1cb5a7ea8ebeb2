/*
 * Runs whole turns from a page's channel, through the provider clients, to a local HTTP server and
 * back. A test sets the server's next reply, asks through the page, and then compares either the
 * pieces that the page received or the request that the server recorded. The small builders below
 * write the events of the three wire formats, so that the tables can state the same answer in
 * each. The page is new for each test, while the server and its list of requests are shared, which
 * is why the tests look at the last request or count from an earlier length.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AiChatMessage, AiToolCall } from "../../../bridge/records/ai.ts";
import { type ScriptedReply, scriptedServer } from "../../assistant/testing.ts";
import { setLanguage } from "../../common/translator.ts";
import { parseToolInput } from "./clients/tool-calls.ts";
import { setAccountClient, setRescueFetch } from "./index.ts";
import { aiPage, events, settingsFor, whole } from "./testing.ts";

/**
 * The server is given a function and not a value, so a test can change the reply after the server
 * has started.
 */
let reply: ScriptedReply;
const server = await scriptedServer(() => reply);
let page: ReturnType<typeof aiPage>;
beforeEach(() => {
  page = aiPage();
});
// Runs after a failed test too, so fake timers or a rescue function do not reach the next one.
afterEach(() => {
  vi.useRealTimers();
  setRescueFetch(undefined);
});
afterAll(server.close);

/**
 * The reply must be set before the page asks. The base URL ends in a slash on purpose: the request
 * names expected below have a single slash, so the clients have to join the paths without doubling
 * it.
 */
function turn(provider: string, answer: ScriptedReply, more = {}, model?: string) {
  reply = answer;
  return page.stream(settingsFor(provider, `${server.url}/`, model), more);
}
const lastRequest = () => server.requests.at(-1);

const choice = (delta: object, finish_reason?: string) => ({ choices: [{ delta, finish_reason }] });
/**
 * The index tells which call a piece belongs to. The id and name come in the first piece, and
 * later ones carry only more argument text.
 */
const callPiece = (index: number, called: object, id?: string) =>
  choice({ tool_calls: [{ index, id, function: called }] });
/**
 * The type is a suffix: block("stop") gives "content_block_stop".
 */
const block = (type: string, more: object = {}) => ({ type: `content_block_${type}`, ...more });
const toolUse = (id: string) =>
  block("start", { content_block: { type: "tool_use", id, name: "f" } });
const json = (partial_json: string) =>
  block("delta", { delta: { type: "input_json_delta", partial_json } });
const stop = (stop_reason: string) => ({ type: "message_delta", delta: { stop_reason } });
const candidate = (parts: object[], finishReason?: string) => ({
  candidates: [{ content: { parts }, finishReason }],
});

const said = { type: "delta", text: "Chào 👋" };
const called = (more: object) => ({ type: "tool-call", toolCall: { name: "f", ...more } });
/**
 * The two texts join to {"a":"ế"}, which parses to the input below. The name is announced with the
 * first argument text: calls without arguments have no such pieces in the tables, and an empty
 * fragment adds none.
 */
const arriving = [
  { type: "tool-input", name: "f" },
  { type: "tool-input-delta", name: "f", text: '{"a":' },
  { type: "tool-input-delta", name: "f", text: '"ế"}' },
];
const input = { a: "ế" };

// biome-ignore format: a table
test.each<[string, string, ScriptedReply, object[]]>([
  ["openai", "stream",
    events(choice({ reasoning_content: "hm" }), "no json", choice({ content: "Chào 👋" }), callPiece(0, { name: "f" }, "c"), callPiece(0, { arguments: '{"a":' }), callPiece(0, { arguments: '"ế"}' }), choice({}, "tool_calls"), "[DONE]", choice({ content: "late" })),
    [{ type: "reasoning", text: "hm" }, said, ...arriving, called({ id: "c", input }), { type: "done" }]],
  ["anthropic", "stream",
    events({ type: "message_start" }, block("delta", { delta: { type: "text_delta", text: "Chào 👋" } }), block("stop"), toolUse("c"), json(""), json('{"a":'), json('"ế"}'), block("stop"), stop("tool_use")),
    [said, ...arriving, called({ id: "c", input }), { type: "done", stopReason: "tool_use" }]],
  ["gemini", "stream",
    events(candidate([{ text: "Chào 👋" }]), candidate([{ functionCall: { name: "f", args: input } }], "STOP")),
    [said, called({ id: expect.any(String), input }), { type: "done" }]],
  ["openai", "stream at the output limit, its calls out of order",
    events(callPiece(1, { name: "f" }, "second"), callPiece(0, { name: "f" }, "first"), choice({}, "length")),
    [called({ id: "first", input: {} }), called({ id: "second", input: {}, truncated: true }), { type: "done", stopReason: "max_tokens" }]],
  ["anthropic", "stream at the output limit",
    events(toolUse("first"), block("stop"), toolUse("cut"), json('{"a":'), stop("max_tokens")),
    [...arriving.slice(0, 2), called({ id: "first", input: {} }), called({ id: "cut", input: {}, inputError: expect.stringMatching(/raw: \{"a":$/), truncated: true }), { type: "done", stopReason: "max_tokens" }]],
  ["openai", "whole reply",
    whole({ choices: [{ message: { content: "Chào 👋", tool_calls: [{ id: "c", function: { name: "f", arguments: '{"a":"ế"}' } }] } }] }),
    [said, called({ id: "c", input }), { type: "done" }]],
  ["anthropic", "whole reply",
    whole({ content: [{ type: "text", text: "Chào 👋" }, { type: "tool_use", id: "c", name: "f", input }], stop_reason: "end_turn" }),
    [said, called({ id: "c", input }), { type: "done", stopReason: "end_turn" }]],
  ["gemini", "whole reply",
    whole([candidate([{ text: "Chào 👋" }]), candidate([], "MAX_TOKENS")]),
    [said, { type: "done", stopReason: "max_tokens" }]],
  ["openai", "answer about credits",
    whole({ choices: [{ message: { content: "quota exceeded" } }] }),
    [{ type: "delta", text: "quota exceeded" }, { type: "done" }]],
])("%s: a %s", async (provider, _name, answer, pieces) => {
  // The rows hold several rules. A payload that is not JSON is skipped, and nothing after "[DONE]"
  // counts. Calls are given out by index, so index 0 comes first though index 1 arrived earlier.
  // At the output limit only the last call is marked truncated; if its text cannot be parsed, as
  // with {"a":, the input is empty and the raw text goes into inputError. "length" and
  // "MAX_TOKENS" both become "max_tokens". A whole reply to a streaming request gives the same
  // kinds of pieces, and an answer that merely speaks of quota is no error.
  expect(await turn(provider, answer)).toEqual(pieces);
});

// biome-ignore format: a table
test.each<[string, ScriptedReply, string, string?]>([
  ["openai", whole({ notice: ["Credits exhausted"] }), "Credits exhausted", "credits"],
  ["openai", whole("insufficient credit", 402), "HTTP 402: insufficient credit"],
  ["gemini", whole("\n <HTML>", 502), expect.stringMatching(/^Gemini HTTP 502: the service returned a web page/)],
  ["anthropic", whole("{"), "Claude returned an unparseable JSON body: {"],
  ["openai", events({ error: { code: 7 } }), '{"code":7}'],
  ["anthropic", events({ type: "error", error: { message: "Overloaded" } }), "Overloaded"],
  ["openai", events(choice({}, "content_filter")), "The model returned no content (finish_reason=content_filter)"],
  ["openai", events(), "The model returned no content (empty stream)"],
  ["anthropic", events(), "Claude returned no content (empty stream)"],
  ["gemini", events(candidate([], "SAFETY")), "Gemini returned no content (finishReason=SAFETY)"],
  ["gemini", events({ promptFeedback: { blockReason: "OTHER" } }), "Gemini blocked the prompt (OTHER)"],
  ["anthropic", response => response.destroy(), "Claude fetch failed: fetch failed cause=UND_ERR_SOCKET", "network"],
  ["openai", response => response.write("data: ", () => response.destroy()), "terminated", "network"],
  ["other", 200, "Unknown provider: other"],
])("%s fails in one error (%#)", async (provider, answer, error, errorCode) => {
  // The error must be the only piece. In rows without a code errorCode is undefined, which toEqual
  // treats as absent, so these rows also prove that no code was sent. A socket closed before the
  // headers reads "fetch failed", and one closed in the body reads "terminated"; both count as
  // network errors.
  expect(await turn(provider, answer)).toEqual([{ type: "error", error, errorCode }]);
});

// biome-ignore format: a table
test.each<[string, ScriptedReply]>([
  ["openai", events(choice({ content: "Chào 👋" }), callPiece(0, { name: "f" }, "c"))],
  ["anthropic", events(block("delta", { delta: { type: "text_delta", text: "Chào 👋" } }), toolUse("c"), block("stop"))],
  ["gemini", events(candidate([{ text: "Chào 👋" }]), candidate([{ functionCall: { name: "f", args: input } }]))],
])("%s: a stream that breaks off is no answer, and calls nothing", async (provider, answer) => {
  // None of these streams gives a finish reason. Text already shown stays, but the call is held
  // back, even in the Claude row where its block was closed, because a tool must not run on half
  // an answer.
  const error = "The answer broke off before its end (network error)";
  expect(await turn(provider, answer)).toEqual([said, { type: "error", error, errorCode: "network" }]);
});

/**
 * Holds the awkward cases in one history: an image without text, an assistant turn with only a
 * call, a failed tool result, and an empty assistant turn. The result repeats the call's id so
 * that the two can be paired.
 */
const conversation = (call: AiToolCall): AiChatMessage[] => [
  { role: "user", text: "", images: [{ mime: "image/png", base64: "AA" }] },
  { role: "assistant", text: "", toolCalls: [call], reasoning: "hm" },
  { role: "tool", results: [{ id: call.id, name: "f", output: "no", isError: true }] },
  { role: "assistant", text: "" },
];
const tools = [{ name: "f", description: "d", inputSchema: { type: "object" } }];

test("each protocol gets the conversation in its own form", async () => {
  const asked = { messages: conversation({ id: "c", name: "f", input }), tools, maxTokens: 9 };
  // The 500 is of no interest: a turn does not reject when it fails, and only the request it sent
  // is examined.
  await turn("deepseek", 500, asked, "deepseek-v4-pro");
  expect(lastRequest()).toMatchObject({
    name: "POST /chat/completions",
    headers: { authorization: "Bearer key" },
    body: { max_tokens: 9, temperature: 0.3, thinking: { type: "disabled" }, stream: true },
  });
  // biome-ignore format: a table
  expect(lastRequest()?.body.messages).toEqual([
    { role: "system", content: "s" },
    { role: "user", content: [{ type: "image_url", image_url: { url: "data:image/png;base64,AA" } }] },
    { role: "assistant", content: null, reasoning_content: "hm", tool_calls: [{ id: "c", type: "function", function: { name: "f", arguments: '{"a":"ế"}' } }] },
    { role: "tool", tool_call_id: "c", content: "no" },
    { role: "assistant", content: "(no content)" },
  ]);

  // This model takes the limit under another name. The history does contain reasoning, so the
  // second check shows that it is left out and not just absent from the input.
  await turn("openai", 500, asked, "gpt-5.5");
  expect(lastRequest()?.body.max_completion_tokens).toBe(9);
  expect(JSON.stringify(lastRequest()?.body)).not.toMatch(/temperature|reasoning/);

  await turn("anthropic", 500, asked);
  // The body is compared in full, so a stray field fails the test. Here the system text stands
  // outside the messages, the tool result travels in a user message, and the reasoning is dropped.
  expect(lastRequest()).toMatchObject({
    name: "POST /v1/messages",
    headers: { "x-api-key": "key" },
  });
  // biome-ignore format: a table
  expect(lastRequest()?.body).toEqual({
    model: "m", max_tokens: 9, system: "s", stream: true,
    tools: [{ name: "f", description: "d", input_schema: { type: "object" } }],
    messages: [
      { role: "user", content: [{ type: "image", source: { type: "base64", media_type: "image/png", data: "AA" } }] },
      { role: "assistant", content: [{ type: "tool_use", id: "c", name: "f", input }] },
      { role: "user", content: [{ type: "tool_result", tool_use_id: "c", content: "no", is_error: true }] },
      { role: "assistant", content: [{ type: "text", text: "(no content)" }] },
    ],
  });
});

test("a call goes back to Gemini with the signature that it came with", async () => {
  // The first turn yields the call as the page would store it, and the second sends it back inside
  // a history. The model's part must equal the signed original exactly, so the signature has to
  // survive the trip, and the id that the call was given on arrival must not be sent.
  const signed = { functionCall: { name: "f", args: input }, thoughtSignature: "sig" };
  const [piece] = await turn("gemini", events(candidate([signed], "STOP")));
  const { toolCall } = piece as { toolCall: AiToolCall };
  await turn("gemini", 500, { messages: conversation(toolCall), tools });
  expect(lastRequest()?.name).toBe("POST /models/m:streamGenerateContent");
  // biome-ignore format: a table
  expect(lastRequest()?.body.contents).toEqual([
    { role: "user", parts: [{ inline_data: { mime_type: "image/png", data: "AA" } }] },
    { role: "model", parts: [signed] },
    { role: "user", parts: [{ functionResponse: { name: "f", response: { error: "no" } } }] },
    { role: "model", parts: [{ text: "(no content)" }] },
  ]);
});

test.each([
  ['{"t": "gọi là "Tết" nhé", "u": "a\\"b"}', { t: 'gọi là "Tết" nhé', u: 'a"b' }],
  [" ", {}],
])("the arguments %s are read", (text, read) => {
  // In the first row the quotes around Tết are not escaped, yet they are kept as text, while the
  // properly escaped quote in "u" still becomes a plain one. Blank text means no arguments, not an
  // error.
  expect(parseToolInput(text)).toEqual({ input: read });
});

/**
 * A comment line of an event stream: it carries no data but shows that the connection is alive.
 * The response stays open.
 */
const begun: ScriptedReply = response => response.write(": wait\n");

test.each([
  [60, () => {}, 0],
  [180, begun, 1],
])("%i seconds of silence end a turn", async (seconds, answer, pings) => {
  // Only the timeouts are faked. setImmediate stays real, because the loop below needs it to let
  // the actual sockets make progress.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const before = server.requests.length;
  const pieces = turn("anthropic", answer);
  // The clock may move only once the turn is really waiting: the request has arrived and, in the
  // second row, the first bytes have caused a ping. The limit is 60 seconds before anything
  // arrives and 180 after that.
  while (server.requests.length === before || page.chunks().length < pings) {
    await new Promise(setImmediate);
  }
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  const error = `AI request timed out: no data received from the network for ${seconds}s`;
  expect(await pieces).toEqual([{ type: "error", error, errorCode: "timeout" }]);
});

test("a cancel ends the turn that has the id now, without an error or a second try", async () => {
  const rescue = vi.fn();
  setRescueFetch(rescue);
  let endFirst = () => {};
  // The first turn is held open, and its connection can be cut later by hand.
  const first = turn("openai", response => {
    endFirst = () => response.destroy();
    response.write(": wait\n");
  });
  // A ping proves that the first turn is running before the second one takes over the same id,
  // "r".
  await expect.poll(() => page.chunks().length).toBeGreaterThan(0);
  const second = turn("openai", () => {});
  // The first turn now cleans up while the second owns the id. If it removed the second's entry,
  // the cancel below would find nothing to stop.
  endFirst();
  await first;
  await page.ask("stream-cancel", "r");
  // Only the last piece is compared, since the second turn's slice can include the closing pieces
  // of the first.
  expect((await second).at(-1)).toEqual({ type: "done" });
  expect(rescue).not.toHaveBeenCalled();
});

test("what cannot be sent is tried once on the other stack, and the first failure is told", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Relies on nothing listening at this local port, so the connection itself fails and no reply
  // ever begins.
  const away = settingsFor("openai", "http://127.0.0.1:2");
  setRescueFetch(async () => Response.json({ choices: [{ message: { content: "Chào 👋" } }] }));
  expect(await page.stream(away)).toEqual([said, { type: "done" }]);
  // With both attempts failing, the result must name the first failure and not "second".
  setRescueFetch(() => Promise.reject(new Error("second")));
  expect(await page.ask("chat", { settings: away })).toEqual({
    ok: false,
    error: "TypeError: fetch failed",
  });
});

test("the gateway takes the account's token, and a turn that lacks something is refused", async () => {
  // Without a key in the entry, each test row can leave out exactly one thing.
  const withEntry = (provider: string, entry: object) => ({
    provider,
    providers: { [provider]: { baseUrl: server.url, ...entry } },
  });
  // The refusals are translated texts, so the language is fixed before their English words are
  // looked for.
  setLanguage("en");
  const errorOf = async (settings: object) => JSON.stringify(await page.stream(settings));
  expect(await errorOf(withEntry("dunmo", { model: "m" }))).toContain("Not signed in");
  expect(await errorOf(withEntry("openai", { model: "m" }))).toContain("configured for openai");
  expect(await errorOf(withEntry("openai", { apiKey: "k" }))).toContain("No model name");

  reply = 500;
  // The profile request fails on purpose: the status must still say that the user is logged in.
  const me = () => Promise.reject(new Error());
  setAccountClient({ hasAccount: () => true, getAccessToken: async () => "token", me });
  // The entry still has no key, so the token in the header can only come from the account client.
  await page.stream(withEntry("dunmo", { model: "m" }));
  expect(lastRequest()?.headers.authorization).toBe("Bearer token");
  expect(await page.ask("account-status", true)).toEqual({ loggedIn: true });
});

// biome-ignore format: a table
test.each<[string, ScriptedReply, object]>([
  ["openai", { choices: [{ message: { content: "ab" } }] }, { ok: true, content: "ab" }],
  ["anthropic", { content: [{ type: "text", text: "a" }, { type: "text", text: "b" }] }, { ok: true, content: "ab" }],
  ["gemini", candidate([{ text: "a" }, { text: "b" }]), { ok: true, content: "ab" }],
  ["gemini", {}, { ok: false, error: "Gemini returned an empty response" }],
  ["anthropic", whole("no", 401), { ok: false, error: "Claude HTTP 401: no" }],
])("%s answers a single question (%#)", async (provider, answer, result) => {
  // Text in several parts is joined without a separator, "a" and "b" giving "ab". Failures come
  // back as a result with ok set to false, not as a rejected promise.
  reply = answer;
  const settings = settingsFor(provider, server.url);
  expect(await page.ask("chat", { settings, system: "s", user: "q" })).toEqual(result);
});
