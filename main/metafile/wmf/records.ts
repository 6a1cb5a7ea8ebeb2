import type { Fields } from "../fields.ts";
import type { Point } from "../geometry.ts";

/** The functions of the WMF records that are known here. */
// biome-ignore format: a table
export const META = {
  EOF: 0x0000, SAVEDC: 0x001e, CREATEPALETTE: 0x00f7, SETBKMODE: 0x0102, SETROP2: 0x0104,
  SETPOLYFILLMODE: 0x0106, RESTOREDC: 0x0127, SELECTOBJECT: 0x012d, SETTEXTALIGN: 0x012e,
  DIBCREATEPATTERNBRUSH: 0x0142, DELETEOBJECT: 0x01f0, CREATEPATTERNBRUSH: 0x01f9, SETBKCOLOR: 0x0201,
  SETTEXTCOLOR: 0x0209, SETWINDOWORG: 0x020b, SETWINDOWEXT: 0x020c, LINETO: 0x0213, MOVETO: 0x0214,
  CREATEPENINDIRECT: 0x02fa, CREATEFONTINDIRECT: 0x02fb, CREATEBRUSHINDIRECT: 0x02fc, POLYGON: 0x0324,
  POLYLINE: 0x0325, ELLIPSE: 0x0418, RECTANGLE: 0x041b, TEXTOUT: 0x0521, POLYPOLYGON: 0x0538,
  ROUNDRECT: 0x061c, PATBLT: 0x061d, CREATEREGION: 0x06ff, ARC: 0x0817, PIE: 0x081a, CHORD: 0x0830,
  DIBBITBLT: 0x0940, EXTTEXTOUT: 0x0a32, DIBSTRETCHBLT: 0x0b41, STRETCHDIB: 0x0f43,
} as const;

const recordHead = 6;

/** The records from an offset on, up to the last one or the first that is damaged. */
export function* wmfRecords(file: Fields, start: number): Generator<[type: number, data: Fields]> {
  for (let at = start; file.has(at, recordHead); ) {
    const [size, type] = [file.u32(at) * 2, file.u16(at + 4)];
    if (size < recordHead || !file.has(at, size) || type === META.EOF) return;
    yield [type, file.from(at + recordHead, size - recordHead)];
    at += size;
  }
}

/** The arguments of a record stand in reverse order: y before x. */
export function readYX(data: Fields, at: number): Point {
  return [data.i16(at + 2), data.i16(at)];
}
