import { execFile } from "node:child_process";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { promisify } from "node:util";
import { openZip } from "../main/common/archive/zip.ts";
import { parseXml } from "../main/common/xml/tree.ts";
import { extractFileText } from "../main/docs-main/extract/index.ts";
import { docxToText, readDocx } from "../main/docx/index.ts";
import { makeDocument } from "./common/long-document.ts";
import { report, shortest } from "./common/measure.ts";

/** How long a long document takes to read, beside the least that any reader must do and beside another program. */

const run = promisify(execFile);

/** The least a reader must do: inflate the main part and parse it once. */
async function inflateAndParse(bytes: Uint8Array): Promise<void> {
  const main = (await openZip(bytes)).find(({ name }) => name === "word/document.xml");
  parseXml(new TextDecoder().decode(await main?.read()));
}

/** How many milliseconds pandoc takes to make plain text of a file; nothing where it is not installed. */
async function convertElsewhere(file: string): Promise<number | undefined> {
  const start = performance.now();
  const done = await run("pandoc", ["-t", "plain", "-o", `${file}.txt`, file]).catch(
    () => undefined,
  );
  return done && performance.now() - start;
}

const bytes = makeDocument(300);
const model = await shortest(
  () => readDocx(bytes, { openArchive: openZip }),
  () => inflateAndParse(bytes),
);
report("300 pages", model.ours, 2000, " ms");
report("the same, against inflating and parsing alone", model.ours / model.plain, 3, "×");
const text = await shortest(
  () => docxToText(bytes, openZip),
  () => inflateAndParse(bytes),
  5,
);
report("as text, against inflating and parsing alone", text.ours / text.plain, 3, "×");

const folder = await mkdtemp(join(tmpdir(), "docx-bench-"));
try {
  const [long, empty] = [join(folder, "long.docx"), join(folder, "empty.docx")];
  await writeFile(long, bytes);
  await writeFile(empty, makeDocument(0));
  const [whole, startUp] = [await convertElsewhere(long), await convertElsewhere(empty)];
  if (whole && startUp) report("as text, against pandoc", text.ours / (whole - startUp), 1, "×");
  else console.log("     there is no pandoc here to compare with");

  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  const attached = await extractFileText(long);
  delay.disable();
  if (!attached.ok) throw new Error(attached.error);
  report("longest hold of the main loop while it is attached", delay.max / 1e6, 50, " ms");
} finally {
  await rm(folder, { recursive: true, force: true });
}
