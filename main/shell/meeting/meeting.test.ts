/*
 * Tests meetings from the page's question to the account server, which really runs here, while the
 * windows are kept in memory. One server serves all the tests; the platform, the channels and the
 * main page are made anew for each. Meetings are opened through the main page's channel, and what
 * happens inside one is asked from its own page.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { mainBridge } from "../../../bridge/main.ts";
import type { MeetingReply } from "../../../bridge/records/meeting.ts";
import { usePlatform } from "../../../platform/current.ts";
import {
  type MemoryPage,
  type MemoryPlatform,
  memoryPlatform,
} from "../../../platform/memory/index.ts";
import { type AccountServer, startAccountServer } from "../../../services/account/index.ts";
import { signIn } from "../account/sign-in.ts";
import { forgetAccount, signOut } from "../account/sign-out.ts";
import { configureParloRuntime, isParloWindow, registerParloChannels } from "./index.ts";

let server: AccountServer;
let platform: MemoryPlatform;
let main: MemoryPage;
beforeAll(async () => {
  server = await startAccountServer({ folder: mkdtempSync(join(tmpdir(), "tavri-meeting-")) });
});
afterAll(() => server.close());
beforeEach(() => {
  // Set before each test, because the stubs are taken back after each.
  vi.stubEnv("TAVRI_ACCOUNT_URL", server.url);
  platform = memoryPlatform();
  usePlatform(platform);
  registerParloChannels();
  configureParloRuntime({ file: "/parlo/index.html" });
  main = platform.windows.create({ title: "", bridge: mainBridge }).page;
});
afterEach(() => {
  // Leaves no meeting behind for the next test to find.
  for (const window of platform.windows.all()) window.destroy();
  vi.unstubAllEnvs();
});

/** Opens the meeting from the main page and gives its window. */
async function openMeeting(language?: string) {
  await platform.channels.ask(main, "parlo:mo", language);
  // The first window is the main one, made before each test; whatever follows it must be the
  // meeting.
  const [window, another] = platform.windows.all().slice(1);
  // Throws for none as well as for two, so every test that opens a meeting also checks that there
  // is just one.
  if (!window || another) throw new Error("There should be one meeting.");
  return window;
}

// A language that is not offered, like a missing one, falls back to "vi".
test.each([
  ["en", "lang=en"],
  ["fr", "lang=vi"],
  [undefined, "lang=vi"],
])("a meeting asked for in %s", async (language, fragment) => {
  const { page } = await openMeeting(language);
  expect(page.loads).toEqual([{ source: "/parlo/index.html", options: { fragment } }]);
});

test("one meeting at a time: it comes forward, and its rights end with it", async () => {
  const window = await openMeeting("vi");
  expect(isParloWindow(window.page)).toBe(true);
  window.minimize();
  main = platform.windows.all()[0]?.page ?? main;
  expect(await openMeeting("en")).toBe(window);
  // Still one load: asking again in "en" restores and focuses the window but does not reload it,
  // so the meeting goes on in "vi".
  expect([window.state, window.isFocused(), window.page.loads.length]).toEqual(["normal", true, 1]);

  await platform.channels.ask(window.page, "parlo:dong");
  expect([window.isDestroyed(), isParloWindow(window.page)]).toEqual([true, false]);
});

test("a meeting ends when its user signs out, not when the session lapses", async () => {
  const [lan] = server.samples;
  const enter = () => signIn("/v1/auth/login", { username: lan?.user, password: lan?.password });
  await enter();
  const window = await openMeeting();
  // Drops the account without signing out, as when a session lapses. The same user then enters
  // again and finds the meeting still open.
  forgetAccount();
  await enter();
  expect(window.isDestroyed()).toBe(false);
  await signOut();
  expect(window.isDestroyed()).toBe(true);
});

test("rooms are opened, joined and closed for the user who is signed in", async () => {
  const { page } = await openMeeting();
  const ask = (job: string, body?: unknown) =>
    platform.channels.ask<MeetingReply>(page, "parlo:may-chu", job, body);
  // With nobody signed in, the refusal comes back as a reply with its status and is not thrown.
  expect(await ask("tao")).toMatchObject({ ok: false, trangThai: 401 });

  const [lan] = server.samples;
  await signIn("/v1/auth/login", { username: lan?.user, password: lan?.password });
  const { than } = await ask("tao", { ten: "Họp tổ Toán" });
  const { ma } = (than as { phong: { ma: string } }).phong;
  // The list must have exactly one entry: the user who opened the room and joined it is there
  // once.
  expect(await ask("vao", { ma })).toMatchObject({ ok: true, than: { phong: { nguoi: [{}] } } });
  expect(await ask("dong", { ma })).toMatchObject({ ok: true });
  // A closed room can no longer be found under its code.
  expect(await ask("vao", { ma })).toMatchObject({ ok: false, trangThai: 404 });

  // An unknown job also ends in a reply: status 0 and the error as text, so the page needs no
  // second way to handle failures.
  expect(await ask("ghi-am")).toEqual({
    ok: false,
    trangThai: 0,
    than: { error: "Error: [parlo] viec la: ghi-am" },
  });
});
