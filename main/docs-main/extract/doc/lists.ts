/** The lists of a document, in the form in which those of newer files are labelled. */
import type { NumberingDef, NumberingLevel } from "../../../docx/index.ts";
import type { DocFile } from "./file.ts";
import { letter, propertiesOf } from "./properties.ts";

const LIST_BYTES = 28;
/**
 * The fixed head of a level; its formats and its text follow with lengths of their own.
 */
const LEVEL_BYTES = 28;
const USE_BYTES = 16;
const formats = ["decimal", "upperRoman", "lowerRoman", "upperLetter", "lowerLetter", "ordinal"];
/**
 * Numbers beyond the six above; one that neither table knows is told as "decimal".
 */
const otherFormats: Readonly<Record<number, string>> = {
  22: "decimalZero",
  23: "bullet",
  255: "none",
};

/** By their numbers, which count the uses of lists from 1. */
export function readLists(file: DocFile, fonts: readonly string[]): Map<string, NumberingDef> {
  const levels = levelsById(file, fonts);
  const table = file.table("listUses");
  const most = Math.floor(table.length / USE_BYTES);
  // The stated count is capped by the entries that could fit: a table of 40 bytes that claims 500
  // uses gives 2. An empty table gives 0 without being read.
  const count = most > 0 ? Math.min(most, table.readUInt32LE(0)) : 0;
  const uses = Array.from({ length: count }, (_, i) => table.subarray(4 + USE_BYTES * i));
  // The overrides of all uses follow the last use. `at` runs on from one use to the next, so the
  // uses must be walked in their order.
  let at = 4 + USE_BYTES * count;
  const definitions = uses.map((use, i): [string, NumberingDef] => {
    const id = use.readInt32LE(0);
    const startOverrides = new Map<number, number>();
    at += 4;
    for (let n = use.readUInt8(12); n > 0; n--) {
      const flags = table.readUInt32LE(at + 4);
      // The low four bits name the level: flags of 0x12 set a new start for level 2.
      if (flags & 0x10) startOverrides.set(flags & 0xf, table.readInt32LE(at));
      at += 8;
      // A whole level stands here, read for its length so that `at` reaches the next override.
      if (flags & 0x20) at += readLevel(table, at, fonts).length;
    }
    const numId = String(i + 1);
    return [
      numId,
      { numId, abstractNumId: String(id), levels: levels.get(id) ?? new Map(), startOverrides },
    ];
  });
  return new Map(definitions);
}

/** The levels of all lists follow the table of the lists. */
function levelsById(
  file: DocFile,
  fonts: readonly string[],
): Map<number, Map<number, NumberingLevel>> {
  // Levels lie behind this range, so they are read from `file.tables` by position rather than from
  // a slice of the range.
  const { start, end } = file.rangeOf("lists");
  const lists = new Map<number, Map<number, NumberingLevel>>();
  if (end - start < 2) return lists;
  const count = file.tables.readUInt16LE(start);
  let at = start + 2 + LIST_BYTES * count;
  for (let i = 0; i < count; i++) {
    const list = file.tables.subarray(start + 2 + LIST_BYTES * i);
    // A simple list stores one level, others nine. A wrong number here would shift the levels of
    // the lists after it.
    const isSimple = (list.readUInt8(26) & 1) === 1;
    const levels = new Map<number, NumberingLevel>();
    for (let ilvl = 0; ilvl < (isSimple ? 1 : 9); ilvl++) {
      const { level, length } = readLevel(file.tables, at, fonts);
      levels.set(ilvl, level);
      at += length;
    }
    lists.set(list.readInt32LE(0), levels);
  }
  return lists;
}

function readLevel(
  table: Buffer,
  at: number,
  fonts: readonly string[],
): { level: NumberingLevel; length: number } {
  const format = table.readUInt8(at + 4);
  // Behind the head come a block that is skipped, the letter formats, then the counted text. With
  // 4 at byte 25, 6 at byte 24 and two letters of text, the formats begin at 32, the text at 38,
  // and the level is 44 bytes long.
  const letters = at + LEVEL_BYTES + table.readUInt8(at + 25);
  const text = letters + table.readUInt8(at + 24);
  const end = text + 2 + 2 * table.readUInt16LE(text);
  const look = propertiesOf(table.subarray(letters, text));
  return {
    level: {
      start: table.readInt32LE(at),
      numFmt: formats[format] ?? otherFormats[format] ?? "decimal",
      // A level's number is written as its index.
      lvlText: Array.from(table.toString("utf16le", text + 2, end), sign =>
        sign < "\t" ? `%${sign.charCodeAt(0) + 1}` : sign,
      ).join(""),
      font: fonts[look.get(letter.font)?.readUInt16LE(0) ?? -1],
    },
    length: end - at,
  };
}
