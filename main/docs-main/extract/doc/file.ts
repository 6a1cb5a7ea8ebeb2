/** A document of Word 97 to 2003: a stream of text, and one of tables that say where everything else lies. */
import { openCompoundFile } from "../../../common/compound-file.ts";

/** The tables, by their place in the list that the text's stream begins with. */
const tables = {
  styles: 1,
  footnoteReferences: 2,
  footnotes: 3,
  commentReferences: 4,
  comments: 5,
  pageEdges: 11,
  letterFormats: 12,
  paragraphFormats: 13,
  fonts: 15,
  pieces: 33,
  authors: 36,
  shapes: 40,
  endnoteReferences: 46,
  endnotes: 47,
  textBoxes: 56,
  lists: 73,
  listUses: 74,
} as const;

/** The texts that follow each other in the stream. */
const texts = {
  body: 0x4c,
  footnotes: 0x50,
  pageEdges: 0x54,
  macros: 0x58,
  comments: 0x5c,
  endnotes: 0x60,
  textBoxes: 0x64,
};

const SIGNATURE = 0xa5ec;
const OLDEST_VERSION = 0xc1;
const [ENCRYPTED, SECOND_TABLE] = [0x0100, 0x0200];
const FIRST_TABLE = 0x9a;

export interface Range {
  readonly start: number;
  readonly end: number;
}

export class DocFile {
  readonly main: Buffer;
  readonly tables: Buffer;
  readonly data: Buffer;

  constructor(bytes: Buffer) {
    const stream = openCompoundFile(bytes);
    this.main = stream("WordDocument");
    if (this.main.readUInt16LE(0) !== SIGNATURE || this.main.readUInt16LE(2) < OLDEST_VERSION)
      throw new Error("Only documents of Word 97 and later can be read.");
    const flags = this.main.readUInt16LE(10);
    if (flags & ENCRYPTED) throw new Error("The file is protected by a password.");
    this.tables = stream(flags & SECOND_TABLE ? "1Table" : "0Table");
    this.data = stream("Data");
  }

  /** Where a table lies in their stream. */
  rangeOf(name: keyof typeof tables): Range {
    const at = FIRST_TABLE + 8 * tables[name];
    const start = this.main.readUInt32LE(at);
    return { start, end: start + this.main.readUInt32LE(at + 4) };
  }

  table(name: keyof typeof tables): Buffer {
    const { start, end } = this.rangeOf(name);
    return this.tables.subarray(start, end);
  }

  /** The letters of one of the texts, counted over all of them. */
  text(name: keyof typeof texts): Range {
    let start = 0;
    for (const [other, at] of Object.entries(texts)) {
      const length = this.main.readUInt32LE(at);
      if (other === name) return { start, end: start + length };
      start += length;
    }
    return { start, end: start };
  }
}

/** A table of places, with a record of that size between each two. */
export function places(table: Buffer, size: number): { starts: number[]; records: Buffer[] } {
  const count = Math.max(0, Math.floor((table.length - 4) / (4 + size)));
  const records = Array.from({ length: count }, (_, i) => {
    const at = 4 * (count + 1) + size * i;
    return table.subarray(at, at + size);
  });
  const starts = Array.from({ length: table.length < 4 ? 0 : count + 1 }, (_, i) =>
    table.readUInt32LE(4 * i),
  );
  return { starts, records };
}
