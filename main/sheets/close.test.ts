/*
 * Checks when a workbook's tab may close, and what becomes of its recovery copy. Each test starts
 * a fresh host, opens a tab with two pending edits and one copy, and queues the dialog button
 * before closing. Where the host asks the page something, the test waits for that message and then
 * plays the page's answer.
 */
import { beforeEach, expect, test } from "vitest";
import { sheetsModule } from "./index.ts";
import { type OpenTab, requestFor, startHost, type TestHost } from "./testing.ts";

const [save, dontSave, cancel] = [0, 1, 2];

let host: TestHost;
beforeEach(() => {
  host = startHost();
});

async function edited(path?: string): Promise<OpenTab> {
  const tab = await host.open(path);
  await tab.ask("workbook:write-recovery", requestFor(tab.file, 10));
  // 2.9 is floored to 2, and the two invalid counts after it are ignored, so 2 edits stay pending.
  for (const count of [2.9, -1, Number.NaN]) tab.tell("workbook:pending-edits", count);
  // Messages keep their order.
  await tab.values();
  return tab;
}

const close = ({ page }: OpenTab, quitting = false) =>
  sheetsModule.confirmClose(page, host.window, quitting);
/**
 * An answer sent before the host has asked would find nothing waiting for it.
 */
const asked = ({ page }: OpenTab, channel: string) =>
  expect.poll(() => page.sent.at(-1)?.channel).toBe(channel);
const copies = () =>
  host.filesIn("userData", "sheets-autosave").filter(name => name.endsWith(".xlsx")).length;

test.each([
  ["cancels", cancel, undefined, false, 1],
  ["gives them up", dontSave, undefined, true, 0],
  ["has them saved", save, true, true, 1],
  ["has them saved, which fails", save, false, false, 1],
])("with unsaved edits the user %s", async (_what, button, isSaved, closes, copiesLeft) => {
  const tab = await edited(await host.file("marks.xlsx"));
  host.platform.dialogs.presses.push(button);
  const closing = close(tab);
  if (isSaved !== undefined) {
    await asked(tab, "workbook:close-save-request");
    tab.tell("workbook:close-save-result", isSaved);
  }
  // The array is evaluated in order, so the copies are counted only after the close has finished.
  expect([await closing, copies()]).toEqual([closes, copiesLeft]);
  expect(host.platform.dialogs.shown).toMatchObject([{ message: "2 unsaved change(s)" }]);
});

test("edits that were undone are neither asked about nor offered again", async () => {
  const tab = await edited(await host.file("marks.xlsx"));
  tab.tell("workbook:pending-edits", 0);
  await tab.values();
  expect([await close(tab), copies()]).toEqual([true, 0]);
});

test.each([true, false])("a quit asks unless the page has a copy of all edits: %s", async has => {
  const tab = await edited(await host.file("marks.xlsx"));
  // Pressed only when `has` is false; otherwise the tab closes without a dialog.
  host.platform.dialogs.presses.push(cancel);
  const closing = close(tab, true);
  await asked(tab, "workbook:recovery-request");
  tab.tell("workbook:recovery-result", has);
  expect([await closing, copies()]).toEqual([has, 1]);
});

test.each([
  ["a CSV file", () => host.file("list.csv", "1,2")],
  ["an untitled workbook", async () => undefined],
])("a quit asks about %s, which no later run would offer", async (_what, file) => {
  const tab = await edited(await file());
  host.platform.dialogs.presses.push(cancel);
  // Nothing was sent: the host does not even request a recovery copy before it asks the user.
  expect([await close(tab, true), tab.page.sent]).toEqual([false, []]);
});
