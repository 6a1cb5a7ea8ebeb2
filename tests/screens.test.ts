/** A document that the user is told or asked about is the one that she sees, whichever screen she was on. */
import { mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { readZip } from "../main/common/archive/zip.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { kinds, openNew, write } from "./six-kinds.ts";

declare const tavri: MainBridge;

/**
 * One application serves the whole run, so the tests lean on their order: the document that the
 * menu test leaves open is the "docs" that the next two cases expect to see.
 */
let app: RunningApplication;
const press = (name: string) => app.page.getByRole("button", { name, exact: true }).click();
/**
 * The first entry of the list is dropped, so `active` gives undefined while that entry is the
 * active one.
 */
const documents = async () => (await app.page.evaluate(() => tavri.docTabs.list())).slice(1);
const active = async () => (await documents()).find(tab => tab.active);

/** All that the file of the active office document holds. */
async function savedText(): Promise<string> {
  // With no active document, or one without a file yet, the path is empty and the read throws.
  // Within `expect.poll` that only means another try.
  const parts = await readZip(readFileSync((await active())?.filePath ?? ""));
  // All unpacked parts are joined, so a search finds the text whichever part of the package holds
  // it.
  return Buffer.concat([...parts.values()]).toString();
}

/** The kinds of the documents that show in the window. */
async function inSight(): Promise<string[]> {
  // The page itself and the frame at the top of the window, which has no parent, are left out.
  const frames = app.window.frames().filter(frame => frame !== app.page && frame.parentFrame());
  // A frame counts as shown when its element has no `inert` attribute. One that goes away during
  // the check counts as hidden instead of failing the test.
  const shown = await Promise.all(
    frames.map(frame =>
      frame
        .frameElement()
        .then(element => element.getAttribute("inert"))
        .then(inert => inert === null)
        .catch(() => false),
    ),
  );
  // The kind is the word between the slashes and the first hyphen of the address: "//docs-" gives
  // "docs". An address without that form gives an empty string, which still fails a comparison
  // with an empty list.
  return frames.filter((_, i) => shown[i]).map(frame => /\/\/(\w+)-/.exec(frame.url())?.[1] ?? "");
}

beforeAll(async () => {
  // A fresh home directory keeps the run apart from files and settings that the user already has.
  app = await startApplication({ env: { HOME: mkdtempSync(join(tmpdir(), "tavri-screens-")) } });
  await app.signIn();
  await app.page.getByPlaceholder("Hỏi Pirro").waitFor();
});
afterEach(async ({ task }) => {
  if (task.result?.state === "fail") await app.screenshot(task.name);
});
afterAll(() => app.end("SIGKILL"));

test.each([
  ["docs", "docx", "insert_content", { at: "end", html: "<p>Giáo án</p>" }],
  ["sheets", "xlsx", "write_cells", { blocks: [{ start: "A1", rows: [["Giáo án", 9]] }] }],
  [
    "slides",
    "pptx",
    "apply_ops",
    { ops: [{ op: "setNotes", target: { slide: 0 }, text: "Giáo án" }] },
  ],
])(
  "what Pirro makes comes into sight, and is saved to Drive: %s",
  async (kind, loai, tool, input) => {
    await app.page.getByRole("textbox", { name: "Hỏi Pirro" }).press("Control+n");
    const page = await app.inNewTab(kind as "docs", async () => {
      // For the first row this types: direct: tao_tep_office {"loai":"docx"} insert_content
      // {"at":"end","html":"<p>Giáo án</p>"}.
      await app.window.keyboard.insertText(
        `direct: tao_tep_office {"loai":"${loai}"} ${tool} ${JSON.stringify(input)}`,
      );
      await app.window.keyboard.press("Enter");
    });
    await expect.poll(savedText, { timeout: 30_000 }).toContain("Giáo án");
    await page.getByText(/^Đã lưu.*Drive/).waitFor();
    expect(await inSight()).toEqual([kind]);
    const tab = await active();
    // Closing must end in true with no question answered. It also clears the way for the next row,
    // which expects its own kind alone in sight.
    expect(await app.page.evaluate(id => tavri.docTabs.close(id), tab?.id ?? "")).toBe(true);
  },
  60_000,
);

test("the menu's new document comes into sight, and is on Drive at once", async () => {
  await press("KORVO Drive");
  await app.page.locator(".title-bar [aria-haspopup=menu]").click();
  await app.window.getByText("Tệp", { exact: true }).click();
  const page = await app.inNewTab("docs", () => app.window.getByText("Tài liệu mới").click());
  await page.getByText(/^Đã lưu.*Drive/).waitFor();
  expect(await inSight()).toEqual(["docs"]);
}, 60_000);

test.each([
  [
    "a command of the menu",
    async () => {
      await app.page.locator(".title-bar [aria-haspopup=menu]").click();
      await app.window.getByText("Hiển thị", { exact: true }).click();
      await app.window.getByText("Trọn trang").click();
    },
  ],
  ["a link of an answer", () => app.page.evaluate(() => tavri.docTabs.navigate(0))],
])("%s shows the document that it is meant for", async (_, act) => {
  await press("KORVO Drive");
  // The document has to be out of sight first, or the last check would pass without `act` doing
  // anything.
  await expect.poll(inSight).toEqual([]);
  await act();
  await expect.poll(inSight).toEqual(["docs"]);
});

test("a document that loads behind a question leaves the keyboard to that", async () => {
  const markdown = kinds[4] as (typeof kinds)[number];
  await write(await openNew(app, markdown, "Dở"), markdown, "dở dang");
  // The promise is kept and not awaited here, since it settles only after the question is answered
  // below.
  const closed = app.page.evaluate(id => tavri.docTabs.close(id), (await active())?.id ?? "");
  await app.window.getByRole("alertdialog").waitFor();
  // This second document loads while the question about the first still stands.
  const late = await app.inNewTab("markdown", () =>
    app.page.evaluate(() => tavri.docTabs.open("markdown")),
  );
  await late.getByLabel("Nội dung Markdown").focus();
  // Even after the new document asks for the focus, the window's focus must stay on the button
  // "Lưu", so that the Enter below answers the question.
  await expect.poll(() => app.window.evaluate("document.activeElement.textContent")).toBe("Lưu");
  await app.window.keyboard.press("Enter");
  expect(await closed).toBe(true);
}, 60_000);

test("a file that is made on the 3D screen comes into sight", async () => {
  await press("Zunda");
  await expect.poll(inSight).toEqual(["threed"]);
  await press("Tạo mới");
  await app.page.getByRole("menuitem").last().click();
  await press("Tạo");
  await expect.poll(inSight).toEqual(["markdown"]);
});

test("the recent files lead back to the earlier of two 3D projects", async () => {
  await press("Zunda");
  const first = await app.frame("threed");
  await write(first, kinds[5] as (typeof kinds)[number], "cầu");
  await app.window.keyboard.press("Control+s");
  await app.window.getByRole("dialog").getByText("Lưu", { exact: true }).click();
  // The path must be there before the second project opens, because from then on `active` no
  // longer means the first.
  await expect.poll(async () => (await active())?.filePath).toMatch(/\.tv3d$/);
  const second = await app.inNewTab("threed", () =>
    app.page.evaluate(() => tavri.docTabs.open("threed")),
  );
  await second.getByText("Thêm một mô hình cho bài học").waitFor();
  await press("Telvo");
  await app.page.getByRole("button", { name: /\.tv3d/ }).click();
  await expect.poll(inSight).toEqual(["threed"]);
  // Both projects show as "threed", so the kind can't tell them apart. Only the first was saved,
  // so a path ending in .tv3d proves that it is the one in sight.
  expect((await active())?.filePath).toMatch(/\.tv3d$/);
});

test("signing out asks about each document while it is in sight, and leaves none", async () => {
  await press("Telvo");
  // Documents from earlier tests would add questions of their own to the sign-out, so they are
  // closed first.
  for (const { id } of await documents())
    await app.page.evaluate(id => tavri.docTabs.close(id), id);
  // Each kind gets unsaved text, so that signing out has to ask about every one.
  for (const kind of kinds) await write(await openNew(app, kind, "Nháp"), kind, "dở dang");
  const answer = (name: string) =>
    app.window.getByRole("alertdialog").getByRole("button", { name, exact: true }).click();

  await press("Cài đặt");
  await press("Đăng xuất");
  await answer("Huỷ");
  // The last document opened was in sight before, so seeing "docs" shows that the question brought
  // up the first, and that cancelling leaves it there.
  await expect.poll(inSight).toEqual(["docs"]);

  // The second round starts from a screen other than the documents, so each must be brought into
  // sight by its question.
  await press("KORVO Drive");
  await press("Cài đặt");
  await press("Đăng xuất");
  // The questions come in the order in which the documents were opened. Each kind is checked
  // before its answer, since the answer moves on to the next.
  for (const { kind } of kinds) {
    await expect.poll(inSight).toEqual([kind]);
    await answer("Không lưu");
  }
  await app.page.getByLabel("Tên đăng nhập").waitFor();
  expect(await documents()).toEqual([]);
});
