/*
 * Drives the PDF editor in the real application with mouse and keyboard, and checks the outcome
 * mostly in the saved file and not on the screen. A test makes a PDF in memory, opens it in a tab
 * and acts on it through the helpers. `inNewTab` sets `page` and `path`, which the other helpers
 * use, so they act on the document that was opened last. All tests share one running application
 * and one temporary home, and therefore run in order and give their files different names. Places
 * are given in points of a first page of 400 by 600, and `onScreen` turns them into places in the
 * window.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import type { Frame } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { readZip } from "../main/common/archive/zip.ts";
import { loadPdf, PDFName, PDFString, pagesOf, textAt } from "../main/common/pdf/index.ts";
import { decodePicture } from "../main/pdf/engine/pixels.ts";
import { listPageImages } from "../main/pdf/images/find.ts";
import { readStaticFormFills } from "../main/pdf/objects/static-fills.ts";
import {
  annotationsOf,
  colourAt,
  holds,
  inkedPdf,
  pdfOf,
  pngOf,
  protectedPdf,
  subtypeOf,
  textObjectsOf,
  textsOf,
} from "../main/pdf/testing.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import {
  button,
  canHold,
  choose,
  type FormValues,
  formClosed,
  save,
  showsSaved,
  showsUnsaved,
  submit,
} from "./frame.ts";

declare const tavri: MainBridge;
/**
 * Mostly points of the PDF, with y counted upwards from the bottom of the page. `onScreen` returns
 * the same type for places in the window, where y counts downwards, and `dragOnScreen` takes
 * those; the compiler does not tell the two apart.
 */
type Point = [x: number, y: number];

const folder = mkdtempSync(join(tmpdir(), "tavri-pdf-"));
const documents = join(folder, "Documents");
/**
 * Made before the application starts. New files that nobody has given a place are expected here.
 */
const saveFolder = join(documents, "Dunmo");
let app: RunningApplication;
let page: Frame;
let path: string;

beforeAll(async () => {
  mkdirSync(saveFolder, { recursive: true });
  app = await startApplication({ folder: join(folder, "profile"), env: { HOME: folder } });
  await app.signIn();
});
afterAll(async () => {
  // Many tests leave documents open and unsaved, and a normal end could stop at a question about
  // them. The folder is removed only when the process that uses it has gone.
  await app.end("SIGKILL");
  rmSync(folder, { recursive: true, force: true });
});

const tabs = () => app.page.evaluate(() => tavri.docTabs.list());
const activeTab = async () => (await tabs()).find(tab => tab.active);

/** Opens a tab, and makes its page the one that the steps below act on. */
async function inNewTab(openTab: () => Promise<unknown>): Promise<void> {
  // `path` has to be read while the new tab is the active one, and before `showTab`, which looks
  // for the tab by its file name.
  page = await app.inNewTab("pdf", openTab);
  path = (await activeTab())?.filePath ?? "";
  await showTab(path);
}
const showTab = (file: string) => app.page.getByText(basename(file)).first().click();
function write(name: string, bytes: Uint8Array | string): string {
  writeFileSync(join(documents, name), bytes);
  return join(documents, name);
}
/**
 * The path is handed over as an argument, because the callback runs in the application's page.
 */
const openFile = (file: string) =>
  inNewTab(() => app.page.evaluate(file => tavri.docTabs.open("pdf", file), file));
/**
 * Returns only when the first page has been drawn. A file that shows no page at first, being
 * locked or broken, must go through `openFile` instead, or this would wait in vain.
 */
async function open(name: string, bytes: Uint8Array): Promise<void> {
  await openFile(write(name, bytes));
  await drawn();
}

const drawn = () => page.locator(".sheet canvas").first().waitFor();
/** With `values`, also submits the command's form. */
async function command(menu: string, label: string, values?: FormValues): Promise<void> {
  // An empty object counts as values too: `{}` submits the form as it stands, while leaving the
  // argument out submits nothing.
  await choose(page, menu, label);
  if (values) await submit(page, values);
}
/** Picks a file or a folder among the user's documents. */
async function pickInDialog(file: string): Promise<void> {
  // Only the last part of the path is used, so the file or folder must lie directly in
  // `documents`.
  const dialog = app.window.locator(".file-dialog");
  await dialog.locator('.file-places [data-path$="Documents"]').click();
  await dialog.getByRole("option").getByText(basename(file), { exact: true }).click();
  await dialog.locator('[type="submit"]').click();
}
/**
 * `start` has to open the file dialog. The picture always goes to the same "a.png", which each
 * call overwrites.
 */
async function pickPicture(start: () => Promise<unknown>, buffer: Buffer): Promise<void> {
  await start();
  await pickInDialog(write("a.png", buffer));
  // Until the page has the mouse again: a test is faster than any hand.
  await page.locator(".sheet").first().click({ trial: true });
}

/** Where a point of the first page, which is 400 by 600, is in the window. */
async function onScreen([x, y]: Point): Promise<Point> {
  // The scale is the width on screen divided by 400, for both directions, and y is turned over.
  // With a sheet 800 wide at (100, 50), the point [300, 520] comes to 100 + 600 = 700 and 50 + 80
  // * 2 = 210. It is read at each call, as scrolling and zooming move the sheet.
  const box = await page.locator(".sheet").first().boundingBox();
  if (!box) throw new Error("No page shows.");
  return [box.x + (x * box.width) / 400, box.y + ((600 - y) * box.width) / 400];
}
const click = async (at: Point) => app.window.mouse.click(...(await onScreen(at)));
/**
 * Takes places in the window, not on the page. Each leg is made in four moves, so that the page
 * sees a drag and not a leap.
 */
async function dragOnScreen(from: Point, ...through: Point[]): Promise<void> {
  const { mouse } = app.window;
  await mouse.move(...from);
  await mouse.down();
  for (const point of through) await mouse.move(...point, { steps: 4 });
  await mouse.up();
}
const drag = async (from: Point, to: Point) =>
  dragOnScreen(await onScreen(from), await onScreen(to));
/**
 * The hint shows that the command now waits for a place; the form must be gone as well, so that
 * the click meets the page.
 */
async function place(at: Point): Promise<void> {
  await page.getByText("Bấm vào chỗ muốn đặt").waitFor();
  await formClosed(page);
  await click(at);
}
/**
 * Replaces the whole text at that point, or begins a new one where there is none. An empty `text`
 * deletes the line. Escape ends the typing, and the wait makes sure that the field has closed
 * before the next step.
 */
async function type(at: Point, text: string): Promise<void> {
  await click(at);
  const field = page.getByLabel("Chữ đang sửa");
  await field.fill(text);
  await field.press("Escape");
  await field.waitFor({ state: "detached" });
}

/** What a copy of the selection pastes as. */
async function copied(): Promise<string> {
  await app.window.keyboard.press("Control+c");
  return pasted();
}
/**
 * Pastes into a new text and reads it back from the field there. The point [200, 200] must be
 * empty in the document, and the text stays open afterwards.
 */
async function pasted(): Promise<string> {
  const { keyboard } = app.window;
  await button(page, "Sửa và thêm chữ").click();
  await click([200, 200]);
  const field = page.getByLabel("Chữ đang sửa");
  await field.waitFor();
  await keyboard.press("Control+v");
  return field.inputValue();
}

/** The colour of the screen at a point of the first page. */
async function shownAt(at: Point): Promise<number[]> {
  // Photographs a single pixel of the window. The decoded bytes come as blue, green, red, hence
  // the turned order on return.
  const [x, y] = await onScreen(at);
  const clip = { x: Math.floor(x), y: Math.floor(y), width: 1, height: 1 };
  const [blue = 0, green = 0, red = 0] = (
    await decodePicture(await app.window.screenshot({ clip }))
  ).bgra;
  return [red, green, blue];
}

/** Changed lines that the host has not drawn yet. */
const standIns = () => page.locator(".overlay text").count();

/**
 * Reads the disk anew at each call, so it shows the last save and not what is on the screen.
 */
const file = () => readFileSync(path);
/**
 * Waits first until the change is known to be unsaved; a save before that could leave it out, and
 * the file would be read too early.
 */
async function savedFile(): Promise<Buffer> {
  await showsUnsaved(page);
  await save(page);
  await drawn();
  return file();
}
/**
 * A precision of -0.7 allows a difference below 10^0.7 / 2, about 2.5 points, which leaves room
 * for rounding and for the outlines of letters.
 */
const near = (...values: number[]) => values.map(value => expect.closeTo(value, -0.7));

test("marks, notes and drawings are saved, and can be answered and deleted afterwards", async () => {
  await open("Bài làm.pdf", await pdfOf(["First line here\nSecond line here\nThird line here"]));
  await page.getByText("Third line here").waitFor();
  await drag([20, 504], [300, 484]);
  expect(await page.evaluate("String(getSelection())")).toBe("First line here\nSecond line here");
  // A click on an empty place drops the selection, so that the next drag begins a new one.
  await click([300, 400]);
  await drag([51, 504], [120, 504]);
  await button(page, "Tô sáng").click();
  // The highlight was given to text already selected. Here the tool comes first and the drag after
  // it: both orders must work.
  await button(page, "Gạch chân").click();
  await drag([51, 484], [120, 484]);
  await button(page, "Gạch bỏ").click();
  await drag([51, 464], [120, 464]);
  // Sets the colour and width for the drawings that follow; the blue is looked for in the saved
  // file below.
  await command("Đánh dấu", "Màu và nét bút", { Màu: "#0000ff", "Độ dày": "3" });
  await formClosed(page);
  for (const [i, tool] of [
    "Vẽ tay",
    "Hình chữ nhật",
    "Hình bầu dục",
    "Đường thẳng",
    "Mũi tên",
  ].entries()) {
    await command("Đánh dấu", tool);
    // Each drawing moves 70 to the right and is 50 wide, so none touches the next: 30 to 80, 100
    // to 150, and so on up to 360.
    await drag([30 + 70 * i, 430], [80 + 70 * i, 390]);
  }
  await button(page, "Hoàn tác").click();
  await button(page, "Làm lại").click();
  await button(page, "Ghi chú").click();
  await place([300, 520]);
  await submit(page, { "Nội dung": "Viết lại câu này" });
  await formClosed(page);
  await app.screenshot("pdf-marks");
  // Begun before the save. In each frame until the new canvas replaces the old one, it counts if
  // the drawings are missing from the overlay. They may go only together with the old canvas, as
  // the new one has them in it; otherwise they would flicker.
  await page.evaluate(`{
    const old = document.querySelector(".sheet canvas");
    window.framesWithout = 0;
    const look = () => {
      if (document.querySelector(".sheet canvas") !== old) return;
      if (!document.querySelector(".sheet .stroke")) framesWithout++;
      requestAnimationFrame(look);
    };
    look();
  }`);
  const marked = await annotationsOf(await savedFile());
  expect(await page.evaluate("framesWithout"), "frames without the drawings").toBe(0);
  // In the order in which they were made. The five drawing tools give Ink, Square, Circle and two
  // Lines, and the note comes last as Text.
  expect(marked.map(subtypeOf).join(" ")).toBe(
    "Highlight Underline StrikeOut Ink Square Circle Line Line Text",
  );
  // Here y counts from the top: 190 is 410 from the bottom, halfway down the left edge of the
  // rectangle that was drawn from [100, 430] to [150, 390].
  expect(await colourAt(file(), 100, 190)).toEqual([0, 0, 255]);

  await expect.poll(() => page.locator(".overlay path").count()).toBe(1);
  // A little to the right of and below [300, 520], where the note was placed, and so on its icon.
  await click([308, 512]);
  await button(page, "Trả lời").click();
  await submit(page, { "Nội dung": "Vâng ạ" });
  await button(page, "Sửa ghi chú").click();
  await submit(page, { "Nội dung": "Đã ổn" });
  await formClosed(page);
  await app.screenshot("pdf-note");
  await click([80, 505]);
  // The button belongs to a selected note. Once it is gone the highlight is selected instead, and
  // the deletion cannot hit the note.
  await button(page, "Sửa ghi chú").waitFor({ state: "detached" });
  await button(page, "Xoá").click();
  await page.locator(".overlay image").waitFor();
  const left = await annotationsOf(await savedFile());
  expect(left.map(subtypeOf)).not.toContain("Highlight");
  // The note keeps its place before its answer, and has the new words.
  expect(left.slice(-2).map(note => textAt(note, "Contents"))).toEqual(["Đã ổn", "Vâng ạ"]);
});

test("a form is filled in Vietnamese, signed and stamped", async () => {
  const box = (y: number, width = 14) => ({ x: 50, y, width, height: 16 });
  const form = await pdfOf(["Form"], ([first], document) => {
    const fields = document.getForm();
    const name = fields.createTextField("name");
    name.addToPage(first, box(470, 150));
    name.setFontSize(9);
    const filled = fields.createTextField("filled");
    filled.addToPage(first, { ...box(250), width: 80 });
    // Set beneath the library's own `setText`, so the field holds "Lan" while no drawing of it is
    // made. The page must then show the value through the field itself, which is checked below.
    filled.acroField.setValue(PDFString.of("Lan"));
    fields.createCheckBox("agreed").addToPage(first, box(445));
    const group = fields.createRadioGroup("term");
    for (const [i, term] of ["one", "two"].entries())
      group.addOptionToPage(term, first, box(420 - 20 * i));
    const twins = fields.createRadioGroup("twins");
    // Two buttons of one group with the same option name, so the name alone cannot tell which of
    // them is on.
    for (const x of [150, 170]) twins.addOptionToPage("same", first, { ...box(420), x });
    twins.select("same");
    const classes = fields.createDropdown("class");
    classes.addOptions(["6A", "7B"]);
    classes.addToPage(first, box(370, 80));
    const days = fields.createOptionList("days");
    days.addOptions(["T2", "T3", "T4"]);
    days.enableMultiselect();
    days.addToPage(first, { ...box(300, 80), height: 60 });
    const { context } = document;
    // A signature field, built by hand as one object that is both field and widget. It therefore
    // has to be entered twice: among the page's annotations and among the form's fields.
    const signature = context.register(
      context.obj({
        Subtype: "Widget",
        FT: "Sig",
        T: PDFString.of("head"),
        Rect: [250, 440, 350, 480],
      }),
    );
    first.node.addAnnot(signature);
    fields.acroForm.addField(signature);
  });
  await open("Đơn.pdf", form);
  const twins = page.getByLabel("twins");
  expect([await twins.first().isChecked(), await twins.last().isChecked()]).toEqual([false, true]);
  await page.locator('[aria-label="twins"][data-drawn]').first().waitFor();
  const filled = page.getByLabel("filled");
  expect(await filled.getAttribute("data-drawn"), "only the field shows what it holds").toBe(null);
  await page.getByLabel("name").fill("Nguyễn Thị Lan");
  // Both sizes are on screen and change with the zoom, but their ratio does not: 9 points in a
  // field 150 wide is 0.06. A missing part of the style gives NaN or an endless ratio and fails.
  const style = (await page.getByLabel("name").getAttribute("style")) ?? "";
  const [width = 0, size = 0] = ["width: ", "font-size: "].map(name =>
    Number.parseFloat(style.split(name)[1] ?? ""),
  );
  expect(size / width, "as large as it is saved").toBeCloseTo(9 / 150);
  await page.getByLabel("agreed").check();
  // Undo must reach a tick in a form field as well.
  await app.window.keyboard.press("Control+z");
  await expect.poll(() => page.getByLabel("agreed").isChecked()).toBe(false);
  await page.getByLabel("agreed").check();
  await page.getByLabel("term").last().check();
  await page.getByLabel("class").selectOption("7B");
  // Each click turns a day on or off. T3 is clicked twice and ends up off, so T2 and T4 are left.
  for (const day of ["T2", "T3", "T4", "T3"]) await page.getByLabel("days").getByText(day).click();

  await page.getByText("Ký vào đây").click();
  const pad = (await page.getByRole("img", { name: "Ký vào khung" }).boundingBox()) ?? {
    x: 0,
    y: 0,
  };
  // One stroke with a bend, in window places relative to the corner of the pad.
  await dragOnScreen([pad.x + 20, pad.y + 90], [pad.x + 80, pad.y + 20], [pad.x + 200, pad.y + 80]);
  await button(page, "Lưu và dùng").click();
  await formClosed(page);
  await button(page, "Chữ ký").click();
  await button(page, "Chữ ký đã lưu 1").waitFor();
  await app.screenshot("pdf-signatures");
  // Deletes the signature that was kept from the drawing, so the next one has to come from a
  // picture.
  await button(page, "Xoá chữ ký này").click();
  await pickPicture(() => button(page, "Lấy từ ảnh…").click(), pngOf(0, 255, 0, 30));
  await place([300, 400]);
  await command("Chèn", "Con dấu", {});
  await place([290, 550]);
  await command("Chèn", "Điền chữ vào mẫu in", { "Nội dung": "Hà Nội" });
  await place([130, 545]);
  await command("Chèn", "Dấu tích");
  await place([50, 545]);
  await command("Chèn", "Dấu chéo");
  await place([70, 545]);
  await app.screenshot("pdf-form");

  const saved = await loadPdf(await savedFile());
  const fields = saved.getForm();
  expect(fields.getTextField("name").getText()).toBe("Nguyễn Thị Lan");
  expect(fields.getCheckBox("agreed").isChecked()).toBe(true);
  expect(fields.getRadioGroup("term").getSelected()).toBe("two");
  expect(fields.getDropdown("class").getSelected()).toEqual(["7B"]);
  expect(fields.getOptionList("days").getSelected()).toEqual(["T2", "T4"]);
  // The signature has the name of the field that it was drawn for. The prompt to sign must be gone
  // too, as the last check of this group tells.
  expect((await annotationsOf(file())).map(one => textAt(one, "DunmoFormField"))).toContain("head");
  // Again from the top: 600 - 400 = 200, the place of the green picture.
  expect(await colourAt(file(), 300, 200)).toEqual([0, 255, 0]);
  expect(await listPageImages(file())).toHaveLength(4);
  await page.getByLabel("agreed").waitFor();
  expect(await page.getByText("Ký vào đây").count()).toBe(0);

  await button(page, "Sửa ảnh có sẵn").click();
  await page.locator(".outline").first().waitFor({ state: "attached" });
  // The place where "Hà Nội" was put; it is corrected after a save, so the file must still tell it
  // apart from ordinary text.
  await click([130, 545]);
  await button(page, "Sửa chữ").click();
  await submit(page, { "Nội dung": "Huế" });
  await formClosed(page);
  const fills = readStaticFormFills(await loadPdf(await savedFile()));
  // It was put in before the tick and the cross, yet comes last now: the corrected text is written
  // anew behind them.
  expect(fills.map(fill => fill.text ?? fill.kind)).toEqual(["check", "cross", "Huế"]);

  const clip = (await page.getByLabel("name").boundingBox()) ?? undefined;
  const picture = () => app.window.screenshot({ clip });
  await page.locator('[aria-label="name"][data-drawn]').waitFor();
  const shown = await picture();
  await page.addStyleTag({ content: ".form-field { visibility: hidden }" });
  // Hiding the fields changes no pixel, so the name comes from the drawn page alone and is not
  // shown twice, one over the other.
  expect(shown.equals(await picture()), "only the page shows what the field holds").toBe(true);
});

test("a save leaves the field that is being typed in, and all text can be copied at once", async () => {
  const texts = Array.from({ length: 7 }, (_, i) => `Trang so ${i + 1}`);
  const bytes = await pdfOf(texts, ([first], document) =>
    document.getForm().createTextField("name").addToPage(first, { x: 50, y: 400, width: 200 }),
  );
  await open("Gõ tiếp.pdf", bytes);
  const field = page.getByLabel("name");
  const { keyboard } = app.window;
  await field.click();
  await keyboard.type("Le");
  await keyboard.press("Control+s");
  // Typed slowly, so that the save runs and ends between the letters.
  await keyboard.type(" Thi Anh", { delay: 60 });
  // Any beginning will do here, since how many letters the save still caught depends on timing.
  // The field itself must have lost none.
  await expect
    .poll(async () => (await loadPdf(file())).getForm().getTextField("name").getText())
    .toMatch(/^Le/);
  await keyboard.type(" Tho");
  expect(await field.inputValue()).toBe("Le Thi Anh Tho");
  await savedFile();
  expect((await loadPdf(file())).getForm().getTextField("name").getText()).toBe("Le Thi Anh Tho");

  await click([200, 300]);
  await keyboard.press("Control+z");
  expect(await field.inputValue(), "nothing is left to be undone").toBe("Le Thi Anh Tho");
  await keyboard.press("Control+a");
  // The number of line breaks between pages is left open, but the text of all seven must be there,
  // in order.
  expect((await copied()).split(/\n+/)).toEqual(texts);
});

test("a copy that comes a moment before the keyboard, as from the window's menu, is made", async () => {
  await open("Chép từ menu.pdf", await pdfOf(["Trang so 1"]));
  await click([200, 300]);
  await app.window.keyboard.press("Control+a");
  // Moves the keyboard out of the document's page, which is what the test is about.
  await app.page.getByRole("textbox", { name: "Hỏi Pirro" }).click();
  // A press reaches a page before the keyboard does.
  const early =
    page.evaluate<boolean>(`new Promise(copied => addEventListener("pointerdown", () => {
    document.dispatchEvent(new ClipboardEvent("copy", { cancelable: true }));
    copied(!document.hasFocus());
  }, { capture: true, once: true }))`);
  // `early` is awaited only after this click, which is what fulfils it; awaited before, it would
  // never end. The copy is sent from the capture phase of the press, while the old selection still
  // stands.
  await click([200, 300]);
  // Confirms that the page really did not have the keyboard when the copy came.
  expect(await early).toBe(true);
  expect(await pasted()).toBe("Trang so 1");
});

test("the rows of a table that is selected are copied with tabs between their cells", async () => {
  const rows = ["An 7 8", "Binh 5 9", "Chi 6 6"].map(row => row.split(" "));
  const bytes = await pdfOf([""], ([first]) => {
    for (const [y, row] of rows.entries())
      for (const [x, text] of row.entries())
        first.drawText(text, { x: 50 + 90 * x, y: 500 - 20 * y });
  });
  await open("Bảng điểm.pdf", bytes);
  // The last row has its text by now, so the drag can select the whole table.
  await page.getByText("Chi").waitFor();
  await drag([49, 505], [300, 464]);
  expect(await copied()).toBe(rows.map(row => row.join("\t")).join("\n"));
});

test("letters of another font, which are drawn after the rest of their line, are copied where they stand, and marked once", async () => {
  // In the order of drawing, with places that make up one line: L at 50, o at 56.7, "p 9A hoc t"
  // at 63.3, o at 117.4 and t at 124. Copied in drawing order it would be "Lp 9A hoc ttoo".
  const texts: [text: string, x: number][] = [
    ["L", 50],
    ["p 9A hoc t", 63.3],
    ["t", 124],
    ["o", 56.7],
    ["o", 117.4],
  ];
  const bytes = await pdfOf([""], ([first]) => {
    for (const [text, x] of texts) first.drawText(text, { x, y: 500 });
  });
  await open("Chữ vẽ sau.pdf", bytes);
  await page.getByText("p 9A").waitFor();
  await drag([49, 505], [140, 505]);
  expect(await copied()).toBe("Lop 9A hoc tot");

  await app.window.keyboard.press("Escape");
  await button(page, "Sửa và thêm chữ").click();
  await drag([49, 505], [140, 505]);
  await button(page, "Tô sáng").click();
  const marks = await annotationsOf(await savedFile());
  // Eight numbers are the four corners of a single box. One box for each drawn piece would give
  // 40.
  const [corners] = marks.flatMap(mark => mark.lookup(PDFName.of("QuadPoints")) ?? []);
  expect(corners, "of one box").toMatchObject({ array: { length: 8 } });
});

test("what is typed in the moment of a click is in the text that it opens, also during a save", async () => {
  await open("Gõ ngay.pdf", await pdfOf(["Ke hoach tuan\nHop to"]));
  await button(page, "Sửa và thêm chữ").click();
  const { mouse, keyboard } = app.window;
  // Each case is a place, the keys that follow the click at once, and the text expected in the
  // field. `before` is a key pressed just ahead of the click, and `isDouble` makes it a double
  // click. The cases build on one another: the click at 68 sets the caret behind "Ke ", Backspace
  // and "-" give "Ke-hoach tuan", and "!" goes to the end. The last one selects the word "ca" and
  // types "xa" over it.
  const cases: [at: Point, keys: string[], text: string, before?: string, isDouble?: true][] = [
    [[250, 500], ["m", "o", "i"], "moi"],
    // From one text straight into the next, also where there is none yet. What stays empty leaves no trace.
    [[250, 440], ["n", "u", "a"], "nua"],
    [[250, 400], [], ""],
    [[68, 504], ["Backspace", "-", "End", "!"], "Ke-hoach tuan!"],
    [[51, 484], ["c", "a", " "], "ca Hop to"],
    [[51, 504], ["1", ".", " "], "1. Ke-hoach tuan!", "Control+s"],
    [[53, 484], ["x", "a"], "xa Hop to", undefined, true],
  ];
  for (const [at, keys, text, before, isDouble] of cases) {
    // Awaited, so that only the press itself and the keys are in a hurry.
    await mouse.move(...(await onScreen(at)));
    if (before) await keyboard.press(before);
    // The calls start as the list is built, and none waits for the one before it to finish. The
    // keys thus follow the click without a pause in which the page could open the text.
    const clicks = (isDouble ? [1, 2] : [1]).flatMap(clickCount => [
      mouse.down({ clickCount }),
      mouse.up({ clickCount }),
    ]);
    await Promise.all([...clicks, ...keys.map(key => keyboard.press(key))]);
    await expect.poll(() => page.getByLabel("Chữ đang sửa").inputValue()).toBe(text);
  }
  // A text that opens only when she has clicked on takes no letters of the next one.
  await canHold(page);
  await page.evaluate("hold()");
  await click([250, 360]);
  await keyboard.press("p");
  await click([250, 320]);
  await expect
    .poll(async () => {
      // Lets the page go and holds it again in the same call, so it advances only a little with
      // each try. The poll can thus stop when the first text shows "p" and the second click has
      // not yet been served.
      await page.evaluate("letGo(); hold()");
      return page.getByLabel("Chữ đang sửa").inputValue();
    })
    .toBe("p");
  await keyboard.press("q");
  await page.evaluate("letGo()");
  // Only "q": the "p" has stayed with the text it was typed for.
  await expect.poll(() => page.getByLabel("Chữ đang sửa").inputValue()).toBe("q");
  // Whoever looks into a menu types on after it.
  await button(page, "Sửa").click();
  // Escape closes the menu, and "r" must go to the text that was open before, without a click.
  for (const key of ["Escape", "r"]) await keyboard.press(key);
  expect(await page.getByLabel("Chữ đang sửa").inputValue()).toBe("qr");
  await page.getByLabel("Chữ đang sửa").press("Escape");
  await page.getByLabel("Chữ đang sửa").waitFor({ state: "detached" });
  // They are for letters, and the text is written.
  for (const key of ["x", "Backspace", "Delete"]) await keyboard.press(key);
  // What is being typed is the last step of undo.
  await click([250, 280]);
  await keyboard.press("s");
  // Pressed while the text is still open: undo closes it and takes it back, and redo brings back
  // the "s".
  await button(page, "Hoàn tác").click();
  await page.getByLabel("Chữ đang sửa").waitFor({ state: "detached" });
  await button(page, "Làm lại").click();
  await savedFile();
  // The text that was opened at [250, 400] and left empty is not among them, nor are the keys
  // pressed while no text was open.
  expect(await textsOf(file())).toEqual(["1. Ke-hoach tuan! moi xa Hop to nua p qr s"]);
});

test("what is typed on a page stays there, however its user ends it, and words without a font stay open", async () => {
  await open("Giữ chữ.pdf", await pdfOf(["Ke hoach"]));
  await button(page, "Sửa và thêm chữ").click();
  const { mouse, keyboard } = app.window;
  const typing = page.getByLabel("Chữ đang sửa");
  // Keys are separated by spaces. "later" waits for the field to open before they are pressed, and
  // "at once" sends them right behind the click. Both ways must give the same result.
  const cases: [at: Point, keys: string, when: "at once" | "later"][] = [
    [[50, 440], "a Enter b Enter Enter Escape", "later"],
    [[50, 380], "c Enter d Escape", "at once"],
    [[51, 504], "End ! Escape", "later"],
    [[51, 504], "End ? Enter x", "at once"],
    [[50, 320], "g Escape Control+z", "later"],
    [[50, 280], "h Escape Control+z", "at once"],
  ];
  for (const [at, keys, when] of cases) {
    await mouse.move(...(await onScreen(at)));
    // A function, because the keys must not go out before it is called; the two mouse calls below
    // start at once.
    const press = () => Promise.all(keys.split(" ").map(key => keyboard.press(key)));
    const clicked = [mouse.down(), mouse.up()];
    if (when === "later") await typing.waitFor();
    await Promise.all([...clicked, press()]);
    await typing.waitFor({ state: "detached" });
  }
  // Takes back the last change that still stands, the "?" and "x" added to the first line. "g" and
  // "h" were already undone in their own cases.
  await button(page, "Hoàn tác").click();
  await click([50, 320]);
  await typing.waitFor();
  await keyboard.type("e");
  await click([50, 280]);
  await expect.poll(() => typing.inputValue()).toBe("");

  // A character from a private area of Unicode, to which the standard gives no shape, so it can
  // serve as one that no font has.
  const unwritable = "\u{F1234}";
  await keyboard.insertText(unwritable);
  await keyboard.press("Control+s");
  await page.getByText("Không sửa được chữ này").waitFor();
  const written = async () => (await textsOf(file())).join("").replaceAll(" ", "");
  // The save writes the rest and leaves out only the open text. "!" comes from the first line,
  // "ab" and "cd" from the two-line texts, and "e" from the one before this.
  await expect.poll(written).toBe("Kehoach!abcde");
  await keyboard.type("f");
  await keyboard.press("Escape");
  await page.getByText("bấm Esc để bỏ").waitFor();
  // The first Escape only warns, and the words stay. The second one, below, gives them up.
  expect(await typing.inputValue()).toBe(`${unwritable}f`);
  await keyboard.press("Escape");
  await typing.waitFor({ state: "detached" });
  await showsSaved(page);
});

test("whoever changes a form that calculates is told once that its totals stay as they are", async () => {
  const sums = await pdfOf([""], ([first], document) => {
    const form = document.getForm();
    const [one, total] = ["one", "total"].map((name, place) => {
      const field = form.createTextField(name);
      field.addToPage(first, { x: 50, y: 400 - 40 * place, width: 100 });
      return field;
    });
    total?.enableReadOnly();
    // The form's CO array lists the fields to be calculated and their order. With `total` in it,
    // the form counts as one that calculates.
    form.acroForm.dict.set(PDFName.of("CO"), document.context.obj([total?.ref]));
    one?.setText("200");
  });
  await open("Tổng.pdf", sums);
  const told = page.getByText("không tính");
  await page.getByLabel("one").fill("900");
  await told.waitFor();
  await button(page, "Đóng").click();
  // A second change after the message was closed must not bring it back.
  await page.getByLabel("one").fill("90");
  expect(await told.count()).toBe(0);
});

test("a save writes what is typed until then, and leaves the text open with its caret", async () => {
  await open("Gõ dở.pdf", await pdfOf(["Ke hoach"]));
  await button(page, "Sửa và thêm chữ").click();
  const { keyboard } = app.window;
  const typing = page.getByLabel("Chữ đang sửa");
  const letters = async () => (await textsOf(file())).join("").replaceAll(" ", "");
  // `written` is what the save puts in the file, without spaces, and `text` is what the field
  // holds afterwards. First case: "Lh" is saved with the caret before the "h", and the "e" typed
  // next lands there and makes "Leh", so the caret has not moved. In the second case the save
  // comes from the button, which must not take the keyboard from the text either.
  const cases: [at: Point, keys: string, written: string, text: string][] = [
    [[250, 400], "L h ArrowLeft Control+s e", "KehoachLh", "Leh"],
    [[51, 504], "End ! Lưu ?", "Kehoach!Leh", "Ke hoach!?"],
  ];
  for (const [at, keys, written, text] of cases) {
    await click(at);
    await typing.waitFor();
    for (const key of keys.split(" "))
      await (key === "Lưu" ? button(page, key).click() : keyboard.press(key));
    await expect.poll(letters).toBe(written);
    await showsUnsaved(page);
    expect(await typing.inputValue()).toBe(text);
    // Saves the letters that came after the first save; ending the text then must not make the
    // document unsaved again.
    await keyboard.press("Control+s");
    await showsSaved(page);
    await keyboard.press("Escape");
    await typing.waitFor({ state: "detached" });
  }
  await showsSaved(page);
  await command("Trang", "Chèn trang trắng", { "Sau trang": "1" });
  // The file itself has the new page, although no save was pressed after the command.
  await expect.poll(async () => (await loadPdf(file())).getPageCount()).toBe(2);
  expect(await letters()).toBe("Kehoach!?Leh");
});

test("a blank PDF that is saved amid its first words is named after all of them", async () => {
  await inNewTab(() => app.page.evaluate(() => tavri.docTabs.open("pdf")));
  await drawn();
  await button(page, "Sửa và thêm chữ").click();
  await click([60, 500]);
  const { keyboard } = app.window;
  await page.getByLabel("Chữ đang sửa").waitFor();
  await keyboard.type("Ke hoa");
  // Saved with half a word. The name must follow when the text is finished, and not stay at "Ke
  // hoa".
  await keyboard.press("Control+s");
  await showsSaved(page);
  await keyboard.type("ch tuan");
  await keyboard.press("Escape");
  await expect.poll(async () => (await activeTab())?.title).toBe("Ke hoach tuan.pdf");
});

test("text is corrected, moved, restyled and added; pictures are moved, replaced and deleted", async () => {
  const bytes = await pdfOf(["Ke hoach tuan\nMove me\nSecret words"], async ([first], document) => {
    const red = await document.embedPng(pngOf(255, 0, 0));
    // Three pictures of 40 by 20 side by side: the first will be moved and enlarged, the second
    // replaced and the third deleted.
    for (const x of [50, 120, 190]) first.drawImage(red, { x, y: 380, width: 40, height: 20 });
  });
  await open("Sửa.pdf", bytes);
  await button(page, "Sửa và thêm chữ").click();
  await click([68, 504]);
  // The bar shows where the click has set the caret: before the letter that was hit, not at the
  // end of the line.
  await page.getByLabel("Chữ đang sửa").pressSequentially("|");
  expect(await page.getByLabel("Chữ đang sửa").inputValue()).toBe("Ke |hoach tuan");
  await app.window.keyboard.press("Escape");
  await type([70, 504], "Kế hoạch tuần");
  await type([70, 464], "");
  await drag([70, 484], [170, 484]);
  await expect.poll(standIns).toBe(0);
  await type([200, 550], "Thêm vào");
  await button(page, "Kiểu chữ").click();
  await submit(page, { "Cỡ chữ": "20", Màu: "#0000ff" });
  await formClosed(page);

  await button(page, "Sửa ảnh có sẵn").click();
  await page.locator(".outline").first().waitFor({ state: "attached" });
  await drag([70, 390], [70, 420]);
  // After the first drag the picture spans 50 to 90 and 410 to 430. This one pulls its lower right
  // corner, which gives 50 to 130 and 390 to 430.
  await drag([90, 410], [130, 390]);
  await button(page, "Xuống dưới chữ").click();
  // Low enough to miss the enlarged first picture, which now reaches down to 390 beside this one.
  await click([150, 384]);
  // A square in place of a 40 by 20 picture keeps its shape: it becomes 20 by 20 in the middle,
  // from 130 to 150. Its 400 pixels are far more than that needs, and 20 / 72 * 200 makes 56, the
  // width looked for at the end.
  await pickPicture(() => button(page, "Thay ảnh").click(), pngOf(0, 255, 0, 400));
  await expect.poll(() => shownAt([140, 390])).toEqual([0, 255, 0]);
  await click([210, 390]);
  await app.window.keyboard.press("Delete");
  await pickPicture(() => command("Chèn", "Ảnh từ máy…"), pngOf(0, 0, 255, 30));
  // Its middle lies on the click: 30 by 30 around [320, 420]. Being square, it keeps the same
  // bounds when turned.
  await place([320, 420]);
  await button(page, "Xoay").click();
  await button(page, "Lên trên cùng").click();
  await app.screenshot("pdf-edits");

  const saved = await savedFile();
  const [added, corrected, moved, ...rest] = await textObjectsOf(saved);
  expect([added?.text, corrected?.text, moved?.text].map(text => text?.trim())).toEqual([
    "Thêm vào",
    "Kế hoạch tuần",
    "Move me",
  ]);
  // No other text is left, and the deleted words are gone from the bytes of the file, not merely
  // from view.
  expect([rest.length, moved?.bounds[0], await holds(saved, "Secret")]).toEqual([
    0,
    ...near(151),
    false,
  ]);
  expect(await listPageImages(saved)).toMatchObject([
    { rect: near(50, 390, 130, 430), aboveText: false },
    { rect: near(130, 380, 150, 400) },
    { rect: near(305, 405, 335, 435) },
  ]);
  expect(await colourAt(saved, 140, 210)).toEqual([0, 255, 0]);
  // 20 points, at 200 dots to the inch.
  expect(await holds(saved, "/Width 56")).toBe(true);
});

test("whoever corrects a line so that it runs past the edge of its page is told at once", async () => {
  await open("Quá mép.pdf", await pdfOf(["Ke hoach"]));
  await button(page, "Sửa và thêm chữ").click();
  const told = page.getByText("dài quá mép trang");
  await type([70, 504], "Kế hoạch tuần");
  expect(await told.count()).toBe(0);
  // About 170 letters, far too many for a page 400 wide; the short correction before it must raise
  // no message.
  await type([70, 504], "Kế hoạch tuần ".repeat(12));
  await told.waitFor();
  await app.screenshot("pdf-beyond");
});

test("a line that its page does not let go is given back while it is typed, and all else is saved", async () => {
  await open("Mực.pdf", await inkedPdf("Ke hoach"));
  await button(page, "Sửa và thêm chữ").click();
  await type([200, 400], "Thêm vào");
  // The click opens the line, which the application then cannot take out of its page. Only this
  // attempt may be dropped, and "Thêm vào" has to stay.
  await click([70, 504]);
  await page.getByText("Đã bỏ thay đổi vừa làm ở trang 1").waitFor();
  const typing = page.getByLabel("Chữ đang sửa");
  await typing.waitFor({ state: "detached" });
  // What has been typed by then stays, until its user gives it up.
  const { mouse, keyboard } = app.window;
  await mouse.move(...(await onScreen([51, 504])));
  // Sent together, so that the letter is in the field before the application finds that the line
  // cannot be changed. Unlike the untouched line before, this one must stay open.
  await Promise.all([mouse.down(), mouse.up(), keyboard.press("x")]);
  await page.getByText("bấm Esc để bỏ").waitFor();
  expect(await typing.inputValue()).toBe("xKe hoach");
  await typing.press("Escape");
  await typing.waitFor({ state: "detached" });
  const saved = await savedFile();
  // The line is there once and as it was, beside the added text.
  expect(await textsOf(saved)).toEqual(["Ke hoach Thêm vào"]);
  expect(await colourAt(saved, 200, 500)).toEqual([255, 0, 0]);
});

test("pages are ordered, turned and deleted, and the page tools change the file", async () => {
  await open("Trang.pdf", await pdfOf(["one", "two", "three", "four"]));
  // The order becomes two, one, three, four. "three" is then deleted, and "four" moves forward, is
  // turned right and moves back. "two" is turned left at the end, which leaves two, one, four with
  // 270, 0 and 90 degrees.
  await button(page, "Tới trang 2").dragTo(button(page, "Tới trang 1"));
  await command("Hiển thị", "Tới trang", { "Số trang": "3" });
  await page.getByText("Trang 3/4").waitFor();
  await button(page, "Xoá trang").click();
  await command("Trang", "Đưa trang lên trước");
  await page.getByText("Trang 2/3").waitFor();
  await command("Trang", "Xoay trang sang phải");
  await command("Trang", "Đưa trang ra sau");
  await page.getByText("Trang 3/3").waitFor();
  await button(page, "Tới trang 1").click();
  await command("Trang", "Xoay trang sang trái");
  await command("Sửa", "Thông tin tài liệu", { "Tiêu đề": "Sổ tay" });
  await formClosed(page);
  const saved = await savedFile();
  const pages = async () => pagesOf(await loadPdf(file()));
  // A deleted page must leave the file altogether, not only the list of pages.
  expect([await textsOf(saved), await holds(saved, "three")]).toEqual([
    ["two", "one", "four"],
    false,
  ]);
  expect((await pages()).map(one => one.getRotation().angle)).toEqual([270, 0, 90]);
  expect((await loadPdf(saved)).getTitle()).toBe("Sổ tay");

  const other = write("other.pdf", await pdfOf(["other"]));
  await command("Trang", "Chèn trang trắng", { "Sau trang": "2" });
  await formClosed(page);
  // After page 0 means before the first one. With the blank page this gives other, two, one,
  // blank, four.
  await command("Trang", "Chèn từ PDF khác", { "Sau trang": "0" });
  await pickInDialog(other);
  await formClosed(page);
  // Two pages give way to the single page of the other file, which leaves four in all.
  await command("Trang", "Thay bằng trang của PDF khác", { "Những trang": "2-3" });
  await pickInDialog(other);
  await formClosed(page);
  await command("Trang", "Đổi khổ giấy", {});
  await formClosed(page);
  await command("Trang", "Xén lề", { "Những trang": "1", "Xén phải": "50" });
  await formClosed(page);
  expect(await textsOf(file())).toEqual(["other", "other", "", "four"]);
  // The new paper is 595 by 842. The first page has lost half its width, and the last, which lies
  // turned by 90 degrees, has the long side as its width in the file.
  expect((await pages()).map(one => one.getCropBox().width)).toEqual(near(298, 595, 595, 842));
});

test("a page that was turned lies as it does while it is saved", async () => {
  await open("Xoay.pdf", await pdfOf(["one", "two"]));
  await command("Hiển thị", "Tới trang", { "Số trang": "2" });
  await command("Trang", "Xoay trang sang phải");
  await page.getByText("two").waitFor();
  // Notes in each frame whether the second page, counted from 0 in `data-page`, is wider than
  // high. The old canvas is kept to tell when a new one has come.
  await page.evaluate(`{
    window.canvas = document.querySelector('.sheet[data-page="1"] canvas');
    window.seen = new Set();
    const look = () => {
      const { offsetWidth, offsetHeight } = document.querySelector('.sheet[data-page="1"]');
      seen.add(offsetWidth > offsetHeight);
      requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  }`);
  await savedFile();
  const isDrawnAnew = `document.querySelector('.sheet[data-page="1"] canvas') !== canvas`;
  // Not by the page itself, whose policy lets it evaluate no text.
  await expect.poll(() => page.evaluate(isDrawnAnew)).toBe(true);
  // A page of 400 by 600 that was turned is wider than high. A single frame in its old position
  // would add false to the set.
  expect(await page.evaluate("[...seen]")).toEqual([true]);
  expect(await page.getByText("Không hiển thị được trang").count()).toBe(0);
});

test("new PDFs, pictures and Office files are made of what shows, and leave it unsaved", async () => {
  const original = await pdfOf(["gone", "one", "two", "three"]);
  await open("Nguồn.pdf", original);
  await button(page, "Xoá trang").click();
  // Kept aside, because opening each result replaces `path` and `page`.
  const [source, sourcePage] = [path, page];
  // Opens what the command makes, reads its texts and returns to the source. Only `page` is set
  // back; `path` stays at the result, so the checks below name `source`.
  const made = async (start: () => Promise<unknown>) => {
    await inNewTab(start);
    const texts = await textsOf(file());
    await showTab(source);
    page = sourcePage;
    await formClosed(page);
    return texts;
  };
  // The pages come in the order asked for, and are counted as they show: without "gone", the third
  // is "three".
  expect(
    await made(() => command("Trang", "Trích trang ra tệp mới", { "Những trang": "3, 1" })),
  ).toEqual(["three", "one"]);
  // Three pages that show and the four of the source's file, in which "gone" still exists: 7.
  expect(
    await made(() => command("Trang", "Gộp với PDF khác…").then(() => pickInDialog(source))),
  ).toHaveLength(7);
  expect(await made(() => command("Trang", "Ghép nhiều trang một tờ", {}))).toHaveLength(2);
  expect(await made(() => command("Trang", "Cắt mỗi trang thành nhiều phần", {}))).toHaveLength(6);

  const out = join(documents, "out");
  mkdirSync(out);
  for (const [menu, label] of [
    ["Trang", "Tách thành nhiều tệp"],
    ["Xuất", "Ảnh PNG"],
  ] as const) {
    await command(menu, label, {});
    await pickInDialog(out);
    await formClosed(page);
  }
  expect(readdirSync(out).join(" ").replaceAll("Nguồn", "")).toBe(
    "-1.pdf -2.pdf -3.pdf -p1.png -p2.png -p3.png",
  );
  for (const [label, extension] of [
    ["Word", "docx"],
    ["Excel", "xlsx"],
    ["PowerPoint", "pptx"],
  ]) {
    await command("Xuất", `Tệp ${label}`);
    await page.getByText(`Nguồn.${extension}`).waitFor();
    expect(
      (await readZip(readFileSync(join(saveFolder, `Nguồn.${extension}`)))).size,
    ).toBeGreaterThan(4);
    await showTab(source);
  }
  // The file is the same byte for byte, so nothing made from it has saved the deletion. Undo still
  // brings the page back.
  expect(readFileSync(source).equals(original)).toBe(true);
  await button(page, "Hoàn tác").click();
  await page.getByText("gone").waitFor();
});

test("a blank PDF takes the name of its text, asks before closing, and goes to Drive", async () => {
  await inNewTab(() => app.page.evaluate(() => tavri.docTabs.open("pdf")));
  await drawn();
  await button(page, "Sửa và thêm chữ").click();
  await type([50, 550], "Thông báo họp");
  const blank = (await activeTab())?.id ?? "";
  // Not awaited yet: it ends only when the question is answered, which the next step does.
  const closed = app.page.evaluate(id => tavri.docTabs.close(id), blank);
  await app.window.getByRole("button", { name: "Lưu", exact: true }).click();
  expect(await closed).toBe(true);

  // Nobody typed a name or chose a place. The file is in the default folder under the words
  // written on its page.
  await openFile(join(saveFolder, "Thông báo họp.pdf"));
  await page.getByText("Thông báo họp", { exact: true }).waitFor();
  const saveTo = async (place: string) => {
    await page.locator(".pages").press("Control+Shift+S");
    await page.getByLabel(place).check();
    await page.getByRole("dialog").getByRole("button", { name: "Lưu", exact: true }).click();
  };
  await saveTo("Màn hình nền");
  await expect.poll(async () => (await activeTab())?.filePath).toContain("Desktop");
  await showsSaved(page);
  await page.locator(".pages").press("Control+Shift+S");
  await button(page, "Nơi khác trên máy…").click();
  // Typed without an extension, which the application adds.
  await app.window.locator(".file-dialog input").fill("Khác");
  await app.window.keyboard.press("Enter");
  await page.getByText("Khác.pdf").waitFor();
  await showsSaved(page);
  await saveTo("Drive của tôi");
  await page.getByText("trên Drive").waitFor();
  await command("Trang", "Xoay trang sang phải");
  await savedFile();
  await page.getByText("trên Drive").waitFor();
  // The tab has moved to another file since it was opened, so its present path is asked for;
  // `path` still names the first one.
  const copy = await loadPdf(readFileSync((await activeTab())?.filePath ?? ""));
  expect(pagesOf(copy)[0]?.getRotation().angle).toBe(90);
});

test("the agent corrects, reads what the page then shows, marks, and leads to a page", async () => {
  await open("Hỏi.pdf", await pdfOf(["A small mistaek here", "Last page"]));
  // The question is made of these names and their inputs, written one after another. Their order
  // counts: the text is read after the correction and before any save, so the answer must show the
  // changed page and not the file.
  const calls = {
    replace_text: { page: 1, oldText: "mistaek", newText: "mistake" },
    read_pages: {},
    mark_text: { page: 1, text: "small", note: "Xem" },
    go_to_page: { page: 2 },
  };
  const question = app.page.getByRole("textbox", { name: "Hỏi Pirro" });
  await question.fill(
    Object.entries(calls)
      .map(([name, input]) => `${name} ${JSON.stringify(input)}`)
      .join(" "),
  );
  await question.press("Enter");
  await app.page.locator("code", { hasText: "A small mistake here" }).waitFor();
  await page.getByText("Trang 2/2").waitFor();
  const saved = await savedFile();
  expect((await textsOf(saved))[0]).toBe("A small mistake here");
  // One call with a note makes two annotations, the mark and the note.
  expect((await annotationsOf(saved)).map(subtypeOf)).toEqual(["Highlight", "Text"]);
});

test("of many pages only those in sight are drawn; a protected file is only read, and a broken one says so", async () => {
  const texts = Array.from({ length: 300 }, (_, i) => `page ${i + 1}`);
  // A link on the first page leads to page 100. The page before that is made 300 high and not 600,
  // which the application has to cope with when it scrolls there.
  const linked = await pdfOf(texts, (pages, { context }) => {
    const link = { Subtype: "Link", Rect: [50, 495, 90, 510], Dest: [pages[99]?.ref, "Fit"] };
    pages[0].node.addAnnot(context.register(context.obj(link)));
    pages[98]?.setMediaBox(0, 0, 400, 300);
  });
  await open("Dài.pdf", linked);
  await page.getByRole("link").click();
  await page.getByText("Trang 100/300").waitFor();
  const boxOf = async (place: number) =>
    (await page.locator(".sheet").nth(place).boundingBox()) ?? { width: 0, height: 0, y: 0 };
  const width = async () => (await boxOf(0)).width;
  // The page above turns out to be lower than the first one.
  await expect.poll(async () => (await boxOf(98)).height).toBeLessThan(await width());
  const top = (await page.locator(".pages").boundingBox())?.y ?? 0;
  // Page 100 must stay 12 below the upper edge, within half a pixel, although the page above it
  // has shrunk.
  await expect.poll(async () => (await boxOf(99)).y - top).toBeCloseTo(12, 0);
  const fitted = await width();
  await button(page, "Thu nhỏ").click();
  expect(await width()).toBeLessThan(fitted);
  await command("Hiển thị", "Vừa bề ngang");
  await button(page, "Phóng to").click();
  expect(await width()).toBeGreaterThan(fitted);
  await command("Hiển thị", "Trang thu nhỏ");
  await command("Hiển thị", "Tới trang", { "Số trang": "250" });
  await page.getByText("page 250").waitFor();
  // Counts the small pictures of the pages too, and still allows only 5 canvases for 300 pages.
  expect(await page.locator("canvas").count()).toBeLessThan(6);

  await openFile(write("Khoá.pdf", await protectedPdf(await pdfOf(["hidden"]), "mở")));
  await page.getByLabel("Mật khẩu").fill("sai");
  await button(page, "Mở").click();
  await page.getByText("chưa đúng").waitFor();
  // No click comes before it: after a wrong password the field must have the keyboard and take the
  // new one in place of the old. The line break presses Enter.
  await app.window.keyboard.type("mở\n");
  await page.getByText("hidden").waitFor();
  await page.getByText("chỉ xem được").waitFor();
  expect(await button(page, "Tô sáng").isDisabled()).toBe(true);

  // Plain text under the name of a PDF. No page will ever be drawn, so only the message can be
  // awaited.
  await openFile(write("Hỏng.pdf", "no PDF at all"));
  await page.getByText("tệp bị hỏng hoặc không đúng loại").waitFor();
});
