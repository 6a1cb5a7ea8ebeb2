/*
 * Checks the system services, the user's folders and the spelling of paths without opening
 * anything on the desktop. On Linux, small scripts named like the system's programs come first in
 * PATH and log their arguments, which the tests read back. The Windows cases pass in the
 * registry's text or the disk's answer as functions, so they run on any platform.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Core } from "../core.ts";
import { eventually } from "../testing/eventually.ts";
import { userFolders } from "../user-folders.ts";
import { pathOnDisk } from "./path-on-disk.ts";
import { ChromiumSystem } from "./system.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tavri-system-"));
  vi.stubEnv("PATH", `${folder}:/usr/bin:/bin`);
});
afterEach(() => vi.unstubAllEnvs());

/** Puts a program in front of the system's own; it writes down its arguments, a line each. */
function program(name: string, then = ""): void {
  // `then` runs after the logging, so its exit status is the one that the caller sees. The log is
  // appended to, and several calls in one test add up.
  const path = join(folder, name);
  writeFileSync(path, `#!/bin/sh\nprintf '%s\\n' "$@" >> "${folder}/${name}.log"\n${then}\n`);
  chmodSync(path, 0o755);
}
const given = (name: string) =>
  readFileSync(join(folder, `${name}.log`), "utf8")
    .trimEnd()
    .split("\n");
/**
 * Only `windows` is there; these tests touch neither the theme nor the notifications.
 */
const system = () =>
  new ChromiumSystem({ windows: new Map() } as unknown as Core, {
    name: "Tavri",
    version: "1",
    argv: [],
    folders: { application: "", main: "", resources: "", userData: "" },
  });

const onLinux = test.runIf(process.platform === "linux");

onLinux("an address reaches the system's program whole, and its failure the caller", async () => {
  program("xdg-open", '[ "$1" != "https://nowhere.example/" ] || exit 3');
  // A shell would split this at "&" and run what is in "$(...)" and the backticks. Arriving
  // unchanged as one argument shows that none is involved.
  const address = "https://a.example/?q=1&r=$(touch%20x);`id`";
  await system().openExternal(address);
  expect(given("xdg-open")).toEqual([address]);
  await expect(system().openExternal("https://nowhere.example/")).rejects.toThrow("No program");
  // No valid address, so it fails before a program could take it for an option.
  await expect(system().openExternal("--help")).rejects.toThrow();
  expect(await system().openFolder(folder)).toBe("");
});

onLinux("a file is shown in its folder, also without a file manager that can mark it", async () => {
  program("gdbus", "exit 1");
  program("xdg-open");
  system().showInFolder(join(folder, "Bài 1.docx"));
  // `showInFolder` returns nothing to wait for, so the log's appearance tells that the second
  // program ran.
  await eventually(() => existsSync(join(folder, "xdg-open.log"))).toBe(true);
  expect(given("gdbus")).toContain(`["file://${folder}/B%C3%A0i%201.docx"]`);
  expect(given("xdg-open")).toEqual([folder]);
});

onLinux("the program of a scheme is asked for by the scheme alone", async () => {
  program("xdg-mime", "echo telvo.desktop");
  // The line break that echo adds is trimmed away.
  expect(await system().programFor("telvo:open?x=1")).toBe("telvo.desktop");
  expect(given("xdg-mime")).toEqual(["query", "default", "x-scheme-handler/telvo"]);
});

test("the user's folders have the names that the desktop gives them", () => {
  vi.stubEnv("XDG_CONFIG_HOME", folder);
  // The file names only the documents, so the downloads fall back to the usual folder.
  writeFileSync(join(folder, "user-dirs.dirs"), '# x\nXDG_DOCUMENTS_DIR="$HOME/Tài liệu"\n');
  const { documents, downloads } = userFolders("/home/an", "linux");
  expect([documents, downloads]).toEqual(["/home/an/Tài liệu", join("/home/an", "Downloads")]);
});

test("folders that were moved on Windows are where its registry says", () => {
  vi.stubEnv("USERPROFILE", "C:\\Users\\Hằng");
  // An exported registry writes expandable text as hex(2), the bytes of UTF-16 with commas
  // between. The value is broken after 20 bytes, since long ones continue on the next line after a
  // backslash.
  const hex = [...Buffer.from("%USERPROFILE%\\OneDrive\\Tài liệu\0", "utf16le")].map(byte =>
    byte.toString(16).padStart(2, "0"),
  );
  const exported = [
    "Windows Registry Editor Version 5.00\r\n",
    '"Desktop"="D:\\\\Màn hình"',
    `"Personal"=hex(2):${hex.slice(0, 20)},\\\r\n  ${hex.slice(20)}`,
    "",
  ].join("\r\n");
  const { documents, desktop } = userFolders("C:\\Users\\Hằng", "win32", () => exported);
  expect([documents, desktop]).toEqual(["C:\\Users\\Hằng\\OneDrive\\Tài liệu", "D:\\Màn hình"]);
});

test("a path has the capitals of the disk on Windows, and no other name", () => {
  const real = (path: string) => {
    if (path.startsWith("Z:")) return "\\\\server\\share";
    if (/new/.test(path)) throw new Error("ENOENT");
    return "C:/Tài liệu";
  };
  const found = ["c:/tài LIỆU", "c:/tài liệu/new.docx", "Z:/"].map(path =>
    pathOnDisk(path, "win32", real),
  );
  // The first differs only in capitals and takes the disk's. The second does not exist, so its
  // folder is corrected and its name kept. The third resolves to another name and stays.
  expect(found).toEqual(["C:/Tài liệu", join("C:/Tài liệu", "new.docx"), "Z:/"]);
});
