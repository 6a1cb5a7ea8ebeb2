/** Font programmes in memory. */
import { SFNT_OTTO, SFNT_TTCF } from "../../common/fonts/sfnt.ts";

export function isTrueType(programme: Buffer): boolean {
  return programme.length >= 4 && programme.readUInt32BE(0) !== SFNT_OTTO;
}

function recordsOf(file: Buffer, face: number): Buffer[] {
  const length = file.readUInt16BE(face + 4);
  return Array.from({ length }, (_, i) => file.subarray(face + 12 + 16 * i, face + 28 + 16 * i));
}

function tableAt(file: Buffer, record: Buffer): Buffer {
  const offset = record.readUInt32BE(8);
  return file.subarray(offset, offset + record.readUInt32BE(12));
}

/** A table, sharing the programme's bytes. Throws on what is no font. */
export function tableOf(programme: Buffer, tag: string): Buffer | undefined {
  const record = recordsOf(programme, 0).find(entry => tagOf(entry) === tag);
  return record && tableAt(programme, record);
}

const tagOf = (record: Buffer) => record.toString("latin1", 0, 4);

/** The face at an offset as a programme of its own: the file itself, unless that is a collection. */
export const faceOf = (file: Buffer, offset: number): Buffer =>
  file.readUInt32BE(0) === SFNT_TTCF ? withTables(file, {}, offset) : file;

/** The face at an offset as a programme of its own, with some tables in place of what it has. */
export function withTables(
  file: Buffer,
  replaced: Readonly<Record<string, Buffer>>,
  offset = 0,
): Buffer {
  const own = recordsOf(file, offset).map(
    record => [tagOf(record), tableAt(file, record)] as const,
  );
  const tables = Object.entries({ ...Object.fromEntries(own), ...replaced }).sort(([a], [b]) =>
    a < b ? -1 : 1,
  );
  const level = Math.floor(Math.log2(tables.length));
  const head = Buffer.alloc(12 + 16 * tables.length);
  head.writeUInt32BE(file.readUInt32BE(offset));
  head.writeUInt16BE(tables.length, 4);
  head.writeUInt16BE(16 * 2 ** level, 6);
  head.writeUInt16BE(level, 8);
  head.writeUInt16BE(16 * (tables.length - 2 ** level), 10);
  let at = head.length;
  const content = tables.flatMap(([tag, table], i) => {
    const gap = Buffer.alloc(-table.length & 3);
    head.write(tag, 12 + 16 * i, "latin1");
    head.writeUInt32BE(at, 12 + 16 * i + 8);
    head.writeUInt32BE(table.length, 12 + 16 * i + 12);
    at += table.length + gap.length;
    return [table, gap];
  });
  return Buffer.concat([head, ...content]);
}
