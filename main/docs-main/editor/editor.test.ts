/*
 * Drives the documents editor through its channels, as its pages would. An in-memory platform
 * stands in for windows, dialogs, menus and the clipboard, while the files are real ones on disk.
 * Every test starts with a.docx holding "one", and the shell's hooks note what they are told in a
 * list for the tests to compare. Answers to dialogs are queued beforehand, choices for file
 * dialogs and presses for questions, so they must be pushed in the order in which the code will
 * ask.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { OpenedDocx } from "../../../bridge/records/docs.ts";
import { usePlatform } from "../../../platform/current.ts";
import type { MenuItem } from "../../../platform/index.ts";
import {
  type MemoryPage,
  type MemoryPlatform,
  memoryPlatform,
} from "../../../platform/memory/index.ts";
import { blackPicture } from "../../../platform/memory/pictures.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import type { ShellHooks } from "../../common/document-module.ts";
import { UnsavedWork, watchRooms } from "../../common/documents/index.ts";
import { decryptOfficeFile } from "../../common/office-crypto/index.ts";
import { setLanguage } from "../../common/translator.ts";
import { showMenu } from "../../shell/menu/index.ts";
import { docsModule } from "./index.ts";
import { menuCommands } from "./menu-commands.ts";
import { pruneOriginals } from "./originals.ts";
import { recoveryCopies, views } from "./views.ts";

let platform: MemoryPlatform;
let told: string[];
let folder: string;
let path: string;

/**
 * The four leading bytes are the signature of a ZIP file, which a DOCX is; the rest is plain text.
 * textOf cuts those four off again.
 */
const docx = (text: string) => Buffer.from(`PK\x03\x04${text}`);
const textOf = (bytes: Uint8Array) => Buffer.from(bytes).toString().slice(4);
/**
 * One shape for the answers of all channels, which saves the tests from narrowing; which fields
 * are filled depends on the channel.
 */
type Reply = OpenedDocx & {
  ok: boolean;
  error: string;
  passwordIntentPending: boolean;
  result: OpenedDocx;
};
const ask = (page: MemoryPage, name: string, ...args: unknown[]) =>
  platform.channels.ask<Reply>(page, `docs:${name}`, ...args);
const view = (of?: string) => docsModule.createView(of).page as MemoryPage;
/**
 * A page that has fetched its pending document. Until it does so, the editor counts it as still
 * loading and closes it without a question.
 */
async function opened(): Promise<MemoryPage> {
  const page = view(path);
  await ask(page, "consume-pending-open");
  return page;
}

beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  setLanguage("vi");
  told = [];
  folder = join(platform.app.folder("documents"), "Dunmo");
  path = join(folder, "a.docx");
  mkdirSync(folder, { recursive: true });
  writeFileSync(path, docx("one"));
  // A modification time of 100 seconds after the epoch, so that a later write is sure to leave a
  // different one.
  utimesSync(path, 100, 100);
  docsModule.configure(
    { file: "/docs/index.html" },
    {
      fileChanged() {},
      saved: (_, at) => told.push(`saved ${at}`),
      // push returns the new length, which is above 0, so the hook notes the path and answers true
      // at once.
      openFile: async at => told.push(`open ${at}`) > 0,
      presenting() {},
    },
  );
  watchRooms();
  docsModule.register();
});
// Runs even when a test fails halfway, so fake timers do not reach the next one.
afterEach(() => void vi.useRealTimers());

test("a document is handed over once, kept as it was, and saved by its own page alone", async () => {
  const page = view(path);
  const { data, hash } = await ask(page, "consume-pending-open");
  // The first request takes the document; the second finds nothing pending and gets null.
  expect([textOf(data), await ask(page, "consume-pending-open")]).toEqual(["one", null]);
  // Another page has not opened this path, so it may not write there, though the file exists and
  // is open elsewhere.
  expect(await ask(view(), "save", path, docx("x"))).toEqual({
    ok: false,
    error: "save target is not an opened document",
  });
  expect(await ask(page, "save", path, docx("two"))).toEqual({
    ok: true,
    passwordIntentPending: false,
  });
  expect([textOf(readFileSync(path)), told, await ask(page, "recent")]).toEqual([
    "two",
    [`saved ${path}`],
    [path],
  ]);
  // The bytes as they were first opened stay under their hash, although the document itself now
  // holds "two".
  expect(
    textOf(readFileSync(join(platform.app.folder("userData"), "originals", `${hash}.docx`))),
  ).toBe("one");
});

test("a profile that takes no files keeps no document from being opened and saved", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // A folder in the place of recent.json and a file in the place of the originals folder make
  // writing to either fail. Opening and saving must go on regardless.
  mkdirSync(join(platform.app.folder("userData"), "recent.json"), { recursive: true });
  writeFileSync(join(platform.app.folder("userData"), "originals"), "");
  expect(await ask(await opened(), "save", path, docx("two"))).toMatchObject({ ok: true });
});

test("a document that the user picks may be saved; picking none opens nothing", async () => {
  const page = view();
  // The first dialog is cancelled, the second picks the file, and that pick is what permits the
  // save.
  platform.dialogs.choices.push(undefined, path);
  expect(await ask(page, "open")).toBeNull();
  expect(textOf((await ask(page, "open")).data)).toBe("one");
  expect(await ask(page, "save", path, docx("two"))).toMatchObject({ ok: true });
});

test("a file that has a tab already is shown there; the tab's own file is read again", async () => {
  const [first, second] = [await opened(), view()];
  const activated: string[] = [];
  const tab = { kind: "docs" as const, title: "a", closable: true, active: false, filePath: path };
  // Replaces only the tabs hook: one tab, t1, shows the path and belongs to the first page.
  views.hooks = {
    ...(views.hooks as ShellHooks),
    tabs: () => ({
      open: () => null,
      list: () => [{ id: "t1", ...tab }],
      activate: id => void activated.push(id),
      closeActive: async () => true,
      saveActive() {},
      pageOf: () => first,
    }),
  };
  platform.dialogs.choices.push(path, path);
  // The second page gets no document, and the tab that has it comes forward. When the first page
  // picks its own file, the text is read again and no further activation is noted.
  expect([await ask(second, "open"), activated]).toEqual([null, ["t1"]]);
  expect([textOf((await ask(first, "open")).data), activated]).toEqual(["one", ["t1"]]);
});

test("an old binary file gets its notice", async () => {
  // The name still ends in .docx, so it is the content that brings up the notice.
  writeFileSync(path, Buffer.from("d0cf11e0a1b11ae1", "hex"));
  platform.dialogs.presses.push(0);
  expect(await ask(view(), "open-path", path)).toBeNull();
  expect(platform.dialogs.shown).toMatchObject([{ message: "Không mở được tệp .doc đời cũ" }]);
});

test.each([
  ["a silent save leaves it", { silent: true }, "theirs"],
  ["the user leaves it", { press: 1 }, "theirs"],
  ["the user writes over it", { press: 0 }, "mine"],
  ["in a room nobody is asked", { inRoom: true }, "mine"],
])("a file that another program has changed: %s", async (_what, given, content) => {
  const { silent, press, inRoom }: { silent?: boolean; press?: number; inRoom?: boolean } = given;
  const page = await opened();
  // Written behind the editor's back, after the page has read "one", so the save meets a file it
  // does not know.
  writeFileSync(path, docx("theirs"));
  // Tells the editor whether the page is in a room. In the other cases the value is undefined,
  // which counts as no.
  platform.channels.tell(page, "cowork:trang-thai", inRoom);
  // A press is queued only where a question is expected; the silent save and the one in a room
  // must get by without.
  if (press !== undefined) platform.dialogs.presses.push(press);
  expect((await ask(page, "save", path, docx("mine"), silent)).ok).toBe(content === "mine");
  expect(textOf(readFileSync(path))).toBe(content);
});

test("new paths: a first save, a place, a dialog", async () => {
  const page = view();
  // The folders in the name are dropped, and a.docx is already taken by the setup, so the file
  // becomes a-2.docx in the default folder. A file made this way counts as untitled.
  const first = (await ask(page, "save-new", "../../a.docx", docx("1"))).path;
  expect([first, await ask(page, "is-untitled", first)]).toEqual([join(folder, "a-2.docx"), true]);
  const notAllowed = "Tên hoặc vị trí không hợp lệ";
  expect((await ask(page, "save-new", "evil.bat", docx("1"))).error).toBe(notAllowed);
  const desktop = { loai: "may", may: "desktop" };
  // Here a name with a path in it is refused, whereas the first save reduces it to its last part.
  expect((await ask(page, "save-toi", "../b.docx", docx("2"), desktop)).error).toBe(notAllowed);
  // The last argument names the untitled file that this save replaces; afterwards that path no
  // longer counts as untitled.
  expect((await ask(page, "save-toi", "b.docx", docx("2"), desktop, first)).path).toBe(
    join(platform.app.folder("desktop"), "b.docx"),
  );
  expect(await ask(page, "is-untitled", first)).toBe(false);
  // A cancelled dialog gives ok false without an error; the second one picks an existing file.
  platform.dialogs.choices.push(undefined, path);
  expect(await ask(page, "save-as", "c.docx", docx("3"))).toEqual({ ok: false });
  expect(await ask(page, "save-as", "c.docx", docx("3"))).toMatchObject({ ok: true, path });
});

test("a password is applied by the next save, guards the recovery copy, and opens the file again", async () => {
  const page = await opened();
  await ask(page, "set-password", path, "một");
  await ask(page, "save", path, docx("two"));
  // One that no save has applied must not lock the copy: nobody would know it after a crash.
  await ask(page, "set-password", path, "hai");
  // At this point "một" is applied and "hai" is only intended, so the copy has to open with "một".
  await ask(page, "write-recovery", path, docx("three"));
  expect(textOf(await decryptOfficeFile(readFileSync(recoveryCopies.pathFor(path)), "một"))).toBe(
    "three",
  );

  const next = view();
  // The file on disk is encrypted, so the new page gets a request for the password instead of
  // data.
  expect(await ask(next, "open-path", path)).toEqual({ needsPassword: true, path, name: "a.docx" });
  expect(await ask(next, "open-decrypt", path, "hai")).toMatchObject({
    ok: false,
    reason: "wrong-password",
  });
  // Accepts the recovery copy, which is why the text is "three" although the file was last saved
  // as "two".
  platform.dialogs.presses.push(0);
  const { result } = await ask(next, "open-decrypt", path, "một");
  expect([textOf(result.data), result.recovered, result.encrypted]).toEqual(["three", true, true]);
  // Null takes the password away, but only with the next save. That save leaves a file readable as
  // it is, and the recovery copy is gone.
  await ask(next, "set-password", path, null);
  await ask(next, "save", path, docx("four"));
  expect([textOf(readFileSync(path)), existsSync(recoveryCopies.pathFor(path))]).toEqual([
    "four",
    false,
  ]);
});

test("a password that comes while a save runs waits for the next one", async () => {
  const page = view();
  // Not awaited, so that the password arrives while the save is under way. It is set with null
  // because the page has no path for its document yet.
  const saving = ask(page, "save-new", "b.docx", docx("1"));
  await ask(page, "set-password", null, "một");
  const saved = await saving;
  // The file is written without the password, and the answer says that one is still waiting.
  expect([saved.passwordIntentPending, textOf(readFileSync(saved.path))]).toEqual([true, "1"]);
  // Withdraws the waiting password by its current revision, so the next save also writes plain
  // bytes.
  await ask(page, "discard-password-intents", await ask(page, "password-intent-revision"));
  await ask(page, "save", saved.path, docx("2"));
  expect(textOf(readFileSync(saved.path))).toBe("2");
});

// biome-ignore format: a case a line
test.each([
  ["clean again", { dirty: false }, undefined, undefined, true, false],
  ["saves by itself", { dirty: true, autoSave: true }, undefined, true, true, true],
  ["save, and it fails", true, 0, false, false, true],
  ["give the work up", { dirty: true }, 1, undefined, true, false],
  ["silent, and the user stays", undefined, 1, undefined, false, true],
])("closing: %s", async (_what, check, press, saves, closes, keepsCopy) => {
  // A press of 0 saves and 1 gives the work up, except when the page is silent: there 1 means
  // staying. A bare true from the page counts as unsaved work. Each case ends by checking both
  // whether the page may close and whether the recovery copy is still there.
  const page = await opened();
  await ask(page, "write-recovery", path, docx("two"));
  vi.useFakeTimers();
  if (press !== undefined) platform.dialogs.presses.push(press);
  // Not awaited, since the test itself has to play the page that answers.
  const closing = docsModule.confirmClose(page, undefined);
  // Advancing by 0 lets waiting promises run without moving the clock.
  await vi.advanceTimersByTimeAsync(0);
  if (check !== undefined) platform.channels.tell(page, "docs:close-check-result", check);
  // 2000 ms is the limit for an answer. Only the silent case runs into it; the others have been
  // answered by now.
  await vi.advanceTimersByTimeAsync(2000);
  // Matters to the two cases in which the page is asked to save; in the others nothing waits for
  // it.
  platform.channels.tell(page, "docs:close-save-result", saves);
  expect([await closing, existsSync(recoveryCopies.pathFor(path))]).toEqual([closes, keepsCopy]);
});

test("a page that is still loading closes without a question", async () => {
  const blank = view();
  docsModule.onBlankTab?.(blank);
  // Neither page has fetched what it is to show: one has a path pending, the other a blank
  // document. No press is queued, as no question may come.
  for (const page of [view(path), blank])
    expect(await docsModule.confirmClose(page, undefined)).toBe(true);
});

test("a closed tab leaves no recovery copy, and writes none", async () => {
  const page = await opened();
  const late = ask(page, "write-recovery", path, docx("two"));
  // Gives the write one turn to get going, so the tab closes while it is under way.
  await Promise.resolve();
  docsModule.onClosed?.(page);
  await late;
  expect(await ask(page, "write-recovery", path, docx("three"))).toEqual({ ok: false });
  // Closing does not wait for the copy to be removed, hence the poll.
  await expect.poll(() => existsSync(recoveryCopies.pathFor(path))).toBe(false);
});

test.each([
  ["the window closes under the question", 1, true, "newer"],
  ["the tab closes before the restored text is read", 0, false, "newer"],
  ["the user wants none of it", 1, false, undefined],
])("unsaved work after a crash, and %s", async (_what, press, goes, offered) => {
  // Leaves a recovery copy behind as a crash would, before any page has opened the document.
  await new UnsavedWork(recoveryCopies, path).changed(copy => writeFileAtomic(copy, docx("newer")));
  const page = view(path);
  // The function runs when the question is shown, so the page can close while it stands. The press
  // of 1 that then comes back must not count as a refusal, and the copy has to survive.
  platform.dialogs.presses.push(() => {
    if (goes) page.close();
    return press;
  });
  await ask(page, "consume-pending-open");
  docsModule.onClosed?.(page);
  // The second page is asked again only if the copy is still there. Once the user has refused it,
  // the file's own "one" is read and recovered is undefined.
  if (offered) platform.dialogs.presses.push(0);
  const { data, recovered } = await ask(view(path), "consume-pending-open");
  expect([textOf(data), recovered]).toEqual([offered ?? "one", offered && true]);
});

test("a PDF goes where the user has said, on the document's paper, and nowhere else", async () => {
  const [page, pdf] = [view(), join(folder, "a.pdf")];
  const refused = { ok: false, error: "export target is not an authorized path" };
  vi.stubEnv("DUNMO_TEST_EXPORT_DIR", join(folder, "test"));
  // The path starts with the permitted test folder as text, but resolves to a place outside it, so
  // it is refused.
  expect(await ask(page, "export-pdf", path, 12240, 15840, `${folder}/test/../a.pdf`)).toEqual(
    refused,
  );
  const printed = vi.spyOn(page, "printToPdf");
  platform.dialogs.choices.push(pdf);
  expect(await ask(page, "export-pdf", path, 12240, 15840)).toEqual({ ok: true, path: pdf });
  // The page size comes in twentieths of a point, 1440 to the inch: 12240 / 1440 is 8.5 and 15840
  // / 1440 is 11.
  expect(printed.mock.lastCall).toMatchObject([{ paper: { width: 8.5, height: 11 } }]);
  const before = readFileSync(pdf);
  // "AAAA" decodes to bytes that are no PDF. The merge has to fail without touching the file
  // already there, and nothing more is opened.
  expect(await ask(page, "save-merged-pdf", path, ["AAAA"], pdf)).toMatchObject({ ok: false });
  expect([readFileSync(pdf), told]).toEqual([before, [`open ${pdf}`]]);
  // The path was picked for the first page; that gives another page no right to it.
  expect(await ask(view(), "export-pdf", path, 1, 1, pdf)).toEqual(refused);
});

test.each([
  [{ ok: true }, { ok: true }],
  [{ ok: false, reason: "Print job canceled" }, { ok: false }],
  [
    { ok: false, reason: "no printer" },
    { ok: false, error: "no printer" },
  ],
] as const)("a print that ends with %o is told as %o", async (outcome, told) => {
  // A cancelled print is no success, but it carries no error either, so the page can tell it from
  // a failure.
  const page = view();
  page.printOutcome = outcome;
  expect(await ask(page, "print")).toEqual(told);
});

// biome-ignore format: a case a line
test.each([
  [{ imageWidthPx: 20.4, imageHeightPx: 10 }, 'width="20" height="10" data-image-meta="{&quot;imageWidthPx&quot;'],
  [{ imageWidthPx: '1" onload="' }, 'width="4" height="2" data-image-meta="'],
  [{ long: "a".repeat(2048) }, 'width="4" height="2">'],
])("a picture with %o is copied for other programs too", async (metadata, written) => {
  // The real picture measures 4 by 2. A width of 20.4 is written as 20, while one that is no
  // number falls back to the real size. The metadata goes into an attribute with its quotes
  // escaped; the last case, 2059 characters of JSON, is written without that attribute.
  const png = Buffer.from(await blackPicture(4, 2).png()).toString("base64");
  const copy = (url: string) =>
    ask(view(), "copy-image-to-clipboard", url, JSON.stringify(metadata));
  // Neither a web address nor data that holds no readable picture is copied.
  expect([await copy("https://a.example/a.png"), await copy("data:image/png;base64,AA")]).toEqual([
    false,
    false,
  ]);
  expect(await copy(`data:image/png;base64,${png}`)).toBe(true);
  expect(await platform.clipboard.formats()).toEqual(["image/png", "text/html"]);
  const html = await platform.clipboard.readFormat("text/html");
  expect(Buffer.from(html ?? []).toString()).toContain(
    `<img src="data:image/png;base64,${png}" ${written}`,
  );
});

test("without a main window the documents are windows, which come forward by their ids", async () => {
  const [first, second] = [1, 2].map(() => platform.windows.create({ title: "Dunmo Docs" }));
  first?.minimize();
  const windows = (name: string, ...args: unknown[]) =>
    platform.channels.ask<{ id: string; focused: boolean }[]>(view(), `win:${name}`, ...args);
  // Ids travel as strings. Focusing the minimized window also has to restore it, which the last
  // check confirms.
  await windows("focus", String(first?.id));
  expect(await windows("list")).toEqual([
    { id: String(first?.id), title: "Dunmo Docs", focused: true },
    { id: String(second?.id), title: "Dunmo Docs", focused: false },
  ]);
  expect(first?.isMinimized()).toBe(false);
});

test("what the assistant writes becomes a file, or without a main window a window of its own", async () => {
  const create = (type: string, content: string) =>
    ask(view(), "create-document", { type, title: "Lớp 5/A", content });
  // The type is unsupported too, but the content is checked first, so the answer is about the
  // content.
  expect(await create("xls", " ")).toEqual({ ok: false, error: "content must not be empty" });
  expect(await create("md", "# A")).toEqual({ ok: true, path: join(folder, "Lớp 5_A.md") });
  // The first equation can be typeset; the second uses an unknown command and has to appear in the
  // print as its source.
  const equations = '<b data-latex="\\frac12"></b><b data-latex="\\unheardof"></b>';
  expect(await create("pdf", equations)).toEqual({ ok: true, path: join(folder, "Lớp 5_A.pdf") });
  expect(platform.pages.printed.at(-1)?.html).toMatch(/<mfrac>.*<\/math>\\unheardof/);
  expect(await create("docx", "<p>A")).toEqual({ ok: true });
  const page = platform.windows.all()[0]?.page as MemoryPage;
  // The page of the new window fetches its content in two steps: first that it starts blank, then
  // the title and the HTML.
  expect([await ask(page, "consume-new-blank"), await ask(page, "consume-ai-doc-content")]).toEqual(
    [true, { title: "Lớp 5_A", html: "<p>A" }],
  );
});

test("the menu sends its 34 commands to the document in front, and leaves the keys of texts to their own page", async () => {
  const page = await opened();
  showMenu(menuCommands);
  docsModule.onActivated?.(page);
  const all = (items: readonly MenuItem[] = []): MenuItem[] =>
    items.flatMap(item => [item, ...all(item.items)]);
  // Leaves out items with a role and the one for a new window, which opens something instead of
  // sending a command to the page.
  const items = () =>
    all(platform.menus.current()).filter(({ role, label }) => !role && label !== "Cửa sổ mới");
  // The menu follows the activated page with a delay, and a click before that would not reach the
  // document.
  await expect.poll(() => items().find(({ label }) => label === "Lưu")?.enabled).toBe(true);
  for (const item of items()) item.click?.(undefined);
  // The first value of each message is the command, so a set of 34 shows that no two items send
  // the same one.
  expect(new Set(page.sent.map(({ values }) => values[0])).size).toBe(34);
  // Shortcuts without keysIn hold wherever the focus is; only opening and saving may do so.
  const everywhere = items().filter(({ accelerator, keysIn }) => accelerator && !keysIn);
  expect(everywhere.map(({ label }) => label)).toEqual(["Mở…", "Lưu"]);
});

test("without a document in a paper's tab the menu offers what leads to one", async () => {
  const page = await opened();
  showMenu(menuCommands);
  docsModule.onActivated?.(page);
  const offered = () =>
    platform.menus
      .current()?.[0]
      ?.items?.filter(({ click, enabled }) => click && enabled !== false);
  const labels = () => offered()?.map(({ label }) => label);
  const tell = (hasDocument: boolean) =>
    platform.channels.tell(page, "docs:view-menu-state", { darkCanvas: false, hasDocument });
  tell(false);
  await expect.poll(labels).toEqual(["Tài liệu mới", "Cửa sổ mới", "Mở…"]);
  // Cancels the dialog that opening brings up.
  platform.dialogs.choices.push(undefined);
  for (const item of offered() ?? []) item.click?.(undefined);
  // Nothing reaches the page, which has no document to act on; the two items for a new document
  // and a new window account for the two windows.
  expect([page.sent, platform.windows.all().length]).toEqual([[], 2]);
  tell(true);
  await expect.poll(labels).toContain("In…");
});

test("the oldest originals go first", async () => {
  // The index serves as the time: b is from 0 and c from 200, with the setup's a.docx from 100
  // between them.
  for (const [time, name] of ["b", "c"].entries()) {
    writeFileSync(join(folder, name), "1234");
    utimesSync(join(folder, name), 200 * time, 200 * time);
  }
  // The files hold 7, 4 and 4 bytes, 15 in all. Removing b, the oldest, leaves exactly 11, which
  // is within the limit, so a.docx stays.
  await pruneOriginals(folder, 11);
  expect(readdirSync(folder)).toEqual(["a.docx", "c"]);
});
