/*
 * Writes small DOCX files, opens them in the running application, works on them with keys, mouse
 * and dialogs, and checks both what the page shows and what XML is saved. The tests share one
 * application and one folder; each opens files of its own through `opened` or `openDocs`, and the
 * document opened last takes the keys. The saved file is read back with `partOf`, which is
 * meaningful only after a save has finished. The last test kills the application and starts it
 * again with the same profile.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { newDocx } from "../main/docx/new/index.ts";
import {
  drawing,
  field,
  frame,
  p,
  picture,
  pPr,
  r,
  say,
  shape,
  smallDocx,
  tbl,
  tc,
  textBox,
  tr,
  val,
  w,
  within,
} from "../main/docx/testing.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { type DocsPage, docsOpenedBy, openDocs, partOf } from "./docs-page.ts";
import { apply, choose, save, showsSaved, showsUnsaved, submit } from "./frame.ts";

declare const tavri: MainBridge;

const folder = mkdtempSync(join(tmpdir(), "tavri-docs-"));
const png =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==";
let app: RunningApplication;

/**
 * Also used after the crash in the last test. The profile's folder stays the same, so what was
 * stored there before is found again.
 */
async function start(): Promise<void> {
  app = await startApplication({ folder: join(folder, "profile"), env: { HOME: folder } });
  await app.signIn();
}

beforeAll(start);
afterAll(() => app.end("SIGKILL"));

async function opened(name: string, xml: string): Promise<DocsPage & { path: string }> {
  const path = join(folder, `${name}.docx`);
  // The name has to differ from test to test, since a second file of that name would overwrite the
  // first in the shared folder.
  writeFileSync(path, newDocx({ xml, relations: [], media: [], numberedLists: [], footnotes: [] }));
  const page = await openDocs(app, path);
  // Waiting for the saved state gives a fixed point to begin from: a later sign of unsaved work
  // then comes from what the test did.
  await showsSaved(page.frame);
  return { ...page, path };
}

async function press(...keys: string[]): Promise<void> {
  for (const key of keys) await app.window.keyboard.press(key);
}

/** Types a word as an input method does that puts it together in place. */
async function compose(...texts: string[]): Promise<void> {
  const session = await app.window.context().newCDPSession(app.window);
  // Browsers report a key that an input method has taken with the code 229 and the name "Process",
  // whichever letter it was. An editor that acts on letters by their key sees just this.
  const key = { windowsVirtualKeyCode: 229, key: "Process" };
  for (const text of texts) {
    const end = text.length;
    await session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...key });
    // Each text replaces the one before, as the word is still being put together: "Vie", "Viê" and
    // "Việt" are three states of one word. Start and end of the selection are both its length, so
    // the caret stands behind it.
    await session.send("Input.imeSetComposition", { text, selectionStart: end, selectionEnd: end });
    await session.send("Input.dispatchKeyEvent", { type: "keyUp", ...key });
  }
  // Ends the composition by putting in its last state, which makes the word ordinary text.
  await session.send("Input.insertText", { text: texts.at(-1) ?? "" });
}

/**
 * Paragraphs within cells and text boxes are counted too, in the order in which they stand in the
 * page.
 */
const lines = (page: DocsPage) => page.text.locator(".p").allTextContents();

test("typing, also through an input method, changes its paragraph and no other", async () => {
  // The attribute and the proofing mark show nothing on the page. They are here to prove that a
  // paragraph nobody touched is written back exactly as it was read.
  const other =
    '<w:p w:rsidR="00AB"><w:proofErr w:type="spellStart"/><w:r><w:t>Giữ nguyên</w:t></w:r></w:p>';
  // The empty bookmark stands right behind the words that are edited. It has to outlive the
  // deletion and the line break beside it.
  const marked = p(
    say("Bài 1", "<w:b/>"),
    w("bookmarkStart", 'id="1" name="a"'),
    w("bookmarkEnd", 'id="1"'),
  );
  const page = await opened("Gõ chữ", marked + other);
  await page.text.getByText("Bài 1").click();
  await press("End", "Backspace");
  await compose("Vie", "Viê", "Việt");
  await press("Enter");
  await app.window.keyboard.type("a<b");
  await expect.poll(() => lines(page)).toEqual(["Bài Việt", "a<b", "Giữ nguyên"]);
  await press("Control+s");
  // The new paragraph goes on in the bold of the one it was split from, and the typed "<" has to
  // be escaped in the XML.
  await expect.poll(() => partOf(page.path)).toContain(say("a&lt;b", "<w:b/>"));
  expect(await partOf(page.path)).toContain(other);
  expect(await partOf(page.path)).toContain('w:name="a"');
  await showsSaved(page.frame);
  await app.window.keyboard.type("c");
  await showsUnsaved(page.frame);
});

test("a click on the hint of a form selects all of it, and what is typed takes its place in the field", async () => {
  const hint = w(
    "sdt",
    "",
    within("sdtPr")(w("showingPlcHdr")),
    w("sdtContent", "", say("Bấm để nhập")),
  );
  const page = await opened("Đơn", p(say("Họ tên: "), hint, say(" (in hoa)")));
  await page.text.getByText("Bấm để nhập").click();
  // The first letter replaces the whole hint and Backspace leaves the field empty. The composition
  // that follows must still land in the field and not beside it.
  await press("L", "Backspace");
  await compose("L", "LÊ");
  await press("Space");
  await compose("H", "HO", "HOA");
  await expect.poll(() => lines(page)).toEqual(["Họ tên: LÊ HOA (in hoa)"]);
  await page.text.getByText("LÊ HOA").click();
  await app.window.keyboard.type("x");
  // "Họ tên: LÊ HOA (in hoa)" has 23 characters, and the x makes 24. Had the click selected the
  // words as it does a hint, the x would have replaced six of them and left 18.
  await expect.poll(async () => (await lines(page))[0]?.length).toBe(24);
  await save(page.frame);
  const [field = ""] = /<w:sdt>.*<\/w:sdt>/.exec(await partOf(page.path)) ?? [];
  expect(field).not.toContain("showingPlcHdr");
  // Six characters of the name and the x: the letter went into the field. The mark for a hint has
  // to be gone, or the name would count as one.
  expect(field.replace(/<[^>]*>/g, "")).toHaveLength(7);
});

test.each([
  ["a tab", r("<w:tab/>")],
  ["a sign", r(w("sym", 'font="Symbol" char="F0DE"'))],
])("the End key right behind %s leads to the end of its line", async (what, before) => {
  const page = await opened(`Sau ${what}`, p(before, say("đúng", "<w:b/>")) + p(say("hết")));
  await page.text.getByText("đúng").click({ position: { x: 0, y: 8 } });
  // Control+ArrowRight puts the caret right behind the tab or sign. If End stopped short there,
  // Delete would leave some of the word; if it went too far, the second paragraph would be drawn
  // in.
  await press("Home", "Control+ArrowRight", "Shift+End", "Delete");
  await expect.poll(() => lines(page)).toEqual([expect.not.stringContaining("đúng"), "hết"]);
});

test("what the commands insert and format is in the file, and each is one step of undo", async () => {
  const page = await opened("Các lệnh", p(say("Một hai")));
  mkdirSync(join(folder, "Documents"), { recursive: true });
  // The home folder of the application is `folder`, so its Documents has this picture when the
  // file dialog looks there.
  writeFileSync(join(folder, "Documents", "chấm.png"), Buffer.from(png, "base64"));
  await page.text.click();
  await press("Control+a", "Control+b");
  await expect
    .poll(() => page.frame.getByRole("button", { name: "Đậm" }).getAttribute("aria-pressed"))
    .toBe("true");
  await choose(page.frame, "Định dạng", "Phông chữ");
  await apply(page.frame, { "Cỡ chữ": "13" });
  await choose(page.frame, "Định dạng", "Đoạn");
  await page.frame.getByLabel("Giãn dòng").focus();
  // Typed with a decimal comma. The file counts lines in 240ths, so 1,5 becomes the 360 expected
  // below; the font size is in half-points, so 13 becomes 26.
  await app.window.keyboard.type("1,5");
  await apply(page.frame, { "Canh lề": "center", "Danh sách": "ordered" });
  await choose(page.frame, "Chèn", "Nhận xét");
  await apply(page.frame, { "Nội dung nhận xét": "Hay" });
  await press("End", "Enter");
  await choose(page.frame, "Chèn", "Siêu liên kết");
  await apply(page.frame, { "Địa chỉ": "moet.gov.vn" });
  await choose(page.frame, "Chèn", "Công thức");
  await apply(page.frame, { LaTeX: "\\frac{1}{2}" });
  await choose(page.frame, "Chèn", "Ảnh");
  await app.window.getByText("chấm.png").dblclick();
  await page.text.locator(".picture img").click({ button: "right" });
  await app.window.getByRole("menuitem", { name: "Cắt" }).waitFor();
  // Escape closes the menu, and the arrow leaves the picture, so that the page break comes behind
  // it.
  await press("Escape", "ArrowRight");
  await choose(page.frame, "Chèn", "Ngắt trang");
  await page.frame.getByText(/Trang \d\/2/).waitFor();
  await choose(page.frame, "Chèn", "Bảng");
  await page.text.locator("td").last().click();
  // Tab in the last cell adds a row. The file is expected to have four, so the inserted table had
  // three.
  await press("Tab");
  await save(page.frame);
  await app.screenshot("docs-commands");

  const xml = await partOf(page.path);
  const wanted = [
    "<w:b/>",
    '<w:sz w:val="26"/>',
    '<w:jc w:val="center"/>',
    'w:line="360"',
    "<m:f>",
    "<a:blip ",
    'w:type="page"',
  ];
  expect(wanted.filter(piece => !xml.includes(piece))).toEqual([]);
  expect(xml.match(/<w:tr>/g)).toHaveLength(4);
  expect(await partOf(page.path, "word/comments.xml")).toContain(">Hay<");
  expect(await partOf(page.path, "word/_rels/document.xml.rels")).toContain("https://moet.gov.vn/");

  // Eleven steps: bold, size, paragraph, comment, Enter, link, equation, picture, page break,
  // table, and the row added by Tab. If one of them took two steps, the undo button would still be
  // enabled afterwards.
  for (let step = 0; step < 11; step++) await press("Control+z");
  await expect
    .poll(() => page.frame.getByRole("button", { name: "Hoàn tác" }).isDisabled())
    .toBe(true);
  await save(page.frame);
  // Undo has to leave no trace in the body: neither empty properties nor a split run.
  expect(await partOf(page.path)).toContain(`<w:body>${p(say("Một hai"))}<w:sectPr>`);
});

/** The text of the cells that are seen, row by row; "/" stands between paragraphs. */
async function cellsOf(page: DocsPage): Promise<string[]> {
  const rows = await page.text.locator("tr").all();
  // Cells with `hidden` are passed over, so a row with a merged cell gives fewer parts than the
  // table has columns.
  const cells = await Promise.all(rows.map(row => row.locator("td:not([hidden])").all()));
  const textOf = async (cell: Locator) => (await cell.locator(".p").allTextContents()).join("/");
  return Promise.all(cells.map(async row => (await Promise.all(row.map(textOf))).join("|")));
}
/**
 * An empty string makes a paragraph without a run, so `cell("", "b")` is a cell with two
 * paragraphs of which the first is empty.
 */
const cell = (...lines: string[]) => tc(...lines.map(line => p(line && say(line))));
const cellIn = (page: DocsPage, row: number, column: number) =>
  page.text.locator("tr").nth(row).locator("td:not([hidden])").nth(column);

test("the arrows lead up and down a column, line by line and past merged cells", async () => {
  const merged = tc(w("tcPr", "", val("gridSpan", 2)), p(say("Điểm")));
  const page = await opened(
    "Bảng điểm",
    p(say("Trên")) +
      tbl(
        tr(cell("Tên"), merged),
        tr(cell("An"), cell(""), cell("")),
        tr(cell("Bình"), cell("", "b"), cell("")),
        tr(cell("Chi"), cell(""), cell("")),
      ) +
      p(say("Dưới")),
  );
  await cellIn(page, 1, 1).click();
  // From the first mark's cell the caret goes down to the empty line of the next cell, then to the
  // "b" below it in the same cell, then to the last row, and at last out of the table, where "."
  // is put behind "Dưới".
  for (const mark of ["8", "9", "+", "7", "."]) {
    await app.window.keyboard.type(mark);
    await press("ArrowDown");
  }
  await cellIn(page, 1, 2).click();
  // Up from the third column leads into the merged cell, which covers that column too, and from
  // there to the paragraph above the table.
  await press("ArrowUp", "End");
  await app.window.keyboard.type("!");
  await press("ArrowUp", "End");
  await app.window.keyboard.type("!");
  expect(await cellsOf(page)).toEqual(["Tên|Điểm!", "An|8|", "Bình|9/b+|", "Chi|7|"]);
  expect((await lines(page)).filter(line => /Trên|Dưới/.test(line))).toEqual(["Trên!", "Dưới."]);
});

test("a column that is dragged over is that column, and what is copied of it goes into another", async () => {
  const rows = ["An", "Bình", "Chi"].map((name, i) => tr(cell(`${i + 7}`), cell(name), cell("")));
  const page = await opened("Cột điểm", tbl(...rows) + p());
  const { mouse, keyboard } = app.window;
  await cellIn(page, 0, 0).hover();
  await mouse.down();
  // The pointer passes through the cells one by one with the button held, as a hand would, so the
  // selection grows along the column.
  await cellIn(page, 1, 0).hover();
  await cellIn(page, 2, 0).hover();
  await mouse.up();
  await press("Control+c");
  await cellIn(page, 1, 2).click();
  await press("Control+v");
  // Three marks are pasted from the second row on. Two rows are left for them, so a new row takes
  // the 9.
  expect(await cellsOf(page)).toEqual(["7|An|", "8|Bình|7", "9|Chi|8", "||9"]);
  await cellIn(page, 0, 0).click();
  await press("Shift+ArrowDown", "Shift+ArrowDown");
  await keyboard.type("10");
  // What is typed over several selected cells goes into the first, and the others are emptied but
  // stay.
  expect(await cellsOf(page)).toEqual(["10|An|", "|Bình|7", "|Chi|8", "||9"]);
  await cellIn(page, 0, 2).click();
  await press("Control+Shift+v");
  // The clipboard still has the 7, 8 and 9 that were copied at the start. They now go into
  // existing rows from the top, so no row is added, and the 9 in the last row is the earlier one.
  await expect.poll(() => cellsOf(page)).toEqual(["10|An|7", "|Bình|8", "|Chi|9", "||9"]);
  await page.text.getByText("Bình").click();
  await press("Shift+ArrowDown");
  // An input method changes the page before the editor can act on a key, so typing over selected
  // cells is tried this way as well.
  await compose("V", "Vi", "Việt");
  await expect.poll(() => cellsOf(page)).toEqual(["10|An|7", "|Việt|8", "||9", "||9"]);
});

test("a pupil's row goes from a list and comes between two others", async () => {
  const ruled = w("tblPr", "", w("tblBorders", "", val("insideH", "single")));
  const rows = ["An", "Bình", "Chi"].map((name, i) => tr(cell(name), cell(`${i + 7}`)));
  const page = await opened("Danh sách lớp", tbl(ruled, ...rows) + p());
  const all = ["An|7", "Bình|8", "Chi|9"];
  const after = async (keys: readonly string[], expected: readonly string[]) => {
    await press(...keys);
    expect(await cellsOf(page)).toEqual(expected);
  };
  await cellIn(page, 1, 0).click();
  // The last key carries the selection over the edge of the first cell into the second. With two
  // columns that is the whole row.
  await press("Home", "Shift+End", "Shift+ArrowRight");
  // Delete empties the cells and keeps the row, while Backspace and a cut take the row out.
  await after(["Delete"], ["An|7", "|", "Chi|9"]);
  await after(["Control+z"], all);
  // The second Backspace must do no further harm to the neighbours, and one step of undo brings
  // the row back.
  await after(["Backspace", "Backspace"], ["An|7", "Chi|9"]);
  await after(["Control+z"], all);
  await after(["Control+x"], ["An|7", "Chi|9"]);
  await cellIn(page, 0, 1).click();
  // The caret is in the first row, and the row that was cut comes in above it.
  await after(["Control+v"], ["Bình|8", "An|7", "Chi|9"]);
});

test("a press at the edge of what is seen moves nothing, and only a drag beyond it scrolls", async () => {
  const page = await opened(
    "Dài",
    Array.from({ length: 90 }, (_, i) => p(say(`Dòng ${i}`))).join(""),
  );
  const { mouse } = app.window;
  const desk = page.frame.locator(".desk");
  const scrolled = () => desk.evaluate(({ scrollTop }) => scrollTop);
  const selected = () => page.frame.evaluate<string[]>('String(getSelection()).split("\\n")');
  const { x = 0, y = 0, height = 0 } = (await desk.boundingBox()) ?? {};
  const [across, middle, bottom] = [x + 150, y + height / 2, y + height];
  // Away from both ends, so that scrolling in either direction would be noticed.
  await desk.evaluate(element => element.scrollTo(0, 500));
  for (const edge of [y + 10, bottom - 10]) {
    await mouse.move(across, edge);
    await mouse.down();
    // A move by one pixel and back, as a hand does in a plain click. Ten pixels inside the edge it
    // must neither scroll nor select; an empty selection reads as one empty string.
    await mouse.move(across + 1, edge);
    await mouse.move(across, edge);
    await mouse.up();
    expect([await scrolled(), await selected()]).toEqual([500, [""]]);
  }

  await mouse.move(across, middle);
  await mouse.down();
  // The pointer stays still below the edge from here on. The scrolling has to go on by itself
  // while the button is held.
  await mouse.move(across, bottom + 15);
  await expect.poll(scrolled).toBeGreaterThan(600);
  // The drag began in the middle of the view, so the first line lies outside the selection. Above
  // the upper edge the selection turns round the same starting point, and then it takes that line
  // in.
  expect(await selected()).not.toContain("Dòng 0");
  await mouse.move(across, y - 30);
  await expect.poll(scrolled).toBe(0);
  await expect.poll(selected).toContain("Dòng 0");
  await mouse.up();
});

test("a quick drag that begins in what is selected selects up to the pointer", async () => {
  const page = await opened("Chọn lại", [1, 2, 3, 4].map(i => p(say(`Dòng ${i}`))).join(""));
  const line = (i: number) => page.text.getByText(`Dòng ${i}`);
  await line(1).click();
  // Pressing on selected text could be the beginning of moving it. The quick drag that follows has
  // to be taken as a new selection.
  await press("Control+a");
  await line(1).hover();
  await app.window.mouse.down();
  for (const i of [2, 3, 4]) await line(i).hover();
  await app.window.mouse.up();
  const selected = await page.frame.evaluate<string[]>('String(getSelection()).split("\\n")');
  expect(selected.slice(1)).toEqual(["Dòng 3", expect.stringMatching(/^Dò/)]);
});

test("a press beside the text means the nearest place in it, and one beside the paper none", async () => {
  const marks = tbl(
    tr(cell("An"), cell("8")),
    tr(cell("Bình"), cell("")),
    tr(cell("Chi"), cell("")),
  );
  // Spacing is given in twentieths of a point, so 550 points push this paragraph far down its
  // page.
  const low = pPr(w("spacing", 'before="11000"'));
  const turned = p(low, say("Cuối trang"), r(w("br", 'type="page"')));
  const page = await opened("Lề", p(say("Đầu")) + marks + turned + p(say("Trang sau")));
  const boxOf = async (place: Locator) => {
    const { x = 0, y = 0, width = 0, height = 0 } = (await place.boundingBox()) ?? {};
    return { left: x, right: x + width, top: y, bottom: y + height, middle: y + height / 2 };
  };
  const [table, row] = [page.text.locator("table"), page.text.locator("tr").nth(1)];
  const [sheet, next] = [page.frame.locator(".sheet").first(), page.frame.locator(".sheet").last()];
  const type = async (letter: string, x: number, y: number) => {
    await app.window.mouse.click(x, y);
    await app.window.keyboard.type(letter);
  };
  const { left, right } = await boxOf(table);
  const { middle } = await boxOf(row);
  const paper = await boxOf(sheet);
  // The first two presses are right of the second row, near the table and near the edge of the
  // paper, and both mean the end of its last cell: "a", then "ab". The one at the left means the
  // start of its first cell.
  await type("a", right + 3, middle);
  await type("b", paper.right - 9, middle);
  await type("c", left - 20, middle);
  await type("d", paper.right - 9, paper.top + 9);
  await page.frame.locator(".desk").evaluate(desk => desk.scrollTo(0, 700));
  // Measured after scrolling, because the boxes are relative to the window and the mouse uses the
  // same coordinates.
  const [{ bottom }, { top }] = [await boxOf(sheet), await boxOf(next)];
  await type("e", paper.right - 9, bottom - 9);
  // Between two sheets there is no paper, so the caret stays where it was and the "f" follows the
  // "e".
  await type("f", paper.left + 300, (bottom + top) / 2);
  await type("g", paper.right - 9, top + 9);
  expect(await cellsOf(page)).toEqual(["An|8", "cBình|ab", "Chi|"]);
  expect((await lines(page)).filter(line => /Đầu|trang|Trang/.test(line))).toEqual([
    "Đầud",
    "Cuối trangef",
    "Trang saug",
  ]);
});

test("no size stands for selected text that has several, so that each can be chosen for all", async () => {
  const page = await opened("Hai cỡ", p(say("Một", val("sz", 27))) + p(say("Hai", val("sz", 40))));
  const size = page.frame.getByTitle("Cỡ chữ");
  await page.text.getByText("Một").click();
  // The file has 27 half-points, shown as 13,5. With 27 and 40 selected together no figure may
  // stand there.
  await expect.poll(() => size.innerText()).toContain("13,5");
  await press("Control+a");
  await expect.poll(() => size.innerText()).not.toMatch(/\d/);
  await size.click();
  await press("1", "3", "Enter");
  await expect.poll(() => size.innerText()).toMatch(/13$/);
});

test("indents leave room for the text", async () => {
  const page = await opened("Thụt lề", p(say("Một")));
  await page.text.click();
  await choose(page.frame, "Định dạng", "Đoạn");
  // Ten centimetres from both sides leave nothing for the text, so the form stays open with its
  // message, and just the right indent is corrected in it.
  await submit(page.frame, { "Thụt trái": "10", "Thụt phải": "10" });
  await page.frame.getByText("không còn chỗ cho chữ").waitFor();
  await apply(page.frame, { "Thụt phải": "0" });
  await save(page.frame);
  // A centimetre is about 567 twentieths of a point, which makes 5670 for ten.
  expect(await partOf(page.path)).toContain('<w:ind w:left="5670"/>');
});

test("headings and lists are made, and what is typed after a link is plain", async () => {
  // The run brings a size of its own. Once the paragraph is a heading, the size has to be gone
  // from the file, or it would override the style.
  const page = await opened("Đề mục", p(say("Mục tiêu", '<w:sz w:val="20"/>')));
  const numbers = page.frame.getByRole("button", { name: "Đánh số" });
  await page.text.click();
  await choose(page.frame, "Định dạng", "Đoạn");
  await apply(page.frame, { "Kiểu đoạn": "2" });
  await press("End", "Enter");
  await choose(page.frame, "Chèn", "Siêu liên kết");
  await apply(page.frame, { "Địa chỉ": "moet.gov.vn" });
  await app.window.keyboard.type(" xem\nhai");
  // The two lines are numbered one at a time. The second has to join the list of the first, which
  // the label "2." proves, and not begin a list of its own.
  for (const line of ["xem", "hai"]) {
    await page.text.getByText(line).click();
    await numbers.click();
  }
  await page.text.locator('[data-label="2."]').waitFor();
  await save(page.frame);
  const xml = await partOf(page.path);
  expect(xml).toContain(p(pPr(val("pStyle", "Heading2")), say("Mục tiêu")));
  // The run follows the end of the link directly and has no properties. The single underline
  // counted below is therefore the link's.
  expect(xml).toContain(`</w:hyperlink>${say(" xem")}`);
  expect(xml.match(/<w:u /g)).toHaveLength(1);
});

test("text is found and replaced, and what is cut comes back whole", async () => {
  // The match for "lớp 5" begins in one run and ends within an italic one, and differs in case
  // from the first paragraph. The "A" is left over and must stay italic through replacing, cutting
  // and pasting.
  const page = await opened("Tìm và thay", p(say("Lớp "), say("5A", "<w:i/>")) + p(say("lớp 5A")));
  await page.text.click();
  await press("Control+f");
  await page.frame.getByRole("searchbox").fill("lớp 5");
  await page.frame.getByText("/2").first().waitFor();
  await page.frame.getByLabel("Thay bằng").fill("Khối 4");
  await page.frame.getByRole("button", { name: "Thay tất cả" }).click();
  expect(await lines(page)).toEqual(["Khối 4A", "Khối 4A"]);
  await press("Escape");
  // While the search bar is there it could take the next keys, so the test waits until it is gone.
  await page.frame.getByRole("searchbox").waitFor({ state: "detached" });
  await page.text.click();
  await press("Control+a", "Control+x");
  await expect.poll(() => lines(page)).toEqual([""]);
  await press("Control+v");
  await expect.poll(() => lines(page)).toEqual(["Khối 4A", "Khối 4A"]);
  // The two undos take back the "c" and then the paste. The "b" typed just before the paste is a
  // step of its own and stays.
  await press("b", "Control+v", "c", "Control+z", "Control+z");
  expect(await lines(page), "undo takes back a paste, and no letter before it").toEqual([
    "Khối 4A",
    "Khối 4Ab",
  ]);
  await save(page.frame);
  expect(await partOf(page.path)).toContain(say("A", "<w:i/>"));
});

test("whoever leaves a search that finds nothing more goes on writing where she was", async () => {
  const page = await opened(
    "Tìm rồi viết",
    ["Bài", "Em", "Đã hoàn thành, thành công"].map(text => p(say(text))).join(""),
  );
  await page.text.getByText("Bài").click();
  await press("End", "Control+f");
  await app.window.keyboard.type("hokm");
  // Nothing was found, so Escape gives the caret back to the end of the first paragraph, where the
  // "1" and later the "2" are typed.
  await press("Escape", "1", "Control+f");
  await app.window.keyboard.type("thành");
  // Half a word may be found nowhere, and the search goes on from the second place all the same.
  await press("Enter", "x", "Backspace");
  const replacement = page.frame.getByLabel("Thay bằng");
  await replacement.fill("xong");
  // Replaces the second place. The next replacement then comes round to the first, which gives
  // "hoàn đủ, xong công".
  await press("Enter");
  await replacement.fill("đủ");
  await press("Enter", "Escape", "2", "Control+f");
  await app.window.keyboard.type("ho");
  // A click into the text sets a new place to return to. The search that follows finds nothing, so
  // the "3" goes to the end of "Em".
  await page.text.getByText("Em").click();
  await press("End");
  await page.frame.getByRole("searchbox").click();
  await press("End", "k", "Escape", "3");
  await expect.poll(() => lines(page)).toEqual(["Bài12", "Em3", "Đã hoàn đủ, xong công"]);
  await save(page.frame);
});

test("what is typed after a click beside a date stays outside it", async () => {
  const page = await opened("Thông báo", p(say("Hà Nội, ngày "), field("DATE", say("5/9"))));
  const line = page.text.locator(".p");
  const { width = 0, height = 0 } = (await line.boundingBox()) ?? {};
  // Five pixels from the right end of the line is just behind the date, where the caret could
  // belong to the field or to the text after it.
  await line.click({ position: { x: width - 5, y: height / 2 } });
  await app.window.keyboard.type(" và\nhết");
  await save(page.frame);
  const xml = await partOf(page.path);
  // The field's end mark has to come before the typed words. Inside the field they would be lost
  // when the date is updated.
  expect(xml).toMatch(/"end"\/>.* và<.*>hết</s);
  expect(xml).toContain('"begin"');
});

test("a date that is dragged to another line is still one there", async () => {
  const page = await opened("Kéo", p(say("Ngày họp: ")) + p(field("DATE", say("05/09/2026"))));
  const [target, date] = [page.text.getByText("Ngày họp"), page.text.getByText("05/09/2026")];
  await date.click();
  await press("Home", "Shift+End");
  const { x = 0, y = 0, width = 0, height = 0 } = (await target.boundingBox()) ?? {};
  await date.hover();
  await app.window.mouse.down();
  // Several small moves, because a browser begins to drag after the pointer has gone some way with
  // the button held.
  await app.window.mouse.move(x + width, y + height / 2, { steps: 8 });
  await app.window.mouse.up();
  await expect.poll(() => lines(page)).toEqual(["Ngày họp: 05/09/2026", ""]);
  await save(page.frame);
  // Begin mark, date and end mark all stand before the end of the first paragraph, so the field
  // moved as a whole.
  expect(await partOf(page.path)).toMatch(/Ngày họp: .*"begin".*2026.*"end".*<\/w:p><w:p>/s);
});

test("what is copied into another document comes along, and what becomes plain text is told", async () => {
  const note = p(say("Nguồn: sách Toán"));
  const equation = "<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>";
  const oldPicture =
    '<w:pict xmlns:v="urn:schemas-microsoft-com:vml"><v:shape style="width:9pt;height:9pt"><v:imagedata r:id="rId9"/></v:shape></w:pict>';
  const path = join(folder, "Đề cũ.docx");
  // Four things that depend on more than their own words: an equation, a field, a note kept in
  // another part of the file, and a picture in the old notation that is reached through a
  // relation.
  const xml = p(
    equation,
    field("DATE", say("5/9")),
    w("r", "", w("footnoteReference", 'id="1"')),
    r(oldPicture),
  );
  const relations = [{ id: "rId9", type: "image", target: "media/image1.png" }] as const;
  const media = [{ bytes: Buffer.from(png, "base64"), format: "png" }];
  writeFileSync(path, newDocx({ xml, relations, media, numberedLists: [], footnotes: [note] }));
  const from = await openDocs(app, path);
  await showsSaved(from.frame);
  await from.text.click();
  await press("Control+a", "Control+c");
  const to = await openDocs(app);
  await to.text.click();
  await press("Control+v");
  await to.text.locator("math").waitFor();
  await to.text.locator(".picture img").waitFor();
  await to.frame.getByText("đã dán thành chữ thường").waitFor();
  // The words of the note have to be copied too, as the new document has no note of that number.
  await to.frame.locator(".note", { hasText: "Nguồn: sách Toán" }).waitFor();
});

test("a page's number behind a tab to the right edge ends at that edge", async () => {
  const path = join(folder, "Chân trang.docx");
  // The tab stop is right-aligned, so the text behind it has to end at the stop, and the page
  // number changes how wide that text is.
  const footer = p(
    pPr(w("tabs", "", w("tab", 'val="right" pos="9360"'))),
    r("<w:tab/>"),
    say("Trang "),
    field(" PAGE ", say("1")),
  );
  const file = await smallDocx(
    p(say("Bài 1")) + w("sectPr", "", '<w:footerReference r:id="foot"/>'),
    { "word/footer1.xml": `<w:ftr>${footer}</w:ftr>` },
    ["foot", "footer", "footer1.xml"],
  );
  writeFileSync(path, file);
  const { frame } = await openDocs(app, path);
  // The distance in pixels between the right edge of the line and that of its last element. A
  // little is allowed for rounding.
  const missing = await frame
    .locator(".footer .p", { hasText: "Trang 1" })
    .evaluate(
      line =>
        line.getBoundingClientRect().right -
        (line.lastElementChild?.getBoundingClientRect().right ?? 0),
    );
  expect(Math.abs(missing)).toBeLessThan(1.5);
});

test("a document that its author has locked takes the keyboard at once", async () => {
  const path = join(folder, "Khoá.docx");
  const lock = w("documentProtection", 'edit="readOnly" enforcement="1"');
  const settings = { "word/settings.xml": w("settings", "", lock) };
  writeFileSync(
    path,
    await smallDocx(p(say("Đề")), settings, ["lock", "settings", "settings.xml"]),
  );
  const { frame, text } = await openDocs(app, path);
  await text.getByText("Đề").waitFor();
  // No click comes before this: the page must have the focus by itself. The selected text shows
  // that the key arrived.
  await press("Control+a");
  await expect.poll(() => frame.evaluate("String(getSelection()).trim()")).toBe("Đề");
});

test("no line runs under a picture that stands beside the text", async () => {
  const place =
    '<wp:positionH relativeFrom="column"><wp:align>right</wp:align></wp:positionH><wp:wrapSquare/>';
  // Enough words to fill the lines beside the picture and go on below it.
  const words = say("chữ ".repeat(60), w("b"));
  const page = await opened("Hình vẽ", p(drawing(picture(), place), words));
  const under = await page.text.locator(".p").evaluate(line => {
    const frame = line.querySelector(".frame")?.getBoundingClientRect();
    const range = line.ownerDocument.createRange();
    // The words are the last element of the line, and their range has a rectangle for each line of
    // text. One that starts above the lower edge of the frame and reaches past its left edge runs
    // under the picture.
    range.selectNodeContents(line.lastElementChild ?? line);
    return [...range.getClientRects()].filter(
      ({ top, right }) => frame && top < frame.bottom && right > frame.left,
    ).length;
  });
  expect(under).toBe(0);
});

test("a text box shows what it holds, and covers no text below it", async () => {
  const text = `<wps:txbx>${w("txbxContent", "", p(say("một")), p(say("hai")), p(say("ba")), p(say("bốn")))}</wps:txbx>`;
  // The box is 100 by 50 pixels, at 9525 units to the pixel, and its four lines need more. Without
  // automatic fitting it keeps its height, with it the box grows; the limit of 51 leaves room for
  // rounding.
  const boxes = ["", "<a:spAutoFit/>"].map(fit =>
    p(drawing(shape(frame(952_500, 476_250), `${text}<wps:bodyPr>${fit}</wps:bodyPr>`))),
  );
  const { text: paper } = await opened("Hộp chữ", boxes.join(""));
  const heights = await paper
    .locator(".box-text")
    .evaluateAll(all => all.map(one => one.getBoundingClientRect().height > 51));
  expect(heights).toEqual([false, true]);
});

test("a frame, a text box and a formula stay when one types in, beside and on them", async () => {
  const line =
    '<a:prstGeom prst="rect"/><a:ln><a:solidFill><a:srgbClr val="000000"/></a:solidFill></a:ln>';
  const place = (across: number) =>
    `<wp:positionH relativeFrom="column"><wp:posOffset>${across}</wp:posOffset></wp:positionH><wp:wrapNone/>`;
  const around = drawing(shape(frame(952_500, 476_250) + line), place(0));
  const box = drawing(textBox(p(say("Mã đề: 101"))), place(2_857_500));
  const formula = "<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>";
  const page = await opened(
    "Khung",
    p(say("Họ tên"), around) + p(say("Ngày ")) + p(box, formula, say(" là số")),
  );
  await page.text.getByText("Ngày").click();
  await press("End", "1", "5");
  // Three clicks select the paragraph, and the frame is anchored in it. The "A" has to replace the
  // words and leave the frame.
  await page.text.getByText("Họ tên").click({ clickCount: 3 });
  await press("A", "n", "End", "Backspace");
  await page.text.locator("math").click();
  // A key on the selected formula writes behind it and does not replace it. The composed word then
  // goes between the formula and the 2, which gives "xđo2".
  await press("2");
  await page.text.locator("math").click();
  await compose("d", "đ", "đo");
  await page.text.getByText("Mã đề").click();
  // The words in the box cannot be edited here. Neither key may change them, and a notice has to
  // say so.
  await press("Backspace", "2");
  await page.frame.getByText("Không gõ hay dán").waitFor();
  await expect
    .poll(() => lines(page))
    .toEqual(["A", "Ngày 15", "Mã đề: 101xđo2 là số", "Mã đề: 101"]);
  expect(await page.text.locator(".frame").count()).toBe(2);
  // The click on its words has selected the box as a whole, so Delete removes it and leaves the
  // other frame.
  await press("Delete");
  await expect.poll(() => page.text.locator(".frame").count()).toBe(1);
});

test("a row that is longer than a page runs on, and the PDF has each section's own paper", async () => {
  // These properties stand in a paragraph and so end the first section there. What is set with the
  // caret in "Phụ lục" applies to the second section alone.
  const upright = within("sectPr")(w("pgSz", 'w="11906" h="16838"'));
  const long = Array.from({ length: 40 }, (_, i) => p(say(`Dòng ${i}`))).join("");
  const page = await opened(
    "Giáo án",
    tbl(tr(tc(long), tc(p()))) + p(pPr(upright)) + p(say("Phụ lục")),
  );
  await page.text.getByText("Phụ lục").click();
  await choose(page.frame, "Tệp", "Thiết lập trang");
  await apply(page.frame, { "Khổ giấy": "A5", "Hướng giấy": "landscape" });
  await choose(page.frame, "Tệp", "Xuất ra PDF");
  const path = join(folder, "Giáo án.pdf");
  await app.saveAs(path);
  await expect.poll(() => existsSync(path), { timeout: 40_000 }).toBe(true);
  const sizes = (await PDFDocument.load(readFileSync(path)))
    .getPages()
    .map(one => [one.getWidth(), one.getHeight()].map(size => Math.round(size / 10)));
  // In tens of points: A4 is 595 by 842, hence 60 and 84, and A5 on its side is 595 by 420. Two
  // pages of A4 show that the single long row was split.
  expect(sizes).toEqual([
    [60, 84],
    [60, 84],
    [60, 42],
  ]);
});

test("what a search finds and tells can be read, also on a dark ground and below a notice", async () => {
  const dark = within("tcPr")(w("shd", 'val="clear" fill="1F3864"'));
  // One word without a colour and one that is white by its own setting. Both have to turn black on
  // the ground that marks a match.
  const words = tbl(tr(tc(dark, p(say("Toán"))), tc(dark, p(say("Văn", val("color", "FFFFFF"))))));
  const page = await opened("Nền tối", words + p(drawing(textBox(p(say("Toán, Văn"))))));
  await page.text.getByText("Toán").first().click();
  // An unhandled rejection makes the page show its notice, which could cover what the search has
  // to say.
  await page.frame.evaluate("void Promise.reject(new Error())");
  await press("Control+f");
  // The last match, down to its innermost element, since a colour set deeper inside is the one
  // that is seen.
  const colour = `getComputedStyle([...document.querySelectorAll(".found, .found *")].at(-1)).color`;
  for (const word of ["Toán", "Văn"]) {
    await page.frame.getByRole("searchbox").fill(word);
    await page.text.locator(".found", { hasText: word }).waitFor();
    expect(await page.frame.evaluate(colour)).toBe("rgb(0, 0, 0)");
  }
  const told = await page.frame.getByText("ở đó không tìm và thay được").boundingBox();
  const notice = page.frame.getByRole("alert");
  await expect
    .poll(async () => (await notice.boundingBox())?.y)
    .toBeGreaterThan((told?.y ?? Infinity) + (told?.height ?? 0));
});

test("in half a window a long name gives way to whether and where the paper is saved", async () => {
  const page = await opened("Kế hoạch bài dạy môn Toán lớp 5, tuần 17, học kì 1, bản đã sửa", p());
  const { width, height } = await app.window.evaluate<{ width: number; height: number }>(
    "({ width: innerWidth, height: innerHeight })",
  );
  await app.window.setViewportSize({ width: 700, height });
  // The content of an element is wider than the element itself when its text has been cut off.
  const isCut = (line: string) =>
    page.frame.locator(line).evaluate(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth);
  await expect.poll(() => isCut(".document-name")).toBe(true);
  expect(await isCut(".document-status")).toBe(false);
  // The window is shared with the tests that follow, which need its full size.
  await app.window.setViewportSize({ width, height });
});

test("on paper nothing shows of what is selected or found", async () => {
  const page = await opened(
    "In ra",
    tbl(tr(tc(p(say("Toán"))), tc(p(say("Văn"))))) + p(drawing(picture())) + p(say("Chín điểm")),
  );
  // For each kind of mark, how to bring it about: a selection that runs over the edge of a cell, a
  // selected picture, and a search.
  const marks = {
    async ".selected-cell"() {
      await page.text.getByText("Toán").click();
      await press("End", "Shift+ArrowRight", "Shift+ArrowRight");
    },
    ".ProseMirror-selectednode": () => page.text.locator(".frame").click(),
    async ".found"() {
      await press("Control+f");
      await app.window.keyboard.type("điểm");
    },
  };
  for (const [mark, select] of Object.entries(marks)) {
    await select();
    const look = () =>
      page.frame.evaluate<string>(
        `(({ backgroundColor, backgroundImage, outlineStyle }) => [backgroundColor, backgroundImage, outlineStyle].join(" "))(getComputedStyle(document.querySelector(${JSON.stringify(`.text ${mark}`)})))`,
      );
    // Proves that the mark is visible on the screen. Otherwise a selection that failed would pass
    // as nothing showing on paper.
    expect(await look()).not.toBe("rgba(0, 0, 0, 0) none none");
    await app.window.emulateMedia({ media: "print" });
    await expect.poll(look).toBe("rgba(0, 0, 0, 0) none none");
    await app.window.emulateMedia({ media: null });
  }
});

test("a table from a workbook keeps its proportions, and stays in sight where it begins a page", async () => {
  // Lines enough to bring the pasted table to the end of the first page, so that it has to begin
  // the second.
  const page = await opened("Tổng kết", p(say("Dòng")).repeat(27));
  await page.text.click();
  await press("Control+End");
  const row = "<tr><td>Nguyễn An</td><td>8</td></tr>";
  const table = `<table><col width="190"><col width="40">${row.repeat(12)}</table>`;
  await page.frame.evaluate(`(() => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/html", ${JSON.stringify(table)});
    const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true });
    document.querySelector(".ProseMirror").dispatchEvent(paste);
  })()`);
  await page.frame.getByText("/2").waitFor();
  const isInSight = () =>
    page.frame.evaluate(
      'document.querySelector("tr:last-child").getBoundingClientRect().bottom < innerHeight',
    );
  await expect.poll(isInSight).toBe(true);
  // The caret has to stand below the table after the paste. The last check finds these words in a
  // paragraph directly under a section, not in a cell.
  await app.window.keyboard.type("Ký tên");
  const [name, mark] = await Promise.all(
    [0, 1].map(i => page.text.locator("td").nth(i).boundingBox()),
  );
  // A precision of 0 accepts a difference below 0.5, as borders and padding have their share in
  // the widths.
  expect((name?.width ?? 0) / (mark?.width ?? 1)).toBeCloseTo(4, 0);
  expect(await page.text.locator(":scope > section > .p", { hasText: "Ký tên" }).count()).toBe(1);
});

test("a pasted picture stands before what is typed at once, and a save at once has both", async () => {
  const page = await opened("Ảnh lớp", p(say("Lớp 6A")));
  await page.text.click();
  await press("End");
  // Paste, typing and Control+S happen in one script, with no pause in which the picture could be
  // finished. Its place has to be kept before the words, and the save has to wait for it.
  await page.frame.evaluate(`(() => {
    const bytes = Uint8Array.from(atob("${png}"), letter => letter.charCodeAt(0));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([bytes], "a.png", { type: "image/png" }));
    const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    document.querySelector(".ProseMirror").dispatchEvent(paste);
    document.execCommand("insertText", false, "năm ngoái");
    const save = { key: "s", code: "KeyS", ctrlKey: true, bubbles: true, cancelable: true };
    document.activeElement.dispatchEvent(new KeyboardEvent("keydown", save));
  })()`);
  await expect.poll(() => partOf(page.path)).toMatch(/Lớp 6A.*<a:blip .*năm ngoái/);
});

// A table breaks between rows or within a single tall one. The selector finds what stands first
// behind the gap in each case.
test.each([
  ["its rows", tr(tc(p(say("An")))).repeat(40), ".gap + tr"],
  ["the rest of a row", tr(tc(p(say("An")).repeat(60))), "td > .gap + .p"],
])("the head of a table stands above %s on the next page too", async (what, rows, first) => {
  const head = tr(within("trPr")(w("tblHeader")), tc(p(say("Họ tên"))));
  const page = await opened(`Danh sách, ${what}`, tbl(head, rows));
  const copy = await page.frame
    .locator(".sheet:nth-child(2) tr", { hasText: "Họ tên" })
    .boundingBox();
  const next = await page.text.locator(first).boundingBox();
  // A precision of -1 accepts less than five pixels. The rest of the table has to begin where the
  // repeated head ends, neither under it nor far below.
  expect(next?.y).toBeCloseTo((copy?.y ?? 0) + (copy?.height ?? 0), -1);
});

test("signs and lowered runs look as the file says", async () => {
  const sign = (font: string, code: string) => w("sym", `font="${font}" char="${code}"`);
  // The first two codes have an ordinary character that looks the same, ⇒ and →. The third is
  // expected unchanged, so it still depends on its font.
  const signs = r(sign("Symbol", "F0DE"), sign("Wingdings", "F0E0"), sign("Webdings", "F0E0"));
  const eastAsian = w("rFonts", 'eastAsia="MS Mincho"');
  const page = await opened(
    "Kí hiệu",
    p(signs, say("x", eastAsian, val("position", "-24"))) + p(field("EQ \\f(1;2)")),
  );
  expect(await lines(page)).toEqual(["⇒→\uf0e0x", "12"]);
  await page.text.locator("mfrac").waitFor();
  const lowered = page.text.locator(".run", { hasText: /^x$/ });
  const style = await lowered.getAttribute("style");
  // The position is in half-points, so -24 lowers by 12 points. The font is named for East Asian
  // letters only and must not be applied to an "x".
  expect(style).toContain("vertical-align: -12pt");
  expect(style).not.toContain("font-family");
});

test("the ground of a paragraph reaches out to its hanging number", async () => {
  const ground = w("shd", 'val="clear" fill="DDEEFF"');
  // The first line begins at 720 less 360. The ground has to begin there as well and not at 720,
  // where the other lines start.
  const page = await opened(
    "Mục tiêu",
    p(pPr(ground, w("ind", 'left="720" hanging="360"')), say("I.")),
  );
  const line = await page.text.locator(".p").boundingBox();
  const number = await page.text.getByText("I.").boundingBox();
  expect(number?.x).toBeCloseTo(line?.x ?? 0, 0);
});

test("a row may have other lines than its table", async () => {
  const line = w("tblBorders", "", w("bottom", 'val="double" sz="6"'));
  const cell = tc(p(say("Họ tên")));
  // The exception stands in the second row, so the first must not show the double line.
  const page = await opened("Tờ khai", tbl(tr(cell), tr(within("tblPrEx")(line), cell)));
  const cells = await page.text.locator("td").all();
  const [plain, ruled] = await Promise.all(cells.map(one => one.getAttribute("style")));
  expect(plain).not.toContain("double");
  expect(ruled).toMatch(/border-bottom: [^;]*double/);
});

test("in a long document the far end is shown, typed in and laid out when the caret goes there", async () => {
  const pages = Array.from({ length: 30 }, (_, i) =>
    p(pPr(w("pageBreakBefore")), say(`Bài ${i + 1}.`)),
  );
  const page = await opened("Cả năm", pages.join(""));
  const topOf = async (text: string) => (await page.text.getByText(text).boundingBox())?.y ?? 0;
  await page.text.getByText("Bài 1.").click();
  const distance = (await topOf("Bài 2.")) - (await topOf("Bài 1."));
  // A distant page is not laid out at first. It still has to take up its full height, which the
  // next check measures: page 30 lies 29 distances below page 1.
  expect(await page.text.getByText("Bài 15.").isVisible()).toBe(false);
  expect((await topOf("Bài 30.")) - (await topOf("Bài 1."))).toBeCloseTo(29 * distance, -1);
  await press("Control+End", "Control+Enter");
  await app.window.keyboard.type("Hết");
  await page.frame.getByText(/Trang \d+\/31/).waitFor();
  // The page break made a page 31, two after the one measured from. A precision of -2 accepts less
  // than 50 pixels.
  expect((await topOf("Hết")) - (await topOf("Bài 29."))).toBeCloseTo(2 * distance, -2);
});

test("the agent reads, changes as one step of undo, and makes another document", async () => {
  const old = w("rFonts", 'ascii=".VnTime"');
  const page = await opened("Kế hoạch", p(say("Ôn tập")) + p(say("KiÓm tra", old)));
  const answers = app.page.getByRole("button", { name: "Chép câu trả lời" });
  const ask = async (tool: string, input: object) => {
    // The count before asking tells the new answer from older ones in the same conversation.
    const before = await answers.count();
    await app.page
      .getByRole("textbox", { name: "Hỏi Pirro" })
      .fill(`${tool} ${JSON.stringify(input)}`);
    await press("Enter");
    await expect.poll(() => answers.count()).toBe(before + 1);
  };
  const html =
    '<h1>Tuần 1</h1><ol start="3"><li>Đọc</li></ol><table><tr><td>Toán</td></tr></table>';
  // A change without a reading before it is refused. The next question puts both calls into one
  // text, the reading first.
  await ask("replace_blocks", { first: 0, last: 0, html });
  await app.page.locator("code", { hasText: "Read it first" }).waitFor();
  await ask("read_document {} replace_blocks", { first: 0, last: 0, html });
  expect(await lines(page)).toEqual(["Tuần 1", "Đọc", "Toán", "KiÓm tra"]);
  // Three blocks took the place of one, and a single undo has to bring that one back.
  await page.frame.getByRole("button", { name: "Hoàn tác" }).click();
  expect(await lines(page)).toEqual(["Ôn tập", "KiÓm tra"]);
  // The words of an old font are found as it shows them, and new ones are written so that any program reads them.
  await ask("replace_text", { edits: [{ find: "Kiểm tra", replace: "Kiểm tra lớp 6" }] });
  expect(await lines(page)).toEqual(["Ôn tập", "Kiểm tra lớp 6"]);

  // The question is asked inside the callback, because the new tab has to be watched for while the
  // tool runs.
  const made = await docsOpenedBy(app, () =>
    ask("create_document", { type: "docx", title: "Đề thi", content: html }),
  );
  await made.frame.getByRole("heading", { name: "Tuần 1" }).waitFor();
  await made.text.locator('[data-label="3."]').waitFor();
  await made.frame.getByText("Đề thi.docx").waitFor();
  await showsSaved(made.frame);
});

test("the application's menu opens a recent document", async () => {
  await opened("Hôm qua", p(say("Bài cũ")));
  // Closes the tab in front, which is the document just opened. The menu then has to open it anew
  // and cannot merely show it.
  await app.page.evaluate(async () =>
    tavri.docTabs.close((await tavri.docTabs.list()).find(({ active }) => active)?.id ?? ""),
  );
  await opened("Hôm nay", p());
  await app.page.getByRole("button", { name: "Trình đơn" }).click();
  const recent = await docsOpenedBy(app, async () => {
    for (const name of ["Tệp", "Mở gần đây", "Hôm qua.docx"])
      await app.window.getByRole("menuitem", { name }).click();
  });
  await recent.text.getByText("Bài cũ").waitFor();
});

test("a password is asked for again, and a damaged file is told", async () => {
  const page = await opened("Điểm số", p(say("Chín điểm")));
  await choose(page.frame, "Tệp", "Mật khẩu");
  await apply(page.frame, { "Mật khẩu mới": "bí mật", "Nhập lại": "bí mật" });
  await page.frame.getByText("với mật khẩu mới").waitFor();
  const copy = join(folder, "Bản sao.docx");
  // Encrypted bytes under another name, so that this is a different document which asks for the
  // password itself.
  writeFileSync(copy, readFileSync(page.path));
  const { frame, text } = await openDocs(app, copy);
  await frame.getByLabel("Mật khẩu").fill("sai");
  await frame.getByRole("button", { name: "Mở tài liệu" }).click();
  await frame.getByText("chưa đúng").waitFor();
  // Typed without a click: after the wrong password the field has to have the focus again. The
  // line break sends the form.
  await app.window.keyboard.type("bí mật\n");
  await text.getByText("Chín điểm").waitFor();

  const hasty = join(folder, "Gõ sớm.docx");
  writeFileSync(hasty, readFileSync(page.path));
  const early = await openDocs(app, hasty);
  await early.frame.getByLabel("Mật khẩu").waitFor();
  // What the window has kept until the page could take it.
  await early.frame.evaluate(
    `void dispatchEvent(new CustomEvent("tavri:typed", { detail: "bí mật\\n" }))`,
  );
  await early.text.getByText("Chín điểm").waitFor();
  // The early keys belong to the password field. They must not turn up in the document once it is
  // open.
  expect(await early.text.textContent()).not.toContain("bí mật");

  writeFileSync(join(folder, "Tệp hỏng.docx"), "PK not much");
  await (await openDocs(app, join(folder, "Tệp hỏng.docx"))).frame
    .getByText("tệp bị hỏng")
    .waitFor();
});

test("unsaved work is asked about before closing, and offered again after a crash", async () => {
  const page = await opened("Đang viết", p(say("Mở bài")));
  await page.text.click();
  await press("End");
  await app.window.keyboard.type(" xong");
  // Not awaited, as closing waits for the answer to the dialog. The promise is read after the
  // button was pressed, and false means that the tab stayed.
  const closing = app.page.evaluate(async () =>
    tavri.docTabs.close((await tavri.docTabs.list()).find(({ active }) => active)?.id ?? ""),
  );
  await app.window.getByRole("alertdialog").getByRole("button", { name: "Huỷ" }).click();
  expect(await closing).toBe(false);

  const copies = join(app.folder, "docs-autosave");
  const isCopied = async () =>
    (await Promise.all(readdirSync(copies).map(name => partOf(join(copies, name)).catch(() => ""))))
      .join()
      .includes(" xong");
  // Killing the application before the copy has the new words would leave nothing to offer
  // afterwards.
  await expect.poll(() => existsSync(copies) && isCopied()).toBe(true);
  await app.end("SIGKILL");
  await start();
  // Opening also waits for a dialog, so its result is awaited after the answer.
  const opening = openDocs(app, page.path);
  await app.window.getByRole("alertdialog").getByRole("button", { name: "Khôi phục" }).click();
  const again = await opening;
  // The restored words are in the page but not yet in the file, so the document has to count as
  // unsaved until the save below.
  await showsUnsaved(again.frame);
  await save(again.frame);
  expect(await partOf(page.path)).toContain(" xong");
});
