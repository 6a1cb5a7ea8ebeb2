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
  const record = recordsOf(programme, 0).find(entry => entry.toString("latin1", 0, 4) === tag);
  return record && tableAt(programme, record);
}

/** The face at an offset as a programme of its own: the file itself, unless that is a collection. */
export function faceOf(file: Buffer, offset: number): Buffer {
  if (file.readUInt32BE(0) !== SFNT_TTCF) return file;
  const records = recordsOf(file, offset);
  const head = Buffer.from(file.subarray(offset, offset + 12 + 16 * records.length));
  let at = head.length;
  const tables = records.flatMap((record, i) => {
    const table = tableAt(file, record);
    const gap = Buffer.alloc(-table.length & 3);
    head.writeUInt32BE(at, 12 + 16 * i + 8);
    at += table.length + gap.length;
    return [table, gap];
  });
  return Buffer.concat([head, ...tables]);
}
