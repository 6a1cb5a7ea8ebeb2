/** Finding the words of a page that Pirro quotes. He was told of them as they show, and a page has them in lines. */
import { withoutLooks } from "../../../../main/common/told/pieces.ts";
import { piecesByHeight } from "../../../../main/common/told/raised.ts";
import type { Text } from "./items.ts";

/** A part of a line's text in composed letters. */
export interface Stretch<Line = Text> {
  readonly line: Line;
  readonly from: number;
  readonly to: number;
}

type Written = Pick<Text, "text">;
type Reading = (character: string) => string;

const asItReads: Reading = character => (/\s/.test(character) ? " " : character);
/** Raised letters are small ones in their text, and bars part the cells. */
const inPlainLetters: Reading = character => character.normalize("NFKC").replace(/[\s|]/g, "");
const withoutSigns: Reading = character =>
  character.normalize("NFKC").replace(/[^\p{L}\p{N}]/gu, "");

/** Every place of the words, each with its stretches of the lines that it runs over. */
export function placesOf<Line extends Written>(
  lines: readonly Line[],
  words: string,
): Stretch<Line>[][] {
  const exact = placesReadAs(asItReads, lines, words);
  if (exact.length) return exact;
  const plain = withoutLooks(words.replace(/⟦[^⟧]*⟧/g, ""));
  const found = placesReadAs(inPlainLetters, lines, plain);
  if (found.length) return found;
  return placesReadAs(withoutSigns, lines, plain).filter(stretches =>
    hasSigns(
      stretches.map(({ line, from, to }) => line.text.normalize().slice(from, to)).join(""),
      plain,
    ),
  );
}

/** Whether a text has the signs of the words. Fonts of signs keep them under codes of their own. */
function hasSigns(text: string, words: string): boolean {
  // A page has a bar for the slash of a fraction, and no brackets around its parts.
  const [own, wanted] = [text, words].map(one => [
    ...one.normalize("NFKC").replace(/[\p{L}\p{N}\s|/()]/gu, ""),
  ]) as [string[], string[]];
  const isAlike = (sign: string, i: number) => sign === wanted[i] || /\p{Co}/u.test(sign);
  return own.length === wanted.length && own.every(isAlike);
}

function placesReadAs<Line extends Written>(
  read: Reading,
  lines: readonly Line[],
  words: string,
): Stretch<Line>[][] {
  let page = "";
  /** Of each character of `page`. */
  const places: Stretch<Line>[] = [];
  const add = (text: string, place: Stretch<Line>) => {
    if (text === " " && page.endsWith(" ")) return;
    page += text;
    for (let unit = 0; unit < text.length; unit++) places.push(place);
  };
  for (const line of lines) {
    let from = 0;
    for (const character of line.text.normalize()) {
      const to = from + character.length;
      add(read(character), { line, from, to });
      from = to;
    }
    add(read(" "), { line, from, to: from });
  }
  const wanted = Array.from(words.normalize().trim(), read).join("").replace(/ +/g, " ");
  const found: Stretch<Line>[][] = [];
  for (
    let at = page.indexOf(wanted);
    wanted && at >= 0;
    at = page.indexOf(wanted, at + wanted.length)
  )
    found.push(stretchesOf(places.slice(at, at + wanted.length)));
  return found;
}

function stretchesOf<Line extends Written>(places: readonly Stretch<Line>[]): Stretch<Line>[] {
  const byLine = Map.groupBy(
    places.filter(({ from, to }) => to > from),
    ({ line }) => line,
  );
  // Of the lines between, all belongs to it.
  return Array.from(byLine, ([line, own], index) => ({
    line,
    from: index ? 0 : (own[0]?.from ?? 0),
    to: index < byLine.size - 1 ? line.text.normalize().length : (own.at(-1)?.to ?? 0),
  }));
}

/**
 * The new texts of the lines with other words in all these places. Nothing when the words cannot be parted like the
 * lines: raised and lowered letters have lines of their own.
 */
export function textsWith<Line extends Written>(
  places: readonly Stretch<Line>[][],
  words: string,
): Map<Line, string> | undefined {
  const texts = new Map<Line, string>();
  const parts = piecesByHeight(words).map(({ text }) => text.trim());
  // From the end, so that what stands before keeps its place.
  for (const stretches of places.toReversed()) {
    const own = stretches.length === 1 ? [words] : parts;
    if (own.length !== stretches.length) return undefined;
    for (const [index, { line, from, to }] of stretches.entries()) {
      const text = texts.get(line) ?? line.text.normalize();
      texts.set(line, text.slice(0, from) + own[index] + text.slice(to));
    }
  }
  return texts;
}
