/*
 * Runs the document channels the way the window's page calls them, against an in-memory window,
 * and checks the resulting tabs, files on disk, dialogs and messages to the page. Each test starts
 * with a new window and newly registered channels, so its tab ids count from t1. Answers to
 * dialogs are queued before the call that shows them, and dialogs and messages are recorded for
 * checking afterwards.
 */
import { cpSync, existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DocTabInfo } from "../../../bridge/records/documents.ts";
import { resolveSidecarPath } from "../../sheets/sidecar/path.ts";
import { createOfficeFileForAssistant, registerDocumentTabs } from "./index.ts";
import { memoryWindow } from "./testing.ts";

let main: ReturnType<typeof memoryWindow>;
/**
 * Only a path at first: a test that needs the folder to exist makes it, and one checks that it was
 * not made.
 */
let saveDir: string;
beforeEach(start);
// The stubbed variable would otherwise outlive the test in the process.
afterEach(() => vi.unstubAllEnvs());

/** Starts with the templates that come with the application. */
function start() {
  main = memoryWindow();
  const { app } = main.platform;
  saveDir = join(app.folder("documents"), "Dunmo");
  // Nothing is written at this path here, so workbooks with a file are refused until
  // `installSidecar` runs.
  vi.stubEnv("XLSX_SIDECAR_PATH", join(app.folder("userData"), "sidecar.ts"));
  // Without these copies a named document would find no template and open without a file.
  cpSync(
    fileURLToPath(new URL("../../../resources/templates", import.meta.url)),
    join(app.folder("resources"), "templates"),
    { recursive: true },
  );
  registerDocumentTabs();
}
const ask = <T = unknown>(channel: string, ...args: unknown[]) =>
  main.platform.channels.ask<T>(main.window.page, channel, ...args);
/**
 * The first entry is the home tab, which has no document.
 */
const titles = async () => (await ask<DocTabInfo[]>("doctabs:list")).slice(1).map(tab => tab.title);
/**
 * Message boxes are known by their message, file pickers by their title, so both kinds appear in
 * one list in the order shown.
 */
const notices = () =>
  main.platform.dialogs.shown.map(shown => ("message" in shown ? shown.message : shown.title));
function installSidecar() {
  mkdirSync(join(resolveSidecarPath(), ".."), { recursive: true });
  // An empty file is enough, since only its presence counts here. With "wx" the write fails if the
  // program is already there, so no test can wrongly believe that it was missing before.
  writeFileSync(resolveSidecarPath(), "", { flag: "wx" });
}

test("new documents get names that are free, whatever the user typed", async () => {
  await ask("doctabs:moi", "docs", "báo/cáo: tháng 9");
  await ask("doctabs:moi", "docs");
  // A name of blanks counts as none, so this takes the default name a second time and gets "-2".
  await ask("doctabs:moi", "docs", " ");
  await ask("doctabs:open", "pdf");
  await ask("doctabs:open", "pdf");
  // This kind makes no named document: the answer is null, and neither a tab nor a file is added
  // to the five below.
  expect(await ask("doctabs:moi", "threed", "a")).toBeNull();
  const names = [
    "báo cáo tháng 9.docx",
    "Tài liệu mới.docx",
    "Tài liệu mới-2.docx",
    "PDF không tên.pdf",
    "PDF không tên-2.pdf",
  ];
  expect(await titles()).toEqual(names);
  // Sorted on both sides, because the folder lists its files in another order than the tabs.
  expect(readdirSync(saveDir).sort()).toEqual([...names].sort());
  expect(main.told).toContain(`untitled ${join(saveDir, "PDF không tên-2.pdf")}`);
});

test("a blank document without a template opens without a file", async () => {
  // Every folder is now `saveDir`, which holds no templates. The typed name is lost with the file,
  // and the tab shows the default title of its kind.
  main.platform.app.folder = () => saveDir;
  await ask("doctabs:moi", "docs", "Kế hoạch");
  expect(await titles()).toEqual(["Văn bản mới"]);
});

test("a document that cannot be made tells why", async () => {
  main.platform.dialogs.presses.push(0);
  // The parent must exist for the write below. A plain file then stands where the folder should be
  // made, which gives EEXIST.
  mkdirSync(join(saveDir, ".."), { recursive: true });
  writeFileSync(saveDir, "a file in the place of the folder");
  expect(await ask("doctabs:open", "pdf")).toBeNull();
  expect(main.platform.dialogs.shown).toMatchObject([
    { title: "Không tạo được PDF", detail: expect.stringContaining("EEXIST") },
  ]);
});

test("templates are those of the application and the user's, and only these open", async () => {
  const own = join(saveDir, "Mẫu", "docs");
  mkdirSync(own, { recursive: true });
  for (const name of ["đơn.docx", "Biên bản.DOCX", "notes.txt"])
    writeFileSync(join(own, name), name);
  // Array lengths must match too, so this also shows that notes.txt is left out, while the
  // upper-case .DOCX is accepted.
  expect(await ask("templates:list", "docs")).toMatchObject([
    { name: "Trắng", builtin: true },
    { name: "Biên bản", builtin: false },
    { name: "đơn", kind: "docs", builtin: false },
  ]);
  // The right extension does not suffice: the file lies outside the template folders and is
  // refused.
  const other = join(saveDir, "secret.docx");
  writeFileSync(other, "");
  expect(await ask("templates:new", "docs", other)).toBeNull();
  // The path is judged by where it leads, so a detour through ".." that ends in the user's folder
  // is accepted. The template is copied into `saveDir` and stays where it was.
  expect(await ask("templates:new", "docs", join(own, "..", "docs", "đơn.docx"))).toBe("t1");
  expect(await titles()).toEqual(["đơn.docx"]);
  expect(readdirSync(saveDir).sort()).toEqual(["Mẫu", "secret.docx", "đơn.docx"]);
  // An unknown kind comes back inside an error text, and no folder is made from it.
  expect(await ask("templates:folder", "../../x")).toContain("../../x");
  expect(existsSync(join(saveDir, "..", "x"))).toBe(false);
});

test("chosen files open by their kind, or as the kind asked for", async () => {
  // One entry per picker, in order; undefined is a picker that was dismissed.
  main.platform.dialogs.choices.push(["/a.md", "/b.txt", "/c.PDF"], ["/b.txt"], undefined);
  // Without a kind the extension decides, in either case of letters, and /b.txt belongs to none.
  // With a kind given, as in the next call, the same file opens.
  expect(await ask("doctabs:pick")).toEqual(["/a.md", "/c.PDF"]);
  expect(await ask("doctabs:pick", "docs")).toEqual(["/b.txt"]);
  expect(await ask("doctabs:pick", "docs")).toEqual([]);
  const [all, docs] = main.platform.dialogs.shown;
  expect(all).toMatchObject({ filters: { length: 7 } });
  expect(docs).toMatchObject({ filters: [{ name: "Word", extensions: ["docx"] }] });
});

test("a document that is opened from another screen shows", async () => {
  main.platform.dialogs.choices.push([], ["/a.docx"]);
  const screens = () => main.window.page.sent.filter(({ channel }) => channel.startsWith("route:"));
  await ask("doctabs:pick");
  // Choosing nothing leaves the user on the screen where she is.
  expect(screens()).toEqual([]);
  await ask("doctabs:pick");
  expect(screens()).toMatchObject([{ channel: "route:telvo" }]);
});

test("without its helper program only blank workbooks open, and the user is told once", async () => {
  main.platform.dialogs.choices.push(["/a.xlsx", "/b.csv", "/c.xls"]);
  main.platform.dialogs.presses.push(0);
  expect(await ask("sheets:sidecar-missing")).toBe(true);
  expect(await ask("doctabs:pick")).toEqual([]);
  // Three refused files give a single notice; the first entry is the picker itself.
  expect(notices()).toEqual(["Mở tài liệu", "Bản dựng này thiếu xlsx-sidecar.exe"]);
  expect(await ask("doctabs:open", "sheets")).toBe("t1");
  installSidecar();
  // The program is looked for again at each opening, so it works once installed, without a
  // restart.
  expect(await ask("doctabs:open", "sheets", "/a.xlsx")).toBe("t2");
});

test("a workbook that could not be opened is not made, and the user is told", async () => {
  main.platform.dialogs.presses.push(0);
  expect(await ask("doctabs:moi", "sheets", "Bài 1")).toBeNull();
  expect(notices()).toEqual(["Bản dựng này thiếu xlsx-sidecar.exe"]);
  // The check comes before anything is written, so not even the folder is left behind.
  expect(existsSync(saveDir)).toBe(false);
});

test("before the main window exists the channels give their empty answers", async () => {
  const { shell } = await import("../../common/shell/state.ts");
  // The channels read this shared field at each call, so clearing it after registration is enough.
  shell.tabs = undefined;
  const answers = ["list", "open", "close", "reload"].map(verb => ask(`doctabs:${verb}`));
  expect(await Promise.all(answers)).toEqual([[], null, false, false]);
});

test("the assistant makes a workbook with a name, other documents without a file", async () => {
  installSidecar();
  // The assistant's workbooks go here, not into the folder for documents that the user names.
  const folder = join(main.platform.app.folder("userData"), "sheets-untitled");
  // Each row is the type asked for, the name and the expected result. In "-a/:b-" the two
  // forbidden characters become one dash and the outer dashes go, which leaves "a-b".
  const table = [
    ["Excel", "Doanh thu", { ok: true, kind: "sheets", duongDan: join(folder, "Doanh thu.xlsx") }],
    ["xlsx", "-a/:b-", { ok: true, kind: "sheets", duongDan: join(folder, "a-b.xlsx") }],
    ["word", "Thư", { ok: true, kind: "docs", duongDan: "" }],
    ["csv", "x", { ok: false, loi: "loai phải là sheet, doc hoặc slide." }],
  ] as const;
  for (const [loai, ten, result] of table) {
    expect(await createOfficeFileForAssistant(loai, ten, 0)).toMatchObject(result);
  }
  expect(main.told).toContain("new blank docs");
  expect(main.told).toContain(`untitled ${join(folder, "a-b.xlsx")}`);
});

// The last press is compared with the request made at 1000: a press at 1000 still counts as
// waiting, one at 1001 as having gone on.
test.each([
  ["in front of a user who has waited for it", 1000, true],
  ["behind what she has gone on with", 1001, false],
])("what the assistant makes opens %s", async (_, pressedAt, isInFront) => {
  main.platform.pages.pressedAt = pressedAt;
  await createOfficeFileForAssistant("doc", "Thư", 1000);
  const screens = main.window.page.sent.filter(({ channel }) => channel.startsWith("route:"));
  // Index 1 is the new document, after the home tab. Opening in front sends exactly one change of
  // screen, opening behind sends none.
  expect([main.tabs.list()[1]?.active, screens.length]).toEqual([isInFront, Number(isInFront)]);
});
