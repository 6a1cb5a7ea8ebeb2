/*
 * Posts one message per role through a RoomChat with a stub socket and compares the lines its
 * listener gets.
 */
import { expect, test } from "vitest";
import type { WebSocket } from "ws";
import { RoomChat } from "./chat.ts";
import { Members } from "./members.ts";

test("the assistant's listener hears who said what, and in which part", () => {
  const members = new Members();
  const lan = { send() {} } as unknown as WebSocket;
  members.add(lan, "Lan");
  let context: string[] = [];
  const chat = new RoomChat(members, lines => {
    context = lines;
  });
  // An absent `vai` becomes "nguoi", which has no prefix. Each call hands over the whole list
  // again, so `context` ends with all four lines.
  for (const vai of [undefined, "lenh", "pirro", "he-thong"] as const)
    chat.guiTin(lan, { t: "chat", noiDung: "a", vai });
  expect(context).toEqual([
    "[Lan]: a",
    "[Lệnh — Lan]: a",
    "[Pirro trả lời Lan]: a",
    "[Hệ thống — Lan]: a",
  ]);
});
