/*
 * Opens, saves and imports large files through one host that all measurements share, and reports
 * both the waiting time and how long the main loop stands still. LibreOffice and openpyxl do
 * comparable work in processes of their own, and where they are missing only our time is printed.
 * The measurements run strictly in turn, since a second one would disturb both the clock and the
 * pauses of the first.
 */
import { execFile } from "node:child_process";
import { mkdtempSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { type OpenTab, startHost } from "../main/sheets/testing.ts";
import { markBook } from "./common/mark-book.ts";
import { report } from "./common/measure.ts";

/** What a teacher waits for with heavy workbooks: the real host, sidecar and worker, without a page. */

const folder = mkdtempSync(join(tmpdir(), "tavri-bench-sheets-"));
// The sidecar and the host keep their files there too.
process.env.TMPDIR = folder;
/**
 * Started only after TMPDIR is set, or its temporary files could land outside the folder that is
 * removed at the end.
 */
const host = startHost();
const run = promisify(execFile);
const python = (script: string, ...args: string[]) =>
  run("/usr/bin/python3", ["-c", script, ...args]);

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** What making the workbooks has left would be collected in the middle of a measurement. */
async function collectGarbage(): Promise<void> {
  // The flag affects only contexts made after it, so gc is fetched from a new one.
  setFlagsFromString("--expose-gc");
  runInNewContext("gc()");
  // The memory is given back afterwards.
  await sleep(1000);
}

/**
 * A blocked loop delays the beat, so the longest gap between two beats is the pause: beats at 10,
 * 11 and 64 ms give 53. Even an idle loop yields the interval of about 1 ms.
 */
async function longestPauseOf(work: () => Promise<unknown>): Promise<number> {
  let [longest, last] = [0, performance.now()];
  const beat = setInterval(() => {
    const now = performance.now();
    [longest, last] = [Math.max(longest, now - last), now];
  }, 1);
  await work();
  // A pause is noted when it is over.
  await sleep(5);
  clearInterval(beat);
  return longest;
}

/** The peer is not tried when its warm-up fails. */
async function against(
  what: string,
  ours: number,
  peer: { warmUp(): Promise<unknown>; work(): Promise<unknown> },
): Promise<void> {
  // A successful warm-up resolves to an object, which lets the timed work follow; a failed one
  // leaves undefined. A failure of the work itself is not caught. With 500 ms here and 4,000
  // there, the ratio is 0.125, within the limit of 0.2.
  const theirs = (await peer.warmUp().catch(() => undefined)) && (await timeOf(peer.work));
  const times = `${ours.toFixed(0)} ms`;
  if (typeof theirs === "number") report(`${what} (${times})`, ours / theirs, 0.2, "×");
  else console.log(`     ${what}: ${times}, and the peer is not installed`);
}

const firstScreen = (tab: OpenTab) => tab.values("A1:T100");
const close = (tab: OpenTab) => tab.ask("workbook:close", tab.file.sessionId);

async function open(small: string): Promise<void> {
  const path = await markBook(folder, 50_000, 20);
  const start = performance.now();
  const tab = await host.open(path);
  await firstScreen(tab);
  const opening = performance.now() - start;

  // Asks for a cell in the last row before the pauses are taken, so that this read is not counted
  // in them.
  await tab.values("A50000");
  await collectGarbage();
  // Array.fromAsync awaits each run before it begins the next, so the three never overlap. The
  // smallest result is reported, as a disturbance from outside seldom hits all of them.
  const pauses = await Array.fromAsync([1, 2, 3], () =>
    longestPauseOf(() => tab.values("A1:T1000")),
  );
  report("the main loop's pause in a read of 20,000 cells", Math.min(...pauses), 50, " ms");
  await close(tab);

  // A profile of its own keeps LibreOffice apart from the user's. The warm-up with the small book
  // creates it, so the timed conversion does not pay for that.
  const profile = `-env:UserInstallation=${pathToFileURL(join(folder, "profile"))}`;
  const convert = (file: string) =>
    run("soffice", [profile, "--headless", "--convert-to", "csv", "--outdir", folder, file]);
  await against("the first of 1,000,000 cells, against LibreOffice converting them", opening, {
    warmUp: () => convert(small),
    work: () => convert(path),
  });
}

async function save(): Promise<void> {
  const path = await markBook(folder, 290_000, 20);
  const megabytes = (statSync(path).size / 1e6).toFixed(0);
  const tab = await host.open(path);
  await tab.values("A290000");
  tab.tell("workbook:pending-edits", 1);
  await collectGarbage();
  let pause = 0;
  // The outer call times the save with the read after it, and the inner one watches the loop
  // meanwhile. The 5 ms it sleeps at its end are part of the time.
  const saving = await timeOf(async () => {
    pause = await longestPauseOf(() => tab.save(10).then(() => firstScreen(tab)));
  });
  // Closed first, because openpyxl then overwrites the same file.
  await close(tab);
  report(`the main loop's longest pause in a save of ${megabytes} MB`, pause, 50, " ms");
  const script =
    "import sys, openpyxl; b = openpyxl.load_workbook(sys.argv[1]); b['S']['A1'] = 1; b.save(sys.argv[1])";
  await against("one cell saved in it and shown again, against openpyxl", saving, {
    warmUp: () => python("import openpyxl"),
    work: () => python(script, path),
  });
}

async function importCsv(): Promise<void> {
  // The quoted comma must not split the last field. For n = 57 the line holds 0057, the name with
  // 57, 6A, 2, 4.25 and the quoted remark.
  const line = (n: number) => `00${n},Nguyễn Văn ${n},6A,${n % 11},${(n % 40) / 4},"Khá, chăm"`;
  const path = await host.file(
    "list.csv",
    Array.from({ length: 100_000 }, (_, n) => line(n)).join("\n"),
  );
  const opening = await timeOf(async () => firstScreen(await host.open(path)));
  report("a CSV file of 5 MB, until its first cells", opening, 2000, " ms");
}

try {
  const small = await markBook(folder, 50, 10);
  // Opening and closing a small book first keeps one-time start-up work out of the first
  // measurement.
  await close(await host.open(small));
  await open(small);
  await save();
  await importCsv();
} finally {
  rmSync(folder, { recursive: true, force: true });
}
