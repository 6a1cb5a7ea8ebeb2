/*
 * Starts the real application on a fresh temporary folder and checks what happens to the files
 * named on its command line. One test starts it three times at nearly the same moment, the other
 * types while the sign-in form is shown. Both end the application in a finally block, so a failed
 * expectation leaves none running.
 */
import { existsSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { launch, startApplication, until } from "./application.ts";

/**
 * Exists only inside the page: the callback given to evaluate runs there, not in this process.
 */
declare const tavri: MainBridge;

test("documents opened one right after the other all open", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tavri-app-"));
  const names = ["một.md", "hai.md", "ba.md"];
  const files = names.map(name => join(folder, name));
  for (const file of files) writeFileSync(file, "# Chào");
  const [first = "", ...others] = files;

  // Not awaited yet, because the other launches must come while this one is still starting.
  const starting = startApplication({ folder, args: [first] });
  await until(
    () => existsSync(join(folder, "instances", "lock")),
    () => "The first start did not begin.",
  );
  const later = others.map(file => launch({ folder, args: [file] }).exited);
  const app = await starting;
  try {
    expect(await Promise.all(later)).toEqual([0, 0]);
    // Polled, since a launch may exit before its tab is listed; order and extra tabs don't matter.
    await expect
      .poll(() => app.page.evaluate(async () => (await tavri.docTabs.list()).map(tab => tab.title)))
      .toEqual(expect.arrayContaining(names));
  } finally {
    await app.end();
  }
});

test("a name that is typed to sign in is in the form, and not in the file that was opened", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tavri-app-"));
  const file = join(folder, "bài.md");
  writeFileSync(file, "Bài");
  const app = await startApplication({ folder, args: [file] });
  try {
    const name = app.page.getByLabel("Tên đăng nhập");
    await name.waitFor();
    // Goes to whatever has the focus, so the form must have taken it without a click.
    await app.window.keyboard.type("lan");
    await expect.poll(() => name.inputValue()).toBe("lan");
    await app.submitPassword("lan.nguyen");
    const text = (await app.frame("markdown")).getByLabel("Nội dung Markdown");
    await text.click();
    await app.window.keyboard.type(".");
    // The click decides where the dot lands, so either end will do; a stray "lan" would not match.
    await expect.poll(() => text.inputValue()).toMatch(/^\.?Bài\.?$/);
  } finally {
    await app.end("SIGKILL");
  }
});
