/** Pictures as the engine takes and gives them. */

import { encodePng } from "../../common/png.ts";
import { bytesAt, engine, withMemory } from "./pdfium.ts";

/** Blue, green, red and straight alpha; rows from the top, without gaps. */
export interface Pixels {
  readonly width: number;
  readonly height: number;
  readonly bgra: Uint8Array;
}

const FPDFBitmap_BGRA = 4;
const FPDF_ANNOT = 1;

/** The bytes of a picture that came as bytes, as Base64 or as a data address. */
export function pictureBytes(image: string | Uint8Array): Uint8Array<ArrayBuffer> {
  if (typeof image !== "string") return new Uint8Array(image);
  return new Uint8Array(Buffer.from(image.slice(image.indexOf(",") + 1), "base64"));
}

export function isJpeg(bytes: Uint8Array): boolean {
  return bytes[0] === 0xff && bytes[1] === 0xd8;
}

/** Decodes a PNG or a JPEG. */
export async function decodePicture(image: string | Uint8Array): Promise<Pixels> {
  const bytes = pictureBytes(image);
  if (isJpeg(bytes)) {
    const { decode } = await import("jpeg-js");
    const { width, height, data } = decode(bytes, { useTArray: true });
    return { width, height, bgra: swapRedAndBlue(data) };
  }
  if (bytes[0] !== 0x89) throw new Error("the picture is neither PNG nor JPEG");
  const { decode, toRGBA8 } = await import("@cantoo/pdf-lib/upng");
  const png = decode(bytes.buffer);
  const [rgba = new ArrayBuffer(0)] = toRGBA8(png);
  return { width: png.width, height: png.height, bgra: swapRedAndBlue(new Uint8Array(rgba)) };
}

/** Packed lightly: a whole page is large, and somebody waits for it. */
export function pngOfPixels({ width, height, bgra }: Pixels): Buffer {
  return encodePng(width, height, swapRedAndBlue(bgra), 4, 3);
}

function swapRedAndBlue(pixels: Uint8Array): Uint8Array {
  const swapped = new Uint8Array(pixels);
  for (let i = 0; i < pixels.length; i += 4) {
    swapped[i] = pixels[i + 2] ?? 0;
    swapped[i + 2] = pixels[i] ?? 0;
  }
  return swapped;
}

/** Lends a bitmap of the engine, with these pixels or with room for so many. */
export function withBitmap<T>(
  { width, height, bgra }: Omit<Pixels, "bgra"> & Partial<Pixels>,
  use: (bitmap: number) => T,
): T {
  return withMemory(bgra ?? 4 * width * height, buffer => {
    const bitmap = engine.FPDFBitmap_CreateEx(width, height, FPDFBitmap_BGRA, buffer, 4 * width);
    if (!bitmap) throw new Error("FPDFBitmap_CreateEx failed");
    try {
      return use(bitmap);
    } finally {
      engine.FPDFBitmap_Destroy(bitmap);
    }
  });
}

/** A copy of a bitmap's pixels; undefined when it has none. */
export function pixelsOf(bitmap: number): Pixels | undefined {
  const width = engine.FPDFBitmap_GetWidth(bitmap);
  const height = engine.FPDFBitmap_GetHeight(bitmap);
  const stride = engine.FPDFBitmap_GetStride(bitmap);
  const buffer = engine.FPDFBitmap_GetBuffer(bitmap);
  if (!width || !height || !stride || !buffer) return undefined;
  const rows = Array.from({ length: height }, (_, y) => bytesAt(buffer + y * stride, 4 * width));
  return { width, height, bgra: Buffer.concat(rows) };
}

export interface PageDrawing {
  readonly width: number;
  readonly height: number;
  /** Where the whole page lies, in pixels: left, top, width and height. It fills the picture when absent. */
  readonly place?: [number, number, number, number];
  readonly quarterTurns?: number;
  readonly annotations: boolean;
  /** The document's form, when its fields are to be drawn too. */
  readonly form?: number;
}

/** A page drawn on white. */
export function drawPage(page: number, drawing: PageDrawing): Pixels {
  const { width, height, place = [0, 0, width, height], quarterTurns = 0, form } = drawing;
  return withBitmap({ width, height }, bitmap => {
    engine.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, 0xffffffff);
    const flags = drawing.annotations ? FPDF_ANNOT : 0;
    engine.FPDF_RenderPageBitmap(bitmap, page, ...place, quarterTurns, flags);
    if (form) {
      engine.FPDF_SetFormFieldHighlightAlpha(form, 0);
      engine.FPDF_FFLDraw(form, bitmap, page, ...place, quarterTurns, flags);
    }
    return {
      width,
      height,
      bgra: bytesAt(engine.FPDFBitmap_GetBuffer(bitmap), 4 * width * height),
    };
  });
}

/** A whole page, its longer side so many pixels long. */
export function drawWholePage(page: number, longerSide: number, annotations: boolean): Pixels {
  const sides = [engine.FPDF_GetPageWidthF(page), engine.FPDF_GetPageHeightF(page)];
  const scale = longerSide / Math.max(...sides, 1);
  const [width = 1, height = 1] = sides.map(side => Math.max(1, Math.round(side * scale)));
  return drawPage(page, { width, height, annotations });
}
