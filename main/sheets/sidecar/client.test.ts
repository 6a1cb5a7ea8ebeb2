import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { XlsxSidecarClient } from "./client.ts";

// Each case starts processes, which is slow on a busy machine.
vi.setConfig({ testTimeout: 60_000 });

/** A program that runs the `path` of a request as its script, and tells on a scan which sessions were closed. */
const program = `
  import { onLines } from ${JSON.stringify(new URL("./lines.ts", import.meta.url).href)};
  const closed = [];
  let held;
  onLines(process.stdin, line => {
    const { requestId, path, sessionId, needle } = JSON.parse(line);
    const say = fields => console.log(JSON.stringify({ version: 1, requestId, ...fields }));
    const match = (...matches) => say({ ok: true, result: { matches } });
    if (sessionId) say({ ok: closed.push(sessionId) > 0 });
    else eval(path);
  });`;

function client() {
  const path = join(mkdtempSync(join(tmpdir(), "sidecar-")), "program.mjs");
  writeFileSync(path, program);
  const sidecar = new XlsxSidecarClient(path);
  onTestFinished(() => sidecar.stop());
  const run = async (script: string, needle = "") =>
    (await sidecar.scanEntries({ path: script, entries: [], needle })).matches;
  return { sidecar, run };
}

afterEach(() => vi.useRealTimers());

test("answers find their callers in any order, whatever they hold", async () => {
  const { run } = client();
  const long = "điểm\u2028😀".repeat(100_000);
  const first = run("held = () => match(needle)", long);
  const second = run("say({ ok: true, requestId: 'nobody' }); match('second'); held()");
  expect(await second).toEqual(["second"]);
  expect((await first)[0] === long).toBe(true);
});

test.each([
  ["console.log()", "XLSX sidecar returned invalid JSON.", true],
  ["console.log('null')", "XLSX sidecar returned an invalid response.", true],
  ["say({ ok: true, version: '1' })", "XLSX sidecar returned an invalid response.", true],
  ["console.error(' no room '); process.exit(1)", "XLSX sidecar exited: no room", false],
  ["process.kill(process.pid, 9)", "XLSX sidecar exited with code null and signal SIGKILL.", false],
])("%s fails all who wait, and the next request is answered", async (script, message, same) => {
  const { run } = client();
  const [before] = await run("match(String(process.pid))");
  const outcomes = await Promise.allSettled([run(""), run(script)]);
  expect(outcomes).toMatchObject([{ reason: { message } }, { reason: { message } }]);
  expect((await run("match(String(process.pid))"))[0] === before).toBe(same);
});

test.each([
  ["say({ ok: false, error: { message: 'No such file.' } })", "No such file."],
  ["say({ ok: false })", "XLSX sidecar request failed."],
  ["match(7)", "expected string"],
])("%s fails its own request", async (script, message) => {
  await expect(client().run(script)).rejects.toThrow(message);
});

test("a missing program fails every request with the system's error", async () => {
  const sidecar = new XlsxSidecarClient(join(tmpdir(), "no-such-program"));
  await expect(sidecar.archiveManifest("a")).rejects.toThrow("ENOENT");
  await expect(sidecar.archiveManifest("a")).rejects.toThrow("ENOENT");
});

test("a program that is slow to start is waited for", async () => {
  const { sidecar } = client();
  vi.useFakeTimers();
  const opening = sidecar.open("say({ ok: false, error: { message: 'No such file.' } })", "vi");
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  await expect(opening).rejects.toThrow("No such file.");
});

test("a session that is opened too late is closed again", async () => {
  const { sidecar, run } = client();
  await run("match()");
  vi.useFakeTimers();
  const opening = sidecar.open("held = () => say({ ok: true, result: { sessionId: 'a' } })", "vi");
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  await expect(opening).rejects.toThrow("XLSX sidecar request timed out.");
  await run("held(); match()");
  expect(await run("match(...closed)")).toEqual(["a"]);
});
