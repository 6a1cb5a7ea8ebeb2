import { fork } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { WebSocketServer } from "ws";
import { bridgeOf, realBrowser } from "../platform/chromium/testing/real-browser.ts";
import { buildPages } from "../scripts/build.ts";
import { bundleProcess } from "../scripts/bundle.ts";
import { report, shortest } from "./common/measure.ts";

/** How long pages wait for the main process, beside a bare WebSocket, and how long a user waits for the page. */

const browser = await realBrowser();
browser.platform.channels.handle("echo", (_sender, value) => value);

const bare = new WebSocketServer({ port: 0, host: "127.0.0.1", maxPayload: 2 ** 30 });
bare.on("connection", socket => socket.on("message", data => socket.send(data)));
await new Promise(resolve => bare.once("listening", resolve));

const { page } = await browser.open("", { bridge: bridgeOf("echo"), sockets: true });
await page.run(`new Promise((resolve, reject) => {
  bare = new WebSocket("ws://127.0.0.1:${(bare.address() as AddressInfo).port}");
  bare.binaryType = "arraybuffer";
  bare.onopen = () => resolve();
  bare.onerror = () => reject(new Error("The bare socket did not open."));
  viaBare = value => new Promise(resolve => {
    bare.onmessage = ({ data }) => resolve(data);
    bare.send(value);
  });
  bytes = new Uint8Array(50_000_000).fill(7);
  time = async (times, work) => {
    const start = performance.now();
    for (let i = 0; i < times; i++) await work();
    return performance.now() - start;
  };
})`);
const inPage = (times: number, work: string) => () =>
  page.run<number>(`time(${times}, () => ${work})`);

const bytes = await shortest(inPage(1, "tavri.echo(bytes)"), inPage(1, "viaBare(bytes)"));
report(
  "50 MB to the main process and back, against a bare socket",
  bytes.ours / bytes.plain,
  1.2,
  "×",
);
const short = await shortest(inPage(500, 'tavri.echo("x")'), inPage(500, 'viaBare("x")'));
report("a short request and its reply, against a bare socket", short.ours / short.plain, 3, "×");
bare.close();
for (const socket of bare.clients) socket.terminate();
await browser.end();

const folders: string[] = [];
await bundleProcess({ stale: true });
await buildPages({ only: ["main", "shell"], stale: true });
// The application is ready long before the browser, which gives the page in the window's own page another process.
const start = await shortest(
  () => startOf("application"),
  () => startOf("empty page"),
);
report(
  "the main page after a start, more than an empty page",
  start.ours - start.plain,
  450,
  " ms",
);
// The browsers that lost their application are gone by then.
await wait(3000);
for (const folder of folders) rmSync(folder, { recursive: true, force: true });
process.exit();

async function startOf(what: "application" | "empty page"): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), "tavri-bench-start-"));
  folders.push(folder);
  const begun = performance.now();
  const program = fileURLToPath(new URL("common/start-application.ts", import.meta.url));
  // Nothing listens there: the services are no part of this.
  const nowhere = "http://127.0.0.1:9";
  const services = {
    TAVRI_GATEWAY_URL: nowhere,
    TAVRI_ACCOUNT_URL: nowhere,
    TAVRI_DRIVE_URL: nowhere,
  };
  const child = fork(program, [what, folder], {
    stdio: "ignore",
    env: { ...process.env, ...services },
  });
  await new Promise(resolve => child.once("message", resolve));
  const took = performance.now() - begun;
  const ended = new Promise(resolve => child.once("exit", resolve));
  // An orderly end leaves the compiled modules for the next start, as every start after the first finds them.
  child.kill();
  await ended;
  return took;
}
