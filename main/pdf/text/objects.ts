/** The text objects of an open page, and their characters. */
import type { PdfPoint, PdfRect } from "../../../bridge/records/pdf.ts";
import { Failure } from "../../common/failures.ts";
import {
  FPDF_PAGEOBJ_TEXT,
  listPageObjects,
  type PageObject,
  type Rgba,
  setMatrix,
} from "../engine/objects.ts";
import { engine, readNumbers, readText, withMemory } from "../engine/pdfium.ts";
import type { Matrix } from "../geometry.ts";

export interface PageTextObject extends PageObject {
  readonly text: string;
  readonly font: number;
}

/** With `near` only those that it accepts: reading one object's text walks the whole page. */
export function listTextObjects(
  page: number,
  textPage: number,
  near: (bounds: PdfRect) => boolean = () => true,
): PageTextObject[] {
  return listPageObjects(page)
    .filter(({ type, bounds }) => type === FPDF_PAGEOBJ_TEXT && near(bounds))
    .map(object => ({
      ...object,
      font: engine.FPDFTextObj_GetFont(object.obj),
      text: readText("utf16le", (buffer, length) =>
        engine.FPDFTextObj_GetText(object.obj, textPage, buffer, length),
      ),
    }))
    .map((object, index, all) => withoutBorrowedBlank(object, all[index + 1]));
}

/** The blank that begins an object is read as the end of the one before it too. Drawn anew, there would be two. */
function withoutBorrowedBlank(object: PageTextObject, next: PageTextObject | undefined) {
  const isBorrowed = /\S $/.test(object.text) && /^ +\S/.test(next?.text ?? "");
  return isBorrowed ? { ...object, text: object.text.slice(0, -1) } : object;
}

export interface PageCharacter {
  readonly obj: number;
  readonly font: number;
  readonly text: string;
  /** The engine has made it up for a gap. */
  readonly isGenerated: boolean;
  /** It shows, and the file does not say as which letter. */
  readonly isNameless: boolean;
  readonly origin: PdfPoint | undefined;
  readonly width: number | undefined;
}

/** To be read before the page is changed: its characters name objects that may be gone afterwards. */
export function listCharacters(textPage: number): PageCharacter[] {
  return Array.from({ length: engine.FPDFText_CountChars(textPage) }, (_, index) => {
    const obj = engine.FPDFText_GetTextObject(textPage, index);
    const code = engine.FPDFText_GetUnicode(textPage, index);
    const isGenerated = engine.FPDFText_IsGenerated(textPage, index) === 1;
    const box = readNumbers<PdfRect>("float", 4, at =>
      engine.FPDFText_GetLooseCharBox(textPage, index, at(0)),
    );
    return {
      obj,
      font: obj && engine.FPDFTextObj_GetFont(obj),
      text: String.fromCharCode(code),
      isGenerated,
      isNameless: !isGenerated && code < 32 && code !== hyphenAtEnd && hasInk(textPage, index),
      origin: readNumbers<PdfPoint>("double", 2, at =>
        engine.FPDFText_GetCharOrigin(textPage, index, at(0), at(1)),
      ),
      width: box && box[2] - box[0],
    };
  });
}

/** How the engine marks it. */
const hyphenAtEnd = 2;

function hasInk(textPage: number, index: number): boolean {
  const box = readNumbers<[left: number, right: number, bottom: number, top: number]>(
    "double",
    4,
    at => engine.FPDFText_GetCharBox(textPage, index, at(0), at(1), at(2), at(3)),
  );
  return box !== undefined && box[1] - box[0] > 0.01 && box[3] - box[2] > 0.01;
}

/** Fails when drawing these objects anew would lose a letter that nobody can name. */
export function requireNamed(
  objects: readonly PageTextObject[],
  characters: readonly PageCharacter[],
): void {
  const drawn = new Set(objects.map(({ obj }) => obj));
  if (characters.some(({ obj, isNameless }) => isNameless && drawn.has(obj)))
    throw new Failure("TEXT_NOT_LOCATED", "the file does not name all letters of this text");
}

export function setText(obj: number, text: string): boolean {
  const bytes = Buffer.from(`${text}\0`, "utf16le");
  return withMemory(bytes, address => engine.FPDFText_SetText(obj, address));
}

export interface NewText {
  readonly text: string;
  readonly font: number;
  readonly size: number;
  readonly matrix: Matrix;
  readonly colour: Rgba;
}

/** Makes objects that stand on no page yet: all of them, or none. */
export function createTextObjects(document: number, texts: readonly NewText[]): number[] {
  const made: number[] = [];
  for (const { text, font, size, matrix, colour } of texts) {
    const obj = engine.FPDFPageObj_CreateTextObj(document, font, size);
    made.push(obj);
    if (!setText(obj, text)) {
      for (const useless of made) engine.FPDFPageObj_Destroy(useless);
      throw new Error("FPDFText_SetText failed on rebuilt object");
    }
    setMatrix(obj, matrix);
    engine.FPDFPageObj_SetFillColor(obj, ...colour);
  }
  return made;
}
