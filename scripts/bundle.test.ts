/*
 * Checks how sourceOf tells our modules from others, with the path rules of Windows and of POSIX
 * on whichever system runs the tests.
 */
import { posix, win32 } from "node:path";
import { expect, test } from "vitest";
import { sourceOf } from "./bundle.ts";

// Rows without a folder and system take the Windows defaults. `/srv/tavri-2` begins like the
// folder yet lies outside it.
test.each([
  ["C:/Dự án/tavri/main/start.ts", "main/start.ts"],
  ["C:\\Dự án\\tavri\\main\\start.ts", "main/start.ts"],
  ["c:/Dự án/tavri/main/start.ts", "main/start.ts"],
  ["D:/Dự án/tavri/main/start.ts", undefined],
  ["C:/Dự án/tavri/node_modules/zod/index.js", undefined],
  ["/srv/tavri/main/start.ts", "main/start.ts", "/srv/tavri/", posix],
  ["/srv/tavri-2/main/start.ts", undefined, "/srv/tavri/", posix],
  ["\0main/start.ts", undefined, "/srv/tavri/", posix],
])(
  "a bundler's %s is our source %s",
  (id, source, folder = "C:\\Dự án\\tavri\\", system = win32) => {
    expect(sourceOf(id, folder, system)).toBe(source);
  },
);
