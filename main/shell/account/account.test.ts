/*
 * Asks the account channels as a page does, against a real account server in the same process.
 * That server serves the whole run, so accounts and changed passwords last from one test to the
 * next, while the platform, with its session and key, is new for each test. Codes that the server
 * would send to a user are caught in `codes`, and tests take them by position. Where the moment of
 * a reply matters, a test points the application at `slowServer`, which answers only on command.
 */
import { mkdtempSync, readdirSync, readFileSync, statSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { mainBridge } from "../../../bridge/main.ts";
import type { AccountReply, LoginResult, PublicSession } from "../../../bridge/records/account.ts";
import { usePlatform } from "../../../platform/current.ts";
import {
  type MemoryPage,
  type MemoryPlatform,
  memoryPlatform,
} from "../../../platform/memory/index.ts";
import { type AccountServer, startAccountServer } from "../../../services/account/index.ts";
import { type AccountSession, readSession, writeSession } from "../../common/session.ts";
import { memoryWindow } from "../tabs/testing.ts";
import { createAccountAdapter } from "./adapter.ts";
import { readAccountApiKey, writeProviderKey } from "./ai-settings.ts";
import { registerAccountChannels } from "./index.ts";

let server: AccountServer;
let platform: MemoryPlatform;
let page: MemoryPage;
/**
 * In the order of delivery. It is emptied before each test, so an index counts from the test's own
 * first code.
 */
const codes: string[] = [];

beforeAll(async () => {
  server = await startAccountServer({
    folder: mkdtempSync(join(tmpdir(), "tavri-accounts-")),
    deliver: ({ code }) => void codes.push(code),
  });
});
afterAll(() => server.close());

beforeEach(() => {
  // The setting ends in a slash, while the first test expects a `siteUrl` without one.
  vi.stubEnv("TAVRI_ACCOUNT_URL", `${server.url}/`);
  codes.length = 0;
  platform = memoryPlatform();
  usePlatform(platform);
  // Registration is given no platform, so the right one has to be current by now.
  registerAccountChannels();
  page = platform.windows.create({ title: "", bridge: mainBridge }).page;
});
afterEach(() => vi.unstubAllEnvs());

/**
 * `platform` and `page` are read at each call, so a test may assign others and go on asking.
 */
const ask = <T = AccountReply>(channel: string, ...args: unknown[]) =>
  platform.channels.ask<T>(page, `auth:${channel}`, ...args);

const [lan, minh] = ["lan.nguyen", "minh.tran"];
const passwordOf = (user: string) => server.samples.find(sample => sample.user === user)?.password;
const signIn = (user = lan, mode = "personal") =>
  ask<LoginResult>("login", { username: user, password: passwordOf(user), mode });

/** Every file of the per-user folder in one text. */
function filesOnDisk(): string {
  // Latin-1 gives one character for each byte, so an ASCII token would be found even within a
  // binary file.
  const folder = platform.app.folder("userData");
  return (readdirSync(folder, { recursive: true }) as string[])
    .map(name => join(folder, name))
    .filter(path => statSync(path).isFile())
    .map(path => readFileSync(path, "latin1"))
    .join("\n");
}

test("a password signs in, the device gets its key, and signing out leaves nothing", async () => {
  expect(await ask("login", { username: lan, password: "wrong", mode: "org" })).toEqual({
    status: "error",
    code: "sai_mat_khau",
    message: "Tên đăng nhập hoặc mật khẩu không đúng.",
  });

  const result = await signIn(lan, "org");
  expect(result).toMatchObject({
    status: "ok",
    auth: {
      loggedIn: true,
      siteUrl: server.url,
      mode: "org",
      roleLabel: "Giáo viên · THPT Sao Mai",
      loai: "to_chuc",
    },
  });
  // The token stays in the main process; the reply to the page must not carry it.
  expect(JSON.stringify(result)).not.toContain(readSession()?.accessToken);
  // Sign-in does not wait for the device's key, so the test has to poll for it.
  await expect.poll(() => readAccountApiKey()).toMatch(/^kv-[0-9a-f]{8}_/);

  const { accessToken = "" } = readSession() ?? {};
  const key = readAccountApiKey() ?? "";
  // Both can be read back through their functions, yet neither lies in a file as plain text.
  expect(filesOnDisk()).not.toContain(accessToken);
  expect(filesOnDisk()).not.toContain(key);
  expect(server.accountOf(accessToken)?.user).toBe(lan);
  expect(server.accountOf(key)?.user).toBe(lan);

  expect(await ask("logout")).toMatchObject({ loggedIn: false });
  expect([readSession(), readAccountApiKey()]).toEqual([null, null]);
  // These are the values from before the logout. The server no longer knows them, so signing out
  // has ended them there too and not just on this device.
  expect([server.accountOf(accessToken), server.accountOf(key)]).toEqual([undefined, undefined]);
});

test("signing out closes the user's documents, and waits for one that is to stay open", async () => {
  const opened = memoryWindow();
  platform = opened.platform;
  page = opened.window.page;
  // The channels from `beforeEach` belong to the platform that has just been replaced.
  registerAccountChannels();
  await signIn();
  opened.tabs.open("markdown", "/a.md");
  // The document declines to close, which calls off the whole sign-out: the user is still signed
  // in afterwards.
  opened.answers.set("/a.md", async () => false);
  expect(await ask("logout")).toMatchObject({ loggedIn: true, user: lan });
  opened.answers.clear();
  expect(await ask("logout")).toMatchObject({ loggedIn: false });
  expect(opened.tabs.hasDocTabs()).toBe(false);
});

test("after a refused session the documents stay for the same account and close for another", async () => {
  const opened = memoryWindow();
  platform = opened.platform;
  page = opened.window.page;
  registerAccountChannels();
  const refuse = async () => {
    // The server does not know this token and refuses it, so the session ends without a logout and
    // the documents are not asked to close.
    writeSession({ ...(readSession() as AccountSession), accessToken: "ended" });
    expect(await ask("me")).toMatchObject({ loggedIn: false });
  };
  await signIn();
  opened.tabs.open("markdown", "/a.md");
  await refuse();
  await signIn();
  expect(opened.tabs.hasDocTabs()).toBe(true);

  await refuse();
  opened.answers.set("/a.md", async () => false);
  // The demo is another account, so the document left by the first one has to close before it
  // starts. While that document declines, nobody gets signed in.
  expect(await ask("demo", {})).toMatchObject({ loggedIn: false });
  opened.answers.clear();
  expect(await ask("demo", {})).toMatchObject({ loggedIn: true });
  expect(opened.tabs.hasDocTabs()).toBe(false);
});

test.each(["code", "recoveryCode"])("two-step sign-in with a %s", async kind => {
  const first = await signIn(minh);
  expect(first).toEqual({ status: "mfa", challenge: expect.any(String) });
  // The password alone leaves no session; only the second step writes one.
  expect(readSession()).toBeNull();
  const { challenge } = first as { challenge: string };
  // One sign-in delivers two entries, the code and then the recovery code. `kind` picks the value,
  // and below it also names the field that carries it.
  const proof = { code: codes[0], recoveryCode: codes[1] }[kind];
  // A wrong code does not use up the challenge: the same one succeeds in the next request.
  expect(await ask("loginMfa", { challenge, code: "no", mode: "org" })).toMatchObject({
    code: "ma_sai",
  });
  expect(await ask("loginMfa", { challenge, [kind]: proof, mode: "org" })).toMatchObject({
    status: "ok",
    auth: { user: minh, mode: "org" },
  });
});

test("registration: a code, then a personal account, whose password and address can change", async () => {
  const form = {
    username: "Hoa",
    displayName: "Hoa Lê",
    email: "hoa@x.example",
    password: "0123456789",
  };
  expect(await ask("register", { ...form, password: "short" })).toMatchObject({ status: "error" });
  expect(await ask("register", form)).toEqual({
    status: "sent",
    email: form.email,
    hanGiay: 300,
  });
  // Codes come in the order of the requests: 0 for the registration, 1 for the new address, 2 for
  // the reset. A further delivery in between would shift them.
  const verified = await ask<LoginResult>("registerVerify", {
    email: form.email,
    code: codes[0],
    mode: "org",
  });
  // The organization was asked for, but the new account is personal, and the reply says that the
  // mode was lowered. The name "Hoa" has become "hoa".
  expect(verified).toMatchObject({
    auth: { user: "hoa", mode: "personal", modeDowngraded: true, roleLabel: "Khách" },
  });

  const change = { currentPassword: form.password, newPassword: "another-one" };
  expect(await ask("changePassword", change)).toMatchObject({ status: "ok" });
  expect(await ask("emailStart", { email: "le@x.example" })).toMatchObject({ status: "ok" });
  const proof = { email: "le@x.example", code: codes[1] };
  expect(await ask("emailVerify", proof)).toMatchObject({ status: "ok" });
  expect(await ask("me")).toMatchObject({ email: "le@x.example" });

  expect(await ask("forgot", { danhTinh: "hoa" })).toMatchObject({ status: "ok" });
  const reset = { danhTinh: "hoa", code: codes[2], newPassword: "a-third-one" };
  expect(await ask("resetPassword", reset)).toMatchObject({ status: "ok" });
  // A reset ends every session of the account.
  expect(await ask("me")).toMatchObject({ loggedIn: false });
  // The refused `me` has also removed the session from this device.
  expect(readSession()).toBeNull();
  expect(await ask("login", { username: "hoa", password: "a-third-one" })).toMatchObject({
    status: "ok",
  });
});

test("the demo needs no server and gets nothing from it", async () => {
  // No server is expected at this port, so a demo that needed one would fail here instead of
  // reaching the shared server.
  vi.stubEnv("TAVRI_ACCOUNT_URL", "http://127.0.0.1:1");
  expect(await ask("demo", {})).toMatchObject({
    loggedIn: true,
    kind: "demo",
    roleLabel: "Giáo viên · Tổ Toán",
  });
  // For the demo, `me` has nothing to refresh and gives null, while the session stays, as `status`
  // shows.
  expect(await ask("me")).toBeNull();
  expect(await ask("mintKey")).toMatchObject({ code: "not_logged_in" });
  expect(await ask("status")).toMatchObject({ loggedIn: true });
});

test("keys: another device's can be removed without losing this one's", async () => {
  await signIn();
  // This device's key has to exist before the other is made, since the list below expects it
  // first.
  await expect.poll(() => readAccountApiKey()).not.toBeNull();
  const mine = readAccountApiKey() ?? "";
  const token = readSession()?.accessToken;
  // Asked of the server directly, so the new key is not stored on this device.
  const other = await fetch(`${server.url}/v1/khoa-korvo`, {
    method: "POST",
    headers: { Authorization: `Bearer ${token}` },
    body: '{"may":"other"}',
  }).then(reply => reply.json() as Promise<{ khoa: { prefix: string } }>);
  expect(await ask("keyStatus")).toMatchObject({ khoa: [{}, { may: "other" }] });

  expect(await ask("revokeKey", other.khoa.prefix)).toMatchObject({ status: "ok" });
  expect(readAccountApiKey()).toBe(mine);
  // The prefix is the eight characters after `kv-`: of "kv-0123abcd_secret" it would be
  // "0123abcd".
  expect(await ask("revokeKey", mine.slice(3, 11))).toMatchObject({ status: "ok" });
  expect(readAccountApiKey()).toBeNull();
});

// Keys of the account and keys that the user typed are written by the same function and told apart
// by their form. The secret may contain an underscore, but it may not be missing.
test.each([
  ["kv-0123abcd_secret", true],
  ["kr_0123abcd_se_cret", true],
  ["kv-0123abcd_", false],
  ["a key that the user typed", false],
])("%s is an account's key: %s", (key, isOne) => {
  writeProviderKey(key);
  expect(readAccountApiKey()).toBe(isOne ? key : null);
});

/**
 * Tests write this session straight to the store. It has no `expiresAt`, and its token comes from
 * no server.
 */
const session: AccountSession = {
  siteUrl: "https://old.example",
  user: "lan",
  fullName: "Lan",
  email: null,
  school: null,
  mode: "personal",
  roleLabel: "Khách",
  kind: "korvo-session",
  accessToken: "stored",
};

test("document modules see who is signed in at the moment they ask", async () => {
  // Made before anybody signs in and used again afterwards, so an adapter that remembered the
  // session would fail.
  const account = createAccountAdapter();
  expect([account.hasAccount(), account.currentUser()]).toEqual([false, null]);
  await expect(account.getAccessToken()).rejects.toThrow("chưa đăng nhập tài khoản Telvo");
  writeSession(session);
  expect(account.currentUser()).toEqual({ name: "lan", full_name: "Lan", email: null });
  expect(await account.getAccessToken()).toBe("stored");
});

// A session counts as ended a little early: with 31 seconds left it holds, with 29 it does not.
test.each([
  [29_000, { loggedIn: false, expired: true }],
  [31_000, { loggedIn: true }],
  [undefined, { loggedIn: true }],
  [Number.NEGATIVE_INFINITY, { loggedIn: true }],
])("a session that ends in %s ms", async (left, expected) => {
  // Negative infinity becomes 0 here. An `expiresAt` of 0 counts as no end at all, just like a
  // missing one, and not as one long past.
  const expiresAt = left === undefined ? undefined : Math.max(0, Date.now() + left);
  writeSession({ ...session, ...(expiresAt === undefined ? {} : { expiresAt }) });
  writeProviderKey("kv-12345678_secret");
  expect(await ask("status")).toMatchObject(expected);
  expect(readSession() !== null).toBe(expected.loggedIn);
  // Somebody else may sign in next.
  expect(readAccountApiKey() !== null).toBe(expected.loggedIn);
});

/** A server that answers every request when it is told to. */
async function slowServer() {
  // Requests that have arrived and are still unanswered, oldest first. Calling an entry sends its
  // reply.
  const waiting: ((status: number, body: unknown) => void)[] = [];
  const http = createServer((_, response) => {
    waiting.push((status, body) => response.writeHead(status).end(JSON.stringify(body)));
  });
  await new Promise<void>(resolve => http.listen(0, "127.0.0.1", resolve));
  // The system picks a free port, which is known only once the server listens.
  vi.stubEnv("TAVRI_ACCOUNT_URL", `http://127.0.0.1:${(http.address() as AddressInfo).port}`);
  return {
    waiting,
    answerNext: async (status: number, body: unknown) => {
      // The application may not have sent its request yet, and `shift` on an empty list would
      // answer nobody.
      await expect.poll(() => waiting.length).toBeGreaterThan(0);
      waiting.shift()?.(status, body);
    },
    close: () => http.closeAllConnections(),
  };
}

test.each([
  ["a refusal", 401, {}],
  ["a refreshed account", 200, { user: { username: "lan" } }],
])("%s that arrives after another sign-in changes nothing", async (_, status, body) => {
  const slow = await slowServer();
  writeSession(session);
  const me = ask<PublicSession | null>("me");
  // The newer session is written when the reply has been sent but not yet handled. A late 401 must
  // not remove that session, nor a late 200 overwrite it.
  await slow.answerNext(status, body).then(() => {
    writeSession({ ...session, accessToken: "newer" });
  });
  expect(await me).toBeNull();
  expect(readSession()?.accessToken).toBe("newer");
  slow.close();
});

test("signing out waits for no server, and a key that arrives later is not kept", async () => {
  const slow = await slowServer();
  writeSession(session);
  const minted = ask("mintKey");
  // The request for the key has to arrive before the logout starts, so that the first answer below
  // goes to it.
  await expect.poll(() => slow.waiting).toHaveLength(1);
  const signedOut = ask("logout");
  // Looked at before the logout is awaited: the session is gone although the server has answered
  // nothing.
  expect(readSession()).toBeNull();
  await slow.answerNext(200, { khoaDayDu: "kv-0123abcd_late" });
  expect(await minted).toMatchObject({ code: "not_logged_in" });
  expect(readAccountApiKey()).toBeNull();
  // Two more requests arrive and both fail, yet the sign-out succeeds.
  await slow.answerNext(500, {});
  await slow.answerNext(500, {});
  expect(await signedOut).toMatchObject({ loggedIn: false });
  slow.close();
});

test("what a reply says of the account is text, or missing: pages show it at every start", async () => {
  const slow = await slowServer();
  const answered = async (user: unknown) => {
    // Not awaited here, as the login can end only after the answer below.
    const login = ask("login", { username: "a", password: "b" });
    await slow.answerNext(200, { token: "t", user });
    return login;
  };
  expect(await answered({ username: {} })).toMatchObject({ code: "bad_response" });
  expect(readSession()).toBeNull();
  const auth = { user: "a", fullName: "a", school: null };
  // Only the username is required to be text. A display name of another type gives way to the
  // username, and such a school becomes null.
  const user = { username: "a", displayName: { a: 1 }, school: [5] };
  expect(await answered(user)).toMatchObject({ status: "ok", auth });
  slow.close();
});

test("a server that fails without words is named with its status, and keeps the session", async () => {
  const slow = await slowServer();
  const login = ask("login", { username: "a", password: "b" });
  // A body of `null` has no fields, so `refusal` makes both the code and the message from the
  // status.
  await slow.answerNext(502, null);
  const base = process.env.TAVRI_ACCOUNT_URL;
  expect(await login).toEqual({
    status: "error",
    code: "http_502",
    message: `Máy chủ tài khoản ${base}/v1/auth/login trả 502.`,
  });
  writeSession(session);
  const me = ask("me");
  // Unlike a 401, a failure of the server says nothing about the token, so `me` gives null and the
  // user stays signed in.
  await slow.answerNext(500, {});
  expect(await me).toBeNull();
  expect(readSession()).not.toBeNull();
  slow.close();
});
