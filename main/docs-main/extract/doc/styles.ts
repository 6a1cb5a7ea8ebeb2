/** What the styles of a document say of letters and paragraphs. */
import type { DocFile } from "./file.ts";

interface Style {
  /**
   * An index into the list of styles, or -1 where the style builds on none.
   */
  readonly base: number;
  readonly paragraph: Buffer;
  readonly letters: Buffer;
}

/** The formats of a style, after those that it builds on. */
export interface StyleFormats {
  readonly paragraph: readonly Buffer[];
  readonly letters: readonly Buffer[];
}

const NO_BASE = 0xfff;
const PARAGRAPH_STYLE = 1;
const greatestDepth = 12;

/**
 * The table is parsed once, and the returned function looks styles up in the result. An index
 * without a style gives two empty lists.
 */
export function readStyles(file: DocFile): (index: number) => StyleFormats {
  const styles = stylesIn(file.table("styles"));
  return index => {
    const chain: Style[] = [];
    // Each base goes in front of the styles built on it, so a style's own formats come last and
    // win in `propertiesOf`. The limit also ends chains in which styles name each other as base.
    for (
      let style = styles[index];
      style && chain.length < greatestDepth;
      style = styles[style.base]
    )
      chain.unshift(style);
    return {
      paragraph: chain.map(({ paragraph }) => paragraph),
      letters: chain.map(({ letters }) => letters),
    };
  };
}

/** The number of the font that holds where no style names one. */
export function usualFontOf(file: DocFile): number | undefined {
  const table = file.table("styles");
  return table.length >= 16 ? table.readUInt16LE(14) : undefined;
}

function stylesIn(table: Buffer): (Style | undefined)[] {
  if (table.length < 6) return [];
  const count = table.readUInt16LE(2);
  const headLength = table.readUInt16LE(4);
  let at = 2 + table.readUInt16LE(0);
  return Array.from({ length: count }, () => {
    const length = table.readUInt16LE(at);
    const style = table.subarray(at + 2, at + 2 + length);
    // Entries are padded to an even length: one of 7 bytes moves `at` by 10. An empty entry still
    // takes its index, which keeps later styles at their numbers.
    at += 2 + length + (length % 2);
    return length > 0 ? readStyle(style, headLength) : undefined;
  });
}

function readStyle(style: Buffer, headLength: number): Style {
  const kindAndBase = style.readUInt16LE(2);
  // Two bytes for each letter and four more: a name of 6 letters takes 16.
  const name = 2 * style.readUInt16LE(headLength) + 4;
  let at = headLength + name;
  // Each call moves past one format, so the paragraph's must be taken before that of the letters.
  // Past the end of the style it returns an empty buffer.
  const next = () => {
    const length = at + 2 <= style.length ? style.readUInt16LE(at) : 0;
    const format = style.subarray(at + 2, at + 2 + length);
    at += 2 + length + (length % 2);
    return format;
  };
  const isParagraph = (kindAndBase & 0xf) === PARAGRAPH_STYLE;
  // Its own number stands before the format.
  const paragraph = isParagraph ? next().subarray(2) : Buffer.alloc(0);
  // The upper twelve bits: 0x0031 is a paragraph style built on style 3.
  const base = kindAndBase >> 4;
  return { base: base === NO_BASE ? -1 : base, paragraph, letters: next() };
}
