/*
 * Drives the 3D module as a page would, by asking and telling on its channels, and then looks at
 * the files on disk. The platform is an in-memory one whose dialogs take their answers from
 * queues: a test pushes choices and button presses beforehand, and the module uses them up in
 * order. What the module reports to its host is collected in one list. Platform, folder and list
 * are set up anew before each test.
 */
import { mkdirSync, readFileSync, realpathSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { usePlatform } from "../../../platform/current.ts";
import {
  type MemoryPlatform,
  type MemoryView,
  memoryPlatform,
} from "../../../platform/memory/index.ts";
import { threedModule } from "../index.ts";

/**
 * The four leading bytes are the signature of a ZIP entry, without which the module refuses to
 * save or read the file.
 */
const archive = (text: string) => Buffer.from(`PK\x03\x04${text}`);
/**
 * In latin1 each byte is one character, so cutting off four characters removes exactly the
 * signature.
 */
const holds = (path: string) => readFileSync(path, "latin1").slice(4);
let platform: MemoryPlatform;
let folder: string;
let told: unknown[];

beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  mkdirSync(platform.app.folder("desktop"));
  // The module reports real paths, so the expected ones must be real too, or they would differ
  // where the folder is reached through a link.
  folder = realpathSync(platform.app.folder("desktop"));
  told = [];
  const tell = (_: unknown, path: string) => void told.push(path);
  threedModule.configure(
    { file: "/3d/index.html" },
    { saved: tell, fileChanged: tell, openFile: async () => true, presenting: on => told.push(on) },
  );
  threedModule.register();
  threedModule.setDriveBridge({
    san: async () => ({ san: true }),
    // The last expectation of the first test shows that the page gets a fixed message and not this
    // text.
    duyet: () => Promise.reject(new Error("a secret address")),
    async luuBytes({ ten, bytes }) {
      // A Drive save counts only if the file lies below "drive-cache" in the user's data;
      // elsewhere the module would answer that it failed.
      const path = join(platform.app.folder("userData"), "drive-cache", "e1", ten);
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, bytes);
      return { ok: true, path, entity: "e1" };
    },
    dangKyMo: () => {},
  });
});

function open(path?: string) {
  const { page } = threedModule.createView(path) as MemoryView;
  const ask = (channel: string, ...args: unknown[]) =>
    platform.channels.ask<{ path: string }>(page, `3d-view:${channel}`, ...args);
  // What is passed in "more" comes last and so can replace the mode and even the bytes.
  const save = (text: string, more: object = {}) =>
    ask("save-project", { mode: "save", bytes: archive(text), ...more });
  return {
    page,
    ask,
    save,
    tell: (channel: string, value: unknown) =>
      platform.channels.tell(page, `3d-view:${channel}`, value),
  };
}

test("a project is saved by dialog, in place, to a folder and to Drive", async () => {
  const { ask, save } = open();
  // The first dialog is cancelled and the second gives a name without extension. No further choice
  // is queued, so the second save has to go to the file of the first without asking.
  platform.dialogs.choices.push(undefined, join(folder, "Tim"));
  expect(await save("0")).toEqual({ ok: true, canceled: true });
  await save("1");
  await save("2");
  await save("3", { mode: "saveAs", dich: { loai: "may", may: "desktop" }, tenLuu: "Phổi.tv3d" });
  const { path } = await save("4", {
    mode: "saveAs",
    dich: { loai: "drive", thuMucId: null },
    tenLuu: "Gan.tv3d",
  });
  await save("5");
  // "2" replaced "1" in place, "3" went to the folder, and "5" went over the Drive copy that "4"
  // had made.
  const paths = [join(folder, "Tim.tv3d"), join(folder, "Phổi.tv3d"), path];
  expect(paths.map(holds)).toEqual(["2", "3", "5"]);
  // Saving twice to one file reports it twice; the set leaves each path once, in order of first
  // appearance.
  expect([...new Set(told)]).toEqual(paths);
  expect(await ask("duyet-noi-luu", {})).toEqual({
    ok: false,
    error: "Drive browse is unavailable.",
  });
});

// Windows lets only developers make links.
test.skipIf(process.platform === "win32")(
  "a page reads only its own file, and writes neither junk nor through a link",
  async () => {
    const [own, other, link] = ["a", "b", "c"].map(name => join(folder, `${name}.tv3d`)) as [
      string,
      string,
      string,
    ];
    for (const path of [own, other]) writeFileSync(path, archive("old"));
    symlinkSync(other, link);
    const { ask, save } = open(own);
    expect(await ask("read-project", { path: own })).toMatchObject({ ok: true });
    expect(await ask("read-project", { path: other })).toMatchObject({
      error: "Project path is not granted to this view.",
    });
    expect(await save("", { bytes: Buffer.from("junk") })).toMatchObject({
      error: "Invalid project archive bytes.",
    });
    // The link leads to a regular project file, yet is refused because the target itself is
    // examined and not what it points to.
    platform.dialogs.choices.push(link);
    expect(await save("new", { mode: "saveAs" })).toMatchObject({
      error: "Invalid save destination.",
    });
    expect([own, other].map(holds)).toEqual(["old", "old"]);
  },
);

test("a file that another program has changed is written over only when the user agrees", async () => {
  const path = join(folder, "a.tv3d");
  writeFileSync(path, archive("old"));
  const { ask, save } = open(path);
  await ask("read-project", { path });
  writeFileSync(path, archive("a colleague's"));
  // Button 1 declines and button 0 agrees. The third save finds no press left: the second recorded
  // the file's new state, so nothing needs asking.
  platform.dialogs.presses.push(1, 0);
  expect([await save("mine"), holds(path)]).toEqual([
    { ok: true, canceled: true },
    "a colleague's",
  ]);
  await save("mine");
  await save("mine again");
  expect(holds(path)).toBe("mine again");
});

test("opening another project asks about unsaved work first", async () => {
  const other = join(folder, "b.tv3d");
  writeFileSync(other, archive("other"));
  const { page, ask, tell } = open();
  tell("dirty-changed", true);
  // Button 2 stops the first attempt before any file dialog, so the queued choice is still there
  // for the second, where button 1 gives up the changes.
  platform.dialogs.presses.push(2, 1);
  platform.dialogs.choices.push(other);
  expect(await ask("open-project")).toEqual({ ok: true, canceled: true });
  expect(await ask("open-project")).toMatchObject({ path: other });
  // No press is queued: opening the other project has cleared the mark for unsaved work.
  expect(await threedModule.confirmClose(page, undefined)).toBe(true);
});

test("a page that ends while it presents gives the window its bars back", async () => {
  const { page, tell } = open();
  tell("presenting-changed", true);
  await expect.poll(() => told).toEqual([true]);
  page.close();
  expect(told).toEqual([true, false]);
});
