/*
 * Runs the invitation channels against a small HTTP server on this machine, which notes what it is
 * asked and gives one fixed list back. The test asks as a page would, first signed out and then
 * signed in. At the end it compares the noted requests with those that should have gone out.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { mainBridge } from "../../bridge/main.ts";
import { usePlatform } from "../../platform/current.ts";
import { memoryPlatform } from "../../platform/memory/index.ts";
import { signInToDemo } from "./account/sign-in.ts";
import { registerInvitationChannels } from "./invitations.ts";

let gateway: Server;
const requests: string[] = [];
beforeEach(async () => {
  requests.length = 0;
  gateway = createServer(({ method, url, headers }, response) => {
    requests.push(`${method} ${url} ${headers.authorization}`);
    response.end('{"moi":[{"id":"1","entity":"e"}]}');
  });
  // Port 0 lets the system pick a free port, so the address can be read only once the server
  // listens.
  await new Promise<void>(resolve => gateway.listen(0, "127.0.0.1", resolve));
  vi.stubEnv("TAVRI_GATEWAY_URL", `http://127.0.0.1:${(gateway.address() as AddressInfo).port}`);
});
afterEach(() => {
  gateway.close();
  // Connections that are kept alive would otherwise hold the closed server open.
  gateway.closeAllConnections();
  vi.unstubAllEnvs();
});

test("invitations are listed and turned down, for somebody who is signed in", async () => {
  const platform = memoryPlatform();
  usePlatform(platform);
  registerInvitationChannels();
  const { page } = platform.windows.create({ title: "", bridge: mainBridge });
  const ask = (channel: string, id?: string) => platform.channels.ask(page, channel, id);

  expect(await ask("cowork:loi-moi")).toEqual({ ok: false, moi: [] });
  const { user } = await signInToDemo();
  expect(await ask("cowork:loi-moi")).toEqual({ ok: true, moi: [{ id: "1", entity: "e" }] });
  expect(await ask("cowork:bo-moi", "a&b")).toEqual({ ok: true });
  expect(await ask("cowork:bo-moi", "")).toEqual({ ok: false });
  // Four questions make two requests: the one asked while signed out and the one with an empty id
  // stay here. The "&" in "a&b" goes out as %26, else it would end the id.
  expect(requests).toEqual([
    `GET /v1/cowork/moi Bearer demo:${user}`,
    `DELETE /v1/cowork/moi?id=a%26b Bearer demo:${user}`,
  ]);
});
