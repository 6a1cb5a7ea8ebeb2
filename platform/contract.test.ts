/** What a host may rely on, whichever shell stands under it: its own tests run on the one in memory. */
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { realBrowser } from "./chromium/testing/real-browser.ts";
import type { Platform, Window, WindowSettings } from "./index.ts";
import { memoryPlatform } from "./memory/index.ts";
import { blackPicture } from "./memory/pictures.ts";

/**
 * Begins at x = 1920. Both shells must report exactly these bounds for their second screen.
 */
const secondScreen = { x: 1920, y: 0, width: 1280, height: 720 };

/**
 * Gives the same shape as `realBrowser`, a platform and an `end`, so that one suite can run on
 * either; here nothing has to be shut down.
 */
async function inMemory() {
  const platform = memoryPlatform();
  platform.screens.others.push({
    id: 2,
    bounds: secondScreen,
    workArea: secondScreen,
    scaleFactor: 1,
  });
  return { platform, end: async () => {} };
}

/** Three by two. */
const pictures = {
  JPEG: "/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAMCAgICAgMCAgIDAwMDBAYEBAQEBAgGBgUGCQgKCgkICQkKDA8MCgsOCwkJDRENDg8QEBEQCgwSExIQEw8QEBD/wAALCAACAAMBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAACf/EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAD8AKp//2Q==",
  GIF: "R0lGODlhAwACAPAAAAAAAAAAACH5BAAAAAAALAAAAAADAAIAAAIChF8AOw==",
  BMP: "Qk1OAAAAAAAAADYAAAAoAAAAAwAAAAIAAAABABgAAAAAABgAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA",
  WebP: "UklGRhoAAABXRUJQVlA4TA4AAAAvAkAAAAcQEf0PRET/Aw==",
};

/**
 * Each call makes a directory of its own, so files never overwrite each other. The name has no
 * extension, so it tells nothing about the kind of picture, and its letters go beyond ASCII.
 */
function saved(bytes: Uint8Array | string): string {
  const path = join(mkdtempSync(join(tmpdir(), "contract-")), "tệp");
  writeFileSync(path, bytes);
  return path;
}

describe.each([
  ["in memory", inMemory],
  ["on a browser", realBrowser],
])("the shell %s", (_, start) => {
  // Shared by all tests of one shell, so what a test leaves on the clipboard is still there for
  // the next.
  let platform: Platform;
  let end: () => Promise<void>;
  beforeAll(async () => {
    ({ platform, end } = await start());
    // This window stays open throughout, because clipboard, pictures and screens reject without
    // one.
    await open();
  });
  afterAll(() => end());

  // Waits until the page has loaded, so a listener added afterwards does not hear of this first
  // load.
  async function open(settings: Partial<WindowSettings> = {}): Promise<Window> {
    const window = platform.windows.create({ title: "Test", ...settings });
    await window.page.loadHtml("<p>text");
    return window;
  }

  // Passes undefined through, so a missing picture and one that cannot be decoded both compare as
  // undefined.
  async function sizeOf(source: Uint8Array | string | undefined) {
    const picture = source === undefined ? undefined : await platform.images.decode(source);
    return picture && [picture.width, picture.height];
  }

  test("the clipboard holds several forms of one thing, until another replaces them all", async () => {
    const { clipboard } = platform;
    const html = '<img src="data:," data-image-meta="ảnh">';
    await clipboard.write({ png: await blackPicture(3, 2).png(), html, text: "một" });
    expect((await clipboard.formats()).sort()).toEqual(["image/png", "text/html", "text/plain"]);
    expect([await clipboard.readText(), await sizeOf(await clipboard.readPng())]).toEqual([
      "một",
      [3, 2],
    ]);
    // Looks only for the attribute, which leaves a shell free to put markup around the HTML; the
    // accented letter shows that the encoding survives.
    expect(new TextDecoder().decode(await clipboard.readFormat("text/html"))).toContain(
      'data-image-meta="ảnh"',
    );

    // The byte 255 never occurs in UTF-8, so a shell that carried these bytes as text would fail
    // here.
    await clipboard.writeFormat("io.tavri.Slide", Uint8Array.of(49, 0, 255));
    expect(await clipboard.formats()).toEqual(["io.tavri.Slide"]);
    expect(await clipboard.readFormat("io.tavri.Slide")).toEqual(Uint8Array.of(49, 0, 255));
    // A missing text reads as an empty string, a missing picture as undefined.
    expect([await clipboard.readText(), await clipboard.readPng()]).toEqual(["", undefined]);

    await clipboard.writeFormat("io.tavri.Slide", Uint8Array.of(49), { text: "ba" });
    expect([await clipboard.readText(), await clipboard.readFormat("io.tavri.Slide")]).toEqual([
      "ba",
      Uint8Array.of(49),
    ]);

    await clipboard.write({ text: "hai" });
    expect(await clipboard.readFormat("io.tavri.Slide")).toBeUndefined();
  });

  test.each(Object.entries(pictures))(
    "a %s has its size, as bytes and as a file",
    async (_, base64) => {
      const bytes = Buffer.from(base64, "base64");
      expect(await sizeOf(bytes)).toEqual([3, 2]);
      expect(await sizeOf(saved(bytes))).toEqual([3, 2]);
    },
  );

  test("pictures keep their shape, and what is no picture gives none", async () => {
    const { images } = platform;
    const png = await blackPicture(400, 100).png();
    // Half the width halves the height too: 400 by 100 becomes 200 by 50.
    const half = await (await images.decode(png))?.resize(200);
    expect(await sizeOf(await half?.png())).toEqual([200, 50]);
    // The width decides: 400 has to shrink to 100, a quarter, which makes the height 25. The
    // larger box below leaves the picture at 400 by 100, since a thumbnail is not enlarged.
    expect(await sizeOf(await images.thumbnail(saved(png), 100, 100))).toEqual([100, 25]);
    expect(await sizeOf(await images.thumbnail(saved(png), 900, 900))).toEqual([400, 100]);
    // Plain text, a PNG cut off just after its eight-byte signature, and a path without a file:
    // each must give undefined, not a rejection.
    for (const path of [saved("text"), saved(png.slice(0, 12)), "/nowhere.png"]) {
      expect([await images.decode(path), await images.thumbnail(path, 9, 9)]).toEqual([
        undefined,
        undefined,
      ]);
    }
  });

  test("a rectangle belongs to the screen that holds most of it", async () => {
    const { screens } = platform;
    const [first, second] = await screens.all();
    expect([await screens.primary(), second?.bounds]).toEqual([first, secondScreen]);
    // The rectangle is 400 wide. At 1600 it has 320 left of the border at 1920 and 80 beyond it;
    // at 1800 it has 120 and 200, so the second screen wins. At 9000 it touches neither and falls
    // to the first.
    const at = (x: number) => screens.matching({ x, y: 0, width: 400, height: 300 });
    expect([await at(1600), await at(1800), await at(9000)]).toEqual([first, second, first]);
    expect((await screens.sources())[0]?.id).toMatch(/^screen/);
    expect(await screens.capture("window:gone", 100, 100)).toBeUndefined();
  });

  test("a window takes its children and its hidden pages with it", async () => {
    const parent = await open();
    const child = await open({ parent, show: false });
    child.show();
    expect(child.isMinimized()).toBe(false);
    const hidden = platform.pages.createHidden(parent);
    await hidden.loadHtml("<p>text");
    expect(platform.pages.windowOf(hidden)).toBe(parent);
    expect(Buffer.from(await hidden.printToPdf()).toString("latin1", 0, 4)).toBe("%PDF");
    // Only the parent is destroyed, and nothing is awaited before the check, so child and hidden
    // page must be gone by the time the call returns.
    parent.destroy();
    expect([child.isDestroyed(), hidden.isDestroyed()]).toEqual([true, true]);
  });

  test("a page has one of the shell's processes while it lives, and a restart is told", async () => {
    const window = await open();
    const { page } = window;
    const { processes } = await platform.app.metrics();
    expect(processes.map(({ pid }) => pid)).toContain(await page.processId());
    // Collects both signals in one list, so that their order is checked as well.
    const told: string[] = [];
    page.gone.on(({ reason }) => told.push(reason));
    page.loaded.on(() => told.push("loaded"));
    await page.restart();
    // Comes straight after the restart, so "loaded" must have been told by then. Destroying the
    // window must not add another entry to the list, and leaves the page without a process id.
    window.destroy();
    expect([told, await page.processId()]).toEqual([["crashed", "loaded"], undefined]);
  });
});
