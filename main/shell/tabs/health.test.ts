/*
 * Checks that control characters from a page reach the log as visible escapes.
 */
import { expect, test, vi } from "vitest";
import { MemoryPage } from "../../../platform/memory/index.ts";
import { logTroubles } from "./health.ts";

test("a page forges no line of the log and commands no terminal", () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const page = new MemoryPage({});
  logTroubles(page, "t1", "markdown");
  page.consoleLine.emit({ level: 3, line: 1, source: "a\r.js", text: "lỗi\n[tavri] \x1b[2J\x9b" });
  expect(log.mock.calls).toEqual([
    [String.raw`[doc-tabs] tab t1 (markdown) [L3] a\u000d.js:1 - lỗi\n[tavri] \u001b[2J\u009b`],
  ]);
  log.mockRestore();
});
