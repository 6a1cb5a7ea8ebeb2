/**
 * Letters that a font lacks come from another one, drawn into gaps that the rest of the line leaves for them. The
 * library reads a narrow gap as a blank, and tells neither its place nor its width: the page's drawing does.
 */
import type { TextContent, TextItem } from "pdfjs-dist/types/src/display/api.d.ts";
import type { PdfPoint } from "../../../../bridge/records/pdf.ts";
import { pointOn, seenFrom, type TextLine } from "./lines.ts";

/** One text that is drawn: its glyphs, in thousandths of the size, and how far each gap between them leads back. */
export type DrawnText = readonly ({ readonly unicode: string; readonly width: number } | number)[];

interface Stretch {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

/** In thousandths of the size. Kerning moves letters by less. */
const narrowestGap = 100;

/** Whether some text stands within another one, on the same baseline. */
export function hasFilledGaps(lines: readonly TextLine[]): boolean {
  const seen = lines.map(({ angle, size, width, origin }) => {
    const [start, level] = seenFrom({ origin: [0, 0], angle, size }, origin);
    return { angle, size, level, start, end: start + width };
  });
  return seen.some(outer =>
    seen.some(
      inner =>
        inner.angle === outer.angle &&
        Math.abs(inner.level - outer.level) < 0.02 * outer.size &&
        inner.start > outer.start &&
        inner.end < outer.end,
    ),
  );
}

const lettersOf = (text: string) => text.normalize("NFKC").replace(/\s/g, "");

/** The same text word by word, each in its place. What is not drawn as it reads stays as it was. */
export function withGaps(content: TextContent, drawn: readonly DrawnText[]): TextContent {
  const glyphs = inkedGlyphs(drawn);
  let next = 0;
  const items = content.items.flatMap(item => {
    const wanted = "str" in item ? lettersOf(item.str) : "";
    const own: Stretch[] = [];
    for (let count = 0; count < wanted.length && next < glyphs.length; next++) {
      const glyph = glyphs[next] as Stretch;
      own.push(glyph);
      count += glyph.text.length;
    }
    const isSame = wanted !== "" && own.map(({ text }) => text).join("") === wanted;
    return isSame ? placed(item as TextItem, wordsOf(own)) : item;
  });
  return { ...content, items };
}

/** All on one axis: what the library reads as one text follows upon itself, however often it is drawn anew. */
function inkedGlyphs(drawn: readonly DrawnText[]): Stretch[] {
  const glyphs: Stretch[] = [];
  let at = 0;
  for (const glyph of drawn.flat()) {
    const start = at;
    at += typeof glyph === "number" ? -glyph : glyph.width;
    const text = typeof glyph === "number" ? "" : lettersOf(glyph.unicode);
    if (text) glyphs.push({ text, start, end: at });
  }
  return glyphs;
}

function wordsOf(glyphs: readonly Stretch[]): Stretch[] {
  const words: Stretch[] = [];
  for (const { text, start, end } of glyphs) {
    const last = words.at(-1);
    if (last && start - last.end < narrowestGap)
      words[words.length - 1] = { text: last.text + text, start: last.start, end };
    else words.push({ text, start, end });
  }
  return words;
}

function placed(item: TextItem, words: readonly Stretch[]): TextItem[] {
  const [first, last] = [words[0], words.at(-1)] as [Stretch, Stretch];
  const scale = item.width / (last.end - first.start);
  const [a, b, c, d, x, y] = item.transform;
  const line = { origin: [x, y] as PdfPoint, angle: (Math.atan2(b, a) * 180) / Math.PI, size: 1 };
  return words.map(({ text, start, end }) => ({
    ...item,
    str: text,
    width: (end - start) * scale,
    transform: [a, b, c, d, ...pointOn(line, (start - first.start) * scale, 0)],
  }));
}
