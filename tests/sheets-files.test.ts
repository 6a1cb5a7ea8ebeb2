/*
 * Takes workbooks through a running application from every kind of place they come from or go to:
 * dialog, template, local Drive, XLS, CSV and recovery copies. One signed-in application serves
 * the tests, and its profile, the user's home and the sample files all lie in one temporary
 * folder. The tests run in order and lean on each other: Drive has to be empty when the blank
 * workbook is saved, and `marks` has to hold “An” until the sidecar is killed. Until the last
 * test, each closes its tab, so that the next finds a single one. The recovery test replaces
 * `app`, and the clean-up ends whichever runs last.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { read, utils, write } from "@e965/xlsx";
import type { Frame } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { choose, showsUnsaved } from "./frame.ts";
import { type Keyring, startKeyring } from "./keyring.ts";
import { closeOnlyTab, showOnlyTab } from "./only-tab.ts";
import { filesOnDrive } from "./shared-services.ts";

declare const tavri: MainBridge;

const folder = mkdtempSync(join(tmpdir(), "tavri-sheets-"));
const marks = join(folder, "Lớp 6A.xlsx");
const driveFolder = join(folder, "profile", "services", "drive");
let keyring: Keyring;
let app: RunningApplication;

/** The sidecar, which is killed as it begins to write a package while this file exists. */
const doom = join(folder, "doom");
/**
 * The wrapper lies in the temporary folder, so it imports the real sidecar by its resolved
 * address. Its own listener then watches the same input for “save_archive”. SIGKILL can't be
 * caught, so the sidecar gets no chance to tidy up or to answer.
 */
const mortalSidecar = `import { existsSync } from "node:fs";
  await import(${JSON.stringify(import.meta.resolve("../services/xlsx-sidecar/main.ts"))});
  process.stdin.on("data", lines => {
    if (lines.includes("save_archive") && existsSync(${JSON.stringify(doom)})) process.kill(process.pid, "SIGKILL");
  });`;

/**
 * The 8 in B1 stays through later edits of A1, which is why the exported CSV reads “Lan,8”.
 */
const workbookOf = (first: string, bookType: "xlsx" | "xls" = "xlsx"): Buffer =>
  write(utils.book_new(utils.aoa_to_sheet([[first, 8]])), { type: "buffer", bookType });

/** A1 of a file, as another reader sees it. */
const storedIn = (path: string) => Object.values(read(readFileSync(path)).Sheets)[0]?.A1?.v;

/**
 * Each start uses the same profile, so a second application finds the recovery copies of the
 * first. `keyring` is read when this is called, and must have been started by then.
 */
const start = (...args: string[]) =>
  startApplication({
    folder: join(folder, "profile"),
    args,
    env: { ...keyring.env, HOME: folder, XLSX_SIDECAR_PATH: join(folder, "sidecar.mjs") },
  });

beforeAll(async () => {
  writeFileSync(marks, workbookOf("An"));
  writeFileSync(join(folder, "sidecar.mjs"), mortalSidecar);
  keyring = await startKeyring();
  app = await start();
  await app.signIn();
});
afterAll(async () => {
  // After a failure a workbook may be unsaved, and a polite end would wait for the answer.
  await app.end("SIGKILL");
  keyring.close();
  // Processes that have just been killed can still hold files for a moment, so Node tries the
  // removal again on errors such as a busy or non-empty folder.
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});

/**
 * The inner function runs in the page and can't see variables from here, so the path is handed
 * over as an argument. Without one, a blank workbook opens.
 */
const open = (path?: string) => app.page.evaluate(path => tavri.docTabs.open("sheets", path), path);
const pressKeys = (keys: string) => app.window.keyboard.press(keys);

const shown = () => showOnlyTab(app, "sheets");
const showsFirst = (page: Frame, text: string) =>
  page.locator('[aria-rowindex="1"] > [aria-colindex="1"]', { hasText: text }).waitFor();

/** Into A1, where it stays unconfirmed. */
async function type(page: Frame, text: string): Promise<void> {
  // The first Enter belongs to the address field and selects A1. None follows the text, so a save
  // or a quit that comes next has to take in a cell that is still being edited.
  await page.getByLabel("Địa chỉ ô").fill("A1");
  await pressKeys("Enter");
  await app.window.keyboard.type(text);
  await showsUnsaved(page);
}
async function save(page: Frame, text: string): Promise<void> {
  await type(page, text);
  await pressKeys("Control+s");
}
const isSaved = (page: Frame) => page.getByText(/^Đã lưu/).waitFor();

/**
 * Waits for existence alone, so the path must be new: a file that was there before would pass at
 * once.
 */
async function chooseFile(path: string): Promise<void> {
  await app.saveAs(path);
  await expect.poll(() => existsSync(path)).toBe(true);
}
/** A1 of each file on Drive. */
const onDrive = () => filesOnDrive(driveFolder).map(storedIn);

test("a workbook opens by dialog and from a template", async () => {
  // Awaited after the double click, since the dialog has to be answered while the call is still
  // pending.
  const picking = app.page.evaluate(() => tavri.docTabs.pick("sheets"));
  await app.window.getByText("Lớp 6A.xlsx").dblclick();
  await picking;
  await showsFirst(await shown(), "An");
  await closeOnlyTab(app);

  await app.page.evaluate(async () => {
    const [template] = await tavri.docTabs.templates("sheets");
    return tavri.docTabs.newFromTemplate("sheets", template?.path ?? "");
  });
  await type(await shown(), "Mau");
  // Read before the tab closes, as the path is taken from the list of open tabs.
  const path = (await app.documentTabs())[0]?.filePath ?? "";
  await closeOnlyTab(app, "Lưu");
  expect(storedIn(path)).toBe("Mau");
});

test("a blank workbook goes to Drive, and so does every save after it is opened from there", async () => {
  await open();
  await save(await shown(), "mot");
  await expect.poll(onDrive).toEqual(["mot"]);
  await isSaved(await app.frame("sheets"));
  await closeOnlyTab(app);

  // The first entry at the top is the folder whose first entry is the workbook. Opening it for
  // writing gives a local path, which the editor then opens like any other file.
  const opened = await app.page.evaluate(async () => {
    const [folder] = (await tavri.drive.duyet({ tab: "kho", thuMucId: null, tim: "" })).hang;
    const [file] = (await tavri.drive.duyet({ tab: "kho", thuMucId: folder?.id ?? "", tim: "" }))
      .hang;
    return tavri.drive.moTep(file?.id ?? "", "write");
  });
  await open(opened.ok ? opened.giaTri.path : "");
  const page = await shown();
  await showsFirst(page, "mot");
  await save(page, "hai");
  // One entry, not two: the save has become a new version of the same file on Drive, and
  // `filesOnDrive` takes the last version of each.
  await expect.poll(onDrive).toEqual(["hai"]);
  await type(page, "ba");
  await closeOnlyTab(app, "Không lưu");
  expect(onDrive()).toEqual(["hai"]);
});

test("an XLS file is saved as a workbook, which is exported as CSV and PDF", async () => {
  writeFileSync(join(folder, "Cũ.xls"), workbookOf("Đỗ", "xls"));
  await open(join(folder, "Cũ.xls"));
  const page = await shown();
  await showsFirst(page, "Đỗ");
  await page.getByText("phông chữ, màu và đường viền không giữ được").waitFor();
  await save(page, "Lan");
  // Control+S on an XLS file asks for a new place, and the tab then belongs to the new XLSX file.
  await chooseFile(join(folder, "Mới.xlsx"));
  await isSaved(page);
  expect(await app.documentTabs()).toMatchObject([{ filePath: join(folder, "Mới.xlsx") }]);

  for (const kind of ["CSV", "PDF"]) {
    await choose(page, "Tệp", `Xuất ${kind}`);
    await chooseFile(join(folder, `Xuất.${kind}`));
  }
  expect(readFileSync(join(folder, "Xuất.CSV"), "utf8")).toBe("\ufeffLan,8\r\n");
  // As latin1 each byte becomes one character, so binary content survives the search. The `s` flag
  // lets the dot cross line breaks, and `\b` keeps “/Pages” from passing as a page.
  expect(readFileSync(join(folder, "Xuất.PDF"), "latin1")).toMatch(/^%PDF.*\/Type \/Page\b/s);
  await closeOnlyTab(app);
});

test("a CSV file in an old encoding is saved as a workbook in a place, and that as CSV again", async () => {
  // Written as latin1, each character is one byte, and these bytes are not valid UTF-8. The name
  // reads “Nguyễn” only if the encoding is recognised, and 007 must keep its zeros up to the last
  // export.
  writeFileSync(join(folder, "Tên.csv"), Buffer.from("Nguy\xea\xden;007", "latin1"));
  await open(join(folder, "Tên.csv"));
  const page = await shown();
  await showsFirst(page, "Nguyễn");
  const saveTo = async () => {
    await page.getByRole("button", { name: "Cách lưu khác" }).click();
    await page.getByRole("menu").getByText("Lưu vào").click();
    return page.getByRole("dialog");
  };
  const dialog = await saveTo();
  await dialog.getByText("Màn hình nền").click();
  await dialog.getByRole("button", { name: "Lưu", exact: true }).click();
  await expect.poll(app.documentTabs).toMatchObject([{ title: "Tên.xlsx" }]);
  expect(storedIn((await app.documentTabs())[0]?.filePath ?? "")).toBe("Nguyễn");

  await (await saveTo()).getByText("Nơi khác trên máy").click();
  // The second type turns the suggested name into a CSV one. The first is put back before a path
  // ending in .csv is given, and the result must still be CSV.
  await app.window.getByLabel("Loại tệp").selectOption({ index: 1 });
  expect(await app.window.getByLabel("Tên tệp").inputValue()).toBe("Tên.csv");
  await app.window.getByLabel("Loại tệp").selectOption({ index: 0 });
  await chooseFile(join(folder, "Lại.csv"));
  expect(readFileSync(join(folder, "Lại.csv"), "utf8")).toBe("\ufeffNguyễn,007\r\n");
  await closeOnlyTab(app);
});

test("neither a sidecar that is killed nor another program's change costs the file or the edits", async () => {
  await open(marks);
  const page = await shown();
  writeFileSync(doom, "");
  await save(page, "Chi");
  await page.getByText("Chưa lưu được").waitFor();
  await app.screenshot("sheets-killed");
  // The kill comes during the save, yet the old file is still whole. Once `doom` is gone, the same
  // edit is saved without being typed again.
  expect(storedIn(marks)).toBe("An");
  rmSync(doom);
  await pressKeys("Control+s");
  await isSaved(page);
  expect(storedIn(marks)).toBe("Chi");

  // The file changes behind the open workbook. The save must stop and say so instead of writing
  // “Dung” over “Theirs”.
  writeFileSync(marks, workbookOf("Theirs"));
  await save(page, "Dung");
  await page.getByText("một chương trình khác đã sửa tệp này").waitFor();
  await app.screenshot("sheets-changed");
  expect(storedIn(marks)).toBe("Theirs");
  await closeOnlyTab(app, "Không lưu");
});

test("the assistant makes a workbook, and hands the question to its agent", async () => {
  const question = app.page.getByRole("textbox", { name: "Hỏi Pirro" });
  const blocks = [{ start: "A1", rows: [["Họ và tên"]] }];
  // The first line makes the workbook and the second fills it, so the heading in A1 appears only
  // when both have been carried out.
  await question.fill(
    `direct: tao_tep_office {"loai":"sheet","ten":"Sổ điểm"}\nwrite_cells ${JSON.stringify({ blocks })}`,
  );
  await question.press("Enter");
  await showsFirst(await app.frame("sheets"), "Họ và tên");
  await app.screenshot("sheets-assistant");
  await (await app.frame("sheets")).getByText(/^Đã lưu.*Drive/).waitFor();
  expect(await app.documentTabs()).toMatchObject([{ title: "Sổ điểm.xlsx" }]);
  await closeOnlyTab(app);
});

/**
 * The previous application must have ended. `app` is assigned anew, so that the helpers and the
 * clean-up reach the new one.
 */
async function restore(): Promise<Frame> {
  app = await start(marks);
  const page = await shown();
  await page.getByText("Tìm thấy bản khôi phục").waitFor();
  await app.screenshot("sheets-recovery");
  await page.getByRole("button", { name: "Khôi phục" }).click();
  return page;
}

test("unsaved work is offered after the application was killed, and after it has quit", async () => {
  await open(marks);
  await type(await shown(), "Giang");
  await pressKeys("Enter");
  const copies = join(folder, "profile", "sheets-autosave");
  // The folder may not exist before the first copy is made, and reading it then would throw.
  const hasCopy = () =>
    existsSync(copies) && readdirSync(copies).some(name => name.endsWith(".xlsx"));
  await expect.poll(hasCopy, { timeout: 60_000 }).toBe(true);
  await app.end("SIGKILL");
  const page = await restore();
  await showsFirst(page, "Giang");
  await save(page, "Hoa");
  await isSaved(page);
  // A successful save also removes the recovery copy, so nothing outdated is offered later.
  expect([storedIn(marks), hasCopy()]).toEqual(["Hoa", false]);

  // Here the application quits by itself, with the text still unconfirmed in its cell. The second
  // round starts from recovered work that was never saved.
  for (const name of ["Khoa", "Linh"]) {
    await type(await shown(), name);
    await app.end();
    await showsFirst(await restore(), name);
  }
});
