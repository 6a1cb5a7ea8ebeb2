import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { allowedUrl } from "../allowed-url.ts";
import { fetchRemoteSafely, isPublicWebUrl } from "./index.ts";

/** The network addresses of host names, one list for each time they are asked. */
const names = new Map<string, string[][]>();
const asked: string[] = [];
vi.mock("node:dns/promises", () => ({
  lookup: async (host: string) => {
    asked.push(host);
    const answers = names.get(host) ?? [];
    const addresses = answers.length > 1 ? answers.shift() : answers[0];
    if (!addresses) throw new Error("ENOTFOUND");
    return addresses.map(address => ({ address, family: address.includes(":") ? 6 : 4 }));
  },
}));
// 127.0.0.2 plays the public host: the test's server answers there as well as at 127.0.0.1.
vi.mock("./blocked-addresses.ts", async original => {
  const real = await original<typeof import("./blocked-addresses.ts")>();
  return {
    isBlockedAddress: (address: string) =>
      address !== "127.0.0.2" && real.isBlockedAddress(address),
  };
});

/** What the server was asked: the address it was reached at, the host and the path. */
const requests: string[] = [];
let reply: RequestListener;
const server = createServer((request, response) => {
  requests.push(`${request.socket.localAddress} ${request.headers.host} ${request.url}`);
  reply(request, response);
});
await new Promise<void>(resolve => server.listen(0, "0.0.0.0", resolve));
const { port } = server.address() as AddressInfo;
afterAll(() => server.close());
beforeEach(() => {
  names.clear();
  names.set("pictures.test", [["127.0.0.2"]]);
  asked.length = 0;
  requests.length = 0;
  reply = (_, response) => response.setHeader("Content-Type", "image/png").end("picture");
});
const retryDelays = [0, 0];

test.each([
  "http://127.0.0.1/",
  "http://[::1]/",
  "http://[::ffff:127.0.0.1]/",
  "http://2130706433/",
  "http://10.0.0.5/",
  "http://100.64.1.1/",
  "http://169.254.169.254/latest",
  "http://[fd00::1]/",
  "http://[fec0::1]/",
  "http://[2002:a00:5::]/",
  "http://[64:ff9b:1::a00:5]/",
  "http://localhost/",
  "http://printer.local/",
  "https://db.internal/",
  "file:///etc/passwd",
  "ftp://pictures.test/",
  "pictures.test",
  undefined,
])("%s is refused without asking for a name", async url => {
  expect(await isPublicWebUrl(url)).toBe(false);
  expect(asked).toEqual([]);
});

test.each([
  ["private.test", [["192.168.1.10"]], false],
  ["mixed.test", [["93.184.215.14", "10.0.0.1"]], false],
  ["unknown.test", [], false],
  ["public.test", [["93.184.215.14", "2606:2800:21f::1"]], true],
])("the host %s at %j is public: %s", async (host, addresses, isPublic) => {
  names.set(host, addresses);
  expect(await isPublicWebUrl(`https://${host}/a.png`)).toBe(isPublic);
});

test("the address that was checked is the one connected to", async () => {
  names.set("pictures.test", [["127.0.0.2"], ["127.0.0.1"]]);
  const response = await fetchRemoteSafely(`http://pictures.test:${port}/a.png`);
  expect(await response?.text()).toBe("picture");
  expect(response?.headers.get("content-type")).toBe("image/png");
  expect(requests).toEqual([`127.0.0.2 pictures.test:${port} /a.png`]);
});

test("a redirect to this computer is not followed", async () => {
  reply = (_, response) => response.writeHead(302, { Location: `http://127.0.0.1:${port}/` }).end();
  expect(await fetchRemoteSafely(`http://pictures.test:${port}/`, { retryDelays })).toBeNull();
  expect(requests).toHaveLength(1);
});

test("five redirects are followed, six are not", async () => {
  reply = ({ url }, response) => {
    const left = Number(url?.slice(1));
    if (left) response.writeHead(301, { Location: `/${left - 1}` });
    response.end("there");
  };
  const after = (redirects: number) =>
    fetchRemoteSafely(`http://pictures.test:${port}/${redirects}`, { retryDelays });
  expect(await (await after(5))?.text()).toBe("there");
  expect(await after(6)).toBeNull();
});

test.each([
  [[503, 200], 200],
  [[503, 0, 429], 429],
  [[0, 0, 0], null],
  [[404], 404],
])("replies %j end as %s", async (statuses, last) => {
  const left = [...statuses];
  reply = (_, response) => {
    const status = left.shift();
    if (status) response.writeHead(status).end();
    else response.destroy();
  };
  const response = await fetchRemoteSafely(`http://pictures.test:${port}/`, { retryDelays });
  expect([response?.status ?? null, left]).toEqual([last, []]);
});

test("only links of allowed schemes leave the application", () => {
  const links = ["https://a.test/x", "javascript:alert(1)", "file:///a", "mailto:a@b.test", "x"];
  expect(links.map(link => allowedUrl(link))).toEqual([links[0], null, null, null, null]);
  expect(allowedUrl(links[3], ["mailto:"])).toBe(links[3]);
});
