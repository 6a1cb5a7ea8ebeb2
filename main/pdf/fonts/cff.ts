import { isTrueType, tableOf } from "./sfnt.ts";

const ROS = 1230;
const CHARSET = 15;
const CHAR_STRINGS = 17;
const ENDCHAR = 14;

/**
 * The engine writes glyph numbers where readers expect the CIDs of a CID-keyed CFF font. This gives a programme in
 * which the two are the same; any other comes back as it is.
 */
export function rewriteCffCharset(programme: Buffer): Buffer {
  if (programme.length < 12 || isTrueType(programme)) return programme;
  const copy = Buffer.from(programme);
  const cff = tableOf(copy, "CFF ");
  if (!cff) return programme;
  const top = topDictOf(cff);
  if (!top.has(ROS)) return programme;

  const [charset = 0, charStrings] = [top.get(CHARSET), top.get(CHAR_STRINGS)];
  if (charset <= 2 || charStrings === undefined) {
    throw new Error("CID-keyed CFF without a custom charset");
  }
  const glyphs = cff.readUInt16BE(charStrings);
  const room = charsetLength(cff.subarray(charset), glyphs);
  const left = glyphs - 2;
  if (left < 0) return copy;
  if (room >= 5) cff.set([2, 0, 1, left >> 8, left & 0xff], charset);
  else if (room === 4 && left <= 255) cff.set([1, 0, 1, left], charset);
  else throw new Error("CFF charset too small for an in-place identity rewrite");
  return copy;
}

/** Tells of each glyph in a CFF table whether it draws anything. */
export function drawnIn(cff: Buffer): (glyph: number) => boolean {
  const glyphs = readIndex(cff, topDictOf(cff).get(CHAR_STRINGS) ?? 0);
  return glyph => {
    const steps = glyphs.entry(glyph);
    let operands = 0;
    for (let at = 0; at < steps.length; operands++) {
      const byte = steps.readUInt8(at);
      // An accented letter can be put together by its end alone.
      if (byte < 32 && byte !== 28) return byte !== ENDCHAR || operands >= 4;
      at += byte === 255 ? 5 : byte === 28 ? 3 : byte > 246 ? 2 : 1;
    }
    return false;
  };
}

function topDictOf(cff: Buffer): Map<number, number> {
  const names = readIndex(cff, cff.readUInt8(2));
  const topDicts = readIndex(cff, names.end);
  if (!topDicts.count) throw new Error("CFF top DICT missing");
  return readDict(topDicts.entry(0));
}

interface Index {
  readonly count: number;
  readonly end: number;
  entry(index: number): Buffer;
}

function readIndex(cff: Buffer, at: number): Index {
  const count = cff.readUInt16BE(at);
  const size = count && cff.readUInt8(at + 2);
  const placeOf = (entry: number) =>
    at + 2 + (count + 1) * size + cff.readUIntBE(at + 3 + entry * size, size);
  return {
    count,
    end: count ? placeOf(count) : at + 2,
    entry: index => cff.subarray(placeOf(index), placeOf(index + 1)),
  };
}

/** The last operand of each operator; the two-byte operator "12 x" counts as 1200 + x. */
function readDict(dict: Buffer): Map<number, number> {
  const values = new Map<number, number>();
  let operand = 0;
  for (let at = 0; at < dict.length; ) {
    const byte = dict.readUInt8(at++);
    if (byte <= 21) values.set(byte === 12 ? 1200 + dict.readUInt8(at++) : byte, operand);
    else if (byte === 28 || byte === 29) {
      const size = byte === 28 ? 2 : 4;
      operand = dict.readIntBE(at, size);
      at += size;
    } else if (byte === 30) {
      // A real number ends with the nibble 15, which also fills its last byte.
      while ((dict.readUInt8(at++) & 0xf) !== 0xf);
    } else if (byte <= 246) operand = byte - 139;
    else if (byte <= 250) operand = (byte - 247) * 256 + dict.readUInt8(at++) + 108;
    else operand = -(byte - 251) * 256 - dict.readUInt8(at++) - 108;
  }
  return values;
}

function charsetLength(charset: Buffer, glyphs: number): number {
  const format = charset.readUInt8(0);
  if (format === 0) return 1 + 2 * (glyphs - 1);
  if (format > 2) throw new Error(`unknown CFF charset format ${format}`);
  let at = 1;
  for (let covered = 0; covered < glyphs - 1; at += 2 + format) {
    covered += 1 + charset.readUIntBE(at + 2, format);
  }
  return at;
}
