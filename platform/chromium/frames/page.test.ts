import { once } from "node:events";
import { copyFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { WebSocketServer } from "ws";
import { pathOfFile } from "../../../bridge/define.ts";
import { eventually } from "../testing/eventually.ts";
import { bridgeOf, type RealBrowser, realBrowser } from "../testing/real-browser.ts";
import { snapshotScript } from "./page-snapshot.ts";

let browser: RealBrowser;
beforeAll(async () => {
  browser = await realBrowser();
  browser.platform.schemes.declare("md-asset", { privileged: false });
  browser.platform.schemes.declare("threed-asset", { privileged: true });
});
afterAll(() => browser.end());

const bridge = bridgeOf("x");
const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="3" height="2"/>`;

test("pages show and fetch addresses of own schemes, piece by piece", async () => {
  const { schemes } = browser.platform;
  const file = join(browser.folder, "picture.svg");
  writeFileSync(file, picture);
  const asked: string[] = [];
  schemes.handle("md-asset", async ({ address }) => {
    asked.push(address);
    return schemes.file(file);
  });
  let pieces = 0;
  const cancelled = new Promise<void>(resolve => {
    schemes.handle("threed-asset", async ({ address }) => ({
      status: address === "threed-asset://models/ABC" ? 200 : 404,
      body: new ReadableStream({
        pull(reader) {
          pieces++;
          reader.enqueue(new Uint8Array(100_000));
        },
        cancel: () => resolve(),
      }),
    }));
  });

  const { page } = await browser.open('<img src="md-asset://Note/A%20b.svg">', { bridge });
  expect(await page.run("document.images[0].naturalWidth")).toBe(3);
  expect(asked).toEqual(["md-asset://Note/A%20b.svg"]);
  const status = await page.run(`fetch("threed-asset://models/ABC").then(async reply => {
    const reader = reply.body.getReader();
    await reader.read();
    await reader.cancel();
    return reply.status;
  })`);
  await cancelled;
  expect(status).toBe(200);
  expect(pieces).toBeLessThan(200);
});

test("a stream is cancelled when its request was given up before the reply began", async () => {
  const { page } = await browser.open("", { bridge });
  let isCancelled = false;
  browser.platform.schemes.handle("threed-asset", async ({ address }) => {
    if (address.endsWith("other")) return { status: 404 };
    // A whole further request later, the server has heard that the first connection is closed.
    await page.run('asking.abort(), fetch("threed-asset://other").then(() => true)');
    const cancel = () => {
      isCancelled = true;
    };
    return { status: 200, body: new ReadableStream({ cancel }) };
  });
  await page.run(`window.asking = new AbortController();
    void fetch("threed-asset://model", asking).catch(() => {})`);
  await eventually(() => isCancelled).toBe(true);
});

test("a drawing of an own scheme runs no script in the name of the page", async () => {
  const { schemes } = browser.platform;
  const file = join(browser.folder, "hostile.svg");
  const script = "<script>parent.reached = parent.tavri</script>";
  writeFileSync(file, picture.replace("/>", `>${script}</svg>`));
  schemes.handle("md-asset", () => schemes.file(file));
  const { page } = await browser.open("", { bridge });
  const framed = `new Promise(resolve => {
    const frame = document.createElement("iframe");
    frame.onload = () => resolve("reached" in window);
    frame.src = "/~scheme/" + encodeURIComponent("md-asset://hostile.svg");
    document.body.append(frame);
  })`;
  expect(await page.run(framed)).toBe(false);
});

test("nothing that a page shows comes from the web", async () => {
  const asked: (string | undefined)[] = [];
  const web = createServer((request, response) => {
    asked.push(request.url);
    response.end();
  }).listen(0, "127.0.0.1");
  await once(web, "listening");
  const site = `http://127.0.0.1:${(web.address() as AddressInfo).port}`;
  const { page } = await browser.open("", { bridge });
  const refused = page.run(`new Promise(resolve => {
    const refused = [];
    document.onsecuritypolicyviolation = ({ effectiveDirective }) => {
      if (refused.push(effectiveDirective) === 3) resolve(refused.sort().join(" "));
    };
    document.body.innerHTML = '<img src="${site}/picture"><video src="${site}/film"></video>';
    new FontFace("a", "url(${site}/font)").load().catch(() => {});
  })`);
  expect(await refused).toBe("font-src img-src media-src");
  expect(asked).toEqual([]);
  web.close();
});

test("workers of a page run", async () => {
  const { page } = await browser.open("");
  const answers =
    page.run(`Promise.all(["Worker", "SharedWorker"].map(kind => new Promise(resolve => {
    const script = "onconnect = ({ ports: [port] }) => port.postMessage('Shared'); self.postMessage?.('own')";
    const worker = new window[kind](URL.createObjectURL(new Blob([script])));
    (worker.port ?? worker).onmessage = ({ data }) => resolve(data);
  })))`);
  expect(await answers).toEqual(["own", "Shared"]);
});

test("under a strict policy a page has module workers, WebAssembly and WebGL, and prints its own fonts", async () => {
  const font = "@fontsource/be-vietnam-pro/files/be-vietnam-pro-latin-400-normal.woff2";
  copyFileSync(new URL(import.meta.resolve(font)), join(browser.folder, "font"));
  writeFileSync(
    join(browser.folder, "worker.js"),
    "postMessage(String((await WebAssembly.instantiate(Uint8Array.of(0, 97, 115, 109, 1, 0, 0, 0))).instance))",
  );
  writeFileSync(
    join(browser.folder, "strict.html"),
    `<meta http-equiv="Content-Security-Policy" content="default-src 'self'; script-src 'self' 'wasm-unsafe-eval'">text`,
  );
  const { page } = await browser.open("");
  await page.loadFile(join(browser.folder, "strict.html"));
  const found = await page.run(`(async () => {
    const font = new FontFace("Của </style> bài", await (await fetch("font")).arrayBuffer());
    document.fonts.add(await font.load());
    document.body.style.fontFamily = '"Của </style> bài"';
    const worker = new Worker("worker.js", { type: "module" });
    const { data } = await new Promise(resolve => (worker.onmessage = resolve));
    return [data, String(document.createElement("canvas").getContext("webgl2"))];
  })()`);
  expect(found).toEqual(["[object WebAssembly.Instance]", "[object WebGL2RenderingContext]"]);
  expect(Buffer.from(await page.printToPdf()).toString("latin1")).toContain("BeVietnamPro");
});

// Before a person comes: the tool that plays one makes every page light.
test("all pages follow the chosen theme", async () => {
  const { theme } = browser.platform.system;
  const { page } = await browser.open("");
  const dark = () => page.run("matchMedia('(prefers-color-scheme: dark)').matches");
  let changes = 0;
  theme.changed.on(() => changes++);
  theme.source = "dark";
  await eventually(dark).toBe(true);
  theme.source = "light";
  await eventually(dark).toBe(false);
  expect([changes, theme.isDark()]).toEqual([2, false]);
});

test("a dropped file tells its path, and one that the page has made tells none", async () => {
  const path = join(browser.folder, "Bài 1.docx");
  writeFileSync(path, "x");
  const window = await browser.open(
    `<script>
      for (const name of ["dragover", "drop"]) document.addEventListener(name, event => event.preventDefault());
      document.addEventListener("drop", event => (window.dropped = tavri.pathOf(event.dataTransfer.files[0])));
    </script>`,
    { bridge: { kind: "test", members: { pathOf: pathOfFile() } } },
  );
  const person = await browser.personAt(window);
  const mouse = await person.window.context().newCDPSession(person.window);
  const drag = { x: 50, y: 50, data: { items: [], files: [path], dragOperationsMask: 1 } };
  await eventually(async () => {
    for (const type of ["dragEnter", "dragOver", "drop"] as const) {
      await mouse.send("Input.dispatchDragEvent", { type, ...drag });
    }
    return window.page.run("window.dropped");
  }).toBe(path);
  const others = 'Promise.all([new File([], "/etc/passwd"), "/etc/passwd"].map(tavri.pathOf))';
  expect(await window.page.run(others)).toEqual(["", ""]);
});

test("a page that is killed says so", async () => {
  const { page } = await browser.open("");
  const gone = new Promise(resolve => page.gone.once(resolve));
  process.kill((await page.processId()) ?? Number.NaN, "SIGKILL");
  expect(await gone).toMatchObject({ reason: "killed" });
});

test.each([
  [{}, "refused", false],
  [{ sockets: true, downloads: true }, "open", true],
])(
  "with %o a socket to another server is %s, and a download starts: %s",
  async (settings, socket, starts) => {
    const server = new WebSocketServer({ host: "127.0.0.1", port: 0 });
    await once(server, "listening");
    const window = await browser.open("", { bridge, ...settings });
    const connecting = window.page.run(`new Promise(resolve => Object.assign(
    new WebSocket("ws://127.0.0.1:${(server.address() as AddressInfo).port}"),
    { onopen: () => resolve("open"), onerror: () => resolve("refused") }))`);
    expect(await connecting).toBe(socket);

    const person = await browser.personAt(window);
    const download = person.window.waitForEvent("download", { timeout: starts ? 20_000 : 1000 });
    await window.page.run(
      `Object.assign(document.createElement("a"), { href: "data:,x", download: "x.txt" }).click()`,
    );
    expect(await download.then(Boolean, () => false)).toBe(starts);
    window.destroy();
    server.close();
  },
);

test("a page has what its partition's rule grants, from its next document on", async () => {
  const { partitions } = browser.platform;
  const { page } = await browser.open("");
  const may = () =>
    page.run(`["camera", "geolocation", "clipboard-write"].filter(one =>
      document.featurePolicy.allowsFeature(one))`);
  partitions.default.setPermissionRule((asking, name) => asking === page && name !== "media");
  await page.loadHtml("");
  expect(await may()).toEqual(["geolocation", "clipboard-write"]);
  partitions.default.setPermissionRule(() => false);
  await page.loadHtml("");
  expect(await may()).toEqual([]);
});

test("an embedded site is judged by its address and the partition in its frame's name", async () => {
  const { page } = await browser.open("", { embedsSites: true });
  const judged: unknown[] = [];
  page.embedding.on(({ address, partition, refuse }) => {
    judged.push([partition, address]);
    refuse();
  });
  await page.loadHtml('<iframe name="persist:site" src="http://site.example/a"></iframe>');
  expect(judged).toEqual([["persist:site", "http://site.example/a"]]);
});

test("printing runs no script, loads nothing from elsewhere, and keeps what the user typed", async () => {
  const { pages } = browser.platform;
  const asked: (string | undefined)[] = [];
  const server = createServer(({ url }, response) => {
    asked.push(url);
    response.end();
  }).listen(0, "127.0.0.1");
  onTestFinished(() => void server.close());
  await once(server, "listening");
  const out = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const html = `<img src="${out}/a.png"><script>new Image().src = "${out}/b.png"</script>`;
  const options = { paper: "A5", landscape: true } as const;
  const lyingA5 = /\/MediaBox \[0 0 59[56][.\d]* 4(19|20)/;
  const text = (pdf: Uint8Array) => Buffer.from(pdf).toString("latin1");

  expect(text(await pages.printHidden(html, options))).toMatch(lyingA5);
  expect(asked).toEqual([]);

  const { page } = await browser.open("<input><canvas></canvas><script>made = 1</script>");
  await page.run("document.querySelector('input').value = 'typed'; 0");
  const snapshot = await page.run<string>(snapshotScript);
  expect(snapshot).toContain('value="typed"');
  expect(snapshot).toContain('src="data:image/png');
  expect(snapshot).not.toContain("<script");
  expect(text(await page.printToPdf(options))).toMatch(lyingA5);
});
