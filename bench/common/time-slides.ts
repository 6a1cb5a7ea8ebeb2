/*
 * Steers the slides page by scripts that look for elements and click them, and polls for the
 * effect of each step. Its result is one line of JSON on the standard output, which has to be
 * printed before `end`, since that exits the process.
 */
import { existsSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import { startSlides } from "./slides-tab.ts";

/** Opens a deck as the first of a run, exports it as PDF, and says how many milliseconds each took. */

const [deck = "", pdf = ""] = process.argv.slice(2);
const slides = await startSlides(pdf);
const opened = performance.now();
const page = await slides.open(deck, "!!document.querySelector('.slide-view image')");
const opening = performance.now() - opened;

const hasAll = "!!document.querySelectorAll('[role=option]')[1]?.querySelector('image')";
// The export starts only when the second option shows its image, so that this drawing does not
// count as exporting.
while (!(await page.run(hasAll))) await wait(100);
const press = (role: string, name: string) =>
  page.run(
    `[...document.querySelectorAll("${role}")].find(one => one.textContent.includes("${name}")).click()`,
  );
await press(".menu-bar-button", "Tệp");
while (!(await page.run("!!document.querySelector('[role=menuitem]')"))) await wait(10);
const asked = performance.now();
await press("[role=menuitem]", "Xuất PDF");
// The clock stops when the file appears, so `pdf` must name a file that does not exist yet.
while (!existsSync(pdf)) await wait(20);
console.log(JSON.stringify({ opening, exporting: performance.now() - asked }));
await slides.end();
