import { copyFile, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Frame } from "playwright-core";
import { startApplication } from "../tests/application.ts";
import { choose } from "../tests/frame.ts";
import { markBook } from "./common/mark-book.ts";
import { report, reportCalmest } from "./common/measure.ts";

/** What a teacher waits for in the running application: results after a typed mark or a new row, and frames of scrolling. */

const folder = await mkdtemp(join(tmpdir(), "sheets-page-bench-"));
const app = await startApplication({ folder: join(folder, "profile") });

async function open(path: string): Promise<{ page: Frame; ms: number }> {
  const start = performance.now();
  const page = await app.inNewTab("sheets", () =>
    app.page.evaluate(`tavri.docTabs.open("sheets", ${JSON.stringify(path)})`),
  );
  await page.getByRole("gridcell").first().waitFor({ state: "attached" });
  return { page, ms: performance.now() - start };
}

/** Run by the page: from the next Enter until the frame that shows another average in B1. */
const untilAverage = `window.measured = new Promise(resolve => {
  const average = () => document.querySelector('[aria-rowindex="1"] > [aria-colindex="2"]').textContent;
  const before = average();
  const look = start => requestAnimationFrame(() => (average() === before ? look(start) : resolve(performance.now() - start)));
  addEventListener("keydown", event => look(event.timeStamp), { once: true, capture: true });
}); 0`;

async function typeMarks(page: Frame): Promise<void> {
  // Nobody types sooner.
  await sleep(1500);
  await page.getByLabel("Địa chỉ ô").fill("B2");
  await app.window.keyboard.press("Enter");
  const times: number[] = [];
  for (let mark = 0; mark < 15; mark++) {
    await app.window.keyboard.type("19,5");
    await page.evaluate(untilAverage);
    await app.window.keyboard.press("Enter");
    times.push(await page.evaluate<number>("measured"));
    await sleep(300);
  }
  report(
    "the first mark typed in 50,000 cells, until its average shows",
    times[0] ?? 0,
    100,
    " ms",
  );
  report("the median of 15 marks", times.sort((a, b) => a - b)[7] ?? 0, 100, " ms");
}

/** Run by the page: from the last click until all results show again. */
const untilResults = `window.measured = new Promise(resolve => {
  const grid = document.querySelector('[role="grid"]');
  let start;
  addEventListener("click", event => (start = event.timeStamp), true);
  const look = () => grid.ariaBusy === "false" && resolve(performance.now() - start);
  new MutationObserver(look).observe(grid, { attributeFilter: ["aria-busy"] });
}); 0`;

async function insertRows(page: Frame): Promise<void> {
  const times: number[] = [];
  for (let row = 0; row < 5; row++) {
    await sleep(1500);
    await page.getByLabel("Địa chỉ ô").fill("B4");
    await app.window.keyboard.press("Enter");
    await page.evaluate(untilResults);
    await choose(page, "Hàng và cột", "Chèn hàng phía trên");
    times.push(await page.evaluate<number>("measured"));
  }
  const median = times.sort((a, b) => a - b)[2] ?? 0;
  report("a row inserted among 3,600 formulas, until all results show", median, 1500, " ms");
}

/** The screen shows sixty frames a second: three of them last 50.0 or 50.1 ms. */
const threeFrames = 50.5;

/** Run by the page: the lengths of 200 frames, each some pixels further down, from the shortest to the longest. */
const frameLengths = (pixels: number) => `(async () => {
  const grid = document.querySelector('[role="grid"]');
  const lengths = [];
  let last = await new Promise(requestAnimationFrame);
  for (let frame = 0; frame < 200; frame++) {
    grid.scrollTop += ${pixels};
    const now = await new Promise(requestAnimationFrame);
    lengths.push(now - last);
    last = now;
  }
  return lengths.sort((a, b) => a - b);
})()`;

async function openMillion(): Promise<void> {
  const path = await markBook(folder, 50_000, 20);
  let copies = 0;
  await reportCalmest(async () => {
    const copy = join(folder, `${++copies}.xlsx`);
    await copyFile(path, copy);
    const { page, ms } = await open(copy);
    const reading = await page.evaluate<number[]>(frameLengths(60));
    const jumping = await page.evaluate<number[]>(frameLengths(700));
    return [
      ["opening 1,000,000 cells, until the first ones show", ms, 1500, " ms"],
      ...framesOf("while they are read", reading, threeFrames),
      // All cells are new in each frame, and now and then a block of them arrives in the same one.
      ...framesOf("by a screen a frame", jumping, 2 * threeFrames),
    ];
  });
}

function framesOf(how: string, lengths: number[], longest: number): Parameters<typeof report>[] {
  const at = (place: number) => lengths[place] ?? Number.POSITIVE_INFINITY;
  return [
    [`scrolling ${how}: 19 frames in 20`, at(189), threeFrames, " ms"],
    [`scrolling ${how}: the longest frame`, at(199), longest, " ms"],
  ];
}

try {
  await app.signIn();
  const marks = await open(await markBook(folder, 5_000, 10));
  await app.page.getByText("5000").first().click();
  await typeMarks(marks.page);
  await insertRows((await open(await markBook(folder, 1_200, 12, 3))).page);
  await openMillion();
} finally {
  await app.end("SIGKILL");
  await rm(folder, { recursive: true, force: true, maxRetries: 10 });
}
