import { platform } from "../../../platform/current.ts";
import { sniffImageExtension } from "../../common/picture-types.ts";
import { fetchRemoteSafely } from "../../common/remote-fetch/index.ts";
import type { Box, Sides } from "../../deck/model/index.ts";
import { cropToAspect } from "../../deck/render/index.ts";
import { slidesWorker } from "../worker/index.ts";
import { normalizeJpegOrientation } from "./image-formats.ts";

interface Dimensions {
  width: number;
  height: number;
}

export interface WebImage {
  bytes: Uint8Array;
  ext: string;
  size?: Dimensions;
}

/** A picture from a public address. Nothing when none comes: a page that calls itself one is none. */
export async function fetchImage(url: string): Promise<WebImage | undefined> {
  const reply = await fetchRemoteSafely(url);
  const bytes = reply?.ok ? await reply.bytes() : undefined;
  const ext = bytes && sniffImageExtension(bytes);
  return bytes && ext ? { bytes, ext, size: await imageDims(bytes) } : undefined;
}

/** A picture's pixels as a slide shows them; nothing when it cannot be decoded. */
export async function imageDims(bytes: Uint8Array): Promise<Dimensions | undefined> {
  const decoding =
    sniffImageExtension(bytes) === "tiff"
      ? slidesWorker("decodeTiffToPng", bytes)
      : platform.images.decode(normalizeJpegOrientation(bytes));
  const { width, height } = (await decoding.catch(() => undefined)) ?? {};
  return width && height ? { width, height } : undefined;
}

/** The crop with which a picture fills a box undistorted; null when it needs none. */
export function cropToFill({ size }: WebImage, { cx, cy }: Box): Sides | null {
  return size ? cropToAspect(size.width, size.height, cx, cy) : null;
}
