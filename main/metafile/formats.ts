import { Fields } from "./fields.ts";

export const placeableWmfKey = 0x9ac6cdd7;

/** EMF and WMF, and their packed forms EMZ and WMZ. */
export function isMetafileMime(mime: string | undefined): boolean {
  return /^image\/(x-)?[ew]m[fz]$/.test(mime ?? "");
}

export function isTiffMime(mime: string | undefined): boolean {
  return /^image\/(tiff?|x-tiff)$/.test(mime ?? "");
}

/** The bytes decide, since documents often label one kind as the other; the label only where they say nothing. */
export function isEmf(bytes: Uint8Array, mime: string): boolean {
  const file = Fields.of(bytes);
  return sniffEmf(file) || (!sniffWmf(file) && /em[fz]$/.test(mime));
}

function sniffEmf(file: Fields): boolean {
  return file.size >= 44 && file.u32(0) === 1 && file.u32(40) === 0x464d4520;
}

function sniffWmf(file: Fields): boolean {
  if (file.size < 18) return false;
  return file.u32(0) === placeableWmfKey || ([1, 2].includes(file.u16(0)) && file.u16(2) === 9);
}
