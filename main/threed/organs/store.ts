/*
 * Tells which organ models can be read without a download, and fetches the others. An organ is
 * downloaded when neither the folder beside the application nor the cache has it. The cache finds
 * content by its hash, so an index file keeps which hash, size and address belong to which organ.
 * Loading goes through `ensure`, which shares one promise among all who ask for the same organ;
 * `prefetch` is a queue of calls to it. A page receives an address to read from, and progress is
 * emitted along the way.
 */
import { join } from "node:path";
import { z } from "zod";
import type {
  AvailableOrgan,
  OrganEnsureResult,
  OrganProgress,
  ThreedReply,
} from "../../../bridge/records/threed.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { fixedAddresses } from "../../common/fixed-addresses.ts";
import { readJsonOrNull } from "../../common/json-file.ts";
import { recordOf } from "../../common/loose-values.ts";
import { isSuccess, rawGet, readBody } from "../../common/raw-request.ts";
import { inTurn } from "../../common/turns.ts";
import { cachedAssetUrl, type VerifiedAssetCache } from "../cache/index.ts";
import { digest } from "../catalog/records.ts";
import { organIdForm, organType, shippedOrganFile } from "./shipped.ts";
import { type ReferenceOrgan, referenceOrgans, type Sex } from "./table.ts";

/**
 * The limit for a download, and also for the sizes accepted from the index file.
 */
const largestModel = 80 * 1024 ** 2;
const downloadsAtOnce = 3;

const organId = z.string().regex(organIdForm);
const organRequest = z.strictObject({ organId });
/**
 * With the `never`, a request that has a sex and an empty or malformed `organIds` fits neither
 * form. Otherwise the second form would drop the unknown key and fetch everything for that sex.
 */
const prefetchRequest = z.union([
  z.object({ organIds: z.array(organId).min(1).max(referenceOrgans.length) }),
  z.object({ sex: z.enum(["female", "male"]), organIds: z.never().optional() }),
]);
const indexEntry = z.object({
  sha256: digest,
  byteSize: z.int().min(1).max(largestModel),
  file: z.string(),
});
type OrganIndex = Map<string, z.infer<typeof indexEntry>>;

/** With the size that the atlas had announced. */
class DownloadError extends Error {
  readonly totalBytes: number;
  constructor(message: "Download failed." | "Download rejected.", totalBytes = 0) {
    super(message);
    this.totalBytes = totalBytes;
  }
}

const addressOf = ({ path }: ReferenceOrgan) => `https://${fixedAddresses.atlas.host}${path}`;

/** Makes organs readable for a page: from beside the application, from the cache, or from the atlas. */
export class ReferenceOrganStore {
  readonly #cache: VerifiedAssetCache;
  readonly #shippedDirectory: string;
  readonly #emit: (progress: OrganProgress) => void;
  readonly #indexPath: string;
  readonly #inflight = new Map<string, Promise<OrganEnsureResult>>();
  /**
   * One chain for all prefetches. It relies on `ensure` answering failures instead of throwing:
   * after a rejection, the later `then` callbacks would be skipped.
   */
  #prefetchQueue: Promise<unknown> = Promise.resolve();

  constructor(
    cache: VerifiedAssetCache,
    shippedDirectory: string,
    onProgress: (progress: OrganProgress) => void,
  ) {
    this.#cache = cache;
    this.#shippedDirectory = shippedDirectory;
    this.#emit = onProgress;
    this.#indexPath = join(cache.root, "hra-index.json");
  }

  /** The organs that need no download. */
  async status(): Promise<{ ok: true; cached: Record<string, AvailableOrgan> }> {
    const index = await this.#readIndex();
    const cached: Record<string, AvailableOrgan> = {};
    for (const organ of referenceOrgans) {
      // A mere listing passes `touch` as false, where `#ensureFresh` passes true. An organ found
      // in neither place is left out of `cached`.
      const found = (await this.#cached(organ, index, false)) ?? (await this.#shipped(organ));
      if (found) cached[organ.id] = found;
    }
    return { ok: true, cached };
  }

  /** Whoever asks for an organ that is on its way joins that download. Never fails. */
  async ensure(request: unknown): Promise<OrganEnsureResult> {
    const id = organRequest.safeParse(request).data?.organId;
    if (!id) return { ok: false, error: "Invalid organ request." };
    const organ = referenceOrgans.find(row => row.id === id);
    if (!organ) return { ok: false, error: "Unknown reference organ." };
    // Nothing is awaited between the look-up and the `set`, so two callers cannot both start a
    // download. The entry goes once the work has settled, which lets a failed organ be tried
    // again.
    const running =
      this.#inflight.get(id) ?? this.#ensureFresh(organ).finally(() => this.#inflight.delete(id));
    this.#inflight.set(id, running);
    return running;
  }

  /** Answers at once; the downloads follow in the background, after those asked for before. */
  async prefetch(request: unknown): Promise<ThreedReply<{ queued: string[] }>> {
    const { data } = prefetchRequest.safeParse(request);
    if (!data) return { ok: false, error: "Invalid prefetch request." };
    const queued = data.organIds ?? (await this.#unshippedIds(data.sex));
    // The three loops below draw from this one iterator, so no place in the list is worked on
    // twice: of five organs three start at once, and the fourth goes to whichever loop is free
    // first.
    const waiting = queued.values();
    const work = async () => {
      for (const id of waiting) await this.ensure({ organId: id });
    };
    this.#prefetchQueue = this.#prefetchQueue.then(() =>
      Promise.all(Array.from({ length: downloadsAtOnce }, work)),
    );
    return { ok: true, queued };
  }

  /** The folder is looked at: an installation may have come without its organs. */
  async #unshippedIds(sex: Sex): Promise<string[]> {
    const organs = referenceOrgans.filter(organ => organ.sex === sex && !organ.bundled);
    const shipped = await Promise.all(organs.map(organ => this.#shipped(organ)));
    // `Promise.all` keeps the order of `organs`, so the same index belongs to the same organ.
    return organs.filter((_, index) => !shipped[index]).map(({ id }) => id);
  }

  async #ensureFresh(organ: ReferenceOrgan): Promise<OrganEnsureResult> {
    const organId = organ.id;
    try {
      // The index file is read only if no shipped model was found.
      const known =
        (await this.#shipped(organ)) ?? (await this.#cached(organ, await this.#readIndex(), true));
      const { sha256, byteSize } = known ?? (await this.#download(organ));
      this.#emit({ organId, state: "done", loadedBytes: byteSize, totalBytes: byteSize });
      // A shipped model has no hash. The word "shipped" in its place, set by `#shipped`, leads to
      // an address made from the organ's id instead of from its content.
      const url = sha256 === "shipped" ? `threed-asset://hra/${organId}` : cachedAssetUrl(sha256);
      return { ok: true, organId, url, sha256, byteSize, cached: known !== undefined };
    } catch (cause) {
      // An error of any other kind is replaced by the general message, so no inner detail reaches
      // the page.
      const { message: error, totalBytes } =
        cause instanceof DownloadError ? cause : new DownloadError("Download failed.");
      this.#emit({ organId, state: "error", loadedBytes: 0, totalBytes, error });
      return { ok: false, error, code: "DOWNLOAD_FAILED" };
    }
  }

  async #shipped({ id, bundled }: ReferenceOrgan): Promise<AvailableOrgan | undefined> {
    const file = bundled ? undefined : await shippedOrganFile(this.#shippedDirectory, id);
    return file && { sha256: "shipped", byteSize: file.byteSize };
  }

  /** A model of another version of the organ does not count. */
  async #cached(
    organ: ReferenceOrgan,
    index: OrganIndex,
    touch: boolean,
  ): Promise<AvailableOrgan | undefined> {
    const known = index.get(organ.id);
    // The address contains the version: when the table moves an organ from 1.2 to 1.3, its old
    // entry no longer matches and the new model is fetched. An entry also does not count when the
    // cache no longer has its content.
    if (known?.file !== addressOf(organ) || !(await this.#cache.get(known.sha256, { touch })))
      return undefined;
    return { sha256: known.sha256, byteSize: known.byteSize };
  }

  async #download(organ: ReferenceOrgan): Promise<AvailableOrgan> {
    this.#emit({ organId: organ.id, state: "start", loadedBytes: 0, totalBytes: 0 });
    const file = addressOf(organ);
    // The atlas names no digest: the hash only names the content.
    const { hash, byteSize } = await this.#cache.storeVerifiedBytes(
      await fetchModel(file),
      organType,
    );
    // Several downloads may end close together. Each reads the index again within its turn; with a
    // copy read earlier it would write back a file that lacks the others' entries. The bytes are
    // stored before this, so the index does not name content that was never written.
    await inTurn(`organs of ${this.#indexPath}`, async () => {
      const index = (await this.#readIndex()).set(organ.id, { sha256: hash, byteSize, file });
      await writeFileAtomic(this.#indexPath, `${JSON.stringify(Object.fromEntries(index))}\n`);
    });
    return { sha256: hash, byteSize };
  }

  async #readIndex(): Promise<OrganIndex> {
    const stored = Object.entries(recordOf(await readJsonOrNull(this.#indexPath)));
    return new Map(
      stored.flatMap(([id, entry]) => {
        // Entries are judged one by one: a malformed one is dropped, its organ counts as absent,
        // and the others stay usable. The next write leaves it out of the file too.
        const { data } = indexEntry.safeParse(entry);
        return data && organIdForm.test(id) ? [[id, data]] : [];
      }),
    );
  }
}

async function fetchModel(address: string): Promise<Uint8Array> {
  const response = await rawGet(address, { certificate: fixedAddresses.atlas.certificate });
  // A missing length counts as 0 and passes the check below, which is why `readBody` is given the
  // limit as well.
  const announced = Number(response.headers["content-length"] ?? 0);
  // Both errors are made ahead, so that whichever is thrown carries the announced size to the
  // progress report.
  const failed = new DownloadError("Download failed.", announced);
  const rejected = new DownloadError("Download rejected.", announced);
  if (!isSuccess(response) || announced > largestModel) {
    response.destroy();
    // A redirect is not followed: it could lead to any host.
    throw response.headers.location ? failed : rejected;
  }
  const bytes = await readBody(response, largestModel).catch(() => Promise.reject(failed));
  if (!bytes?.length) throw rejected;
  return bytes;
}
