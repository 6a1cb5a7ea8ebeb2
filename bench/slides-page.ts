import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { loadavg, tmpdir } from "node:os";
import { join } from "node:path";
import { startApplication } from "../tests/application.ts";
import { openSlides } from "../tests/slides-page.ts";
import { makeDeck } from "./common/large-deck.ts";
import { report } from "./common/measure.ts";

/** Dragging on a crowded slide of a deck with 60 slides and 100 MB of pictures, by the frames that the page draws. */

const steps = 180;
/** A frame that is missed takes twice as long. */
const frameMs = 17.5;

const folder = mkdtempSync(join(tmpdir(), "tavri-bench-slides-"));
const path = join(folder, "Kế hoạch.pptx");
writeFileSync(path, await makeDeck(60, 100 * 1024 ** 2));
const app = await startApplication({ folder: join(folder, "profile"), env: { HOME: folder } });
try {
  await app.signIn();
  await app.page.getByPlaceholder("Hỏi Pirro").waitFor();
  const deck = await openSlides(app, path);
  const { mouse } = app.window;

  /** The mean time of a frame while the pressed mouse goes round. */
  const frameTime = async ([x, y]: [number, number]) => {
    await mouse.move(x, y);
    await mouse.down();
    await deck.page.evaluate(
      "window.times = []; (function note(list, at) { list.push(at); requestAnimationFrame(now => note(list, now)); })(times, performance.now())",
    );
    for (let step = 1; step <= steps; step++) {
      await mouse.move(x + 40 * Math.sin(step / 10), y + 40 - 40 * Math.cos(step / 10));
    }
    const times = await deck.page.evaluate<number[]>("times");
    await mouse.up();
    await deck.page.getByText("Chưa lưu").waitFor();
    return ((times.at(-1) ?? 0) - (times[0] ?? 0)) / (times.length - 1);
  };
  report("a frame of moving a text box", await frameTime(await deck.at(300, 150)), frameMs, " ms");
  const { x = 0, y = 0 } = (await deck.slide.locator('[data-handle="1 1"]').boundingBox()) ?? {};
  report("a frame of resizing it, with its lines", await frameTime([x + 4, y + 4]), frameMs, " ms");
  console.log(`     at a load of ${loadavg()[0]?.toFixed(1)}`);
} finally {
  await app.end("SIGKILL");
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
}
