import UTIF from "utif2";
import type { CanvasHost, Pixels } from "./canvas/contract.ts";
import { globalHost } from "./canvas/global-host.ts";
import { putPixels } from "./canvas/surfaces.ts";

/** A file of a hundred bytes may claim any size. This is a sheet of A3 scanned at 600 dots an inch. */
const mostPixels = 2 ** 26 * 1.1;
const tags = { width: "t256", height: "t257" };

/** The largest page of a TIFF file as a PNG data URL; null when it cannot be read, and outside a page. */
export function tiffToPngDataUrl(bytes: Uint8Array, host: CanvasHost = globalHost): string | null {
  try {
    const pixels = host.createPageSurface(1, 1) && decodeLargestPage(bytes);
    const surface = pixels && host.createPageSurface(pixels.width, pixels.height);
    if (!pixels || !surface) return null;
    putPixels(surface.ctx, pixels);
    return surface.png();
  } catch {
    return null;
  }
}

/** Nothing for a file without a page of a possible size; throws on a damaged one. Needs no canvas. */
export function decodeLargestPage(bytes: Uint8Array): Pixels | undefined {
  const { buffer } = new Uint8Array(bytes);
  const areaOf = (page: UTIF.IFD) => Number(page[tags.width] ?? 0) * Number(page[tags.height] ?? 0);
  const [page] = UTIF.decode(buffer).toSorted((a, b) => areaOf(b) - areaOf(a));
  if (!page || !(areaOf(page) > 0 && areaOf(page) <= mostPixels)) return undefined;
  UTIF.decodeImage(buffer, page);
  const { width, height } = page;
  return { width, height, data: new Uint8ClampedArray(UTIF.toRGBA8(page).buffer) };
}
