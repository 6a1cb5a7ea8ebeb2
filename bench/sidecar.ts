/*
 * Talks to the sidecar through its client alone, without the host, and times two things:
 * recalculating after typed marks, and reading the first and last ranges of a large book. One
 * sidecar serves both, started before the first request and stopped even after a failure.
 * LibreOffice converting the same book gives the scale for the first range, where it is installed.
 */
import { execFile } from "node:child_process";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { XlsxSidecarClient } from "../main/sheets/sidecar/client.ts";
import { range } from "../main/workbook/testing/books.ts";
import { markBook } from "./common/mark-book.ts";
import { report } from "./common/measure.ts";

/** How soon the sidecar shows the first cells of a heavy workbook, and the averages of a mark that was typed. */

const folder = await mkdtemp(join(tmpdir(), "sidecar-bench-"));
const sidecar = new XlsxSidecarClient(
  join(import.meta.dirname, "../services/xlsx-sidecar/main.ts"),
);

async function timed<T>(work: () => Promise<T>): Promise<[ms: number, result: T]> {
  const start = performance.now();
  const result = await work();
  return [performance.now() - start, result];
}

/**
 * Opens the book and reads its first 100 rows. The session and sheet ids are returned beside the
 * reply, so that a caller can read further ranges in the same session.
 */
async function firstScreen(path: string) {
  const { sessionId, sheets } = await sidecar.open(path, "vi");
  const sheet = { sessionId, sheetId: sheets[0]?.id ?? "" };
  return { sheet, ...(await sidecar.readRange({ ...sheet, range: range("A1:T100") })) };
}

/** In milliseconds; nothing where LibreOffice is not installed. */
async function convertElsewhere(path: string): Promise<number | undefined> {
  const profile = `-env:UserInstallation=${pathToFileURL(join(folder, "profile"))}`;
  const args = [profile, "--headless", "--convert-to", "csv", "--outdir", folder, path];
  // A failed run leaves done undefined, and its time is then dropped.
  const [ms, done] = await timed(() => promisify(execFile)("soffice", args).catch(() => undefined));
  return done && ms;
}

async function typeMarks(path: string): Promise<void> {
  await firstScreen(path);
  // Nobody types sooner.
  await sleep(1500);
  const reads = [{ sheet: "S", range: range("A1:J100") }];
  // The list grows and is sent whole with each call, so the fortieth recalculation carries forty
  // edits.
  const edits: { sheet: string; row: number; column: number; input: string }[] = [];
  const times: number[] = [];
  for (let row = 1; row <= 40; row++) {
    // The column cycles through 1 to 8: row 7 gives 8 and row 8 gives 1. All edits stay inside the
    // range that is read back.
    edits.push({ sheet: "S", row, column: 1 + (row % 8), input: "9.75" });
    times.push((await timed(() => sidecar.recalcCells({ path, edits, reads })))[0]);
  }
  // Must come before the sort below, which reorders times in place and would put the shortest
  // first.
  report("the first mark typed in 50,000 cells, until its averages", times[0] ?? 0, 100, " ms");
  // With 40 values, index 20 is the upper of the two middle ones.
  report("the median of 40 marks", times.sort((a, b) => a - b)[20] ?? 0, 100, " ms");
}

async function openHeavy(path: string, small: string): Promise<void> {
  const [first, { sheet, indexedThroughRow }] = await timed(() => firstScreen(path));
  report(
    `the first range of 1,000,000 cells, with ${indexedThroughRow} of 50,000 rows read`,
    first,
    1000,
    " ms",
  );
  // Uses the session opened above, so this counts only what is still to be done after the first
  // range.
  const [rest] = await timed(() => sidecar.readRange({ ...sheet, range: range("A49901:T50000") }));
  report("the last range after that", rest, 5000, " ms");
  // Its first start makes its profile.
  const peer = (await convertElsewhere(small)) && (await convertElsewhere(path));
  // With 600 ms here and 6,000 ms for the conversion, the ratio is 0.1, within the limit of 0.2.
  if (peer) report("the first range, against LibreOffice converting", first / peer, 0.2, "×");
  else console.log("     there is no LibreOffice here to compare with");
}

try {
  sidecar.start();
  // Both books are made before anything is timed, so writing them does not compete with the
  // sidecar.
  const [small, heavy] = [await markBook(folder, 5_000, 10), await markBook(folder, 50_000, 20)];
  await typeMarks(small);
  await openHeavy(heavy, small);
} finally {
  sidecar.stop();
  await rm(folder, { recursive: true, force: true });
}
