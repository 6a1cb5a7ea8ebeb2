/** Model files by the SHA-256 of their bytes. A file becomes an entry only after it was hashed and found to be that. */
import { rename, writeFile } from "node:fs/promises";
import { resolve } from "node:path";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { bytesSource, sha256Of, withFileSource } from "../../common/byte-source.ts";
import { inTurn } from "../../common/turns.ts";
import { privateWrite } from "../project/paths.ts";
import { makeFolders, pathsFor, readEntry, regularFile, remove } from "./folders.ts";
import { reconcile } from "./reconcile.ts";
import {
  contentType,
  type VerifiedAssetEntry,
  type VerifiedAssetMetadata,
  VerifiedCacheError,
} from "./records.ts";

export { VerifiedCacheError } from "./records.ts";

export function cachedAssetUrl(hash: string): string {
  return `threed-asset://cache/${hash}`;
}

export class VerifiedAssetCache {
  readonly root: string;
  readonly #maxBytes: number;
  readonly #now: () => Date;
  readonly #pins = new Map<string, number>();

  constructor({ root = "", maxBytes = 2 ** 31, now = () => new Date() }) {
    this.root = resolve(root);
    this.#maxBytes = maxBytes;
    this.#now = now;
  }

  /** Keeps the files of a hash from every clean-up until the function that it gives is called. */
  pin(hash: string): () => void {
    const count = (by: number) => {
      const pins = (this.#pins.get(hash) ?? 0) + by;
      if (pins) this.#pins.set(hash, pins);
      else this.#pins.delete(hash);
    };
    count(1);
    let isHeld = true;
    return () => {
      if (isHeld) count(-1);
      isHeld = false;
    };
  }

  isPinned(hash: string): boolean {
    return this.#pins.has(hash);
  }

  /** Where a download of this hash is written until it is promoted. */
  async stagingPathFor(hash: string): Promise<string> {
    const { partial } = pathsFor(this.root, hash);
    await makeFolders(this.root);
    return partial;
  }

  /** The entry of a hash, which counts as used unless `touch` is false. Files that are out of step go. */
  async get(hash: string, { touch = true } = {}): Promise<VerifiedAssetEntry | null> {
    const { data, metadata } = pathsFor(this.root, hash);
    // A pinned hash may be between the arrival of its data and that of its metadata.
    const wasPinned = this.isPinned(hash);
    const { entry } = (await readEntry(this.root, hash)) ?? {};
    if (!entry && !wasPinned && !this.isPinned(hash)) await remove(data, metadata);
    if (!entry || !touch) return entry ?? null;
    return this.#pinned(hash, () => this.#writeMetadata(entry)).catch(() => entry);
  }

  /** Stores bytes that are in memory under their own hash. */
  async storeVerifiedBytes(bytes: Uint8Array, type: string): Promise<VerifiedAssetEntry> {
    const hash = await sha256Of(bytesSource(bytes));
    // Two organs may be the same file.
    return inTurn(`asset ${hash}`, () =>
      this.#pinned(hash, async () => {
        await writeFile(await this.stagingPathFor(hash), bytes, { mode: 0o600 });
        return this.promotePartial(hash, type, bytes.length);
      }),
    );
  }

  /** Makes an entry of a whole download. One whose bytes are not what the hash says is removed. */
  async promotePartial(hash: string, type: string, byteSize: number): Promise<VerifiedAssetEntry> {
    const { data, metadata, partial } = pathsFor(this.root, hash);
    if (!contentType.safeParse(type).success) throw new VerifiedCacheError("INVALID_CONTENT_TYPE");
    return this.#pinned(hash, async () => {
      if ((await regularFile(partial))?.size !== byteSize)
        throw new VerifiedCacheError("INVALID_PARTIAL");
      const isRight = (await withFileSource(partial, sha256Of)) === hash;
      const known = isRight && (await this.get(hash, { touch: false }));
      if (!isRight || known) await remove(partial);
      if (!isRight) throw new VerifiedCacheError("HASH_MISMATCH");
      if (known) return known;
      await remove(data);
      await rename(partial, data);
      const entry = await this.#writeMetadata({ hash, byteSize, contentType: type }).catch(
        async () => {
          await remove(data, metadata);
          throw new VerifiedCacheError("CACHE_WRITE_FAILED");
        },
      );
      await this.reconcile();
      return entry;
    });
  }

  /** Repairs the folders, and evicts what was used longest ago until the rest fits. */
  async reconcile(target = this.#maxBytes): Promise<void> {
    await makeFolders(this.root);
    const sweep = {
      root: this.root,
      now: this.#now().getTime(),
      isPinned: this.isPinned.bind(this),
    };
    await reconcile(sweep, target);
  }

  async #pinned<T>(hash: string, work: () => Promise<T>): Promise<T> {
    const release = this.pin(hash);
    return work().finally(release);
  }

  async #writeMetadata(
    about: Omit<VerifiedAssetMetadata, "lastAccess">,
  ): Promise<VerifiedAssetEntry> {
    const { hash, byteSize, contentType } = about;
    const { data, metadata } = pathsFor(this.root, hash);
    const stored = { hash, byteSize, contentType, lastAccess: this.#now().toISOString() };
    await writeFileAtomic(metadata, JSON.stringify(stored), privateWrite);
    return { ...stored, path: data };
  }
}
