/** The letters of a page, and the pieces of writing that they make. */
import type { PdfRect } from "../../../../bridge/records/pdf.ts";
import { withTextPage } from "../../../../main/pdf/engine/documents.ts";
import { engine, readNumbers } from "../../../../main/pdf/engine/pdfium.ts";
import { boundsOf } from "../../../../main/pdf/geometry.ts";

export interface Character {
  readonly text: string;
  /** As the page is shown; y goes up. */
  readonly box: PdfRect;
  /** Where it begins and ends along its line, and where the line runs. */
  readonly start: number;
  readonly end: number;
  readonly baseline: number;
  /** In degrees; upright writing has 0. */
  readonly angle: number;
  /** Its place among the letters of the page. */
  readonly index: number;
  /** The text object that draws it. */
  readonly source: number;
  /** The file has a blank before it, or behind it. */
  readonly isAfterBlank: boolean;
  isBeforeBlank: boolean;
}

/** Letters that follow each other closely on one line. */
export interface Piece {
  readonly characters: Character[];
  box: PdfRect;
  readonly first: Character;
  last: Character;
}

type Point = readonly [x: number, y: number];

/** How a page is turned when it is shown, by its quarter turns. */
const turns: readonly ((x: number, y: number) => Point)[] = [
  (x, y) => [x, y],
  (x, y) => [y, -x],
  (x, y) => [-x, -y],
  (x, y) => [-y, x],
];

export function turnOf(page: number): (x: number, y: number) => Point {
  return turns[engine.FPDFPage_GetRotation(page)] ?? ((x, y) => [x, y]);
}

export function heightOf([, bottom, , top]: PdfRect): number {
  return top - bottom;
}

/** The same number as `charactersOf` finds, for much less work. */
export function countCharacters(page: number): Promise<number> {
  return withTextPage(page, textPage => {
    let count = 0;
    for (let index = 0; index < engine.FPDFText_CountChars(textPage); index++)
      if (!isBlank(letterAt(textPage, index))) count++;
    return count;
  });
}

function letterAt(textPage: number, index: number): string {
  const code = engine.FPDFText_GetUnicode(textPage, index);
  // The engine marks a hyphen at the end of a line with this code.
  // A damaged font gives letters that there are not; the largest come as negative numbers.
  return code === 2 ? "-" : String.fromCodePoint(Math.min(code >>> 0, 0x10ffff));
}

const isBlank = (text: string) => /[\s\p{Cc}]/u.test(text);

export function charactersOf(page: number): Promise<Character[]> {
  const turn = turnOf(page);
  return withTextPage(page, textPage => {
    const characters: Character[] = [];
    let isAfterBlank = false;
    for (let index = 0; index < engine.FPDFText_CountChars(textPage); index++) {
      const text = letterAt(textPage, index);
      if (isBlank(text)) {
        // The engine makes blanks of its own where it sees a gap.
        if (engine.FPDFText_IsGenerated(textPage, index)) continue;
        isAfterBlank = true;
        const last = characters.at(-1);
        if (last) last.isBeforeBlank = true;
        continue;
      }
      const [x0, y0, x1, y1] = readNumbers<PdfRect>("float", 4, at =>
        engine.FPDFText_GetLooseCharBox(textPage, index, at(0)),
      ) ?? [0, 0, 0, 0];
      const [x = x0, y = Math.min(y0, y1)] =
        readNumbers<[number, number]>("double", 2, at =>
          engine.FPDFText_GetCharOrigin(textPage, index, at(0), at(1)),
        ) ?? [];
      const clockwise = engine.FPDFText_GetCharAngle(textPage, index);
      const [dx, dy] = turn(Math.cos(clockwise), -Math.sin(clockwise));
      const along = ([x, y]: Point) => x * dx + y * dy;
      const corners = [turn(x0, y0), turn(x1, y0), turn(x1, y1), turn(x0, y1)];
      const [originX, originY] = turn(x, y);
      characters.push({
        text,
        index: characters.length,
        box: boundsOf(corners.flat()),
        start: Math.min(...corners.map(along)),
        end: Math.max(...corners.map(along)),
        baseline: originY * dx - originX * dy,
        angle: Math.round((Math.atan2(dy, dx) * 180) / Math.PI),
        source: engine.FPDFText_GetTextObject(textPage, index),
        isAfterBlank,
        isBeforeBlank: false,
      });
      isAfterBlank = false;
    }
    return characters;
  });
}

/** In the order of the file. `isParted` says whether a border runs between two letters. */
export function piecesOf(
  characters: readonly Character[],
  isParted: (a: Character, b: Character) => boolean,
): Piece[] {
  const pieces: Piece[] = [];
  for (const character of characters) {
    const piece = pieces.at(-1);
    if (piece && goesOn(piece, character) && !isParted(piece.last, character)) {
      piece.characters.push(character);
      piece.box = boundsOf([...piece.box, ...character.box]);
      piece.last = character;
    } else {
      pieces.push({
        characters: [character],
        box: character.box,
        first: character,
        last: character,
      });
    }
  }
  return pieces;
}

/** The height of a letter; a letter that lies on its side is measured across its line. */
export function sizeOf({ box, angle }: Character): number {
  return angle % 180 ? box[2] - box[0] : heightOf(box);
}

/** Whether two letters on a line stand in two cells that nearly touch: these are drawn one by one, without a blank. */
export function isApart(left: Character, right: Character): boolean {
  return (
    left.source !== right.source &&
    !left.isBeforeBlank &&
    !right.isAfterBlank &&
    right.start - left.end > 0.12 * sizeOf(right)
  );
}

/** Whether two letters stand on one line, raised and lowered ones too. Some fonts claim to be very high. */
export function isOnLine(a: Character, b: Character): boolean {
  const [small = 0, large = 0] = [sizeOf(a), sizeOf(b)].sort((one, other) => one - other);
  const size = Math.min(large, 1.6 * small);
  return a.angle === b.angle && Math.abs(a.baseline - b.baseline) < 0.4 * size;
}

function goesOn({ first, last }: Piece, next: Character): boolean {
  const gap = (next.start - last.end) / Math.max(sizeOf(first), sizeOf(next));
  // Blanks are wide in code, and in lines that fill their column.
  const widest = next.source === last.source && next.isAfterBlank ? 1 : 0.55;
  return isOnLine(first, next) && gap > -0.5 && gap < widest && !isApart(last, next);
}
