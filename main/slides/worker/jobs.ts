/** What runs in the host's worker. */
import { setImmediate as nextTurn } from "node:timers/promises";
import { withFileSource } from "../../common/byte-source.ts";
import { encodePng } from "../../common/png.ts";
import { type SlideModel, type SlideSize, useElementIds } from "../../deck/model/index.ts";
import { DeckTooLargeError, ReadingBudget } from "../../deck/reader/budget.ts";
import { loadSlide, PptxArchive } from "../../deck/reader/index.ts";
import { renderSlide } from "../../deck/render/index.ts";
import { contentsOf, packageFiles, readMarkup } from "./package-files.ts";

/** Of the processor's time, for reading and drawing one slide, which the main loop does in one go. */
const longestSlideMs = 3000;

export function wake(): void {}

/**
 * Reads the slides of a file and hands on each that was drawn too, as the host is about to do, the first with the
 * paths of the parts that it needs. Fails when one would hold the host for long, and when it takes one of the
 * shortened parts for markup, of which there is more than is here. Gives what else the host must know to go on.
 */
export async function readForeignDeck(
  path: string,
  firstId: number,
  passed: (slide: SlideModel, needs: readonly string[]) => void,
): Promise<{ size: SlideSize; contents: string }> {
  useElementIds(firstId);
  const { parts, shortened, contents } = await withFileSource(path, async source => {
    const files = await packageFiles(source);
    return { ...(await readMarkup(files)), contents: contentsOf(files) };
  });
  const needs = new Set<string>();
  class WatchedArchive extends PptxArchive {
    override readText(path: string): string | null {
      needs.add(path);
      return super.readText(path);
    }
  }
  const archive = new WatchedArchive(parts);
  const { size, slidePaths } = archive.readPresentation();
  const budget = new ReadingBudget();
  // All is held to the end, as the host holds it: that counts against the worker's memory.
  const held: unknown[] = [];
  for (const path of slidePaths) {
    const before = process.threadCpuUsage();
    const slide = loadSlide(archive, path, budget);
    if (slide) held.push(slide, renderSlide(slide, size, { fitWidthPx: 1280 }));
    if (process.threadCpuUsage(before).user / 1000 > longestSlideMs)
      throw new DeckTooLargeError("pptx: a slide holds too much to be drawn");
    const disguised = needs.intersection(shortened);
    if (disguised.size) throw new Error(`pptx: malformed ${[...disguised]}`);
    if (!slide) continue;
    passed(slide, held.length > 2 ? [] : [...needs]);
    // The first is waited for: it leaves at once.
    if (held.length === 2) await nextTurn();
  }
  return { size: { ...size }, contents };
}

/** The largest page of a TIFF file; nothing when it has none. Fails on a damaged one. */
export async function decodeTiffToPng(
  bytes: Uint8Array,
): Promise<{ png: Uint8Array; width: number; height: number } | undefined> {
  const { decodeLargestPage } = await import("../../metafile/tiff.ts");
  const page = decodeLargestPage(bytes);
  if (!page) return undefined;
  const { width, height, data } = page;
  return { png: encodePng(width, height, data, 4), width, height };
}
