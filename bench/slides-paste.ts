import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { loadavg, tmpdir } from "node:os";
import { join } from "node:path";
import { makeDeck } from "./common/large-deck.ts";
import { report } from "./common/measure.ts";
import { startSlides } from "./common/slides-tab.ts";

/** Lists of pupils with their marks, pasted onto a slide: each goes on on as many new ones as it takes. */
const limits: readonly (readonly [rows: number, ms: number])[] = [
  [150, 1500],
  [600, 3000],
];

const folder = mkdtempSync(join(tmpdir(), "tavri-bench-paste-"));
const slides = await startSlides();
for (const [rows, limit] of limits) {
  const path = join(folder, `${rows}.pptx`);
  writeFileSync(path, await makeDeck(1, 0, 1));
  const page = await slides.open(path, `document.querySelector(".canvas text") !== null`);
  const [ms = 0, count] = await page.run<number[]>(`(async () => {
    const cells = row => [row, "Nguyễn Văn " + row, "7,5", "8", "9", "Khá"];
    const lines = Array.from({ length: ${rows} }, (_, row) =>
      "<tr>" + cells(row + 1).map(cell => "<td>" + cell + "</td>").join("") + "</tr>");
    const html = new Blob(["<table>" + lines.join("") + "</table>"], { type: "text/html" });
    navigator.clipboard.read = async () => [new ClipboardItem({ "text/html": html })];
    const slides = () => document.querySelectorAll("[role=option]").length;
    const start = performance.now();
    const press = { key: "v", code: "KeyV", ctrlKey: true, bubbles: true, cancelable: true };
    document.querySelector(".canvas").dispatchEvent(new KeyboardEvent("keydown", press));
    while (slides() < 2) await new Promise(requestAnimationFrame);
    return [performance.now() - start, slides()];
  })()`);
  report(`pasting ${rows} rows, on ${count} slides`, ms, limit, " ms");
}
console.log(`     at a load of ${loadavg()[0]?.toFixed(1)}`);
rmSync(folder, { recursive: true, force: true });
await slides.end();
