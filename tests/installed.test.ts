import { fork } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { layOutApplication } from "../scripts/package.ts";
import type { ServicesReady } from "../services/start.ts";
import { startApplication } from "./application.ts";

declare const tavri: MainBridge;

test("an installed Tavri knows that it is, and has all that its documents need", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tavri-installed-"));
  const program = await layOutApplication(join(folder, "Tavri"));
  writeFileSync(join(folder, "Tavri", "resources", "ban.json"), `{ "phienBan": "7.8.9" }`);
  const marks = join(folder, "Điểm.csv");
  writeFileSync(marks, "Tên,Điểm\nAn,9\n");

  const services = fork(new URL("../services/start.ts", import.meta.url), [folder]);
  onTestFinished(() => void services.kill());
  const [{ account, gateway, drive, samples }] = (await once(services, "message")) as [
    ServicesReady,
  ];
  const app = await startApplication({
    program,
    args: [marks],
    env: {
      HOME: folder,
      TAVRI_ACCOUNT_URL: account,
      TAVRI_GATEWAY_URL: gateway,
      TAVRI_DRIVE_URL: drive,
      // Only a developer's Tavri takes its main page from there.
      TAVRI_RENDERER_URL: "http://127.0.0.1:0",
    },
  });
  onTestFinished(async () => void (await app.end("SIGKILL")));
  await app.signIn(samples[0]?.user, samples[0]?.password);

  expect(JSON.stringify(await app.page.evaluate(() => tavri.giaoDien.kiemTraCapNhat()))).toContain(
    "7.8.9",
  );
  await (await app.frame("sheets")).getByText("Tên", { exact: true }).first().waitFor();
  for (const kind of ["docs", "slides", "pdf", "markdown", "threed"] as const) {
    await app.page.evaluate(
      kind => (kind === "threed" ? tavri.docTabs.open(kind) : tavri.docTabs.moi(kind)),
      kind,
    );
    const page = await app.frame(kind);
    await page.getByRole("button", { name: "Lưu", exact: true }).waitFor();
    expect(await page.getByRole("alert").allInnerTexts()).toEqual([]);
  }
  expect(app.output()).not.toMatch(/Local services|Error/);
}, 180_000);
