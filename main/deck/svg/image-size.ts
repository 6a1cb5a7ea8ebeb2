import type { Size } from "./markup.ts";

/** The size of a JPEG can stand behind a thumbnail and a colour profile. In characters of base64. */
const SEARCHED = 1 << 20;

/** The pixels of a PNG, JPEG, GIF or BMP in a data URL; nothing for any other image. */
export function imageSize(dataUrl: string): Size | undefined {
  const start = dataUrl.indexOf(",") + 1;
  const encoded = dataUrl.slice(start, start + SEARCHED);
  if (!/^[\w+/]+={0,2}$/.test(encoded) || encoded.length % 4 || encoded.includes("_"))
    return undefined;
  const bytes = atob(encoded);
  const big = (at: number) => bytes.charCodeAt(at) * 256 + bytes.charCodeAt(at + 1);
  const little = (at: number) => bytes.charCodeAt(at) + bytes.charCodeAt(at + 1) * 256;
  if (bytes.startsWith("\x89PNG")) return { w: big(18), h: big(22) };
  if (bytes.startsWith("GIF")) return { w: little(6), h: little(8) };
  // Its height is negative when its rows run downward.
  if (bytes.startsWith("BM")) return { w: little(18), h: Math.abs((little(22) << 16) >> 16) };
  for (let at = 2; bytes.startsWith("\xff\xd8") && bytes[at] === "\xff"; at += 2 + big(at + 2)) {
    const marker = bytes.charCodeAt(at + 1);
    if (marker >> 4 === 0xc && ![0xc4, 0xc8, 0xcc].includes(marker))
      return { w: big(at + 7), h: big(at + 5) };
  }
  return undefined;
}
