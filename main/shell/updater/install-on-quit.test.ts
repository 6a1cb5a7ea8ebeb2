/*
 * Runs the quit handler on a memory platform, with an installer that is reported ready but fails
 * to start. Each test gets its own platform, window and handler, while the mocked installer is
 * shared and has its calls cleared.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { usePlatform } from "../../../platform/current.ts";
import { type MemoryPlatform, memoryPlatform } from "../../../platform/memory/index.ts";
import type { DocumentTabs } from "../../common/shell/document-tabs.ts";
import { shell } from "../../common/shell/state.ts";
import { installUpdateOnQuit } from "./install-on-quit.ts";
import { installPendingUpdate } from "./installer.ts";

vi.mock("./installer.ts", () => ({
  pendingInstallerReady: () => true,
  installPendingUpdate: vi.fn(async () => {
    throw new Error("declined");
  }),
}));

let platform: MemoryPlatform;
beforeEach(() => {
  platform = memoryPlatform();
  // This comes before `installUpdateOnQuit`, which subscribes to the platform that is current when
  // it is called.
  usePlatform(platform);
  shell.mainWindow = platform.windows.create({ title: "" });
  delete shell.tabs;
  vi.mocked(installPendingUpdate).mockClear();
  installUpdateOnQuit();
});

test("the installer starts once, and a failure does not keep the application open", async () => {
  platform.app.quit();
  expect(platform.app.hasQuit).toBe(false);
  await expect.poll(() => platform.app.hasQuit).toBe(true);
  expect(installPendingUpdate).toHaveBeenCalledTimes(1);
});

test("a document that refuses to close keeps the application and the installer back", async () => {
  // The first question is refused and the second accepted. The second quit arrives while the first
  // is still being decided and asks nothing, so one answer is left.
  const answers = [false, true];
  const confirmCloseAll = vi.fn(async () => answers.shift() === true);
  shell.tabs = { hasDocTabs: () => true, confirmCloseAll } as unknown as DocumentTabs;
  platform.app.quit();
  platform.app.quit();
  await expect.poll(() => answers).toEqual([true]);
  await Promise.resolve();
  expect([platform.app.hasQuit, vi.mocked(installPendingUpdate).mock.calls.length]).toEqual([
    false,
    0,
  ]);

  platform.app.quit();
  await expect.poll(() => platform.app.hasQuit).toBe(true);
  expect(confirmCloseAll).toHaveBeenCalledTimes(2);
});
