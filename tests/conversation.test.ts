/*
 * Talks to Pirro as a signed-in teacher and then in the demo, and breaks off the application or
 * its services in between. Both tests put a new application into the shared `app`, so `afterAll`
 * ends the one that was started last.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningApplication, startApplication } from "./application.ts";
import { type Keyring, startKeyring } from "./keyring.ts";

let keyring: Keyring;
let app: RunningApplication;
beforeAll(async () => {
  keyring = await startKeyring();
  app = await startApplication({ env: keyring.env });
});
afterAll(async () => {
  await app.end();
  keyring.close();
});

test("a teacher signs in, asks, and is still signed in after a restart", async () => {
  await app.signIn();
  const question = app.page.getByPlaceholder("Hỏi Pirro");
  await question.fill("Xin chào");
  await question.press("Enter");
  await app.page.locator(".answer").getByText("Mình là Pirro").waitFor();
  // A finished turn is stored and can be copied.
  await app.page.getByRole("button", { name: "Chép câu trả lời" }).waitFor();

  // Exit code 0 shows an orderly end. The next start gets the same folder and the same keyring,
  // without which there would be no sign-in to find again.
  expect(await app.end()).toBe(0);
  app = await startApplication({ folder: app.folder, env: keyring.env });
  await app.page.getByPlaceholder("Hỏi Pirro").waitFor();
  // The thread starts empty; turning the wheel up brings the stored messages back.
  await app.page.getByText("Chào mừng đến với Tavri").hover();
  await expect
    .poll(async () => {
      await app.window.mouse.wheel(0, -250);
      return app.page.getByText("Xin chào", { exact: true }).count();
    })
    .toBeGreaterThan(0);
});

test("the demo is answered, also after the local services have died", async () => {
  await app.end();
  app = await startApplication();
  await app.page.getByRole("button", { name: /demo/i }).click();
  const question = app.page.getByPlaceholder("Hỏi Pirro");
  const ask = async (answers: number) => {
    await question.fill("Xin chào");
    await question.press("Enter");
    const copy = app.page.getByRole("button", { name: "Chép câu trả lời" });
    // One copy button stands for one finished answer, so the count tells that this answer is
    // complete.
    await expect.poll(() => copy.count()).toBe(answers);
  };
  await ask(1);

  // The output keeps growing, so a second match means that the services were started anew. The
  // first match has the number of the process to kill.
  const started = () => [...app.output().matchAll(/Local services \(process (\d+)\)/g)];
  process.kill(Number(started()[0]?.[1]), "SIGKILL");
  await expect.poll(() => started().length).toBe(2);
  await ask(2);
});
