/*
 * Times edits of a large deck against limits in milliseconds or against a yardstick measured in
 * the same run. One opened deck, `large`, goes through the whole bench and is changed on the way,
 * so the order counts: the snapshot `start` is taken before the first edit, and `undo` brings the
 * deck back to it. Edits pass through `apply`, are timed by `median` and end in `report`. The last
 * section saves the deck to a temporary folder and sets this beside a plain copy.
 */
import { execFile } from "node:child_process";
import { mkdtemp, open, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { crc32, deflateRawSync } from "node:zlib";
import { getFontMetrics } from "../main/deck/fonts/index.ts";
import type { SlideModel } from "../main/deck/model/index.ts";
import { applyOps, type EditOp } from "../main/deck/ops/index.ts";
import { type OpenedDeck, openDeck, reparseDeck } from "../main/deck/reader/index.ts";
import { renderSlide } from "../main/deck/render/index.ts";
import {
  copyElementPayload,
  restoreDeckSnapshot,
  saveDeckFile,
  takeDeckSnapshot,
} from "../main/deck/writers/index.ts";
import { makeDeck } from "./common/large-deck.ts";
import { report, shortest } from "./common/measure.ts";

/** What a user waits for while editing a deck of 200 slides with 60 elements each and 200 MB of pictures. */

const slide = 10;
const on = (id: number) => ({ slide, el: `e_${id}` });

/** Checks and applies ops, and makes the scene of their slide, as the host does. */
function apply(opened: OpenedDeck, ops: EditOp[]): void {
  // The dry run counts toward the time, but its result is dropped: a failure comes to light in the
  // second call and is thrown, so that no refused op passes for a fast one.
  applyOps(opened, { ops, dryRun: true });
  const [failure] = applyOps(opened, { ops }).failures ?? [];
  if (failure) throw new Error(failure.error);
  const { slides, size } = opened.deck;
  // `slides` was read after the ops, so this draws whatever now stands at index 10: once that
  // slide is deleted, the one that followed it.
  renderSlide(slides[slide] as SlideModel, size, { fitWidthPx: 1280, metrics: getFontMetrics() });
}

/** The middle one of some runs, in milliseconds; `after` is not measured. */
function median(runs: number, step: (turn: number) => void, after = () => {}): number {
  const times = Array.from({ length: runs }, (_, turn) => {
    const start = performance.now();
    step(turn);
    const time = performance.now() - start;
    after();
    return time;
  });
  // With 101 runs `runs >> 1` is 50, the true middle; an even count would give the upper of the
  // two middle times. At least one run is needed.
  return times.sort((one, other) => one - other)[runs >> 1] as number;
}

function dragStep(opened: OpenedDeck): number {
  const box = (x: number) => ({ x, y: 0, cx: 4_572_000, cy: 1_143_000 });
  return median(101, x => apply(opened, [{ op: "setTransform", target: on(30), box: box(x) }]));
}

/** The least a save must do: copy the file onto the disk, sum it, and deflate its XML. */
async function copySumAndDeflate(
  { archive }: OpenedDeck,
  bytes: Uint8Array,
  from: string,
  to: string,
) {
  await promisify(execFile)("cp", [from, to]);
  await using copy = await open(to, "r+");
  // Without the sync the clock could stop while the copy still lies in the system's cache.
  await copy.sync();
  crc32(bytes);
  for (const [path, data] of archive.entries) if (/\.(xml|rels)$/.test(path)) deflateRawSync(data);
}

const bytes = await makeDeck(200, 200_000_000, 57);
const large = await openDeck(bytes);
const small = await openDeck(await makeDeck(20, 20_000_000, 57));

// Has one run, because a second would no longer be the first; it must also stand before `start` is
// taken.
report(
  "the first snapshot of a deck",
  median(1, () => takeDeckSnapshot(large)),
  1000,
  " ms",
);
const start = takeDeckSnapshot(large);
const undo = () => restoreDeckSnapshot(large, start);
report(
  "each further snapshot",
  median(21, () => takeDeckSnapshot(large)),
  16,
  " ms",
);

/**
 * Both decks get the same drag on the same slide, so the ratio shows how far the cost grows with
 * the deck: 5 ms against 4 ms is 1.25, the limit.
 */
const { ours: many, plain: few } = await shortest(
  async () => dragStep(large),
  async () => dragStep(small),
  3,
);
report("a step of a drag", many, 16, " ms");
report("the same, against a deck of 20 slides", many / few, 1.25, "×");

function type(turn: number): void {
  takeDeckSnapshot(large);
  const paragraphs = [1, 2, 3, 4].map(() => ({
    runs: [{ text: "Kế hoạch" }, { text: `từ ${turn}` }],
  }));
  apply(large, [{ op: "setText", target: on(31), paragraphs }]);
}
report("a typed word", median(21, type), 50, " ms");

function deleteTwenty(): void {
  takeDeckSnapshot(large);
  const ids = [99, ...Array.from({ length: 19 }, (_, i) => i + 2)];
  apply(
    large,
    ids.map(id => ({ op: "deleteElement", target: on(id) })),
  );
}
report("deleting 20 elements, a picture among them", median(5, deleteTwenty, undo), 300, " ms");
// The roles are swapped: `undo` is timed, and the deletion prepares the next run. The first of the
// five finds the deck already restored, and the middle value keeps it from deciding the result.
report("undoing that", median(5, undo, deleteTwenty), 100, " ms");

// The last run above ended with a deletion, so the twenty elements must come back before any are
// copied.
undo();
const source = large.deck.slides[slide] as SlideModel;
const items = source.elements.slice(-20).map(element => copyElementPayload(large, source, element));
/**
 * Restores the deck after each run, so that all three meet the same slide. An op with a target of
 * its own would override the slide, as it is spread last.
 */
const timeOf = (op: EditOp) => median(3, () => apply(large, [{ target: { slide }, ...op }]), undo);
report(
  "pasting 20 elements, a picture among them",
  timeOf({ op: "pasteElements", items, dx: 0, dy: 0 }),
  300,
  " ms",
);
for (const op of [{ op: "duplicateSlide" }, { op: "moveSlide", to: 150 }, { op: "deleteSlide" }])
  report(op.op, timeOf(op), 100, " ms");
const reading = median(3, () => reparseDeck(large));
for (const [op, limit] of [
  // Before all are read, it is looked what stands on what; and afterwards, which words need another colour.
  [{ op: "applyTheme", name: "Green", colors: { accent1: "#00AA55" } }, 3],
  // Each element is written with its new place, before all are read.
  [{ op: "setSlideSize", cx: 9_144_000, cy: 6_858_000 }, 2.5],
  [{ op: "applyHeaderFooter", settings: { footer: "Lớp 5", slideNum: true } }, 2],
] as const)
  report(
    `${op.op}, against reading all slides (${reading.toFixed(0)} ms)`,
    timeOf(op) / reading,
    limit,
    "×",
  );

const folder = await mkdtemp(join(tmpdir(), "deck-edit-bench-"));
try {
  const file = (name: string) => join(folder, `${name}.pptx`);
  await writeFile(file("original"), bytes);
  const { ours, plain } = await shortest(
    () => saveDeckFile(large, file("saved")),
    () => copySumAndDeflate(large, bytes, file("original"), file("copy")),
    3,
  );
  report(
    `saving (${ours.toFixed(0)} ms), against copying, summing and deflating`,
    ours / plain,
    1.5,
    "×",
  );
} finally {
  await rm(folder, { recursive: true, force: true });
}
