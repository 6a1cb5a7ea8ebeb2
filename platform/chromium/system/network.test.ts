/*
 * Checks which requests reach a proxy and how each system's settings are read. The first test lets
 * one local server be both the proxy, which records and refuses tunnels, and a plain site. The
 * second feeds prepared command output to the reader, so it needs none of those systems.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test, vi } from "vitest";
import { useSystemNetwork } from "./network.ts";
import { proxyOfSystem } from "./proxy-settings.ts";

test("requests take the proxy, except those to this computer and to the named hosts", async () => {
  const asked: string[] = [];
  const server = createServer((_, response) => response.end("direct"));
  server.on("connect", (request, socket) => {
    // For a CONNECT request the url is only host and port, such as "far.invalid:443".
    asked.push(request.url ?? "");
    socket.end("HTTP/1.1 403 Forbidden\r\n\r\n");
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const here = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  for (const name of ["http_proxy", "https_proxy"]) vi.stubEnv(name, here);
  vi.stubEnv("no_proxy", "school.invalid");
  await useSystemNetwork();
  const addresses = ["https://far.invalid", "https://drive.school.invalid", `http://${here}`];
  const replies = addresses.map(address =>
    fetch(address).then(
      reply => reply.text(),
      () => "failed",
    ),
  );
  // The first two fail for different reasons: the proxy refuses one, and the other goes directly
  // to a name that never resolves. The list of tunnels below tells them apart.
  expect(await Promise.all(replies)).toEqual(["failed", "failed", "direct"]);
  expect(asked).toEqual(["far.invalid:443"]);
  server.close();
});

/**
 * Keys of the main schema get a space before them, while those beginning with a dot extend its
 * name, as in "org.gnome.system.proxy.http host 'p'".
 */
const gnome = (mode: string) =>
  [`mode '${mode}'`, "ignore-hosts ['localhost', '*.vn']"]
    .map(line => ` ${line}`)
    .concat(".http host 'p'", ".http port 80", ".https host 's'", ".https port 81")
    .map(line => `org.gnome.system.proxy${line}`)
    .join("\n");
const registry = (on: number, server: string) =>
  `  ProxyEnable  REG_DWORD  0x${on}\r\n  ProxyServer  REG_SZ  ${server}\r\n  ProxyOverride  REG_SZ  localhost;*.vn`;
const both = { http: "p:80", https: "s:81", except: ["localhost", "*.vn"] };

// A single server "p:80" counts for both protocols. In the last case HTTPEnable is 0, so the host
// p is dropped although it is named.
test.each([
  ["linux", gnome("manual"), both],
  ["linux", gnome("none"), undefined],
  ["win32", registry(1, "http=p:80;https=s:81"), both],
  ["win32", registry(1, "p:80"), { ...both, https: "p:80" }],
  ["win32", registry(0, "p:80"), undefined],
  [
    "darwin",
    " 0 : *.vn\n HTTPEnable : 0\n HTTPProxy : p\n HTTPSEnable : 1\n HTTPSPort : 81\n HTTPSProxy : s",
    { https: "s:81", except: ["*.vn"] },
  ],
] as const)("the settings of %s are read (%#)", async (system, said, expected) => {
  expect(await proxyOfSystem(system, async () => said)).toEqual(expected);
});
