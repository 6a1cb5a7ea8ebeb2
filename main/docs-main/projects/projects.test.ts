/*
 * Runs the project handlers as a page would, by asking over the channels of an in-memory platform,
 * while the records lie in a real folder. The tests share `folder`, `userData` and `ask`, which
 * restart() replaces together. Calling restart() within a test keeps the folder, so what is read
 * afterwards must have come from the disk. Some tests also write files by hand or use a
 * ProjectStore of their own, which works because the index is read anew for each operation.
 */
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { projectMembers } from "../../../bridge/ai.ts";
import type { ChatLogEntry, ChatPlace, ProjectSummary } from "../../../bridge/records/projects.ts";
import { usePlatform } from "../../../platform/current.ts";
import { memoryPlatform } from "../../../platform/memory/index.ts";
import { registerProjectIpc } from "./index.ts";
import { ProjectStore } from "./store.ts";

/**
 * Undefined asks for a new folder; once set, the next restart() opens the same one again.
 */
let folder: string | undefined;
let userData: string;
let ask: <T>(channel: string, argument?: object) => Promise<T>;

/** A new run of the application over the same per-user folder. */
function restart(): void {
  const platform = memoryPlatform({ folder });
  // Has to precede registerProjectIpc, which reads the folder of the current platform.
  usePlatform(platform);
  userData = platform.app.folder("userData");
  folder = join(userData, "..");
  registerProjectIpc();
  const bridge = { kind: "document", members: projectMembers };
  const { page } = platform.windows.create({ title: "", bridge });
  ask = (channel, argument) => platform.channels.ask(page, `project:${channel}`, argument);
}
beforeEach(() => {
  folder = undefined;
  restart();
});

const inStore = (...names: string[]) => join(userData, "projects", ...names);
const fileOf = ({ projectId, chatId }: ChatPlace) => inStore(projectId, "chats", `${chatId}.jsonl`);
const chatOf = (filePath: string) => ask<ChatPlace>("resolveChat", { filePath });
/**
 * The role defaults to the assistant's because a reply is what brings the chat's file into being;
 * a user's message alone leaves no file.
 */
const say = (chat: ChatPlace, text: string, role = "assistant") =>
  ask("appendChat", { ...chat, role, text });
const linesOf = async (chat: ChatPlace) =>
  (await ask<ChatLogEntry[]>("loadChat", chat)).map(({ seq, text }) => `${seq} ${text}`);
const create = async (name: string) => (await ask<ProjectSummary>("create", { name })).id;

test("a chat gets its file with the first reply, and long texts are cut", async () => {
  const chat = await chatOf("/a.md");
  await say(chat, "q", "user");
  // The question can be loaded already, though nothing is on the disk yet.
  expect([await linesOf(chat), existsSync(fileOf(chat))]).toEqual([["0 q"], false]);
  const tools = [{ name: "t", output: "o".repeat(20_000) }];
  // The text is cut from 40,000 to 32,000 characters and gets a mark; the tool's output is cut
  // from 20,000 to 16,000 without one.
  await ask("appendChat", { ...chat, role: "assistant", text: "a".repeat(40_000), tools });
  restart();
  expect(await ask("loadChat", chat)).toMatchObject([
    { seq: 0, text: "q" },
    {
      seq: 1,
      text: `${"a".repeat(32_000)}\n\n[truncated]`,
      tools: [{ output: "o".repeat(16_000) }],
    },
  ]);
});

test("a torn last line costs that line alone", async () => {
  const chat = await chatOf("/a.md");
  await say(chat, "a");
  // Half a record without a line break, as a write that was cut short leaves it. The next message
  // must neither be glued to it nor skip a number: "b" gets 1.
  appendFileSync(fileOf(chat), '{"seq":1,"ro');
  restart();
  await say(chat, "b");
  expect(await linesOf(chat)).toEqual(["0 a", "1 b"]);
});

test("a document's chat goes on after that of the file it is saved as, however long it is", async () => {
  const file = await chatOf("/a.md");
  await say(file, "old");
  const unsaved = await ask<ChatPlace>("resolveChat", { tempChatId: "unsaved-1" });
  // The 10,001 lines are numbered 0 to 10,000. Placed after "old", which holds 0, they become 1 to
  // 10,001, so the next message gets 10,002.
  const line = (_: unknown, seq: number) => `{"seq":${seq},"role":"user","text":"n${seq}"}\n`;
  writeFileSync(fileOf(unsaved), Array.from({ length: 10_001 }, line).join(""));
  const move = { projectId: "default", tempChatId: "unsaved-1", newFilePath: "/a.md" };
  expect(await ask("rebindChat", move)).toEqual(file);
  await say(file, "next");
  // The limit travels in the same object as the place, hence the cast.
  const all = await linesOf({ ...file, limit: 20_000 } as ChatPlace);
  expect([all[0], all[1], all.at(-1)]).toEqual(["0 old", "1 n0", "10002 next"]);
  expect(existsSync(fileOf(unsaved))).toBe(false);
});

test("a chat follows its file to another name and into a project, and meets what is there", async () => {
  const chat = await chatOf("/a.md");
  await say(chat, "a");
  // No channel renames a file, so the store is called directly.
  new ProjectStore(userData).fileRenamed("/a.md", "/b.md");
  const moved = { projectId: await create(" Toán "), chatId: chat.chatId };
  // Puts a message under the same chat id in the target project before the file arrives, so that
  // the move has to merge two chats. The target's own message stays first.
  await say(moved, "there");
  await ask("moveFile", { filePath: "/b.md", projectId: moved.projectId });
  expect(await chatOf("/b.md")).toEqual(moved);
  expect(await linesOf(moved)).toEqual(["0 there", "1 a"]);
  expect(await ask("timeline", { projectId: moved.projectId })).toMatchObject([
    { fileName: "b.md" },
    { fileName: "b.md" },
  ]);
});

test("a damaged index is set aside and made anew; one that cannot be read is left alone", async () => {
  const projectId = await create("Toán");
  await ask("moveFile", { filePath: "/a.md", projectId });
  const chat = await chatOf("/a.md");
  writeFileSync(inStore("index.json"), '{"projects": [');
  // The project comes back from the files listed in the project's record, and the chat id from the
  // path, from which it was derived in the first place.
  expect(await chatOf("/a.md")).toEqual(chat);
  expect(await ask("list")).toMatchObject([{ isDefault: true }, { name: "Toán" }]);
  expect(readFileSync(inStore("index.json.hong"), "utf8")).toBe('{"projects": [');

  rmSync(inStore("index.json"));
  // A folder in place of the index exists but cannot be read as a file. The error has to reach the
  // caller instead of starting a rebuild.
  mkdirSync(inStore("index.json"));
  await expect(chatOf("/a.md")).rejects.toThrow("EISDIR");
});

test("a deleted project goes to the trash, and its files that exist to the default one", async () => {
  const id = await create("Toán");
  // The index file plays a document that exists, whereas "/gone.md" does not. Both are moved, but
  // counts and lists show just the one that is there.
  const kept = inStore("index.json");
  for (const filePath of [kept, "/gone.md"]) await ask("moveFile", { filePath, projectId: id });
  await ask("rename", { id, name: "Lý" });
  expect(await ask("list")).toMatchObject([{ fileCount: 0 }, { name: "Lý", fileCount: 1 }]);
  await ask("delete", { id });
  expect(await ask("list")).toHaveLength(1);
  expect(await ask("files", { projectId: "default" })).toEqual([kept]);
  expect(readdirSync(inStore(".trash"))).toEqual([expect.stringContaining(id)]);
});

test("the timeline is the newest of all chats", async () => {
  const { chats } = new ProjectStore(userData);
  // Each string is taken apart into its two characters: chat "a" gets days 1 and 3, chat "b" days
  // 2 and 4. The newest two therefore come from different chats, and having no file, these show
  // their id as the name.
  for (const [chatId, day] of ["a1", "b2", "a3", "b4"]) {
    const message = { role: "assistant", text: `${day}`, ts: `2026-01-0${day}T00:00:00.000Z` };
    chats.appendChatMessage({ projectId: "default", chatId: `${chatId}` }, message);
  }
  expect(await ask("timeline", { projectId: "default", limit: 2 })).toMatchObject([
    { preview: "4", fileName: "b", filePath: "" },
    { preview: "3", fileName: "a" },
  ]);
});

// biome-ignore format: a table
test.each([
  ["create", { name: " " }, "Project name cannot be empty"],
  ["rename", { id: "default", name: "a" }, "The default project cannot be renamed"],
  ["delete", { id: "default" }, "The default project cannot be deleted"],
  ["delete", { id: "x" }, "Project does not exist: x"],
  ["moveFile", { filePath: "/a", projectId: "x" }, "Target project does not exist: x"],
  ["delete", { id: ".." }, "Invalid id"],
  ["appendChat", { projectId: "default", chatId: "../x", role: "assistant", text: "" }, "Invalid id"],
  ["rebindChat", { projectId: "default", tempChatId: "a\\b", newChatId: "c" }, "Invalid id"],
])("%s refuses %j", async (channel, argument, message) => {
  // A string given to toThrow needs to be only a part of the message, so "Invalid id" fits
  // whatever id follows it.
  await expect(ask(channel, argument)).rejects.toThrow(message);
});
