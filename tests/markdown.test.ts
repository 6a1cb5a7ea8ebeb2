/*
 * Drives the real application through the Markdown editor, against account and Drive servers that
 * run locally and a keyring of its own. One note is carried through the tests in order: each finds
 * the text, the files and the tabs that the one before it left, so none can be run alone or moved.
 * Most of them change the text in the page and then compare what the editor holds with what lies
 * on the disk, either in the Drive server's folder or on the Desktop. `app`, `other` and `drive`
 * are replaced as the tests end and start them, so the helpers look them up at each call. The last
 * two tests export the note and take the Word or PDF file apart.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { readZip } from "../main/common/archive/zip.ts";
import { extractFileText } from "../main/docs-main/extract/index.ts";
import { type AccountServer, startAccountServer } from "../services/account/index.ts";
import { type RunningDrive, startDriveServer } from "../services/drive/index.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { save } from "./frame.ts";
import { type Keyring, startKeyring } from "./keyring.ts";
import { filesOnDrive } from "./shared-services.ts";

/**
 * This global exists in the application's page, not here. A callback given to `evaluate` runs over
 * there, so it can use `tavri` but no variable of this file unless that is passed as an argument.
 */
declare const tavri: MainBridge;

/**
 * Everything lies under this one folder: the data of both servers, the profiles, and the user's
 * home with its Desktop.
 */
const folder = mkdtempSync(join(tmpdir(), "tavri-markdown-"));
let keyring: Keyring;
let accounts: AccountServer;
let drive: RunningDrive;
let app: RunningApplication;
let other: RunningApplication | undefined;

/**
 * The folder stays the same at each start, so files outlive a restart of the server. Without a
 * port the option is left out altogether; a restart passes the former port and so keeps the
 * address.
 */
const startDrive = async (port?: number) => {
  drive = await startDriveServer({
    folder: join(folder, "drive"),
    accountOf: accounts.accountOf,
    ...(port ? { port } : {}),
  });
};
/**
 * The profile is a folder, so the same name again continues as the same computer, and another name
 * is a second one. The addresses are read at the call, hence the servers must be running by then.
 */
const start = (profile: string) =>
  startApplication({
    folder: join(folder, profile),
    env: {
      ...keyring.env,
      // New documents begin in the user's own folder.
      HOME: folder,
      TAVRI_ACCOUNT_URL: accounts.url,
      TAVRI_DRIVE_URL: drive.url,
    },
  });
const signIn = (to: RunningApplication) => to.signIn("lan.nguyen", accounts.samples[0]?.password);

beforeAll(async () => {
  // The order matters: Drive needs `accountOf` from the account server, and the application needs
  // the keyring and both addresses in its environment.
  keyring = await startKeyring();
  accounts = await startAccountServer({ folder: join(folder, "account") });
  await startDrive();
  app = await start("first");
  await signIn(app);
});
afterAll(async () => {
  // `other` is unset if its test did not run. The keyring goes last, when no application uses it
  // any more.
  await Promise.all([app.end(), other?.end(), accounts.close(), drive.close()]);
  keyring.close();
});

/** The editor of the document that is open. */
async function editor(of: RunningApplication) {
  // The frame is looked up anew at each call, since one from before a restart is of no use.
  const page = await of.frame("markdown");
  return { page, field: page.getByLabel("Nội dung Markdown") };
}
/** What each file on Drive holds now. */
const contents = () => filesOnDrive(join(folder, "drive")).map(file => readFileSync(file, "utf8"));

/** Run by the page: what a paste of a screenshot does. */
const pastePicture = `(async () => {
  const canvas = new OffscreenCanvas(40, 30);
  canvas.getContext("2d");
  const clipboardData = new DataTransfer();
  clipboardData.items.add(new File([await canvas.convertToBlob()], "a.png", { type: "image/png" }));
  const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true });
  document.querySelector("textarea").dispatchEvent(paste);
})()`;

/**
 * Set by the first test; the second opens the same document by it after the restart.
 */
let path = "";

test("a new note with a pasted picture goes to Drive", async () => {
  await app.openDocument("markdown");
  const { page, field } = await editor(app);
  await field.fill("# Kế hoạch\n\n");
  await page.evaluate(pastePicture);
  const width = () => page.evaluate('document.querySelector("article img")?.naturalWidth');
  // The pasted canvas is 40 by 30, so 40 means that the preview has loaded this very picture.
  // Until there is an image the value is undefined, and the poll goes on.
  await expect.poll(width).toBe(40);
  await page.getByText("Ảnh chỉ nằm trên máy này").waitFor();
  await save(page);
  // The whole list is compared, so a second note among the files would fail here too.
  await expect.poll(contents).toEqual(["# Kế hoạch\n\n![](assets/image.png)"]);
  path = (await app.page.evaluate(() => tavri.docTabs.list()))[1]?.filePath ?? "";
});

test("an edit saved without a network reaches Drive after the application was killed", async () => {
  const { page, field } = await editor(app);
  // Read before the server closes, so that it can come back at the address it had.
  const port = Number(new URL(drive.url).port);
  await drive.close();
  await field.fill("# Kế hoạch\n\nViết trên tàu\n\n![](assets/image.png)");
  await save(page);
  // Killed, the application gets no chance to send anything on its way out: the edit must already
  // be kept on the disk.
  await app.end("SIGKILL");

  await startDrive(port);
  app = await start("first");
  // Checked before the document is opened again, so starting the application is enough to send the
  // edit.
  await expect.poll(contents).toEqual([expect.stringContaining("trên tàu")]);
  await app.page.getByPlaceholder("Hỏi Pirro").waitFor();
  await app.openDocument("markdown", path);
  await expect.poll(async () => (await editor(app)).field.inputValue()).toContain("trên tàu");
});

test("whoever leaves a dialog goes on writing at the same place", async () => {
  const { page, field } = await editor(app);
  const text = await field.inputValue();
  await field.press("Control+End");
  await field.press("Control+Shift+S");
  await page.getByRole("dialog").waitFor();
  // These keys go to the window and not to the field. They reach the text only if the closed
  // dialog has given the focus back, with the caret still at the end.
  await app.window.keyboard.press("Escape");
  await app.window.keyboard.type("abc");
  expect(await field.inputValue()).toBe(`${text}abc`);
  // Takes "abc" out again, for the tests that follow.
  await field.fill(text);
});

test("a file that is no text is left as it is", async () => {
  const file = join(folder, "Kế hoạch cũ.md");
  // 0xd0 opens a sequence of two bytes in UTF-8, but 0x41 cannot be its second, so this decodes as
  // no valid text.
  const content = Buffer.from([0xd0, 0x41]);
  writeFileSync(file, content);
  const page = await app.openDocument("markdown", file);
  await page.getByText("không phải văn bản UTF-8").click();
  await app.window.keyboard.press("Control+s");
  expect(await app.page.evaluate(() => tavri.docTabs.close("t2"))).toBe(true);
  expect(readFileSync(file)).toEqual(content);
});

test("of two computers that edit one note, the later is asked before it writes on top", async () => {
  other = await start("second");
  await signIn(other);
  // Walks from the top of Drive into the first folder and takes the first file there. That is the
  // note, as the tests before have put nothing else there.
  const opened = await other.page.evaluate(async () => {
    const [folder] = (await tavri.drive.duyet({ tab: "kho", thuMucId: null, tim: "" })).hang;
    const query = { tab: "kho", thuMucId: folder?.id ?? "", tim: "" };
    const [file] = (await tavri.drive.duyet(query)).hang;
    return tavri.drive.moTep(file?.id ?? "", "write");
  });
  await other.openDocument("markdown", opened.ok ? opened.giaTri.path : "");
  const there = await editor(other);
  await there.field.fill("từ máy khác");
  await save(there.page);
  await expect.poll(contents).toEqual(["từ máy khác"]);

  const here = await editor(app);
  await here.field.fill("từ máy này");
  await save(here.page);
  // The number is part of the text that is awaited, so it depends on what the earlier tests have
  // saved.
  await app.window.getByText("Bản của bạn dựa trên bản 3.").waitFor();
  // Read once and not polled: while the question is open, the other computer's text must still be
  // there.
  expect(contents()).toEqual(["từ máy khác"]);
  await app.window.getByRole("button", { name: "Ghi đè" }).click();
  await expect.poll(contents).toEqual(["từ máy này"]);
});

test("a note that is saved beside the pictures of others keeps its own", async () => {
  const { page, field } = await editor(app);
  await field.fill("");
  // Written on at once, while the picture is still being stored.
  await page.evaluate(
    `${pastePicture}.then(() => document.execCommand("insertText", false, " 6A"))`,
  );
  // Anchored at both ends: the typed letters stand behind the picture, although they came while it
  // was being stored.
  await expect.poll(() => field.inputValue()).toMatch(/^!\[\]\(assets\/.*\) 6A$/);
  const [, name = ""] = /assets\/([^)]+)/.exec(await field.inputValue()) ?? [];
  const pictures = join(folder, "Desktop", "assets");
  mkdirSync(pictures, { recursive: true });
  // A file of the same name now waits where the note is about to go, so the note's picture cannot
  // keep its name there.
  writeFileSync(join(pictures, name), "khác");

  await page.getByRole("button", { name: "Cách lưu khác" }).click();
  await page.getByText("Lưu vào…").click();
  await page.getByLabel("Tên tệp").fill("Ảnh lớp");
  await page.getByText("Màn hình nền").click();
  await page.getByRole("dialog").getByRole("button", { name: "Lưu", exact: true }).click();
  const saved = () => readFileSync(join(folder, "Desktop", "Ảnh lớp.md"), "utf8");
  await expect.poll(() => field.inputValue()).not.toContain(name);
  expect(await field.inputValue()).toBe(saved());
  const width = () => page.evaluate('document.querySelector("article img")?.naturalWidth');
  // The file written above is no picture and could not give a width of 40, so the preview shows
  // the note's own one.
  await expect.poll(width).toBe(40);
});

test("a Word file has each picture as the preview shows it, and tells of those it lacks", async () => {
  const { page, field } = await editor(app);
  const drawn = async (type: string) => {
    const canvas = 'Object.assign(document.createElement("canvas"), { width: 40, height: 30 })';
    // The page encodes the picture; what follows the comma of the data address is its bytes in
    // base64.
    const address = await page.evaluate<string>(`${canvas}.toDataURL("${type}")`);
    return Buffer.from(address.split(",")[1] ?? "", "base64");
  };
  const jpeg = await drawn("image/jpeg");
  const upright = "ffe100224578696600004d4d002a00000008000101120003000000010006000000000000";
  const pictures = {
    "phone.jpg": Buffer.concat([
      jpeg.subarray(0, 2),
      Buffer.from(upright, "hex"),
      jpeg.subarray(2),
    ]),
    "web.webp": await drawn("image/webp"),
    "plan.svg": '<svg xmlns="http://www.w3.org/2000/svg" width="20" height="10"/>',
  };
  for (const [name, content] of Object.entries(pictures)) {
    writeFileSync(join(folder, "Desktop", name), content);
  }
  // The names are relative to the Desktop, where the test before has saved the note. "gone.png" is
  // never written, which makes the one missing picture.
  await field.fill([...Object.keys(pictures), "gone.png"].map(name => `![](${name})`).join("\n"));
  await save(page);
  await page.getByRole("button", { name: "Xuất" }).click();
  await page.getByText("Mở dưới dạng văn bản Word").click();
  const notice = await page.getByText("thiếu 1 ảnh").innerText();

  const file = await readZip(readFileSync(notice.slice(notice.indexOf(": ") + 2)));
  const part = (name: string) => Buffer.from(file.get(`word/${name}`) ?? []);
  const extents = String(part("document.xml")).matchAll(/<wp:extent cx="(\d+)" cy="(\d+)"/g);
  // Word measures in units of which 9525 make a pixel: 285750 / 9525 = 30.
  const sizes = [...extents].map(([, x, y]) => `${Number(x) / 9525}x${Number(y) / 9525}`);
  expect(sizes).toEqual(["30x40", "40x30", "20x10"]);
  const photo = part("media/image1.jpeg");
  // Finds the JPEG's frame header, which holds the height 5 bytes after its start and the width 7
  // bytes after. The stored pixels themselves must be 30 by 40, not just the size given in the
  // document.
  const frame = photo.indexOf("ffc00011", "hex");
  expect([photo.readUInt16BE(frame + 7), photo.readUInt16BE(frame + 5)]).toEqual([30, 40]);
});

test("a table that is wider than the paper is whole in a PDF file, which tells of a picture that it lacks", async () => {
  await app.showTab("markdown");
  const { page, field } = await editor(app);
  // Makes one row of 16 cells: `row("Tuần")` is "|Tuần0|Tuần1|…|Tuần15|" and a line break.
  const row = (word: string) =>
    `|${Array.from({ length: 16 }, (_, n) => `${word}${n}|`).join("")}\n`;
  await field.fill(`${row("Tuần")}|${"-|".repeat(16)}\n${row("hoànthành")}\n![](gone.png)`);
  await save(page);
  await page.getByRole("button", { name: "Xuất" }).click();
  await page.getByText("Tệp PDF…").click();
  const file = join(folder, "Bảng.pdf");
  await app.inNewTab("pdf", () => app.saveAs(file));
  const told = await extractFileText(file);
  await page.getByText("thiếu 1 ảnh").waitFor({ state: "attached" });
  // A narrow cell may break a word over lines, so white space goes first, also the line breaks
  // that JSON writes as a backslash and an n. "Tuần15" is the heading of the last column, the
  // first to be lost if the table were cut off.
  expect(JSON.stringify(told).replace(/\s|\\n/g, "")).toContain("Tuần15");
});
