import { setImmediate as nextTurn } from "node:timers/promises";
import type { Deck, SlideModel } from "../model/index.ts";
import { ReadingBudget } from "./budget.ts";
import { PptxArchive } from "./package/archive.ts";
import { loadSlide } from "./slide/slide.ts";

/** An open presentation: edits change the parts in the archive, and the deck is read from them. */
export interface OpenedDeck {
  deck: Deck;
  archive: PptxArchive;
}

/** How long a large deck may keep others waiting at a time, in milliseconds. */
const longestTurn = 20;

/** Opens the bytes of a PPTX package. Fails on bytes that are none, and when a slide cannot be read. */
export async function openDeck(bytes: Uint8Array): Promise<OpenedDeck> {
  return readDeck(await PptxArchive.open(bytes));
}

/** Reads the slides of a package, a few at a time. */
async function readDeck(archive: PptxArchive): Promise<OpenedDeck> {
  const { size, slidePaths } = archive.readPresentation();
  const slides: SlideModel[] = [];
  const budget = new ReadingBudget();
  let turn = performance.now();
  for (const path of slidePaths) {
    slides.push(...slideAt(archive, path, budget));
    if (performance.now() - turn < longestTurn) continue;
    await nextTurn();
    turn = performance.now();
  }
  return { deck: { slides, size: { ...size } }, archive };
}

/** Reads the deck again after its parts have changed. Every element gets a new id. */
export function reparseDeck({ archive }: OpenedDeck): OpenedDeck {
  const { size, slidePaths } = archive.readPresentation();
  const budget = new ReadingBudget();
  const slides = slidePaths.flatMap(path => slideAt(archive, path, budget));
  return { deck: { slides, size: { ...size } }, archive };
}

/** A slide that is listed but missing from the package is left out. */
function slideAt(archive: PptxArchive, path: string, budget: ReadingBudget): SlideModel[] {
  const slide = loadSlide(archive, path, budget);
  return slide ? [slide] : [];
}
