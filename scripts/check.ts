/**
 * Everything that has to hold before a change lands: form, types, the tests of the units and of the running
 * application. Ends with one line that counts them.
 */
import { spawnSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

const folder = mkdtempSync(join(tmpdir(), "tavri-check-"));
let passed = 0;
let failed = 0;

step("form", ["biome", "check"]);
step("types of the main process", ["tsc", "-p", "tsconfig.node.json"]);
step("types of the pages", ["tsc", "-p", "tsconfig.page.json"]);
// Tests run side by side, and none may find a page half built.
step("pages", ["node", "scripts/build.ts", "--stale"]);
tests("units");
tests("application");
rmSync(folder, { recursive: true });

console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed === 0 ? 0 : 1);

function run(command: string[]): boolean {
  // Without any language the tests' browsers save no file under a name with accents.
  const env = { LANG: "C.UTF-8", ...process.env };
  return spawnSync("npx", ["--no-install", ...command], { stdio: "inherit", env }).status === 0;
}

function step(name: string, command: string[]): void {
  console.log(`\n— ${name}`);
  if (run(command)) passed++;
  else failed++;
}

interface FileReport {
  readonly name: string;
  readonly status: string;
  readonly assertionResults: readonly { readonly status: string }[];
}

/** Runs tests and gives each file's report. A run that fails outside any file gives none. */
function runTests(group: string, ...words: string[]): FileReport[] | undefined {
  const report = join(mkdtempSync(join(folder, group)), "report.json");
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${report}`];
  const ok = run(["vitest", "run", "--project", group, ...reporters, ...words]);
  if (!existsSync(report)) return undefined;
  const files: FileReport[] = JSON.parse(readFileSync(report, "utf8")).testResults;
  return ok || files.some(hasFailed) ? files : undefined;
}

function hasFailed(file: FileReport): boolean {
  return file.status === "failed";
}

function count(files: readonly FileReport[] | undefined): void {
  if (!files) failed++;
  for (const file of files ?? []) {
    const that = (status: string) => file.assertionResults.filter(test => test.status === status);
    passed += that("passed").length;
    failed += that("failed").length || Number(hasFailed(file));
  }
}

/**
 * Tests of both groups drive a real browser, which can lose a click or a key on a busy computer. So a file that fails
 * beside the others runs once more, alone and from its start: that run counts, and the file is named whatever comes of it.
 */
function tests(group: string): void {
  console.log(`\n— ${group}`);
  const files = runTests(group);
  count(files?.filter(file => !hasFailed(file)));
  const again = files?.filter(hasFailed).map(file => file.name) ?? [];
  if (!again.length) return;
  console.log(`\n— ${group}, once more`);
  count(runTests(group, "--maxWorkers=1", ...again));
  console.log(`\nThese failed at first, and ran a second time:\n${again.join("\n")}`);
}
