/*
 * Follows decks as files through the running application: opening, refusal, saving to Drive,
 * recovery, export and printing. One profile folder serves all the tests, and the application is
 * started a second time on it to see what survives a kill. The tests before the recovery close
 * their tab, since `showOnlyTab` works with a single document. From there on the tests form a
 * chain: the recovered deck stays open, the next test has slides drawn in it and exports them, and
 * the last one prints the exported pictures.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Frame } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { writeZip } from "../main/common/archive/zip.ts";
import { encryptOfficeFile } from "../main/common/office-crypto/index.ts";
import { openDeck } from "../main/deck/reader/index.ts";
import { placeholderXml, schoolPackage } from "../main/deck/testing/school-deck.ts";
import { readSpeakerNotes } from "../main/deck/writers/index.ts";
import { buildPrintHtml, paperOf } from "../main/slides/show/print-page.ts";
import { realBrowser } from "../platform/chromium/testing/real-browser.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { choose, showsUnsaved } from "./frame.ts";
import { type Keyring, startKeyring } from "./keyring.ts";
import { closeOnlyTab, showOnlyTab } from "./only-tab.ts";
import { filesOnDrive } from "./shared-services.ts";

declare const tavri: MainBridge;

/**
 * Profile, lesson and exports all lie in here, so one removal at the end clears them.
 */
const folder = mkdtempSync(join(tmpdir(), "tavri-slides-"));
const lesson = join(folder, "Phân số.pptx");
const driveFolder = join(folder, "profile", "services", "drive");
let keyring: Keyring;
let app: RunningApplication;

/**
 * Makes a deck of one slide. Its title shows up in the name of the slide's option, as in "Trang 1,
 * Phân số", by which the tests see that the content was read.
 */
const deckTitled = (title: string, more = "") =>
  writeZip(
    schoolPackage([{ elements: placeholderXml(2, `type="title"`, { text: title }) + more }]),
    () => true,
  );
/**
 * Every start uses the same profile, so a second one finds the recovery copies of the first. It
 * reads `keyring.env`, and the keyring must therefore be running before.
 */
const start = (...args: string[]) =>
  startApplication({
    folder: join(folder, "profile"),
    args,
    env: { ...keyring.env, HOME: folder },
  });

beforeAll(async () => {
  writeFileSync(lesson, await deckTitled("Phân số"));
  keyring = await startKeyring();
  app = await start();
  await app.signIn();
});
afterAll(async () => {
  // After a failure a deck may be unsaved, and a polite end would wait for the answer.
  await app.end("SIGKILL");
  keyring.close();
  // Comes after the application has ended, which may still be writing here until then. The retries
  // bridge the moment in which files are still busy.
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});

/**
 * Without a path this opens a new deck.
 */
const open = (path?: string) => app.page.evaluate(path => tavri.docTabs.open("slides", path), path);
const press = (name: string) => app.window.getByRole("button", { name, exact: true }).click();
const notesOf = (page: Frame) => page.getByLabel("Ghi chú cho người trình bày");

const shown = () => showOnlyTab(app, "slides");
/**
 * Waits for the mark of unsaved work before it presses the button, so that the text has arrived as
 * a change. It does not wait for the save to finish, which is why its callers poll Drive.
 */
async function saveNotes(page: Frame, text: string): Promise<void> {
  await notesOf(page).fill(text);
  await showsUnsaved(page);
  await page.getByRole("button", { name: "Lưu", exact: true }).click();
}
/** The first slide's notes in each file on Drive. */
const notesOnDrive = () =>
  Array.fromAsync(filesOnDrive(driveFolder), async file => {
    // There is one entry for each file, so comparing with a list of one also shows that a later
    // save made no second file.
    const { archive, deck } = await openDeck(readFileSync(file));
    return readSpeakerNotes(archive, deck.slides[0]?.path ?? "");
  });
/**
 * Reading as latin1 turns each byte into one character, so binary parts do no harm. The `\b` keeps
 * `/Type /Pages`, the node above the pages, out of the count. Without a match the result is
 * undefined, not 0.
 */
const pagesOf = (pdf: Uint8Array) =>
  Buffer.from(pdf)
    .toString("latin1")
    .match(/\/Type \/Page\b/g)?.length;

test("a deck opens by dialog, from the recent list and from a template", async () => {
  // The promise is awaited only after the double click, because it waits for the choice in the
  // dialog. Awaiting it here would block the test.
  const picking = app.page.evaluate(() => tavri.docTabs.pick("slides"));
  await app.window.getByText("Phân số.pptx").dblclick();
  await picking;
  await (await shown()).getByRole("option", { name: "Trang 1, Phân số" }).waitFor();
  await closeOnlyTab(app);

  // The deck that was closed a moment ago must stand first in the list.
  await open((await app.page.evaluate(() => tavri.docTabs.recent()))[0]?.path);
  await (await shown()).getByRole("option", { name: "Trang 1, Phân số" }).waitFor();
  await closeOnlyTab(app);

  await app.page.evaluate(async () => {
    const [template] = await tavri.docTabs.templates("slides");
    return tavri.docTabs.newFromTemplate("slides", template?.path ?? "");
  });
  await (await shown()).getByRole("option", { name: "Trang 1" }).waitFor();
  await closeOnlyTab(app);
});

// The third column holds functions because the table is built before `beforeAll` runs, when the
// lesson that is to be encrypted does not exist yet. The .ppt is 1024 hex digits long, which makes
// 512 bytes: the eight that are given, then zeros.
test.each([
  [
    "cũ.ppt",
    "Không mở được tệp .ppt đời cũ",
    async () => Buffer.from("d0cf11e0a1b11ae1".padEnd(1024, "0"), "hex"),
  ],
  [
    "kín.pptx",
    "Không mở được tệp có mật khẩu",
    async () => encryptOfficeFile(readFileSync(lesson), "x"),
  ],
])("%s gets its notice", async (name, notice, make) => {
  writeFileSync(join(folder, name), await make());
  await open(join(folder, name));
  await app.window.getByText(notice).waitFor();
  await app.screenshot(`slides-${name}`);
  await press("Đã hiểu");
  await (await shown()).getByText("Không mở được tệp này").waitFor();
  await closeOnlyTab(app);
});

test.each(["slides", "markdown"] as const)(
  "%s: a file that is gone is not taken for a blank document",
  async kind => {
    await app.page.evaluate(kind => tavri.docTabs.open(kind, "/mất/bài"), kind);
    const page = await showOnlyTab(app, kind);
    await page.getByText(/^Không (mở|đọc) được/).waitFor();
    await app.screenshot(`gone-${kind}`);
    await closeOnlyTab(app);
  },
);

test("a hostile deck is refused, and the application goes on", async () => {
  const path = join(folder, "Độc.pptx");
  // Four characters repeated ten million times make a title of 40 million characters. Reading it
  // may take long, hence the 90 seconds below.
  writeFileSync(path, await deckTitled("a b ".repeat(10_000_000)));
  await open(path);
  await (await shown()).getByText("Không mở được tệp này").waitFor({ timeout: 90_000 });
  await app.screenshot("slides-hostile");
  await closeOnlyTab(app);
});

test("a new deck goes to Drive, and so does every save after it is opened from there", async () => {
  await open();
  await saveNotes(await shown(), "một");
  await expect.poll(notesOnDrive).toEqual(["một"]);
  // The file can be on Drive before the mark has gone. The close that follows names no answer for
  // the question about unsaved work, so nothing may be unsaved by then.
  await (await app.frame("slides"))
    .getByText("Chưa lưu", { exact: true })
    .waitFor({ state: "hidden" });
  await closeOnlyTab(app);

  const opened = await app.page.evaluate(async () => {
    // Walks down from the root: its first entry is the folder, and the first entry in that is the
    // saved deck. This holds as long as nothing else on Drive sorts before them.
    const [folder] = (await tavri.drive.duyet({ tab: "kho", thuMucId: null, tim: "" })).hang;
    const [file] = (await tavri.drive.duyet({ tab: "kho", thuMucId: folder?.id ?? "", tim: "" }))
      .hang;
    return tavri.drive.moTep(file?.id ?? "", "write");
  });
  await open(opened.ok ? opened.giaTri.path : "");
  const page = await shown();
  await expect.poll(() => notesOf(page).inputValue()).toBe("một");
  await saveNotes(page, "hai");
  await expect.poll(notesOnDrive).toEqual(["hai"]);
  // Nobody presses save for this text. It reaches the file through the answer given on closing.
  await notesOf(page).fill("ba");
  await notesOf(page).blur();
  await closeOnlyTab(app, "Lưu");
  await expect.poll(notesOnDrive).toEqual(["ba"]);
});

test("two views of a deck follow each other, and only the last one to close asks", async () => {
  await open(lesson);
  const first = await shown();
  await first.getByRole("option", { name: "Trang 1, Phân số" }).waitFor();
  const second = await app.inNewTab("slides", open);
  await second.getByRole("option", { name: "Trang 1" }).waitFor();
  await choose(second, "Tệp", "Lưu và mở tệp khác…");
  await app.window.getByText("Phân số.pptx").dblclick();
  await second.getByRole("option", { name: "Trang 1, Phân số" }).click();
  await app.window.keyboard.press("Control+m");
  // A CSS locator also counts hidden elements, which getByRole leaves out. The first view lies
  // behind the second at this point.
  await expect.poll(() => first.locator("[role=option]").count()).toBe(2);

  // No answer is given here: a question would keep the call from ending. The other view still
  // holds the changed deck, so nothing is lost.
  await app.page.evaluate(id => tavri.docTabs.close(id), (await app.documentTabs())[1]?.id ?? "");
  await closeOnlyTab(app, "Không lưu");
});

test("unsaved work is offered after the application was killed and started with the file", async () => {
  await open(lesson);
  await notesOf(await shown()).fill("chưa kịp lưu");
  const copies = join(folder, "profile", "slides-autosave");
  // The folder is checked first because readdirSync throws if it is not there.
  const hasCopy = () =>
    existsSync(copies) && readdirSync(copies).some(name => name.endsWith(".pptx"));
  await expect.poll(hasCopy, { timeout: 70_000 }).toBe(true);
  await app.end("SIGKILL");

  app = await start(lesson);
  await app.window.getByText("Tìm thấy bản khôi phục").waitFor();
  await press("Khôi phục");
  const page = await shown();
  await expect.poll(() => notesOf(page).inputValue()).toBe("chưa kịp lưu");
  // The recovered text counts as unsaved work until the user saves it.
  await showsUnsaved(page);
});

const exported = join(folder, "Xuất");

test("Pirro draws slides, which are exported as a PDF and as pictures", async () => {
  const page = await shown();
  const question = app.page.getByRole("textbox", { name: "Hỏi Pirro" });
  await question.fill("Vẽ một bài mẫu");
  await question.press("Enter");
  await page.getByRole("option", { name: "Trang 4" }).waitFor();
  await app.page.getByRole("button", { name: "Chép câu trả lời" }).waitFor();
  await app.screenshot("slides-generated");

  mkdirSync(exported);
  const pdf = join(exported, "bài.pdf");
  await choose(page, "Tệp", "Xuất PDF");
  await app.saveAs(pdf);
  await expect.poll(() => existsSync(pdf)).toBe(true);
  expect(pagesOf(readFileSync(pdf))).toBe(4);

  await choose(page, "Tệp", "Xuất ảnh PNG");
  await press("Xuất");
  await expect
    .poll(() => readdirSync(exported).filter(name => /-0\d\.png$/.test(name)))
    .toHaveLength(4);
});

// A browser without a screen has no print dialog: the pages that it would get are printed to files.
test("each print layout fills the sheets that it should", async () => {
  const pictures = readdirSync(exported)
    .filter(name => name.endsWith(".png"))
    .map(name => readFileSync(join(exported, name)));
  // Four pictures and the last three again make seven slides, an odd number that leaves a handout
  // sheet partly empty. Bytes 16 and 20 of a PNG hold its width and height. Only the first slide
  // has notes, with markup and a line break in them, and the others must get their sheet all the
  // same.
  const slides = {
    pngsBase64: [...pictures, ...pictures.slice(1)].map(png => png.toString("base64")),
    widthPx: pictures[0]?.readUInt32BE(16) ?? 0,
    heightPx: pictures[0]?.readUInt32BE(20) ?? 0,
    notes: ["Hỏi <b>cả lớp</b>\n  rồi chờ"],
    frame: true,
  };
  // Seven slides, rounded up to whole sheets: 7 / 2 gives 4, 7 / 3 gives 3 and 7 / 6 gives 2.
  const sheets = { full: 7, notes: 7, handout2: 4, handout3: 3, handout6: 2 };
  const browser = await realBrowser();
  try {
    for (const layout of Object.keys(sheets) as (keyof typeof sheets)[])
      for (const orientation of ["portrait", "landscape"] as const) {
        const request = { ...slides, layout, orientation };
        const options = {
          paper: paperOf(request),
          margins: { top: 0, bottom: 0, left: 0, right: 0 },
        };
        const pdf = await browser.platform.pages.printHidden(buildPrintHtml(request), options);
        writeFileSync(
          join(import.meta.dirname, "../.tavri/screenshots", `slides-${layout}-${orientation}.pdf`),
          pdf,
        );
        expect(pagesOf(pdf), `${layout} ${orientation}`).toBe(sheets[layout]);
      }
  } finally {
    await browser.end();
  }
});
