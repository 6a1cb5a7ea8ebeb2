/*
 * Exercises the Markdown module as its pages and the program around it would: through channels,
 * dialogs, the picture scheme and real files under the platform's folders. Before a test runs, a
 * fresh in-memory platform is put in place and the module is configured, registered and given a
 * Drive. Tests queue dialog answers first, then ask over a view's page, and compare the reply with
 * the files on disk and with the `told` log. The last test calls the conversion functions
 * directly, with a clock of its own.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { beforeEach, expect, test, vi } from "vitest";
import type { MarkdownSaveResult } from "../../bridge/records/markdown.ts";
import { usePlatform } from "../../platform/current.ts";
import {
  type MemoryPlatform,
  type MemoryView,
  memoryPlatform,
} from "../../platform/memory/index.ts";
import type { DriveBridge } from "../common/drive-bridge.ts";
import { setLanguage } from "../common/translator.ts";
import {
  createConversionSession,
  sweepConversionSessions,
  writeConversionOutput,
} from "./conversions.ts";
import { markdownModule } from "./index.ts";

let platform: MemoryPlatform;
/**
 * What the module reported through its hooks and what the Drive helper uploaded, in order. Tests
 * compare the whole list or count from its end, so an extra push changes their results.
 */
let told: string[];
let documents: string;
/**
 * The bytes of a UTF-8 word, not of a picture, so a test can read a copied file back as text and
 * compare it with "ảnh".
 */
const png = Buffer.from("ảnh").toString("base64");

// The platform comes first because `configure` already declares a scheme on it. The language
// decides the name of an unnamed document: the tests expect "Không tên.md".
beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  setLanguage("vi");
  told = [];
  documents = join(platform.app.folder("documents"), "Dunmo");
  markdownModule.configure(
    { file: "/markdown/index.html" },
    {
      fileChanged: (_, path) => told.push(`now ${path}`),
      saved: (_, path) => told.push(`saved ${path}`),
      // `push` returns the new length, which is at least 1 here, so the hook logs the path and
      // answers true in one expression.
      openFile: async path => told.push(`open ${path}`) > 0,
      presenting: () => {},
    },
  );
  markdownModule.register();
  // With this answer first saves land in the documents folder. Tests that want Drive set another
  // bridge before they save.
  markdownModule.setDriveBridge(drive({ san: async () => ({ san: false }) }));
});

/** A Drive that keeps its files below the per-user folder. */
function drive(changes: Partial<DriveBridge> = {}): DriveBridge {
  // The `changes` are spread last, so a test can replace one answer and keep the others.
  // `luuBytes` really writes the file, because tests read the document and its pictures at the
  // path it returns.
  return {
    san: async () => ({ san: true }),
    duyet: async () => ({ hang: [], duong: [] }),
    luuBytes: async ({ ten, bytes, chaId }) => {
      const path = join(platform.app.folder("userData"), "drive-cache", "e1", ten);
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, bytes);
      told.push(`uploaded ${ten} to ${chaId}`);
      return { ok: true, path, entity: "e1" };
    },
    dangKyMo: () => {},
    ...changes,
  };
}

const open = (path?: string) => markdownModule.createView(path) as MemoryView;
/**
 * Asks as the view's own page, since what a request may reach depends on the page that sends it.
 */
const ask = <T = unknown>(view: MemoryView, channel: string, ...args: unknown[]) =>
  platform.channels.ask<T>(view.page, `markdown:${channel}`, ...args);
const save = (view: MemoryView, text: string, more: object = {}) =>
  ask<MarkdownSaveResult & { path: string }>(view, "save", { text, ...more });
/**
 * The extension is sent in capitals on purpose of comparison: the names that come back end in
 * ".png".
 */
const paste = (view: MemoryView) => ask<string>(view, "save-image", { ext: "PNG", base64: png });

test("a new document names itself, keeps its pictures and saves in place", async () => {
  const view = open();
  // Without a saved document there is no folder to put a picture in, so pasting gives null.
  expect([await ask(view, "consume-pending"), await paste(view)]).toEqual([null, null]);
  const { path } = await save(view, "# Một", { suggestedName: "Kế hoạch: 9A?" });
  // The colon and the question mark each become an underscore, while spaces and accented letters
  // stay.
  expect(path).toBe(join(documents, "Kế hoạch_ 9A_.md"));
  // A first save tells of the new path before it tells of the save; the save in place further down
  // adds the second message alone.
  expect(told).toEqual([`now ${path}`, `saved ${path}`]);
  expect([await paste(view), await paste(view)]).toEqual([
    "assets/image.png",
    "assets/image-1.png",
  ]);
  expect(await save(view, "![](assets/image.png)")).toEqual({ ok: true, path });
  // The saved text names image.png, so the second pasted picture, image-1.png, is removed. The
  // hidden file beside it stays.
  expect(readdirSync(join(documents, "assets"))).toEqual([".dunmo-assets.json", "image.png"]);
  expect(told.slice(2)).toEqual([`saved ${path}`]);
  expect(await ask(view, "read-image", "./assets/image.png")).toEqual({
    base64: png,
    mime: "image/png",
  });
  expect(await ask(view, "read-file", path)).toBe("![](assets/image.png)");
  expect(await ask(view, "is-untitled", path)).toBe(true);
});

test("a picture comes back with the text that refers to it", async () => {
  const view = open();
  const { path } = await save(view, "");
  const text = `![](${await paste(view)})`;
  const picture = join(documents, "assets", "image.png");
  // Cut, saved, and pasted again.
  await save(view, "");
  expect(existsSync(picture)).toBe(false);
  // The name image.png stays taken although its file is gone, since an older text may still bring
  // that picture back.
  expect(await paste(view)).toBe("assets/image-1.png");
  // Cutting four characters removes "![](", which leaves "[xem](assets/image.png)": a plain link
  // brings the picture back too.
  await save(view, `[xem](${text.slice(4)}`);
  expect(readFileSync(picture, "utf8")).toBe("ảnh");

  // Left without saving, but another document kept the window open.
  await save(view, "");
  const address = `md-asset://${pathToFileURL(join(dirname(path), "assets/image.png")).pathname}`;
  // The save just above dropped the reference, yet the picture's address still answers.
  expect((await platform.schemes.get(address)).status).toBe(200);
  platform.channels.tell(view.page, "markdown:dirty-changed", true);
  // Button 1 leaves without saving. The view is used again afterwards, as when another document
  // refuses to close.
  platform.dialogs.presses.push(1);
  expect(await markdownModule.confirmClose(view.page, undefined)).toBe(true);
  expect(existsSync(picture)).toBe(false);
  await save(view, text);
  expect(existsSync(picture)).toBe(true);
});

test("a picked picture is copied beside the document", async () => {
  const view = open();
  await save(view, "");
  const picture = join(platform.app.folder("home"), "Ảnh lớp.PNG");
  mkdirSync(dirname(picture), { recursive: true });
  writeFileSync(picture, "ảnh");
  // One answer for each request below: a file, then undefined for a dialog that was cancelled.
  platform.dialogs.choices.push(picture, undefined);
  expect(await ask(view, "pick-image")).toBe("assets/Ảnh_lớp.png");
  expect(readFileSync(join(documents, "assets", "Ảnh_lớp.png"), "utf8")).toBe("ảnh");
  expect(await ask(view, "pick-image")).toBeNull();
});

test("the first save goes to Drive when it is ready, and leaves no second copy", async () => {
  markdownModule.setDriveBridge(drive());
  const { path } = await save(open(), "một");
  expect(path).toContain(join("drive-cache", "e1", "Không tên.md"));
  // `readdirSync` throws for a missing folder, so this also shows that the documents folder exists
  // and is empty.
  expect(readdirSync(documents)).toEqual([]);
});

test("a Drive that stays silent does not hold up the next save", async () => {
  markdownModule.setDriveBridge(drive({ luuBytes: () => new Promise(() => {}) }));
  const view = open();
  // Not awaited, because the upload never settles: the message below has to arrive while this save
  // is still waiting, and makes it fall back to a local file.
  const first = save(view, "một");
  platform.channels.tell(view.page, "markdown:save-waiting");
  expect(await first).toEqual({ ok: true, path: join(documents, "Không tên.md") });
});

test("pictures go along to a Drive folder and lie beside the local copy", async () => {
  const view = open();
  await save(view, "");
  const text = `![](${await paste(view)})`;
  const place = { mode: "saveAs", dich: { loai: "drive", thuMucId: "f1" }, tenLuu: "bài.md" };
  markdownModule.setDriveBridge(drive({ luuBytes: async () => ({ ok: false, error: "Hết chỗ" }) }));
  expect(await save(view, text, place)).toEqual({ ok: false, error: "Hết chỗ" });
  // A failed upload must leave the old document's picture where it was, or the text still open
  // would lose it.
  expect(readdirSync(join(documents, "assets"))).toContain("image.png");

  markdownModule.setDriveBridge(drive());
  const { path } = await save(view, text, place);
  expect(told).toContain("uploaded bài.md to f1");
  expect(readFileSync(join(dirname(path), "assets", "image.png"), "utf8")).toBe("ảnh");
  expect(readFileSync(path, "utf8")).toBe("![](assets/image.png)");
  // The old document never referred to the picture in a saved text.
  expect(readdirSync(join(documents, "assets"))).toEqual([".dunmo-assets.json"]);
  // Neither the failed upload nor the successful one leaves anything behind in the staging folder.
  expect(readdirSync(join(platform.app.folder("userData"), "drive-staging"))).toEqual([]);
});

test("saving elsewhere: by dialog, to a folder, or not at all", async () => {
  const view = open();
  const first = (await save(view, "")).path;
  const text = `![](${await paste(view)})`;
  // The first dialog is cancelled; the second names a file in a folder that does not exist yet.
  platform.dialogs.choices.push(undefined, join(documents, "khác", "b.md"));
  // Cancelling is no failure: the reply is ok, but has no path.
  expect(await save(view, text, { mode: "saveAs" })).toEqual({ ok: true, canceled: true });
  expect(await save(view, text, { mode: "saveAs" })).toEqual({
    ok: true,
    path: join(documents, "khác", "b.md"),
    imageRewrites: [{ from: "assets/image.png", to: "assets/image.png" }],
  });
  // The first path no longer counts as untitled once the document has been saved elsewhere.
  expect(await ask(view, "is-untitled", first)).toBe(false);
  const place = { dich: { loai: "may", may: "desktop" }, tenLuu: "b.md" };
  // The elements are awaited one after the other, so the second save finds b.md taken and becomes
  // b-2.md instead of writing over it.
  const names = [await save(view, text, place), await save(view, text, place)];
  const desktop = platform.app.folder("desktop");
  expect(names.map(({ path }) => path)).toEqual([join(desktop, "b.md"), join(desktop, "b-2.md")]);
  // A name that would climb out of the chosen folder is refused, not cut down to "b.md".
  expect(await save(view, text, { ...place, tenLuu: "../b.md" })).toEqual({
    ok: false,
    error: "markdown: no save target",
    code: "BAD_PLACE",
  });
});

test("a save elsewhere that fails leaves no copies of the pictures there", async () => {
  const view = open();
  await save(view, "");
  const text = `![](${await paste(view)})`;
  // A folder of that name is in the way.
  const other = join(documents, "khác");
  // A folder cannot be written as a file, so the save fails at the document itself, when pictures
  // may already have been copied.
  mkdirSync(join(other, "b.md"), { recursive: true });
  platform.dialogs.choices.push(join(other, "b.md"));
  expect(await save(view, text, { mode: "saveAs" })).toMatchObject({ ok: false });
  expect(
    readdirSync(other, { recursive: true }).filter(name => /\.png$/.test(String(name))),
  ).toEqual([]);
});

test("a file that another program has changed is written over only when the user says so", async () => {
  const view = open();
  const { path } = await save(view, "một");
  writeFileSync(path, "của người khác");
  // Taken in order: 1 declines and leaves the other program's text, 0 writes over it.
  platform.dialogs.presses.push(1, 0);
  expect(await save(view, "hai")).toEqual({ ok: true, canceled: true });
  expect(readFileSync(path, "utf8")).toBe("của người khác");
  expect(await save(view, "hai")).toEqual({ ok: true, path });
  // No third question: after the agreed overwrite, the file on disk is the one this view wrote.
  expect(await save(view, "ba")).toEqual({ ok: true, path });
  expect(platform.dialogs.shown).toHaveLength(2);
});

// A row without a text must be refused. In the fifth, 0xd0 opens a two-byte letter that 0x41
// cannot finish; in the last, a lone byte follows the UTF-16 mark.
test.each([
  ["UTF-8", Buffer.from("a\r\nĐ"), "a\r\nĐ"],
  ["UTF-8 with a mark", Buffer.from("\ufeffĐ"), "\ufeffĐ"],
  ["UTF-16", Buffer.from("\ufeffĐ", "utf16le"), "\ufeffĐ"],
  ["UTF-16, high byte first", Buffer.from("\ufeffĐ", "utf16le").swap16(), "\ufeffĐ"],
  ["no text", Buffer.from([0xd0, 0x41]), undefined],
  ["half a letter of UTF-16", Buffer.from([0xff, 0xfe, 0x10]), undefined],
])("a file in %s is saved as it was, or not opened", async (_, content, text) => {
  const path = join(platform.app.folder("home"), "cũ.md");
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
  const view = open(path);
  const reading = ask(view, "read-file", path);
  if (text === undefined) return expect(reading).rejects.toThrow("the file is not UTF-8 text");
  expect(await reading).toBe(text);
  // The page sends back plain text, so the byte order and the mark must be remembered from reading
  // for the bytes to match.
  await save(view, text);
  expect(readFileSync(path)).toEqual(content);
  // Reading is granted per view: a view opened without this path is refused, although another one
  // has it.
  await expect(ask(open(), "read-file", path)).rejects.toThrow("path not granted to this view");
});

// The columns are: unsaved changes, the button pressed, the page's answer to the save request, and
// whether the tab may close.
test.each([
  ["nothing to save", false, undefined, undefined, true],
  ["save, and it saves", true, 0, true, true],
  ["save, and it fails", true, 0, false, false],
  ["leave without saving", true, 1, undefined, true],
  ["stay", true, 2, undefined, false],
])("closing a tab: %s", async (_what, dirty, press, saves, closes) => {
  const view = open();
  await save(view, "");
  // The saved text does not name this picture, so what happens to it shows whether the unsaved
  // work was dropped.
  await paste(view);
  platform.channels.tell(view.page, "markdown:dirty-changed", dirty);
  if (press !== undefined) platform.dialogs.presses.push(press);
  const closing = markdownModule.confirmClose(view.page, undefined);
  if (saves !== undefined) {
    // The answer counts once the page has been asked, so the test waits for the request before
    // replying.
    await expect.poll(() => view.page.sent.at(-1)?.channel).toBe("markdown:close-save-request");
    platform.channels.tell(view.page, "markdown:close-save-result", saves);
  }
  expect(await closing).toBe(closes);
  const pictures = readdirSync(join(documents, "assets")).filter(name => name.endsWith(".png"));
  // Leaving without saving removes the picture; the other four cases keep it, even a failed save.
  expect(pictures).toHaveLength(press === 1 ? 0 : 1);
});

test("a tab whose page never answers, or is gone, stays unsaved", async () => {
  vi.useFakeTimers();
  // Two ways to get no answer: two minutes pass, or the page closes while the request is open.
  for (const end of [
    () => vi.advanceTimersByTimeAsync(120_000),
    (view: MemoryView) => view.page.close(),
  ]) {
    const view = open();
    platform.channels.tell(view.page, "markdown:dirty-changed", true);
    platform.dialogs.presses.push(0);
    const closing = markdownModule.confirmClose(view.page, undefined);
    // Moving the clock by nothing lets pending promises run, so the close is under way before the
    // page ends or time passes.
    await vi.advanceTimersByTimeAsync(0);
    await end(view);
    expect(await closing).toBe(false);
  }
  vi.useRealTimers();
});

test("pictures are served from the folder of the page's own document alone", async () => {
  const view = open();
  const { path } = await save(view, "");
  await paste(view);
  const status = async (file: string, page = view.page) =>
    (await platform.schemes.get(`md-asset://${file}`, page)).status;
  const folder = pathToFileURL(dirname(path)).pathname;
  expect(await status(`${folder}/assets/image.png`)).toBe(200);
  writeFileSync(join(dirname(path), "a #%41.png"), "");
  // The address must be decoded exactly once: "%2541" gives "%41", and a second pass would make it
  // "A" and miss the file.
  expect(await status(`${folder}/a%20%23%2541.png`)).toBe(200);
  expect(await status(`${folder}/assets/none.png`)).toBe(404);
  expect(await status(`${folder}/a.txt`)).toBe(404);
  // "%zz" is no valid escape, so the request is malformed rather than missing or forbidden.
  expect(await status("/%zz.png")).toBe(400);
  expect(await status(`${folder}/../outside.png`)).toBe(403);
  // The same file is refused to a page with another document, and below to its own page after
  // closing.
  expect(await status(`${folder}/assets/image.png`, open().page)).toBe(403);
  view.page.close();
  expect(await status(`${folder}/assets/image.png`)).toBe(403);
});

test("exports: DOCX and PDF where the user says, or DOCX straight into a tab", async () => {
  const view = open();
  const base64 = Buffer.from("docx").toString("base64");
  const [word, pdf] = [join(documents, "a.docx"), join(documents, "a.pdf")];
  // Three answers for the three exports that ask for a place; the last one cancels.
  platform.dialogs.choices.push(word, pdf, undefined);
  expect(await ask(view, "export-docx", { base64, suggestedName: "a/b" })).toEqual({
    ok: true,
    path: word,
  });
  expect(platform.dialogs.shown).toMatchObject([{ defaultPath: join(documents, "a_b.docx") }]);
  // A DOCX saved by dialog is not opened, unlike the PDF below.
  expect(told).toEqual([]);

  const html = "<!doctype html><p>một";
  expect(await ask(view, "export-pdf", { html })).toEqual({ ok: true, path: pdf });
  expect(readFileSync(pdf, "utf8")).toContain("%PDF");
  expect(told).toEqual([`open ${pdf}`]);
  const [print] = platform.pages.printed;
  // The meta tag goes behind the doctype, which has to stay first for the page to keep standards
  // mode.
  expect(print?.html).toMatch(/^<!doctype html><meta http-equiv/);
  expect(await ask(view, "export-pdf", { html })).toEqual({ ok: true, canceled: true });

  const opened = await ask<{ path: string }>(view, "export-docx", { base64, mode: "openInDocs" });
  expect(readFileSync(opened.path, "utf8")).toBe("docx");
  expect(told.at(-1)).toBe(`open ${opened.path}`);
});

test("conversion sessions go after a week, but never with a document somebody worked on", async () => {
  const root = join(platform.app.folder("userData"), "conversions");
  const week = 7 * 24 * 60 * 60_000;
  const now = 10 * week;
  // The limit is inclusive: exactly a week old goes, one millisecond younger stays.
  const [old, young, used] = [
    await createConversionSession(root, { now: now - week, identifier: "old" }),
    await createConversionSession(root, { now: now - week + 1, identifier: "young" }),
    await createConversionSession(root, { now: now - week, identifier: "used" }),
  ];
  for (const session of [old, used])
    await writeConversionOutput(session, "Report 2.1", Buffer.from("a"));
  const [output = ""] = readdirSync(used).filter(name => name.startsWith("Report_2-"));
  // The same length and a date far in the past, so neither size nor a recent change gives the edit
  // away. The session must survive all the same.
  writeFileSync(join(used, output), "b");
  utimesSync(join(used, output), 0, 0);
  // A folder with a fitting name that `createConversionSession` did not make is left alone.
  mkdirSync(join(root, "session-x"));
  expect(await sweepConversionSessions(root, now, week)).toEqual([old]);
  expect([young, used, join(root, "session-x")].every(existsSync)).toBe(true);
});
