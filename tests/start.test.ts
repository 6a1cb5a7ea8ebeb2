import { existsSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { launch, startApplication, until } from "./application.ts";

declare const tavri: MainBridge;

test("documents opened one right after the other all open", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tavri-app-"));
  const names = ["một.md", "hai.md", "ba.md"];
  const files = names.map(name => join(folder, name));
  for (const file of files) writeFileSync(file, "# Chào");
  const [first = "", ...others] = files;

  const starting = startApplication({ folder, args: [first] });
  await until(
    () => existsSync(join(folder, "instances", "lock")),
    () => "The first start did not begin.",
  );
  const later = others.map(file => launch({ folder, args: [file] }).exited);
  const app = await starting;
  try {
    expect(await Promise.all(later)).toEqual([0, 0]);
    await expect
      .poll(() => app.page.evaluate(async () => (await tavri.docTabs.list()).map(tab => tab.title)))
      .toEqual(expect.arrayContaining(names));
  } finally {
    await app.end();
  }
});
