import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { withFewFiles } from "../../common/few-files.ts";
import { layout, pathsFor, readEntry, regularFile, remove } from "./folders.ts";

const stalePartialAgeMs = 7 * 24 * 60 * 60_000;

/** What can be evicted at once: an entry, or a download that was given up. */
interface Candidate {
  readonly hash: string;
  readonly paths: readonly string[];
  readonly bytes: number;
  readonly age: number;
}

export interface Sweep {
  readonly root: string;
  readonly now: number;
  /** Asked anew right before each removal: a pin may come at any moment. */
  isPinned(hash: string): boolean;
}

/** Removes what does not belong in the cache's folders, then the oldest of the rest until it fits the target. */
export async function reconcile(sweep: Sweep, target: number): Promise<void> {
  const hashes = await hashesIn(sweep);
  const found = await Promise.all(
    [...hashes].map(hash => withFewFiles(() => candidatesOf(sweep, hash))),
  );
  const candidates = found.flat().sort((a, b) => a.age - b.age || a.hash.localeCompare(b.hash));
  let total = candidates.reduce((sum, { bytes }) => sum + bytes, 0);
  for (const { hash, paths, bytes } of candidates) {
    if (total <= target) return;
    if (sweep.isPinned(hash)) continue;
    await remove(...paths);
    total -= bytes;
  }
}

/** Every hash that has a file. Stray names go, but not the temporary file of a write that may be under way. */
async function hashesIn({ root }: Sweep): Promise<Set<string>> {
  const hashes = new Set<string>();
  for (const [folder, ending] of Object.values(layout)) {
    for (const name of await readdir(join(root, folder))) {
      const path = join(root, folder, name);
      const [hash = ""] = /^[0-9a-f]{64}/.exec(name) ?? [];
      if (hash && name === hash + ending) hashes.add(hash);
      else if (!(await isBeingWritten(path))) await remove(path);
    }
  }
  return hashes;
}

async function isBeingWritten(path: string): Promise<boolean> {
  return path.endsWith(".tmp") && Date.now() - ((await regularFile(path))?.mtimeMs ?? 0) < 60_000;
}

async function candidatesOf({ root, now, isPinned }: Sweep, hash: string): Promise<Candidate[]> {
  const { data, metadata, partial } = pathsFor(root, hash);
  const wasPinned = isPinned(hash);
  const [stored, staged] = await Promise.all([readEntry(root, hash), regularFile(partial)]);
  const isKept = wasPinned || isPinned(hash);
  const candidates: Candidate[] = [];
  if (staged && (isKept || now - staged.mtimeMs <= stalePartialAgeMs)) {
    candidates.push({ hash, paths: [partial], bytes: staged.size, age: staged.mtimeMs });
  } else if (!isKept && (staged || !stored)) await remove(partial);
  if (stored) {
    candidates.push({
      hash,
      paths: [data, metadata],
      bytes: stored.bytes,
      age: Date.parse(stored.entry.lastAccess),
    });
  } else if (!isKept && !isPinned(hash)) await remove(data, metadata);
  return candidates;
}
