/*
 * Makes PDF files full of noise pictures in a temporary folder, has the PDF module work on them,
 * and reports its best time as a ratio to that of a command-line tool. Edits go through the
 * module's channels on the in-memory platform, while the first page is drawn in a real browser.
 * Both parts install their own platform through startHost, so they run one after the other, and a
 * part is skipped when its tool cannot be started. The folder they share is removed after both.
 */
import { execFileSync, spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { setTimeout as wait } from "node:timers/promises";
import { answer } from "../main/common/channels.ts";
import { pdfModule } from "../main/pdf/index.ts";
import { pdfOf } from "../main/pdf/testing.ts";
import { realBrowser } from "../platform/chromium/testing/real-browser.ts";
import { usePlatform } from "../platform/current.ts";
import type { Platform } from "../platform/index.ts";
import { type MemoryView, memoryPlatform } from "../platform/memory/index.ts";
import { buildPages } from "../scripts/build.ts";
import { report, shortest } from "./common/measure.ts";

/** Saving and rearranging 1,000 pages beside qpdf, and the first page of a large file beside pdftoppm. */

const folder = mkdtempSync(join(tmpdir(), "tavri-bench-pdf-"));
/**
 * Only a failure to start the program sets error, so the exit code of -v does not matter.
 */
const isInstalled = (program: string) => {
  const isThere = !spawnSync(program, ["-v"]).error;
  if (!isThere) console.log(`${program} is not installed: nothing is compared with it.`);
  return isThere;
};
/**
 * Blocks the main loop until the program ends, and turns a non-zero exit into a rejected promise.
 * It measures nothing itself.
 */
const timed = async (program: string, ...words: string[]) => void execFileSync(program, words);

/** Each page has 30 lines and a picture that does not compress. */
async function largePdf(name: string, side: number): Promise<string> {
  const text = "The plan for the school year of the mathematics group\n".repeat(30);
  const bytes = await pdfOf(new Array(1000).fill(text), (pages, { context }) => {
    const picture = {
      Subtype: "Image",
      Width: side,
      Height: side,
      ColorSpace: "DeviceGray",
      BitsPerComponent: 8,
    };
    for (const { node } of pages) {
      // Each page gets noise of its own, one byte for each grey pixel, so side sets the size of
      // the file: 316 × 316 is 99,856 bytes, about 100 MB over 1,000 pages, and 447 gives about
      // 200 MB.
      const name = node.newXObject(
        "Image",
        context.register(context.flateStream(randomBytes(side * side), picture)),
      );
      node.addContentStream(
        context.register(context.stream(`q 60 0 0 60 300 520 cm ${name} Do Q`)),
      );
    }
  });
  writeFileSync(join(folder, name), bytes);
  return join(folder, name);
}

function startHost(platform: Platform): void {
  usePlatform(platform);
  pdfModule.configure(
    { file: join(import.meta.dirname, "../dist/modules/pdf/index.html") },
    { fileChanged() {}, saved() {}, openFile: async () => true, presenting() {} },
  );
  pdfModule.register();
}

async function saving(): Promise<void> {
  const platform = memoryPlatform({ folder });
  startHost(platform);
  const source = await largePdf("source.pdf", 316);
  const [path, out] = [join(folder, "open.pdf"), join(folder, "out.pdf")];
  copyFileSync(source, path);
  const { page } = pdfModule.createView(path) as MemoryView;
  // Starts the worker. A process that has just made so large a file is slow to start another, as no application is.
  await platform.channels.ask(page, "pdf:list-edit-fonts");
  let longestPause = 0;
  // Makes one repeatable run. The fresh copy undoes what an earlier run wrote to path, and both
  // the copy and the one-byte read come before the clock starts.
  const ours = (channel: string, request: object) => async () => {
    copyFileSync(source, path);
    await platform.channels.ask(page, "pdf:read-file", path, { offset: 0, length: 1 });
    const pauses = monitorEventLoopDelay({ resolution: 1 });
    pauses.enable();
    const start = performance.now();
    // The request is spread last, so that its own markups replace the empty list.
    const reply = await platform.channels.ask(page, channel, {
      path,
      formValues: [],
      markups: [],
      ...request,
    });
    // A refused edit could pass for a fast one, so a reply other than success, with or without a
    // saved path, ends the benchmark.
    if (!/^\{"ok":true(,"savedPath".*)?\}$/.test(JSON.stringify(reply)))
      throw new Error(JSON.stringify(reply));
    pauses.disable();
    // The histogram counts in nanoseconds. The largest pause over all cases and runs is kept.
    longestPause = Math.max(longestPause, pauses.max / 1e6);
    return performance.now() - start;
  };

  // These indexes run from 0 to 499, the same pages as qpdf's range 1-500, which counts from 1.
  const half = Array.from({ length: 500 }, (_, index) => index);
  const word = {
    pageIndex: 500,
    rect: [50, 497, 70, 511],
    fontSize: 12,
    oldText: "The",
    newText: "Kế",
  };
  const highlight = {
    pageIndex: 500,
    type: "highlight",
    quads: [[0, 9, 9, 9, 0, 0, 9, 0]],
    color: [1, 1, 0],
  };
  const rewriting = ["--object-streams=disable", source, out];
  // Starts from an empty document and copies the range into it; z is qpdf's name for the last
  // page.
  const picking = (range: string) => ["--empty", "--pages", source, range, "--", out];
  const cases: [string, string, object, string[], number][] = [
    ["saving a highlight", "pdf:save", { markups: [highlight] }, rewriting, 1.2],
    ["saving a corrected word", "pdf:save", { textEdits: [word] }, rewriting, 2.3],
    ["saving without a page", "pdf:save", { deletedPages: [3] }, rewriting, 1.2],
    ["extracting half of the pages", "pdf:extract-pages", { pages: half }, picking("1-500"), 1.6],
    ["inserting a blank page", "pdf:insert-blank-page", { afterPageIndex: 3 }, picking("1-z"), 1.2],
    ["four pages on a sheet", "pdf:merge-pages", { perSheet: 4 }, picking("1-z"), 1.6],
  ];
  for (const [what, channel, request, words, limit] of cases) {
    const best = await shortest(ours(channel, request), () => timed("qpdf", ...words), 3);
    report(
      `${what} of 1,000 (100 MB, ${best.ours.toFixed(0)} ms), against qpdf`,
      best.ours / best.plain,
      limit,
      "×",
    );
  }
  report("the longest pause of the main loop meanwhile", longestPause, 50, " ms");
}

/** No test tool is attached, since one copies every message that a page gets. */
async function firstPage(): Promise<void> {
  const path = await largePdf("large.pdf", 447);
  await buildPages({ only: ["modules/pdf"], stale: true });
  const browser = await realBrowser();
  startHost(browser.platform);
  answer("app:get-language", () => "vi");
  answer("document:whereabouts", () => "computer" as const);
  const window = await browser.open("");
  let passage = Number.POSITIVE_INFINITY;
  const ours = async () => {
    const start = performance.now();
    const view = pdfModule.createView(path);
    const { page } = view;
    window.addView(view);
    view.setBounds({ x: 0, y: 0, width: 900, height: 700 });
    // A script that fails, as it may while the page is loading, counts as not shown yet.
    const isShown = () => page.run("!!document.querySelector('.sheet canvas')").catch(() => false);
    while (!(await isShown())) await wait(20);
    const reading = performance.now();
    // Times the file's way into the page alone: returning 0 keeps its content from travelling back
    // as the result.
    await page.run(`tavri.document.read(${JSON.stringify(path)}).then(() => 0)`);
    passage = Math.min(passage, performance.now() - reading);
    window.removeView(view);
    page.close();
    // Stops at the first canvas, so the separate read above is not part of this time.
    return reading - start;
  };
  const plain = async () => {
    readFileSync(path);
    await timed("pdftoppm", "-l", "1", path, join(folder, "page"));
  };
  const best = await shortest(ours, plain, 3).finally(() => browser.end());
  rmSync(browser.folder, { recursive: true, force: true, maxRetries: 10 });
  const what = `the first page of 200 MB (${best.ours.toFixed(0)} ms), against pdftoppm, a read and a passage (${passage.toFixed(0)} ms)`;
  // The passage is added to the tool's side: with 300 ms for pdftoppm and 100 ms for the passage,
  // 800 ms here would be exactly the limit of 2.
  report(what, best.ours / (best.plain + passage), 2, "×");
}

if (isInstalled("qpdf")) await saving();
if (isInstalled("pdftoppm")) await firstPage();
rmSync(folder, { recursive: true, force: true });
// Ends the process even if a worker or an open handle would keep it alive.
process.exit();
