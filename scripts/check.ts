/**
 * Everything that has to hold before a change lands: form, types, the tests of the units and of the running
 * application. Ends by naming what failed, and with one line that counts all.
 */
import { spawnSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, relative } from "node:path";

const folder = mkdtempSync(join(tmpdir(), "tavri-check-"));
let passed = 0;
let failed = 0;
/** What a log's end shows, since a failure may stand thousands of lines above it. */
const failures: string[] = [];

step("form", ["biome", "check"]);
step("types of the main process", ["tsc", "-p", "tsconfig.node.json"]);
step("types of the pages", ["tsc", "-p", "tsconfig.page.json"]);
// Tests run side by side, and none may find a page half built.
step("pages", ["node", "scripts/build.ts", "--stale"]);
tests("units");
tests("application");
rmSync(folder, { recursive: true });

for (const failure of failures) console.log(`\n✗ ${failure}`);
console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed === 0 ? 0 : 1);

function run(command: string[]): boolean {
  // Without any language the tests' browsers save no file under a name with accents.
  const env = { LANG: "C.UTF-8", ...process.env };
  const { status, error } = spawnSync("npx", ["--no-install", ...command], {
    stdio: "inherit",
    env,
  });
  if (error) console.error(`${command[0]} could not be started: ${error.message}`);
  return status === 0;
}

function step(name: string, command: string[]): void {
  console.log(`\n— ${name}`);
  if (run(command)) passed++;
  else fail(name);
}

function fail(what: string): void {
  failed++;
  failures.push(what);
}

/** Runs one group of tests and counts each; a run that fails beside its tests, or without a report, is one failure. */
function tests(group: string): void {
  console.log(`\n— ${group}`);
  const report = join(folder, `${group}.json`);
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${report}`];
  const ok = run(["vitest", "run", "--project", group, ...reporters]);
  const before = failed;
  const files: FileReport[] = existsSync(report)
    ? JSON.parse(readFileSync(report, "utf8")).testResults
    : [];
  for (const { name, message, status, assertionResults } of files) {
    const file = relative("", name);
    const broken = assertionResults.filter(test => test.status === "failed");
    passed += assertionResults.filter(test => test.status === "passed").length;
    for (const test of broken)
      fail(`${file}: ${test.fullName}\n${test.failureMessages.join("\n")}`);
    if (status === "failed" && !broken.length) fail(`${file}\n${message}`);
  }
  if (!ok && failed === before) fail(`${group}, beside the tests`);
}

interface FileReport {
  name: string;
  message: string;
  status: string;
  assertionResults: { status: string; fullName: string; failureMessages: string[] }[];
}
