/*
 * Drives the message, open and save dialogs in a real browser with key presses and clicks, and
 * compares what the platform's promises give back. The tests share one window, one person at its
 * keyboard and one folder of sample files, all made before the first test. A dialog is started
 * without awaiting it, then operated, and only then is its answer awaited. The order of the tests
 * matters: the last one destroys the shared window and puts another person in place of the first.
 */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { FileDialog, OpenDialog, Window } from "../../index.ts";
import { eventually } from "../testing/eventually.ts";
import { type Person, type RealBrowser, realBrowser } from "../testing/real-browser.ts";

let browser: RealBrowser;
let window: Window;
let person: Person;
let folder: string;
beforeAll(async () => {
  browser = await realBrowser();
  window = await browser.open("<title>main</title><input value=typed>");
  person = await browser.personAt(window);
  folder = join(browser.folder, "files");
  // The subfolder has to exist before the loop below writes "Ảnh/bìa.png" into it.
  mkdirSync(join(folder, "Ảnh"), { recursive: true });
  // The names are chosen for the tests: one that the list hides ("~$"), accents to be typed
  // without, 2 and 10 to tell number order from letter order, and a second file type.
  for (const name of [
    "~$Bài 2.docx",
    "Bài 2.docx",
    "Bài 10.docx",
    "Danh sách.xlsx",
    "Ảnh/bìa.png",
  ]) {
    writeFileSync(join(folder, name), name);
  }
});
afterAll(() => browser.end());

const documents = [
  { name: "Văn bản", extensions: ["docx"] },
  { name: "Mọi tệp", extensions: ["*"] },
];
const press = async (...keys: string[]) => {
  // One key is finished before the next begins; the test of typing ahead avoids this helper for
  // that reason.
  for (const key of keys) await person.keyboard.press(key);
};
const rows = () => person.window.locator(".file-name").allTextContents();

test("a message gives the button, and the keyboard back to the field it came from", async () => {
  const field = (await person.at("main")).locator("input");
  await field.click();
  const box = { kind: "question", message: "Lưu?", buttons: ["Lưu", "Không lưu", "Huỷ"] } as const;
  const answers = [];
  // Enter takes the first button, 0; Tab moves on to the second, 1; Escape gives cancelIndex, 2.
  for (const keys of [["Enter"], ["Tab", "Enter"], ["Escape"]]) {
    const answer = browser.platform.dialogs.message(window, { ...box, cancelIndex: 2 });
    await person.window.getByRole("alertdialog").waitFor();
    await press(...keys);
    answers.push(await answer);
  }
  expect(answers).toEqual([0, 1, 2]);
  // The field is not clicked again: "typed" becomes "typed!" only if the keyboard went back to it
  // by itself.
  await press("End", "!");
  expect(await field.inputValue()).toBe("typed!");
});

test("a message is answered although the page that had the keyboard hangs", async () => {
  const view = browser.platform.pages.createView({});
  onTestFinished(() => view.page.close());
  const loading = view.page.loadHtml("<title>hanging</title><input>");
  window.addView(view);
  view.setBounds({ x: 0, y: 200, width: 400, height: 200 });
  await loading;
  await (await person.at("hanging")).locator("input").click();
  // The endless loop starts from a timer, so that run() itself can still return before the page
  // hangs.
  await view.page.run("setTimeout(() => { for (;;); })");
  const box = { kind: "warning", message: "Chờ?", buttons: ["Chờ", "Tải lại"] } as const;
  const answer = browser.platform.dialogs.message(window, box);
  await person.window.getByRole("alertdialog").waitFor();
  await press("Tab");
  // The key is not let go: that would reach the hanging page, which has the keyboard back, and the tool would wait for it.
  await person.keyboard.down("Enter");
  expect(await answer).toBe(1);
});

test("what is typed on does not answer a message that comes unasked", async () => {
  const box = { kind: "warning", message: "Ghi đè?", buttons: ["Ghi đè", "Huỷ"] } as const;
  const answer = browser.platform.dialogs.message(window, { ...box, unasked: true });
  await person.window.getByRole("alertdialog").waitFor();
  // These keys come as soon as the message is there and must all be ignored. Had Space pressed the
  // first button, the answer would be 0 instead of 1.
  await press("m", "Space", "Tab", "Enter", "Escape");
  // After this pause the message does take keys, and Tab with Enter reaches the second button.
  await wait(1100);
  await press("Tab", "Enter");
  expect(await answer).toBe(1);
});

test("a message that is taken back goes, or never comes, and leaves the next one alone", async () => {
  const box = { kind: "warning", message: "Chờ?", buttons: ["Chờ", "Tải lại"] } as const;
  const [one, other] = [new AbortController(), new AbortController()];
  // The two messages with a signal get cancelIndex 0; the third has neither, so its cancel answer
  // is the last button, 1. The results therefore show which message was taken back and which was
  // answered by Escape.
  const answers = [one.signal, other.signal, undefined].map(signal =>
    browser.platform.dialogs.message(window, { ...box, cancelIndex: signal && 0 }, signal),
  );
  await person.window.getByRole("alertdialog").waitFor();
  // The second message is taken back while it still waits behind the first, so it never appears;
  // the first is taken back while it is shown.
  other.abort();
  one.abort();
  expect(await Promise.all(answers.slice(0, 2))).toEqual([0, 0]);
  await person.window.getByRole("alertdialog").waitFor();
  await press("Escape");
  expect(await answers[2]).toBe(1);
});

test("messages come one after the other, each with the keyboard", async () => {
  const answers = ["một", "hai", "ba"].map(message =>
    browser.platform.dialogs.message(window, { kind: "info", message, buttons: ["a", "b"] }),
  );
  const shown = () => person.window.locator(".dialog-title").allTextContents();
  // The comparison with a list of one title also proves that no two messages are shown together.
  // Enter answers 0 and Escape the last button, 1.
  for (const [message, key] of Object.entries({ một: "Enter", hai: "Escape", ba: "Enter" })) {
    await eventually(shown).toEqual([message]);
    await press(key);
  }
  expect(await Promise.all(answers)).toEqual([0, 1, 0]);
});

async function open(dialog: OpenDialog, ...keys: string[]): Promise<string[]> {
  // The sample folder comes first, so a dialog with its own defaultPath overrides it.
  const chosen = browser.platform.dialogs.open(window, { defaultPath: folder, ...dialog });
  await person.window.locator(".file-line").first().waitFor();
  // Keys pressed before the list has its first line would find nothing to choose, hence the wait
  // above.
  await press(...keys);
  const { canceled, filePaths } = await chosen;
  expect(canceled).toBe(filePaths.length === 0);
  // Cuts off the folder and the separator after it, so that results read like "Ảnh/bìa.png".
  return filePaths.map(path => path.slice(folder.length + 1));
}

// Each row holds a title, the dialog's options, the keys and the expected paths. "bai 1" passes
// over "Bài 2.docx" and finds "Bài 10.docx"; Control+a takes the three visible files but neither
// the folder "Ảnh" nor the hidden "~$Bài 2.docx".
test.each<[string, OpenDialog, string[], string[]]>([
  ["by its first letters", {}, ["d", "Enter"], ["Danh sách.xlsx"]],
  ["without accents", {}, ["b", "a", "i", "Space", "1", "Enter"], ["Bài 10.docx"]],
  [
    "several at once",
    { multiple: true },
    ["b", "Shift+ArrowDown", "Enter"],
    ["Bài 2.docx", "Bài 10.docx"],
  ],
  [
    "all files",
    { multiple: true },
    ["Control+a", "Enter"],
    ["Bài 2.docx", "Bài 10.docx", "Danh sách.xlsx"],
  ],
  ["a folder itself", { select: "folders" }, ["a", "Tab", "Tab", "Tab", "Enter"], ["Ảnh"]],
  ["nothing", {}, ["b", "Escape"], []],
])("the keyboard chooses %s", async (_name, dialog, keys, expected) => {
  expect(await open(dialog, ...keys)).toEqual(expected);
});

test("folders are entered and left by keys, and a double click opens too", async () => {
  // Without keys the helper goes straight on to await the choice, so the test waits for the list
  // itself and does the pressing.
  const chosen = open({});
  await person.window.locator(".file-line").first().waitFor();
  await press("a", "Enter");
  // The folder is read asynchronously, so the rows are polled until the new list is there.
  await eventually(rows).toEqual(["bìa.png"]);
  await press("Backspace");
  await eventually(rows).toContain("Bài 2.docx");
  // The folder that was left is marked.
  await press("Enter");
  await eventually(rows).toEqual(["bìa.png"]);
  await person.window.getByText("bìa.png").dblclick();
  expect(await chosen).toEqual(["Ảnh/bìa.png"]);
});

test("a name that no file has chooses no other, and Enter says so", async () => {
  const chosen = open({});
  await person.window.locator(".file-line").first().waitFor();
  // "Bai " fits two files, but the whole name fits none; Enter must not fall back on either. The
  // dialog stays open with its explanation until Escape.
  await person.keyboard.type("Bai 3.docx");
  await press("Enter");
  await person.window.getByText("Không có “Bai 3.docx” ở đây.").waitFor();
  await press("Escape");
  expect(await chosen).toEqual([]);
});

test("a path can be typed, also of a file that no list shows; what does not open says why", async () => {
  const chosen = open({ filters: [{ name: "Ảnh", extensions: ["png"] }] });
  const name = person.window.getByLabel("Tên tệp");
  // The first name does not exist; the second does, but the png filter excludes its type. Each
  // gets its own explanation, and the dialog stays open for the next try.
  for (const [typed, problem] of [
    ["không có.png", "Không có “không có.png” ở đây."],
    ["Bài 2.docx", "“Bài 2.docx” là tệp loại khác, không mở được từ đây."],
  ] as const) {
    await name.fill(typed);
    await name.press("Enter");
    await person.window.getByText(problem).waitFor();
  }
  // An absolute path leads out of the folder shown, here into its subfolder.
  await name.fill(join(folder, "Ảnh", "bìa.png"));
  await name.press("Enter");
  expect(await chosen).toEqual(["Ảnh/bìa.png"]);
});

test("what is typed while the chosen file is still looked for goes where the rest goes", async () => {
  const view = browser.platform.pages.createView({});
  onTestFinished(() => view.page.close());
  // The page receives the diverted text as "tavri:typed" events and appends it to the note, where
  // the test can read it.
  const loading = view.page.loadHtml(`<textarea id=note></textarea><script>
    addEventListener("tavri:typed", ({ detail }) => { note.value += detail; });
  </script>`);
  window.addView(view);
  await loading;
  await view.page.run("note.focus()");
  // Waits until no frame is marked busy before the page is given the keyboard.
  await eventually(() => person.window.locator("iframe[aria-busy]").count()).toBe(0);
  view.page.focus();
  const chosen = browser.platform.dialogs.open(window, { defaultPath: folder });
  await person.window.getByRole("textbox", { name: "Tên tệp" }).fill("Bài 2.docx");
  // The keys are sent without waiting for one another, so the letters can arrive while Enter is
  // still being worked on. They must end up in the note as "abc", in order, and not in the file
  // name.
  await Promise.all(["Enter", "a", "b", "c"].map(key => person.keyboard.press(key)));
  expect((await chosen).filePaths).toEqual([join(folder, "Bài 2.docx")]);
  await eventually(() => view.page.run("note.value")).toBe("abc");
});

test("files are in a person's order, and a filter leaves out the others", async () => {
  const chosen = browser.platform.dialogs.open(window, { defaultPath: folder, filters: documents });
  // The first filter applies from the start: "Danh sách.xlsx" is missing, while the folder stays
  // so that it can be entered. 2 stands before 10, which sorting by letters would reverse.
  await eventually(rows).toEqual(["Ảnh", "Bài 2.docx", "Bài 10.docx"]);
  await person.window.getByRole("combobox").selectOption("Mọi tệp");
  expect(await rows()).toContain("Danh sách.xlsx");
  await press("Escape");
  await chosen;
});

test("saving adds the ending, makes folders, and asks before it replaces a file", async () => {
  const save = (dialog: FileDialog) => browser.platform.dialogs.save(window, dialog);
  const name = person.window.getByLabel("Tên tệp");
  const button = (label: string) => person.window.getByRole("button", { name: label, exact: true });

  const replaced = save({ defaultPath: join(folder, "Bài 2.docx"), filters: documents });
  await eventually(() => name.inputValue()).toBe("Bài 2.docx");
  await press("Enter");
  await person.window.getByRole("alertdialog").waitFor();
  // Enter on the question does not replace the file: the dialog is still there, and another name
  // can be given.
  await press("Enter");
  // The ending is added before the check, so "Bài 10" meets the existing "Bài 10.docx" and the
  // question comes again, this time answered by its button.
  await name.fill("Bài 10");
  await press("Enter");
  await button("Thay thế").click();
  expect(await replaced).toEqual({ canceled: false, filePath: join(folder, "Bài 10.docx") });

  const placed = save({ defaultPath: join(folder, "mới"), filters: documents });
  await button("Thư mục mới").click();
  await person.window.getByLabel("Tên thư mục").fill("Lớp 5A");
  await press("Enter");
  await eventually(() => existsSync(join(folder, "Lớp 5A"))).toBe(true);
  // The empty list shows that the dialog has moved into the new folder; saving earlier could still
  // use the old one.
  await person.window.getByText("Thư mục này trống.").waitFor();
  await button("Lưu").click();
  expect(await placed).toEqual({ canceled: false, filePath: join(folder, "Lớp 5A", "mới.docx") });
});

// The first two names are refused with the ending already added. In the third the slash separates
// a folder, "Tuần 1", which does not exist.
test.each([
  ["Ai dung?", "Tên “Ai dung?.docx” không dùng được."],
  ["con", "Tên “con.docx” không dùng được."],
  ["Tuần 1/9", "Không có thư mục “Tuần 1”."],
])("a file cannot be saved as %s, and the dialog says why", async (typed, said) => {
  const saved = browser.platform.dialogs.save(window, {
    defaultPath: join(folder, typed),
    filters: documents,
  });
  const name = person.window.getByLabel("Tên tệp");
  await name.fill(typed);
  await press("Enter");
  await eventually(() => person.window.locator(".file-problem").textContent()).toContain(said);
  await press("Escape");
  expect(await saved).toEqual({ canceled: true });
});

test("a dialog whose window closes is cancelled", async () => {
  const other = await browser.open("<title>other</title>");
  const answer = browser.platform.dialogs.save(other, {});
  const pressed = browser.platform.dialogs.message(other, {
    kind: "info",
    message: "x",
    buttons: ["a", "b"],
  });
  // At least one dialog must be drawn before the window goes, so that the test covers an open
  // dialog and not just a late request.
  await (await browser.personAt(other)).window.locator(".dialog").first().waitFor();
  other.destroy();
  // The message has no cancelIndex, so it is cancelled with its last button, 1.
  expect([await answer, await pressed]).toEqual([{ canceled: true }, 1]);
});

test("a dialog without any window brings one of its own", async () => {
  const { dialogs, windows } = browser.platform;
  // The shared window is gone from here on, so tests that need it must stand above this one.
  window.destroy();
  // This window is made only for its id: the dialog's own window is the next one created and gets
  // the number after it.
  const last = windows.create({ title: "last" });
  last.destroy();
  const pressed = dialogs.message(undefined, { kind: "error", message: "x", buttons: ["OK"] });
  // An application that ends with its windows does not wait for an answer.
  expect(windows.all()).toEqual([]);
  const own = { id: last.id + 1 };
  // personAt() fails until the window can be reached, so failure is turned into false and tried
  // again.
  await eventually(() =>
    browser.personAt(own).then(
      () => true,
      () => false,
    ),
  ).toBe(true);
  person = await browser.personAt(own);
  // The window closes while the tool is still clicking.
  await person.window
    .getByRole("button", { name: "OK" })
    .click()
    .catch(() => {});
  expect(await pressed).toBe(0);
});
