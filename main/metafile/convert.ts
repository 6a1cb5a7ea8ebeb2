/*
 * Draws an EMF or WMF file on a canvas surface and encodes the result as a PNG data URL. Gzipped
 * bytes are unpacked first; then the header gives the size of the surface, and the records are
 * replayed on it. An EMF can leave behind a list of embedded pictures, which are decoded and drawn
 * once its records are done; those that are metafiles themselves go through the same drawing
 * functions one level deeper. Both drawEmf and drawWmf turn their errors into undefined, which the
 * entry point turns into null.
 */
import { errorMessage } from "../common/loose-values.ts";
import type { CanvasHost, Context, Drawable } from "./canvas/contract.ts";
import { globalHost } from "./canvas/global-host.ts";
import { createCanvas, createScratchCanvas } from "./canvas/surfaces.ts";
import { parseEmfHeader } from "./emf/header.ts";
import { replayEmfRecords } from "./emf/replay.ts";
import type { DeferredImage } from "./emf-plus/context.ts";
import type { ImageObject } from "./emf-plus/objects/index.ts";
import { Fields } from "./fields.ts";
import { isEmf, isMetafileMime } from "./formats.ts";
import { gunzipBytes, hasGzipMagic } from "./gzip.ts";
import { type MetafileOptions, startTimeLimit, warn } from "./limits.ts";
import { parseWmfHeader } from "./wmf/header.ts";
import { replayWmfRecords } from "./wmf/replay.ts";

/**
 * The file itself is at depth 0, so metafiles inside it are drawn at depths 1, 2 and 3; one found
 * at depth 3 is skipped.
 */
const MAX_NESTING_DEPTH = 3;

type Drawn = ReturnType<CanvasHost["createSurface"]>;

/** An EMF or WMF picture, packed or not, as a PNG data URL; null when it cannot be drawn. Never fails. */
export async function metafileToDataUrl(
  bytes: Uint8Array,
  mime: string,
  host: CanvasHost = globalHost,
  options: MetafileOptions = { dpiScale: 2 },
): Promise<string | null> {
  if (!isMetafileMime(mime)) return null;
  try {
    const file = hasGzipMagic(bytes) ? await gunzipBytes(bytes) : bytes;
    const drawn = await (isEmf(file, mime) ? drawEmf : drawWmf)(Fields.of(file), host, options);
    // The await keeps a failed encoding inside this try; returned without it, the promise would
    // reject at the caller.
    if (drawn) return await drawn.png();
    console.warn(`metafileToDataUrl: converter returned null (${mime}, ${file.length} bytes)`);
  } catch (error) {
    console.warn(`metafileToDataUrl: conversion failed (${mime}):`, error);
  }
  return null;
}

async function drawEmf(
  file: Fields,
  host: CanvasHost,
  options: MetafileOptions,
  depth = 0,
): Promise<Drawn> {
  try {
    const extent = parseEmfHeader(file);
    const surface = extent && createCanvas(host, extent.size, options);
    if (!extent || !surface) return undefined;
    const images = replayEmfRecords(file, host, surface, extent.bounds, options);
    await processDeferredImages(host, surface.ctx, images, depth);
    return surface;
  } catch (error) {
    console.warn("[zive-devero] EMF conversion failed:", errorMessage(error));
    return undefined;
  }
}

function drawWmf(file: Fields, host: CanvasHost, options: MetafileOptions): Drawn {
  try {
    const header = parseWmfHeader(file);
    const [, , width = 0, height = 0] = header?.bounds ?? [];
    if (!header || width <= 0 || height <= 0) return undefined;
    const surface = createCanvas(host, [width, height], options);
    if (surface) replayWmfRecords(file, host, surface, header, options);
    return surface;
  } catch (error) {
    console.warn("[zive-devero] WMF conversion failed:", errorMessage(error));
    return undefined;
  }
}

/**
 * Draws the pictures inside a picture, in their order and above all else. Only one is held at a time: a small file
 * can name thousands of large ones. Throws when they take too long.
 */
async function processDeferredImages(
  host: CanvasHost,
  ctx: Context,
  images: readonly DeferredImage[],
  depth: number,
): Promise<void> {
  // Each nested EMF starts a limit of its own here. A throw ends in the catch of drawEmf, which
  // gives up the whole surface, with the records already drawn.
  const checkTime = startTimeLimit();
  let picture: (Drawable & { close?(): void }) | undefined;
  for (const [index, { image, destination, transform }] of images.entries()) {
    // Neighbours that share one image object share its decoding: A, A, B, A decodes A, then B,
    // then A again.
    if (image !== images[index - 1]?.image) {
      checkTime();
      picture = await decode(host, image, depth);
    }
    ctx.setTransform(...transform);
    if (picture) ctx.drawImage(picture, ...destination);
    if (image !== images[index + 1]?.image) picture?.close?.();
  }
}

async function decode(
  host: CanvasHost,
  { content }: ImageObject,
  depth: number,
): Promise<Drawable | undefined> {
  if (!content || "pixels" in content) return content && createScratchCanvas(host, content.pixels);
  const { imageData, isMetafile } = content;
  if (isMetafile) {
    if (depth >= MAX_NESTING_DEPTH) return undefined;
    const file = Fields.of(imageData);
    // The content does not tell EMF from WMF, so EMF is tried first, and WMF when that gives
    // nothing.
    return ((await drawEmf(file, host, {}, depth + 1)) ?? drawWmf(file, host, {}))?.canvas;
  }
  // A rejected decoding becomes undefined, so the loop in processDeferredImages passes over this
  // picture and goes on with the next.
  return host.decodeImage(imageData).catch(error => {
    const about = `(isMetafile=${isMetafile}, dataLen=${imageData.length})`;
    warn("Deferred image draw failed:", errorMessage(error), about);
    return undefined;
  });
}
