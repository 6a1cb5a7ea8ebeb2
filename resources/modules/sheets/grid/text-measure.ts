import type { Book, Style } from "../workbook/model.ts";

export const PIXELS_PER_POINT = 4 / 3;
export const LINE_HEIGHT = 1.22;
/** Between a cell's edge and its text. */
export const PADDING = 2;

type Font = Pick<Style, "fontFamily" | "fontSize"> & Partial<Pick<Style, "bold" | "italic">>;

const MOST_WIDTHS = 10_000;

/** What measures texts, by their font. Each has a canvas of its own, since one is slow to change its font. */
const rulers = new Map<string, (text: string) => number>();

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

function newRuler(font: string): (text: string) => number {
  const context = new OffscreenCanvas(1, 1).getContext("2d") as OffscreenCanvasRenderingContext2D;
  context.font = font;
  // The remarks in a list say the same words over and over.
  const widths = new Map<string, number>();
  return text => {
    if (widths.size > MOST_WIDTHS) widths.clear();
    return widths.getOrInsertComputed(text, () => context.measureText(text).width);
  };
}

const rulerFor = (style: Font) => rulers.getOrInsertComputed(fontOf(style), newRuler);

export const textWidth = (text: string, style: Font): number => rulerFor(style)(text);

/** The width of a digit in the workbook's default font. */
export function exactDigitWidth({ file }: Book): number {
  const { fontSize, fontFamily } = file.styles[0] ?? {};
  return textWidth("0", { fontSize, fontFamily: file.normalFontName ?? fontFamily });
}

export function lineCount(text: string, style: Font, width: number): number {
  const widthOf = rulerFor(style);
  let lines = 0;
  for (const paragraph of text.split("\n")) {
    let used = 0;
    lines++;
    for (const word of paragraph.split(/(?<=[ -])/)) {
      const needed = widthOf(word.trimEnd());
      if (used > 0 && used + needed > width) [lines, used] = [lines + 1, 0];
      lines += Math.floor(needed / width);
      used = used + widthOf(word) - width * Math.floor(needed / width);
    }
  }
  return lines;
}

/** Text is measured before it is drawn, so its fonts have to be there first. */
export async function loadFonts(): Promise<void> {
  const faces = ["", "bold", "italic", "italic bold"];
  await Promise.allSettled(faces.map(face => document.fonts.load(`${face} 11pt Carlito`)));
}
