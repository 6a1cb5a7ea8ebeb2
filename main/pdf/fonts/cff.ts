import { isTrueType, tableOf } from "./sfnt.ts";

const ROS = 1230;
const CHARSET = 15;
const CHAR_STRINGS = 17;

/**
 * The engine writes glyph numbers where readers expect the CIDs of a CID-keyed CFF font. This gives a programme in
 * which the two are the same; any other comes back as it is.
 */
export function rewriteCffCharset(programme: Buffer): Buffer {
  if (programme.length < 12 || isTrueType(programme)) return programme;
  const copy = Buffer.from(programme);
  const cff = tableOf(copy, "CFF ");
  if (!cff) return programme;
  const names = readIndex(cff, cff.readUInt8(2));
  const topDict = readIndex(cff, names.end).first;
  if (!topDict) throw new Error("CFF top DICT missing");
  const top = readDict(topDict);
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

function readIndex(cff: Buffer, at: number): { first?: Buffer; end: number } {
  const count = cff.readUInt16BE(at);
  if (!count) return { end: at + 2 };
  const size = cff.readUInt8(at + 2);
  const placeOf = (entry: number) =>
    at + 2 + (count + 1) * size + cff.readUIntBE(at + 3 + entry * size, size);
  return { first: cff.subarray(placeOf(0), placeOf(1)), end: placeOf(count) };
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
