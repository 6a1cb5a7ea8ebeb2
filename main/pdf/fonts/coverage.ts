/*
 * Answers whether a font programme can show a text, from the characters it lists and, for a whole
 * programme, from the outlines behind them. Both checks go through `holdsForAll`, which turns a
 * table that cannot be read into a no. The glyph number found in the cmap is what the outline
 * check is then asked about.
 */
import { drawnIn } from "./cff.ts";
import { tableOf } from "./sfnt.ts";

type GlyphOf = (codePoint: number) => number;

/**
 * Whether a programme has a glyph for every character of a text, line ends aside. Some programs empty the glyphs
 * that a document does not use and leave their characters listed: such a glyph counts as missing.
 */
export function coversText(programme: Buffer, text: string): boolean {
  return holdsForAll(text, () => {
    const glyphOf = glyphsOf(tableOf(programme, "cmap"));
    const isDrawn = outlinesOf(programme);
    return character => {
      const glyph = glyphOf(character.codePointAt(0) ?? 0);
      // White space, format characters and variation selectors may have nothing to draw, so a
      // glyph number is enough for them.
      return glyph !== 0 && (/[\s\p{Cf}\p{VS}]/u.test(character) || isDrawn(glyph));
    };
  });
}

/** The same question to a table of characters alone. */
export function cmapCovers(cmap: Buffer, text: string): boolean {
  return holdsForAll(text, () => {
    const glyphOf = glyphsOf(cmap);
    return character => glyphOf(character.codePointAt(0) ?? 0) !== 0;
  });
}

function holdsForAll(text: string, read: () => (character: string) => boolean): boolean {
  const characters = [...new Set(text.replace(/[\r\n]/g, ""))];
  try {
    // `read` runs only for a text with characters, so an empty one is covered whatever the tables
    // hold.
    return !characters.length || characters.every(read());
  } catch {
    return false;
  }
}

function outlinesOf(programme: Buffer): (glyph: number) => boolean {
  const cff = tableOf(programme, "CFF ");
  if (cff) return drawnIn(cff);
  const [places, head] = [tableOf(programme, "loca"), tableOf(programme, "head")];
  if (!places || !head) return () => true;
  // Short places hold half the offset, which does not matter here: they are only compared, and
  // equal neighbours mean an empty outline.
  const size = head.readUInt16BE(50) ? 4 : 2;
  const placeOf = (glyph: number) => places.readUIntBE(glyph * size, size);
  return glyph => placeOf(glyph + 1) > placeOf(glyph);
}

/** The glyph that a programme has for a character; 0 for none. */
export function glyphsOf(cmap: Buffer | undefined): GlyphOf {
  const subtables = cmap ? unicodeSubtables(cmap) : [];
  const withFormat = (format: number) => subtables.find(table => table.readUInt16BE(0) === format);
  const [groups, segments] = [withFormat(12), withFormat(4)];
  if (groups) return codePoint => fromGroups(groups, codePoint);
  return codePoint => (segments ? fromSegments(segments, codePoint) : 0);
}

function unicodeSubtables(cmap: Buffer): Buffer[] {
  const found: Buffer[] = [];
  // A record takes 8 bytes, so none may start later than 8 before the end, whatever count the
  // table gives.
  const end = Math.min(4 + 8 * cmap.readUInt16BE(2), cmap.length - 7);
  for (let at = 4; at < end; at += 8) {
    const [system, encoding] = [cmap.readUInt16BE(at), cmap.readUInt16BE(at + 2)];
    const isUnicode = system === 0 || (system === 3 && (encoding === 1 || encoding === 10));
    const table = cmap.subarray(cmap.readUInt32BE(at + 4));
    if (isUnicode && table.length >= 2) found.push(table);
  }
  return found;
}

function fromGroups(table: Buffer, codePoint: number): number {
  const end = 16 + 12 * table.readUInt32BE(12);
  for (let at = 16; at < end; at += 12) {
    // Groups are sorted by their ends: the first that reaches the character is the only one that
    // can hold it, and a later start means a gap.
    if (codePoint > table.readUInt32BE(at + 4)) continue;
    const step = codePoint - table.readUInt32BE(at);
    return step < 0 ? 0 : table.readUInt32BE(at + 8) + step;
  }
  return 0;
}

function fromSegments(table: Buffer, codePoint: number): number {
  const listLength = table.readUInt16BE(6);
  for (let at = 14; at < 14 + listLength; at += 2) {
    if (codePoint > table.readUInt16BE(at)) continue;
    const inList = (list: number) => at + 2 + list * listLength;
    const step = codePoint - table.readUInt16BE(inList(1));
    if (step < 0) return 0;
    const [delta, range] = [table.readUInt16BE(inList(2)), table.readUInt16BE(inList(3))];
    // A range counts bytes from its own place in the list, not from the start of the table.
    const glyph = range ? table.readUInt16BE(inList(3) + range + 2 * step) : codePoint;
    // The sum wraps at 16 bits: 97 with a delta of -96, stored as 65440, gives 65537 and so glyph
    // 1. A listed 0 must stay 0, or the delta would make a missing glyph look present.
    return range && !glyph ? 0 : (glyph + delta) & 0xffff;
  }
  return 0;
}
