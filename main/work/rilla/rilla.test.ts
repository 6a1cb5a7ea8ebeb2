/*
 * Tests the connection to the notes site against two servers that are started afresh for each
 * test. `site` is the real service, entered with an account's session; `other` plays back scripted
 * replies and records what it was asked, which lets the tests check the exact requests and odd
 * refusals. The helpers sign in one way or the other and leave the key in `storedConnection`, from
 * which later calls take it. A test therefore has to connect before it calls a method.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { startRillaSite } from "../../../services/rilla/index.ts";
import { toolEnvironment } from "../../assistant/tools/environment.ts";
import { runTool } from "../../assistant/tools/index.ts";
import { startServices } from "../drive/testing.ts";
import { siteRequest } from "../site-request.ts";
import { type Scripted, scriptedServer } from "../testing.ts";
import { callNotesMethod } from "./call.ts";
import { connectNotesWithPassword, connectNotesWithSession } from "./connect.ts";
import { notesStatus, storedConnection } from "./connection.ts";

let services: Awaited<ReturnType<typeof startServices>>;
let site: Awaited<ReturnType<typeof startRillaSite>>;
let other: Awaited<ReturnType<typeof scriptedServer>>;
beforeEach(async () => {
  services = await startServices();
  site = await startRillaSite({ folder: services.folder, accountOf: services.accountOf });
  other = await scriptedServer();
  // Points the sign-in by session at the site just started, whose port differs from run to run.
  vi.stubEnv("TAVRI_FENNIK_URL", site.url);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await Promise.all([services.close(), site.close(), other.close()]);
});

async function enterAs(user: string) {
  await services.signIn(user);
  return connectNotesWithSession();
}
const call = (method: string, args = {}) =>
  callNotesMethod({ method: `rilla.api.${method}`, args });

/**
 * Queues the replies before connecting, because the scripted server stays silent once it has none
 * left. The slash after the address, the spaces around the name and the `&` in the password are
 * there to be trimmed or encoded.
 */
function byPassword(...replies: Scripted[]) {
  other.replies.push(...replies);
  return connectNotesWithPassword({
    siteUrl: `${other.url}/`,
    siteName: "truong.vn",
    usr: " lan ",
    pwd: "a&b",
  });
}
/**
 * The replies to a whole sign-in by password, in the order of its requests: the login with two
 * cookies, then the key.
 */
const signedIn: Scripted[] = [
  [200, {}, { "set-cookie": ["sid=1; Path=/", "user=lan; HttpOnly"] }],
  [200, { message: { api_key: "k", api_secret: "s" } }],
];

test("the account's session opens the site to the assistant, and the key shows nowhere", async () => {
  const tasks = () => runTool("rilla_doc_viec", {}, toolEnvironment(Date.now()));
  expect((await tasks()).summary).toBe("Chưa nối tới máy chủ Fennik.");
  expect(await connectNotesWithSession()).toEqual({
    ok: false,
    error: "Đăng nhập Tavri rồi mở Fennik.",
  });
  expect(await enterAs("lan.nguyen")).toEqual({
    connected: true,
    siteUrl: site.url,
    siteName: "127.0.0.1",
    user: "lan.nguyen@saomai.example",
    nguon: "phien-korvo",
  });
  expect((await tasks()).summary).toBe("4 việc chưa xong");
  const files = [
    join(services.folder, "rilla.json"),
    join(services.platform.app.folder("userData"), "rilla-auth.bin"),
  ];
  // The secret to look for is read back from the stored connection, so the connection must still
  // exist here. Neither the site's file nor the app's may hold it in plain text.
  for (const file of files)
    expect(readFileSync(file, "utf8")).not.toContain(storedConnection.read()?.apiSecret);
});

test.each([
  ["the account's session", () => connectNotesWithSession()],
  ["a password", () => byPassword(...signedIn)],
])("a key for %s that arrives after the sign-out is not kept", async (_, connect) => {
  await services.signIn();
  // Not awaited yet: the call runs up to its first request and has by then noted who is signed in.
  // The sign-out on the next line thus falls between that moment and the arrival of the key.
  const joining = connect();
  services.signOut();
  expect(await joining).toMatchObject({ ok: false });
  expect(notesStatus()).toEqual({ connected: false });
});

test("the site keeps people to what is theirs", async () => {
  await enterAs("minh.tran");
  await call("groups.create", { name: "Ban giám hiệu", members: [] });
  const { data } = (await call("notes.search", { archived: 0 })) as { data: object[] };
  // Replaces the stored key, so the calls below are made as Lan, while `data` still holds a note
  // found as Minh.
  await enterAs("lan.nguyen");
  const refusals = await Promise.all([
    call("notes.save", { ...data[0] }),
    call("messages.list_messages", { channel_type: "Group", group: "Ban giám hiệu" }),
    call("groups.update_members", {
      group: "Ban giám hiệu",
      add: ["lan.nguyen@saomai.example"],
      remove: [],
    }),
    call("groups.create", { name: "Mới", members: [] }),
  ]);
  // A call that succeeded would give `false` here and fail the comparison, so each of the four
  // must be refused.
  expect(refusals.map(reply => !reply.ok && reply.status)).toEqual([404, 403, 403, 403]);
});

test("a password is swapped for a key, which goes with the site's name and to methods only", async () => {
  expect(await byPassword([401, ""])).toEqual({ ok: false, error: "Đăng nhập thất bại (mã 401)." });
  expect(await byPassword(...signedIn)).toMatchObject({ user: "lan", nguon: "mat-khau" });
  // With a `message` of null, the whole reply is handed on as the data.
  other.replies.push([200, { message: null, more: 1 }]);
  const args = { q: "a b", filter: { n: 1 }, none: null };
  expect(await callNotesMethod({ method: "x.y", args, http: "GET" })).toEqual({
    ok: true,
    data: { message: null, more: 1 },
  });
  for (const method of ["../resource/User", "x?y", "..", ""])
    expect(await callNotesMethod({ method })).toMatchObject({ ok: false });
  // The first request is the login refused with 401. The list must match in length too, which
  // shows that none of the four bad method names reached the server. In the query, `filter`
  // travels as JSON and the null argument is left out.
  expect(other.asked.slice(1)).toMatchObject([
    { line: "POST /api/method/login", body: "usr=lan&pwd=a%26b" },
    {
      line: "POST /api/method/rilla.api.auth.issue_api_token",
      headers: { cookie: "sid=1; user=lan" },
    },
    {
      line: "GET /api/method/x.y?q=a+b&filter=%7B%22n%22%3A1%7D",
      headers: { host: "truong.vn", authorization: "token k:s" },
    },
  ]);
});

test("a refusal is told in the site's words, wherever they stand", async () => {
  await byPassword(...signedIn);
  // The order of preference is a `message` that is neither blank nor "Guest", then the first
  // server message, which may be JSON or plain text, then the exception. Markup is stripped from
  // the result. The redirect is reported as an error and not followed.
  const cases: [Scripted, string][] = [
    [
      [417, { message: "Guest", _server_messages: JSON.stringify(['{"message":"Trùng"}']) }],
      "Trùng",
    ],
    [[417, { _server_messages: '["chữ trơn"]', exception: "E" }], "chữ trơn"],
    [[500, { message: " ", exception: "E" }], "E"],
    [[417, { message: "Ghi chú <b>bị khoá</b>" }], "Ghi chú bị khoá"],
    [[403, "<html>"], "Máy chủ từ chối token — mở lại Fennik để vào bằng tài khoản Tavri."],
    [[302, "", { location: ["/elsewhere"] }], "Máy chủ trả mã lỗi 302."],
  ];
  for (const [reply, error] of cases) {
    other.replies.push(reply);
    expect(await call("me.me")).toEqual({ ok: false, error, status: reply[0] });
  }
  // Another server in its place knows nothing of what the site has.
  other.replies.push([404, "<html>"]);
  // A 404 from the site itself, as for another person's note above, does carry its status.
  expect(await call("me.me")).not.toHaveProperty("status");
});

test("a silent server is given up", async () => {
  // No reply is queued, so the server never answers, and the 20 ms stand in for the default of 15
  // seconds.
  await expect(
    siteRequest({ base: other.url, path: "/", method: "GET", timeoutMs: 20 }),
  ).rejects.toThrow("hết thời gian chờ");
});
