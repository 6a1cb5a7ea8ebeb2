/** Raised and lowered letters. */
import { raisedText } from "../../common/told/raised.ts";
import { type Character, sizeOf } from "./characters.ts";

/** Longer small print is a text of its own. */
const mostLetters = 20;
/** What can have a power, an index or the number of a note. A tall bracket can stand around lines of usual letters. */
const base = /[\p{L}\p{N}\p{Pe}\p{Po}]/u;
/** Smaller than their text in many lists. */
const bullet = /[•●○■□▪▫◆◦‣⁃∙➢✓]/u;
/** Letters drawn late stand between others in a file. */
const farthest = 3;

/** Letters in the order of their file, with raised and lowered ones written as such: 10⁵, and not 105. */
export function withHeights(characters: readonly Character[]): Character[] {
  let end = 0;
  return runsOf(characters).flatMap(run => {
    const start = end;
    end += run.length;
    if (run.length > mostLetters || (run.length === 1 && bullet.test(run[0]?.text ?? "")))
      return run;
    const before = characters.slice(Math.max(0, start - farthest), start).reverse();
    const height = heightBeside(run, [...before, ...characters.slice(end, end + farthest)]);
    return height ? raised(run, height) : run;
  });
}

/** Neighbours of one size on one line. */
function runsOf(characters: readonly Character[]): Character[][] {
  const runs: Character[][] = [];
  for (const character of characters) {
    const run = runs.at(-1);
    const last = run?.at(-1);
    const size = sizeOf(character);
    const goesOn =
      last &&
      last.angle === character.angle &&
      Math.abs(last.baseline - character.baseline) < 0.04 * size &&
      Math.abs(sizeOf(last) - size) < 0.15 * size &&
      Math.abs(character.start - last.end) < 0.5 * size;
    if (goesOn) run?.push(character);
    else runs.push([character]);
  }
  return runs;
}

function heightBeside(run: readonly Character[], others: readonly Character[]) {
  const [first, last] = [run[0], run.at(-1)] as [Character, Character];
  for (const other of others) {
    const size = sizeOf(other);
    const gap = Math.min(Math.abs(first.start - other.end), Math.abs(other.start - last.end));
    const rise = (first.baseline - other.baseline) / size;
    if (other.angle !== first.angle || sizeOf(first) > 0.85 * size || gap > 0.3 * size) continue;
    if (!base.test(other.text) || sizeOf(first) < 0.4 * size) continue;
    if (rise > 0.15 && rise < 0.6) return "superscript";
    if (rise < -0.04 && rise > -0.5) return "subscript";
  }
  return undefined;
}

/** All of it stands in the place of its first letter. */
function raised(run: readonly Character[], height: "superscript" | "subscript"): Character[] {
  const text = raisedText(run.map(letter => letter.text).join(""), height);
  return run.map((letter, place) => ({ ...letter, text: place ? "" : text }));
}
