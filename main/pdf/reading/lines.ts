/** Pieces of writing put together: to lines, and to the text of a cell. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { boundsOf } from "../geometry.ts";
import { type Character, heightOf, isOnLine, type Piece, sizeOf } from "./characters.ts";

/** Pieces on one line, from the left. */
export interface Stretch {
  readonly pieces: readonly Piece[];
  readonly box: PdfRect;
  readonly text: string;
}

export function stretchOf(pieces: readonly Piece[]): Stretch {
  const ordered = pieces.toSorted((a, b) => a.first.start - b.first.start);
  return {
    pieces: ordered,
    box: boundsOf(ordered.flatMap(({ box }) => box)),
    text: textOf(ordered.flatMap(({ characters }) => characters)),
  };
}

/** From the left, with each accent behind its letter. What a font lacks is drawn after all others, into the gaps for it. */
function inOrder(characters: readonly Character[]): readonly Character[] {
  if (characters.every(({ start }, i) => start >= (characters[i - 1]?.start ?? start)))
    return characters;
  const letters: Character[][] = [];
  for (const character of characters)
    if (/^\p{M}/u.test(character.text) && letters.length) letters.at(-1)?.push(character);
    else letters.push([character]);
  return letters.toSorted(([a], [b]) => (a?.start ?? 0) - (b?.start ?? 0)).flat();
}

/** What is struck out stands between tildes. */
function textOf(characters: readonly Character[]): string {
  const ordered = inOrder(characters);
  const text = ordered.reduce((text, letter, index) => {
    const previous = ordered[index - 1];
    const edge = !previous?.isStruck === !letter.isStruck ? "" : "~~";
    if (!previous) return edge + letter.text;
    const isNext = letter.index === previous.index + 1;
    // A letter of another font may reach into the blank behind it.
    const narrowest = !isNext ? 0.045 : letter.isAfterGap ? 0.07 : 0.13;
    const size = letter.isAfterGap ? Math.max(sizeOf(previous), sizeOf(letter)) : sizeOf(letter);
    const isBlank =
      (isNext && letter.isAfterBlank) || letter.start - previous.end > narrowest * size;
    const blank = isBlank ? " " : "";
    return text + (letter.isStruck ? blank + edge : edge + blank) + letter.text;
  }, "");
  // A mark may have been a letter of its own.
  return (ordered.at(-1)?.isStruck ? `${text}~~` : text).normalize();
}

/** The lines that pieces make, from the top. */
export function linesIn(pieces: readonly Piece[]): Stretch[] {
  const lines: Piece[][] = [];
  for (const piece of pieces) {
    const line = lines.find(([first]) => first && isOnLine(first.first, piece.first));
    if (line) line.push(piece);
    else lines.push([piece]);
  }
  return lines
    .toSorted(([a], [b]) => (b?.first.baseline ?? 0) - (a?.first.baseline ?? 0))
    .map(stretchOf);
}

/** The text between two edges. A line that ended for want of room goes on in the next. */
export function textWithin(pieces: readonly Piece[], left: number, right: number): string {
  const stretches = linesIn(pieces);
  return stretches.reduce((text, stretch, index) => {
    const previous = stretches[index - 1];
    const isNew =
      previous && !stretch.pieces[0]?.first.angle && hasRoom(previous, stretch, left, right);
    return `${text}${previous ? (isNew ? "\n" : " ") : ""}${stretch.text}`;
  }, "");
}

/** Whether the next line begins by intent: its first word would still have stood on this one. */
function hasRoom(line: Stretch, next: Stretch, left: number, right: number): boolean {
  const widthOf = ({ box }: Stretch) => box[2] - box[0];
  const margin = Math.max(0, Math.min(line.box[0] - left, right - line.box[2]));
  const { text } = next;
  const word = (widthOf(next) * (text.indexOf(" ") + 1 || text.length + 1)) / text.length;
  return widthOf(line) + word < right - left - 2 * margin - 0.5 * heightOf(line.box);
}
