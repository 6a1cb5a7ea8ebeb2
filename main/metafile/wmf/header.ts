import type { Fields } from "../fields.ts";
import { placeableWmfKey } from "../formats.ts";
import { between, type Point, type Rectangle, readPoint } from "../geometry.ts";
import { META, readYX, wmfRecords } from "./records.ts";

export interface WmfHeader {
  /** Where the records begin. */
  readonly headerSize: number;
  /** In logical units. */
  readonly bounds: Rectangle;
}

const placeableSize = 22;

/** Nothing when the file is no WMF. */
export function parseWmfHeader(file: Fields): WmfHeader | undefined {
  if (file.size < placeableSize) return undefined;
  const start = file.u32(0) === placeableWmfKey ? placeableSize : 0;
  if (!file.has(start, 18) || ![1, 2].includes(file.u16(start))) return undefined;
  const headerSize = start + file.u16(start + 2) * 2;
  const bounds = start
    ? between(readPoint(file, 6, "i16"), readPoint(file, 10, "i16"))
    : firstWindow(file, headerSize);
  return { headerSize, bounds };
}

/** A file without a placeable header tells its size only by the window that it sets. */
function firstWindow(file: Fields, start: number): Rectangle {
  const early = wmfRecords(file, start).take(64).toArray();
  const first = (wanted: number): Point => {
    const [, data] = early.find(([type, { size }]) => type === wanted && size >= 4) ?? [];
    return data ? readYX(data, 0) : [0, 0];
  };
  const [width, height] = first(META.SETWINDOWEXT);
  if (!width || !height) return [0, 0, 800, 600];
  return [...first(META.SETWINDOWORG), Math.abs(width), Math.abs(height)];
}
