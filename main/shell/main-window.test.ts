/*
 * Drives the real main window on a platform in memory: closing and quitting with open documents,
 * embedding sites, and bringing a crashed page back. The answers map plays the documents, giving
 * by path what each replies when asked whether it may close. Those replies come later than the
 * close itself, so the tests poll or wait a turn before they look.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { platform } from "../../platform/current.ts";
import type { MemoryPlatform, MemoryWindow } from "../../platform/memory/index.ts";
import { shell } from "../common/shell/state.ts";
import { createMainWindow } from "./main-window.ts";
import { memoryWindow } from "./tabs/testing.ts";

let answers: ReturnType<typeof memoryWindow>["answers"];
let window: MemoryWindow;
beforeEach(() => {
  ({ answers } = memoryWindow());
  createMainWindow();
  window = shell.mainWindow as MemoryWindow;
});

test("the window closes when each document has agreed, and asks once at a time", async () => {
  shell.tabs?.open("docs", "/a.docx");
  shell.tabs?.open("pdf", "/b.pdf");
  // The first attempt to close is turned down, the second is agreed to.
  const replies = [false, true];
  const asked = vi.fn(async () => replies.shift() === true);
  answers.set("/b.pdf", asked);
  window.close();
  // Comes while the first question is still open: it is refused as well, but asks nothing, hence
  // the single call below.
  window.close();
  await expect.poll(() => replies).toEqual([true]);
  // Gives the refusal time to settle, so that the next close asks afresh.
  await new Promise(setImmediate);
  expect([window.isDestroyed(), asked.mock.calls.length]).toEqual([false, 1]);
  window.close();
  await expect.poll(() => window.isDestroyed()).toBe(true);
  expect(shell.mainWindow).toBeUndefined();
});

test("a quit closes the other windows too, once the documents have agreed", async () => {
  shell.tabs?.open("docs", "/a.docx");
  answers.set("/a.docx", async () => true);
  const meeting = platform.windows.create({ title: "Parlo" });
  platform.app.quit();
  // The main window holds the quit up while its document is asked; only the agreed quit that
  // follows closes the meeting.
  expect(meeting.isDestroyed()).toBe(false);
  await expect.poll(() => meeting.isDestroyed()).toBe(true);
});

test("a file that arrives while the documents are asked keeps the window open", async () => {
  shell.tabs?.open("docs", "/a.docx");
  // The document agrees, but only after another has been opened, which nobody has been asked
  // about.
  answers.set("/a.docx", async () => Boolean(shell.tabs?.open("pdf", "/b.pdf")));
  window.close();
  await new Promise(setImmediate);
  expect([window.isDestroyed(), shell.tabs?.activeDoc()?.kind]).toEqual([false, "pdf"]);
});

// The two refused rows break one rule each: the partition is not a site's own, or the address is
// not on the web. The first row shows that the case of the scheme does not matter.
test.each([
  ["persist:tavri-site:a.example", "HTTPS://a.example/", true],
  ["", "https://a.example/", false],
  ["persist:tavri-site:a.example", "file:///etc/passwd", false],
])("a site in the partition %j at %s is embedded: %s", (partition, address, embedded) => {
  const refuse = vi.fn();
  window.page.embedding.emit({ partition, address, refuse });
  expect(refuse).toHaveBeenCalledTimes(embedded ? 0 : 1);
});

test("a main page that crashes is loaded anew, and after a second crash when the user says so", async () => {
  // Only the date stands still; polling needs the real timers.
  vi.useFakeTimers({ toFake: ["Date"] });
  const crash = async () => {
    window.page.gone.emit({ reason: "crashed", exitCode: 0 });
    await Promise.resolve();
    return window.page.loads.length;
  };
  const pressed = Promise.withResolvers<number>();
  (platform as MemoryPlatform).dialogs.presses.push(() => pressed.promise);
  vi.advanceTimersByTime(60_000);
  // The window's creation made the first load and the first crash the second. The next crash comes
  // 0 ms later, under the limit of 5000, so it waits for the button.
  expect([await crash(), await crash()]).toEqual([2, 2]);
  pressed.resolve(0);
  await expect.poll(() => window.page.loads.length).toBe(3);
  vi.useRealTimers();
});
