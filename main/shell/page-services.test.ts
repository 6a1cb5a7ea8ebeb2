/*
 * Asks the page services and the window channels for their work as the main page would, over an
 * in-memory platform. The cache tests also write and read real files in the folder that this
 * platform names for user data.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { mainBridge } from "../../bridge/main.ts";
import { usePlatform } from "../../platform/current.ts";
import {
  type MemoryPlatform,
  type MemoryWindow,
  memoryPlatform,
} from "../../platform/memory/index.ts";
import { shell } from "../common/shell/state.ts";
import { currentLanguage } from "../common/translator.ts";
import { registerPageServices } from "./page-services.ts";
import { registerWindowChannels } from "./window-channels.ts";

/**
 * Made anew before each test, so programs and opened addresses from one case do not show in the
 * next.
 */
let platform: MemoryPlatform;
let main: MemoryWindow;
const ask = (channel: string, ...args: unknown[]) =>
  platform.channels.ask(main.page, channel, ...args);
beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  registerPageServices();
  registerWindowChannels();
  main = platform.windows.create({ title: "", bridge: mainBridge });
  shell.mainWindow = main;
});

// Web addresses pass by their scheme. The two partner schemes pass only if a program for them is
// found, and everything else is refused.
test.each([
  ["https://korvo.example", true],
  ["mailto:a@b.example", false],
  ["file:///etc/passwd", false],
  ["javascript:alert(1)", false],
  ["telvo://open?x", true],
  ["dunmo://open?x", false],
])("opening %s outside: %s", async (address, ok) => {
  // Only `telvo` gets a program, so `dunmo` is looked up as well, finds none and is refused.
  platform.system.programs.set("telvo", "/opt/telvo");
  expect(await ask("open:external", address)).toEqual({ ok });
  expect(platform.system.opened).toEqual(ok ? [address] : []);
});

test("the conversation cache comes back as it was written", async () => {
  expect(await ask("cache:read")).toBeNull();
  const file = new TextEncoder().encode(
    '{"conversations":[{"id":"luong_chinh","title":"Ghi chú"}]}',
  );
  await ask("cache:write", file);
  expect(await ask("cache:read")).toEqual(file);
});

test("documents speak the language that the window was given", () => {
  platform.channels.tell(main.page, "app:use-language", "en");
  expect(currentLanguage()).toBe("en");
});

test("a damaged cache is kept beside the new one", async () => {
  const path = join(platform.app.folder("userData"), "conversations.json");
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, '{"conversations": [{');
  // The read has to come first: it moves the damaged file aside, and a write before it would
  // replace that file.
  expect(await ask("cache:read")).toBeNull();
  await ask("cache:write", Buffer.from('{"conversations":[]}'));
  expect(readFileSync(`${path}.hong`, "utf8")).toBe('{"conversations": [{');
});

test("a page works the window that holds it", async () => {
  const other = platform.windows.create({ title: "" });
  await ask("window:maximize");
  // The second window stays normal, which shows that the request acts on the asking page's window.
  expect([await ask("window:isMaximized"), other.state]).toEqual([true, "normal"]);
  // The same request toggles: on a maximized window it restores the old size.
  await ask("window:maximize");
  expect(main.state).toBe("normal");
  // Closing by request can be refused like any other close, so the window survives.
  main.closing.once(close => close.refuse());
  await ask("window:close");
  expect(main.isDestroyed()).toBe(false);
});
