import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { loadavg, tmpdir } from "node:os";
import { join } from "node:path";
import { startApplication } from "../tests/application.ts";
import { openSlides, type SlidesPage } from "../tests/slides-page.ts";
import { makeDeck } from "./common/large-deck.ts";
import { report } from "./common/measure.ts";

/** Dragging in a deck with 60 slides and 100 MB of pictures, by the frames that the page draws. */

const steps = 180;
/** A frame that is missed takes twice as long. */
const frameMs = 17.5;
/** Each box holds about a hundred words. */
const boxCounts = { "a full slide": 2, "a slide of 2,000 words": 20 };

const folder = mkdtempSync(join(tmpdir(), "tavri-bench-slides-"));
const app = await startApplication({ folder: join(folder, "profile"), env: { HOME: folder } });

/** The mean time of a frame while the pressed mouse goes round. */
async function frameTime({ page }: SlidesPage, [x, y]: [number, number]): Promise<number> {
  const { mouse } = app.window;
  await mouse.move(x, y);
  await mouse.down();
  await page.evaluate(
    "window.times = []; (function note(list, at) { list.push(at); requestAnimationFrame(now => list === times && note(list, now)); })(times, performance.now())",
  );
  for (let step = 1; step <= steps; step++) {
    await mouse.move(x + 40 * Math.sin(step / 10), y + 40 - 40 * Math.cos(step / 10));
  }
  const times = await page.evaluate<number[]>("times.splice(0)");
  await mouse.up();
  await page.getByText("Chưa lưu").waitFor();
  return ((times.at(-1) ?? 0) - (times[0] ?? 0)) / (times.length - 1);
}

try {
  await app.signIn();
  for (const [name, count] of Object.entries(boxCounts)) {
    const path = join(folder, `Kế hoạch ${count}.pptx`);
    writeFileSync(path, await makeDeck(60, 100 * 1024 ** 2, count));
    const deck = await openSlides(app, path);
    const moving = await frameTime(deck, await deck.at(300, 150));
    report(`a frame of moving a text box on ${name}`, moving, frameMs, " ms");
    const { x = 0, y = 0 } = (await deck.slide.locator('[data-handle="1 1"]').boundingBox()) ?? {};
    const resizing = await frameTime(deck, [x + 4, y + 4]);
    report("a frame of resizing it, with its lines", resizing, frameMs, " ms");
  }
  console.log(`     at a load of ${loadavg()[0]?.toFixed(1)}`);
} finally {
  await app.end("SIGKILL");
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
}
