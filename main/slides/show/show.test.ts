/*
 * Drives the channels for presenting, exporting and printing on a platform held in memory. Tabs
 * ask and tell as pages would, and the tests then look at the windows, at what the pages heard and
 * at the files on disk. Each test gets a new host with one display; `present` adds the second
 * display and the audience's window where a test needs them.
 */
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { MemoryPage, type MemoryView, type MemoryWindow } from "../../../platform/memory/index.ts";
import { slidesModule } from "../index.ts";
import { addText, fitWidthPx, startHost, type Tab, type TestHost } from "../testing.ts";
import { createSlidesTabView, uncoverBackground } from "../views.ts";
import { fillDisplay } from "./fill-display.ts";
import { buildPrintHtml } from "./print-page.ts";

let host: TestHost;
beforeEach(() => {
  host = startHost();
});

/**
 * Its left edge at 1920 is how the tests below recognise the display on which a window stands.
 */
const second = { x: 1920, y: 0, width: 1280, height: 720 };
/**
 * Has to come before the show starts: a running one does not look for displays again.
 */
const connectDisplay = () =>
  host.platform.screens.others.push({ id: 2, bounds: second, workArea: second, scaleFactor: 1 });
/**
 * Only the first four bytes of a PNG, which is enough for the check that `export-images` makes.
 */
const pictures = (count: number) => ({
  pngsBase64: Array(count).fill(btoa("\x89PNG")),
  widthPx: 1280,
  heightPx: 720,
});

async function present() {
  connectDisplay();
  const speaker = await host.open();
  expect(await speaker.ask("presenter-start")).toEqual({ audience: true });
  const window = host.platform.windows.all()[1] as MemoryWindow;
  // The audience's window is placed and fills its display only on this event, so without it the
  // tests would see a window that is not yet full.
  window.readyToShow.emit();
  return { speaker, window, audience: host.drive(window.page) };
}

test("with one display there is no audience until the show starts anew", async () => {
  const speaker = await host.open();
  expect(await speaker.ask("presenter-start")).toEqual({ audience: false });
  connectDisplay();
  // The show that is already running is kept as it is, without an audience, so there is nothing to
  // swap either. Only after `presenter-end` does a start look for displays anew.
  expect([await speaker.ask("presenter-start"), await speaker.ask("presenter-swap")]).toEqual([
    { audience: false },
    false,
  ]);
  await speaker.ask("presenter-end");
  expect(await speaker.ask("presenter-start")).toEqual({ audience: true });
});

test("the audience sees the speaker's deck, state and ink, and its keys reach the speaker", async () => {
  const { speaker, window, audience } = await present();
  expect([window.bounds(), window.isFullScreen(), window.page.loads[0]?.options.query]).toEqual([
    second,
    true,
    { mode: "audience", language: "en" },
  ]);
  speaker.tell("presenter-sync", 1);
  // The last state is 0 on purpose: an audience page that asks later must get it, and not null as
  // if there were none.
  speaker.tell("presenter-sync", 0);
  speaker.tell("presenter-ink", "stroke");
  audience.tell("audience-nav", "next");
  expect(await audience.ask("audience-ready")).toBe(0);
  expect([
    await audience.heard("show-sync"),
    await audience.heard("show-ink"),
    await speaker.heard("audience-nav"),
  ]).toEqual([[1, 0], ["stroke"], ["next"]]);
  await audience.ask("consume-pending-open", 1920);
  await addText(speaker, "a");
  expect(await audience.heard("deck-changed")).toMatchObject([
    { slides: [{ widthPx: fitWidthPx, nodes: [{}] }] },
  ]);

  host.platform.dialogs.presses.push(2);
  expect(await slidesModule.confirmClose(speaker.page, undefined)).toBe(false);
  // The page's end is what `whenShowIsLost` listens for; it ends the session, which destroys the
  // audience's window.
  speaker.page.close();
  expect(window.isDestroyed()).toBe(true);
});

test("the two windows change displays, and back", async () => {
  const { speaker, window } = await present();
  const places = () => [
    window.bounds().x,
    window.isFullScreen(),
    host.window.bounds().x,
    host.window.isFullScreen(),
  ];
  await speaker.ask("presenter-swap");
  // The audience goes on filling its new display, while the speaker's window, which was not full
  // before, is only moved.
  expect(places()).toEqual([0, true, 1920, false]);
  await speaker.ask("presenter-swap");
  expect(places()).toEqual([1920, true, 0, false]);
  // A closed window is forgotten by the show, so the swap finds no audience and answers false.
  window.close();
  expect(await speaker.ask("presenter-swap")).toBe(false);
});

// The first case needs two calls, because ending the presentation does not give back the screen.
// In the other two the page says nothing, and its own events have to do both.
test.each([
  [
    "it ends",
    (speaker: Tab) =>
      speaker.ask("presenter-end").then(() => speaker.ask("show-fullscreen", false)),
  ],
  ["its page loads anew", (speaker: Tab) => speaker.page.restart()],
  ["its tab closes", (speaker: Tab) => speaker.page.close()],
])("a show keeps the whole screen through a swap, and gives all back when %s", async (_, end) => {
  const { speaker, window } = await present();
  await speaker.ask("show-fullscreen", true);
  await speaker.ask("presenter-swap");
  // The window has to leave the full screen to be moved, and must fill the other display
  // afterwards.
  expect([host.window.bounds().x, host.window.isFullScreen()]).toEqual([1920, true]);
  await end(speaker);
  // Polled, since the screen is given back 150 ms after the page asks for it. One pair of messages
  // shows that the swap in between did not bring the bars back.
  await expect.poll(() => host.told).toEqual(["bars hidden", "bars shown"]);
  expect([host.window.isFullScreen(), window.isDestroyed()]).toEqual([false, true]);
});

test("pictures are numbered into the chosen folder, and nowhere else", async () => {
  const tab = host.tab();
  // Writing `keep` creates the folder; the file also shows below that nothing was added or
  // removed.
  const dir = dirname(host.file("out/keep", ""));
  const save = (count: number, baseName: string, to = dir) =>
    tab.ask("export-images", { ...pictures(count), dir: to, baseName });
  // One name would lead to the folder above, the other folder does not exist. Both fail before a
  // file is written.
  expect([await save(1, "../up"), await save(1, "a", join(dir, "missing"))]).toMatchObject([
    { ok: false },
    { ok: false },
  ]);
  expect([readdirSync(dirname(dir)), readdirSync(dir)]).toEqual([["out"], ["keep"]]);
  expect(await save(2, "a")).toEqual({
    ok: true,
    paths: [join(dir, "a-01.png"), join(dir, "a-02.png")],
  });
  // A hundred pictures need a third digit.
  await save(100, "b");
  expect(readdirSync(dir)).toContain("b-001.png");
  // Of an export that was given up, and of the next.
  for (const index of [0, 1, 2, 0, 1]) await tab.ask("export-slide", btoa("\x89PNG"), index);
  // A request without pictures takes those sent ahead. The second index 0 threw away the three
  // before it, so two files come out and not five.
  expect(await save(0, "c")).toMatchObject({
    paths: [join(dir, "c-01.png"), join(dir, "c-02.png")],
  });
});

test("an export writes pictures and PDFs alone, under names that say so", async () => {
  const tab = host.tab();
  const filePath = host.file(".bashrc", "mine");
  // Proper base64, but of a script: only a look at the decoded bytes can tell.
  const script = { pngsBase64: [btoa("#!/bin/sh")], dir: dirname(filePath), baseName: "a" };
  expect([
    await tab.ask("export-pdf", { ...pictures(1), filePath }),
    await tab.ask("export-images", script),
  ]).toMatchObject([{ ok: false }, { ok: false }]);
  // The file without a PDF's ending keeps its content, and no picture was put beside it.
  expect([readFileSync(filePath, "utf8"), readdirSync(script.dir)]).toEqual(["mine", [".bashrc"]]);
  // The name chosen in the dialog has no ending; the path that comes back has one.
  host.platform.dialogs.choices.push(join(script.dir, "a"));
  expect(await tab.ask("pick-export-pdf-path", "a.pdf")).toBe(join(script.dir, "a.pdf"));
});

test.each([
  ["full", undefined, 7, "13.333in 7.5in"],
  ["notes", "landscape", 7, "11.69in 8.27in"],
  ["handout2", "portrait", 4, "8.27in 11.69in"],
  ["handout3", undefined, 3, "8.27in 11.69in"],
  ["handout6", undefined, 2, "8.27in 11.69in"],
] as const)("seven slides as %s", (layout, orientation, pages, paper) => {
  // One note for seven slides: the other six have to do without, and layouts other than `notes`
  // must not print it.
  const html = buildPrintHtml({ ...pictures(7), layout, orientation, notes: ["<b>a</b>"] });
  // Splitting at a text gives one piece more than it occurs, hence the 1 taken off.
  expect([html.split(`class="page"`).length - 1, html.split("<img").length - 1]).toEqual([
    pages,
    7,
  ]);
  expect(html).toContain(`size: ${paper}`);
  expect(html.includes("&lt;b&gt;a")).toBe(layout === "notes");
});

test("printing tells a cancelled dialog from a failure, takes no markup for a picture, and leaves no page", async () => {
  const tab = host.tab();
  // Compared at the end, to show that the hidden page is closed after a cancelled print and after
  // a failed one.
  const before = host.platform.pages.all().length;
  const replies = [];
  // The first is the very text that `slides:print` takes for a cancelled dialog; any other reason
  // is passed on as an error.
  for (const reason of ["Print job canceled", "No printer"]) {
    vi.spyOn(MemoryPage.prototype, "print").mockResolvedValueOnce({ ok: false, reason });
    replies.push(await tab.ask("print", pictures(1)));
  }
  // The quote and the brackets are no base64, so the request fails while its HTML is built.
  replies.push(await tab.ask("print", { ...pictures(1), pngsBase64: [`"><script>`] }));
  expect(replies).toEqual([
    { ok: false },
    { ok: false, error: "No printer" },
    { ok: false, error: expect.stringContaining("damaged") },
  ]);
  expect(host.platform.pages.all()).toHaveLength(before);
});

test("on macOS a show stays in the space of its window, and no view is black before its page draws", () => {
  const { window } = host;
  const state = () => [window.isFullScreen(), window.isSimpleFullScreen()];
  // A window in simple full screen counts as full in both ways, so it has no space of its own, and
  // turning it off goes the simple way too.
  const seen = [true, false].map(on => {
    fillDisplay(window, on, { system: "darwin" });
    return state();
  });
  // Now the window has a space of its own, and `fillDisplay` has to leave it by the ordinary full
  // screen.
  window.setFullScreen(true);
  fillDisplay(window, false, { system: "darwin" });
  expect([...seen, state()]).toEqual([
    [true, true],
    [false, false],
    [false, false],
  ]);

  // White until the page is uncovered, then fully transparent.
  const view = createSlidesTabView(undefined, "darwin") as MemoryView;
  const colours = [view.background];
  uncoverBackground(view.page);
  colours.push(view.background);
  expect(colours).toEqual(["#ffffff", "#00000000"]);
});
