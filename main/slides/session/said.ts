/** What stands on a slide, piece by piece: never how it looks, where it lies, or in what order. */
import { createHash } from "node:crypto";
import type { Telling } from "../../../bridge/records/slides.ts";
import {
  keyAt,
  type Paragraph,
  type SlideElement,
  type SlideModel,
  type TableElement,
} from "../../deck/model/index.ts";
import type { OpenedDeck, PptxArchive } from "../../deck/reader/index.ts";
import { toldLines } from "../../deck/told/index.ts";
import { readComments, readSpeakerNotes, serializeElement } from "../../deck/writers/index.ts";

/** Whether there is anything now that was not there then. */
export function saysMore(now: readonly string[], then: readonly string[]): boolean {
  // Pieces are matched one for one, in whatever order: with "a" before and "a", "a" now, the first
  // uses up the only match and the second finds none, so the answer is true. Pieces that went away
  // count for nothing.
  const left = [...then];
  return now.some(piece => {
    const at = left.indexOf(piece);
    if (at >= 0) left.splice(at, 1);
    return at < 0;
  });
}

export const saidOnSlide = ({ archive }: OpenedDeck, { path, elements }: SlideModel): string[] =>
  [
    ...elements.flatMap(element => saidByElement(archive, element)),
    ...readSpeakerNotes(archive, path).split("\n"),
    ...readComments(archive, path).map(({ text }) => text),
  ].filter(isSomething);

/**
 * Notes are given as they stand. Comments, pictures and charts go only into the digest, together
 * with each slide's path, so a change of slide order alters it too.
 */
export function telling({ archive, deck }: OpenedDeck): Telling {
  const unseenIn = (element: SlideElement): string[] => {
    if (element.type === "group") return element.children.flatMap(unseenIn);
    return ["chart", "picture"].includes(element.type) ? saidByElement(archive, element) : [];
  };
  const unseen = deck.slides.map(({ path, elements }) => [
    path,
    readComments(archive, path).map(({ text }) => text),
    elements.flatMap(unseenIn),
  ]);
  return {
    notes: deck.slides.map(({ path }) => readSpeakerNotes(archive, path)),
    digest: createHash("sha256").update(JSON.stringify(unseen)).digest("base64"),
  };
}

export function saidByElement(archive: PptxArchive, element: SlideElement): string[] {
  // The model leaves equations out.
  const equations = serializeElement(element).match(/(?<=<m:t[^<>]*>)[^<]+/g) ?? [];
  // All equations of an element make one piece; without any, the join is empty and is filtered
  // out.
  return [...wordsOf(archive, element), equations.join(" ")].filter(isSomething);
}

/** Of one row or column, or of all cells. */
export function saidInTable(
  { rows, rowKeys, colKeys }: TableElement,
  only: { readonly row?: number; readonly col?: number } = {},
): string[] {
  // The keys of row and column are part of each piece, so the same words under other keys count as
  // something else.
  return rows.flatMap((cells, row) =>
    cells.flatMap(({ text }, col) => {
      // A bound that is not given falls back to the cell's own index and so passes; row 0 still
      // counts as a bound.
      if (row !== (only.row ?? row) || col !== (only.col ?? col)) return [];
      const words = (text?.paragraphs ?? []).map(lettersOf).join("\n");
      return isSomething(words) ? `${keyAt(rowKeys, row)} ${keyAt(colKeys, col)} ${words}` : [];
    }),
  );
}

const isSomething = (piece: string) => /\S/.test(piece);

/** Fields change by themselves. */
const lettersOf = ({ runs }: Paragraph) =>
  runs.map(({ text, field }) => (field ? "" : text)).join("");

function wordsOf(archive: PptxArchive, element: SlideElement): string[] {
  switch (element.type) {
    case "text":
    case "shape":
      return (element.text?.paragraphs ?? []).map(lettersOf);
    case "group":
      // This goes through wordsOf, not saidByElement, which looks for equations once in the markup
      // of the whole group.
      return element.children.flatMap(child => wordsOf(archive, child));
    case "table":
      return saidInTable(element);
    case "picture":
      return [digestOf(archive.readBytes(element.mediaRef))];
    default:
      return toldLines([element]).split("\n");
  }
}

/**
 * Keyed by the array object, not its content: an array is hashed once, so bytes changed in place
 * would keep their old digest.
 */
const digests = new WeakMap<Uint8Array, string>();

const digestOf = (bytes: Uint8Array | null): string =>
  bytes
    ? digests.getOrInsertComputed(bytes, () => createHash("sha256").update(bytes).digest("base64"))
    : "";
