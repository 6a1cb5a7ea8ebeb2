/*
 * Makes a long PDF and a large workbook in a temporary folder, and times `extractFileText` on each
 * in turn with an outside program. The reader comes from the bundle, which therefore has to be
 * built before the import. The PDF is read both in fresh child processes and in this one, to tell
 * the cost of starting a worker from that of reading. A comparison whose outside program is
 * missing is skipped with a message and does not fail the run.
 */
import { execFile, fork, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { promisify } from "node:util";
import { PDFDocument } from "@cantoo/pdf-lib";
import { writeZip } from "../main/common/archive/zip.ts";
import { bundled, bundleProcess } from "../scripts/bundle.ts";
import { report, shortest } from "./common/measure.ts";

/** The text of large attachments, beside the tools that one would use for it otherwise. */

await bundleProcess({ stale: true });
/**
 * A dynamic import, since a static one would be resolved before `bundleProcess` has run. The
 * `typeof import` gives the types alone and loads nothing.
 */
const { extractFileText }: typeof import("../main/docs-main/extract/index.ts") = await import(
  bundled("main/docs-main/extract/index.ts")
);
const folder = mkdtempSync(join(tmpdir(), "tavri-bench-attachments-"));
const run = promisify(execFile);

async function longPdf(): Promise<Uint8Array> {
  const document = await PDFDocument.create();
  const font = await document.embedFont("Times-Roman");
  for (let page = 0; page < 300; page++) {
    const line = (_: unknown, i: number) =>
      `Line ${i} of page ${page} of the plan for the school year, with words enough to fill its width.`;
    const text = Array.from({ length: 50 }, line).join("\n");
    // The 50 lines fit on the page: the first stands at y = 790, the last at 790 - 49 * 15 = 55.
    document.addPage().drawText(text, { font, x: 50, y: 790, size: 11, lineHeight: 15 });
  }
  return document.save();
}

function largeWorkbook(): Promise<Uint8Array> {
  // 330,000 rows of 12 cells make 3,960,000 numbers. Rows count from 1 in the format, hence i + 1
  // here and in the cell's address.
  const rows = Array.from({ length: 330_000 }, (_, i) => {
    const cells = [..."ABCDEFGHIJKL"].map(at => `<c r="${at}${i + 1}"><v>${Math.random()}</v></c>`);
    return `<row r="${i + 1}">${cells.join("")}</row>`;
  });
  const schemas = "http://schemas.openxmlformats.org";
  const main = `xmlns="${schemas}/spreadsheetml/2006/main"`;
  const relationships = `${schemas}/officeDocument/2006/relationships`;
  const parts = {
    "[Content_Types].xml": `<Types xmlns="${schemas}/package/2006/content-types"><Override PartName="/xl/workbook.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/></Types>`,
    "xl/workbook.xml": `<workbook ${main} xmlns:r="${relationships}"><sheets><sheet name="A" sheetId="1" r:id="a"/></sheets></workbook>`,
    "xl/_rels/workbook.xml.rels": `<Relationships xmlns="${schemas}/package/2006/relationships"><Relationship Id="a" Type="${relationships}/worksheet" Target="a.xml"/></Relationships>`,
    "xl/a.xml": `<worksheet ${main}><dimension ref="A1:L${rows.length}"/><sheetData>${rows.join("")}</sheetData></worksheet>`,
  };
  return writeZip(Object.entries(parts).map(([path, xml]) => [path, Buffer.from(xml)]));
}

function stored(name: string, bytes: Uint8Array): string {
  writeFileSync(join(folder, name), bytes);
  return join(folder, name);
}

async function extract(path: string): Promise<void> {
  const result = await extractFileText(path);
  // A failed reading has to stop the benchmark, or it would count as a very fast one.
  if (!result.ok) throw new Error(result.error);
}

/** In a process of its own, which has no worker yet. */
async function extractFirst(path: string): Promise<number> {
  // `once` resolves to the list of the event's arguments. The child sends the time that it
  // measured around the reading alone, so starting the process and loading the bundle do not
  // count.
  const [time] = await once(
    fork(join(import.meta.dirname, "common/first-text.ts"), [path]),
    "message",
  );
  return time;
}

// `error` is set when the program cannot be started at all; its exit code does not matter here.
if (spawnSync("pdftotext", ["-v"]).error) {
  console.log("skipped: pdftotext is not installed");
} else {
  const path = stored("long.pdf", await longPdf());
  const peer = () => run("pdftotext", [path, join(folder, "long.txt")]);
  const first = await shortest(() => extractFirst(path), peer, 5);
  // These readings share this process, so a worker started by the first turn can serve the later
  // ones. Its start drops out, because `shortest` keeps the minimum of the five turns.
  const { ours, plain } = await shortest(() => extract(path), peer, 5);
  // That tool looks for no tables, powers and pictures: hence 6. A new worker is a process that has to start, and runs all
  // code of the reader before the engine has compiled it, which costs as much again as half of the reading: hence 9.
  report("a PDF of 300 pages in a new worker, against pdftotext", first.ours / first.plain, 9, "×");
  report("the same in a worker that runs", ours / plain, 6, "×");
}

/**
 * Takes the first interpreter that can import openpyxl. One that does not exist has the status
 * null and is passed over, like one without the library.
 */
const python = ["python3", "/usr/bin/python3"].find(
  program => spawnSync(program, ["-c", "import openpyxl"]).status === 0,
);
if (!python) {
  console.log("skipped: openpyxl is not installed");
} else {
  const path = stored("large.xlsx", await largeWorkbook());
  // Builds the joined text of every sheet and drops it, so that both sides make text and not
  // merely open the file. The doubled backslash reaches Python as a single one.
  const script = `import openpyxl, sys
for sheet in openpyxl.load_workbook(sys.argv[1], read_only=True):
    "\\n".join(" | ".join(map(str, row)) for row in sheet.values)`;
  // Enabled after the workbook has been built, because building it blocks the loop as well. The
  // histogram counts in nanoseconds, hence the division by 1e6 below.
  const delay = monitorEventLoopDelay();
  delay.enable();
  const peer = () => run(python, ["-c", script, path]);
  const { ours, plain } = await shortest(() => extract(path), peer, 1);
  const megabytes = Math.round(statSync(path).size / 1e6);
  report(`a workbook of ${megabytes} MB, against openpyxl`, ours / plain, 1, "×");
  console.log(`     its text held the main loop for ${Math.round(delay.max / 1e6)} ms on arrival`);
}
rmSync(folder, { recursive: true, force: true });
