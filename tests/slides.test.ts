/*
 * Plays a user at the slide editor: keys, clicks and drags go in, and the results are read from
 * the drawn lines, the list of slides or the saved file. One application serves all the tests.
 * Those that use `deck` build on each other: the show needs the paragraphs and the box that the
 * first test left, and the agent then works on the slide where the show ended. Most others open a
 * deck of their own with `openSlides`. Near the end a second application joins the services of the
 * first. Uncaught errors gather throughout, and the last test compares them, so it has to stay
 * last.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Frame, Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { writeZip } from "../main/common/archive/zip.ts";
import { encodePng } from "../main/common/png.ts";
import type { ShapeElement } from "../main/deck/model/index.ts";
import { openDeck } from "../main/deck/reader/index.ts";
import { run, shape, xfrm } from "../main/deck/testing/edited-deck.ts";
import { placeholderXml, schoolPackage } from "../main/deck/testing/school-deck.ts";
import { readSpeakerNotes } from "../main/deck/writers/index.ts";
import { type RunningApplication, startApplication, until } from "./application.ts";
import { apply, canHold, choose, save } from "./frame.ts";
import { openSlides, type SlidesPage } from "./slides-page.ts";

declare const tavri: MainBridge;

const folder = mkdtempSync(join(tmpdir(), "tavri-slides-"));
const path = join(folder, "Phân số.pptx");
let app: RunningApplication;
/**
 * Set only by the test with the invited colleague, so cleaning up must cope with its absence.
 */
let other: RunningApplication | undefined;
let deck: SlidesPage;
const uncaught: string[] = [];

/**
 * Reads the file anew at each call, so what it returns is only as fresh as the last finished save.
 */
const saved = async () => openDeck(readFileSync(path));

beforeAll(async () => {
  // Places are left, top, width and height in EMU, 9525 to a pixel. The title covers 100 to 900
  // across and 50 to 150 down, the body 100 to 900 across and 200 to 400 down. The clicks and
  // drags of the first tests depend on these numbers.
  const slide = (title: string, body: string) => ({
    elements:
      placeholderXml(2, `type="title"`, {
        text: title,
        place: [952_500, 476_250, 7_620_000, 952_500],
      }) +
      placeholderXml(3, `idx="1"`, {
        text: body,
        place: [952_500, 1_905_000, 7_620_000, 1_905_000],
      }),
  });
  const parts = schoolPackage([slide("Bài 1", "Ôn tập"), slide("Bài 2", "Luyện tập")], {
    ornaments: 0,
  });
  writeFileSync(path, await writeZip(parts));
  app = await startApplication({ folder: join(folder, "first"), env: { HOME: folder } });
  // Attached before signing in, so that errors from then on are caught as well.
  app.window.on("pageerror", ({ message }) => uncaught.push(message));
  await app.signIn();
  deck = await openSlides(app, path);
});
afterAll(async () => {
  await Promise.all([app.end("SIGKILL"), other?.end("SIGKILL")]);
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});

test("text is typed where it stands, is one step of undo, and is saved with what was dragged", async () => {
  const { keyboard, page } = deck;
  // The first click, inside the body box but beside its words, selects the box, and the second
  // opens its text.
  await deck.click(800, 350);
  await deck.click(800, 350);
  await page.getByRole("textbox", { name: "Chữ trên trang" }).waitFor();
  // The space at the end is typed before bold is switched on, so it belongs to the plain run that
  // is checked in the file.
  await keyboard.type(" về ");
  await keyboard.press("Control+b");
  await keyboard.type("phân số\nSo sánh");
  await keyboard.press("Escape");
  const words = async () => (await deck.lines()).filter(line => line.length > 1);
  const typed = ["Bài 1", "Ôn tập về phân số", "So sánh"];
  await expect.poll(words).toEqual(typed);
  // One press must take back both typings, the bold and the new paragraph together.
  await keyboard.press("Control+z");
  await expect.poll(words).toEqual(["Bài 1", "Ôn tập"]);
  await keyboard.press("Control+y");
  await expect.poll(words).toEqual(typed);

  // Moves the body by 100 both ways, so its far corner goes from (900, 400) to (1000, 500). The
  // next drag takes that corner to (900, 600), which leaves the box at (200, 300), 700 wide and
  // 300 high.
  await deck.drag(800, 350, 900, 450);
  await deck.drag(1000, 500, 900, 600);
  // Saved while the last letters are still on their way.
  await page.getByLabel("Ghi chú cho người trình bày").fill("Hỏi cả lớp");
  await save(deck.page);
  const { archive, deck: read } = await saved();
  const [first] = read.slides;
  const { transform, text } = (first?.elements ?? [])[1] as ShapeElement;
  // Rounds to steps of ten pixels, so that a drag may be a few pixels off: 1,905,000 EMU become 20
  // and then 200.
  const px = Object.values(transform.offset).map(emu => Math.round(emu / 95_250) * 10);
  expect(px).toEqual([200, 300, 700, 300]);
  expect(text?.paragraphs[0]?.runs).toMatchObject([
    { text: "Ôn tập về ", bold: false, fontSizeImplicit: true },
    { text: "phân số", bold: true },
  ]);
  expect(readSpeakerNotes(archive, first?.path ?? "")).toBe("Hỏi cả lớp");
});

test("the show plays paragraph by paragraph, leaves the deck alone, and keeps its ink", async () => {
  const { keyboard, page } = deck;
  // This point lies in the box as the first test left it, below its lines, so the click selects
  // the box and opens no text.
  await deck.click(800, 550);
  await choose(deck.page, "Trình chiếu", "Thêm hiệu ứng");
  await apply(deck.page, { "Từng đoạn một": true });
  await keyboard.press("F5");
  const show = page.getByRole("region", { name: "Đang trình chiếu" });
  await show.getByText("Bài 1").waitFor();
  const shown = () =>
    Promise.all(
      ["Ôn tập về", "So sánh"].map(text => show.locator("text", { hasText: text }).isVisible()),
    );
  // Delete must neither move the show on nor touch the deck behind it. Space and PageDown each
  // bring one paragraph, and ArrowLeft takes one back.
  for (const [key, wanted] of [
    ["Delete", [false, false]],
    ["Space", [true, false]],
    ["PageDown", [true, true]],
    ["ArrowLeft", [true, false]],
  ] as const) {
    await keyboard.press(key);
    await expect.poll(shown).toEqual(wanted);
  }
  await keyboard.press("End");
  await show.getByText("Bài 2").waitFor();
  // The keyboard must not leave the window this way, or the keys that follow would be lost.
  await keyboard.press("Shift+Tab");
  expect(await app.window.evaluate("document.hasFocus()")).toBe(true);
  await keyboard.press("p");
  await show.locator("[data-tool=pen]").click();
  await keyboard.press("Escape");
  await page.getByRole("button", { name: "Giữ lại" }).click();
  await deck.slide.locator("image").waitFor();
  await save(deck.page);
  const kinds = (await saved()).deck.slides.map(({ elements }) =>
    elements.map(({ type }) => type === "picture"),
  );
  // The kept ink is a picture on the second slide, where the show ended. The first slide still has
  // both its elements, so the Delete pressed during the show removed nothing.
  expect(kinds).toEqual([
    [false, false],
    [false, false, true],
  ]);
});

/**
 * Counts the finished answers first and waits for one more, so it works at any point of the
 * conversation. An answer still under way when it is called would be taken for the new one.
 */
async function ask(words: string): Promise<void> {
  const answers = app.page.getByRole("button", { name: "Chép câu trả lời" });
  const before = await answers.count();
  await app.page.getByRole("textbox", { name: "Hỏi Pirro" }).fill(words);
  await app.window.keyboard.press("Enter");
  await expect.poll(() => answers.count()).toBe(before + 1);
}

test("the agent changes the deck whole or not at all, and draws slides that undo takes back", async () => {
  // Slides count from 0 here, so this means the second one. Its title is `e_2`, while `e_77` does
  // not exist.
  const setText = (el: string) => ({
    op: "setText",
    target: { slide: 1, el },
    paragraphs: [{ runs: [{ text: "Tổng kết" }] }],
  });
  // The first change alone would succeed. Since the second fails, the title must still read "Bài
  // 2".
  await ask(`apply_ops ${JSON.stringify({ ops: [setText("e_2"), setText("e_77")] })}`);
  await app.page.locator("code", { hasText: 'no element "e_77"' }).waitFor();
  expect(await deck.lines()).toContain("Bài 2");
  await ask(`apply_ops ${JSON.stringify({ ops: [setText("e_2")] })} read_slide {"slideIndex": 1}`);
  await app.page.locator("code", { hasText: /"type":"title".*"text":"Tổng kết"/ }).waitFor();

  const page = {
    elements: [
      { type: "text", x: 100, y: 100, w: 900, h: 90, paragraphs: [{ runs: [{ text: "Dặn dò" }] }] },
    ],
  };
  // Two pages join the two slides that are there, which makes four, and the view moves to a new
  // one. A single undo must remove both pages.
  await ask(`generate_deck ${JSON.stringify({ pages: [page, page] })}`);
  expect([await deck.slideCount(), await deck.lines()]).toEqual([4, ["Dặn dò"]]);
  await deck.page.getByRole("button", { name: "Hoàn tác" }).click();
  await expect.poll(deck.slideCount).toBe(2);
  expect(await deck.lines()).toContain("Tổng kết");
});

/** What a program has copied, for what has the keyboard. */
const paste = (page: Frame, format: string, copied: string) =>
  page.evaluate(`{
    const clipboardData = new DataTransfer();
    clipboardData.setData("${format}", ${JSON.stringify(copied)});
    const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true });
    document.activeElement.dispatchEvent(paste);
  }`);

/** Those of the paragraphs in the topmost text of the slide, as the deck has them. */
const levelsIn = (page: Frame) =>
  page.evaluate(`{
    const index = document.querySelector("[role=option][aria-selected=true]").id.split("-")[1];
    const { id } = [...document.querySelectorAll(".canvas [data-id]")].at(-1).dataset;
    tavri.text.read({ slideIndex: Number(index), sourceId: id })
      .then(paragraphs => paragraphs.map(({ level = 0 }) => level));
  }`);

test("a command acts on what was chosen when it was given, however slow the host", async () => {
  const lessons = join(folder, "Năm bài.pptx");
  // Five titles that differ, so that the order of the names tells which slide a command has hit.
  const slides = [1, 2, 3, 4, 5].map(n => ({
    elements: placeholderXml(2, `type="title"`, { text: `Bài ${n}` }),
  }));
  writeFileSync(lessons, await writeZip(schoolPackage(slides, { ornaments: 0 })));
  const { page, keyboard, lines } = await openSlides(app, lessons);
  await canHold(page);
  // Everything up to `letGo()` is pressed while the host is held up. Each command must remember
  // what was chosen when it was given.
  await page.evaluate("hold()");
  // `names` takes what follows the comma in a label: "Trang 1, Bài 1" gives "Bài 1". A slide
  // without a title gives undefined.
  const list = page.getByRole("listbox").getByRole("option");
  // At once: one that is gone before it was asked for its name would be waited for.
  const names = () =>
    list.evaluateAll(all => all.map(one => one.getAttribute("aria-label")?.split(", ")[1]));
  // Cuts the fourth slide and pastes it behind the second, which turns 1 2 3 4 5 into 1 2 4 3 5.
  await list.nth(3).click();
  await keyboard.press("Control+x");
  await list.nth(1).click();
  await keyboard.press("Control+v");
  await page.evaluate("letGo()");
  await expect.poll(names).toEqual(["Bài 1", "Bài 2", "Bài 4", "Bài 3", "Bài 5"]);

  await page.evaluate("hold()");
  await list.nth(0).click();
  await page.getByRole("application").getByText("Bài 1").click();
  // Escape leaves the text with its box selected, and Delete then removes the box. The last slide
  // is clicked before the host answers, yet the first must lose its title and "Bài 5" stay.
  for (const key of ["Escape", "Delete"]) await keyboard.press(key);
  await list.nth(4).click();
  await page.evaluate("letGo()");
  await expect.poll(names).toEqual([undefined, "Bài 2", "Bài 4", "Bài 3", "Bài 5"]);
  expect(await lines()).toEqual(["Bài 5"]);

  // Both mean the slide on which they were pressed.
  await page.evaluate("hold()");
  await list.nth(2).click();
  await keyboard.press("Tab");
  // Control+a must include the copy that Control+d has only just asked for, or one title would be
  // left. There are still five slides afterwards, so it was the box that was doubled and not the
  // slide.
  for (const key of "Control+d Control+a Delete".split(" ")) await keyboard.press(key);
  await list.nth(4).click();
  await page.evaluate("letGo()");
  await expect.poll(names).toEqual([undefined, "Bài 2", undefined, "Bài 3", "Bài 5"]);

  await page.getByRole("application").getByText("Bài 5").click();
  await keyboard.press("Escape");
  // The rows build on each other. Letters go to the end of the newest copy: "Bài 5" is copied and
  // b makes it "Bài 5b", which is doubled and becomes "Bài 5bc". The third row pastes "Bài 5"
  // again, since doubling leaves the clipboard alone.
  const typedAtOnce: [keys: string, lines: string[]][] = [
    ["Control+c Control+v b", ["Bài 5", "Bài 5b"]],
    ["Control+d c", ["Bài 5", "Bài 5b", "Bài 5bc"]],
    ["Escape Control+v d", ["Bài 5", "Bài 5b", "Bài 5bc", "Bài 5d"]],
    ["Control+d Shift+ArrowDown e", ["Bài 5", "Bài 5b", "Bài 5bc", "Bài 5d", "Bài 5de"]],
  ];
  for (const [keys, shown] of typedAtOnce) {
    await page.evaluate("hold()");
    // The added Escape closes the text but keeps its box selected, and the next row starts from
    // that box.
    for (const key of [...keys.split(" "), "Escape"]) await keyboard.press(key);
    await page.evaluate("letGo()");
    await expect.poll(lines).toEqual(shown);
  }

  const line = (words: string) => page.getByRole("application").getByText(words, { exact: true });
  const topOf = async (words: string) => (await line(words).boundingBox())?.y ?? Number.NaN;
  // Tells how much lower a copy stands than the text it was made from, whose words lack the last
  // letter: "Bài 5de" is measured from "Bài 5d". The step with Shift+ArrowDown must be the larger
  // one. A missing line gives NaN, which fails the comparison.
  const stepTo = async (copy: string) => (await topOf(copy)) - (await topOf(copy.slice(0, -1)));
  expect(await stepTo("Bài 5de")).toBeGreaterThan(await stepTo("Bài 5bc"));

  await page.evaluate("hold()");
  // The box of "Bài 5de" is still selected, so the f belongs to it even though another slide is
  // chosen right afterwards.
  await keyboard.press("f");
  await list.nth(1).click();
  await page.evaluate("letGo()");
  await list.nth(4).click();
  await expect.poll(lines).toEqual(["Bài 5", "Bài 5b", "Bài 5bc", "Bài 5d", "Bài 5def"]);

  await page.evaluate("hold()");
  await page.getByRole("button", { name: "Hộp chữ" }).click();
  // The letter comes before the new box exists and the slide is left at once. The box must still
  // appear on the fifth slide with the letter in it.
  await keyboard.press("p");
  await list.nth(1).click();
  await page.evaluate("letGo()");
  await list.nth(4).click();
  await expect.poll(async () => (await lines()).at(-1)).toBe("p");

  // On the new slide, in the order in which it was typed, and from wherever the slide was asked for.
  const onNewSlide: [from: Locator, keys: string, lines: string[]][] = [
    [page.getByRole("application"), "Tab g Control+s h", ["gh"]],
    [page.getByRole("application"), "Tab i Escape Tab j k", ["i", "jk"]],
    [page.getByRole("application"), "v Control+Enter w", ["v", "w"]],
    [page.getByRole("listbox"), "Tab l", ["l"]],
    [page.getByRole("listbox"), "m n", ["mn"]],
  ];
  await list.nth(4).click();
  await page.evaluate("hold()");
  // The slide is left before it has been made, and its title must get the q all the same.
  for (const key of "Control+m Tab q".split(" ")) await keyboard.press(key);
  await list.nth(1).click();
  await page.evaluate("letGo()");
  await expect.poll(names).toContain("q");
  await list.nth(4).click();
  // Each round starts from the slide that the one before has made. Saving between g and h must not
  // split the word, Escape and Tab lead on to the next text, and a letter without Tab before it
  // starts writing at once.
  for (const [from, keys, shown] of onNewSlide) {
    await from.focus();
    await page.evaluate("hold()");
    for (const key of ["Control+m", ...keys.split(" ")]) await keyboard.press(key);
    await page.evaluate("letGo()");
    await keyboard.press("Escape");
    await expect.poll(lines).toEqual(shown);
  }

  await page.evaluate("hold()");
  // Tab leads a level in before the words of a line, and behind them it writes.
  for (const key of "Control+m Tab t Tab u".split(" ")) await keyboard.press(key);
  await page.getByRole("button", { name: "Hộp chữ" }).click();
  for (const key of "a Enter Tab b Tab c Enter Tab d".split(" ")) await keyboard.press(key);
  await page.evaluate("letGo()");
  await keyboard.press("Escape");
  // The first line is the title, where the second Tab stands behind a word and is written. The
  // others are in the text box: b is one level in, and d takes that level over and adds one, which
  // gives the levels 0, 1 and 2.
  await expect.poll(lines).toEqual(["t\tu", "a", "b\tc", "d"]);
  expect(await levelsIn(page)).toEqual([0, 1, 2]);

  // Presses that wait for the new slide do not wait for each other.
  await list.nth(2).click();
  await page.evaluate("hold()");
  // The new slide comes fourth, behind the chosen third. Two steps up from there lead to the
  // second, "Bài 2". If one press were lost, the third would show.
  for (const key of ["Control+m", "ArrowUp", "ArrowUp"]) await keyboard.press(key);
  await page.evaluate("letGo()");
  await expect.poll(lines).toEqual(["Bài 2"]);

  const words = await line("Bài 2").boundingBox();
  await page.evaluate("hold()");
  await app.window.mouse.dblclick(words?.x ?? 0, (words?.y ?? 0) + 5);
  // The m goes to the end, and the k is written at the front and deleted again. A caret in the
  // wrong place would cost a letter of the title.
  for (const key of "End m Home k Backspace".split(" ")) await keyboard.press(key);
  await page.evaluate("letGo()");
  await keyboard.press("Escape");
  await expect.poll(lines).toEqual(["Bài 2m"]);
  // The same place again, but now the keys wait until the text is open.
  await app.window.mouse.dblclick(words?.x ?? 0, (words?.y ?? 0) + 5);
  await page.getByRole("textbox", { name: "Chữ trên trang" }).waitFor();
  for (const key of "End Home n Escape".split(" ")) await keyboard.press(key);
  await expect.poll(lines).toEqual(["nBài 2m"]);
  // Beside the first letter is the beginning of its line, too.
  await app.window.mouse.click((words?.x ?? 0) - 2, (words?.y ?? 0) + 5);
  for (const key of "o Escape".split(" ")) await keyboard.press(key);
  await expect.poll(lines).toEqual(["onBài 2m"]);
});

test("a click on the lines of a text puts the caret there, one beside them selects the box", async () => {
  const words = join(folder, "Chữ.pptx");
  // In pixels the first box covers 100 to 700 across and 100 to 300 down. The blue one in front
  // covers 300 to 400 across and 200 to 290 down.
  const at = xfrm(952_500, 952_500, 5_715_000, 1_905_000);
  const blue = `<a:solidFill><a:srgbClr val="1F3864"/></a:solidFill>`;
  const inFront = xfrm(2_857_500, 1_905_000, 952_500, 857_250);
  const elements =
    shape(2, { at, text: `<a:p>${run("Ôn tập")}</a:p>` }) +
    shape(3, { at: inFront, look: blue, text: `<a:p>${run("1")}</a:p>` });
  writeFileSync(words, await writeZip(schoolPackage([{ elements }], { ornaments: 0 })));
  const { page, keyboard, slide, lines, at: placeOf } = await openSlides(app, words);
  // The rows build on each other. (600, 118) is on the line of the words but behind them, so the
  // caret goes to their end. The double click at (112, 118) selects the first word, which x
  // replaces. (350, 280) hits the blue box and (600, 250) the empty lower part of the first, so
  // Delete removes a whole box each time.
  const clicks: [x: number, y: number, clickCount: number, keys: string, lines: string[]][] = [
    [600, 118, 1, "Backspace Escape", ["Ôn tậ", "1"]],
    [112, 118, 2, "x Escape Escape", ["x tậ", "1"]],
    // An open text takes no clicks on what is seen in front of it.
    [600, 118, 1, "End", ["1"]],
    [350, 280, 1, "Delete", ["x tậ"]],
    [600, 250, 1, "Delete", []],
  ];
  for (const [x, y, clickCount, keys, shown] of clicks) {
    await app.window.mouse.click(...(await placeOf(x, y)), { clickCount });
    for (const key of keys.split(" ")) await keyboard.press(key);
    await expect.poll(lines).toEqual(shown);
  }

  await choose(page, "Chèn", "Bảng mới");
  await apply(page, { "Số hàng": "1", "Số cột": "2" });
  await slide.locator("[data-col='1']").click();
  // Backspace in the empty cell must not remove the table or leave the cell.
  for (const key of "Backspace 7 Escape".split(" ")) await keyboard.press(key);
  await expect.poll(lines).toEqual(["7"]);
  // Undo leaves the caret in the cell, also when it goes back beyond what was typed there last.
  await slide.locator("[data-col='1']").click();
  // The first Control+z takes back the 8, the second the 7 from the earlier visit. Backspace finds
  // nothing to delete, and the 9 stands alone.
  for (const key of "8 Control+z Control+z Backspace 9 Escape".split(" "))
    await keyboard.press(key);
  await expect.poll(lines).toEqual(["9"]);

  // What is typed next is for the new row or column.
  for (const [command, mark] of [
    ["Thêm hàng phía trên", "1"],
    ["Thêm hàng phía dưới", "2"],
    ["Thêm cột bên phải", "3"],
    ["Thêm cột bên trái", "4"],
  ] as const) {
    await choose(page, "Bảng", command);
    await keyboard.press(mark);
  }
  await keyboard.press("Escape");
  // Texts are listed row by row. A new row starts in its first cell and a new column in its top
  // cell, so 1, 4 and 3 share the top row, 2 is below them and 9 is in the old row.
  await expect.poll(lines).toEqual(["1", "4", "3", "2", "9"]);

  // Marks that are typed and left at once go over the old ones, each in its own cell.
  await canHold(page);
  await slide.locator("[data-row='0'][data-col='0']").click();
  await page.getByRole("textbox", { name: "Chữ trên trang" }).waitFor();
  await page.evaluate("hold()");
  // From the top left cell, the 5 replaces the 4 and the 6 replaces the 3. Two more Tabs pass the
  // empty fourth cell and wrap to the next row, where the 7 replaces the 2.
  for (const key of "Tab 5 Tab 6 Tab Tab 7".split(" ")) await keyboard.press(key);
  await page.getByRole("listbox").getByRole("option").click();
  await page.evaluate("letGo()");
  await expect.poll(lines).toEqual(["1", "5", "6", "7", "9"]);
});

/** Whether the slide fits into its room when the browser paints it, at each of these widths. */
const paintedInside = `(async () => {
  const room = document.querySelector(".fitted");
  const fits = [];
  for (const width of ["20rem", ""]) {
    room.style.width = width;
    // The last to be told of a size is told right before the browser paints.
    await new Promise(resolve => new ResizeObserver(resolve).observe(room));
    fits.push(room.firstElementChild.getBoundingClientRect().width <= room.clientWidth + 1);
  }
  return fits;
})()`;

test("a slide whose room has changed fits into it before it is painted", async () => {
  // The first answer is for the narrow room, the second for the width that it had before.
  expect(await deck.page.evaluate(paintedInside)).toEqual([true, true]);
});

test("the user types on while the agent changes something else", async () => {
  const { page, keyboard, lines } = await openSlides(app);
  await page.getByRole("button", { name: "Hộp chữ" }).click();
  const text = page.getByRole("textbox", { name: "Chữ trên trang" });
  // The last letter is one too many on purpose. After the agent's change a single Backspace must
  // find the caret still behind it.
  await keyboard.type("Ôn tậpp");
  // Whoever leaves a text before it is open comes back to a closed one, which has her words too.
  await expect.poll(() => text.textContent()).toBe("Ôn tậpp");
  // Only the notes change, so the open text on the same slide must be neither closed nor replaced.
  await ask(
    `apply_ops {"ops": [{"op": "setNotes", "target": {"slide": 0}, "text": "Hỏi cả lớp"}]}`,
  );
  await expect
    .poll(() => page.getByLabel("Ghi chú cho người trình bày").inputValue())
    .toBe("Hỏi cả lớp");
  await text.press("Backspace");
  await keyboard.press("Escape");
  await expect.poll(lines).toEqual(["Ôn tập"]);
});

test("a new deck begins with its title, and a right click acts on what it points at", async () => {
  const { page, keyboard, at, lines, slideCount } = await openSlides(app);
  const pick = (name: string) => page.getByRole("menuitem", { name }).first().click();
  await page.getByRole("button", { name: "Bắt đầu với trang tiêu đề" }).click();
  await keyboard.type("Số thập phân");
  await page.getByRole("listbox").getByRole("option").click({ button: "right" });
  await pick("Nhân đôi trang");
  await expect.poll(slideCount).toBe(2);
  await expect.poll(lines).toEqual(["Số thập phân"]);
  // Points at the title of the copy. The command must delete that text and not the slide, so there
  // are still two slides.
  await app.window.mouse.click(...(await at(640, 200)), { button: "right" });
  await pick("Xoá");
  await expect.poll(lines).toEqual([]);
  expect(await slideCount()).toBe(2);

  // Ctrl+Enter leads from one text to the next, and from the last to a new slide.
  await page.getByRole("listbox").getByRole("option").first().click();
  // "Lớp 5" goes into the last text of the first slide, so Control+Enter makes a new slide and
  // "Mục tiêu" becomes its title. The next Control+Enter stays on that slide and leads to its
  // body. This gives three slides.
  for (const words of ["Lớp 5", "Mục tiêu", "Nội dung"]) {
    await keyboard.type(words);
    if (words !== "Nội dung") await keyboard.press("Control+Enter");
  }
  await keyboard.press("Escape");
  await expect.poll(lines).toEqual(["Mục tiêu", "Nội dung"]);
  expect(await slideCount()).toBe(3);
  // So that its tab no longer has the name of a new deck.
  await page.getByRole("button", { name: "Lưu", exact: true }).click();
  await page.getByText("trên Drive", { exact: true }).waitFor();
});

test("undo takes back what was done in the open master, and shows the slides for what was done there", async () => {
  const plain = join(folder, "Mẫu.pptx");
  writeFileSync(plain, await writeZip(schoolPackage([{}], { ornaments: 0 })));
  const { page, keyboard, click, lines } = await openSlides(app, plain);
  await page.getByRole("button", { name: "Hộp chữ" }).click();
  await keyboard.type("Ôn tập");
  await choose(page, "Thiết kế", "Sửa trang mẫu");
  await page.getByText("Đang sửa trang mẫu").waitFor();
  await click(640, 110);
  await keyboard.type("Tổ Toán");
  // Walks back and forth through two steps that were made in the master, the typing and the
  // deletion. The last Control+z undoes the typing, and with it everything that was done there.
  for (const [key, shown] of [
    ["Escape", ["Tổ Toán"]],
    ["Control+z", []],
    ["Control+y", ["Tổ Toán"]],
    ["Delete", []],
    ["Control+z", ["Tổ Toán"]],
    ["Control+z", []],
  ] as const) {
    await keyboard.press(key);
    await expect.poll(lines).toEqual(shown);
  }
  expect(await page.getByText("Đang sửa trang mẫu").count()).toBe(1);
  // The next step to undo is the text box on the slide, so the master has to close to show it. The
  // redo then brings the words back on the slide.
  await keyboard.press("Control+z");
  await page.getByText("Đang sửa trang mẫu").waitFor({ state: "detached" });
  await keyboard.press("Control+y");
  await expect.poll(lines).toEqual(["Ôn tập"]);
});

test("undo takes back Tab, or a list that was pasted, and leaves what was typed before", async () => {
  const { page, keyboard, slide, lines, click } = await openSlides(app);
  await page.getByRole("button", { name: "Trang mới" }).click();
  await slide.getByText("Nhấp để thêm chữ").waitFor();
  await click(640, 400);
  const text = page.getByRole("textbox", { name: "Chữ trên trang" });
  await text.waitFor();
  // Home puts the caret before the b, where Tab moves the paragraph one level in. The undo must
  // take back that level and keep both letters.
  for (const key of "a Enter b Home Tab".split(" ")) await keyboard.press(key);
  await expect.poll(() => levelsIn(page)).toEqual([0, 1]);
  await keyboard.press("Control+z");
  await expect.poll(() => levelsIn(page)).toEqual([0, 0]);
  for (const key of "End Enter".split(" ")) await keyboard.press(key);
  // Goes into the new third paragraph. One undo must remove both levels of the list, and nothing
  // that was typed.
  await paste(page, "text/html", "<ul><li>c<ul><li>d</ul></ul>");
  await text.getByText("d").waitFor();
  await keyboard.press("Control+z");
  await text.getByText("d").waitFor({ state: "detached" });
  await keyboard.press("Escape");
  await expect.poll(lines).toEqual(["a", "b"]);
});

test("a table takes the empty place for content and grows by Tab and by copied cells; dropped pictures land at the pointer", async () => {
  const { page, keyboard, slide, at, lines } = await openSlides(app);
  await page.getByRole("button", { name: "Trang mới" }).click();
  const hint = slide.getByText("Nhấp để thêm chữ");
  await hint.waitFor();
  await page.getByRole("button", { name: "Bảng mới" }).click();
  await apply(page, { "Số hàng": "1", "Số cột": "2" });
  await hint.waitFor({ state: "detached" });
  // The corner stays empty.
  for (const key of "Tab a Tab b Tab Shift+Tab d Tab c".split(" ")) await keyboard.press(key);
  await page.getByRole("textbox", { name: "Chữ trên trang" }).getByText("c").waitFor();
  await paste(page, "text/plain", "8\t9\n\t10\n");
  // The 8 has replaced the c. The 9 needs a third column and the 10 a third row, and the table
  // grows by both.
  await expect.poll(lines).toEqual(["a", "d", "8", "9", "10"]);

  // The first file is no picture. It must bring up the alert without keeping the second from
  // landing.
  const contents = { "hỏng.png": "no picture", "lá.png": encodePng(1, 1, new Uint8Array(3), 3) };
  const files = Object.entries(contents).map(([name, content]) => {
    writeFileSync(join(folder, name), content);
    return join(folder, name);
  });
  const [x, y] = await at(1270, 710);
  // The files come from outside the page, so the drag is sent through the browser's own protocol,
  // in the order of a real one: enter, over, drop.
  const mouse = await app.window.context().newCDPSession(app.window);
  const data = { items: [], files, dragOperationsMask: 1 };
  for (const type of ["dragEnter", "dragOver", "drop"] as const)
    await mouse.send("Input.dispatchDragEvent", { type, x, y, data });
  await page.getByRole("alert").getByText("tệp ảnh bị hỏng").waitFor();
  const picture = await slide.locator("image").boundingBox();
  const [left, top] = await at(920, 360);
  // The picture was dropped at (1270, 710), close to the corner of the slide, and its own corner
  // comes to rest at (920, 360). Half a pixel of rounding is allowed.
  expect([picture?.x, picture?.y]).toEqual([expect.closeTo(left, 0), expect.closeTo(top, 0)]);
  await save(page);
  await page.getByText("trên Drive", { exact: true }).waitFor();
});

test("arrows lead from cell to cell at the edge of their texts, and keep to their column below merged cells", async () => {
  const { page, keyboard, slide, lines } = await openSlides(app);
  const press = async (keys: string) => {
    for (const key of keys.split(" ")) await keyboard.press(key);
  };
  await choose(page, "Chèn", "Bảng mới");
  await apply(page, { "Số hàng": "3", "Số cột": "2" });
  await press("a Tab b Tab c Tab d Tab e Tab f");
  // From behind the f, ArrowUp leads behind the d, where 1, a new line and 2 are written. The next
  // ArrowUp stays in the cell and puts the 3 between d and 1. Another leads behind the b for the
  // 4. Three steps left pass 4 and b and reach the end of the first cell, where the 5 goes.
  await press("ArrowUp 1 Enter 2 ArrowUp 3 ArrowUp 4 ArrowLeft ArrowLeft ArrowLeft 5");
  // ArrowRight enters the second cell at its front, hence "6b4". Two steps left lead back to the
  // first cell and ArrowDown to the c, from where the merge further down starts.
  await press("ArrowRight 6 ArrowLeft ArrowLeft ArrowDown Escape");
  await expect.poll(lines).toEqual(["a5", "6b4", "c", "d31", "2", "e", "f"]);

  // A row that its text has made higher stretches no other one when the table is moved.
  const reach = async () => {
    // In one step: the slide may be drawn anew after its texts were found.
    const tops = await slide.evaluate(one =>
      [...one.querySelectorAll("svg text")].map(text => text.getBoundingClientRect().y),
    );
    return { top: Math.min(...tops), height: Math.max(...tops) - Math.min(...tops) };
  };
  const { top, height } = await reach();
  await press("Shift+ArrowDown");
  await expect.poll(async () => (await reach()).top).toBeGreaterThan(top + 5);
  // The distance between the first and the last text must stay the same, to within half a pixel.
  expect((await reach()).height).toBeCloseTo(height, 0);

  await choose(page, "Bảng", "Gộp với ô bên phải");
  await press("Enter Control+Home ArrowUp End ArrowRight");
  // Starts in the second column and passes through the merged cell, which spans both. The 7 must
  // land behind the f, not behind the e in the first column.
  await press("ArrowDown ArrowDown ArrowDown ArrowDown End 7 Escape");
  await expect.poll(lines).toContain("f7");
});

test("what a command has made has the keyboard, from wherever it was called and however soon one types on", async () => {
  const { page, keyboard, slide, lines, slideCount } = await openSlides(app);
  const strip = page.getByRole("listbox");
  const notes = page.getByLabel("Ghi chú cho người trình bày");
  const fromForm = (menu: string, label: string) => async () => {
    await choose(page, menu, label);
    await apply(page, {});
  };
  await page.getByRole("button", { name: "Hộp chữ" }).click();
  // Leaves a box with a g in the clipboard, which the paste command and the Control+v further down
  // rely on.
  for (const key of "g Escape Control+c".split(" ")) await keyboard.press(key);
  const picture = join(folder, "hoa.png");
  writeFileSync(picture, encodePng(1, 1, new Uint8Array(3), 3));
  const choosePicture = async () => {
    await choose(page, "Chèn", "Ảnh…");
    await app.saveAs(picture);
    await slide.locator("image").waitFor();
  };
  const newSlideByKeys = async () => {
    await choose(page, "Trang", "Trang mới theo bố cục");
    // The arrow key would go elsewhere if it were pressed before the form has the keyboard, so
    // this waits for the list of layouts to be focused.
    await page.getByRole("combobox", { name: "Bố cục" }).and(page.locator(":focus")).waitFor();
    for (const key of ["ArrowDown", "Enter"]) await keyboard.press(key);
  };
  /** The list of slides stays where it is when it gets the keyboard back. */
  const isInSight = () =>
    strip.evaluate(list => {
      const chosen = list.querySelector("[aria-selected=true]")?.getBoundingClientRect();
      const { top, bottom } = list.getBoundingClientRect();
      return !!chosen && chosen.top >= top && chosen.top < bottom;
    });
  // Each row holds a command, the place that must have the keyboard afterwards, and the lines that
  // typing a, Tab, b then gives. In a table Tab leads to the next cell, while in the pasted box it
  // is written. An undefined place means the one from which the command was called, and an empty
  // list means that nothing is typed.
  const commands: [run: () => Promise<unknown>, has: Locator | undefined, lines: string[]][] = [
    [fromForm("Chèn", "Bảng mới"), slide, ["a", "b"]],
    [fromForm("Chèn", "Biểu đồ"), slide, []],
    [choosePicture, slide, []],
    [() => choose(page, "Sửa", "Dán"), slide, ["ga\tb"]],
    [newSlideByKeys, strip, []],
    [() => page.getByRole("button", { name: "Lưu", exact: true }).click(), undefined, []],
  ];
  for (const [run, has, words] of commands)
    for (const from of [strip, slide, notes]) {
      await choose(page, "Trang", "Trang trống");
      await expect.poll(lines).toEqual([]);
      await from.focus();
      await run();
      for (const key of words.length ? ["a", "Tab", "b"] : []) await keyboard.press(key);
      if (words.length) await keyboard.press("Escape");
      // With an empty list this accepts any lines, so the rows for charts and pictures test the
      // keyboard only.
      await expect.poll(lines).toEqual(expect.arrayContaining(words));
      const place = has ?? from;
      await expect.poll(() => place.evaluate(one => one.matches(":focus"))).toBe(true);
      expect(await isInSight()).toBe(true);
    }
  // A letter that had gone to the notes instead of the new object would show here.
  expect(await notes.inputValue()).toBe("");

  const shown = () => strip.getByRole("option", { selected: true }).getAttribute("id");
  for (const [key, words] of [
    ["ArrowUp", ["g"]],
    ["Delete", []],
  ] as const) {
    const count = (await slideCount()) + 1;
    await choose(page, "Trang", "Trang trống");
    await expect.poll(slideCount).toBe(count);
    const place = await shown();
    await strip.focus();
    // Vietnamese keyboards correct a letter in this way, also where it writes nothing.
    for (const one of ["x", "Backspace", "Control+v", key]) await keyboard.press(one);
    await expect.poll(() => slide.evaluate(one => one.matches(":focus"))).toBe(true);
    await expect.poll(lines).toEqual(words);
    expect([await shown(), await slideCount()]).toEqual([place, count]);
  }
});

test("a word that an input method puts together shows in its place, and letters without a name delete no slide", async () => {
  const { page, keyboard, lines, slideCount } = await openSlides(app);
  const keys = await app.window.context().newCDPSession(app.window);
  const text = page.getByRole("textbox", { name: "Chữ trên trang" });
  const hasKeyboard = () => text.evaluate(one => one.matches(":focus"));
  await page.getByRole("button", { name: "Hộp chữ" }).click();
  await text.waitFor();
  // An input method would lose the first letter if the keyboard moved just before it.
  for (const [letter, isMoved] of [
    ["", false],
    ["B", false],
    ["a", true],
  ] as const) {
    // Before typing and after the first letter the keyboard has not moved to the text. The second
    // letter moves it, and the first must not get lost on the way.
    await keyboard.type(letter);
    await expect.poll(hasKeyboard).toBe(isMoved);
  }
  expect(await text.textContent()).toBe("Ba");
  await keyboard.press("Escape");

  for (const before of ["Control+m", "Control+Enter"]) {
    await keyboard.press(before);
    // The fastest hand is slower than that.
    if (before === "Control+Enter") await expect.poll(() => text.textContent()).toBe("");
    for (const word of ["D", "Đ", "Đa", "Đá"]) {
      // The caret stands behind the letters so far. Each message replaces the whole unfinished
      // word.
      const end = { selectionStart: word.length, selectionEnd: word.length };
      await keys.send("Input.imeSetComposition", { text: word, ...end });
    }
    await expect.poll(() => text.textContent()).toBe("Đá");
    // Finishes the word in place of the unfinished one. Typing then goes on behind it, so a letter
    // that was entered twice would show in the lines.
    await keys.send("Input.insertText", { text: "Đáp" });
    await keyboard.type(" an");
  }
  await keyboard.press("Escape");
  await expect.poll(lines).toEqual(["Đáp an", "Đáp an"]);

  // As Windows tells what a Vietnamese keyboard writes, which then takes it back.
  await page.getByRole("listbox").focus();
  const letter = { key: "Unidentified", windowsVirtualKeyCode: 231 };
  await keys.send("Input.dispatchKeyEvent", { type: "keyDown", text: "ư", ...letter });
  await keys.send("Input.dispatchKeyEvent", { type: "keyUp", ...letter });
  await keyboard.press("Backspace");
  await keyboard.press("Control+m");
  // The first slide, the one from the loop and this new one. If Backspace had deleted a slide,
  // there would be two.
  await expect.poll(slideCount).toBe(3);
});

test("an invited colleague catches up with what is not saved yet, and both edit one deck", async () => {
  const here = await openSlides(app);
  const write = async ({ page, keyboard }: SlidesPage, text: string) => {
    await page.getByRole("button", { name: "Hộp chữ" }).click();
    await keyboard.type(text);
    await keyboard.press("Escape");
  };
  await write(here, "Mở đầu");
  await save(here.page);
  await here.page.getByText("trên Drive", { exact: true }).waitFor();
  const user = "minh.tran";
  // The password is read from what the first application has printed. Without a match it is
  // undefined and the sign-in below cannot succeed.
  const password = /minh\.tran .*password (\S+)/.exec(app.output())?.[1];
  await choose(here.page, "Cùng soạn", "Mời người cùng soạn");
  await apply(here.page, { "Tên đăng nhập hoặc email": user });
  await here.page.getByText("Chỉ có bạn").waitFor();
  // Moves the first text up, out of the way of the next one. Neither this nor the next text is
  // saved, and the colleague must see both.
  await here.drag(640, 360, 640, 100);
  await write(here, "Thân bài");

  const ports = JSON.parse(readFileSync(join(app.folder, "services", "ports.json"), "utf8"));
  // Turns each service's name and port into a variable, so a name "x" becomes TAVRI_X_URL. With
  // these the second application uses the services of the first.
  const services = Object.entries(ports).map(([name, port]) => [
    `TAVRI_${name.toUpperCase()}_URL`,
    `http://127.0.0.1:${port}`,
  ]);
  other = await startApplication({
    folder: join(folder, "second"),
    env: { HOME: folder, ...Object.fromEntries(services) },
  });
  await other.submitPassword(user, password);
  // The code also comes from the output of the first application and may be printed some time
  // after the password was sent, so this waits for it.
  const code = await until(() => /to minh\S+: (\d{6})/.exec(app.output())?.[1], app.output);
  await other.page.getByLabel("Mã 6 số").fill(code);
  await other.window.keyboard.press("Enter");
  await other.page.getByPlaceholder("Hỏi Pirro").waitFor();
  const opened = await other.page.evaluate(async () =>
    tavri.drive.moTep(String((await tavri.cowork.loiMoi()).moi[0]?.entity), "read"),
  );
  const there = await openSlides(other, opened.ok ? opened.giaTri.path : "");
  await there.page.getByText("Nguyễn Thị Lan").waitFor();
  await expect.poll(there.lines).toEqual(["Mở đầu", "Thân bài"]);

  // The first text is here only because the unsaved drag has arrived. Deleting it must leave "Thân
  // bài" on both sides.
  await there.click(640, 100);
  await there.keyboard.press("Delete");
  await write(there, "Kết bài");
  await expect.poll(here.lines).toEqual(["Thân bài", "Kết bài"]);

  await choose(there.page, "Trang", "Trang trống");
  await expect.poll(here.slideCount).toBe(2);
  await choose(there.page, "Trang", "Xoá trang");
  await expect.poll(here.slideCount).toBe(1);
  await there.keyboard.press("Control+z");
  await expect.poll(here.slideCount).toBe(2);
  // The colleague has deleted and restored a slide in the meantime. This undo is refused with a
  // notice, and the texts of both must stay as they are.
  await choose(here.page, "Sửa", "Hoàn tác");
  await here.page.getByText("người khác đã sửa trang đó").waitFor();
  expect(await here.lines()).toEqual(["Thân bài", "Kết bài"]);
});

test("none of this has raised an error but the one that the user was told", () => {
  // The one message comes from the broken picture that was dropped in the table test, so this
  // fails if that test is left out. It covers the window of the first application only.
  expect(uncaught).toEqual(["tệp ảnh bị hỏng."]);
});
