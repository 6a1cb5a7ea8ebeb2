/*
 * Provokes real network failures, mostly against a local server, and checks that the rejection of
 * httpRequest becomes the right Vietnamese wording through failureText.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { failureText, httpRequest } from "./http.ts";

/**
 * Any path but /reset gets no answer, so such a request ends only by its time limit.
 */
const server = createServer(({ url, socket }) => {
  if (url === "/reset") socket.resetAndDestroy();
});
beforeAll(() => new Promise<void>(done => server.listen(0, "127.0.0.1", done)));
afterAll(() => void server.close().closeAllConnections());
/**
 * The port is known only once the server listens, so the table holds functions that are called
 * inside the test.
 */
const address = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

test.each([
  ["breaks off", () => `${address()}/reset`, "kết nối bị ngắt"],
  ["does not answer", () => `${address()}/silent`, "không trả lời kịp"],
  ["does not run", () => "http://127.0.0.1:2", "đang không hoạt động"],
  ["has no address", () => "http://nowhere.invalid", "không có mạng"],
])("a server that %s is told of in the user's words", async (_what, where, words) => {
  // Only one of them is to run out of it.
  const timeoutMs = words.includes("kịp") ? 300 : 60_000;
  const failure = await httpRequest(where(), { timeoutMs }).catch(failureText);
  expect(failure).toContain(words);
});
