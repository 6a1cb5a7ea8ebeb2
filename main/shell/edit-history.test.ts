import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { editHistoryMembers } from "../../bridge/cowork.ts";
import { usePlatform } from "../../platform/current.ts";
import {
  type MemoryPage,
  type MemoryPlatform,
  memoryPlatform,
} from "../../platform/memory/index.ts";
import { roomIdForPath } from "../common/cowork-log.ts";
import { registerEditHistoryChannels } from "./edit-history.ts";

let platform: MemoryPlatform;
let page: MemoryPage;
const ask = (channel: string, ...args: unknown[]) =>
  platform.channels.ask(page, `lich-su-tep:${channel}`, ...args);
beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  registerEditHistoryChannels();
  const members = editHistoryMembers;
  page = platform.windows.create({ title: "", bridge: { kind: "document", members } }).page;
});

test("a new history begins with the document, for every spelling of its path", async () => {
  expect(await ask("mo", "C:/Docs/Report.docx", { text: "a" })).toEqual({ ok: true, version: 0 });
  await ask("mo", "C:/Docs/Report.docx");
  expect(await ask("doc", "c:\\docs\\report.docx")).toMatchObject({
    snap: { tai: 0, doc: { text: "a" } },
    log: [],
  });
  expect([await ask("mo", ""), await ask("doc", 7)]).toEqual([{ ok: false }, null]);
});

test("a stored history is read as far as it is whole, and gets no second beginning", async () => {
  const folder = join(platform.app.folder("userData"), "edit-log");
  const room = join(folder, roomIdForPath("/a.md"));
  const commits = [
    '{"v":2,"cid":"a","steps":[1,2]}',
    "",
    '{"v":3',
    '{"v":9}',
    '{"v":5,"steps":[1,2,3]}',
  ];
  mkdirSync(folder, { recursive: true });
  writeFileSync(`${room}.log.jsonl`, commits.join("\n"));
  writeFileSync(`${room}.snap.json`, '{"tai":2,"doc":"stored","luc":1}');
  expect(await ask("mo", "/a.md", { text: "new" })).toEqual({ ok: true, version: 5 });
  expect(await ask("doc", "/a.md")).toEqual({
    snap: { tai: 2, doc: "stored", luc: 1 },
    log: [{ v: 5, steps: [1, 2, 3], luc: 0 }],
  });
});

test("edits are counted by their steps, and a restoring one says so", async () => {
  expect(await ask("ghi", "/b.md", [1, 2, 3])).toEqual({ ok: true, version: 3 });
  expect(await ask("ghi", "/b.md", [4], 2)).toEqual({ ok: true, version: 4 });
  expect(await ask("ghi", "/b.md", [])).toEqual({ ok: false });
  expect(await ask("doc", "/b.md")).toMatchObject({
    log: [
      { v: 3, cid: "ban-than", nguoi: "bạn" },
      { v: 4, ghiChu: "Khôi phục về v2" },
    ],
  });
});
