import { execFile } from "node:child_process";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { writeZip } from "../main/common/zip.ts";
import { XlsxSidecarClient } from "../main/sheets/sidecar/client.ts";
import { columnLetters } from "../main/workbook/references/a1.ts";
import { book, range, relationships } from "../main/workbook/testing/books.ts";
import { report } from "./common/measure.ts";

/** How soon the sidecar shows the first cells of a heavy workbook, and the averages of a mark that was typed. */

const folder = await mkdtemp(join(tmpdir(), "sidecar-bench-"));
const sidecar = new XlsxSidecarClient(
  join(import.meta.dirname, "../services/xlsx-sidecar/main.ts"),
);

/** Each row has a name, marks and their average; the first row has the average of each column. */
async function markBook(rows: number, columns: number): Promise<string> {
  const letters = Array.from({ length: columns }, (_, column) => columnLetters(column));
  const cell = (letter: string, r: number, column: number) => {
    if (column === 0) return `<c r="A${r}" t="inlineStr"><is><t>Nguyễn Văn ${r}</t></is></c>`;
    const across = column === columns - 1 && `ROUND(AVERAGE(B${r}:${letters.at(-2)}${r}),1)`;
    const formula = r === 1 ? `AVERAGE(${letter}2:${letter}${rows})` : across;
    const mark = ((r * 7 + column * 13) % 40) / 4;
    return `<c r="${letter}${r}">${formula ? `<f>${formula}</f>` : ""}<v>${mark}</v></c>`;
  };
  const xml = Array.from(
    { length: rows },
    (_, i) => `<row r="${i + 1}">${letters.map((l, c) => cell(l, i + 1, c)).join("")}</row>`,
  );
  const parts = book(
    { S: `<dimension ref="A1:${letters.at(-1)}${rows}"/><sheetData>${xml.join("")}</sheetData>` },
    { "_rels/.rels": relationships(["officeDocument", "xl/workbook.xml"]) },
  );
  const path = join(folder, `${rows}.xlsx`);
  const files = Object.entries(parts).map(([name, text]) => [name, Buffer.from(text)] as const);
  await writeFile(path, await writeZip(files));
  return path;
}

async function timed<T>(work: () => Promise<T>): Promise<[ms: number, result: T]> {
  const start = performance.now();
  const result = await work();
  return [performance.now() - start, result];
}

async function firstScreen(path: string) {
  const { sessionId, sheets } = await sidecar.open(path, "vi");
  const sheet = { sessionId, sheetId: sheets[0]?.id ?? "" };
  return { sheet, ...(await sidecar.readRange({ ...sheet, range: range("A1:T100") })) };
}

/** In milliseconds; nothing where LibreOffice is not installed. */
async function convertElsewhere(path: string): Promise<number | undefined> {
  const profile = `-env:UserInstallation=${pathToFileURL(join(folder, "profile"))}`;
  const args = [profile, "--headless", "--convert-to", "csv", "--outdir", folder, path];
  const [ms, done] = await timed(() => promisify(execFile)("soffice", args).catch(() => undefined));
  return done && ms;
}

async function typeMarks(path: string): Promise<void> {
  await firstScreen(path);
  // Nobody types sooner.
  await sleep(1500);
  const reads = [{ sheet: "S", range: range("A1:J100") }];
  const edits: { sheet: string; row: number; column: number; input: string }[] = [];
  const times: number[] = [];
  for (let row = 1; row <= 40; row++) {
    edits.push({ sheet: "S", row, column: 1 + (row % 8), input: "9.75" });
    times.push((await timed(() => sidecar.recalcCells({ path, edits, reads })))[0]);
  }
  report("the first mark typed in 50,000 cells, until its averages", times[0] ?? 0, 100, " ms");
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
  const [rest] = await timed(() => sidecar.readRange({ ...sheet, range: range("A49901:T50000") }));
  report("the last range after that", rest, 5000, " ms");
  // Its first start makes its profile.
  const peer = (await convertElsewhere(small)) && (await convertElsewhere(path));
  if (peer) report("the first range, against LibreOffice converting", first / peer, 0.2, "×");
  else console.log("     there is no LibreOffice here to compare with");
}

try {
  sidecar.start();
  const [small, heavy] = [await markBook(5_000, 10), await markBook(50_000, 20)];
  await typeMarks(small);
  await openHeavy(heavy, small);
} finally {
  sidecar.stop();
  await rm(folder, { recursive: true, force: true });
}
