/*
 * Follows a session through writing, reading and deleting, with a platform made anew for each
 * test. The stored file is also looked at directly, since what can be read back says nothing about
 * what lies on the disk.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { usePlatform } from "../../platform/current.ts";
import { type MemoryPlatform, memoryPlatform } from "../../platform/memory/index.ts";
import {
  type AccountSession,
  authHeaders,
  deleteSession,
  readSession,
  writeSession,
} from "./session.ts";

let platform: MemoryPlatform;
let file: string;
beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  file = join(platform.app.folder("userData"), "auth.bin");
  // The record behind these functions is one for the whole module and can hold a session without a
  // file, so it is emptied between tests. This comes after `usePlatform`, which decides where the
  // file is.
  deleteSession();
});

const session: AccountSession = {
  siteUrl: "https://a.example",
  user: "lan",
  fullName: "Lan",
  email: null,
  school: null,
  mode: "personal",
  roleLabel: "Khách",
  kind: "korvo-session",
  accessToken: "token-1",
};

test("the session is on the disk, but not to be read there", () => {
  writeSession(session);
  expect(readSession()).toEqual(session);
  expect(readFileSync(file, "utf8")).not.toContain("token-1");
  expect(authHeaders(session)).toEqual({
    Authorization: "Bearer token-1",
    "X-Korvo-Site": "https://a.example",
  });
  deleteSession();
  expect(readSession()).toBeNull();
  expect(existsSync(file)).toBe(false);
});

test("without secure storage the session lasts as long as the process, and an older one is gone", () => {
  writeSession({ ...session, accessToken: "older" });
  // Secure storage goes away after a first write, so the second must both keep its session in
  // memory and remove the older file.
  platform.secrets.isAvailable = false;
  writeSession(session);
  expect(readSession()).toEqual(session);
  expect(existsSync(file)).toBe(false);
  deleteSession();
  expect(readSession()).toBeNull();
});

test.each([
  ["the plain text of an earlier version", JSON.stringify(session), session],
  ["damaged bytes", "\u0000\u0001", null],
  ["something else", "[1]", null],
])("a file with %s", (_, content, expected) => {
  // Nothing has been written yet, so the folder may not exist.
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
  expect(readSession()).toEqual(expected);
});
