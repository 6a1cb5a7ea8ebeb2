/*
 * Runs the account server over HTTP on a temporary folder and checks sign-in, sessions, tickets,
 * codes and refusals. A new folder and server are made before each test and held in the shared
 * `folder` and `server`. The helpers read `server` when they are called, so they follow a restart
 * that replaces it. Where a test needs time to pass, it moves the clock instead of waiting.
 */
import { mkdtempSync, readFileSync } from "node:fs";
import { get } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type AccountServer, startAccountServer } from "./index.ts";

let folder: string;
let server: AccountServer;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "tavri-account-server-"));
  server = await startAccountServer({ folder });
});
afterEach(async () => {
  vi.useRealTimers();
  await server.close();
});

/**
 * Starts again on the same folder, so only what was written to disk carries over; codes, tries and
 * tickets held in memory are gone.
 */
async function restart(): Promise<void> {
  await server.close();
  server = await startAccountServer({ folder });
}

async function send(method: string, path: string, body?: unknown, token?: string) {
  const response = await fetch(`${server.url}${path}`, {
    method,
    headers: token ? { Authorization: `Bearer ${token}` } : {},
    ...(body ? { body: JSON.stringify(body) } : {}),
  });
  return { status: response.status, body: (await response.json()) as Record<string, string> };
}
const username = "lan.nguyen";
/**
 * A function, not a constant: an unclaimed sample gets a new password at each start, and a claimed
 * one has none to show.
 */
const password = () => server.samples.find(({ user }) => user === username)?.password;
async function signIn(): Promise<string> {
  const { body } = await send("POST", "/v1/auth/login", { username, password: password() });
  return body.token ?? "";
}

test("sessions outlive a restart, and a chosen password is never replaced", async () => {
  const [first, token] = [password() ?? "", await signIn()];
  await restart();
  expect(server.accountOf(token)?.user).toBe(username);
  expect(password()).not.toBe(first);
  expect(readFileSync(join(folder, "accounts.json"), "utf8")).not.toContain(token);

  // `password()` is read again here, because the restart made `first` useless.
  const change = { currentPassword: password(), newPassword: "my-own-password" };
  expect(await send("POST", "/v1/auth/password/change", change, token)).toMatchObject({
    status: 200,
  });
  await restart();
  // The change removed `unclaimed`, so this start made no new password.
  expect(password()).toBeUndefined();
  const login = { username, password: "my-own-password" };
  expect(await send("POST", "/v1/auth/login", login)).toMatchObject({ status: 200 });
});

test("a session and a ticket end with their time", async () => {
  const token = await signIn();
  const { body } = await send("POST", "/v1/ve-drive", { may: "a computer" }, token);
  const ticket = body.veDayDu ?? "";
  expect(server.accountOf(ticket)?.user).toBe(username);
  // Only `Date` is faked, so the timers that network calls rely on keep running. 61 seconds is one
  // more than a ticket lasts.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 61_000 });
  expect(server.accountOf(ticket)).toBeUndefined();
  vi.setSystemTime(Date.now() + 31 * 86_400_000);
  expect(await send("GET", "/v1/me", undefined, token)).toMatchObject({ status: 401 });
});

test("guessing a password is stopped for a while", async () => {
  const guess = () => send("POST", "/v1/auth/login", { username, password: "wrong" });
  // Sent side by side, to show that tries are counted before the slow hash check: ten get a 401,
  // and the eleventh is refused even with the right password.
  const guesses = await Promise.all(Array.from({ length: 10 }, guess));
  expect(new Set(guesses.map(({ status }) => status))).toEqual(new Set([401]));
  const login = { username, password: password() };
  expect(await send("POST", "/v1/auth/login", login)).toMatchObject({ status: 429 });
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 61_000 });
  expect(await send("POST", "/v1/auth/login", login)).toMatchObject({ status: 200 });
});

test("asking for a new code gives no new tries at guessing it", async () => {
  let code = "";
  await server.close();
  server = await startAccountServer({ folder, deliver: letter => ({ code } = letter) });
  const reset = async (guess?: string) => {
    await send("POST", "/v1/quen-mat-khau", { username });
    const form = { username, code: guess ?? code, newPassword: "taken-over" };
    return (await send("POST", "/v1/quen-mat-khau/dat-lai", form)).status;
  };
  // Five wrong tries fill the account's count although each had a fresh code, so the sixth gets
  // 429 with the right one.
  for (let n = 0; n < 5; n++) expect(await reset("wrong")).toBe(400);
  expect(await reset()).toBe(429);
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 16 * 60_000 });
  expect(await reset()).toBe(200);
});

test.each([
  [{}, 401],
  [{ Host: "rebound.example" }, 403],
  [{ Origin: "https://site.example" }, 403],
])("a call with %o gets %i", async (headers, status) => {
  // `resume()` discards the body and returns the reply, so the status can be read in the same
  // step.
  const answered = new Promise(resolve =>
    get(`${server.url}/v1/me`, { headers }, reply => resolve(reply.resume().statusCode)),
  );
  expect(await answered).toBe(status);
});

// The sign-up row leaves out the other fields: `username` is checked first, so its error is the
// one that comes back.
test.each([
  ["GET", "/v1/nowhere", undefined, 404, "khong_co_duong"],
  ["POST", "/v1/khoa-korvo", { may: "a" }, 401, "het_phien"],
  ["POST", "/v1/search/web", { query: "a" }, 401, "sai_khoa"],
  ["POST", "/v1/dang-ky", { username: "a" }, 400, "username_khong_hop_le"],
  ["POST", "/v1/dang-ky/xac-minh", { email: "a@b.example", code: "1" }, 400, "ma_het_han"],
])("%s %s with %o is refused with %i", async (method, path, body, status, error) => {
  expect(await send(method, path, body)).toMatchObject({ status, body: { error } });
});
