/** The letters of a page, and the pieces of writing that they make. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { withTextPage } from "../engine/documents.ts";
import { engine, withMemory } from "../engine/pdfium.ts";
import { joined } from "../geometry.ts";
import { isPointIn, partsOfTexts } from "./sight.ts";
import { letterReaders } from "./signs.ts";

export interface Character {
  readonly text: string;
  /** As the page is read; y goes up. */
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
  /** The engine sees a gap between the words before it, where the file has no blank. */
  readonly isAfterGap: boolean;
  isBeforeBlank: boolean;
  /** It stands for something that is no text, and makes no column. */
  readonly isSign?: boolean | undefined;
  readonly isStruck?: boolean;
}

/** Letters that follow each other closely on one line. */
export interface Piece {
  readonly characters: Character[];
  box: PdfRect;
  readonly first: Character;
  last: Character;
}

type Point = readonly [x: number, y: number];

/** By quarter turns, clockwise: the cosine and the sine of the angle. */
const turns = [
  [1, 0],
  [0, -1],
  [-1, 0],
  [0, 1],
] as const;

const turnBy = (quarters: number) => turns[quarters % 4] ?? turns[0];

/** From a place on a page to the place that it has once the page is turned. */
export function placeAfter(quarters: number): (x: number, y: number) => Point {
  const [cos, sin] = turnBy(quarters);
  return (x, y) => [x * cos - y * sin, x * sin + y * cos];
}

export const heightOf = (box: PdfRect): number => box[3] - box[1];

/** Those that show in an area of the page, as they stand once it is turned. */
export function charactersOf(page: number, quarters: number, area: PdfRect): Promise<Character[]> {
  const partOf = partsOfTexts(page, area);
  return withTextPage(page, textPage =>
    withMemory(boxAndOrigin, room => readCharacters(textPage, room, turnBy(quarters), partOf)),
  );
}

/** Four floats, then two doubles. */
const boxAndOrigin = 32;
const isBlank = (code: number) =>
  code <= 32 || (code > 126 && /[\s\p{Cc}]/u.test(String.fromCodePoint(code)));

/** A long file has millions of letters: nothing is made here for one of them that it does not keep. */
function readCharacters(
  textPage: number,
  room: number,
  [cos, sin]: Point,
  partOf: (textObject: number) => PdfRect | undefined,
): Character[] {
  const calls = engine.pdfium.wasmExports;
  const readerOf = letterReaders();
  const characters: Character[] = [];
  let [source, read, part] = [0, readerOf(0), partOf(0)];
  let [clockwise, dx, dy] = [0, cos, sin];
  let angle = degreesOf(dx, dy);
  let [isAfterBlank, isAfterGap] = [false, false];
  let half = "";
  const count = engine.FPDFText_CountChars(textPage);
  for (let index = 0; index < count; index++) {
    // A damaged font gives letters that there are not; the largest come as negative numbers.
    const found = Math.min(calls.FPDFText_GetUnicode(textPage, index) >>> 0, 0x10ffff);
    // The engine marks a hyphen at the end of a line with this code.
    const code = found === 2 ? hyphen : found;
    if (isBlank(code)) {
      if (calls.FPDFText_IsGenerated(textPage, index)) {
        isAfterGap = true;
        continue;
      }
      isAfterBlank = true;
      const last = characters.at(-1);
      if (last) last.isBeforeBlank = true;
      continue;
    }
    // The letters of formulas come in halves.
    if (code >= 0xd800 && code < 0xdc00) {
      half = String.fromCharCode(code);
      continue;
    }
    const letter = half + String.fromCodePoint(code);
    half = "";
    const textObject = calls.FPDFText_GetTextObject(textPage, index);
    if (textObject !== source)
      [source, read, part] = [textObject, readerOf(textObject), partOf(textObject)];
    const turned = calls.FPDFText_GetCharAngle(textPage, index);
    if (turned !== clockwise) {
      clockwise = turned;
      dx = Math.cos(turned) * cos + Math.sin(turned) * sin;
      dy = Math.cos(turned) * sin - Math.sin(turned) * cos;
      angle = degreesOf(dx, dy);
    }

    const hasBox = calls.FPDFText_GetLooseCharBox(textPage, index, room);
    const hasOrigin = calls.FPDFText_GetCharOrigin(textPage, index, room + 16, room + 24);
    const { HEAPF32, HEAPF64 } = engine.pdfium;
    const left = (hasBox && HEAPF32[room / 4]) || 0;
    const top = (hasBox && HEAPF32[room / 4 + 1]) || 0;
    const right = (hasBox && HEAPF32[room / 4 + 2]) || 0;
    const bottom = (hasBox && HEAPF32[room / 4 + 3]) || 0;
    const isShown = part && isPointIn((left + right) / 2, (top + bottom) / 2, part);
    if (hasBox && !isShown) continue;
    const x = (hasOrigin && HEAPF64[room / 8 + 2]) || left;
    const y = (hasOrigin && HEAPF64[room / 8 + 3]) || Math.min(top, bottom);
    const x0 = left * cos - bottom * sin;
    const y0 = left * sin + bottom * cos;
    const x1 = right * cos - top * sin;
    const y1 = right * sin + top * cos;
    const box: PdfRect = [Math.min(x0, x1), Math.min(y0, y1), Math.max(x0, x1), Math.max(y0, y1)];
    characters.push({
      text: read(letter.length > 1 && mathLetter.test(letter) ? letter.normalize("NFKC") : letter),
      index: characters.length,
      box,
      start: (dx < 0 ? box[2] : box[0]) * dx + (dy < 0 ? box[3] : box[1]) * dy,
      end: (dx < 0 ? box[0] : box[2]) * dx + (dy < 0 ? box[1] : box[3]) * dy,
      baseline: (x * sin + y * cos) * dx - (x * cos - y * sin) * dy,
      angle,
      source,
      isAfterBlank,
      isAfterGap,
      isBeforeBlank: false,
    });
    isAfterBlank = false;
    isAfterGap = false;
  }
  return characters;
}

const degreesOf = (dx: number, dy: number) => Math.round((Math.atan2(dy, dx) * 180) / Math.PI);

const hyphen = 0x2d;
/** Slanted and bold ones have codes of their own. */
const mathLetter = /[\u{1d400}-\u{1d7ff}]/u;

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
      piece.box = joined(piece.box, character.box);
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
    right.start - left.end > 0.12 * sizeOf(right) &&
    !isFormula(left, right)
  );
}

/** Formulas are drawn letter by letter too. Cells stand on one line, and hold more than a sign. */
const isFormula = (left: Character, right: Character) =>
  /[\p{Sm}/]/u.test(left.text + right.text) ||
  Math.abs(left.baseline - right.baseline) > 0.1 * sizeOf(right);

/** Whether two letters stand on one line, raised and lowered ones too. Some fonts claim to be very high. */
export function isOnLine(a: Character, b: Character): boolean {
  const [one, other] = [sizeOf(a), sizeOf(b)];
  const size = Math.min(Math.max(one, other), 1.6 * Math.min(one, other));
  return a.angle === b.angle && Math.abs(a.baseline - b.baseline) < 0.4 * size;
}

function goesOn({ first, last }: Piece, next: Character): boolean {
  const gap = (next.start - last.end) / Math.max(sizeOf(first), sizeOf(next));
  // Blanks are wide in code, and in lines that fill their column.
  const widest = next.source === last.source && next.isAfterBlank ? 1 : 0.55;
  // The letter of a list may be smaller than its text.
  const isLevel = isOnLine(first, next) || isOnLine(last, next);
  return isLevel && gap > -0.5 && gap < widest && !isApart(last, next);
}
