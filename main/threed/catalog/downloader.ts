/*
 * Downloads one catalogue asset for a page, from looking up the item to a verified entry in the
 * cache. `download` registers an abort controller, fetches the item for its size and hash, and
 * leaves the rest to `#fetch`, which answers from the cache or makes up to two attempts. Each
 * attempt fills the staging file and then has the cache verify and promote it. Cancelling and
 * closing the page both act through the same signal, which is consulted before a result or an
 * error is reported.
 */
import { z } from "zod";
import type { ThreedOutcome } from "../../../bridge/records/threed.ts";
import type { Page } from "../../../platform/index.ts";
import { type FailureCode, failedReply } from "../../common/failures.ts";
import { type VerifiedAssetCache, VerifiedCacheError } from "../cache/index.ts";
import { type CatalogClient, CatalogClientError } from "./client.ts";
import { type CatalogAsset, decimalId } from "./records.ts";
import { InvalidDownloadError, type Transfer, transfer } from "./transfer.ts";

type CatalogDownloadResult = ThreedOutcome<{ verifiedAssetId: string; sha256: string }>;

const downloadRequest = z.strictObject({
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
  requestId: z.string().regex(/^[^\x00-\x1f\x7f]{1,128}$/),
  itemId: decimalId,
  assetId: decimalId,
});
const progressIntervalMs = 100;
const canceled = { ok: true, canceled: true } as const;
const failure = (error: string, code: FailureCode = "DOWNLOAD_FAILED") =>
  ({ ok: false, error, code }) as const;
const busy = failure("Asset download is already in progress.", "DOWNLOAD_RUNNING");

/** Brings the catalogue's assets into the cache. A page only names them: all that is trusted comes from the catalogue. */
export class CatalogAssetDownloader {
  readonly #cache: VerifiedAssetCache;
  readonly #catalog: CatalogClient;
  /** By page and request id. */
  readonly #active = new Map<string, AbortController>();
  /**
   * Different requests may name the same file, and both would write to the same staging path. The
   * second is told that a download is running.
   */
  readonly #activeHashes = new Set<string>();

  constructor(cache: VerifiedAssetCache, catalog: CatalogClient) {
    this.#cache = cache;
    this.#catalog = catalog;
  }

  /** Never fails. Ends as cancelled when its page does. */
  async download(page: Page, request: unknown): Promise<CatalogDownloadResult> {
    const { data } = downloadRequest.safeParse(request);
    if (!data) return failure("Invalid download request.");
    if (page.isDestroyed()) return canceled;
    const key = keyOf(page, data.requestId);
    if (this.#active.has(key)) return busy;
    const controller = new AbortController();
    const { signal } = controller;
    this.#active.set(key, controller);
    // Registered before the first wait, so a page that closes while the item is being looked up
    // also ends the download.
    const stopWatching = page.destroyed.once(() => controller.abort());
    try {
      const item = await this.#catalog.getValidatedItem(data.itemId, signal);
      const asset = item.assets.find(({ id }) => id === data.assetId);
      if (!asset) return failure("Catalog asset is unavailable.", "CATALOG_ITEM_GONE");
      const progress = progressEmitter(page, data.requestId, asset.byteSize);
      const result = await this.#fetch(asset, signal, progress);
      // A cancellation may come while the bytes are being verified. The entry is kept then, but
      // the answer is still cancelled.
      return signal.aborted ? canceled : result;
    } catch (error) {
      const isKnown = error instanceof InvalidDownloadError || error instanceof CatalogClientError;
      // Comes before the kinds of error are told apart, because an aborted request surfaces as an
      // offline catalogue.
      if (signal.aborted) return canceled;
      return isKnown ? failedReply(error) : failure("Asset download was interrupted.");
    } finally {
      stopWatching();
      this.#active.delete(key);
    }
  }

  /** What has arrived stays, for the next download of the same asset. */
  cancel(page: Page, requestId: unknown): void {
    if (typeof requestId === "string") this.#active.get(keyOf(page, requestId))?.abort();
  }

  async #fetch(
    asset: CatalogAsset,
    signal: AbortSignal,
    progress: Transfer["progress"],
  ): Promise<CatalogDownloadResult> {
    const { sha256, byteSize } = asset;
    const arrived = { ok: true, verifiedAssetId: sha256, sha256 } as const;
    // This lookup also marks the entry as used. The page gets one final message with the full
    // size, though nothing was transferred.
    if (await this.#cache.get(sha256)) {
      progress(byteSize, true);
      return arrived;
    }
    // Nothing is awaited between this check and the next line, so two downloads cannot both pass
    // it.
    if (this.#activeHashes.has(sha256)) return busy;
    this.#activeHashes.add(sha256);
    // Covers both attempts, so that no clean-up takes the staging file before it is promoted. Pins
    // are counted, so the one that `promotePartial` takes and releases does not end this one.
    const release = this.#cache.pin(sha256);
    try {
      const job = { asset, signal, progress, staged: await this.#cache.stagingPathFor(sha256) };
      // What an earlier attempt left may be of another version: the second begins afresh.
      const isVerified = (await this.#attempt(job)) || (await this.#attempt(job));
      return isVerified ? arrived : failure("Asset integrity verification failed.");
    } finally {
      release();
      this.#activeHashes.delete(sha256);
    }
  }

  /** False when the bytes were not the asset's; they are gone then. */
  async #attempt(job: Transfer): Promise<boolean> {
    const { sha256, contentType, byteSize } = job.asset;
    await transfer(this.#catalog, job);
    // The last point at which a cancellation stops the work. After it, promotion runs to its end.
    job.signal.throwIfAborted();
    try {
      await this.#cache.promotePartial(sha256, contentType, byteSize);
      return true;
    } catch (error) {
      // The cache has already removed the staging file in this case, so the next attempt starts
      // from nothing. Other cache errors end the download as interrupted, without a second
      // attempt.
      if (error instanceof VerifiedCacheError && error.code === "HASH_MISMATCH") return false;
      throw error;
    }
  }
}

function keyOf(page: Page, requestId: string): string {
  // A request id that was accepted has no control characters, so the separator keeps page 1 with
  // request 23 apart from page 12 with request 3.
  return `${page.id}\0${requestId}`;
}

/** Tells a page of progress ten times a second, and never backwards. */
function progressEmitter(page: Page, requestId: string, totalBytes: number): Transfer["progress"] {
  // Below any real value, so the first report goes out at once, even one of zero bytes.
  let last = { loadedBytes: -1, at: Number.NEGATIVE_INFINITY };
  return (loadedBytes, isFinal) => {
    const at = performance.now();
    // After a report at 0 ms, one at 40 ms is dropped and one at 120 ms is sent if it has more
    // bytes. A final report skips the wait but must still show more. A second attempt that starts
    // afresh stays silent until it passes the first.
    if (loadedBytes <= last.loadedBytes || (!isFinal && at - last.at < progressIntervalMs)) return;
    last = { loadedBytes, at };
    page.send("3d-view:catalog-download-progress", { requestId, loadedBytes, totalBytes });
  };
}
