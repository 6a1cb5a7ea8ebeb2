/*
 * Lays out the packaged application in a temporary folder, starts it beside shared services and
 * uses it as a signed-in user. The table named on the command line must open by itself, a new
 * document of each kind must show its save button without an alert, and a PDF must give its text
 * as an attachment. The output is checked last, so that it covers all these steps.
 */
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import { expect, onTestFinished, test } from "vitest";
import type { AgentBridge } from "../bridge/document-agent.ts";
import type { MainBridge } from "../bridge/main.ts";
import { layOutApplication } from "../scripts/package.ts";
import { startApplication } from "./application.ts";
import { startSharedServices } from "./shared-services.ts";
import { kinds, openNew } from "./six-kinds.ts";

declare const tavri: MainBridge & Pick<AgentBridge, "attachments">;

test("an installed Tavri knows that it is, and has all that its documents need", async () => {
  // Named after its user, as on Windows: some engines stumble over letters beyond Latin-1.
  const folder = mkdtempSync(join(tmpdir(), "tavri-Nguyễn-"));
  const program = await layOutApplication(join(folder, "Tavri"));
  // Written after the layout has made the folder. The number must come back from `kiemTraCapNhat`
  // below.
  writeFileSync(join(folder, "Tavri", "resources", "ban.json"), `{ "phienBan": "7.8.9" }`);
  const marks = join(folder, "Điểm.csv");
  writeFileSync(marks, "Tên,Điểm\nAn,9\n");
  const lesson = join(folder, "Bài.pdf");
  const document = await PDFDocument.create();
  document.addPage().drawText("Lesson 1");
  writeFileSync(lesson, await document.save());

  const services = await startSharedServices(folder);
  onTestFinished(services.end);
  const app = await startApplication({
    program,
    args: [marks],
    env: {
      HOME: folder,
      ...services.env,
      // Only a developer's Tavri takes its main page from there.
      TAVRI_RENDERER_URL: "http://127.0.0.1:0",
    },
  });
  onTestFinished(async () => void (await app.end("SIGKILL")));
  await app.signIn("lan.nguyen", services.password);

  expect(JSON.stringify(await app.page.evaluate(() => tavri.giaoDien.kiemTraCapNhat()))).toContain(
    "7.8.9",
  );
  // Nothing here opens the table: its frame comes from `args` alone.
  await (await app.frame("sheets")).getByText("Tên", { exact: true }).first().waitFor();
  for (const kind of kinds) {
    const page = await openNew(app, kind, "Nháp");
    await page.getByRole("button", { name: "Lưu", exact: true }).waitFor();
    expect(await page.getByRole("alert").allInnerTexts()).toEqual([]);
  }
  const docs = await app.frame("docs");
  // The path is passed as an argument, because the function runs in the page and cannot see
  // `lesson`.
  const attached = await docs.evaluate(path => tavri.attachments.read(path, 0, 100), lesson);
  expect(attached).toMatchObject({ ok: true, text: "Lesson 1" });
  expect(app.output()).not.toMatch(/Local services|Error/);
}, 180_000);
