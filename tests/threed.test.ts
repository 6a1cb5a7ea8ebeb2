/*
 * Takes the 3D documents of the running application through a lesson's work, from adding models to
 * saving, quitting and opening the project again. The tests share one application and one page,
 * and go on from what the test before them left, so they pass only in this order. The first one
 * puts three models into the project, and the later counts of nodes rest on these three. Undo at
 * the end of a test restores what the next one expects.
 */
import { mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Frame } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { objOf, ring } from "../services/models/shapes.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { choose } from "./frame.ts";

/**
 * Also the HOME of the application, which is why its file dialog shows what the tests write here.
 */
const folder = mkdtempSync(join(tmpdir(), "tavri-threed-"));
const project = join(folder, "Bài 3D.tv3d");
let app: RunningApplication;
/**
 * Set by the first test, and again whenever another document or a restarted application takes its
 * place.
 */
let page: Frame;

beforeAll(async () => {
  app = await startApplication({ env: { HOME: folder } });
  await app.signIn();
});
// Reads `app` at the end, so this ends the application that the save test started in place of the
// first.
afterAll(() => app.end("SIGKILL"));

/**
 * The file dialog belongs to the window, while the rest is looked up in the frame of the document.
 */
const pickFile = (name: string) => app.window.getByRole("dialog").getByText(name).dblclick();
/**
 * The text of a node includes its formula on a second line, as in "Tim\nV = 70 ml".
 */
const nodes = () => page.getByRole("complementary").getByRole("button").allInnerTexts();
const add = (name: string) =>
  page.getByRole("listitem", { name, exact: true }).getByRole("button", { name: "Thêm" }).click();

test("models come from the disk, the catalogue and the atlas", async () => {
  await app.page.getByRole("button", { name: "Zunda" }).click();
  page = await app.frame("threed");

  writeFileSync(join(folder, "Vòng.obj"), objOf(ring()));
  await page.getByRole("button", { name: "Mô hình từ máy…" }).click();
  await pickFile("Vòng.obj");
  // A model is read after the dialog has closed, so the list is polled. The node takes the file's
  // name without its extension.
  await expect.poll(nodes).toEqual(["Vòng"]);

  await choose(page, "Thêm", "Thư viện mô hình…");
  await add("Kim tự tháp (mẫu)");
  await page.getByText("CC0-1.0", { exact: true }).waitFor();

  await choose(page, "Thêm", "Cơ quan của người…");
  await add("Tim");
  // Once this notice shows, the node exists, so the list below is read once and not polled.
  await page.getByText("Đã thêm vào dự án").waitFor();
  await app.window.keyboard.press("Escape");
  expect(await nodes()).toEqual(["Vòng", "Kim tự tháp (mẫu)", "Tim"]);
});

// The first file has the four letters that open a binary glTF and nothing of the header that must
// follow. The second is a sound ring that names a material file which is not in the folder.
test.each([
  ["Hỏng.glb", "glTF", "mô hình bị hỏng"],
  ["Ghế.obj", `mtllib ghe.mtl\n${objOf(ring())}`, "thiếu tệp “ghe.mtl”"],
])("%s is refused with what can be done, and the project stays", async (name, content, reason) => {
  writeFileSync(join(folder, name), content);
  await choose(page, "Thêm", "Mô hình từ máy…");
  await pickFile(name);
  await page.getByRole("alert").getByText(reason).waitFor();
  await app.screenshot(`threed-${name}`);
  expect(await nodes()).toHaveLength(3);
});

test("a click selects what it hits, which can be removed and brought back", async () => {
  const scene = page.getByLabel("Không gian 3D");
  // The corner hits no model, so the details of the selected one go away. The next click lands in
  // the middle, the default of Playwright, and selects what stands there.
  await scene.click({ position: { x: 5, y: 5 } });
  await page.getByText("Nguồn và giấy phép").waitFor({ state: "detached" });
  await scene.click();
  await app.window.keyboard.press("Delete");
  await expect.poll(nodes).toHaveLength(2);
  await app.window.keyboard.press("Control+z");
  await expect.poll(nodes).toHaveLength(3);
});

test("a name that is typed takes the place of the old one", async () => {
  await page.getByRole("complementary").getByRole("button", { name: "Vòng" }).click();
  await app.window.keyboard.press("F2");
  await page.getByRole("dialog").waitFor();
  // Nothing is cleared first: the old name has to be selected when the dialog opens, or the result
  // would be both names in one.
  await app.window.keyboard.type("Ring\n");
  await expect.poll(nodes).toContain("Ring");
  await app.window.keyboard.press("Control+z");
  await expect.poll(nodes).toContain("Vòng");
});

test("no key reaches the scene behind a dialog that has lost the keyboard", async () => {
  await choose(page, "Thêm", "Thư viện mô hình…");
  // Takes the focus out of the dialog without closing it. If the keys then reached the scene, the
  // first two would select and delete all three nodes, while Escape must still close the dialog.
  await page.getByLabel("Tìm theo tên").blur();
  for (const key of ["Control+a", "Delete", "Escape"]) await app.window.keyboard.press(key);
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(await nodes()).toHaveLength(3);
});

test("presenting shows the scene with its formulas and measures alone, until Escape", async () => {
  const node = (name: string) => page.getByRole("complementary").getByRole("button", { name });
  // The formula goes to the selected node. Tim is selected before Vòng is added with Shift, and
  // the measure names them in that order.
  await node("Tim").click();
  await choose(page, "Đo", "Thêm công thức…");
  await app.window.keyboard.type("V = 70 ml\n");
  await node("Vòng").click({ modifiers: ["Shift"] });
  await choose(page, "Đo", "Đo khoảng cách giữa hai vật thể");
  await app.window.keyboard.press("F5");
  await page.getByRole("complementary").waitFor({ state: "detached" });
  await page.getByText("Tim: V = 70 ml").waitFor();
  await page.getByText(/^Tim – Vòng: [\d,]+\su$/).waitFor();
  await app.screenshot("threed-presenting");
  await app.window.keyboard.press("Escape");
  await page.getByRole("complementary").waitFor();
});

test("the scene is exported, saved when its tab closes, and opens again", async () => {
  await choose(page, "Tệp", "Xuất GLB…");
  await app.saveAs(join(folder, "Cảnh.glb"));
  await page.getByText("Đã xuất").waitFor();
  // Read as latin1, each byte becomes one character, so the binary file can be searched like text.
  // The `s` flag lets the pattern run across line breaks.
  expect(readFileSync(join(folder, "Cảnh.glb"), "latin1")).toMatch(/^glTF.*"name":"Tim"/s);

  await choose(page, "Tệp", "Đóng dự án");
  await app.window.getByRole("button", { name: "Lưu", exact: true }).click();
  const next = await app.inNewTab("threed", () => app.saveAs(project));
  await next.getByText("Thêm một mô hình cho bài học").waitFor();
  await app.end();

  // The same folder keeps the application's own data, and the project comes as an argument, as
  // when a file is opened from outside.
  app = await startApplication({ folder: app.folder, args: [project] });
  await app.signIn();
  page = await app.frame("threed");
  await expect.poll(nodes).toEqual(["Vòng", "Kim tự tháp (mẫu)", "Tim\nV = 70 ml"]);
  expect(await page.getByRole("alert").count()).toBe(0);
});

test("a project whose file is gone is not taken for a new one", async () => {
  page = await app.openDocument("threed", join(folder, "mất.tv3d"));
  await page.getByText("Không mở được dự án này").waitFor();
});
