/** The faces in a font file: listed, ranked, and taken out. */
import { closeSync, openSync, readFileSync } from "node:fs";
import {
  type FontFaceEntry,
  foldFontName,
  readFaces,
  readSfntDirectory,
  readSfntTable,
  SFNT_TTCF,
} from "../../common/fonts/index.ts";

export interface Face extends FontFaceEntry {
  /** The family name to draw with. */
  display: string;
  /** All its family names, folded. */
  famKeys: string[];
}

export interface Weighted {
  bold: boolean;
  italic: boolean;
}

/** None when the file cannot be read. */
export function listFontFaces(path: string): Face[] {
  return readFaces(path).map(({ face, names: { families } }) => ({
    ...face,
    display: families.find(name => /^[ -~]+$/.test(name)) ?? families[0] ?? "",
    famKeys: families.map(foldFontName),
  }));
}

/** In the order of its faces; none for a file that is no font. */
export function familiesInFontFile(path: string): string[] {
  return [...new Set(listFontFaces(path).map(({ display }) => display))].filter(Boolean);
}

/** The best first. Both keys are folded: of the name under which the file was found, and of the one asked for. */
export function rankFaces(
  faces: readonly Face[],
  candidateKey: string,
  { bold, italic }: Weighted,
  requestKey: string,
): Face[] {
  const upright = bold ? /bold|w6/ : /regular|w3|medium/;
  const slanted = bold ? /bolditalic/ : /italic|oblique/;
  const score = ({ display, famKeys, style }: Face) => {
    const unwanted = (!italic && /italic|oblique/.test(style)) || (!bold && style.includes("bold"));
    return (
      // The system hides such faces.
      (display.startsWith(".") ? -4 : 0) +
      (famKeys.includes(requestKey) ? 4 : 0) +
      (famKeys.some(key => key !== requestKey && key.startsWith(requestKey)) ? -1 : 0) +
      (famKeys.some(key => key.startsWith(candidateKey)) ? 2 : 0) +
      ((italic ? slanted : upright).test(style) ? 1 : 0) +
      (unwanted ? -2 : 0)
    );
  };
  return faces.toSorted((a, b) => score(b) - score(a));
}

const LARGEST_TABLE = 1 << 24;

/** Null when the face lacks the table. Throws when the file cannot be read. */
export function readFaceTable({ path, offset }: Face, tag: string): Buffer | null {
  const file = openSync(path, "r");
  try {
    const directory = readSfntDirectory(file, offset);
    return directory && readSfntTable(file, directory, tag, LARGEST_TABLE);
  } finally {
    closeSync(file);
  }
}

const HEADER = 12;
const RECORD = 16;

/** One face as a font file of its own, without the tables named. Throws when the file cannot be read. */
export function extractFontFace(
  { path, offset }: { path: string; offset: number },
  dropTables: readonly string[] = [],
): Buffer {
  const file = readFileSync(path);
  if (file.readUInt32BE(0) !== SFNT_TTCF && !dropTables.length) return file;
  const records = Array.from({ length: file.readUInt16BE(offset + 4) }, (_, i) => {
    const at = offset + HEADER + i * RECORD;
    return Buffer.from(file.subarray(at, at + RECORD));
  }).filter(record => !dropTables.includes(record.toString("latin1", 0, 4)));

  const header = Buffer.from(file.subarray(offset, offset + HEADER));
  const level = Math.floor(Math.log2(records.length));
  const search = [
    records.length,
    RECORD * 2 ** level,
    level,
    RECORD * (records.length - 2 ** level),
  ];
  for (const [i, value] of search.entries()) header.writeUInt16BE(value, 4 + 2 * i);
  let next = HEADER + RECORD * records.length;
  const tables = records.flatMap(record => {
    const start = record.readUInt32BE(8);
    const table = file.subarray(start, start + record.readUInt32BE(12));
    const padding = Buffer.alloc(-table.length & 3);
    record.writeUInt32BE(next, 8);
    next += table.length + padding.length;
    return [table, padding];
  });
  return Buffer.concat([header, ...records, ...tables]);
}
