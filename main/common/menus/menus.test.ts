/*
 * Checks the labels and the clicks of the shared menu items on a platform held in memory, so no
 * real window is needed.
 */
import { expect, test } from "vitest";
import { usePlatform } from "../../../platform/current.ts";
import { memoryPlatform } from "../../../platform/memory/index.ts";
import { devToolsMenuItem, windowMenuItem } from "./items.ts";
import { menuLabels } from "./labels.ts";

test("a language without labels of its own gets the English ones", () => {
  const windowIn = (language: string) => menuLabels(language).window;
  // "pt-BR" is not cut down to "pt", and an empty code is a language without labels too.
  expect(["vi", "pt-BR", "", "zh", "zh-TW"].map(windowIn)).toEqual([
    "Window",
    "Window",
    "Window",
    "窗口",
    "視窗",
  ]);
});

test("the Window menu acts on the window it is opened for", () => {
  const { windows } = memoryPlatform();
  const window = windows.create({ title: "a" });
  // The skipped place is the separator between the two items.
  const [minimize, , close] = windowMenuItem("win32", menuLabels("vi")).items ?? [];
  minimize?.click?.(window);
  expect(window.isMinimized()).toBe(true);
  close?.click?.(window);
  expect(window.isDestroyed()).toBe(true);
  // A click can come without a window; it must pass without throwing.
  close?.click?.(undefined);
});

test("the tools of the last inspected page close when they have the focus themselves", () => {
  const platform = memoryPlatform();
  // The item asks the current platform for the focused page at each click, so this must be set
  // before the first one.
  usePlatform(platform);
  const { page } = platform.windows.create({ title: "a" });
  let open = false;
  Object.assign(page.devTools, {
    isOpen: () => open,
    open: () => {
      open = true;
    },
    close: () => {
      open = false;
    },
  });
  const item = devToolsMenuItem(menuLabels("vi"), "linux");
  item.click?.(undefined);
  expect(open).toBe(true);
  // Now no page has the focus, and the item has to fall back on the page it remembers.
  platform.pages.focused = () => undefined;
  item.click?.(undefined);
  expect(open).toBe(false);
  // Closing has made the item forget the page, so a third click finds none and opens nothing.
  item.click?.(undefined);
  expect(open).toBe(false);
});
