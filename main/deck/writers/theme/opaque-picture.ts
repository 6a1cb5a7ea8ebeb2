/** Whether nothing behind a picture can be seen, as far as its format says. */
export function isOpaquePicture(path: string, bytes: Uint8Array | null): boolean {
  if (!bytes || /\.(gif|[ew]m[fz]|svg)$/i.test(path)) return false;
  if (!/\.png$/i.test(path)) return true;
  const colorType = bytes[25] ?? 0;
  const head = Buffer.from(bytes.buffer, bytes.byteOffset, Math.min(bytes.length, 4096));
  return colorType < 4 && !head.includes("tRNS");
}
