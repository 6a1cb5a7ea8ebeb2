import { type ChildProcess, execFileSync, fork } from "node:child_process";
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { beforeAll, expect, test } from "vitest";
import { eventually } from "./testing/eventually.ts";
import { buildShell } from "./testing/real-browser.ts";

beforeAll(buildShell);

const program = fileURLToPath(new URL("testing/small-application.ts", import.meta.url));
const newFolder = () => mkdtempSync(join(tmpdir(), "tavri-life-"));

interface Running {
  readonly process: ChildProcess;
  readonly told: unknown[];
  hears(event: string): Promise<unknown>;
  readonly ended: Promise<number | null>;
}

function start(folder: string, ...words: string[]): Running {
  const child = fork(program, [folder, ...words], { execArgv: [], stdio: "ignore" });
  const told: unknown[] = [];
  child.on("message", message => told.push((message as unknown[])[0]));
  return {
    process: child,
    told,
    hears: event =>
      new Promise(resolve => {
        child.on("message", message => {
          const [name, details] = message as [string, unknown];
          if (name === event) resolve(details);
        });
      }),
    ended: new Promise(resolve => child.once("exit", resolve)),
  };
}

function browsersOf(folder: string): string[] {
  return execFileSync("ps", ["-axo", "args"], { encoding: "utf8" })
    .split("\n")
    .filter(line => line.includes(`--user-data-dir=${folder}`));
}

test("killed at any moment, the application leaves no browser and starts again", async () => {
  const folder = newFolder();
  const first = start(folder);
  await first.hears("loaded");
  expect(browsersOf(folder).length).toBeGreaterThan(0);
  first.process.kill("SIGKILL");
  await eventually(() => browsersOf(folder)).toEqual([]);

  // The next start may come while the last browser is still ending.
  const second = start(folder);
  await second.hears("loaded");
  second.process.kill("SIGKILL");
  await second.ended;
  const next = start(folder);
  await next.hears("loaded");
  next.process.kill("SIGTERM");
  expect(await next.ended).toBe(0);
  expect(browsersOf(folder)).toEqual([]);
});

test("a second start hands its words over and ends; another folder of data runs beside it", async () => {
  const folder = newFolder();
  const first = start(folder);
  await first.hears("loaded");
  const handedOver = first.hears("second start");
  const second = start(folder, "tavri://conversation/42", "Bài 1.docx");
  const beside = start(newFolder());
  await Promise.all([second.ended, beside.hears("loaded")]);
  expect(second.told).toEqual(["second"]);
  expect(await handedOver).toEqual(["tavri", "tavri://conversation/42", "Bài 1.docx"]);
  for (const running of [first, beside]) running.process.kill("SIGTERM");
  await Promise.all([first.ended, beside.ended]);
});

test("a damaged record stops no hand-over, and a start during the end runs by itself", async () => {
  const folder = newFolder();
  const first = start(folder, "linger");
  await first.hears("loaded");
  writeFileSync(join(folder, "instances", "1-1.json"), "");
  const starts = [["Bài 1.docx"], ["tavri://conversation/42"], []];
  for (const words of starts) await start(folder, ...words).ended;
  await eventually(() => first.told).toEqual(["loaded", "second start", "link", "activate"]);

  const ending = first.hears("will quit");
  first.process.kill("SIGTERM");
  await ending;
  const late = start(folder, "Bài 2.docx");
  await eventually(() => late.told).toEqual(["loaded"]);
  late.process.kill("SIGTERM");
  await late.ended;
});

test("a quit can be refused, also when the terminal closes; the next one goes its way in order", async () => {
  const running = start(newFolder(), "refuse");
  await running.hears("loaded");
  const refused = running.hears("given up");
  running.process.kill("SIGHUP");
  await refused;
  running.process.kill("SIGTERM");
  expect(await running.ended).toBe(0);
  expect(running.told).toEqual([
    "loaded",
    "before quit",
    "given up",
    "before quit",
    "closing",
    "closed",
    "will quit",
  ]);
});
