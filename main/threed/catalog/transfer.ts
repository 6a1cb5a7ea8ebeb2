import { createWriteStream } from "node:fs";
import type { IncomingMessage } from "node:http";
import { pipeline } from "node:stream/promises";
import { Failure } from "../../common/failures.ts";
import { regularFile, remove } from "../cache/folders.ts";
import type { CatalogClient } from "./client.ts";
import type { CatalogAsset } from "./records.ts";

export class InvalidDownloadError extends Failure {
  constructor() {
    super("DOWNLOAD_FAILED", "Invalid asset download response.");
  }
}

export interface Transfer {
  readonly asset: CatalogAsset;
  /** What an earlier attempt has left there is not fetched again. */
  readonly staged: string;
  readonly signal: AbortSignal;
  /** A final count is worth telling however soon it comes. */
  progress(loadedBytes: number, isFinal: boolean): void;
}

/** Fills the staged file to exactly the asset's size, or fails and leaves what has arrived. */
export async function transfer(
  catalog: CatalogClient,
  { asset, staged, signal, progress }: Transfer,
): Promise<void> {
  const { byteSize, assetUrl } = asset;
  const offset = await partialSize(staged, byteSize);
  if (offset === byteSize && byteSize > 0) return progress(byteSize, true);
  const response = await catalog.fetch(assetUrl, {
    signal,
    headers: offset ? { Range: `bytes=${offset}-` } : {},
  });
  const start = startOf(response, offset, byteSize);
  if (start === undefined) {
    response.destroy();
    throw new InvalidDownloadError();
  }
  if (start) progress(start, true);
  let loaded = start;
  // The response itself ends at its declared length, and fails when it stops short of that.
  response.on("data", (piece: Buffer) => {
    loaded += piece.length;
    progress(loaded, loaded === byteSize);
  });
  const file = createWriteStream(staged, {
    flags: start ? "a" : "w",
    mode: 0o600,
    highWaterMark: 2 ** 22,
  });
  await pipeline(response, file, { signal });
  if ((await regularFile(staged))?.size !== byteSize) throw new InvalidDownloadError();
  progress(byteSize, true);
}

/** The length of a staged file that can be gone on with; any other is removed. */
async function partialSize(staged: string, byteSize: number): Promise<number> {
  const size = (await regularFile(staged))?.size;
  if (size !== undefined && size <= byteSize) return size;
  await remove(staged);
  return 0;
}

/** Where in the asset the body begins: where it was asked to, or at the start. Nothing for any other reply. */
function startOf(
  { statusCode, headers }: IncomingMessage,
  offset: number,
  byteSize: number,
): number | undefined {
  const resumes = offset > 0 && statusCode === 206;
  const [start, range] = resumes ? [offset, `bytes ${offset}-${byteSize - 1}/${byteSize}`] : [0];
  const isExact =
    headers["content-range"] === range && headers["content-length"] === String(byteSize - start);
  return isExact && (resumes || statusCode === 200) ? start : undefined;
}
