/*
 * Drives the application through opening, typing in and saving a long DOCX, and then compares the
 * times with other programs doing similar work. The helpers share `app`, which is started further
 * down, so they can be called only after that. Each turn opens the file, types, saves and closes
 * the tab, and the best time of each kind is kept. The other programs run after the application
 * has been ended and use the files in the same temporary folder.
 */
import { execFile } from "node:child_process";
import { copyFile, mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import type { MainBridge } from "../bridge/main.ts";
import { startApplication, until } from "../tests/application.ts";
import { type DocsPage, openDocs, partOf } from "../tests/docs-page.ts";
import { showsSaved, showsUnsaved } from "../tests/frame.ts";
import { makeFormulaPaper } from "./common/formula-paper.ts";
import { makeDocument } from "./common/long-document.ts";
import { report } from "./common/measure.ts";

/** What a teacher waits for in a DOCX of 300 pages: its first page, a key, a save. */

declare const tavri: MainBridge;

const TURNS = 3;
const folder = await mkdtemp(join(tmpdir(), "tavri-bench-docs-"));
const path = join(folder, "long.docx");
// On A4 paper these come to a little over 300 pages.
await writeFile(path, makeDocument(222));

const formulas = join(folder, "formulas.docx");
await writeFile(formulas, makeFormulaPaper(300));

/** How many milliseconds another program takes at best; nothing where it is not installed. */
async function elsewhere(program: string, ...args: string[]): Promise<number | undefined> {
  const times: number[] = [];
  for (let turn = 0; turn < TURNS; turn++) {
    const start = performance.now();
    // A finished run gives an object, a failed one `false`; the function then returns undefined,
    // and the caller leaves out the comparison.
    if (!(await promisify(execFile)(program, args, { cwd: folder }).catch(() => false)))
      return void console.log(`     there is no ${program} here to compare with`);
    times.push(performance.now() - start);
  }
  return Math.min(...times);
}

/** Opens the file, and tells how long it took until its first words were painted. */
async function open(path: string): Promise<{ page: DocsPage; time: number }> {
  const start = Date.now();
  const page = await openDocs(app, path);
  await showsSaved(page.frame);
  // Both clocks count from the Unix epoch, so they can be subtracted although they belong to two
  // processes: a `timeOrigin` 400 ms after `start` and a mark at 300 give 700 ms.
  const painted = await page.frame.evaluate<number>(
    `performance.timeOrigin + performance.getEntriesByName("first-pages")[0].startTime`,
  );
  return { page, time: painted - start };
}

/** The middle one of the times from a key until the page has drawn its letter. */
async function typing({ frame, text }: DocsPage): Promise<number> {
  await text.locator(".p").nth(2).click();
  // An animation frame callback runs before its frame is drawn; the message it posts is handled as
  // a later task, which is when the letter counts as shown. The 120 ms between the keys below keep
  // one letter from waiting on another.
  await frame.evaluate(`
    globalThis.times = [];
    addEventListener("keydown", ({ timeStamp }) => requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => times.push(performance.now() - timeStamp);
      port2.postMessage(0);
    }), true)`);
  await app.window.keyboard.type("ke hoach bai day tuan sau cua lop", { delay: 120 });
  const times = (await frame.evaluate<number[]>("times")).sort((a, b) => a - b);
  return times[times.length >> 1] ?? Number.NaN;
}

/** From the key that saves until the page says that it has. */
async function saving({ frame }: DocsPage): Promise<number> {
  await app.window.keyboard.type("x");
  await showsUnsaved(frame);
  await app.window.waitForTimeout(1500);
  // The listener must be in place before the key is pressed. `void` keeps this call from waiting
  // for the promise, which the last line awaits instead. Playwright presses Control before s, and
  // `once` takes that first key, so the time runs from Control.
  await frame.evaluate(`void (globalThis.saved = new Promise(resolve => {
    const bar = document.querySelector(".document-bar");
    addEventListener("keydown", ({ timeStamp }) => new MutationObserver(() => {
      if (bar.textContent.includes("Đã lưu")) resolve(performance.now() - timeStamp);
    }).observe(bar, { subtree: true, childList: true, characterData: true }), { capture: true, once: true });
  }))`);
  await app.window.keyboard.press("Control+s");
  return frame.evaluate<number>("saved");
}

/** From opening a paper until all of its formulas show; the user types meanwhile. */
async function drawing(): Promise<{ all: number; key: number }> {
  const start = Date.now();
  const { page } = await open(formulas);
  const key = await typing(page);
  await until(
    () => page.frame.evaluate<boolean>("!document.querySelector('.ProseMirror .frame:empty')"),
    () => "Some formulas are not drawn.",
  );
  // `all` includes the typing, since the wait for the formulas starts after it.
  return { all: Date.now() - start, key };
}

const app = await startApplication({ folder: join(folder, "profile"), env: { HOME: folder } });
let drawn = { all: Infinity, key: Infinity };
const best = { open: Infinity, key: Infinity, save: Infinity };
try {
  await app.signIn();
  for (let turn = 0; turn < TURNS; turn++) {
    const { page, time } = await open(path);
    best.open = Math.min(best.open, time);
    best.key = Math.min(best.key, await typing(page));
    best.save = Math.min(best.save, await saving(page));
    // Closes the tab that is active, so that the next turn starts without it.
    await app.page.evaluate(async () =>
      tavri.docTabs.close((await tavri.docTabs.list()).find(({ active }) => active)?.id ?? ""),
    );
  }
  drawn = await drawing();
} finally {
  await app.end("SIGKILL");
}

report("the first page of 300", best.open, 1500, " ms");
/**
 * A profile of its own keeps a LibreOffice that is already running from taking over the job.
 */
const profile = `-env:UserInstallation=${pathToFileURL(join(folder, "office"))}`;
const converting = await elsewhere("soffice", profile, "--headless", "--convert-to", "pdf", path);
if (converting)
  report("the same, against LibreOffice converting", best.open / converting, 0.2, "×");
const convertingFormulas = await elsewhere(
  "soffice",
  profile,
  "--headless",
  "--convert-to",
  "pdf",
  formulas,
);
if (convertingFormulas)
  report("300 formulas, against LibreOffice converting", drawn.all / convertingFormulas, 3, "×");
report("a key while they are drawn", drawn.key, 50, " ms");
report("a key until its letter shows", best.key, 16, " ms");
report("saving one changed word", best.save, 1000, " ms");
await copyFile(path, join(folder, "copy.docx"));
// zip names an entry by the path it is given, and `elsewhere` runs it in `folder`; the part must
// therefore lie in `word` to replace the one in the copy.
await mkdir(join(folder, "word"));
await writeFile(join(folder, "word", "document.xml"), await partOf(path));
const zipping = await elsewhere("zip", "-q", "copy.docx", "word/document.xml");
if (zipping) report("the same, against zip replacing that part", best.save / zipping, 2, "×");
await rm(folder, { recursive: true, force: true });
