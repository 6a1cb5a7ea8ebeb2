import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { layOutApplication } from "../scripts/package.ts";
import { startApplication } from "./application.ts";
import { startSharedServices } from "./shared-services.ts";
import { kinds, openNew } from "./six-kinds.ts";

declare const tavri: MainBridge;

test("an installed Tavri knows that it is, and has all that its documents need", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tavri-installed-"));
  const program = await layOutApplication(join(folder, "Tavri"));
  writeFileSync(join(folder, "Tavri", "resources", "ban.json"), `{ "phienBan": "7.8.9" }`);
  const marks = join(folder, "Điểm.csv");
  writeFileSync(marks, "Tên,Điểm\nAn,9\n");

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
  await (await app.frame("sheets")).getByText("Tên", { exact: true }).first().waitFor();
  for (const kind of kinds) {
    const page = await openNew(app, kind, "Nháp");
    await page.getByRole("button", { name: "Lưu", exact: true }).waitFor();
    expect(await page.getByRole("alert").allInnerTexts()).toEqual([]);
  }
  expect(app.output()).not.toMatch(/Local services|Error/);
}, 180_000);
