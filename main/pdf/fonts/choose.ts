/** Which programme draws an edit's text, and how it gets into the document. */

import type { PdfTextEdit } from "../../../bridge/records/pdf.ts";
import { Failure } from "../../common/failures.ts";
import { bytesOf, type PdfFile } from "../engine/pdf-file.ts";
import { bytesAt, engine, readNumbers, readText, withMemory } from "../engine/pdfium.ts";
import { rewriteCffCharset } from "./cff.ts";
import { coversText } from "./coverage.ts";
import {
  editFontFor,
  faceFromIndex,
  fallbackFontFor,
  type StyleKey,
  styleKey,
} from "./installed.ts";
import { likeness } from "./likeness.ts";
import { isTrueType } from "./sfnt.ts";
import { subsetFont } from "./subset.ts";

export type FontWish = Pick<PdfTextEdit, "newFont" | "newBold" | "newItalic">;

const FPDF_FONT_TYPE1 = 1;
const FPDF_FONT_TRUETYPE = 2;
const styleWords = /bolditalic|bold|italic|oblique/gi;

/** The programme to embed: of the chosen family, else as near as can be to the page's own font, else any that will do. */
export async function fontForEdit(
  source: number | undefined,
  { newFont, newBold, newItalic }: FontWish,
  lines: string,
): Promise<Buffer> {
  const text = lines.replaceAll("\n", "");
  const style = styleKey(newBold, newItalic);
  const chosen = newFont && editFontFor(text, newFont, style);
  if (chosen) return subsetFont(chosen, text);
  const kindred = source && !newFont && (await kindredFont(source, style, text));
  if (kindred) return kindred;
  const alike = source && !newFont && (await familyLike(source, style, text));
  if (alike) return subsetFont(alike, text);

  const fallback = await fallbackFontFor(text);
  if (!fallback)
    throw new Failure("NO_FONT", "the replacement contains characters no available font can draw");
  const subset = await subsetFont(fallback, text);
  try {
    return rewriteCffCharset(subset);
  } catch {
    throw new Error("the fallback font for this text could not be embedded");
  }
}

/** What the file calls a font, and its family. */
function namesOf(font: number): [name: string, family: string] {
  const nameBy = (call: typeof engine.FPDFFont_GetFamilyName) =>
    readText("utf8", (buffer, length) => call(font, buffer, length));
  const name = nameBy(engine.FPDFFont_GetBaseFontName).replace(/^[A-Z]{6}\+/, "");
  return [name, nameBy(engine.FPDFFont_GetFamilyName)];
}

/** What has more scripts than the edit family that it looks like. */
const widerFamilies = { times: "DejaVu Serif", courier: "DejaVu Sans Mono", arial: "DejaVu Sans" };

/** The family that looks most like a font which is not to be had. */
async function familyLike(
  font: number,
  style: StyleKey,
  text: string,
): Promise<Buffer | undefined> {
  const { family, isBold, isItalic } = likeness(
    namesOf(font).join(" "),
    engine.FPDFFont_GetFlags(font),
  );
  const look = styleKey(isBold || style.includes("bold"), isItalic || style.includes("italic"));
  const edited = editFontFor(text, family, look);
  if (edited) return edited;
  const wider = widerFamilies[family];
  const face = await faceFromIndex(`${wider}-${look}`, wider, text);
  return face && coversText(face, text) ? face : undefined;
}

async function kindredFont(source: number, style: StyleKey, text: string) {
  const [name, family] = namesOf(source);
  const isNamed = name !== "" || family !== "";
  const usable = async (face: Buffer | undefined, isCut = false) => {
    if (!face || !coversText(face, text)) return undefined;
    try {
      return rewriteCffCharset(isCut ? face : await subsetFont(face, text));
    } catch {
      return undefined;
    }
  };
  const wantsStyle = isNamed && style !== "regular";
  return (
    (await usable(wantsStyle ? await styledFace(name, family, style, text) : undefined)) ??
    (await usable(embeddedProgramme(source), true)) ??
    (await usable(isNamed ? await faceFromIndex(name, family, text) : undefined))
  );
}

/** The bold or italic face of a font; none when its family has only the plain one. */
async function styledFace(name: string, family: string, style: StyleKey, text: string) {
  const styled = await faceFromIndex(`${name}-${style}`, family, text);
  const plain = await faceFromIndex(name, family, text);
  const words = name.toLowerCase().replace("oblique", "italic");
  const isStyledAlready = (style.match(/bold|italic/g) ?? []).every(word => words.includes(word));
  if (isStyledAlready || !styled || !plain?.equals(styled)) return styled;
  const other = await faceFromIndex(`${name.replace(styleWords, "")}-${style}`, family, text);
  return other?.equals(plain) ? undefined : other;
}

function embeddedProgramme(font: number): Buffer | undefined {
  if (engine.FPDFFont_GetIsEmbedded(font) !== 1) return undefined;
  const read = (buffer: number, room: number) =>
    readNumbers<[number]>("unsigned", 1, at =>
      engine.FPDFFont_GetFontData(font, buffer, room, at(0)),
    );
  const [length = 0] = read(0, 0) ?? [];
  if (!length) return undefined;
  return withMemory(length, buffer => read(buffer, length) && bytesAt(buffer, length));
}

/** The fonts that one pass through a document embeds. */
export class EditFonts {
  #open: number[] = [];
  #hasOpenType = false;

  /** The handle of a font that can draw the text. */
  async load(document: number, source: number | undefined, wish: FontWish, text: string) {
    return this.#loadEditFont(document, await fontForEdit(source, wish, text));
  }

  #loadEditFont(document: number, programme: Buffer): number {
    const type = isTrueType(programme) ? FPDF_FONT_TRUETYPE : FPDF_FONT_TYPE1;
    const font = withMemory(programme, address =>
      engine.FPDFText_LoadFont(document, address, programme.length, type, true),
    );
    if (!font) throw new Error("FPDFText_LoadFont failed");
    this.#open.push(font);
    this.#hasOpenType ||= type !== FPDF_FONT_TRUETYPE;
    return font;
  }

  /** Gives the handles back; the text objects made with them keep their fonts. */
  close(): void {
    for (const font of this.#open.splice(0)) engine.FPDFFont_Close(font);
  }

  /** The saved file, put right where the engine has embedded an OpenType font as something else. */
  async mend(saved: PdfFile): Promise<PdfFile> {
    if (!this.#hasOpenType) return saved;
    const { fixOpenTypeFontFiles } = await import("./font-files.ts");
    return fixOpenTypeFontFiles(bytesOf(saved));
  }
}
