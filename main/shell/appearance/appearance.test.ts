/*
 * Asks the appearance channels as a page would, on an in-memory platform whose settings file is a
 * real one on disk. A test puts content into that file first, or leaves it alone, then compares
 * the reply with the theme source, the dialogs shown or what the file holds afterwards.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { mainBridge } from "../../../bridge/main.ts";
import { usePlatform } from "../../../platform/current.ts";
import {
  type MemoryPage,
  type MemoryPlatform,
  memoryPlatform,
} from "../../../platform/memory/index.ts";
import { signInToDemo } from "../account/sign-in.ts";
import { applyStoredTheme, registerAppearanceChannels } from "./index.ts";

let platform: MemoryPlatform;
let page: MemoryPage;
let folder: string;
const ask = (channel: string, ...args: unknown[]) =>
  platform.channels.ask(page, `giao-dien:${channel}`, ...args);
const file = () => join(folder, "giao-dien.json");
beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  folder = platform.app.folder("userData");
  mkdirSync(folder, { recursive: true });
  registerAppearanceChannels();
  page = platform.windows.create({ title: "", bridge: mainBridge }).page;
});

// An unknown mode costs the whole file: "pink" falls back to light before the pictures are looked
// at. A list where the pictures should be counts as none, and the valid mode beside it is kept.
test.each([
  ["nothing", { cheDo: "light", hien: "light", avatar: null }],
  ['{"cheDo":"dark","avatarTheoTk":[]}', { cheDo: "dark", hien: "dark", avatar: null }],
  [
    '{"cheDo":"pink","avatarTheoTk":{"a":"data:"}}',
    { cheDo: "light", hien: "light", avatar: null },
  ],
])("the appearance of a file with %s", async (content, expected) => {
  if (content !== "nothing") writeFileSync(file(), content);
  expect(await ask("doc")).toEqual(expected);
  applyStoredTheme();
  expect(platform.system.theme.source).toBe(expected.cheDo);
});

test("the system's mode follows the system, and an unknown mode changes nothing", async () => {
  // Only the mode "system" asks the platform, so "dark" in the replies comes from this stub.
  platform.system.theme.isDark = () => true;
  expect(await ask("dat", "system")).toEqual({ cheDo: "system", hien: "dark" });
  expect(await ask("dat", "pink")).toEqual({ cheDo: "system", hien: "dark" });
  expect(platform.system.theme.source).toBe("system");
});

// The limit for keeping a picture as it is includes 2,000,000 bytes; one byte more takes the
// smaller version. Zero bytes read as "AAAA" in base64, and "a.PNG" finds its type because the
// extension is lowercased.
test.each([
  ["a small picture", "a.PNG", 2_000_000, true, "data:image/png;base64,AAAA"],
  ["a photo of a phone", "a.jpg", 2_000_001, true, "data:smaller"],
  ["a damaged picture", "a.png", 10, false, undefined],
  ["another file", "a.gif", 10, true, undefined],
])("%s is chosen", async (_what, name, bytes, isReadable, start) => {
  await signInToDemo();
  // The entry "bad" is no text and is dropped on reading, but it leaves the disk only when a new
  // picture is stored. A refused picture writes nothing, so it is still there.
  writeFileSync(file(), '{"cheDo":"dark","avatarTheoTk":{"other":"data:x","bad":7}}');
  writeFileSync(join(folder, name), Buffer.alloc(bytes));
  platform.dialogs.choices.push(join(folder, name));
  // Answers the warning that follows a refused picture.
  platform.dialogs.presses.push(0);
  const hidden = platform.pages.createView({}).page as MemoryPage;
  hidden.evaluate = () => (isReadable ? "data:smaller" : null);
  vi.spyOn(platform.pages, "createHidden").mockReturnValue(hidden);
  const picture = (await ask("chon-avatar")) as string | null;
  expect(picture?.slice(0, start?.length)).toBe(start);
  expect(await ask("avatar")).toBe(picture);
  // Whoever gets no picture is told so.
  expect(platform.dialogs.shown).toHaveLength(start ? 1 : 2);
  const { cheDo, avatarTheoTk } = JSON.parse(readFileSync(file(), "utf8"));
  expect([cheDo, avatarTheoTk.other, "bad" in avatarTheoTk]).toEqual(["dark", "data:x", !start]);
});

// Without a session the user is blank, and the choice ends before the file dialog opens.
test("nobody is asked for a picture while signed out", async () => {
  expect(await ask("chon-avatar")).toBeNull();
  expect(platform.dialogs.shown).toEqual([]);
});
