/*
 * Runs the Drive tools through `runTool` with the application's own environment, against services
 * started for the test. Its single test passes through three states in a fixed order: signed out,
 * signed in, and network cut. Each step builds on the one before.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { createDriveBridge } from "../../work/drive/index.ts";
import { startServices } from "../../work/drive/testing.ts";
import { toolEnvironment } from "./environment.ts";
import { runTool } from "./index.ts";

let services: Awaited<ReturnType<typeof startServices>>;
beforeAll(async () => {
  services = await startServices();
  // Nobody listens there: a document's text cannot be had.
  process.env.TAVRI_GATEWAY_URL = "http://127.0.0.1:2";
});
afterAll(async () => {
  // Environment variables belong to the whole process, so the dead address must not outlast these
  // tests.
  delete process.env.TAVRI_GATEWAY_URL;
  await services.close();
});

async function run(name: string, args: object = {}) {
  // `content` is JSON text; parsing it lets the expectations match single fields.
  const { summary, content } = await runTool(name, args, toolEnvironment(Date.now()));
  return { summary, content: JSON.parse(content) };
}

test("the assistant reads the user's Drive, and says why when it cannot", async () => {
  expect(await run("list_library")).toMatchObject({
    summary: "Đăng nhập KORVO rồi mở Drive.",
    content: { doc_duoc: false },
  });

  await services.signIn();
  const bytes = Buffer.from("một");
  const saved = await createDriveBridge().luuBytes({ ten: "Đề toán.md", bytes, chaId: null });
  const id = saved.ok && saved.entity;
  const found = await run("drive_search", { tu_khoa: "đề" });
  expect(found.content.tep).toMatchObject([{ id, ten: "Đề toán.md", loai: "tep" }]);
  expect((await run("read_document", { id })).content).toMatchObject({
    phien_ban: [{ so: 1 }],
    ly_do: "loi_mang",
  });

  // Comes last because nothing restores the network. The "Lỗi:" prefix is added where `runTool`
  // catches, so this failure was thrown, not returned by the tool.
  await services.cutNetwork();
  expect((await run("list_library")).summary).toBe("Lỗi: Không kết nối được máy chủ");
});
