/*
 * Drives a real browser page against the main process, to check the whole way of a call: from the
 * page's `tavri` object through the socket to a handler or listener, and back. The tests share one
 * browser and one page, opened before the first of them. The `echo` handler is replaced by the
 * tests that need it, while the others stay registered. The last test opens a second window to
 * check that addresses are kept apart.
 */
import { request as ask } from "node:http";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { PageBridge } from "../../../bridge/define.ts";
import type { Page, Window } from "../../index.ts";
import { eventually } from "../testing/eventually.ts";
import { type RealBrowser, realBrowser } from "../testing/real-browser.ts";

/**
 * Three members lead to the channel `echo`, so one handler shows what each of them makes of its
 * arguments. The channel `secret` is left out on purpose: it has a handler, but this page does not
 * declare it.
 */
const bridge: PageBridge = {
  kind: "test",
  members: {
    echo: { kind: "request", channel: "echo" },
    fail: { kind: "request", channel: "fail" },
    nobody: { kind: "request", channel: "nobody" },
    area: {
      pack: { kind: "request", channel: "echo", packs: ["a", "b"] },
      open: { kind: "request", channel: "echo", defaults: ["docs"] },
    },
    say: { kind: "send", channel: "say" },
    onNews: { kind: "event", channel: "news", payload: "value" },
    onFlag: { kind: "event", channel: "flag", payload: "flag" },
  },
};

let browser: RealBrowser;
let page: Page;
beforeAll(async () => {
  browser = await realBrowser();
  const { channels } = browser.platform;
  channels.handle("fail", () => {
    throw Object.assign(new Error("Không đọc được tệp “a.docx”."), { code: "EIO" });
  });
  // Without this handler a refusal could simply mean that nothing answers.
  channels.handle("secret", () => "not for this page");
  ({ page } = await browser.open("<title>one</title>", { bridge }));
});
afterAll(() => browser.end());

/** Writes any value as source text, so that both sides can compare what they hold. Runs on both. */
function write(value: unknown): string {
  // The length of the whole buffer is written too, so a view into a larger one shows up:
  // `subarray(1, 3)` of four bytes must arrive as `bytes(2:2,3)`, not `bytes(4:2,3)`.
  if (value instanceof Uint8Array) return `bytes(${value.buffer.byteLength}:${value.join()})`;
  if (value instanceof Date) return `date(${value.getTime()})`;
  if (value instanceof Map) return `map${write([...value])}`;
  if (Array.isArray(value)) return `[${value.map(write).join()}]`;
  if (typeof value === "string") return JSON.stringify(value);
  // A template would write -0 as "0" and hide a lost sign.
  if (typeof value !== "object" || value === null) return Object.is(value, -0) ? "-0" : `${value}`;
  return `{${Object.entries(value).map(([key, inner]) => `${key}:${write(inner)}`)}}`;
}

test.each([
  [
    "undefined, null, { gone: undefined, none: null }",
    "[undefined,null,{gone:undefined,none:null}]",
  ],
  ["NaN, Infinity, -0, 12n", "[NaN,Infinity,-0,12]"],
  [
    "new Uint8Array([1, 2, 3, 4]).subarray(1, 3), new ArrayBuffer(2)",
    "[bytes(2:2,3),bytes(2:0,0)]",
  ],
  [
    "{ files: [{ data: new Uint8Array([7]) }, { data: new Uint8Array(0) }] }",
    "[{files:[{data:bytes(1:7)},{data:bytes(0:)}]}]",
  ],
  [String.raw`"Tiếng Việt 🙂", "\u2028\u0000\ud800"`, '["Tiếng Việt 🙂","\u2028\\u0000\\ud800"]'],
  ["new Date(5), new Map([['a', { b: undefined }]])", '[date(5),map[["a",{b:undefined}]]]'],
  ["{ $: 'bytes', v: 0 }, { $: undefined }", '[{$:"bytes",v:0},{$:undefined}]'],
])("%s arrives and comes back as it was sent", async (source, expected) => {
  let received: unknown;
  // `handle` throws when a channel already has a handler, and each row of the table registers its
  // own.
  browser.platform.channels.removeHandler("echo");
  browser.platform.channels.handle("echo", (_sender, ...args) => {
    received = args;
    return args;
  });
  // `write` goes to the page as its source text, so the reply is written down there, before the
  // way out of the page could change it. `received` is what arrived in the main process, which
  // tells a fault on the way there from one on the way back.
  const returned = await page.run(`${write}; tavri.echo(${source}).then(write)`);
  expect([write(received), returned]).toEqual([expected, expected]);
});

test("members pack their arguments and fill in defaults", async () => {
  browser.platform.channels.removeHandler("echo");
  browser.platform.channels.handle("echo", (_sender, ...args) => write(args));
  const asked =
    "Promise.all([tavri.area.pack(1), tavri.area.open(undefined, 'x'), tavri.area.open()])";
  // `pack(1)` keeps the key `b` although its value is undefined. A default replaces only an
  // undefined argument: `open(undefined, 'x')` becomes "docs", "x", and `open()` grows to one
  // argument.
  expect(await page.run(asked)).toEqual(["[{a:1,b:undefined}]", '["docs","x"]', '["docs"]']);
});

test.each([
  [
    "what a handler throws, word for word, and its code",
    "tavri.fail()",
    "Không đọc được tệp “a.docx”.",
    "EIO",
  ],
  ["that nothing answers", "tavri.nobody()", 'Nothing answers "nobody".'],
  [
    "that a value cannot travel",
    "tavri.echo(() => 1)",
    "A function cannot be sent through a channel.",
  ],
])("a request tells %s", async (_name, call, message, code = "none") => {
  // An error without a code arrives with `code` undefined, so the destructuring default turns it
  // into "none".
  const told = await page.run(`${call}.catch(({ message, code = "none" }) => [message, code])`);
  expect(told).toEqual([message, code]);
});

test("one-way messages and events keep their order, and a listener can leave", async () => {
  const said: unknown[] = [];
  const all = new Promise<void>(resolve => {
    browser.platform.channels.listen("say", (sender, value) => {
      said.push(value);
      if (value === 99) resolve();
      expect(sender).toBe(page);
    });
  });
  // One run sends all hundred without waiting for anything; since order is kept, the arrival of 99
  // means that the rest are there.
  await page.run("for (let i = 0; i < 100; i++) tavri.say(i)");
  await all;
  expect(said).toEqual([...Array(100).keys()]);

  // `heard` and `stop` are assigned undeclared, which makes them globals that the later runs can
  // reach. The final 0 is the script's value, in place of the function that `onFlag` returns.
  await page.run(`heard = []; stop = tavri.onNews(value => heard.push(value));
    tavri.onNews(value => heard.push("also " + value)); tavri.onFlag(value => heard.push(value)); 0`);
  expect(page.send("news", 1)).toBe(true);
  page.send("flag", "yes");
  // Three entries: both news listeners hear 1, and the flag listener gets false, because only
  // `true` itself counts as a set flag and "yes" does not.
  await eventually(() => page.run("heard.length")).toBe(3);
  await page.run("stop()");
  page.send("news", 2);
  await eventually(() => page.run("heard")).toEqual([1, "also 1", false, "also 2"]);
});

test("a page is refused what its kind does not declare, also when it forges the message", async () => {
  // The bridge keeps its socket to itself, so `send` is replaced for one call to get hold of it as
  // `this`. The original is put back first, for the forged message to pass through it. That text
  // has the codec's form: no parts, nothing marked, then the call with id 777, by which its answer
  // is recognised.
  const forged = await page.run(`new Promise(resolve => {
    const plain = WebSocket.prototype.send;
    WebSocket.prototype.send = function (data) {
      WebSocket.prototype.send = plain;
      this.addEventListener("message", ({ data }) => data.includes("777") && resolve(data));
      this.send(JSON.stringify([0, false, ["ask", 777, "secret", []]]));
    };
    tavri.say("x");
  })`);
  // The quotes are escaped because this is the raw JSON text, not yet decoded.
  expect(forged).toContain('This page may not use the channel \\"secret\\".');
});

test("nobody gets an answer without a page's name and secret", async () => {
  const address = new URL(await page.run<string>("location.href"));
  const other: Window = await browser.open("<title>two</title>", { bridge });
  const otherHost = await other.page.run<string>("location.host");
  // Gives the status code, "open" when the connection is upgraded, or "refused" when it breaks
  // without an answer. Node's own client is used since it lets the test choose the `host` header
  // freely.
  const status = (host: string, path: string, headers = {}) =>
    new Promise(resolve => {
      const options = { port: address.port, path, headers: { host, ...headers } };
      ask(options, reply => resolve(reply.resume().statusCode))
        .on("upgrade", (_reply, socket) => resolve(socket.destroy() && "open"))
        .on("error", () => resolve("refused"))
        .end();
    });
  const upgrade = (origin: string) => ({
    connection: "Upgrade",
    upgrade: "websocket",
    origin,
    "sec-websocket-version": 13,
    "sec-websocket-key": "AAAAAAAAAAAAAAAAAAAAAA==",
  });
  // The right host and path work, so the refusals below come from the one thing changed in each:
  // first the host name, then the path of the upgrade.
  expect(await status(address.host, address.pathname)).toBe(200);
  expect(await status(`localhost:${address.port}`, address.pathname)).toBe("refused");
  expect(await status(address.host, "/", upgrade(address.origin))).toBe("refused");

  // From one page to another: neither its text nor its frame.
  const reach = `fetch("http://${otherHost}${address.pathname}").then(() => "read", () => "refused")`;
  expect(await page.run(reach)).toBe("refused");
  other.destroy();
});
