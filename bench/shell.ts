import { execFile } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { promisify } from "node:util";
import { fontFolders } from "../main/common/fonts/build-index.ts";
import { inWorker } from "../main/common/worker.ts";
import { scanDocumentFolder } from "../main/shell/files/folder-scan.ts";

/** Finding the user's documents and fonts, beside the system's own tools doing the same. */

const run = promisify(execFile);
const folder = mkdtempSync(join(tmpdir(), "tavri-bench-shell-"));
fillWithFiles();

const pauses = monitorEventLoopDelay({ resolution: 1 });
pauses.enable();
const scan = await ratio(
  () => scanDocumentFolder(folder),
  () => run("find", [folder, "-maxdepth", "5", "-printf", "%s %T@ %p\n"], { maxBuffer: 2 ** 26 }),
);
report("500 documents among 50,000 files, against find", scan, 2, "×");
report("longest pause of the main loop meanwhile", pauses.max / 1e6, 50, " ms");

const inFontWorker = inWorker<typeof import("../main/common/fonts/index-worker.ts")>(
  new URL("../main/common/fonts/index-worker.ts", import.meta.url),
  { memoryMb: 1024, timeMs: 300_000 },
);
const fonts = await ratio(
  () => inFontWorker("readSystemFonts"),
  () =>
    run("fc-scan", ["-f", "%{family}\n", ...fontFolders()], { maxBuffer: 2 ** 26 }).catch(() => {}),
);
report("the index of all fonts, against fc-scan", fonts, 2, "×");
rmSync(folder, { recursive: true });

/** Half of the files in one folder, half spread over many. */
function fillWithFiles(): void {
  for (let i = 0; i < 500; i++) {
    const below = join(folder, `${i % 10}`, `${i % 50}`, `${i}`);
    mkdirSync(below, { recursive: true });
    writeFileSync(join(below, "plan.docx"), "");
    for (let n = 0; n < 50; n++) {
      writeFileSync(join(below, `${n}.jpg`), "");
      writeFileSync(join(folder, `${i}-${n}.jpg`), "");
    }
  }
}

/** The shortest of several runs each, taken in turn: other work on the computer disturbs both alike. */
async function ratio(ours: () => Promise<unknown>, plain: () => Promise<unknown>): Promise<number> {
  const shortest = { ours: Number.POSITIVE_INFINITY, plain: Number.POSITIVE_INFINITY };
  for (let turn = 0; turn < 5; turn++) {
    for (const [name, work] of [
      ["ours", ours],
      ["plain", plain],
    ] as const) {
      const start = performance.now();
      await work();
      shortest[name] = Math.min(shortest[name], performance.now() - start);
    }
  }
  return shortest.ours / shortest.plain;
}

function report(what: string, value: number, limit: number, unit: string): void {
  const held = value <= limit;
  if (!held) process.exitCode = 1;
  console.log(
    `${held ? "ok  " : "SLOW"} ${what}: ${value.toFixed(2)}${unit} (at most ${limit}${unit})`,
  );
}
