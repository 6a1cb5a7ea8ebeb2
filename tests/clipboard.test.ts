/** What is copied in one kind of document and pasted in another, with real keys. */
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Frame } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SlidesBridge } from "../bridge/slides.ts";
import { newDocx } from "../main/docx/new/index.ts";
import { p, pPr, say, smallDocx, tbl, tc, tr, val, w } from "../main/docx/testing.ts";
import { type RunningApplication, startApplication } from "./application.ts";

/**
 * Type declaration for a global that exists inside a slides page. The callbacks given to
 * `evaluate` run there, so `tavri` can be used in them and nowhere else in these tests.
 */
declare const tavri: SlidesBridge;

/**
 * The order is also the order in which `beforeAll` opens the documents and in which the tests go
 * through the targets. `as const` keeps the names as literals, from which `Kind` and `Target` are
 * made.
 */
const kinds = ["docs", "slides", "markdown", "sheets"] as const;
type Kind = (typeof kinds)[number];
/** A question to Pirro takes what was copied, too. */
const targets = [...kinds, "question"] as const;
type Target = (typeof targets)[number];

const folder = mkdtempSync(join(tmpdir(), "tavri-clipboard-"));
/**
 * Empty until `beforeAll` has run. That is why `enter` and `read` hold functions and no ready-made
 * locators: they are built while the module loads, when neither `pages` nor `app` has a value.
 */
const pages = {} as Record<Kind, Frame>;
let app: RunningApplication;

// One application serves the whole file, so documents and clipboard pass from one test to the
// next. A test therefore has to fill the clipboard itself and empty the place it pastes into.
beforeAll(async () => {
  app = await startApplication({ folder: join(folder, "profile"), env: { HOME: folder } });
  await app.signIn();
  for (const kind of kinds) pages[kind] = await app.openDocument(kind);
});
// SIGKILL cannot be handled by a process, so the unsaved documents that the tests leave behind
// cannot hold up the end with a question.
afterAll(() => app.end("SIGKILL"));

/**
 * The keys go to whatever has the focus in the window, one after another. `show` or a click has to
 * come first, or they land in the wrong document.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) await app.window.keyboard.press(key);
};

const question = () => app.page.getByRole("textbox", { name: "Hỏi Pirro" });

/** Puts the keyboard where everything can be selected. */
const enter: Record<Target, () => Promise<unknown>> = {
  question: () => question().click(),
  docs: () => pages.docs.locator(".ProseMirror").first().click(),
  // Playwright clicks the middle of an element unless told otherwise, and something pasted earlier
  // may lie there. The corner keeps clear of it.
  slides: () => pages.slides.getByRole("application").click({ position: { x: 5, y: 5 } }),
  markdown: () => pages.markdown.getByLabel("Nội dung Markdown").click(),
  sheets: async () => {
    // Going to A1 by its address makes the pasted cells begin in the first column and row,
    // wherever the last test left the sheet.
    await pages.sheets.getByLabel("Địa chỉ ô").fill("A1");
    await press("Enter");
  },
};

/**
 * The question field belongs to the application's own page and has no tab to show, so for it the
 * click in `enter` is enough.
 */
async function show(kind: Target): Promise<void> {
  if (kind !== "question") await app.showTab(kind);
  await enter[kind]();
}

/** Run by a page: what Ctrl+C would copy, in words and with its looks. */
const copied = `(() => {
  const clipboardData = new DataTransfer();
  const event = new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true });
  document.activeElement.dispatchEvent(event);
  return ["text/plain", "text/html"].map(type => clipboardData.getData(type)).join("\\n").replaceAll("\\r", "");
})()`;
/**
 * An event made by a script has no default action: the page's handler fills the event's own
 * DataTransfer, and the clipboard keeps what a test put there. Polling relies on this, since the
 * same clipboard is pasted into one target after another. The selection does change, to the whole
 * content.
 */
const copiedFrom = async (page: Frame) => {
  await press("Control+a");
  return page.evaluate<string>(copied);
};

/**
 * What a target holds, as one string to search in. Documents and sheets give their plain text
 * followed by their HTML, so an expected part may be words or markup.
 */
const read: Record<Target, () => Promise<string>> = {
  question: () => question().inputValue(),
  docs: () => copiedFrom(pages.docs),
  slides: async () => {
    const told = await pages.slides.evaluate(() => tavri.slides.getTold([0]));
    const links = await pages.slides.evaluate(() => tavri.links.ofRuns(0));
    const drawn = await pages.slides.getByRole("application").innerHTML();
    // The JSON writes a line break as a backslash and an n, and doubles a backslash. Expected
    // parts for slides are spelled accordingly: "Một\\n\\nHai" in the source stands for the
    // escaped form, not for two real line breaks.
    return JSON.stringify([told, links]) + drawn;
  },
  markdown: () => pages.markdown.getByLabel("Nội dung Markdown").inputValue(),
  sheets: () => copiedFrom(pages.sheets),
};

/** Another program's copy. */
async function copyElsewhere(html: string, text: string): Promise<void> {
  await show("markdown");
  // The listener sits on the window in the capture phase, so it runs before the editor's handlers
  // and stops them. Preventing the default makes the browser put these two strings on the
  // clipboard instead of the selection. With `once` it is gone after one copy, so a later copy
  // from the Markdown page is that page's own.
  await pages.markdown.evaluate(`addEventListener("copy", event => {
    event.preventDefault();
    event.stopImmediatePropagation();
    event.clipboardData.setData("text/html", ${JSON.stringify(html)});
    event.clipboardData.setData("text/plain", ${JSON.stringify(text)});
  }, { capture: true, once: true })`);
  await press("Control+a", "Control+c");
}

/**
 * The plain text that goes with this says 10 followed by an ordinary 23. Finding 10²³ in a target
 * therefore proves that the HTML was read and not the text.
 */
const answers = `<p class=MsoNormal>6,02.10<sup>23</sup>; H<sub>2</sub>O <span style='color:red'>đúng</span></p>`;
/**
 * The first cell spans two columns. In a grid without merged cells it becomes "Điểm" and an empty
 * cell, hence the two tabs before "Tổng" in the expected text.
 */
const table =
  "<table><tr><td colspan=2><b>Điểm</b></td><td><b>Tổng</b></td></tr><tr><td></td><td>8</td><td>m<sup>2</sup></td></tr></table>";
/**
 * The second address is relative and has an encoded space. It has to arrive as written, neither
 * resolved against the page nor decoded.
 */
const links = `<p><a href="https://a.vn/x">trang</a></p><p><a href="bai%202.docx">tệp</a></p>`;
const list = "<ol><li>Một<ol type=a><li>hai</ol><li>Ba</ol>";
/**
 * The equation stands in a conditional comment, which an HTML parser skips. Read without it the
 * sentence loses its fraction, and the plain text runs the figures together as 212. Expected is "2
 * 1/2", with a space that keeps the 2 apart from the 1.
 */
const equation =
  "<p>Tính 2<!--[if gte msEquation 12]><m:oMath><m:f><m:num><m:r>1</m:r></m:num><m:den><m:r>2</m:r></m:den></m:f></m:oMath><![endif]-->.</p>";

type Row = [
  what: string,
  from: readonly string[],
  html: string,
  text: string,
  arrives: Record<Target, string[]>,
];
// biome-ignore format: a table
const rows: Row[] = [
  ["raised figures and a marked answer", ["another program", "docs", "slides", "markdown", "sheets"], answers, "6,02.1023; H2O đúng", {
    docs: ["6,02.10²³; H₂O đúng"],
    slides: ["6,02.10²³; H₂O đúng"],
    markdown: ["6,02.10²³; H₂O", "đúng"],
    sheets: ["6,02.10²³; H₂O", "đúng"],
    question: ["6,02.10²³; H₂O đúng"],
  }],
  ["the mark itself", ["another program", "docs"], answers, "6,02.1023; H2O đúng", {
    docs: ["color: rgb(255, 0, 0)", "<sup>23</sup>"],
    slides: ['fill="#FF0000"'],
    markdown: ["**đúng**"],
    sheets: ["đúng"],
    question: ["đúng"],
  }],
  ["a table", ["another program", "docs", "slides", "markdown", "sheets"], table, "Điểm\t\tTổng\n\t8\tm2", {
    docs: ["Điểm\t\tTổng\n\t8\tm²"],
    slides: ['["Điểm","","Tổng"],["","8","m²"]'],
    markdown: ["| Điểm |  | Tổng |\n| --- | --- | --- |\n|  | 8 | m² |"],
    sheets: ["Điểm\t\tTổng\n\t8\tm²"],
    question: ["Điểm\t\tTổng\n\t8\tm²"],
  }],
  ["links", ["another program", "docs", "slides", "markdown", "sheets"], links, "trang\ntệp", {
    docs: ['data-href="https://a.vn/x"', 'data-href="bai%202.docx"'],
    slides: ['"https://a.vn/x"', '"bai%202.docx"'],
    markdown: ["[trang](https://a.vn/x)", "[tệp](bai%202.docx)"],
    sheets: ['href="https://a.vn/x"', 'href="bai%202.docx"'],
    question: ["trang\ntệp"],
  }],
  ["a blank line", ["docs"], "<p>Một</p><p><br></p><p><b>Hai</b></p>", "Một\n\nHai", {
    docs: ["Một\n\nHai"],
    slides: ["Một\\n\\nHai"],
    markdown: ["Một\n\n**Hai**"],
    // A sheet is copied as far as it was ever used: other columns may stand between.
    sheets: ["Một", "Hai"],
    question: ["Một\n\nHai"],
  }],
  ["a list within a list", ["another program", "docs", "slides"], list, "1. Một\na. hai\n2. Ba", {
    docs: ["1. Một\na. hai\n2. Ba", '<ol type="a">'],
    slides: ["1. Một\\n  a. hai\\n2. Ba"],
    markdown: ["1. Một\n\n    a. hai\n\n2. Ba"],
    sheets: ["1. Một", "a. hai", "2. Ba"],
    question: ["1. Một\na. hai\n2. Ba"],
  }],
  ["a mixed number with an equation", ["another program", "docs", "slides"], equation, "Tính 212.", {
    docs: ["Tính 2 1/2.", "> 1/2</span>"],
    slides: ["2⟦equation: \\\\frac{1}{2}⟧"],
    markdown: ["Tính 2 1/2."],
    sheets: ["Tính 2 1/2."],
    question: ["Tính 2 1/2."],
  }],
];

/** What has not arrived. */
async function missingIn(to: Target, wanted: readonly string[]): Promise<string[]> {
  // Returning the parts that are missing, and not a yes or no, lets a failed poll name them.
  const now = await read[to]();
  return wanted.filter(part => !now.includes(part));
}

async function pasteInto(to: Target, wanted: readonly string[]): Promise<void> {
  await show(to);
  // Clearing first matters because the documents are shared: words left by an earlier row could
  // satisfy the check although nothing was pasted.
  await press("Control+a", "Delete", "Control+v");
  // A paste may take effect some time after the key, so the content is read until nothing is
  // missing. The message tells which target failed, as one test goes through several.
  await expect.poll(() => missingIn(to, wanted), { message: to }).toEqual([]);
}

// Gives one test for each source of a row. The row of links has five sources, so it becomes five
// tests, and each pastes into the targets other than its source.
for (const [what, sources, html, text, arrives] of rows)
  test.each(sources)(`${what}, from %s`, async from => {
    await copyElsewhere(html, text);
    // Stays undefined for "another program", which is no kind of document. The clipboard then
    // still holds the foreign copy when the targets are gone through.
    const own = kinds.find(kind => kind === from);
    if (own) {
      // The check inside `pasteInto` has to pass before the copy below, which would otherwise take
      // a document that the paste has not reached. From there on the clipboard holds what this
      // kind of document makes of the content.
      await pasteInto(own, arrives[own]);
      await press("Control+a", "Control+c");
    }
    for (const to of targets) if (to !== own) await pasteInto(to, arrives[to]);
  });

test("a figure that an office program names as a file comes from the RTF beside it, as it is cropped there", async () => {
  const png =
    "89504e470d0a1a0a0000000d4948445200000004000000020802000000f0caea340000000b4944415408d76360c00500001a000124444ee50000000049454e44ae426082";
  // The `src` names a file on the disk of whoever copied, so the pixels have to come from the RTF.
  // There the picture is 1440 twips wide and loses 720 at the right, which leaves half its width.
  const copy = {
    "text/html": '<p><img src="file:///C:/clip_image001.png"></p>',
    "text/rtf": `{\\rtf1{\\pict\\piccropr720\\picwgoal1440\\pngblip ${png}}}`,
  };
  await show("docs");
  // Only other programs can put RTF on the clipboard.
  await pages.docs.evaluate(`{
    const clipboardData = new DataTransfer();
    for (const [type, text] of Object.entries(${JSON.stringify(copy)})) clipboardData.setData(type, text);
    const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    document.activeElement.dispatchEvent(event);
  }`);
  // Without a picture `querySelector` gives null, and a default parameter stands in for undefined
  // alone. Turning null into undefined yields two undefined sizes, so the poll goes on instead of
  // failing on null.
  const size = `(({ naturalWidth, naturalHeight } = {}) => [naturalWidth, naturalHeight])(
    document.querySelector(".picture img") ?? undefined)`;
  // The natural size counts the pixels of the image itself, so this checks that the crop was
  // applied to them and not just to the frame around them.
  await expect.poll(() => pages.docs.evaluate(size)).toEqual([2, 2]);
});

test.each([
  ["a list", "<ol type=a><li>một<li>hai</ol>", "Chọn: a. một\nb. hai"],
  ["a single item", "<ol type=a><li>một</ol>", "Chọn: một"],
])("%s is pasted behind words", async (_, html, shown) => {
  // The plain text is left empty, so that the words can come from the HTML alone.
  await copyElsewhere(html, "");
  for (const to of ["docs", "slides"] as const) {
    await show(to);
    await press("Control+a", "Delete");
    if (to === "slides") await pages.slides.getByRole("button", { name: "Hộp chữ" }).click();
    await app.window.keyboard.type("Chọn: ");
    await press("Control+v");
    // For slides the quotes of the JSON are part of what is looked for: they show that the text
    // box holds exactly these words, with nothing before or behind them.
    const wanted = to === "slides" ? JSON.stringify(shown) : shown;
    await expect.poll(() => missingIn(to, [wanted]), { message: to }).toEqual([]);
  }
});

test("the words of footnotes stand below what is copied with them, and cells tell that they take none", async () => {
  const path = join(folder, "Chú thích.docx");
  const note = '<w:r><w:footnoteReference w:id="1"/></w:r>';
  const xml = `<w:p>${say("Câu")}${note}</w:p>`;
  const footnotes = [p(`<w:r><w:footnoteRef/></w:r>${say(" Theo sách")}`)];
  writeFileSync(path, newDocx({ xml, relations: [], media: [], numberedLists: [], footnotes }));
  const page = await app.openDocument("docs", path);
  await page.locator(".ProseMirror").first().click();
  await press("Control+a", "Control+c");
  for (const to of ["slides", "markdown", "question"] as const)
    await pasteInto(to, ["Câu¹", "[1] Theo sách"]);
  await pasteInto("sheets", ["Câu¹"]);
  // An absence proves something only after the paste has arrived, which the line above has waited
  // for.
  expect(await read.sheets()).not.toContain("Theo sách");
  await pages.sheets.getByText("Chú thích cuối trang không dán được vào ô").waitFor();
});

test("a list of names keeps the numbers that a paper counts by itself", async () => {
  const path = join(folder, "Danh sách.docx");
  // A numbered paragraph without words. Its "1." is counted when the paper is shown and stands
  // nowhere as text, so a copy has to write it out.
  const number = p(pPr(w("numPr", "", val("ilvl", 0), val("numId", 2))));
  const xml = tbl(...["An", "Bình"].map(name => tr(tc(number), tc(p(say(name)))))) + p();
  const numberedLists = [{ start: 1, level: 0 }];
  writeFileSync(path, newDocx({ xml, relations: [], media: [], numberedLists, footnotes: [] }));
  const page = await app.openDocument("docs", path);
  await page.locator(".ProseMirror").first().click();
  await press("Control+a", "Control+c");
  await pasteInto("slides", ['[["1.","An"],["2.","Bình"]]']);
  await pasteInto("markdown", ["| 1. | An |", "| 2. | Bình |"]);
  await pasteInto("question", ["1.\tAn\n2.\tBình"]);
  await copyElsewhere("<table><td><ol start=5><li></ol><td>Chi</table>", "");
  await app.showTab("docs");
  const cells = page.locator(".ProseMirror td");
  await cells.first().click();
  await press("Control+v");
  // The pasted row takes the place of the first one. Its first cell reads as empty because a list
  // number is a label and not part of the text.
  await expect.poll(() => cells.allTextContents()).toEqual(["", "Chi", "", "Bình"]);
  await cells.last().click();
  await press("Control+v");
  // The two cells are pasted at the last column, so the table grows a third. By rows it now reads
  // "", "Chi", "" and "", "", "Chi", and index 4 is the cell with the number 5.
  await expect.poll(() => cells.allTextContents()).toEqual(["", "Chi", "", "", "", "Chi"]);
  await cells.nth(4).locator("[data-label='5.']").waitFor({ state: "attached" });
});

test("pupils from a workbook fill the row that was left empty, and write over none where others were taken out", async () => {
  const path = join(folder, "Lớp mới.docx");
  const ruled = w("tblPr", "", w("tblBorders", "", val("insideH", "single")));
  const rows = ["Tên", "", "", ""].map(name => tr(tc(p(name && say(name))), tc(p())));
  writeFileSync(path, await smallDocx(tbl(ruled, ...rows) + p()));
  await copyElsewhere("<table><tr><td>An<td>7<tr><td>Bình<td>8<tr><td>Chi<td>9</table>", "");
  const page = await app.openDocument("docs", path);
  const cells = page.locator(".ProseMirror td");
  // The table has two columns, so the cells with an even index are the first column.
  const names = async () => (await cells.allTextContents()).filter((_, index) => index % 2 === 0);
  await cells.nth(4).click();
  // Index 4 begins the third row, and the selection takes in the last two. Backspace removes them,
  // which leaves the heading and one empty row: the first pupil fills that row and two rows are
  // added.
  await press("Shift+ArrowDown", "Shift+ArrowRight", "Backspace", "Control+v");
  await expect.poll(names).toEqual(["Tên", "An", "Bình", "Chi"]);
  await cells.nth(4).click();
  // Here a filled row is selected and taken out. The three pupils come in its place, and those
  // before and after it stay, which makes six rows.
  await press("Home", "Shift+End", "Shift+ArrowRight", "Backspace", "Control+v");
  await expect.poll(names).toEqual(["Tên", "An", "An", "Bình", "Chi", "Chi"]);
});

test("what is cut from a slide goes from there, however soon something else is done", async () => {
  await copyElsewhere("<p>Một</p>", "Một");
  await pasteInto("slides", ["Một"]);
  // No waiting stands between these keys, so the cut must be done with the right slide even though
  // a new one is made at once.
  await press("Control+a", "Control+x", "Control+m", "Control+v");
  const told = () => pages.slides.evaluate(() => tavri.slides.getTold([0, 1]));
  // The second slide may not be there yet at the first look. `?.` then gives undefined, and the
  // poll tries again.
  await expect
    .poll(async () => (await told()).map(slide => slide?.text.includes("Một")))
    .toEqual([false, true]);
});

test("figures that a paper raises by a distance are raised for other programs", async () => {
  const path = join(folder, "Vận tốc.docx");
  writeFileSync(path, await smallDocx(p(say("3.10"), say("8", val("position", 8)))));
  const page = await app.openDocument("docs", path);
  await page.locator(".ProseMirror").first().click();
  // The plain text comes first and is anchored to the start. The `s` flag lets the pattern run on
  // across line breaks to the `<sup>` in the HTML.
  expect(await copiedFrom(page)).toMatch(/^3\.10⁸\n.*<sup>8<\/sup>/s);
});

test("letters without a colour are read on their ground, on the paper and where they are pasted", async () => {
  const ground = (fill: string) => w("shd", `val="clear" fill="${fill}"`);
  const cell = (fill: string, ...runs: string[]) => tc(w("tcPr", "", ground(fill)), p(...runs));
  // Three cases on a black ground: no colour of its own, which has to show as white; red, which
  // stays red; and a run with a white ground of its own, which has to be black.
  const dark = [say("a"), say("b", val("color", "FF0000")), say("c", ground("FFFFFF"))];
  const path = join(folder, "Nền tối.docx");
  writeFileSync(path, await smallDocx(tbl(tr(cell("000000", ...dark), cell("0070C0", say("d"))))));
  const page = await app.openDocument("docs", path);
  await page.locator(".ProseMirror").first().click();
  // Cuts away the plain text that `copiedFrom` puts before the HTML, up to the first tag.
  const html = (await copiedFrom(page)).replace(/^[^<]*/, "");
  const colours = `[...document.querySelectorAll(".run")].map(run => getComputedStyle(run).color)`;
  const [white, red, black] = ["rgb(255, 255, 255)", "rgb(255, 0, 0)", "rgb(0, 0, 0)"];
  expect(await page.evaluate(colours)).toEqual([white, red, black, black]);
  // The surrounding black would be inherited by a run that carries no colour, and black on black
  // could not be read. So the copy has to bring the white along.
  const elsewhere = `<div style="color: black">${html}</div>`;
  await page.evaluate(`void (document.body.innerHTML = ${JSON.stringify(elsewhere)})`);
  expect(await page.evaluate(colours)).toEqual([white, red, black, black]);
});

test("a mixed number that is dragged to another program reads as one there", async () => {
  const half =
    "<m:f><m:num><m:r><m:t>1</m:t></m:r></m:num><m:den><m:r><m:t>2</m:t></m:r></m:den></m:f>";
  const path = join(folder, "Hỗn số.docx");
  writeFileSync(path, await smallDocx(p(say("Dài 2"), `<m:oMath>${half}</m:oMath>`)));
  const page = await app.openDocument("docs", path);
  await page.locator(".ProseMirror").first().click();
  await press("Control+a");
  // A `dragstart` made by script lets the page fill the DataTransfer as for a real drag. With the
  // tags removed, what is left must have a space between the 2 and the fraction.
  const dragged = await page.evaluate(`(() => {
    const dataTransfer = new DataTransfer();
    const event = new DragEvent("dragstart", { dataTransfer, bubbles: true });
    document.querySelector(".ProseMirror .run").dispatchEvent(event);
    return dataTransfer.getData("text/html").replace(/<[^>]*>/g, "");
  })()`);
  expect(dragged).toBe("Dài 2 1/2");
});
