/*
 * Covers room names, the catching up of clients, and sending, all without a server or a real
 * connection.
 */
import { expect, test } from "vitest";
import { WebSocket } from "ws";
import { roomIdForPath, roomLogFrom, sendJson } from "./cowork-log.ts";

test("a file has one room, however its path is written", () => {
  const id = roomIdForPath("C:/Trường/PLAN.docx");
  expect(id).toMatch(/^[0-9a-f]{24}$/);
  expect(roomIdForPath("c:\\trường\\plan.docx")).toBe(id);
  expect(roomIdForPath("c:\\trường\\plan2.docx")).not.toBe(id);
});

const three = { steps: [1, 2, 3] };
const two = { steps: [4, 5] };
// The log starts at 2 and its commits end at 5 and 7. Version 3 falls inside a commit, 8 is ahead
// and 1 is before the log: null, unlike the empty list for 7.
test.each([
  [7, []],
  [5, [two]],
  [2, [three, two]],
  [3, null],
  [8, null],
  [1, null],
])("a client at version %i lacks %j", (version, lacking) => {
  const slice = roomLogFrom({ version: 7, logTu: 2, log: [three, two] }, version);
  expect(slice?.log ?? null).toEqual(lacking);
});

test("nothing is sent to a client that has gone", () => {
  const sent: string[] = [];
  // Has just the members that sendJson touches.
  const socket = (readyState: number) =>
    ({
      readyState,
      OPEN: WebSocket.OPEN,
      send: (text: string) => sent.push(text),
    }) as unknown as WebSocket;
  sendJson(socket(WebSocket.CLOSING), 1);
  sendJson(socket(WebSocket.OPEN), { a: 1 });
  expect(sent).toEqual(['{"a":1}']);
});
