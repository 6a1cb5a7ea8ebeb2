import { rmSync } from "node:fs";
import { enableCompileCache } from "node:module";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { documentModules } from "../../main/modules.ts";
import { realBrowser } from "../../platform/chromium/testing/real-browser.ts";
import type { Page, Platform } from "../../platform/index.ts";
import { buildPages } from "../../scripts/build.ts";
import { bundled, bundleProcess } from "../../scripts/bundle.ts";

/**
 * The slides page and its host as the application runs them, from their bundles and without the shell around them. No
 * test tool is attached, since one copies every message that a page gets. What the page saves goes to `savePath`.
 */
export async function startSlides(savePath = "") {
  enableCompileCache();
  const top = join(import.meta.dirname, "../..");
  await bundleProcess({ stale: true });
  await buildPages({ only: ["modules/slides"], stale: true });
  const { documentModules: modules }: { documentModules: typeof documentModules } = await import(
    bundled("main/modules.ts")
  );
  const { usePlatform } = await import(bundled("platform/current.ts"));
  const slides = modules.find(({ kind }) => kind === "slides");
  if (!slides) throw new Error("There is no module for decks.");

  const browser = await realBrowser();
  const platform: Platform = Object.create(browser.platform, {
    dialogs: { value: { save: async () => ({ canceled: false, filePath: savePath }) } },
    system: { value: { showInFolder() {} } },
  });
  usePlatform(platform);
  slides.configure(
    { file: join(top, "dist/modules/slides/index.html") },
    { fileChanged() {}, saved() {}, openFile: async () => false, presenting() {} },
  );
  slides.register();
  const window = await browser.open("");
  // A browser that has just started is still busy with itself.
  await wait(1000);

  return {
    /** Resolves when the script says yes in the page of the deck's new tab. */
    async open(path: string, isReady: string): Promise<Page> {
      const view = slides.createView(path);
      window.addView(view);
      view.setBounds({ x: 0, y: 0, width: 900, height: 700 });
      while (!(await view.page.run(isReady).catch(() => false))) await wait(10);
      return view.page;
    },
    async end() {
      await browser.end();
      rmSync(browser.folder, { recursive: true, force: true, maxRetries: 10 });
      process.exit();
    },
  };
}
