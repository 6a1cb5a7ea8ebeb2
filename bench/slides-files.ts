import { execFile } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { loadavg, tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { readZip, writeZip } from "../main/common/archive/zip.ts";
import { encodePng } from "../main/common/png.ts";
import { convertElsewhere } from "./common/convert-deck.ts";
import { makeDeck } from "./common/large-deck.ts";
import { report } from "./common/measure.ts";

/** Opening and exporting 60 slides with 100 MB of photos, against LibreOffice in turns: other work slows both alike. */

const turns = 2;
const folder = mkdtempSync(join(tmpdir(), "tavri-bench-slides-"));

/** In Calibri, which pages and pictures of slides must be lent, or in a font that every program finds. */
async function deckWithPhotos(slideCount: number, font = "Calibri"): Promise<Uint8Array> {
  const parts = await readZip(await makeDeck(slideCount, slideCount, 2));
  const [width, height] = [860, 650];
  for (const [path, bytes] of parts) {
    if (path.endsWith(".png"))
      parts.set(path, encodePng(width, height, randomBytes(width * height * 3), 3));
    if (path.includes("/theme/"))
      parts.set(path, Buffer.from(Buffer.from(bytes).toString().replaceAll("Calibri", font)));
  }
  return writeZip(parts, path => !path.endsWith(".png"));
}

async function timeHere(deck: Uint8Array): Promise<{ opening: number; exporting: number }> {
  const [path, pdf] = [join(folder, "deck.pptx"), join(folder, "deck.pdf")];
  writeFileSync(path, deck);
  const script = join(import.meta.dirname, "common/time-slides.ts");
  // Others that look for new files among the user's documents are left alone.
  const env = { ...process.env, HOME: folder };
  const { stdout } = await promisify(execFile)(process.execPath, [script, path, pdf], { env });
  const pictures = readFileSync(pdf, "latin1").matchAll(/\/Subtype \/Image.*?\/Length (\d+)/gs);
  const pages = Array.from(pictures, ([, length]) => Number(length));
  if (pages.length !== 60) throw new Error(`The PDF has ${pages.length} pages.`);
  // All slides are alike, and noise packs badly: a page without its photo is much smaller.
  if (Math.min(...pages) < 0.9 * Math.max(...pages)) throw new Error("The PDF lacks photos.");
  rmSync(pdf);
  return JSON.parse(stdout.trim().split("\n").at(-1) ?? "");
}

const deck = await deckWithPhotos(60);
const plain = await deckWithPhotos(60, "Liberation Sans");
const single = await deckWithPhotos(1);
const best = { opening: Infinity, exporting: Infinity, plainly: Infinity };
const peer = { whole: Infinity, startUp: Infinity };
for (let turn = 0; turn < turns; turn++) {
  const { opening, exporting } = await timeHere(deck);
  best.opening = Math.min(best.opening, opening);
  best.exporting = Math.min(best.exporting, exporting);
  peer.whole = Math.min(peer.whole, (await convertElsewhere(deck, "pdf")) ?? Infinity);
  best.plainly = Math.min(best.plainly, (await timeHere(plain)).exporting);
  peer.startUp = Math.min(peer.startUp, (await convertElsewhere(single, "pdf")) ?? Infinity);
}
rmSync(folder, { recursive: true, force: true });
console.log(
  `     the first slide shows after ${best.opening.toFixed(0)} ms, the PDF is there after ${best.exporting.toFixed(0)} ms`,
);
if (peer.whole < Infinity) {
  console.log(
    `     LibreOffice takes ${peer.whole.toFixed(0)} ms, ${peer.startUp.toFixed(0)} for one slide, at a load of ${loadavg()[0]?.toFixed(0)}`,
  );
  // The browser's new frame, the page's modules and their first drawing take most of it, whatever the deck holds.
  report(
    "opening, against LibreOffice converting it less its start",
    best.opening / (peer.whole - peer.startUp),
    0.33,
    "×",
  );
  report("exporting a PDF, against LibreOffice", best.exporting / peer.whole, 1.5, "×");
  report("exporting one without a lent font", best.plainly / peer.whole, 1.5, "×");
} else console.log("     there is no LibreOffice here to compare with");
process.exit();
