import { randomBytes } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { enableCompileCache } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { readZip, writeZip } from "../main/common/archive/zip.ts";
import { answer } from "../main/common/channels.ts";
import { encodePng } from "../main/common/png.ts";
import { slidesModule } from "../main/slides/index.ts";
import { realBrowser } from "../platform/chromium/testing/real-browser.ts";
import { usePlatform } from "../platform/current.ts";
import { buildPages } from "../scripts/build.ts";
import { sampleLesson } from "../services/gateway/sample-lesson.ts";
import { makeDeck } from "./common/large-deck.ts";
import { report } from "./common/measure.ts";

/**
 * What a teacher waits for with 60 slides and 100 MB of photos: the real host and page, without the shell around them.
 * No test tool is attached, since one copies every message that a page gets.
 */

async function deckWithPhotos(slideCount: number): Promise<Uint8Array> {
  const parts = await readZip(await makeDeck(slideCount, slideCount, 2));
  const [width, height] = [860, 650];
  for (const path of parts.keys())
    if (path.endsWith(".png"))
      parts.set(path, encodePng(width, height, randomBytes(width * height * 3), 3));
  return writeZip(parts, path => !path.endsWith(".png"));
}

// As the application does: the host is loaded with the first deck.
enableCompileCache();
const folder = mkdtempSync(join(tmpdir(), "tavri-bench-slides-"));
const path = join(folder, "Photos.pptx");
const deck = await deckWithPhotos(60);
writeFileSync(path, deck, { flush: true });
// Landed pages are saved among the user's documents.
process.env.HOME = folder;

await buildPages({ only: ["modules/slides"], stale: true });
const browser = await realBrowser();
usePlatform(browser.platform);
slidesModule.configure(
  { file: join(import.meta.dirname, "../dist/modules/slides/index.html") },
  { fileChanged() {}, saved() {}, openFile: async () => false, presenting() {} },
);
slidesModule.register();
answer("app:get-language", () => "vi");
answer("document:whereabouts", () => "computer" as const);
const window = await browser.open("");
try {
  const view = slidesModule.createView(path);
  const { page } = view;
  window.addView(view);
  view.setBounds({ x: 0, y: 0, width: 900, height: 700 });
  const hasAll = `document.querySelectorAll("[role=option]")[1]?.querySelector("image") != null`;
  while (!(await page.run(hasAll).catch(() => false))) await wait(20);

  /** The shortest of three times until the page has the scenes. */
  const timeOf = async (request: string, before = "") => {
    const script = `(async () => {
      const turn = Date.now() % 1e6 + 1e6, made = await (${before || 0}), start = performance.now();
      const reply = await ${request};
      if (!(reply?.slides ?? reply)?.length) throw new Error(JSON.stringify(reply));
      return performance.now() - start;
    })()`;
    return Math.min(...(await Array.fromAsync([1, 2, 3], () => page.run<number>(script))));
  };
  const theme = `{ name: "Sea", colors: { accent1: "#" + String(turn).slice(1) }, fitWidthPx: 1280 }`;
  report("a theme change", await timeOf(`tavri.deck.applyTheme(${theme})`), 1000, " ms");
  report("undo", await timeOf("tavri.history.undo()"), 1000, " ms");
  const specs = JSON.stringify(
    sampleLesson.pages.map(spec => ({ specJson: JSON.stringify(spec) })),
  );
  const landing = await timeOf(
    `tavri.generation.land(made.map(page => page.marker), 1280, "append", 0, "Lesson")`,
    `Promise.all(${specs}.map(spec => tavri.generation.generatePage(spec)))`,
  );
  report("landing three generated pages, with the deck's save", landing, 1000, " ms");
} finally {
  await browser.end();
}

rmSync(folder, { recursive: true, force: true });
rmSync(browser.folder, { recursive: true, force: true, maxRetries: 10 });
process.exit();
