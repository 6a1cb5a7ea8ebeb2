import type { Book, Style } from "../workbook/model.ts";

export const PIXELS_PER_POINT = 4 / 3;
export const LINE_HEIGHT = 1.22;
/** Between a cell's edge and its text. */
export const PADDING = 2;

type Font = Pick<Style, "fontFamily" | "fontSize"> & Partial<Pick<Style, "bold" | "italic">>;

const context = new OffscreenCanvas(1, 1).getContext("2d") as OffscreenCanvasRenderingContext2D;
let currentStyle: Font = {};
let currentFont = "";
/** Of texts in the current font: the remarks in a list say the same words over and over. */
const widths = new Map<string, number>();
const MOST_WIDTHS = 10_000;

/** Carlito comes with the page, and is as wide as Calibri. */
export const familyOf = (name = "Calibri") =>
  `"${name.replace(/["\\]/g, "")}", Carlito, sans-serif`;

export function fontOf(
  { bold, italic, fontSize = 11, fontFamily }: Font,
  lineHeight = LINE_HEIGHT,
): string {
  return `${italic ? "italic " : ""}${bold ? "bold " : ""}${fontSize}pt/${lineHeight} ${familyOf(fontFamily)}`;
}

/** For a single line at the foot of a cell: lets it down in a low row, where the marks over capitals want the room. */
export function lineHeightIn(height: number, { fontSize = 11 }: Font): number {
  const ems = (height - 1) / (fontSize * PIXELS_PER_POINT);
  return Math.min(LINE_HEIGHT, Math.max(0.8, 2 * ems - 1.5));
}

export function textWidth(text: string, style: Font): number {
  const font = style === currentStyle ? currentFont : fontOf(style);
  currentStyle = style;
  if (font !== currentFont || widths.size > MOST_WIDTHS) widths.clear();
  if (font !== currentFont) context.font = currentFont = font;
  const width = widths.get(text) ?? context.measureText(text).width;
  widths.set(text, width);
  return width;
}

/** The width of a digit in the workbook's default font. */
export function exactDigitWidth({ file }: Book): number {
  const { fontSize, fontFamily } = file.styles[0] ?? {};
  return textWidth("0", { fontSize, fontFamily: file.normalFontName ?? fontFamily });
}

export function lineCount(text: string, style: Font, width: number): number {
  let lines = 0;
  for (const paragraph of text.split("\n")) {
    let used = 0;
    lines++;
    for (const word of paragraph.split(/(?<=[ -])/)) {
      const needed = textWidth(word.trimEnd(), style);
      if (used > 0 && used + needed > width) [lines, used] = [lines + 1, 0];
      lines += Math.floor(needed / width);
      used = used + textWidth(word, style) - width * Math.floor(needed / width);
    }
  }
  return lines;
}

/** Text is measured before it is drawn, so its fonts have to be there first. */
export async function loadFonts(): Promise<void> {
  const faces = ["", "bold", "italic", "italic bold"];
  await Promise.allSettled(faces.map(face => document.fonts.load(`${face} 11pt Carlito`)));
}
