import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { platform, usePlatform } from "../../../platform/current.ts";
import { memoryPlatform } from "../../../platform/memory/index.ts";
import { windowsProgram } from "../../../platform/windows-programs.ts";
import { registerFileAssociations } from "./index.ts";

/** The programs of Windows are played by scripts of a shell. */
const onUnix = test.skipIf(process.platform === "win32");
const ownPlatform = Object.getOwnPropertyDescriptor(process, "platform") ?? {};
let programs: string;

/** Puts a program in the place of one of Windows; it keeps what it was given. */
function standIn(name: Parameters<typeof windowsProgram>[0], exitCode = 0): void {
  const script = `#!/bin/sh\n[ -f "$2" ] && cat "$2" > '${programs}/imported'\nexit ${exitCode}\n`;
  const path = windowsProgram(name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, script, { mode: 0o755 });
}

beforeEach(() => {
  programs = mkdtempSync(join(tmpdir(), "tavri-programs-"));
  vi.stubEnv("SystemRoot", programs);
  standIn("powershell");
  vi.stubEnv("PORTABLE_EXECUTABLE_DIR", undefined);
  Object.defineProperty(process, "platform", { ...ownPlatform, value: "win32" });
  const windows = memoryPlatform({ packaged: true });
  Object.assign(windows.app, { executable: "C:\\Program Files\\Tavri\\Tavri.exe" });
  mkdirSync(windows.app.folder("temporary"), { recursive: true });
  usePlatform(windows);
});
afterEach(() => {
  Object.defineProperty(process, "platform", ownPlatform);
  vi.unstubAllEnvs();
});

onUnix("the registry program gets every association in one file", async () => {
  standIn("reg");
  expect(await registerFileAssociations()).toBe(true);
  const bytes = readFileSync(join(programs, "imported"));
  expect([...bytes.subarray(0, 2)]).toEqual([0xff, 0xfe]);
  const lines = bytes.toString("utf16le").slice(1).split("\r\n");
  expect(lines.join("")).not.toContain("\n");
  expect(lines.slice(0, 4)).toEqual([
    "Windows Registry Editor Version 5.00",
    "",
    "[HKEY_CURRENT_USER\\Software\\Classes\\Applications\\Tavri.exe\\shell\\open\\command]",
    '@="\\"C:\\\\Program Files\\\\Tavri\\\\Tavri.exe\\" \\"%1\\""',
  ]);

  const valuesOf = (key: string) => {
    const start = lines.indexOf(`[HKEY_CURRENT_USER\\Software\\${key}]`);
    expect(lines.lastIndexOf(lines[start] ?? "")).toBe(start);
    return lines.slice(start + 1, lines.indexOf("", start));
  };
  expect(valuesOf("Tavri\\Capabilities\\FileAssociations")).toHaveLength(13);
  expect(valuesOf("Tavri\\Capabilities")).toHaveLength(2);
  expect(valuesOf("Classes\\.markdown")).toEqual(['@="Tavri.Markdown"']);
  expect(valuesOf("Classes\\.markdown\\OpenWithProgids")).toEqual(['"Tavri.Markdown"=""']);
  expect(valuesOf("RegisteredApplications")).toEqual([
    '"Tavri"="Software\\\\Tavri\\\\Capabilities"',
  ]);
});

onUnix("a refused import leaves no file", async () => {
  standIn("reg", 5);
  expect(await registerFileAssociations()).toBe(false);
  expect(readdirSync(platform.app.folder("temporary"))).toEqual([]);
});

onUnix("a portable build leaves the registry alone", async () => {
  vi.stubEnv("PORTABLE_EXECUTABLE_DIR", "D:\\");
  expect(await registerFileAssociations()).toBe(false);
});
