import { mkdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { type MemoryPlatform, memoryPlatform } from "../../../platform/memory/index.ts";
import type { AccountSession } from "../../common/session.ts";

let platform: MemoryPlatform;
let folder: string;
beforeEach(() => {
  platform = memoryPlatform();
  folder = platform.app.folder("userData");
  mkdirSync(folder, { recursive: true });
});

/** The module as a new run of the application meets it. */
async function nextRun() {
  vi.resetModules();
  (await import("../../../platform/current.ts")).usePlatform(platform);
  return import("./recent-files.ts");
}
const stored = () => JSON.parse(readFileSync(join(folder, "telvo-recent.json"), "utf8"));

test("the latest 200 documents are remembered, each once", async () => {
  const { addRecentFile } = await nextRun();
  for (let n = 0; n < 201; n++) addRecentFile("docs", `/${n}.docx`);
  addRecentFile("docs", "/7.docx");
  const { loadRecentFiles } = await nextRun();
  const paths = loadRecentFiles().map(file => file.path);
  expect([paths.length, paths[0], paths[1], paths.at(-1)]).toEqual([
    200,
    "/7.docx",
    "/200.docx",
    "/1.docx",
  ]);
  expect(paths.filter(path => path === "/7.docx")).toHaveLength(1);
});

test("documents that are gone are forgotten, the others come newest first", async () => {
  const { addRecentFile, listRecentFiles } = await nextRun();
  for (const [name, day] of [
    ["old.md", 1],
    ["new.md", 2],
  ] as const) {
    writeFileSync(join(folder, name), "");
    utimesSync(join(folder, name), day, day);
  }
  for (const name of ["new.md", "gone.md", "old.md"]) addRecentFile("markdown", join(folder, name));
  const listing = listRecentFiles();
  addRecentFile("markdown", "/meanwhile.md");
  expect((await listing).map(({ name, at }) => [name, at])).toEqual([
    ["new.md", 2000],
    ["old.md", 1000],
  ]);
  expect(stored().map((file: { name: string }) => file.name)).toEqual([
    "meanwhile.md",
    "old.md",
    "new.md",
  ]);
});

test("what one account has opened from its Drive is offered to no other", async () => {
  const { addRecentFile, isAnothersCopy, loadRecentFiles } = await nextRun();
  const { deleteSession, writeSession } = await import("../../common/session.ts");
  const signIn = (user: string) =>
    writeSession({ user, siteUrl: "https://a.example", accessToken: user } as AccountSession);
  const offered = () => loadRecentFiles().map(({ name }) => name);
  const copy = join(folder, "drive-cache", "e1", "drive.docx");
  signIn("lan");
  addRecentFile("docs", copy);
  addRecentFile("docs", "/local.docx");
  deleteSession();
  addRecentFile("docs", copy);
  signIn("minh");
  addRecentFile("pdf", "/minh.pdf");
  expect(offered()).toEqual(["minh.pdf", "local.docx"]);
  expect([copy, "/local.docx"].map(isAnothersCopy)).toEqual([true, false]);
  signIn("lan");
  expect(offered()).toEqual(["minh.pdf", "drive.docx", "local.docx"]);
});

test("the list of an earlier version is taken over without its damaged entries", async () => {
  const entry = { path: "/a.docx", kind: "docs", at: 1, name: "a.docx" };
  writeFileSync(
    join(folder, "dunmo-recent.json"),
    JSON.stringify([entry, null, { path: "/b.docx" }]),
  );
  const { addRecentFile, loadRecentFiles } = await nextRun();
  expect(loadRecentFiles()).toEqual([entry]);
  addRecentFile("pdf", "/c.pdf");
  expect(stored()).toMatchObject([{ path: "/c.pdf" }, entry]);
});
