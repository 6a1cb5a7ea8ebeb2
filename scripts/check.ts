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
  else failed++;
}

/** Runs one group of tests and counts each; a run that fails beside its tests, or without a report, is one failure. */
function tests(group: string): void {
  console.log(`\n— ${group}`);
  const report = join(folder, `${group}.json`);
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${report}`];
  const ok = run(["vitest", "run", "--project", group, ...reporters]);
  const counted = existsSync(report) ? JSON.parse(readFileSync(report, "utf8")) : {};
  const { numPassedTests = 0, numFailedTests = 0 } = counted;
  passed += numPassedTests;
  failed += numFailedTests || Number(!ok);
}
