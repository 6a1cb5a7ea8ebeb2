/*
 * Checks the Close item of the real menu against tabs in an in-memory window, through the state
 * and click that the item itself offers.
 */
import { expect, test } from "vitest";
import type { MenuItem, Window } from "../../../platform/index.ts";
import { Emitter } from "../../../platform/signal.ts";
import { shell } from "../../common/shell/state.ts";
import { memoryWindow } from "../tabs/testing.ts";
import { showMenu } from "./index.ts";

/**
 * No DOCX is ever in front here, so Close has to work from the tabs alone.
 */
const papers = {
  ...{ changed: new Emitter(), hasDocument: () => false, send: () => {}, recent: () => [] },
  ...{ newWindow: () => {}, darkMode: { id: "dark", isOn: () => false } },
};

test("Ctrl+W closes the document in front, of any kind, and none that something covers", async () => {
  const { platform, window, tabs } = memoryWindow();
  showMenu(papers);
  // Flattens the submenus, since the item sits inside File.
  const all = (items: readonly MenuItem[] = []): MenuItem[] =>
    items.flatMap(item => [item, ...all(item.items)]);
  // Found once and kept: its `enabled` is a getter and answers anew at each press.
  const close = all(platform.menus.current()).find(one => one.accelerator === "CmdOrCtrl+W");
  expect(close?.keysIn).toBeUndefined();
  const press = async (on: Window = window) => {
    const before = tabs.list().length;
    if (close?.enabled) close.click?.(on);
    await new Promise(setImmediate);
    return tabs.list().length < before;
  };

  for (const kind of ["docs", "pdf", "threed"] as const) tabs.open(kind);
  const meeting = platform.windows.create({ title: "Parlo" });
  tabs.anView(true, "ve-trang-chu");
  const besideNotes = await press();
  tabs.anView(false, "ve-trang-chu");
  shell.isPresenting = true;
  const inShow = await press();
  shell.isPresenting = false;
  expect([besideNotes, inShow, await press(meeting)]).toEqual([false, false, false]);
  // Three presses close the three documents. The fourth finds only the home tab and closes
  // nothing.
  expect([await press(), await press(), await press(), await press()]).toEqual([
    ...[true, true, true],
    false,
  ]);
});
