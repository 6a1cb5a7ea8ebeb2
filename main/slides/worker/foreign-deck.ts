/** Opening a deck that a stranger may have made. */
import { setImmediate as nextTurn } from "node:timers/promises";
import type { ByteSource } from "../../common/byte-source.ts";
import { Failure } from "../../common/failures.ts";
import { getFontMetrics, waitForShapingReady } from "../../deck/fonts/index.ts";
import { type SlideModel, type SlideSize, setElementIdsAside } from "../../deck/model/index.ts";
import { type OpenedDeck, PptxArchive } from "../../deck/reader/index.ts";
import { renderSlide } from "../../deck/render/index.ts";
import { slidesWorker } from "./index.ts";
import { contentsOf, packageFiles } from "./package-files.ts";

/** The whole of a smaller file is there as soon as its first slide. */
const lightFile = 1024 ** 2;
/** How long a large deck may keep others waiting at a time, in milliseconds. */
const longestTurn = 15;

/**
 * Opens the file of a path, which is lent as `source`. The worker reads the slides: what it has read and drawn without
 * harm does none to the host, which never reads them a second time. Fails on what is no sound deck.
 *
 * `begun` gets the deck as soon as its first slide can be shown: that is the only one, and no part is there that it
 * does not need. The host reads the others of a heavy deck when `begun` says so.
 */
export async function openForeignDeck(
  path: string,
  source: ByteSource,
  begun: (beginning: OpenedDeck) => Promise<void> = async () => {},
): Promise<OpenedDeck> {
  const slides: SlideModel[] = [];
  const first = Promise.withResolvers<readonly string[]>();
  const checking = slidesWorker("readForeignDeck", path, setElementIdsAside(), (slide, needs) => {
    slides.push(slide);
    first.resolve(needs);
  });
  checking.then(
    () => first.resolve([]),
    () => first.resolve([]),
  );
  const files = await packageFiles(source);
  const parts = new Map<string, Uint8Array>(
    Array.from(files.keys(), name => [name, new Uint8Array()]),
  );
  const archive = new PptxArchive(parts);
  const fetched = new Map<string, Promise<unknown>>();
  const fetch = (name: string) =>
    fetched.getOrInsertComputed(name, async () => {
      const file = files.get(name);
      if (file) parts.set(name, await file.read());
    });
  const needs = await first.promise;
  const [slide] = slides;
  if (slide) {
    await Promise.all(needs.map(fetch));
    const size = { ...archive.readPresentation().size };
    await waitForShapingReady();
    await Promise.all(picturesOf(slide, size).map(fetch));
    const goOn = begun({ deck: { slides: [slide], size }, archive });
    if (source.size > lightFile) await goOn;
  }
  let turn = performance.now();
  for (const name of files.keys()) {
    await fetch(name);
    if (performance.now() - turn < longestTurn) continue;
    await nextTurn();
    turn = performance.now();
  }
  const { size, contents } = await checking;
  if (contents !== contentsOf(files))
    throw new Failure("CHANGED_WHILE_READ", "The file has changed while it was read.");
  archive.noteOpened();
  return { deck: { slides, size }, archive };
}

/** Draws the slide for it, so that its fonts are read before the page asks for it. */
function picturesOf(slide: SlideModel, size: SlideSize): string[] {
  const paths: string[] = [];
  const media = (path: string) => void paths.push(path);
  renderSlide(slide, size, { fitWidthPx: 1280, metrics: getFontMetrics(), media });
  return paths;
}
