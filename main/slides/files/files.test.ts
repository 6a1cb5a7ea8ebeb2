/*
 * Drives the opening, autosaving, saving and closing of decks through the channels, as a page
 * would, on a host made anew for each test. Answers to dialogs are queued before they are asked
 * for: presses are buttons of message boxes, choices are picked paths, and an undefined choice
 * cancels. Autosave is run by hand instead of by its timer, so a test decides when a tick happens.
 * Results are read from the files on disk, from what the tab shows and from what the host was
 * told.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { membersOf } from "../../../bridge/define.ts";
import { hostMembers } from "../../../bridge/slides.ts";
import { writeZip } from "../../common/archive/zip.ts";
import { isOpenDraft } from "../../common/documents/index.ts";
import { encryptOfficeFile } from "../../common/office-crypto/index.ts";
import { deckOf, shape } from "../../deck/testing/edited-deck.ts";
import { serializeDeck } from "../../deck/writers/index.ts";
import { slidesModule } from "../index.ts";
import {
  addText,
  fitWidthPx,
  startHost,
  type Tab,
  type TestHost,
  wordsSaved,
  wordsShown,
} from "../testing.ts";
import { autosaveCopies, runAutosave } from "./autosave.ts";
import { uniqueDeckPath } from "./names.ts";

let host: TestHost;
beforeEach(() => {
  host = startHost();
});

/**
 * One slide with one shape, whose words are "a"; the tests tell later work by the words added
 * after it.
 */
const lesson = () => deckOf(shape(2));
const close = (tab: Tab) => slidesModule.confirmClose(tab.page, undefined);
const questions = () => host.platform.dialogs.shown.map(box => box.message);
/**
 * The default folder may not exist before something is written there, and reading it would then
 * throw.
 */
const drafts = () => (existsSync(host.defaultFolder) ? readdirSync(host.defaultFolder) : []);

test("every channel is answered, also for a page without a deck", async () => {
  const { page } = host.tab();
  const requests = membersOf(hostMembers).filter(({ kind }) => kind === "request");
  // One cancelled choice for each request, so that no picker waits for an answer or gives a deck
  // to the page.
  host.platform.dialogs.choices.push(...requests.map(() => undefined));
  // A new blank deck is left out, as it would give the page a deck. An answer becomes "" and a
  // refusal its error text, so a failing check shows what was thrown and on which channel.
  for (const { channel } of requests.filter(one => one.channel !== "slides:new-blank"))
    expect(
      await host.platform.channels
        .ask(page, channel, channel.includes("pick") ? "" : {})
        .then(() => "", String),
      channel,
    ).toBe("");
  expect(await host.drive(page).ask("save")).toEqual({ ok: false, error: "no file open" });
});

test("a file opens by dialog and becomes the tab's and the newest recent one", async () => {
  const { path } = await host.open(lesson());
  // The same bytes under an old ending: the file opens all the same, so its content decides and
  // not its name.
  const other = host.file("other.ppt", readFileSync(path));
  const tab = host.tab();
  // This tab was made without a file, so nothing waits to be opened.
  expect(await tab.ask("consume-pending-open", fitWidthPx)).toBeNull();
  host.platform.dialogs.choices.push(other);
  expect(await tab.ask("open", 640)).toMatchObject({ path: other, slides: [{ widthPx: 640 }] });
  expect(host.told).toEqual([`now ${path}`, `now ${other}`]);
  expect(await tab.ask("recent")).toEqual([other, path]);
  // A recent file that is gone from the disk drops out of the list.
  rmSync(path);
  expect(await tab.ask("recent")).toEqual([other]);
});

test.each([
  ["Cannot open legacy .ppt", async () => Buffer.from("d0cf11e0a1b11ae1".padEnd(1024, "0"), "hex")],
  [
    "Cannot open password-protected file",
    async () => encryptOfficeFile(await serializeDeck(lesson()), "x"),
  ],
])("%s", async (notice, make) => {
  host.platform.dialogs.presses.push(0);
  // The file is refused with exactly one notice and leaves the tab without slides.
  expect((await host.open(host.file("a.pptx", await make()))).slides).toEqual([]);
  expect(questions()).toEqual([notice]);
});

/**
 * Puts the XML before the first paragraph of the slide only, as replace with a string changes one
 * match. Each call makes its own deck, so changing the entries touches no other test.
 */
const withSlide = (xml: string) => {
  const parts = lesson().archive.entries;
  const path = "ppt/slides/slide1.xml";
  const slide = Buffer.from(parts.get(path) ?? []).toString();
  return writeZip(parts.set(path, Buffer.from(slide.replace("<a:p>", `${xml}<a:p>`))), () => true);
};

/** Its slide begins like a picture's bytes, and is not called XML. */
const withDisguisedSlide = () => {
  const parts = [...lesson().archive.entries].map(([path, bytes]) => {
    // The name changes inside all parts too, so that what refers to the slide still finds it. Only
    // the slide itself gets the 64 characters in front; its relations, whose path ends otherwise,
    // are just renamed.
    const text = Buffer.from(bytes).toString().replaceAll("slide1.xml", "slide1.bin");
    const mask = path.endsWith("slide1.xml") ? "\x01<p:spTree></p:spTree>".padEnd(64) : "";
    return [path.replace("slide1.xml", "slide1.bin"), Buffer.from(mask + text)] as const;
  });
  return writeZip(new Map(parts), () => true);
};

// The last two rows are small as archives but large when unpacked: 4,000,000 times 6 characters
// make 24 million, and 10,000,000 times 4 make 40 million.
test.each([
  ["hides a slide from its trial", withDisguisedSlide],
  ["is no archive", async () => Buffer.from("PK")],
  ["has millions of paragraphs", () => withSlide("<a:p/>".repeat(4_000_000))],
  [
    "has a text without end",
    () => withSlide(`<a:p><a:r><a:t>${"a b ".repeat(10_000_000)}</a:t></a:r></a:p>`),
  ],
])(
  "a file that %s fails to open, holds nothing up and leaves the view its deck",
  async (_, make) => {
    const tab = await host.open(lesson());
    const path = host.file("bad.pptx", await make());
    const before = process.threadCpuUsage();
    await expect(tab.ask("open-path", path, fitWidthPx)).rejects.toThrow();
    // The usage is in microseconds, so this allows one second. It counts the processor time of
    // this thread alone: waiting, or work done on another thread, does not add to it.
    expect(process.threadCpuUsage(before).user / 1000).toBeLessThan(1000);
    expect(wordsShown(tab)).toEqual([["a"]]);
  },
  120_000,
);

test("views that open one file at the same moment share it, and one that replaces a crashed view has its work", async () => {
  const path = host.file("a.pptx", await serializeDeck(lesson()));
  // The second path is the same file spelled with "./". It is put together by hand because join
  // would remove that part.
  const [one, other] = await Promise.all([host.open(path), host.open(`${dirname(path)}/./a.pptx`)]);
  await addText(one, "b");
  expect((await other.heard("deck-changed")).at(-1)?.slides[0]?.nodes).toHaveLength(2);
  other.page.close();
  // The new tab is there before the last old page closes. A session ends when no view shows it,
  // and the added shape would then have to come from a copy.
  const rebuilt = host.tab(path);
  one.page.close();
  expect((await rebuilt.ask("consume-pending-open", 640))?.slides[0]?.nodes).toHaveLength(2);
});

// The columns are whether the file is damaged, the button pressed and the words then shown. Button
// 0 restores the copy and button 1 discards it.
test.each([
  ["restored", false, 0, ["a", "b"]],
  ["discarded", false, 1, ["a"]],
  ["restored in the place of a damaged file", true, 0, ["a", "b"]],
])("an autosaved copy that is %s", async (_, isDamaged, press, words) => {
  const crashed = await host.open(lesson());
  await addText(crashed, "b");
  await runAutosave();
  crashed.page.close();
  const copy = autosaveCopies.pathFor(crashed.path);
  if (isDamaged) writeFileSync(crashed.path, "damaged");
  host.platform.dialogs.presses.push(press);
  const tab = await host.open(crashed.path);
  expect(wordsShown(tab)).toEqual([words]);
  // Restored work is still unsaved, so the deck is dirty and the copy stays. Discarded work leaves
  // neither.
  expect([await tab.ask("is-dirty"), existsSync(copy)]).toEqual([
    words.length > 1,
    words.length > 1,
  ]);
});

test("untitled decks get a draft each, which goes with a save and stays when another deck takes the view", async () => {
  const [one, other] = [await host.open(), await host.open()];
  await addText(one, "one");
  await addText(other, "other");
  await runAutosave();
  await addText(one, "more");
  // The second run writes the first deck's draft again instead of adding one, so there are still
  // two.
  await runAutosave();
  expect(drafts()).toHaveLength(2);
  await one.ask("save");
  await other.ask("new-blank", fitWidthPx);
  await addText(other, "next");
  await runAutosave();
  const kept = await Promise.all(drafts().map(name => wordsSaved(join(host.defaultFolder, name))));
  // The save put "one,more" in the default folder as a file of its own, the draft "other" stayed
  // when its view took a new deck, and "next" is the draft of that one. They are sorted because
  // the order of a folder's names is not fixed.
  expect(kept.map(String).sort()).toEqual(["next", "one,more", "other"]);
});

test("the work of a page that crashes is kept at once", async () => {
  const tab = await host.open();
  await addText(tab, "a");
  tab.page.gone.emit({ reason: "crashed", exitCode: 0 });
  // No autosave is run here: the crash itself must cause the draft. Its path is read from the line
  // that the host was told, which may take a while to come.
  const draft = await vi.waitUntil(() => host.told.at(-1)?.replace("draft ", ""), 10_000);
  expect([await wordsSaved(draft), isOpenDraft(draft)]).toEqual([[["a"]], true]);
  tab.page.close();
  // The draft counts as open only as long as the page has its session.
  await expect.poll(() => isOpenDraft(draft)).toBe(false);
});

test("work is kept while the master view is open", async () => {
  const tab = await host.open(lesson());
  await addText(tab, "b");
  await tab.ask("master-enter", fitWidthPx);
  await runAutosave();
  expect(await wordsSaved(autosaveCopies.pathFor(tab.path))).toEqual([["a", "b"]]);
});

test("after a failure autosave leaves a deck alone for ten ticks", async () => {
  const tab = await host.open(lesson());
  const copy = autosaveCopies.pathFor(tab.path);
  // A file where the folder of the copies should be makes the next autosave fail.
  writeFileSync(dirname(copy), "in the way");
  await addText(tab, "b");
  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  await runAutosave();
  rmSync(dirname(copy));
  // The failure sets ten ticks to skip, and each of these runs only counts one down. The folder is
  // free again by now, so a missing copy shows that nothing was tried; the eleventh run writes it.
  for (let tick = 0; tick < 10; tick++) await runAutosave();
  expect(existsSync(copy)).toBe(false);
  await runAutosave();
  expect(await wordsSaved(copy)).toEqual([["a", "b"]]);
});

test("a save leaves the deck clean, but not with an edit made meanwhile, nor after undo", async () => {
  const tab = await host.open(lesson());
  await addText(tab, "b");
  await runAutosave();
  const saving = tab.ask("save");
  // The temporary file shows that the save is already writing, so the next edit comes too late for
  // it.
  while (!readdirSync(dirname(tab.path)).some(name => name.endsWith(".tmp")))
    await new Promise(setImmediate);
  await addText(tab, "late");
  expect(await saving).toMatchObject({ ok: true, path: tab.path });
  expect(await wordsSaved(tab.path)).toEqual([["a", "b"]]);
  expect(await tab.ask("is-dirty")).toBe(true);
  const copy = autosaveCopies.pathFor(tab.path);
  // The finished save starts a new copy by itself because "late" is in no file yet. No tick is run
  // here, and nothing waits for that copy, so the test has to look repeatedly.
  await expect.poll(() => existsSync(copy) && wordsSaved(copy)).toEqual([["a", "b", "late"]]);
  await tab.ask("save");
  expect([await tab.ask("is-dirty"), existsSync(copy)]).toEqual([false, false]);
  expect(host.told.filter(line => line === `saved ${tab.path}`)).toHaveLength(2);
  // Undo after a save makes the deck differ from its file again.
  await tab.ask("undo");
  expect(await tab.ask("is-dirty")).toBe(true);
});

test("in a room the file changes with everybody's saves, and nobody is asked", async () => {
  const tab = await host.open(lesson());
  await addText(tab, "b");
  host.platform.channels.tell(tab.page, "cowork:trang-thai", true);
  // The file on disk is now not the one that was opened, yet the save goes through and puts the
  // deck's words in its place.
  writeFileSync(tab.path, "a colleague's save");
  expect(await tab.ask("save")).toMatchObject({ ok: true });
  expect(await wordsSaved(tab.path)).toEqual([["a", "b"]]);
});

test("a first save goes to Drive, once however often it is asked for", async () => {
  host = startHost({ hasDrive: true });
  const tab = await host.open();
  await addText(tab, "a");
  const path = join(
    host.platform.app.folder("userData"),
    "drive-cache/e1/Untitled Presentation.pptx",
  );
  // Both requests are made before either is answered, and must end at one and the same file.
  expect(await Promise.all([tab.ask("save"), tab.ask("save")])).toMatchObject([{ path }, { path }]);
  expect([await wordsSaved(path), drafts(), await tab.ask("is-untitled", path)]).toEqual([
    [["a"]],
    [],
    true,
  ]);
});

test("saving elsewhere moves all views; a failure leaves the deck where it was, and dirty", async () => {
  const tab = await host.open(lesson());
  const other = await host.open(tab.path);
  await addText(tab, "b");
  // The first name leads out of the folder and is refused; the second fails because this host has
  // no Drive.
  const failures = [
    await tab.ask("save-toi", "../x.pptx", { loai: "may", may: "desktop" }),
    await tab.ask("save-toi", "x.pptx", { loai: "drive", thuMucId: null }),
  ];
  expect(failures).toMatchObject([
    { error: "Tên hoặc vị trí không hợp lệ" },
    { error: "Drive is away" },
  ]);
  // The first choice cancels without an error. The second is a path below a file, where nothing
  // can be written, so it comes back with one.
  host.platform.dialogs.choices.push(undefined, join(tab.path, "below a file.pptx"));
  expect(await tab.ask("save-as")).toEqual({ ok: false });
  expect(await tab.ask("save-as")).toMatchObject({ ok: false, error: expect.any(String) });
  expect([tab.session().path, await tab.ask("is-dirty")]).toEqual([tab.path, true]);

  const path = join(dirname(tab.path), "deck-2.pptx");
  expect(await tab.ask("save-toi", "deck.pptx", { loai: "may", may: "desktop" })).toMatchObject({
    path,
  });
  expect(await other.heard("renamed")).toEqual([path]);
  // The old file keeps what it had when the deck moved; only the new one has the added words.
  expect([await wordsSaved(tab.path), await wordsSaved(path)]).toEqual([[["a"]], [["a", "b"]]]);
});

// The columns are whether the page saves by itself, the buttons pressed, the page's answers to
// requests to save, whether the tab closes and whether the copy stays. Button 0 saves, 1 discards
// and 2 cancels. In the last row the page's own save fails, so the question comes after all and is
// cancelled.
test.each([
  ["Cancel", false, [2], [], false, true],
  ["Don't Save", false, [1], [], true, false],
  ["Save", false, [0], [true], true, true],
  ["a save that fails", false, [0], [false], false, true],
  ["a page that saves by itself", true, [], [true], true, true],
  ["one that fails to", true, [2], [false], false, true],
])(
  "closing with unsaved work: %s",
  async (_, savesByItself, presses, results, closes, keepsCopy) => {
    const tab = await host.open(lesson());
    expect(await close(tab)).toBe(true);
    tab.tell("autosave-pref", savesByItself);
    await addText(tab, "b");
    await runAutosave();
    host.platform.dialogs.presses.push(...presses);
    const closing = close(tab);
    for (const result of results) {
      expect(await tab.heard("close-save-request")).toHaveLength(1);
      tab.tell("close-save-result", result);
    }
    expect(await closing).toBe(closes);
    // After "Don't Save" this run must not bring the copy back. After "Save" the copy stays, since
    // the page here only reports success and no file is written.
    await runAutosave();
    expect(existsSync(autosaveCopies.pathFor(tab.path))).toBe(keepsCopy);
  },
);

test("of two views that close together, the last one asks", async () => {
  const one = await host.open(lesson());
  const other = await host.open(one.path);
  await addText(one, "b");
  host.platform.dialogs.presses.push(2);
  // The first view closes without a question because another still shows the deck. It is marked as
  // leaving, so the second cannot rely on it and asks, and that question is cancelled.
  expect([await close(one), await close(other)]).toEqual([true, false]);
  expect(questions()).toEqual(["This presentation has unsaved changes."]);
});

// Characters that cannot stand in a file's name and dots at the end are dropped, the rest is cut
// to 40 characters, and a name in use gets a number. When nothing is left, the name is the
// untitled one with eight and six digits.
test.each([
  ["../Bài: 1?. ", /^Bài 1\.pptx$/],
  ["x".repeat(50), /^x{40}\.pptx$/],
  ["taken", /^taken-2\.pptx$/],
  ["..*", /^Untitled Presentation-\d{8}-\d{6}\.pptx$/],
])("the title %j gives a file's name", async (title, name) => {
  const folder = dirname(host.file("taken.pptx", ""));
  expect(basename(await uniqueDeckPath(folder, title))).toMatch(name);
});

test("a page that hangs is recorded, asks once, and has its work after a forced reload", async () => {
  const tab = await host.open();
  await addText(tab, "a");
  await tab.ask("master-enter", fitWidthPx);
  // The page hangs with the master open and a history batch begun, so the reload has to end both:
  // the undo below must take back "c" alone, and not "b" with it.
  await tab.ask("history-batch-begin");
  const userData = host.platform.app.folder("userData");
  mkdirSync(userData, { recursive: true });
  const answer = Promise.withResolvers<number>();
  // The question stays open until the promise is settled, so the second hang falls into the time
  // when the first is still being asked about.
  host.platform.dialogs.presses.push(() => answer.promise);
  const records = () => readdirSync(userData).filter(name => name.startsWith("freeze-diagnostics"));
  for (const count of [1, 2]) {
    tab.page.unresponsive.emit();
    // Each hang writes a record of its own, although only one question is shown.
    await expect.poll(() => records()).toHaveLength(count);
  }
  // The listener is set before the answer, as the reload could otherwise be over before anyone
  // listens.
  const reloaded = new Promise(resolve => tab.page.loaded.once(resolve));
  answer.resolve(1);
  await reloaded;
  expect(questions()).toEqual(["Page Unresponsive"]);
  expect(JSON.parse(readFileSync(join(userData, records()[0] ?? ""), "utf8"))).toMatchObject({
    sessionPath: "",
    dirty: true,
  });
  expect((await tab.ask("consume-pending-open", 640))?.slides[0]?.nodes).toHaveLength(1);
  await addText(tab, "b");
  await addText(tab, "c");
  await tab.ask("undo");
  expect(wordsShown(tab)).toEqual([["a", "b"]]);
});

test("the question about a page that hangs goes when that answers again", async () => {
  const { page } = await host.open();
  for (const count of [1, 2]) {
    // The promise never settles, so only the page's answering again can end the question. If it
    // stayed, the second hang would not ask and the count would remain at 1.
    host.platform.dialogs.presses.push(() => new Promise(() => {}));
    page.unresponsive.emit();
    await expect.poll(questions).toHaveLength(count);
    page.responsive.emit();
    await new Promise(setImmediate);
  }
});
