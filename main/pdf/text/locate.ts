/** Finds the text objects that hold what the page has read with its own reader. */
import type { PdfObstacle, PdfTextEdit } from "../../../bridge/records/pdf.ts";
import { coverShare, grown, insideShare, overlapArea } from "../geometry.ts";
import { findUnits, foldMap, isBlank, norm } from "./fold.ts";
import {
  boundsUnion,
  joinTexts,
  leftToRight,
  type PlacedText,
  readingOrder,
  splitIntoRuns,
} from "./order.ts";
import { mergeEngineCodepoints, spliceIntoEngine } from "./splice.ts";

export interface Located<T> {
  /**
   * Their order is that of the search which found them and need not be the one that spells the
   * text, so whoever depends on an order sorts them again.
   */
  readonly matches: T[];
  /** What these objects must show together. */
  readonly newText: string;
  /** False when they hold more than the old text. */
  readonly whole: boolean;
}
export type TextEditMatch<T> = Located<T> | PdfObstacle;

/**
 * Goes from the strictest search to the loosest: whole objects inside the rectangle, a part of one
 * object, neighbours around the rectangle, and last a mere comparison of letters. The first hit
 * wins.
 */
export function locateTextEdit<T extends PlacedText>(
  objects: readonly T[],
  given: PdfTextEdit,
): TextEditMatch<T> {
  // Blanks alone count as a deletion, and wholeMatch then has nothing to merge.
  const edit = isBlank(given.newText) ? { ...given, newText: "" } : given;
  return (
    searchInside(objects, edit) ??
    searchCovering(objects, edit) ??
    searchNearRect(objects, edit) ??
    searchWoven(objects, edit) ?? {
      reason: "the edited text could not be located on the page",
      code: "TEXT_NOT_LOCATED",
    }
  );
}

function searchInside<T extends PlacedText>(objects: readonly T[], edit: PdfTextEdit) {
  const inside = objects.filter(({ bounds }) => insideShare(bounds, edit.rect) >= 0.5);
  if (!inside.length) return undefined;
  const wanted = norm(edit.oldText);
  // All objects are tried together first, and only then run by run. With "ab" and "XY" drawn over
  // each other and "cd" beside them, the run of "ab" and "cd" spells "abcd".
  for (const group of [inside, ...splitIntoRuns(inside)]) {
    const texts = [group, leftToRight(group), readingOrder(group)].map(joinTexts);
    const text = texts.find(candidate => norm(candidate) === wanted);
    if (text !== undefined) return wholeMatch(group, text, edit);
  }
  return undefined;
}

function searchCovering<T extends PlacedText>(objects: readonly T[], edit: PdfTextEdit) {
  const share = ({ bounds }: T) => coverShare(bounds, edit.rect);
  const [best] = objects.filter(object => share(object) >= 0.5).sort((a, b) => share(b) - share(a));
  if (!best) return undefined;
  const at = findUnits(foldMap(best.text).units, foldMap(edit.oldText).units);
  return at < 0 ? undefined : partMatch([best], at, edit);
}

function searchNearRect<T extends PlacedText>(objects: readonly T[], edit: PdfTextEdit) {
  const area = grown(edit.rect, Math.max(2, 0.2 * edit.fontSize));
  const near = readingOrder(objects.filter(({ bounds }) => overlapArea(bounds, area) > 0));
  // One entry for each folded unit leads from a place in the joined text back to its object: "cat"
  // and " sat on" give 0 0 0 1 1 1 1 1.
  const owners = near.flatMap(({ text }, owner) => foldMap(text).units.map(() => owner));
  const [units, wanted] = [foldMap(joinTexts(near)).units, foldMap(edit.oldText).units];

  let best = { score: 0, matches: [] as T[], at: 0 };
  for (let at = findUnits(units, wanted); at >= 0; at = findUnits(units, wanted, at + 1)) {
    const [first = 0, last = 0] = [owners[at], owners[at + wanted.length - 1]];
    const matches = near.slice(first, last + 1);
    // The same words can occur twice nearby. The occurrence whose objects lie most within the
    // rectangle wins, and a tie leaves the earlier one.
    const score = insideShare(boundsUnion(matches), edit.rect);
    // Counted from the first matched object, since partMatch joins the matched objects alone.
    if (score > best.score) best = { score, matches, at: at - owners.indexOf(first) };
  }
  if (!best.score) return undefined;
  const text = joinTexts(best.matches);
  if (norm(text) === norm(edit.oldText)) return wholeMatch(best.matches, text, edit);
  // A text with its own origin or leading is set anew from there, and letters that merely share
  // its objects would move along.
  const isPlaced = edit.origin !== undefined || edit.lineLeading !== undefined;
  return isPlaced ? undefined : partMatch(best.matches, best.at, edit);
}

/** Letters that a font lacks are drawn by another one, into gaps left for them: no order of the objects spells the line. */
function searchWoven<T extends PlacedText>(objects: readonly T[], edit: PdfTextEdit) {
  const inside = objects.filter(({ bounds }) => insideShare(bounds, edit.rect) >= 0.5);
  // Sorting leaves only which letters there are and how often; folding has dropped the blanks that
  // stand for gaps.
  const lettersOf = (text: string) => foldMap(text).units.sort().join("");
  if (lettersOf(joinTexts(inside)) !== lettersOf(edit.oldText)) return undefined;
  return { matches: leftToRight(inside), whole: true, newText: edit.newText };
}

function wholeMatch<T>(matches: T[], text: string, edit: PdfTextEdit): Located<T> {
  const merge = edit.lineLeading === undefined ? spliceIntoEngine : mergeEngineCodepoints;
  return { matches, whole: true, newText: edit.newText && merge(text, edit.oldText, edit.newText) };
}

/** The old text begins at this unit of the objects' text. */
function partMatch<T extends PlacedText>(matches: T[], at: number, edit: PdfTextEdit): Located<T> {
  const text = joinTexts(matches);
  const folded = foldMap(text);
  // For "at s" in "cat sat on" the three units from unit 1 span characters 1 to 5, so "c" and "at
  // on" stay around the change.
  const [start, end] = [folded.startOf(at), folded.endOf(at + foldMap(edit.oldText).length - 1)];
  const changed = spliceIntoEngine(text.slice(start, end), edit.oldText, edit.newText);
  return { matches, whole: false, newText: text.slice(0, start) + changed + text.slice(end) };
}
