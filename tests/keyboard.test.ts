/** Which document, or the conversation, gets what is typed: a press decides it, never a page that is busy with itself. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Frame } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import type { DocumentKind } from "../bridge/records/documents.ts";
import { newDocx } from "../main/docx/new/index.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { button, choose, formClosed, save, showsSaved, showsUnsaved, submit } from "./frame.ts";
import { type Kind, kinds, openNew, write } from "./six-kinds.ts";

/**
 * A type only, for functions given to `evaluate`. They run in the page, where `tavri` is found,
 * and see no variable of this file.
 */
declare const tavri: MainBridge;

/**
 * One application serves all tests in turn, and the tabs of earlier ones stay open. So a test
 * compares the number of tabs with what it was before, and empties the question before it relies
 * on its text.
 */
let app: RunningApplication;
beforeAll(async () => {
  app = await startApplication();
  await app.signIn();
});
afterAll(() => app.end("SIGKILL"));

/**
 * A function, since `app` is set only when `beforeAll` has run.
 */
const question = () => app.page.getByRole("textbox", { name: "Hỏi Pirro" });

/** A finger rests on its key for some milliseconds. */
const byHand = { delay: 40 };

/** Where a click alone lets the user write, what is written, and the key that ends it. */
interface Place {
  /**
   * For a kind in which a click writes nothing until a command has been chosen.
   */
  prepare?(page: Frame): Promise<unknown>;
  /**
   * A selector in the document's page, of which the first match is clicked.
   */
  readonly at: string;
  readonly keys: readonly string[];
  /**
   * A part of what `kind.read` gives afterwards, not always the whole.
   */
  readonly shows: string;
}
/**
 * A scene takes no letters, so commands stand in for them: one sphere is added, selected and
 * doubled, and its name then reads twice. The others get a "q", with Enter where an entry must be
 * ended.
 */
const places: Readonly<Record<DocumentKind, Place>> = {
  docs: { at: "[aria-label='Nội dung tài liệu']", keys: ["q"], shows: "q" },
  sheets: { at: "[role=grid]", keys: ["q", "Enter"], shows: "q" },
  slides: { at: "[aria-label='Ghi chú cho người trình bày']", keys: ["q"], shows: "q" },
  pdf: {
    prepare: page => button(page, "Sửa và thêm chữ").click(),
    at: ".sheet",
    keys: ["q", "Enter"],
    shows: "q",
  },
  markdown: { at: "[aria-label='Nội dung Markdown']", keys: ["q"], shows: "q" },
  threed: {
    prepare: page => choose(page, "Thêm", "Hình cầu"),
    at: "canvas",
    keys: ["Control+a", "Control+d"],
    shows: "Hình cầuHình cầu",
  },
};

test.each(kinds)("after the conversation a click is enough to go on in $kind", async kind => {
  const { keyboard } = app.window;
  const { prepare, at, keys, shows } = places[kind.kind];
  const page = await openNew(app, kind, "Nháp");
  await prepare?.(page);
  // The test before this one leaves "hỏi tiếp" here, and the last line compares the whole text.
  await question().fill("");
  await question().click();
  await keyboard.type("hỏi");
  // The one step between the two places: no key or call helps the keyboard over from the
  // conversation to the document.
  await page.locator(at).first().click();
  for (const key of keys) await keyboard.press(key);
  await showsUnsaved(page);
  await expect.poll(() => kind.read(page)).toContain(shows);

  // Saving is for the document in front; what is typed stays where the caret is.
  await question().click();
  await keyboard.press("Control+s");
  // A new scene asks in a form of the window before it is saved; the other kinds save at once.
  if (kind.kind === "threed")
    await app.window.getByRole("dialog").getByText("Lưu", { exact: true }).click();
  await showsSaved(page);
  await keyboard.type(" tiếp");
  expect(await question().inputValue()).toBe("hỏi tiếp");
});

test("outside a text Ctrl+A selects the document, the conversation or nothing", async () => {
  const { keyboard } = app.window;
  const selectedIn = (page: Frame) => page.evaluate<string>("String(getSelection()).trim()");
  for (const kind of kinds) {
    const page = await openNew(app, kind, "Tên");
    // Only these two have a text that the browser itself can select. In the others Ctrl+A must
    // leave the page's selection empty, not take in its buttons and labels.
    const isOfWords = kind.kind === "docs" || kind.kind === "markdown";
    if (isOfWords) await write(page, kind, "Nháp");
    await page.locator(".document-name").click();
    await keyboard.press("Control+a");
    expect(await selectedIn(page), kind.kind).toBe(isOfWords ? "Nháp" : "");
    if (isOfWords) await save(page);
  }

  // The same on the main page: with no document in front, and the press on a title, nothing may be
  // selected.
  await app.page.evaluate(() => tavri.docTabs.activate("home"));
  await app.page.locator(".title-name").click();
  await keyboard.press("Control+a");
  expect(await selectedIn(app.page)).toBe("");
  await question().fill("Chào");
  await question().press("Enter");
  // Waits for the answer, so that the selection has both messages to take in.
  await app.page.getByRole("button", { name: "Chép câu trả lời" }).waitFor();
  await app.page.locator(".message").getByText("Chào", { exact: true }).click();
  // The selection is split where the answer begins. Exactly two parts are expected: one that ends
  // in the question, and the rest. A second copy of the answer would make a third.
  await keyboard.press("Control+a");
  // The answer, which is also spoken, once.
  expect((await selectedIn(app.page)).split(/\s*Mình là /)).toEqual([
    expect.stringMatching(/Chào$/),
    expect.any(String),
  ]);
});

test.each(kinds.filter(({ kind }) => kind === "sheets" || kind === "slides"))(
  "what is typed right before its tab closes is asked about, however busy a document of $kind is",
  async kind => {
    const page = await openNew(app, kind, "Nháp");
    // The document starts as saved, so only the "7" typed below can be the reason for a question.
    await showsSaved(page);
    await page.locator(places[kind.kind].at).first().click();
    // Keeps the page's only thread busy for 1.5 seconds. The timer lets `evaluate` return before
    // that begins; otherwise the test would wait it out, and the key would meet an idle page.
    await page.evaluate(
      "void setTimeout(() => { for (const end = Date.now() + 1500; Date.now() < end; ); })",
    );
    // Not awaited: the press is done only when the busy page has taken it, and the tab has to be
    // closed before that.
    const typed = app.window.keyboard.type("7");
    // Not awaited either, since closing waits for the answer to the question. That is given in the
    // next step, which an `await` here would never reach.
    const isClosed = app.page.evaluate(async () => {
      const open = (await tavri.docTabs.list()).find(({ active }) => active);
      return tavri.docTabs.close(open?.id ?? "");
    });
    await app.window.getByRole("button", { name: "Không lưu", exact: true }).click();
    expect(await isClosed).toBe(true);
    await typed;
  },
);

test("who looks into a menu or the settings and chooses nothing goes on typing where she was", async () => {
  // The first of `kinds` has to be `docs`, for its text is looked up below as `places.docs`.
  const notes = kinds[0] as Kind;
  const page = await openNew(app, notes, "Nhìn");
  // Three menus belong to the document's page and two to the main one, so the keyboard has to find
  // its way back within a page as well as from one to the other.
  const menus = [
    button(page, "Sửa"),
    page.getByTitle("Phông chữ"),
    page.getByTitle("Cỡ chữ"),
    app.page.getByTitle("Model"),
    app.page.getByTitle("Tạo mới"),
  ];
  const written = [
    { owner: page, place: page.locator(places.docs.at), read: () => notes.read(page) },
    { owner: app.page, place: question(), read: () => question().inputValue() },
  ];
  await question().fill("");
  for (const { owner, place, read } of written) {
    // From the page of the menu it comes back in some milliseconds, long before a hand has left the mouse.
    const returned = () => expect.poll(() => owner.evaluate("document.hasFocus()")).toBe(true);
    await place.click();
    // Grows by a letter each time a menu closes: five menus, each closed in two ways, make ten,
    // and the settings add the eleventh. Comparing the whole text each time shows at which menu a
    // letter was lost or doubled.
    let typed = "";
    for (const menu of menus)
      for (const close of [() => app.window.keyboard.press("Escape", byHand), () => menu.click()]) {
        await menu.click();
        // Escape before the menu is open would go to the text, and prove nothing.
        await expect.poll(() => menu.getAttribute("aria-expanded")).toBe("true");
        await close();
        await returned();
        await app.window.keyboard.type("t");
        typed += "t";
        await expect.poll(read).toBe(typed);
      }
    await app.page.getByRole("button", { name: "Cài đặt", exact: true }).click();
    await app.page.getByRole("dialog").waitFor();
    await app.window.keyboard.press("Escape", byHand);
    await app.page.getByRole("dialog").waitFor({ state: "detached" });
    await returned();
    // No click comes before this: the keyboard must have come back by itself.
    await app.window.keyboard.type("t");
    await expect.poll(read).toBe(`${typed}t`);
  }
  await save(page);
});

test("a menu closes when a key of its commands leads elsewhere", async () => {
  const page = await openNew(app, kinds[0] as Kind, "Tìm");
  await button(page, "Sửa").click();
  await page.getByRole("menu").waitFor();
  // The key of a command that the open menu offers. It must close the menu and also do its work,
  // so that the "a" lands in the search.
  await app.window.keyboard.press("Control+f");
  await page.getByRole("menu").waitFor({ state: "detached" });
  await app.window.keyboard.type("a");
  await expect.poll(() => page.getByRole("searchbox").inputValue()).toBe("a");
  await save(page);
});

// The second entry is a function, because the table is built before `app` is set. The form for a
// Word file is on the main page, the one for choosing a file in the window around it.
test.each([
  ["Tệp Word", () => app.page],
  ["Mở từ máy", () => app.window],
])("who begins %s and leaves its form goes on typing where she was", async (choice, over) => {
  // Only `kind` is filled in, and the cast hides that. This object goes to `openNew` and must not
  // be asked for `read` or `begin`.
  const page = await openNew(app, { kind: "markdown" } as Kind, "Dở");
  const note = page.locator(places.markdown.at);
  await question().fill("");
  // Both places start empty and get one letter each, so "a" is the whole text in either round.
  for (const [owner, place] of [[page, note] as const, [app.page, question()] as const]) {
    await place.click();
    await app.page.getByTitle("Tạo mới").click();
    await app.page.getByRole("menu").getByText(choice).click();
    await over().getByRole("dialog").waitFor();
    await app.window.keyboard.press("Escape", byHand);
    await expect.poll(() => owner.evaluate("document.hasFocus()")).toBe(true);
    await app.window.keyboard.type("a");
    await expect.poll(() => place.inputValue()).toBe("a");
  }
  await save(page);
});

/** Beside every button, and in texts that only tell something. */
const greyed = "[title='Làm lại']";
/**
 * What to press in each kind, besides the places that all share. An empty list still runs the test
 * with those; a kind without an entry is left out by the filter below.
 */
const idle = {
  docs: [".desk", ".desk-foot", greyed],
  sheets: [".sheet-tabs", greyed],
  slides: [],
  markdown: [],
};

test.each(kinds.filter(({ kind }) => kind in idle))(
  "a press on what takes no keys leaves the caret in a document of $kind",
  async kind => {
    const { keyboard } = app.window;
    const page = await openNew(app, kind, "Nháp");
    await kind.begin(page);
    await keyboard.type("a");
    const own = idle[kind.kind as keyof typeof idle];
    for (const place of [".document-name", ".document-commands", ...own]) {
      // Aims two pixels inside the right edge and three below the top, away from what stands
      // further left: at a width of 200 that is x = 198. On the desk it is the left edge.
      const { width = 0 } = (await page.locator(place).boundingBox()) ?? {};
      const position = { x: place === ".desk" ? 3 : width - 2, y: 3 };
      // `force` is for the greyed button: Playwright would otherwise wait for it to become
      // enabled.
      await page.locator(place).click({ position, force: place === greyed });
      await keyboard.type("b");
    }
    for (const place of [".title-name", ".sidebar-clock"]) {
      await app.page.locator(place).click();
      await keyboard.type("c");
    }
    if (kind.end) await keyboard.press(kind.end);
    // An "a", a "b" for each of the two shared places and for each of its own, and a "c" for each
    // of the two on the main page. With three of its own, `docs` reads "abbbbbcc"; `slides`, with
    // none, reads "abbcc".
    await expect.poll(() => kind.read(page)).toBe(`abb${"b".repeat(own.length)}cc`);
    await save(page);
  },
);

test("a press beside the grid ends an address that is typed, and gives the keyboard to the cell", async () => {
  const page = await openNew(app, { kind: "sheets" } as Kind, "Điểm");
  await page.getByLabel("Địa chỉ ô").click();
  // Left unfinished on purpose. The "B" must not get into the cell, which has to read "7" alone.
  await app.window.keyboard.type("B");
  await page.locator(".document-name").click();
  await app.window.keyboard.type("7");
  await app.window.keyboard.press("Enter");
  await expect.poll(() => read("sheets", page)).toBe("7");
  await save(page);
});

test.each([
  ["Lớp 9A", "Lớp 9A"],
  // No sheet can be called so: the form comes back, and leaves her alone.
  ["Lớp 9/1", "tên cần từ 1 đến 31 ký tự"],
])("a click right after a form that says %s is what the next words follow", async (name, told) => {
  const { keyboard, mouse } = app.window;
  const page = await openNew(app, { kind: "sheets" } as Kind, "Điểm");
  await page.getByRole("grid").click({ position: { x: 100, y: 100 } });
  await keyboard.type("Trường");
  await keyboard.press("Enter");
  // Back to the cell just written, so that the later click at y + 200 goes to another one.
  await keyboard.press("ArrowUp");
  // Measured before the form opens, because `mouse.click` below takes a point of the window and
  // not of an element.
  const { x = 0, y = 0 } = (await page.getByRole("grid").boundingBox()) ?? {};
  await choose(page, "Trang tính", "Đổi tên");
  await page.getByLabel("Tên trang tính").fill(name);
  await keyboard.press("Enter");
  // The bare mouse does not wait, whereas a click through a locator would hold back until the form
  // is out of the way. The point is to press while the renaming is still under way.
  await mouse.click(x + 100, y + 200);
  await keyboard.type("9,5");
  await page.getByText(told).waitFor();
  // Typed once the result shows. A form that came back and took the keyboard would swallow this
  // "5", and the cell would read "9,5" instead of "9,55".
  await keyboard.type("5");
  await keyboard.press("Enter");
  await expect.poll(() => read("sheets", page)).toBe("Trường9,55");
  // Closes the form that came back with its message. After a name that was accepted there is none,
  // and `formClosed` resolves at once.
  await keyboard.press("Escape");
  await formClosed(page);
  await save(page);
});

test("a document takes no letter of the next question while it loads", async () => {
  // Remembers the frames of earlier tests, so that the search below can find only the new
  // document.
  const known = new Set(app.window.frames());
  await question().fill("");
  await app.page.evaluate(() => tavri.docTabs.moi("markdown", "Khác"));
  await question().click();
  let typed = "";
  let isOpen = false;
  // Types without a pause from before the frame exists until its status shows. While there is no
  // frame the count is `undefined`, which is not 1, so the loop goes on.
  while (!isOpen) {
    await app.window.keyboard.type("kkkkk");
    typed += "kkkkk";
    const page = app.window
      .frames()
      .find(frame => !known.has(frame) && frame.url().startsWith("http://markdown-"));
    isOpen = (await page?.locator(".document-status").count()) === 1;
  }
  // Once more after the document has opened, as that is another moment at which it could take the
  // keyboard.
  await app.window.keyboard.type("kkkkk");
  expect(await question().inputValue()).toBe(`${typed}kkkkk`);
});

test("who looks into another document goes on in the text of a PDF that she was typing", async () => {
  const { keyboard } = app.window;
  const [note, pdf] = (["markdown", "pdf"] as const).map(
    name => kinds.find(({ kind }) => kind === name) as Kind,
  ) as [Kind, Kind];
  await openNew(app, note, "Xem");
  const page = await openNew(app, pdf, "Đề");
  await pdf.begin(page);
  await keyboard.type("Lớp", byHand);
  await app.showTab("markdown");
  // Makes sure that the keyboard has really left, as otherwise coming back would prove nothing.
  await expect.poll(() => page.evaluate("document.hasFocus()")).toBe(false);
  await app.showTab("pdf");
  // No click after the return: the same text must still be open for editing and have its caret at
  // the end.
  await keyboard.type(" 9A", byHand);
  await expect.poll(() => page.getByLabel("Chữ đang sửa").inputValue()).toBe("Lớp 9A");
  await save(page);
});

test("who does not quit after all goes on where she was writing", async () => {
  const [notes] = kinds.filter(({ kind }) => kind === "markdown");
  if (!notes) throw new Error("There are no notes.");
  const page = await openNew(app, notes, "Dở");
  await page.locator(places.markdown.at).click();
  await app.window.keyboard.type("a");
  // The window asks before it closes only if something is unsaved, so the change has to be known
  // first.
  await showsUnsaved(page);
  for (let times = 1; times <= 3; times++) {
    // With `runBeforeUnload` the page may object, and the call does not wait for it to close.
    // Three rounds show that the keyboard comes back each time: "ab", "abb", "abbb".
    await app.window.close({ runBeforeUnload: true });
    await app.window.getByRole("alertdialog").waitFor();
    await app.window.keyboard.press("Escape");
    await app.window.getByRole("alertdialog").waitFor({ state: "detached" });
    await app.window.keyboard.type("b");
    await expect.poll(() => notes.read(page)).toBe(`a${"b".repeat(times)}`);
  }
});

/**
 * Looks up the full entry, for tests that hold only a kind's name. It may stand below its first
 * use, since tests run when the whole file has been evaluated.
 */
const read = (name: DocumentKind, page: Frame) =>
  kinds.find(({ kind }) => kind === name)?.read(page);

/** What begins a document of a kind, in sight. */
async function tileOf(title: string) {
  await app.page.evaluate(() => tavri.docTabs.activate("home"));
  const tile = app.page.getByTitle(title);
  // `isVisible` answers at once without waiting. If the tile is out of sight, the button brings up
  // the screen that has it.
  if (!(await tile.isVisible()))
    await app.page.getByRole("button", { name: "Telvo", exact: true }).click();
  return tile;
}

// The keys follow the Enter that opens the document, and all must arrive in order, commands
// included. In the fourth row Ctrl+A and "c" replace "ab", then ArrowLeft puts "d" in front: "dc".
// Reading a paper leaves out the line break, so its first row gives "ab" where a note gives
// "a\nb".
test.each([
  ["docs", "Tạo văn bản mới", ["a", "Enter", "b"], "ab"],
  // The second word is for the search.
  ["docs", "Tạo văn bản mới", ["a", "Control+f", "b"], "a"],
  ["markdown", "Tạo ghi chú mới", ["a", "Enter", "b", "Tab", "c"], "a\nb\tc"],
  ["markdown", "Tạo ghi chú mới", ["a", "b", "Control+a", "c", "ArrowLeft", "d"], "dc"],
  ["markdown", "Tạo ghi chú mới", ["a", " ", "b", "Control+Backspace", "c"], "a c"],
  ["sheets", "Tạo bảng tính mới", ["1", "Tab", "2", "Enter"], "12"],
  ["sheets", "Tạo bảng tính mới", ["1", "Control+s", "2", "3", "Enter"], "23"],
] as const)(
  "a new document of %s has what is typed before it shows",
  async (name, title, keys, shows) => {
    const tile = await tileOf(title);
    // The keys go inside the callback, so that they are pressed before `inNewTab` hands over the
    // page.
    const page = await app.inNewTab(name, async () => {
      await tile.press("Enter", byHand);
      for (const key of keys) await app.window.keyboard.press(key, byHand);
    });
    await expect.poll(() => read(name, page)).toBe(shows);
  },
);

test.each([
  ["markdown", "Tạo ghi chú mới"],
  ["docs", "Tạo văn bản mới"],
] as const)(
  "who double-clicks what opens a document of %s at one click types in it",
  async (name, title) => {
    const { mouse, keyboard } = app.window;
    // Only places the mouse. Both presses then fall on the same point, whatever lies there by that
    // time.
    await (await tileOf(title)).hover();
    const page = await app.inNewTab(name, async () => {
      await mouse.down();
      await mouse.up();
      // It has its place by now, and does not show yet.
      await app.window.locator("iframe[aria-busy]").waitFor({ state: "attached" });
      await app.page.locator(".documents-host").waitFor();
      // The second half of the double click, on a document that is in place but still loading. It
      // must not take the keyboard from it.
      await mouse.down({ clickCount: 2 });
      await mouse.up({ clickCount: 2 });
    });
    await page.locator(places[name].at).waitFor();
    await keyboard.type("abc", byHand);
    await expect.poll(() => read(name, page)).toBe("abc");
  },
);

test("lines that reach a new document in several parts stay lines", async () => {
  const page = await app.openDocument("markdown");
  await page.getByLabel("Nội dung Markdown").click();
  // Sends the text as two events, the second of which begins with the line break. `JSON.stringify`
  // escapes that break, which would otherwise split the string in the script.
  for (const detail of ["a", "\nb"])
    await page.evaluate(
      `void dispatchEvent(new CustomEvent("tavri:typed", ${JSON.stringify({ detail })}))`,
    );
  await expect.poll(() => read("markdown", page)).toBe("a\nb");
});

// The letter changes the document, so closing has to ask. Escape changes nothing, and the tab must
// close without a question.
test.each([
  ["a", true],
  ["Escape", false],
])(
  "who leaves a document before it shows, with %s pressed for it, is asked when it closes: %s",
  async (key, isAsked) => {
    const tile = await tileOf("Tạo ghi chú mới");
    await app.inNewTab("markdown", async () => {
      await tile.press("Enter", byHand);
      await app.window.keyboard.press(key, byHand);
      // Leaves while the document is still loading, so that the key has to reach a page that is no
      // longer in front.
      await app.page.evaluate(() => tavri.docTabs.activate("home"));
      await question().click();
    });
    // No frame is busy any more, so the hidden document has finished loading and had its chance to
    // take the key.
    await expect.poll(() => app.window.locator("iframe[aria-busy]").count()).toBe(0);
    const isClosed = app.page.evaluate(async () => {
      // A new tab is added at the end of the list.
      const left = (await tavri.docTabs.list()).at(-1);
      return tavri.docTabs.close(left?.id ?? "");
    });
    if (isAsked) await app.window.getByRole("button", { name: "Không lưu", exact: true }).click();
    expect(await isClosed).toBe(true);
  },
);

test.each([
  ["in front of a user who waits for it", "docs", ""],
  ["behind what she has gone on with", "markdown", "Thứ hai"],
])("a Word file that is made of a PDF opens %s", async (_, inFront, typed) => {
  const note = await openNew(app, { kind: "markdown" } as Kind, "Tuần");
  const pdf = await openNew(app, { kind: "pdf" } as Kind, "Đề");
  await pdf.locator(".sheet canvas").first().waitFor();
  const made = await app.inNewTab("docs", async () => {
    await choose(pdf, "Xuất", "Tệp Word");
    // The user who waits does nothing more. The other goes back to her note and writes while the
    // file is being made.
    if (!typed) return;
    await app.showTab("markdown");
    await app.window.keyboard.type(typed, byHand);
  });
  // Goes to whatever is in front: " a" into the new paper, or after "Thứ hai" in the note. The
  // other document must stay empty.
  await app.window.keyboard.type(" a", byHand);
  expect((await app.documentTabs()).find(({ active }) => active)?.kind).toBe(inFront);
  // With nothing typed, `typed &&` gives the empty string, which is what the note must then read.
  await expect.poll(() => read("markdown", note)).toBe(typed && `${typed} a`);
  await expect.poll(() => read("docs", made)).toBe(typed ? "" : " a");
});

// Keys are parted by spaces, so a space itself is written "Space". In the first row Escape makes
// the next Tab leave the text, and "c" is not written. In the second, Tab indents by four spaces,
// Shift+Tab takes that back, Ctrl+Z restores it, and "c" follows "b".
test.each([
  ["markdown", "a Tab b Escape Tab c", "a\tb"],
  ["markdown", "- Space a Enter - Space Tab b Shift+Tab Control+z c", "- a\n    - bc"],
  ["slides", "a Tab b", "a\tb"],
  ["pdf", "a Tab b", "a    b"],
])("Tab writes in a text of %s: %s", async (name, keys, shows) => {
  const kind = kinds.find(({ kind }) => kind === name) as Kind;
  const page = await openNew(app, kind, "Nháp");
  await kind.begin(page);
  for (const key of keys.split(" ")) await app.window.keyboard.press(key);
  if (kind.end) await app.window.keyboard.press(kind.end);
  await expect.poll(() => kind.read(page)).toBe(shows);
  await save(page);
});

test.each(kinds)("Ctrl+W closes a document of $kind, but not from another screen", async kind => {
  const { keyboard } = app.window;
  await openNew(app, kind, "Nháp");
  const before = await app.documentTabs();
  await app.page.getByRole("button", { name: "KORVO Drive", exact: true }).click();
  await keyboard.press("Control+w");
  await app.showTab(kind.kind);
  // Checked with the document in front again: the first Ctrl+W, pressed on another screen, must
  // have closed nothing.
  expect(await app.documentTabs()).toHaveLength(before.length);
  // The tool lets go of a key when the page has heard the one before, and a page that has closed may never say so.
  void keyboard.press("Control+w");
  await expect.poll(app.documentTabs).toHaveLength(before.length - 1);
  // The press above may never finish and let go of Control itself, and a key still held would turn
  // the letters of later tests into commands.
  await keyboard.up("Control");
});

test("what follows Ctrl+N is for the new document, and there is one; who comes back writes on where she was", async () => {
  const { keyboard } = app.window;
  const behind = await app.openDocument("docs");
  await behind.getByRole("textbox", { name: "Nội dung tài liệu" }).click();
  const before = await app.documentTabs();
  const page = await app.inNewTab("docs", async () => {
    // Ctrl+S comes in the middle of the word, and must neither lose a letter nor go to the paper
    // behind.
    for (const key of ["Control+n", "n", "Control+s", "e", "w"]) await keyboard.press(key, byHand);
  });
  await expect.poll(() => read("docs", page)).toBe("new");
  expect(await read("docs", behind)).toBe("");
  expect(await app.documentTabs()).toHaveLength(before.length + 1);
  // The newest tab is the last, so the one before it is the paper that was left.
  await app.page.locator(".rail-open").nth(-2).click();
  await keyboard.type("old", byHand);
  await expect.poll(() => read("docs", behind)).toBe("old");
});

test.each(["the conversation", "a workbook"])(
  "what follows Ctrl+O in %s is for the file that is chosen",
  async from => {
    const { keyboard } = app.window;
    const path = join(app.folder, `${from}.md`);
    // Empty, so that "new" is all that the opened note can read.
    writeFileSync(path, "");
    const behind = await app.openDocument("sheets");
    await behind.getByRole("grid").click();
    await question().fill("");
    // Otherwise the caret stays in the grid, where the click above has put it.
    if (from === "the conversation") await question().click();
    await keyboard.press("Control+o", byHand);
    await app.window.getByRole("textbox", { name: "Tên tệp" }).fill(path);
    const page = await app.inNewTab("markdown", async () => {
      // Enter confirms the path, and the letters follow before the file shows. The note must get
      // all three, the workbook and the question none.
      for (const key of ["Enter", "n", "e", "w"]) await keyboard.press(key, byHand);
    });
    await expect.poll(() => read("markdown", page)).toBe("new");
    expect(await read("sheets", behind)).toBe("");
    expect(await question().inputValue()).toBe("");
  },
);

test.each(kinds)(
  "a message in the place of a document ($kind) leaves Ctrl+O to the menu",
  async ({ kind, extension }) => {
    const { keyboard } = app.window;
    const path = join(app.folder, `Hỏng.${extension}`);
    // Three bytes that are no document of any of the kinds, so that the message shows in its
    // place.
    writeFileSync(path, Buffer.from([0xff, 0xfe, 0xfd]));
    const chosen = app.window.getByRole("textbox", { name: "Tên tệp" });
    const opensAnother = async (page: Frame) => {
      await page.getByText("Không đọc được").or(page.getByText("Không mở được")).waitFor();
      await keyboard.press("Control+o", byHand);
      // Shows that the key reached the menu although the page holds only a message.
      await chosen.waitFor({ timeout: 5000 });
      await keyboard.press("Escape");
    };
    await opensAnother(await app.openDocument(kind, path));
    if (kind !== "docs") return;
    // A paper gives its own place to the file that is chosen.
    const paper = await app.openDocument(kind);
    await paper.getByRole("textbox", { name: "Nội dung tài liệu" }).click();
    await keyboard.press("Control+o", byHand);
    const other = join(app.folder, "Cũng hỏng.docx");
    // Begins as a zip archive does and ends there, so this too cannot be opened.
    writeFileSync(other, "PK");
    await chosen.fill(other);
    await keyboard.press("Enter", byHand);
    // The same `paper` is looked at, for the chosen file opens in its place and not in a new tab.
    await opensAnother(paper);
  },
);

test("what follows Ctrl+O in a paper is for the one that takes its place", async () => {
  const { keyboard } = app.window;
  const path = join(app.folder, "Giáo án.docx");
  writeFileSync(path, newDocx());
  // Still unwritten when the file is chosen, so the file takes over this page, and `page` stays
  // valid for what follows.
  const page = await app.openDocument("docs");
  await page.getByRole("textbox", { name: "Nội dung tài liệu" }).click();
  await keyboard.press("Control+o", byHand);
  await app.window.getByRole("textbox", { name: "Tên tệp" }).fill(path);
  for (const key of ["Enter", "n", "e", "w"]) await keyboard.press(key, byHand);
  await page.getByRole("heading", { name: "Giáo án.docx" }).waitFor();
  // Only the beginning is compared: the letters go in front of whatever the file holds.
  await expect.poll(() => read("docs", page)).toMatch(/^new/);
});

test("what is typed while a form does its work is written in the document", async () => {
  const { keyboard } = app.window;
  const page = await app.openDocument("docs");
  await page.getByRole("textbox", { name: "Nội dung tài liệu" }).click();
  await keyboard.type("a");
  await choose(page, "Tệp", "Mật khẩu");
  // `submit` and not `apply`, which would wait until the command is done; the keys have to come
  // while it works.
  await submit(page, { "Mật khẩu mới": "bí mật", "Nhập lại": "bí mật" });
  await keyboard.press("Enter");
  await keyboard.type("bcd");
  await formClosed(page);
  // The letters follow the "a" from before the form, so the caret must have come back to where it
  // was.
  await expect.poll(() => read("docs", page)).toBe("abcd");
});
