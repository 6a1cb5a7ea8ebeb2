/*
 * Checks which requests the Learn pane may make and what goes along with them. A table tries the
 * route filter by itself; the second test then sends real requests through the channels to a
 * scripted server and reads from its log which of them carried the token.
 */
import { expect, test, vi } from "vitest";
import { mainBridge } from "../../../bridge/main.ts";
import { redirectFixedAddresses } from "../../common/fixed-addresses.ts";
import { readSession } from "../../common/session.ts";
import { startServices } from "../drive/testing.ts";
import { scriptedServer } from "../testing.ts";
import { registerLearnIpc } from "./index.ts";
import { learnRouteAllowed } from "./routes.ts";

// The refused rows each break one rule: a method not listed for the route or in lower case, a
// trailing slash, a path that climbs, a query on a route without one, or a malformed pair.
test.each([
  ["GET", "/v1/learn-lop/12", true],
  ["DELETE", "/v1/learn-lop/1/hoc-sinh/2", true],
  ["GET", "/v1/learn-khoa-bai?mon=toan&q=&offset=2000", true],
  ["POST", "/v1/learn-lop/12", false],
  ["get", "/v1/learn-lop", false],
  ["GET", "/v1/learn-lop/", false],
  ["GET", "/v1/learn-lop/1/../../me", false],
  ["GET", "/v1/learn-lop?q=1", false],
  ["GET", "/v1/learn-khoa-bai?", false],
  ["GET", "/v1/learn-khoa-bai?page=2", false],
  ["GET", "/v1/learn-khoa-bai?q", false],
  ["GET", "/v1/learn-khoa-bai?q=a=b", false],
  ["GET", "/v1/learn-khoa-bai?q=a?b", false],
  ["GET", "/v1/learn-khoa-bai?q=a#", false],
])("%s %s is allowed: %s", (method, path, isAllowed) => {
  expect(learnRouteAllowed(method, path)).toBe(isAllowed);
});

test("the token goes to listed routes of the account server, and nowhere else", async ({
  onTestFinished,
}) => {
  const [services, server] = await Promise.all([startServices(), scriptedServer()]);
  // Both are closed even when an expectation fails halfway.
  onTestFinished(async () => void (await Promise.all([services.close(), server.close()])));
  registerLearnIpc();
  const { page } = services.platform.windows.create({ title: "Tavri", bridge: mainBridge });
  const ask = (channel: string, value?: object) =>
    services.platform.channels.ask(page, channel, value);
  const classes = { method: "GET", duong: "/v1/learn-lop" };
  expect(await ask("learn:goi", classes)).toEqual({
    ok: false,
    error: "Chưa đăng nhập bằng tài khoản KORVO thật.",
  });

  await services.signIn();
  // Account and Learn addresses lead to the same server, so a single log shows the requests to
  // both in their order.
  vi.stubEnv("TAVRI_ACCOUNT_URL", server.url);
  redirectFixedAddresses({ learn: server.url });
  // One reply for each request that gets through, in order: a refusal, an empty body, a page that
  // is not JSON. The unlisted route below uses up none, as it is turned down before anything is
  // sent.
  server.replies.push([400, { error: "sai" }], [200, ""], [200, "<html>Bảo trì"]);
  expect(await ask("learn:goi", { method: "GET", duong: "/v1/me" })).toEqual({
    ok: false,
    error: "Đường không nằm trong hợp đồng Learn: GET /v1/me",
  });
  expect(await ask("learn:goi", classes)).toEqual({
    ok: false,
    error: "Máy chủ từ chối (sai).",
    status: 400,
  });
  // An empty body with 200 is still a success, with null as its data.
  expect(await ask("learn:ve", { buoc: "xin-ma", phone: "09", mon: "toan" })).toEqual({
    ok: true,
    data: null,
  });
  expect(await ask("learn:goi", classes)).toMatchObject({ ok: false });
  // "/v1/me" is missing here, and the ticket step came without a token.
  expect(server.asked.map(({ line, headers }) => [line, headers.authorization])).toEqual([
    ["GET /v1/learn-lop", `Bearer ${readSession()?.accessToken}`],
    ["POST /v1/gv/xin-ma", undefined],
    ["GET /v1/learn-lop", `Bearer ${readSession()?.accessToken}`],
  ]);
});
