/** Fractions, whose parts stand above and below a bar. */
import { type Character, piecesOf, sizeOf } from "./characters.ts";
import { withHeights } from "./heights.ts";
import { stretchOf } from "./lines.ts";
import type { Drawn, Stroke } from "./strokes.ts";

/** A page with more has tables or a drawing. */
const mostBars = 500;
/** In points. */
const longestBar = 250;
const tolerance = 2;
/** What has words is no formula: the line under it parts it from the next. */
const words = /\p{L}{4}/u;

interface Writing {
  readonly letters: readonly Character[];
  /** The lines that are no bars. */
  readonly across: readonly Stroke[];
}

/** Letters in the order of their file, with each fraction as one letter on its line: (x+1)/2. */
export function withFractions(letters: readonly Character[], drawn: Drawn): Writing {
  const { across } = drawn;
  const lengthOf = ({ from, to }: Stroke) => to - from;
  const bars = across.filter(line => lengthOf(line) < longestBar);
  if (bars.length > mostBars) return { letters, across };
  // Those within others come first.
  return bars
    .filter(line => !isBorder(line, drawn))
    .toSorted((a, b) => lengthOf(a) - lengthOf(b))
    .reduce<Writing>(
      (writing, bar) => {
        const letters = withFraction(writing.letters, bar);
        return letters ? { letters, across: writing.across.filter(one => one !== bar) } : writing;
      },
      { letters, across },
    );
}

/** The borders of cells meet others. */
function isBorder({ at, from, to }: Stroke, { across, upright }: Drawn): boolean {
  const isNear = (a: number, b: number) => Math.abs(a - b) < tolerance;
  return (
    upright.some(
      one =>
        (isNear(one.at, from) || isNear(one.at, to)) &&
        one.from < at + tolerance &&
        at < one.to + tolerance,
    ) || across.some(one => isNear(one.at, at) && (isNear(one.to, from) || isNear(one.from, to)))
  );
}

/** Nothing when the line is no bar. */
function withFraction(letters: readonly Character[], bar: Stroke): Character[] | undefined {
  // In sizes of the letter, how far its line is above the bar.
  const riseOf = (one: Character) => (one.baseline - bar.at) / sizeOf(one);
  const near = letters.filter(
    one =>
      !one.angle &&
      Math.abs(riseOf(one)) < 1.5 &&
      Math.max(one.start - bar.to, bar.from - one.end) < sizeOf(one),
  );
  const isWithin = ({ start, end }: Character) =>
    bar.from < (start + end) / 2 && (start + end) / 2 < bar.to;
  const above = near.filter(one => isWithin(one) && riseOf(one) > 0.125 && riseOf(one) < 1);
  const below = near.filter(one => isWithin(one) && riseOf(one) < -0.5 && riseOf(one) > -1.3);
  const [first] = above;
  if (!first || !below.length) return undefined;

  const [top, bottom] = [stretchIn(above), stretchIn(below)];
  const parts = new Set([...above, ...below]);
  const rest = near.filter(one => !parts.has(one));
  const isOnBar = (one: Character) => riseOf(one) > -0.5 && riseOf(one) <= 0.125;
  const isUnderline = rest.some(
    one => (isWithin(one) && isOnBar(one)) || [...parts].some(part => isNextTo(one, part)),
  );
  const longest = Math.max(...[top, bottom].map(({ box }) => box[2] - box[0]));
  if (
    isUnderline ||
    words.test(top.text + bottom.text) ||
    bar.to - bar.from > longest + sizeOf(first)
  )
    return undefined;

  const [neighbour] = rest
    .filter(one => riseOf(one) < 0.3 && riseOf(one) > -1)
    .toSorted((a, b) => gapBetween(a, first) - gapBetween(b, first));
  // Numbers that are added stand below each other, with nothing beside their line.
  if (!neighbour && rest.some(isWithin)) return undefined;
  const beside = neighbour ?? { ...first, baseline: bar.at - sizeOf(first) / 4 };
  const [size, { baseline }] = [sizeOf(beside), beside];
  const fraction: Character = {
    ...first,
    text: `${inBrackets(top.text)}/${inBrackets(bottom.text)}`,
    box: [bar.from, baseline - size / 4, bar.to, baseline + (3 * size) / 4],
    start: bar.from,
    end: bar.to,
    baseline,
  };
  return letters.flatMap(one => (one === first ? fraction : parts.has(one) ? [] : one));
}

const stretchIn = (letters: readonly Character[]) =>
  stretchOf(piecesOf(withHeights(letters), () => false));

const gapBetween = (a: Character, b: Character) => Math.max(a.start - b.end, b.start - a.end);

/** Whether they are letters of one word. */
const isNextTo = (a: Character, b: Character) =>
  Math.abs(a.baseline - b.baseline) < 0.05 * sizeOf(b) && gapBetween(a, b) < 0.1 * sizeOf(b);

const inBrackets = (text: string) => (/^(\p{L}|[\d,.]+)$/u.test(text) ? text : `(${text})`);
