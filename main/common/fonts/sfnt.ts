/** Reads parts of a font file through positioned reads, never the whole file. Damaged fonts make these throw. */
import { readSync } from "node:fs";

/** First bytes of a font collection. */
export const SFNT_TTCF = 0x74746366;
/** First bytes of a font with CFF outlines. */
export const SFNT_OTTO = 0x4f54544f;
const SFNT_TRUE = 0x74727565;
const SFNT_VERSION_1 = 0x00010000;

const MAX_FACES = 64;
const MAX_TABLES = 64;
const MAX_NAME_TABLE = 1 << 20;

/** Where each table of a face lies in its file, by the table's tag. */
export type SfntDirectory = ReadonlyMap<string, { readonly off: number; readonly len: number }>;

/** Where the faces of an open font file begin: one place for a single font, several for a collection. */
export function faceOffsets(file: number): number[] {
  const head = read(file, 0, 12);
  if (head.readUInt32BE(0) !== SFNT_TTCF) return [0];
  const count = head.readUInt32BE(8);
  if (count > MAX_FACES) return [];
  const offsets = read(file, 12, count * 4);
  return Array.from({ length: count }, (_, i) => offsets.readUInt32BE(i * 4));
}

/** The table directory of the face at `offset`; null when there is no font. */
export function readSfntDirectory(file: number, offset: number): SfntDirectory | null {
  const head = read(file, offset, 12);
  const known = [SFNT_VERSION_1, SFNT_TRUE, SFNT_OTTO].includes(head.readUInt32BE(0));
  const count = head.readUInt16BE(4);
  if (!known || count === 0 || count > MAX_TABLES) return null;
  const entries = read(file, offset + 12, count * 16);
  return new Map(
    Array.from({ length: count }, (_, i) => {
      const tag = entries.toString("latin1", i * 16, i * 16 + 4);
      const off = entries.readUInt32BE(i * 16 + 8);
      return [tag, { off, len: entries.readUInt32BE(i * 16 + 12) }];
    }),
  );
}

/** The bytes of a table; null when it is missing, shorter than 2 bytes or longer than `maxLength`. */
export function readSfntTable(
  file: number,
  directory: SfntDirectory,
  tag: string,
  maxLength: number,
): Buffer | null {
  const table = directory.get(tag);
  if (!table || table.len < 2 || table.len > maxLength) return null;
  return read(file, table.off, table.len);
}

export interface FaceNames {
  readonly postScript: string[];
  readonly families: string[];
  readonly subfamilies: string[];
}

/** The names of the face at `offset`, in every language; null when it has none. */
export function readFaceNames(file: number, offset: number): FaceNames | null {
  const directory = readSfntDirectory(file, offset);
  const table = directory && readSfntTable(file, directory, "name", MAX_NAME_TABLE);
  if (!table || table.length < 6) return null;
  const [postScript, families, subfamilies] = [
    new Set<string>(),
    new Set<string>(),
    new Set<string>(),
  ];
  const lists = new Map([
    [6, postScript],
    [1, families],
    [16, families],
    [2, subfamilies],
    [17, subfamilies],
  ]);
  const texts = table.readUInt16BE(4);
  const end = Math.min(6 + table.readUInt16BE(2) * 12, table.length - 11);
  for (let at = 6; at < end; at += 12) {
    const list = lists.get(table.readUInt16BE(at + 6));
    const start = texts + table.readUInt16BE(at + 10);
    const length = table.readUInt16BE(at + 8);
    if (!list || length === 0 || start + length > table.length) continue;
    const bytes = table.subarray(start, start + length);
    const text = nameText(bytes, table.readUInt16BE(at), table.readUInt16BE(at + 2));
    if (text) list.add(text);
  }
  return {
    postScript: [...postScript],
    families: [...families],
    subfamilies: [...subfamilies],
  };
}

function nameText(bytes: Buffer, platform: number, encoding: number): string | undefined {
  if (platform === 1) return encoding === 0 ? bytes.toString("latin1") : undefined;
  if ((platform !== 0 && platform !== 3) || bytes.length % 2) return undefined;
  return Buffer.from(bytes).swap16().toString("utf16le");
}

function read(file: number, position: number, length: number): Buffer {
  const buffer = Buffer.allocUnsafe(length);
  if (readSync(file, buffer, 0, length, position) < length) throw new Error("short read");
  return buffer;
}
