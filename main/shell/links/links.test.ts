/*
 * Checks how links and command lines are read and how they reach the main page. The page is played
 * by a window in memory: asking on the pending channels marks it as listening, and what was sent
 * to it is read from its record. Whether something is sent at once or kept depends on that asking
 * and on the session, so the order of signing in, appearing and receiving matters in each test.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { deleteSession, writeSession } from "../../common/session.ts";
import { memoryWindow } from "../tabs/testing.ts";
import { parseDeepLink } from "./deep-link.ts";
import { receiveArguments, registerLinks } from "./index.ts";

test.each([
  ["tavri://conversation/42", { kind: "conversation", id: "42" }],
  ["tavri:conversation/42", { kind: "conversation", id: "42" }],
  ["tavri:///conversation/42?x#y", { kind: "conversation", id: "42" }],
  ["tavri://library/org", { kind: "library", scope: "org" }],
  ["tavri://library/org/E%207", { kind: "library", scope: "org", entity: "E%207" }],
  ["tavri://app/drive/extra", { kind: "app", appId: "drive" }],
  ["tavri://conversation", { kind: "unknown", raw: "tavri://conversation" }],
  ["telvo://app/drive", { kind: "unknown", raw: "telvo://app/drive" }],
  ["no link", { kind: "unknown", raw: "no link" }],
])("%s", (link, target) => {
  expect(parseDeepLink(link)).toStrictEqual(target);
});

let main: ReturnType<typeof memoryWindow>;
let folder: string;
beforeEach(() => {
  main = memoryWindow();
  registerLinks();
  folder = mkdtempSync(join(tmpdir(), "tavri-links-"));
});
const ask = (channel: string) => main.platform.channels.ask(main.window.page, channel);
/** What the page asks for when its signed-in screens appear. */
const appear = async () => [
  await ask("deeplink:pending"),
  await ask("files:pending-telvo"),
  await ask("files:pending-zunda"),
];
/**
 * Empties the record as it reads, so each call shows only what was sent since the last one.
 */
const sent = () => main.window.page.sent.splice(0).map(({ channel }) => channel);
const signIn = () =>
  writeSession({ kind: "demo", accessToken: "t" } as Parameters<typeof writeSession>[0]);
function documents(...names: string[]) {
  return names.map(name => {
    writeFileSync(join(folder, name), "");
    return join(folder, name);
  });
}

test("a link and files reach the page once, whether it asks before or after they come", async () => {
  const launch = ["tavri", "--flag", "tavri://conversation/1", ...documents("a.md")];
  receiveArguments(launch);
  // The page has not asked for anything yet, so the link and the screen are kept rather than sent.
  expect(sent()).toEqual([]);
  signIn();
  expect(await appear()).toEqual([{ kind: "conversation", id: "1" }, true, false]);
  expect(await appear()).toEqual([null, false, false]);
  // The page has asked by now and somebody is signed in, so the same command line is sent at once
  // and leaves nothing to collect.
  receiveArguments(launch);
  expect(sent()).toEqual(["deeplink", "route:telvo"]);
  expect(await appear()).toEqual([null, false, false]);
});

test("what comes while the page reloads or nobody is signed in waits", async () => {
  signIn();
  await appear();
  // A new load ends the page's listening, although the page object stays the same.
  main.window.page.loadStarted.emit();
  receiveArguments(["tavri", "tavri://app/drive"]);
  expect((await appear())[0]).toEqual({ kind: "app", appId: "drive" });
  // The page still counts as having asked; the missing session alone makes the link wait.
  deleteSession();
  receiveArguments(["tavri", "tavri://app/zunda"]);
  expect(sent()).toEqual([]);
  expect((await appear())[0]).toEqual({ kind: "app", appId: "zunda" });
});

test("only documents open, the user is told of other files, and the last one decides the screen", async () => {
  // The program itself is named like a document and exists, so it would open if the first argument
  // were not skipped.
  const [word = "", model = "", program = "", text = ""] = documents(
    "report.DOCX",
    "model.tv3d",
    "tavri.md",
    "notes.txt",
  );
  // Has a document's extension but is no file, and so is told of as missing.
  mkdirSync(join(folder, "folder.md"));
  // At 303 characters the name is longer than the 255 that common file systems allow, so looking
  // it up fails and it counts as missing.
  const unreadable = `${"a".repeat(300)}.md`;
  const { dialogs } = main.platform;
  // One press for each of the three notices; "--a.md" is taken for a flag and gets none.
  dialogs.presses.push(0, 0, 0);
  receiveArguments([program, "--a.md", text, unreadable, join(folder, "folder.md")]);
  expect(dialogs.shown.map(box => "message" in box && box.message)).toEqual([
    expect.stringContaining("loại tệp của notes.txt"),
    ...[unreadable, join(folder, "folder.md")].map(path => `Không có tệp ${path}`),
  ]);
  expect(main.tabs.hasDocTabs()).toBe(false);
  receiveArguments([program, word, model]);
  expect(main.tabs.list().map(tab => tab.title)).toEqual(["Tavri", "report.DOCX", "model.tv3d"]);
  expect(await appear()).toEqual([null, false, true]);
  // The same two files in the other order: the tabs are there already, yet the last file still
  // decides, now for the other screen.
  receiveArguments([program, model, word]);
  expect(await appear()).toEqual([null, true, false]);
});
