/*
 * Checks the two gates of the page's traffic: frames that come in from the stream, and chat
 * requests that go out. The tables pair a raw frame or a request with what must come of it. A
 * refusal has to show as an undefined result, not as an exception.
 */
import { expect, test } from "vitest";
import { checkChatRequest, parseStreamFrame } from "./schemas.ts";

const cited = { n: 1, entity: "e", title: "t", scope: "s" };
const topic = { chu_de_id: "c", tai_luc: 1, tin_user_id: "u" };

test.each<[string, string, unknown]>([
  ["one data line", 'event: delta\ndata: {"text":"Xin"}', { text: "Xin" }],
  ["two data lines", 'event:delta\r\ndata: {"text":\r\ndata: "Xin"}', { text: "Xin" }],
  ["fields of its own", 'event: status\ndata: {"text":"a","b":1}', { text: "a" }],
  [
    "null page",
    `event: citation\ndata: ${JSON.stringify({ ...cited, page: null })}`,
    { ...cited, page: null },
  ],
  [
    "null snippet",
    `event: citation\ndata: ${JSON.stringify({ ...cited, snippet: null })}`,
    undefined,
  ],
  ["a default", `event: chu_de\ndata: ${JSON.stringify(topic)}`, { ...topic, mo_chu_de: false }],
  ["no kind", 'data: {"text":"Xin"}', undefined],
  ["an inherited kind", "event: toString\ndata: {}", undefined],
  ["no data", "event: delta", undefined],
])("a frame with %s", (_, frame, data) => {
  // A refused frame gives undefined, and so does its data here. In the row with two data lines the
  // pieces are joined by a line break, which JSON allows between a key and its value.
  expect(parseStreamFrame(frame)?.data).toEqual(data);
});

test("a request gets its defaults", () => {
  expect(checkChatRequest({ conversation_id: "c", message: "Chào" })).toEqual({
    conversation_id: "c",
    message: "Chào",
    attachments: [],
    model_alias: "pirro",
    scope: { org: true, personal: true, company: true },
  });
});

const file = { type: "drive_entity" as const, id: "a" };
// The limits are tried at their edge: 16,000 code units pass and one more fails, and six
// attachments are one above the most.
test.each<[string, Parameters<typeof checkChatRequest>[0], boolean]>([
  ["no text", { message: "" }, false],
  ["the longest text", { message: "x".repeat(16_000) }, true],
  ["a longer text", { message: "x".repeat(16_001) }, false],
  ["six attachments", { message: "x", attachments: Array(6).fill(file) }, false],
  ["an attachment without an id", { message: "x", attachments: [{ ...file, id: "" }] }, false],
])("a request with %s may be sent: %s", (_, request, good) => {
  expect(Boolean(checkChatRequest(request))).toBe(good);
});
