/*
 * Edits workbooks through the grid as a user would, with keys, pointer, menus and forms, and
 * checks both what the cells show and what the saved file holds. The helpers act on `page`, the
 * frame of the workbook opened last, which `open` replaces. The first tests share one workbook and
 * build on each other's values, so their order matters and a changed mark shifts later results.
 * From the CSV test on, most write and open a workbook of their own, while a few go on with the
 * one left open before them.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import axe from "axe-core";
import type { Frame } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { readZip, writeZip } from "../main/common/archive/zip.ts";
import { pngOf } from "../main/pdf/testing.ts";
import { book, cells, relationships } from "../main/workbook/testing/books.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { apply, choose, type FormValues, formClosed, showsSaved, submit } from "./frame.ts";

const folder = mkdtempSync(join(tmpdir(), "tavri-sheets-"));
const path = join(folder, "Lớp 6A.xlsx");
let app: RunningApplication;
let page: Frame;

beforeAll(async () => {
  // The average starts at (4 + 8) / 2 = 6, and the cell on the second sheet, which doubles it, at
  // 12.
  await written(basename(path), {
    Diem: cells({ B2: 4, B3: 8, B4: "=AVERAGE(B2:B3)" }),
    Tong: cells({ A1: "=Diem!B4*2" }),
  });
  app = await startApplication({ folder: join(folder, "profile"), env: { HOME: folder } });
  await app.signIn();
  await open(path);
});
// A quit would ask about what is not saved.
afterAll(() => app.end("SIGKILL"));

async function written(
  name: string,
  sheets: Record<string, string>,
  others: Record<string, string> = {},
): Promise<string> {
  // `others` adds parts such as styles. The package's root relationships come last, so they win
  // over an entry of the same name, and lead a reader to the workbook part.
  const parts = book(sheets, {
    ...others,
    "_rels/.rels": relationships(["officeDocument", "xl/workbook.xml"]),
  });
  const entries = Object.entries(parts).map(([part, text]) => [part, Buffer.from(text)] as const);
  writeFileSync(join(folder, name), await writeZip(entries));
  return join(folder, name);
}

async function open(file: string): Promise<void> {
  // From here on every helper works on the new frame. Waiting for a first cell keeps keys from
  // being pressed before there is a grid to take them.
  page = await app.openDocument("sheets", file);
  await page.getByRole("gridcell").first().waitFor({ state: "attached" });
}

const press = (keys: string) => app.window.keyboard.press(keys);

async function goTo(address: string): Promise<void> {
  await page.getByLabel("Địa chỉ ô").fill(address);
  await press("Enter");
}

async function type(address: string, ...inputs: string[]): Promise<void> {
  await goTo(address);
  // Enter confirms an input and moves one cell down, so several inputs fill a column: “PT006” and
  // “PT007” from F1 land in F1 and F2.
  for (const input of inputs) {
    await app.window.keyboard.type(input);
    await press("Enter");
  }
}

function shows(address: string, text: string) {
  // Takes a single column letter followed by the row: “B4” gives column 66 - 64 = 2 and row 4. A
  // cell that the grid has not rendered yields an empty text, so expecting "" also passes for a
  // cell out of sight.
  const cell = `[aria-rowindex="${address.slice(1)}"] > [aria-colindex="${address.charCodeAt(0) - 64}"]`;
  return expect.poll(async () => (await page.locator(cell).allTextContents()).join("")).toBe(text);
}

async function save(): Promise<void> {
  await press("Control+s");
  await showsSaved(page);
}

/**
 * Reads the first workbook, whichever one is open. A part that is missing comes back as an empty
 * string.
 */
const stored = async (part: string) =>
  String(Buffer.from((await readZip(readFileSync(path))).get(part) ?? []));

test("the averages follow a typed mark, its undo, and a pupil who is put in between", async () => {
  // Inputs and results use the decimal comma: (7,5 + 8) / 2 = 7,75.
  await type("B2", "7,5");
  await shows("B4", "7,75");
  await press("Control+z");
  await shows("B4", "6");
  await goTo("B3");
  await press("Shift+Space");
  await choose(page, "Hàng và cột", "Chèn hàng phía trên");
  // The new row is empty and doesn't count, so (4 + 8) / 2 stays 6, now in B5. With 9 in between
  // it is 21 / 3 = 7, and the other sheet doubles that to 14.
  await shows("B5", "6");
  await type("B3", "9");
  await shows("B5", "7");

  await save();
  expect(await stored("xl/worksheets/sheet1.xml")).toContain("<f>AVERAGE(B2:B4)</f><v>7</v>");
  expect(await stored("xl/worksheets/sheet2.xml")).toContain("<f>Diem!B5*2</f><v>14</v>");
});

test("undo and redo go on beyond a save, also over a row that was put in", async () => {
  // The first undo takes back the 9 and the second the inserted row, which brings the average back
  // to B4 and its range back to B2:B3. Two redos restore both for the tests that follow.
  await press("Control+z");
  await press("Control+z");
  await shows("B4", "6");
  await save();
  expect(await stored("xl/worksheets/sheet1.xml")).toContain("<f>AVERAGE(B2:B3)</f>");
  await press("Control+y");
  await press("Control+y");
  await shows("B5", "7");
  await save();
});

test("what is typed during a save waits for it, also when it puts back what stood there", async () => {
  await type("B3", "6");
  // Pressed without waiting, so that the next inputs arrive while the save may still be running.
  // The 3 and then the 6 end at the very value being saved, and the average must be (4 + 6 + 8) /
  // 3 = 6. The closing 9 restores the mark that later tests count on.
  await press("Control+s");
  await type("B3", "3");
  await type("B3", "6");
  await shows("B5", "6");
  await type("B3", "9");
  await save();
});

test("Ctrl+Backspace brings the selected cell back into sight, and leaves what it says", async () => {
  await goTo("B3");
  await page.getByRole("grid").hover();
  await app.window.mouse.wheel(0, 5000);
  // Empty because the row has been scrolled out of the rendered part. Afterwards the 9 shows that
  // the key moved the view and deleted nothing.
  await shows("B3", "");
  await press("Control+Backspace");
  await shows("B3", "9");
});

test("a formula takes a reference from another sheet", async () => {
  await goTo("D1");
  await app.window.keyboard.type("=1+");
  await page.getByRole("tab", { name: "Tong" }).click();
  // The cell that shows 14 is the doubled average, 2 * 7. Clicking it while the formula is being
  // typed inserts a reference, and 1 + 14 gives 15 back on the first sheet.
  await page.getByRole("gridcell", { name: "14" }).click();
  await press("Enter");
  await shows("D1", "15");
});

test("the grid holds the pointer while it drags, and hears of a button that is let go beside it", async () => {
  await page.getByRole("grid").hover({ position: { x: 100, y: 60 } });
  // A test tool's own mouse is given to whatever lies under it.
  const isHeld = () => page.evaluate("document.querySelector('.grid').hasPointerCapture(1)");
  await app.window.mouse.down();
  await expect.poll(isHeld).toBe(true);
  await app.window.mouse.up();
  await expect.poll(isHeld).toBe(false);
});

test("a picture is picked among pictures alone, and is in the saved workbook", async () => {
  mkdirSync(join(folder, "Documents"), { recursive: true });
  // Both files hold the same PNG bytes, so it is the name that decides what the dialog offers.
  for (const name of ["lớp.png", "lớp.txt"])
    writeFileSync(join(folder, "Documents", name), pngOf(255, 0, 0, 40));
  await goTo("D2");
  await choose(page, "Chèn", "Ảnh");
  const files = app.window.getByRole("option");
  await files.getByText("lớp.png").waitFor();
  expect(await files.getByText("lớp.txt").count()).toBe(0);
  await files.getByText("lớp.png").dblclick();
  await page.locator(".drawing img").waitFor();
  await save();
  const parts = [...(await readZip(readFileSync(path))).keys()];
  expect(parts).toContainEqual(expect.stringMatching(/^xl\/media\/.*\.png$/));
});

test("a column makes room for a date", async () => {
  await type("E1", "25/12/2013");
  await shows("E1", "25/12/2013");
});

test("an input method writes its first word into a cell, and Enter does not leave while it composes", async () => {
  await goTo("A2");
  // The composition is sent through the browser's debugging protocol, since ordinary key presses
  // don't pass through an input method.
  const input = await app.window.context().newCDPSession(app.window);
  for (const text of ["N", "Nguye", "Nguyễ"])
    await input.send("Input.imeSetComposition", {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  // Key code 229 is what browsers report while an input method handles a key. This Enter must not
  // confirm the cell: had it done so, the committed word would have landed in A3.
  await input.send("Input.dispatchKeyEvent", {
    type: "rawKeyDown",
    key: "Enter",
    windowsVirtualKeyCode: 229,
  });
  await input.send("Input.insertText", { text: "Nguyễn" });
  await press("Enter");
  await shows("A2", "Nguyễn");
  await shows("A3", "");
});

test("a mark that its rule refuses comes back, and the next one that is typed is no end of it", async () => {
  // The form is applied with its defaults, which refuse 75 as a mark. The field keeps the refused
  // text.
  await goTo("B2:B4");
  await choose(page, "Dữ liệu", "Giới hạn giá trị nhập");
  await page.getByRole("button", { name: "Áp dụng" }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await type("B2", "75");
  await page.getByRole("alert").getByText("không hợp lệ cho ô B2").waitFor();
  expect(await page.getByLabel("Nội dung ô").inputValue()).toBe("75");
  // The 7 has to replace the 75: appended, it would make 757. The average is then (7 + 9 + 8) / 3
  // = 8.
  await app.window.keyboard.type("7");
  await press("Enter");
  await shows("B5", "8");
});

// Each case gives a form one bad value and expects part of the message shown in the dialog. The
// sheet in “tong!a1:b4” is recognised despite its lower case, and then refused for being another
// sheet than the current one.
test.each<[menu: string, command: string, values: FormValues, fault: string]>([
  ["Hàng và cột", "Chiều cao hàng", { "Chiều cao": "0" }, "cần là số từ 1 đến 409"],
  ["Dữ liệu", "Sắp xếp", { Vùng: "tong!a1:b4" }, "nằm ở trang tính khác"],
  ["Dữ liệu", "Tạo bảng", { Vùng: "tong!a1:b4" }, "nằm ở trang tính khác"],
  ["Dữ liệu", "Giới hạn", { "Cho phép": "date" }, "“0” không phải là ngày"],
  [
    "Định dạng",
    "có điều kiện",
    { "Điều kiện": "top10", "Giá trị": "10%" },
    "không phải là số nguyên",
  ],
])("%s, %s: %j is refused in words", async (menu, command, values, fault) => {
  await goTo("B2");
  await choose(page, menu, command);
  await submit(page, values);
  await page.getByRole("dialog").getByText(fault).waitFor();
  // A refused form stays open, and has to be closed before the next case can use the menu.
  await press("Escape");
  await formClosed(page);
});

test("copied formulas follow, also into a sheet that is not saved yet", async () => {
  // Copies 7, 9, 8 and their average. Pasted at A1 of the new sheet, the formula covers A1:A3 and
  // shows 8. With 1 in A1 it is 18 / 3 = 6, and with 10, after the save, 27 / 3 = 9.
  await goTo("B2:B5");
  await press("Control+c");
  await page.getByRole("button", { name: "Thêm trang tính" }).click();
  await page.getByRole("tab", { name: "Trang3", selected: true }).waitFor();
  await press("Control+v");
  await shows("A4", "8");
  await type("A1", "1");
  await shows("A4", "6");
  await save();
  await type("A1", "10");
  await shows("A4", "9");
});

test("no key of a search reaches a cell", async () => {
  await type("F1", "PT006", "PT007");
  await goTo("A1");
  await press("Control+f");
  // “pt00” fits both cells whatever the case, “pt007” just F2, where the search must end.
  // Control+A selects the sought text, so the second word replaces the first. A key that went to
  // the grid instead would spoil F1 or F2.
  for (const sought of ["pt00", "pt007"]) {
    await app.window.keyboard.type(sought);
    await press("Enter");
    await press("F3");
    await press("Control+a");
  }
  await expect.poll(() => page.getByLabel("Địa chỉ ô").inputValue()).toBe("F2");
  await press("Escape");
  await shows("F1", "PT006");
  await shows("F2", "PT007");
  await type("F1", "", "");
});

test("the agent writes cells as one step of undo", async () => {
  // The largest of 10, 9 and 8, left in A1:A3 by the copied marks, is 10. One undo must clear both
  // the heading and the formula.
  const blocks = [{ start: "C1", rows: [["Cao nhất"], ["=MAX(A1:A3)"]] }];
  const question = app.page.getByRole("textbox", { name: "Hỏi Pirro" });
  await question.fill(`write_cells ${JSON.stringify({ blocks })}`);
  await question.press("Enter");
  await shows("C2", "10");
  await page.getByRole("button", { name: "Hoàn tác" }).click();
  await shows("C1", "");
  await shows("C2", "");
});

test("what nobody edits in a CSV file is written back as it was read", async () => {
  const csv = join(folder, "Điểm.csv");
  // Values that are easily spoiled: “10E1” could turn into a number, “007” lose its zeros, and
  // “8.0” or “150.000” be formatted anew.
  const untouched = "Lớp;Điểm;Phí\r\n10E1;8,5;150.000\r\n007;8.0;1.000\r\n";
  writeFileSync(csv, `${untouched}6A;5;\r\n`);
  await open(csv);
  await type("E1", "=SUM(B2:B4)");
  // 8,5 + 8 + 5 = 21,5, so “8.0” counts as a number even though its text is kept.
  await shows("E1", "21,5");
  await type("E1", "Ghi chú");
  await type("B4", "7,5");
  await press("Control+s");
  await app.window.getByRole("button", { name: /CSV/ }).click();
  // The note in E1 widens the table to five columns, so rows of three fields gain two empty ones
  // at the end. In the first row the note fills the last of them. Apart from that and the byte
  // order mark, the untouched rows are as they were.
  await expect
    .poll(() => readFileSync(csv, "utf8"))
    .toBe(
      `\ufeff${untouched.replaceAll("\r\n", ";;\r\n").replace(";;", ";;Ghi chú")}6A;7,5;;;\r\n`,
    );
});

test("subtotals follow a filter, whose criteria outlive a save; an array fills its cells", async () => {
  await open(
    await written("Lọc.xlsx", {
      S: cells({
        ...{
          A1: "<is><t>Điểm</t></is>",
          C1: '<f t="array" ref="C1:D1">A2*{1,2}</f><v>4</v>',
          D1: 8,
        },
        ...{ A2: 4, A3: 9, A4: "=SUBTOTAL(9,A2:A3)" },
      }),
    }),
  );
  await type("A2", "3");
  // The array formula multiplies A2 by 1 and 2, so a 3 gives 3 in C1 and 6 in D1. D1 belongs to
  // that formula and refuses an input of its own.
  await shows("D1", "6");
  await type("D1", "1");
  await page.getByText("vùng C1:D1 do một công thức mảng điền").waitFor();
  await press("Escape");
  await goTo("A1:A4");
  await choose(page, "Dữ liệu", "Bộ lọc");
  const showFilter = () => page.getByRole("button", { name: /^Lọc.*Điểm/ }).click();
  await showFilter();
  await page.getByRole("dialog").getByLabel("9", { exact: true }).check();
  await page.getByRole("button", { name: "Áp dụng" }).click();
  // SUBTOTAL leaves out rows hidden by the filter, so the 3 drops out of the sum and 9 remains.
  await shows("A4", "9");
  await save();
  await shows("D1", "6");
  await showFilter();
  expect(await page.getByRole("dialog").getByLabel("9", { exact: true }).isChecked()).toBe(true);
  await press("Escape");
});

test("a filter brings the rows that pass it into sight, from wherever it was asked for", async () => {
  // A2 to A61 hold 5, except for a 9 in A3. The filter is asked for at the far end, and the single
  // row that passes lies near the top, so the grid must scroll back to 0.
  const marks = Array.from({ length: 60 }, (_, i) => [`A${i + 2}`, i === 1 ? 9 : 5]);
  const list = cells({ A1: "<is><t>Điểm</t></is>", ...Object.fromEntries(marks) });
  await open(await written("Dài.xlsx", { S: list }));
  await goTo("A61");
  await choose(page, "Dữ liệu", "Bộ lọc");
  await choose(page, "Dữ liệu", "Lọc theo cột này");
  await apply(page, { "9": true });
  await expect.poll(() => page.getByRole("grid").evaluate(grid => grid.scrollTop)).toBe(0);
  await shows("A3", "9");
});

test("keys mean the selected chart: it is cut and copied, and the cell clicked before stays", async () => {
  const marks = { A1: "<is><t>Tên</t></is>", B1: "<is><t>Điểm</t></is>", A2: "<is><t>An</t></is>" };
  const sheets = { S: cells({ ...marks, B2: 4, B3: "=B2*2" }), T: cells({ A1: 5 }) };
  const file = await written("Biểu đồ.xlsx", sheets);
  await open(file);
  await goTo("B3");
  await choose(page, "Chèn", "Biểu đồ");
  await apply(page, { "Vùng dữ liệu": "A1:B2" });
  await page.locator(".grid figure.is-selected").waitFor();
  // With the chart selected, neither the digit nor Control+D may reach B3, the cell clicked
  // before. It still shows 2 * 4 = 8 after the chart has been cut and pasted.
  await app.window.keyboard.type("7");
  await press("Control+d");
  await press("Control+x");
  await expect.poll(() => page.locator(".grid figure").count()).toBe(0);
  await press("Control+v");
  await page.locator(".grid figure.is-selected").waitFor();
  await shows("B3", "8");
  await press("Control+c");
  await page.getByRole("tab", { name: "T", exact: true }).click();
  await press("Control+v");
  await page.locator(".grid figure.is-selected").waitFor();
  await save();
  const saved = await readZip(readFileSync(file));
  const charts = [...saved.keys()].filter(name => name.startsWith("xl/charts/chart"));
  // The copy on sheet T keeps pointing at the data on S instead of at the same cells of its own
  // sheet.
  expect(charts.map(name => String(Buffer.from(saved.get(name) ?? [])))).toEqual([
    expect.stringContaining("S!$B$2"),
    expect.stringContaining("S!$B$2"),
  ]);
  // The chart is still on the clipboard from the copy, and a text document takes it as a picture.
  const paper = await app.openDocument("docs");
  await paper.locator(".ProseMirror").click();
  await press("Control+v");
  await paper.locator(".ProseMirror img[src]").waitFor();
});

test("for a screen reader the grid holds rows of cells alone, and Tab leads through it into their field", async () => {
  const marks = cells({ A1: "<is><t>Điểm</t></is>", A2: 4 });
  await open(await written("Đọc.xlsx", { S: marks }));
  // A filter and a chart are put in first, so that the check also covers what they add to the
  // grid.
  await choose(page, "Dữ liệu", "Bộ lọc");
  await choose(page, "Chèn", "Biểu đồ");
  await apply(page, {});
  await page.locator(".grid figure").waitFor();
  // The checker's source is placed in the script so that it runs inside the frame. Each finding
  // becomes its rule and the element's markup, which makes a failed comparison readable.
  const faults = await page.evaluate(`(async () => {
    ${axe.source};
    const { violations } = await axe.run(".grid-window", { iframes: false });
    return violations.flatMap(({ id, nodes }) => nodes.map(node => id + ": " + node.html));
  })()`);
  expect(faults).toEqual([]);
  await page.getByLabel("Thanh công thức").focus();
  await press("Tab");
  await page.locator('[aria-label="Nội dung ô"]:focus').waitFor();
});

/** How far the marks over a capital in the first cell would rise above it. */
const risingMarks = `(() => {
  const cell = document.querySelector("[role=gridcell]");
  const baseline = cell.appendChild(document.createElement("span"));
  baseline.style.cssText = "position: static; display: inline-block";
  const pen = new OffscreenCanvas(1, 1).getContext("2d");
  pen.font = getComputedStyle(cell).font;
  const ink = baseline.getBoundingClientRect().bottom - pen.measureText("Ẵ").actualBoundingBoxAscent;
  baseline.remove();
  return cell.getBoundingClientRect().top - ink;
})()`;

test("the marks over capitals stay in a low first row", async () => {
  // Gives the row a fixed 15 points. `customHeight` marks this as set by the user, so the row
  // can't simply grow to fit the marks.
  const low = cells({ A1: 1 }).replace('r="1"', 'r="1" ht="15" customHeight="1"');
  const font = '<font><sz val="12"/><name val="Times New Roman"/></font>';
  const styles = `<styleSheet><fonts>${font}</fonts><cellXfs><xf fontId="0"/></cellXfs></styleSheet>`;
  await open(await written("Thấp.xlsx", { Diem: low }, { "xl/styles.xml": styles }));
  // Zero or less means that the highest ink starts at or below the top edge of the cell.
  expect(await page.evaluate(risingMarks)).toBeLessThanOrEqual(0);
});

/** A sheet whose cells break their lines, and have this font. */
function openWrapped(sheet: string, font: string): Promise<void> {
  const xf = '<xf fontId="0"><alignment wrapText="1"/></xf>';
  const styles = `<styleSheet><fonts><font><sz val="12"/><name val="${font}"/></font></fonts><fills/><cellXfs>${xf}</cellXfs></styleSheet>`;
  // The file is named after the font, so a second call with the same font overwrites the first
  // workbook.
  return written(`${font}.xlsx`, { Diem: sheet }, { "xl/styles.xml": styles }).then(open);
}

const heightOf = async (place: string) =>
  (await page.locator(place).first().boundingBox())?.height ?? 0;

test("a remark stays in sight when it is saved, in a row whose height the file has fitted to an older one", async () => {
  // Without `customHeight` the 15 points are merely an earlier fit, and the row may grow. Saving
  // must keep the new height and not fall back to the one in the file.
  await openWrapped(cells({ A1: 1 }).replace('r="1"', 'r="1" ht="15"'), "Arial");
  await type("A1", "Tiến bộ nhiều trong học kì này");
  const cell = '[aria-rowindex="1"] > [aria-colindex="1"]';
  await expect.poll(() => heightOf(cell)).toBeGreaterThan(60);
  const height = await heightOf(cell);
  await save();
  expect(await heightOf(cell)).toBe(height);
});

test("a row is as high as its remark in a column that was hidden when it was saved, and that gets narrower", async () => {
  await openWrapped(cells({ A1: 8 }).replace('r="1"', 'r="1" ht="15"'), "Tahoma");
  const height = () => heightOf('[aria-rowindex="1"] > [aria-colindex="1"]');
  await type("B1", "Tiến bộ nhiều trong học kì này");
  await expect.poll(height).toBeGreaterThan(60);
  const before = await height();
  await goTo("B1");
  await choose(page, "Hàng và cột", "Ẩn cột");
  // The save happens while the column with the long remark is hidden. The row must still keep the
  // height that this remark needs.
  await type("A1", "9");
  await save();
  expect(await height()).toBe(before);
  // The selection spans the hidden column from both sides, which is how the command reaches it. At
  // width 5 the remark breaks into more lines, and the row must grow again.
  await goTo("A1:C1");
  await choose(page, "Hàng và cột", "Hiện lại hàng và cột");
  await goTo("B1");
  await choose(page, "Hàng và cột", "Độ rộng cột");
  await apply(page, { "Độ rộng": "5" });
  await expect.poll(height).toBeGreaterThan(before + 15);
});

test("rows shrink in the file with their remarks, also where a hundred of these go at once", async () => {
  const remark = "<is><t>Tiến bộ nhiều trong học kì này</t></is>";
  const remarks = Array.from({ length: 110 }, (_, row) => [`A${row + 1}`, remark]);
  const font = "Times New Roman";
  await openWrapped(cells(Object.fromEntries(remarks)).replaceAll("<row ", '<row ht="90" '), font);
  await type("A1", "Tốt");
  // Row 2 is edited beside its remark, which still needs the room, so this row alone stays at 90.
  await type("B2", "8");
  await goTo("A3:A110");
  await press("Delete");
  await save();
  const parts = await readZip(readFileSync(join(folder, `${font}.xlsx`)));
  const xml = String(Buffer.from(parts.get("xl/worksheets/sheet1.xml") ?? []));
  const heights = Array.from(xml.matchAll(/ ht="([^"]*)/g), ([, height]) => height);
  // Row 1 now has a short word and rows 3 to 110, 108 in all, are empty, so these 109 shrink to
  // 15. The leading space in the pattern keeps it from matching the end of longer attribute names.
  expect(heights).toEqual(["15", "90", ...Array(108).fill("15")]);
});

test("a row is as high as its words, also in a font from before Unicode", async () => {
  await openWrapped(cells({ A1: 1 }), "VNI-Times");
  await type("A1", '=REPT("toå ";20)');
  await expect.poll(() => heightOf(".cell-text > span")).toBeGreaterThan(30);
  const row = await heightOf('[aria-rowindex="1"] > [aria-colindex="1"]');
  // The row must follow the height of the text as drawn, with less than 10 pixels between them.
  expect(Math.abs(row - (await heightOf(".cell-text > span")))).toBeLessThan(10);
});

/** Whether the headings reach to the grid's edge when the browser paints it, at each of these widths. */
const headingsPainted = `(async () => {
  const grid = document.querySelector(".grid");
  const isCovered = [];
  for (const width of ["20rem", ""]) {
    grid.style.width = width;
    // The last to be told of a size is told right before the browser paints.
    await new Promise(resolve => new ResizeObserver(resolve).observe(grid));
    const { left, top } = grid.getBoundingClientRect();
    const last = document.elementFromPoint(left + grid.clientWidth - 2, top + 2);
    isCovered.push(!!last.closest(".heading"));
  }
  return isCovered;
})()`;

test("a grid that grows has its headings before it is painted", async () => {
  // The first width narrows the grid, and the empty one removes the limit so that it grows again.
  // Each is measured just before painting, when headings drawn too late would leave a gap at the
  // right edge.
  expect(await page.evaluate(headingsPainted)).toEqual([true, true]);
});

test("a result that could not be computed anew stays marked in the saved workbook", async () => {
  await open(await written("Vòng.xlsx", { S: cells({ A1: 1, A2: "<f>A1*2</f><v>2</v>" }) }));
  // A1 now needs A2, which needs A1. The circle can't be computed, so A2 keeps showing its last
  // result, 2, with a mark on it. A plain 4 in A1 breaks the circle, and the mark goes.
  await type("A1", "=A2");
  const marked = page.locator("[data-uncomputed=circle]").getByText("2", { exact: true });
  await marked.waitFor();
  await save();
  expect(await marked.isVisible()).toBe(true);
  await type("A1", "4");
  await shows("A2", "8");
  expect(await page.locator("[data-uncomputed]").count()).toBe(0);
});

test("a command that was refused is told while the user types on", async () => {
  // Nothing stands around K9, so there is no list to filter and the command is refused. The notice
  // must neither hold up the next input nor vanish with it.
  await goTo("K9");
  await choose(page, "Dữ liệu", "Bộ lọc");
  const notice = page.getByText("Chưa làm được");
  await notice.waitFor();
  await type("K9", "1");
  await shows("K9", "1");
  expect(await notice.isVisible()).toBe(true);
});

test("a cell's note opens with its keys, and takes what is typed next", async () => {
  await goTo("K10");
  await press("Shift+F2");
  await app.window.keyboard.type("Xem");
  expect(await page.getByRole("dialog").getByRole("textbox").inputValue()).toBe("Xem");
  await press("Escape");
  // The typed word went into the note's field, and the cell behind the dialog stayed empty.
  await shows("K10", "");
});

test("a date line tells the day, which leaves the workbook as saved as it was", async () => {
  const formula = '"Ngày "&amp;TEXT(TODAY(),"dd/mm/yyyy")';
  await open(await written("Ngày.xlsx", { S: cells({ A1: `<f>${formula}</f><v>0</v>` }) }));
  // The stored result is 0, so the date can come only from computing the formula on opening.
  // British dates have the same form, dd/mm/yyyy. This computing must not count as an edit, or the
  // workbook would show as unsaved right away.
  await shows("A1", `Ngày ${new Date().toLocaleDateString("en-GB")}`);
  expect(await page.getByText("Chưa lưu", { exact: true }).count()).toBe(0);
});

test("a step that the file does not take is undone, and the user is told why while she goes on", async () => {
  // Validation rules kept in the extension list, a place apart from the ordinary ones. With these
  // in the file, a new rule can't be added, and the application takes the step back by itself.
  const extended =
    "<extLst><ext><x14:dataValidations><x14:dataValidation/></x14:dataValidations></ext></extLst>";
  await open(await written("Lạ.xlsx", { S: cells({ A1: 1 }) + extended }));
  await type("A1", "2");
  await choose(page, "Dữ liệu", "Giới hạn giá trị nhập");
  await page.getByRole("button", { name: "Áp dụng" }).click();
  const notice = page.getByText(/^Đã hoàn tác “Giới hạn giá trị nhập”.*quy tắc/);
  await notice.waitFor();
  await type("A1", "3");
  await shows("A1", "3");
  expect(await notice.isVisible()).toBe(true);
  // The refused step must not stand in the way of later saves.
  await save();
});
