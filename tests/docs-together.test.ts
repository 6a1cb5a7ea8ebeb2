/*
 * Lets two applications write in one document of Drive and compares what they end with. Each
 * reaches the gateway through a line of its own, and by cutting, refusing and mending these lines
 * the test takes one writer away while the other goes on. The services have to run before the
 * lines, and the lines before the applications, which are given their ports.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { type Line, startLine } from "../services/line.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { type DocsPage, openDocs } from "./docs-page.ts";
import { apply, choose, save } from "./frame.ts";
import { startSharedServices } from "./shared-services.ts";

declare const tavri: MainBridge;

const folder = mkdtempSync(join(tmpdir(), "tavri-docs-together-"));
const services = await startSharedServices(folder);
const gatewayPort = () => Number(new URL(services.env.TAVRI_GATEWAY_URL).port);
const [line, guestLine] = await Promise.all([startLine(gatewayPort), startLine(gatewayPort)]);
const apps: RunningApplication[] = [];

afterAll(async () => {
  await Promise.all(apps.map(app => app.end("SIGKILL")));
  services.end();
  await Promise.all([line.close(), guestLine.close()]);
});

async function start(profile: string, { port }: Line): Promise<RunningApplication> {
  // The line's address comes last and so replaces the one from the services. Otherwise the
  // application would go past the line, and cutting it would have no effect.
  const env = { HOME: folder, ...services.env, TAVRI_GATEWAY_URL: `http://127.0.0.1:${port}` };
  const app = await startApplication({ folder: join(folder, profile), env });
  apps.push(app);
  await app.signIn("lan.nguyen", services.password);
  return app;
}

test("two profiles type in one document of Drive, also while one is away, and end with the same text", async () => {
  const [first, second] = await Promise.all([start("first", line), start("second", guestLine)]);
  const host = await openDocs(first);
  await host.text.click();
  await first.window.keyboard.type("Biên bản\n");
  await save(host.frame);
  await host.frame.getByText("trên Drive").waitFor();
  await choose(host.frame, "Cùng soạn", "Mời người");
  await apply(host.frame, { "Tên đăng nhập": "lan.nguyen" });
  await host.frame.getByText("Chỉ có bạn").waitFor();
  await host.text.click();
  // From here the host's words stay on its side. The guest sees them only after `line.mend()`.
  line.cut();
  await first.window.keyboard.type("chưa lưu ");

  const path = await second.page.evaluate(async () => {
    const { hang } = await tavri.drive.duyet({ tab: "gan-day", thuMucId: null, tim: "" });
    const reply = await tavri.drive.moTep(hang[0]?.id ?? "", "write");
    return reply.ok ? reply.giaTri.path : undefined;
  });
  guestLine.refuse(503);
  const guest = await openDocs(second, path);
  await guest.frame.getByText("Đã lưu").waitFor();
  // Whoever was invited goes in as soon as the gateway answers.
  guestLine.mend();
  await guest.frame.getByText("Chỉ có bạn").waitFor();
  line.mend();
  await guest.text.getByText("chưa lưu").waitFor();
  await guest.text.getByText("Biên bản").click();
  await second.window.keyboard.press("End");
  // Both type at the same time, with a pause of 15 milliseconds between letters, so that their
  // changes mix.
  await Promise.all([
    first.window.keyboard.type("một hai ba\nbốn", { delay: 15 }),
    second.window.keyboard.type(" họp tổ\ntuần 5", { delay: 15 }),
  ]);
  const lines = (page: DocsPage) => page.text.locator(".p").allTextContents();
  // The guest writes on from the end of "Biên bản" and breaks the line, the host from the end of
  // "chưa lưu " and does the same. Two paragraphs thus become four, with no letter in the wrong
  // one.
  const all = ["Biên bản họp tổ", "tuần 5", "chưa lưu một hai ba", "bốn"];
  for (const page of [host, guest]) await expect.poll(() => lines(page)).toEqual(all);
  await first.screenshot("docs-together");
  await save(guest.frame);
  await save(host.frame);
});
