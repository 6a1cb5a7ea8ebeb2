/*
 * Plays several starts of the application over one temporary folder and checks which account
 * receives the conversations kept in `conversations.json`. Modules are loaded afresh for each
 * start, so what one start leaves to the next is on disk.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { sessionOf } from "../testing.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tavri-account-topics-"));
  process.env.TAVRI_GATEWAY_URL = "http://127.0.0.1:2";
  vi.spyOn(console, "info").mockReturnValue();
});
afterEach(() => {
  delete process.env.TAVRI_GATEWAY_URL;
  rmSync(folder, { recursive: true, force: true });
});

/** The names of a user's topics after a start of the application. */
async function topicsAfterStart(user: string): Promise<string[] | undefined> {
  // Drops the opened services that the topics module holds in memory. The imports have to follow
  // the reset, so that they share the same new module instances.
  vi.resetModules();
  const { usePlatform } = await import("../../../platform/current.ts");
  const { memoryPlatform } = await import("../../../platform/memory/index.ts");
  const { writeSession } = await import("../../common/session.ts");
  const { accountTopics } = await import("./account-topics.ts");
  usePlatform(memoryPlatform({ folder }));
  writeSession(sessionOf(user));
  const topics = await accountTopics();
  const names = topics?.danhSachChuDe().map(({ ten }) => ten);
  topics?.dongApp();
  return names;
}

function keepConversation(): void {
  mkdirSync(join(folder, "userData"), { recursive: true });
  const cache = {
    conversations: [{ id: "c", title: "Điểm lớp 5A" }],
    messagesByConv: { c: [{ id: "m", role: "user", content: "Điểm" }] },
  };
  writeFileSync(join(folder, "userData", "conversations.json"), JSON.stringify(cache));
}

test("the first account gets the conversations from before it", async () => {
  keepConversation();
  // The start as "minh" records the first owner; "lan" then gets a separate, empty store.
  expect(await topicsAfterStart("minh")).toEqual(["Điểm lớp 5A"]);
  expect(await topicsAfterStart("lan")).toEqual([]);
});

test("it does not get what others have said since", async () => {
  // This start claims the store before any conversations file exists. At the next one an owner is
  // on record, so the file is not offered again, even to that owner.
  await topicsAfterStart("lan");
  keepConversation();
  expect(await topicsAfterStart("lan")).toEqual([]);
});
