import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { loadavg, tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { startApplication } from "../tests/application.ts";
import { openSlides, type SlidesPage } from "../tests/slides-page.ts";
import { makeDeck } from "./common/large-deck.ts";
import { report } from "./common/measure.ts";

/**
 * Dragging beside as many thumbnails as fit, by the steps of the drag that the page draws. The deck is no larger: the
 * tool that moves the mouse copies all that the page gets, and would be measured with it.
 */
const slideCount = 12;

/** One each 8 ms, as a mouse sends them: `mouse.move` asks every page of the window twice, and waits for the answers. */
const moves = 360;
/** A step that misses a frame takes twice as long. */
const frameMs = 17.5;
/** Each box holds about a hundred words. */
const boxCounts = { "a full slide": 2, "a slide of 2,000 words": 20 };

const folder = mkdtempSync(join(tmpdir(), "tavri-bench-slides-"));
const app = await startApplication({ folder: join(folder, "profile"), env: { HOME: folder } });

/** The mean time between frames that show the dragged box anew, while the pressed mouse goes round. */
async function stepTime({ page }: SlidesPage, [x, y]: [number, number]): Promise<number> {
  const { mouse } = app.window;
  await mouse.move(x, y);
  await mouse.down();
  await page.evaluate(`{
    const times = [performance.now()];
    let isNew = false;
    const watch = new MutationObserver(() => { isNew = true; });
    const all = { attributes: true, childList: true, subtree: true };
    watch.observe(document.querySelector(".canvas .slide-view"), all);
    const frame = now => {
      if (isNew) times.push(now);
      isNew = false;
      window.drawn = requestAnimationFrame(frame);
    };
    frame();
    window.endOfDrag = () => { watch.disconnect(); cancelAnimationFrame(drawn); return times; };
  }`);
  const hand = await app.window.context().newCDPSession(app.window);
  const pressed = { type: "mouseMoved", button: "left", buttons: 1 } as const;
  for (let move = 1; move <= moves; move++) {
    const at = { x: x + 40 * Math.sin(move / 20), y: y + 40 - 40 * Math.cos(move / 20) };
    void hand.send("Input.dispatchMouseEvent", { ...pressed, ...at });
    await wait(8);
  }
  const times = await page.evaluate<number[]>("endOfDrag()");
  await mouse.up();
  await page.getByText("Chưa lưu").waitFor();
  return ((times.at(-1) ?? 0) - (times[0] ?? 0)) / (times.length - 1);
}

try {
  await app.signIn();
  for (const [name, count] of Object.entries(boxCounts)) {
    const path = join(folder, `Kế hoạch ${count}.pptx`);
    writeFileSync(path, await makeDeck(slideCount, 2 * 1024 ** 2, count));
    const deck = await openSlides(app, path);
    // The first slide shows while the others are still read, and the first edit waits for them.
    await deck.click(300, 150);
    // From the words to their box.
    await deck.keyboard.press("Escape");
    await deck.keyboard.press("ArrowRight");
    await deck.page.getByText("Chưa lưu").waitFor();
    const moving = await stepTime(deck, await deck.at(300, 150));
    report(`a step of moving a text box on ${name}`, moving, frameMs, " ms");
    const { x = 0, y = 0 } = (await deck.slide.locator('[data-handle="1 1"]').boundingBox()) ?? {};
    const resizing = await stepTime(deck, [x + 4, y + 4]);
    report("a step of resizing it, with its lines", resizing, frameMs, " ms");
  }
  console.log(`     at a load of ${loadavg()[0]?.toFixed(1)}`);
} finally {
  await app.end("SIGKILL");
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
}
