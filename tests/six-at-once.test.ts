/** One document of each kind in one window: what is meant for one reaches no other. */
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Frame } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { type Kind, kinds, openNew, write } from "./six-kinds.ts";

/**
 * This global exists only in the application's page. The callbacks passed to evaluate run there,
 * so no code of this process may call it directly.
 */
declare const tavri: MainBridge;

const home = mkdtempSync(join(tmpdir(), "tavri-six-"));
/**
 * Handed to the application as TMPDIR, so that what it and its helpers leave behind gathers in one
 * folder that can be listed.
 */
const temporary = join(home, "tmp");
/**
 * Filled in the order of `kinds`. `unsaved` and `firstKinds` compare by index and rely on that
 * order.
 */
const open: (Kind & { page: Frame })[] = [];
let app: RunningApplication;
/**
 * Taken after signing in and before the first document opens. The last test measures against it
 * what is left over.
 */
let atFirst: { processes: Process[]; files: string[] };

interface Process {
  readonly command: string;
  readonly megabytes: number;
}

/** The main process and all that stems from it. */
function processes(): Process[] {
  // `ww` keeps long command lines from being cut, which the patterns in the last test need, and
  // the `=` signs drop the header row. `rss` comes in kilobytes, hence the division by 1024 below.
  const rows = String(execFileSync("ps", ["-eww", "-o", "pid=,ppid=,rss=,args="]))
    .split("\n")
    .map(line => line.trim().split(/\s+/));
  // Each child is followed by its own descendants, so helpers started by helpers count too. A pid
  // without children yields an empty list, which ends the recursion.
  const family = (pid: string): string[][] =>
    rows.filter(([, parent]) => parent === pid).flatMap(row => [row, ...family(row[0] ?? "")]);
  const main = String(app.pid);
  return [...rows.filter(([pid]) => pid === main), ...family(main)].map(([, , size, ...words]) => ({
    command: words.join(" "),
    megabytes: Number(size) / 1024,
  }));
}
const megabytesOf = (list: Process[]) => list.reduce((sum, { megabytes }) => sum + megabytes, 0);
const temporaryFiles = () =>
  readdirSync(temporary, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile() && !entry.parentPath.includes("node-compile-cache"))
    .map(entry => join(entry.parentPath, entry.name));
/**
 * Tells which documents show the mark for unsaved work. A count of zero becomes an empty list,
 * which flatMap drops: counts of 0, 1, 1, 0, 0, 0 give sheets and slides.
 */
const unsaved = async () => {
  const marks = open.map(({ page }) => page.getByText("Chưa lưu", { exact: true }).count());
  return (await Promise.all(marks)).flatMap((count, i) => (count ? (kinds[i]?.kind ?? []) : []));
};
const firstKinds = (count: number) => kinds.slice(0, count).map(({ kind }) => kind);
/**
 * Reads all the documents, not just the one in front, so words that strayed into a second one make
 * the list longer than expected.
 */
const holding = async (words: string) => {
  const texts = await Promise.all(open.map(({ page, read }) => read(page)));
  return open.filter((_, i) => texts[i]?.includes(words)).map(({ kind }) => kind);
};

/** A click on its tab is all that a document needs to get the keyboard. */
async function turnTo(kind: Kind["kind"]): Promise<void> {
  await app.showTab(kind);
  const page = await app.frame(kind);
  await expect.poll(() => page.evaluate("document.hasFocus()"), { message: kind }).toBe(true);
}

beforeAll(async () => {
  mkdirSync(temporary);
  app = await startApplication({ env: { HOME: home, TMPDIR: temporary } });
  await app.signIn();
  atFirst = { processes: processes(), files: temporaryFiles() };
  // One after the other, because the order of the tabs matters as well: the last test closes them
  // from the front.
  for (const kind of kinds) open.push({ ...kind, page: await openNew(app, kind, "Nháp") });
});
afterAll(() => app.end("SIGKILL"));

test("typing and saving reach the document in front alone", async () => {
  const { keyboard } = app.window;
  for (const document of open) {
    const { kind, page } = document;
    await turnTo(kind);
    await write(page, document, `của ${kind}`);
    await expect.poll(() => holding(`của ${kind}`)).toEqual([kind]);
  }
  for (const [i, { kind }] of open.entries()) {
    await turnTo(kind);
    await keyboard.press("Control+s");
    // `openNew` gives this kind no name, and its save has to be confirmed in a dialog of the outer
    // window.
    if (kind === "threed")
      await app.window.getByRole("dialog").getByText("Lưu", { exact: true }).click();
    // The documents that have not had their turn must keep their mark. After sheets, with i = 1,
    // slides, pdf, markdown and threed are left.
    await expect.poll(unsaved).toEqual(kinds.slice(i + 1).map(other => other.kind));
  }
});

test("what is copied in the conversation is pasted into each", async () => {
  const question = app.page.getByRole("textbox", { name: "Hỏi Pirro" });
  await question.click();
  await question.fill(" đã chép");
  // Cutting instead of copying also empties the question, so the words can then be found only
  // where they are pasted.
  for (const keys of ["Control+a", "Control+x"]) await question.press(keys);
  for (const [i, document] of open.entries()) {
    await turnTo(document.kind);
    await write(document.page, document, { keys: "Control+v" });
    await expect.poll(() => holding("đã chép")).toEqual(firstKinds(i + 1));
  }
});

test("a command of the application's menu goes to its own document", async () => {
  await turnTo("docs");
  await app.window.keyboard.press("Control+z");
  // Only docs loses the pasted words. An undo that reached another document would shorten this
  // list further.
  await expect.poll(() => holding("đã chép")).toEqual(kinds.slice(1).map(({ kind }) => kind));
  await app.window.keyboard.press("Control+y");
  await expect.poll(() => holding("đã chép")).toHaveLength(6);
});

test("a question goes to the agent of the document in front", async () => {
  const question = app.page.getByRole("textbox", { name: "Hỏi Pirro" });
  const words = "do Pirro";
  // In the order of `kinds`, without threed, so that `firstKinds` fits after every call. The pdf
  // call replaces words that the paste test put there and cannot run without it.
  const calls = [
    ["docs", "insert_content", { at: "end", html: `<p>${words}</p>` }],
    ["sheets", "write_cells", { blocks: [{ start: "A1", rows: [[words]] }] }],
    ["slides", "apply_ops", { ops: [{ op: "setNotes", target: { slide: 0 }, text: words }] }],
    ["pdf", "replace_text", { page: 1, oldText: "đã chép", newText: words }],
    ["markdown", "insert_text", { at: "end", text: words }],
  ] as const;
  const answers = app.page.getByRole("button", { name: "Chép câu trả lời" });
  for (const [i, [kind, tool, input]] of calls.entries()) {
    await app.showTab(kind);
    await question.fill(`${tool} ${JSON.stringify(input)}`);
    await question.press("Enter");
    await answers.nth(i).waitFor();
    await expect.poll(() => holding(words)).toEqual(firstKinds(i + 1));
  }
});

test("each asks for itself before it closes, and nothing of them stays behind", async () => {
  for (const [i, { kind }] of open.entries()) {
    // Not awaited here, because the call ends only once the question is answered below. The tab at
    // index 0 stays, so after each close the next document moves up to index 1.
    const closing = app.page.evaluate(async () =>
      tavri.docTabs.close((await tavri.docTabs.list())[1]?.id ?? ""),
    );
    await app.window.getByRole("button", { name: "Không lưu" }).click();
    expect(await closing, kind).toBe(true);
    await expect.poll(() => open.filter(({ page }) => page.isDetached()).length).toBe(i + 1);
  }
  // The last question has brought up the 3D screen, which always holds a project.
  await app.frame("threed");
  await app.page.getByRole("button", { name: "Telvo", exact: true }).click();
  await app.page.evaluate(async () =>
    tavri.docTabs.close((await tavri.docTabs.list())[1]?.id ?? ""),
  );
  // Workers wait a while for more work.
  const helpers = () => processes().filter(({ command }) => /worker\/entry|sidecar/.test(command));
  await expect.poll(helpers, { timeout: 60_000 }).toEqual([]);
  // The browser starts its own services when it likes, and keeps one process ready for the next page.
  const others = (list: Process[]) => list.filter(({ command }) => !/type=utility/.test(command));
  await expect
    .poll(() => others(processes()).length)
    .toBeLessThanOrEqual(others(atFirst.processes).length + 1);
  // With all six open it is more than twice as much.
  expect(megabytesOf(processes())).toBeLessThan(1.5 * megabytesOf(atFirst.processes));
  expect(temporaryFiles()).toEqual(atFirst.files);
});
