/**
 * The text that edited objects must show: the user's new text, with the engine's own characters wherever nothing was
 * changed. `engine` is what the objects show, `old` what the page read there.
 */
import { commonEnds, countNonSpaces, type FoldedText, foldMap, isBlank } from "./fold.ts";

/** For a line that was edited. What stays keeps the engine's spacing too. */
export function spliceIntoEngine(engine: string, old: string, next: string): string {
  const [FE, FO, FN] = [foldMap(engine), foldMap(old, true), foldMap(next, true)];
  // Tone marks that one side has composed and the other has not: places in one say nothing of the other.
  if (FE.length !== countNonSpaces(FO.units)) return next;
  let { head, tail } = commonEnds(FO.units, FN.units);
  if (next.includes("\n")) return spliceLines({ engine, FE, FN, head, tail }, next);

  while (head || tail) {
    const kept = countNonSpaces(FO.units.slice(0, head));
    const resumed = countNonSpaces(FO.units.slice(0, FO.length - tail));
    const rest = FN.length - tail;
    if (FE.splitsAt(kept) || FE.splitsAt(resumed) || FN.splitsAt(head) || FN.splitsAt(rest)) {
      if (head) head--;
      else tail--;
      continue;
    }
    const cutStart = FO.units[head - 1] === " " ? FE.startOf(kept) : FE.endOf(kept - 1);
    const isAtSpace = FO.units[FO.length - tail] === " ";
    const cutEnd = isAtSpace ? FE.endOf(resumed - 1) : FE.startOf(resumed);
    const middle = next.slice(head ? FN.startOf(head) : 0, FN.startOf(rest));
    return withBlanksOf(next, engine.slice(0, cutStart) + middle + engine.slice(cutEnd));
  }
  return next;
}

/** Many files set their words apart by distance alone. Drawn anew, they need the blanks that the user sees. */
function withBlanksOf(model: string, text: string): string {
  const [wanted, folded] = [foldMap(model), foldMap(text)];
  const hasGapBefore = (of: FoldedText, unit: number) => of.startOf(unit) > of.endOf(unit - 1);
  let spaced = text;
  for (let unit = folded.length - 1; unit > 0; unit--) {
    if (!hasGapBefore(wanted, unit) || hasGapBefore(folded, unit) || folded.splitsAt(unit))
      continue;
    spaced = `${spaced.slice(0, folded.startOf(unit))} ${spaced.slice(folded.startOf(unit))}`;
  }
  return spaced;
}

interface Splice {
  readonly engine: string;
  readonly FE: FoldedText;
  readonly FN: FoldedText;
  readonly head: number;
  readonly tail: number;
}

/** A line in which nothing changed comes from the engine, any other stays as it was written. */
function spliceLines({ engine, FE, FN, head, tail }: Splice, next: string): string {
  let offset = 0;
  const lines = next.split("\n").map(line => {
    const [start, end] = [offset, offset + line.length];
    offset = end + 1;
    const [first, after] = [start, end].map(at => FN.idx.findIndex(begin => begin >= at));
    if (isBlank(line) || first === undefined || after === undefined) return line;
    const isInHead = after <= head;
    if (!isInHead && first < FN.length - tail) return line;
    const shift = isInHead ? 0 : FE.length - countNonSpaces(FN.units);
    const from = countNonSpaces(FN.units.slice(0, first)) + shift;
    const to = countNonSpaces(FN.units.slice(0, after)) + shift;
    if (FE.splitsAt(from) || FE.splitsAt(to)) return line;
    return withBlanksOf(line, engine.slice(FE.startOf(from), FE.endOf(to - 1)));
  });
  return lines.join("\n");
}

/** For a paragraph that was laid out anew: lines and spaces are the user's throughout. */
export function mergeEngineCodepoints(engine: string, old: string, next: string): string {
  const [FE, FO, FN] = [foldMap(engine), foldMap(old), foldMap(next)];
  if (FE.length !== FO.length) return next;
  let { head, tail } = commonEnds(FO.units, FN.units);
  while (FE.splitsAt(head) || FN.splitsAt(head)) head--;
  while (FE.splitsAt(FE.length - tail) || FN.splitsAt(FN.length - tail)) tail--;

  let merged = "";
  let passed = 0;
  let copied = 0;
  for (const character of next) {
    const count = foldMap(character).length;
    const isInHead = passed + count <= head;
    if (!count || (!isInHead && passed < FN.length - tail)) merged += character;
    else {
      const unit = isInHead ? passed : passed + FE.length - FN.length;
      const end = FE.endOf(unit + count - 1);
      merged += engine.slice(Math.max(FE.startOf(unit), copied), end);
      copied = Math.max(copied, end);
    }
    passed += count;
  }
  return merged;
}

/**
 * When a change begins or ends at a space: how many units before and after it may keep their places. The one next to
 * it must be drawn anew, or the old gap would stay.
 */
export function wsEditClamp(old: string, next: string) {
  const [before, after] = [foldMap(old, true).units, foldMap(next, true).units];
  const { head, tail } = commonEnds(before, after);
  const middles = [before, after].map(units => units.slice(head, units.length - tail));
  const starts = middles.some(middle => middle[0] === " ");
  const ends = middles.some(middle => middle.at(-1) === " ");
  if (!starts && !ends) return null;
  return {
    headNS: starts ? countNonSpaces(before.slice(0, head)) - 1 : null,
    tailNS: ends ? countNonSpaces(before.slice(before.length - tail)) - 1 : null,
  };
}
