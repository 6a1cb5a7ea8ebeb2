/** One day of a teacher, through every part of the application. */
import { globSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { readZip } from "../main/common/archive/zip.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { showsSaved } from "./frame.ts";
import { startSharedServices } from "./shared-services.ts";
import { kinds, openNew, write } from "./six-kinds.ts";

declare const tavri: MainBridge;

/**
 * Both computers share this home; each has a folder of its own in it for the application's data.
 */
const home = mkdtempSync(join(tmpdir(), "tavri-day-"));
const services = await startSharedServices(home);
let app: RunningApplication;

/**
 * Replaces `app`, which the helpers below read at each call. Whoever calls it again must have
 * ended the former application first.
 */
async function startAt(computer: string): Promise<void> {
  const env = { HOME: home, ...services.env };
  app = await startApplication({ folder: join(home, computer), env });
  await app.signIn("lan.nguyen", services.password);
}
const press = (name: string) => app.page.getByRole("button", { name, exact: true }).first().click();
const see = (text: string) => app.page.getByText(text).first().waitFor();

beforeAll(() => startAt("school"));
// Killed, so that no question about unsaved work can hold up the end.
afterAll(async () => {
  await app.end("SIGKILL");
  services.end();
});

test("she asks Pirro about an attachment", async () => {
  writeFileSync(join(home, "Thông báo.txt"), "Họp tổ lúc bảy giờ.");
  await press("Từ máy");
  await app.window.getByRole("option", { name: "Thông báo.txt" }).dblclick();
  await see("Thông báo.txt");
  await app.page.getByPlaceholder("Hỏi Pirro").fill("Mấy giờ họp?");
  await app.window.keyboard.press("Enter");
  await app.page.getByRole("button", { name: "Chép câu trả lời" }).waitFor();
  await see("Câu hỏi có kèm: Thông báo.txt.");
});

test("she looks into her notes and her classes", async () => {
  await press("Fennik");
  await see("Thứ Hai chào cờ");
  await press("KORVO Learn");
  await app.page.getByLabel("Tên lớp").waitFor();
});

// Runs once for each kind. All are saved under the same name and differ only by extension, by
// which the next test finds them.
test.for(kinds)("she changes a document of $kind and saves it to Drive", async kind => {
  const page = await openNew(app, kind, "Nháp");
  await write(page, kind, `Lời của ${kind.kind}`);
  await page.getByRole("button", { name: "Cách lưu khác" }).click();
  await page.getByRole("menu").getByText("Lưu vào…").click();
  const dialog = page.getByRole("dialog");
  await dialog.getByLabel("Tên tệp").fill("Bài dạy");
  await dialog.getByLabel("Drive của tôi").check();
  await dialog.getByRole("button", { name: "Lưu", exact: true }).click();
  await page.getByText("trên Drive").waitFor();
  await showsSaved(page);
});

test("on another computer she finds all six as she left them", async () => {
  // A normal end with the documents still open must exit with 0.
  expect(await app.end()).toBe(0);
  await startAt("home");
  for (const { kind, extension, read } of kinds) {
    // Pressed in each round, as opening a document brings its tab to the front.
    await press("KORVO Drive");
    const row = app.page.getByRole("row", { name: `Bài dạy.${extension}` });
    // The profile of this computer is new, so the words can only have come from Drive.
    const page = await app.inNewTab(kind, () => row.dblclick());
    await expect.poll(() => read(page)).toContain(`Lời của ${kind}`);
  }
});

/**
 * Looks into the kept copies as the zip archives they are, and names those with her unsaved words
 * in some part. The bytes are searched as UTF-8, so the words must stand in one piece.
 */
async function copiesWithHerWords(): Promise<string[]> {
  const found: string[] = [];
  for (const name of globSync("*-autosave/*.{docx,xlsx,pptx}", { cwd: app.folder })) {
    const parts = await readZip(readFileSync(join(app.folder, name)));
    if (parts.values().some(part => Buffer.from(part).includes("chưa kịp lưu"))) found.push(name);
  }
  return found;
}

test("what she had not saved when the application was killed is offered back", async () => {
  // Just the three kinds whose copies `copiesWithHerWords` looks for, hence the length of 3 below.
  const keeping = kinds.filter(({ kind }) => ["docs", "sheets", "slides"].includes(kind));
  for (const kind of keeping) {
    await app.showTab(kind.kind);
    await write(await app.frame(kind.kind), kind, " chưa kịp lưu");
  }
  // A copy that is made while she types holds the words up to then: the next one has them all.
  await expect.poll(copiesWithHerWords, { timeout: 90_000 }).toHaveLength(3);
  // Asked for while the application still runs; after the kill nobody could tell the paths.
  const files = await app.documentTabs();
  await app.end("SIGKILL");

  // The same computer as before, since the copies lie in its folder.
  await startAt("home");
  for (const { kind, read } of keeping) {
    const { filePath } = files.find(tab => tab.kind === kind) ?? {};
    const page = await app.inNewTab(kind, () =>
      app.page.evaluate(([kind, path]) => tavri.docTabs.open(kind, path), [
        kind,
        filePath,
      ] as const),
    );
    // A workbook asks in its own page.
    if (kind === "sheets") await app.showTab(kind);
    // The other two kinds ask in the application's window, outside the page of the document.
    await (kind === "sheets" ? page : app.window)
      .getByRole("button", { name: "Khôi phục" })
      .click();
    await expect.poll(() => read(page)).toContain("chưa kịp lưu");
  }
}, 180_000);
