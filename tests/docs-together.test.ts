import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { startLine } from "../services/line.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { type DocsPage, openDocs } from "./docs-page.ts";
import { choose, save } from "./frame.ts";
import { startSharedServices } from "./shared-services.ts";

declare const tavri: MainBridge;

const folder = mkdtempSync(join(tmpdir(), "tavri-docs-together-"));
const services = await startSharedServices(folder);
const line = await startLine(() => Number(new URL(services.env.TAVRI_GATEWAY_URL).port));
const apps: RunningApplication[] = [];

afterAll(async () => {
  await Promise.all(apps.map(app => app.end("SIGKILL")));
  services.end();
  await line.close();
});

async function start(profile: string, gateway?: string): Promise<RunningApplication> {
  const env = {
    HOME: folder,
    ...services.env,
    ...(gateway && { TAVRI_GATEWAY_URL: gateway }),
  };
  const app = await startApplication({ folder: join(folder, profile), env });
  apps.push(app);
  await app.signIn("lan.nguyen", services.password);
  return app;
}

test("two profiles type in one document of Drive, also while one is away, and end with the same text", async () => {
  const [first, second] = await Promise.all([
    start("first", `http://127.0.0.1:${line.port}`),
    start("second"),
  ]);
  const host = await openDocs(first);
  await host.text.click();
  await first.window.keyboard.type("Biên bản\n");
  await save(host.frame);
  await host.frame.getByText("trên Drive").waitFor();
  await choose(host.frame, "Cùng soạn", "Vào phòng");
  await host.frame.getByText("Chỉ có bạn").waitFor();
  await host.text.click();
  line.cut();
  await first.window.keyboard.type("chưa lưu ");

  const path = await second.page.evaluate(async () => {
    const { hang } = await tavri.drive.duyet({ tab: "gan-day", thuMucId: null, tim: "" });
    const reply = await tavri.drive.moTep(hang[0]?.id ?? "", "write");
    return reply.ok ? reply.giaTri.path : undefined;
  });
  const guest = await openDocs(second, path);
  await choose(guest.frame, "Cùng soạn", "Vào phòng");
  await guest.frame.getByText("Chỉ có bạn").waitFor();
  line.mend();
  await guest.text.getByText("chưa lưu").waitFor();
  await guest.text.getByText("Biên bản").click();
  await second.window.keyboard.press("End");
  await Promise.all([
    first.window.keyboard.type("một hai ba\nbốn", { delay: 15 }),
    second.window.keyboard.type(" họp tổ\ntuần 5", { delay: 15 }),
  ]);
  const lines = (page: DocsPage) => page.text.locator(".p").allTextContents();
  const all = ["Biên bản họp tổ", "tuần 5", "chưa lưu một hai ba", "bốn"];
  for (const page of [host, guest]) await expect.poll(() => lines(page)).toEqual(all);
  await first.screenshot("docs-together");
  await save(guest.frame);
  await save(host.frame);
});
