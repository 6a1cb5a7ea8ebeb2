/** The letters of a document, which lie in pieces all over its stream, and their formats. */
import { firstWhere } from "../../../common/binary-search.ts";
import { clamp } from "../../../common/values.ts";
import { unlessDamaged } from "../damage.ts";
import { type DocFile, places, type Range } from "./file.ts";
import { paragraph, propertiesOf } from "./properties.ts";

interface Piece extends Range {
  /** The byte of its first letter. */
  readonly at: number;
  readonly width: 1 | 2;
}

interface FormatRun {
  /** In bytes of the stream. */
  readonly start: number;
  readonly end: number;
  readonly format: Buffer;
}

const PAGE = 512;
const NARROW = 0x4000_0000;
const none = Buffer.alloc(0);

export class Letters {
  readonly text: string;
  readonly #data: Buffer;
  readonly #pieces: readonly Piece[];
  readonly #letterFormats: readonly FormatRun[];
  readonly #paragraphFormats: readonly FormatRun[];

  constructor(file: DocFile) {
    this.#data = file.data;
    const { starts, records } = places(pieceTable(file.table("pieces")), 8);
    // Pieces follow each other, and no text has more letters than its file has bytes.
    let end = 0;
    this.#pieces = records.map((record, i) => {
      const place = record.readUInt32LE(2);
      const start = end;
      end = clamp(starts[i + 1] ?? 0, start, file.main.length);
      return place & NARROW
        ? { start, end, at: (place & ~NARROW) / 2, width: 1 }
        : { start, end, at: place, width: 2 };
    });
    const narrow = new TextDecoder("windows-1252");
    this.text = this.#pieces
      .map(({ start, end, at, width }) => {
        const bytes = file.main.subarray(at, at + (end - start) * width);
        return width === 1 ? narrow.decode(bytes) : bytes.toString("utf16le");
      })
      .join("");
    this.#letterFormats = formatsIn(file.main, file.table("letterFormats"), 1, (page, at) => {
      const length = at && page.readUInt8(at);
      return page.subarray(at + 1, at + 1 + length);
    });
    this.#paragraphFormats = formatsIn(
      file.main,
      file.table("paragraphFormats"),
      13,
      (page, at) => {
        if (at === 0) return none;
        const words = page.readUInt8(at);
        return words
          ? page.subarray(at + 1, at + 2 * words)
          : page.subarray(at + 2, at + 2 + 2 * page.readUInt8(at + 1));
      },
    );
  }

  /** The parts of a range whose letters have one format each. */
  *runs({ start, end }: Range): Generator<Range & { format: Buffer }> {
    for (let at = start; at < end; ) {
      const piece = findRun(this.#pieces, at);
      if (!piece) return;
      const byte = piece.at + (at - piece.start) * piece.width;
      const run = findRun(this.#letterFormats, byte);
      const length = run ? Math.ceil((run.end - byte) / piece.width) : end - at;
      const next = Math.min(end, piece.end, at + length);
      yield { start: at, end: next, format: run?.format ?? none };
      at = next;
    }
  }

  /** The style and the format of the paragraph that a letter ends. */
  paragraph(end: number): { style: number; format: Buffer } {
    const piece = findRun(this.#pieces, end);
    const byte = piece && piece.at + (end - piece.start) * piece.width;
    const format = (byte !== undefined && findRun(this.#paragraphFormats, byte)?.format) || none;
    if (format.length < 2) return { style: 0, format: none };
    const own = format.subarray(2);
    const place = propertiesOf(own).get(paragraph.elsewhere)?.readUInt32LE(0);
    const isElsewhere = place !== undefined && place + 2 <= this.#data.length;
    return {
      style: format.readUInt16LE(0),
      format: isElsewhere
        ? this.#data.subarray(place + 2, place + 2 + this.#data.readUInt16LE(place))
        : own,
    };
  }
}

/** Formats that a fast save has added stand before the table. */
function pieceTable(table: Buffer): Buffer {
  let at = 0;
  while (table.readUInt8(at) === 1) at += 3 + table.readUInt16LE(at + 1);
  return table.subarray(at + 5, at + 5 + table.readUInt32LE(at + 1));
}

/** The formats on the pages that a table lists. Each page begins with the places of its runs, and ends with their number. */
function formatsIn(
  main: Buffer,
  table: Buffer,
  size: number,
  formatAt: (page: Buffer, at: number) => Buffer,
): FormatRun[] {
  const runsOn = (page: Buffer): FormatRun[] => {
    const count = page.readUInt8(PAGE - 1);
    return Array.from({ length: count }, (_, i) => ({
      start: page.readUInt32LE(4 * i),
      end: page.readUInt32LE(4 * i + 4),
      format: formatAt(page, 2 * page.readUInt8(4 * (count + 1) + size * i)),
    }));
  };
  return places(table, 4).records.flatMap(record => {
    const start = (record.readUInt32LE(0) & 0x3f_ffff) * PAGE;
    return unlessDamaged(() => runsOn(main.subarray(start, start + PAGE)), []);
  });
}

/** The one that holds a place, of several in their order. */
function findRun<T extends Range>(runs: readonly T[], at: number): T | undefined {
  const run = runs[firstWhere(runs.length, i => (runs[i] as T).end > at)];
  return run && run.start <= at ? run : undefined;
}
