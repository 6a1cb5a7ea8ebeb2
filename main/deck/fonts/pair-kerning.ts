/**
 * Pair kerning from a font's positioning table. The parser misses what stands in "extension" lookups or under
 * another script than the default one, although a page draws with it. A damaged table makes these functions throw.
 */
import { upTo } from "../render/numbers.ts";

const PAIR_LOOKUP = 2;
const EXTENSION_LOOKUP = 9;
/** Bits of a value record's format; each one that is set stands for one 16-bit field. */
const PLACEMENTS = 0b011;
const X_ADVANCE = 0b100;

/** By how many font units the second of two glyphs moves; nothing for a pair that the table does not list. */
export function pairKerning(gpos: Buffer): (left: number, right: number) => number | undefined {
  const subtables = kerningSubtables(gpos);
  return (left, right) => {
    for (const subtable of subtables) {
      const value = pairValue(subtable, left, right);
      if (value !== undefined) return value;
    }
    return undefined;
  };
}

/** The table that the 16-bit offset at `at` leads to. */
const follow = (table: Buffer, at: number) => table.subarray(table.readUInt16BE(at));

/** The places of the records that follow their count. */
const records = (table: Buffer, countAt: number, size: number) =>
  upTo(table.readUInt16BE(countAt)).map(i => countAt + 2 + i * size);

function kerningSubtables(gpos: Buffer): Buffer[] {
  const [features, lookups] = [follow(gpos, 6), follow(gpos, 8)];
  const used = records(features, 0, 6)
    .filter(at => features.toString("latin1", at, at + 4) === "kern")
    .map(at => follow(features, at + 4))
    .flatMap(feature => records(feature, 2, 2).map(at => feature.readUInt16BE(at)));
  return [...new Set(used)]
    .map(index => follow(lookups, 2 + 2 * index))
    .flatMap(lookup =>
      records(lookup, 4, 2).flatMap(at => pairSubtable(lookup.readUInt16BE(0), follow(lookup, at))),
    );
}

function pairSubtable(type: number, table: Buffer): Buffer[] {
  if (type === PAIR_LOOKUP) return [table];
  const wrapsPairs = type === EXTENSION_LOOKUP && table.readUInt16BE(2) === PAIR_LOOKUP;
  return wrapsPairs ? [table.subarray(table.readUInt32BE(4))] : [];
}

const bytesOf = (format: number) => 2 * format.toString(2).replaceAll("0", "").length;

function pairValue(table: Buffer, left: number, right: number): number | undefined {
  const covered = coverageIndex(follow(table, 2), left);
  if (covered === undefined) return undefined;
  const format = table.readUInt16BE(4);
  const size = bytesOf(format) + bytesOf(table.readUInt16BE(6));
  const advance = (holder: Buffer, at: number) =>
    format & X_ADVANCE ? holder.readInt16BE(at + bytesOf(format & PLACEMENTS)) : 0;
  if (table.readUInt16BE(0) === 1) {
    const partners = follow(table, 10 + 2 * covered);
    const at = records(partners, 0, 2 + size).find(at => partners.readUInt16BE(at) === right);
    return at && advance(partners, at + 2);
  }
  const cell =
    classOf(follow(table, 8), left) * table.readUInt16BE(14) + classOf(follow(table, 10), right);
  return advance(table, 16 + cell * size);
}

/** The place of the record {first, last, value} whose range holds the glyph. */
const rangeOf = (table: Buffer, glyph: number) =>
  records(table, 2, 6).find(
    at => glyph >= table.readUInt16BE(at) && glyph <= table.readUInt16BE(at + 2),
  );

function coverageIndex(table: Buffer, glyph: number): number | undefined {
  if (table.readUInt16BE(0) === 1) {
    const index = records(table, 2, 2).findIndex(at => table.readUInt16BE(at) === glyph);
    return index < 0 ? undefined : index;
  }
  const at = rangeOf(table, glyph);
  return at && table.readUInt16BE(at + 4) + glyph - table.readUInt16BE(at);
}

function classOf(table: Buffer, glyph: number): number {
  if (table.readUInt16BE(0) === 1) {
    const index = glyph - table.readUInt16BE(2);
    return index >= 0 && index < table.readUInt16BE(4) ? table.readUInt16BE(6 + 2 * index) : 0;
  }
  const at = rangeOf(table, glyph);
  return at ? table.readUInt16BE(at + 4) : 0;
}
