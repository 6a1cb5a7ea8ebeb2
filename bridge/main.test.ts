/*
 * Checks that no two members of `mainBridge` share a channel.
 */
import { expect, test } from "vitest";
import { membersOf } from "./define.ts";
import { mainBridge } from "./main.ts";

test("each member has a channel of its own", () => {
  // A repeated name shrinks the set: three members over two channels give 2 against 3.
  const channels = membersOf(mainBridge.members).map(member => member.channel);
  expect(new Set(channels).size).toBe(channels.length);
});
