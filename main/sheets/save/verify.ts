/** The proof that a written package differs from its source in what was planned, and in nothing else. */
import type { ArchiveEntry, SaveArchiveRequest } from "../sidecar/protocol.ts";

export type ArchiveChanges = Pick<SaveArchiveRequest, "replacements" | "removals" | "additions">;

type Entries = readonly ArchiveEntry[];

const byName = (entries: Entries) => new Map(entries.map(entry => [entry.name, entry]));

function isStoredAlike(entry: ArchiveEntry, other: ArchiveEntry | undefined): boolean {
  return (
    entry.crc32 === other?.crc32 &&
    entry.compressedSize === other.compressedSize &&
    entry.uncompressedSize === other.uncompressedSize
  );
}

/** Whether two listings are of the same package. */
export function manifestsMatch(manifest: Entries, beforeEntries: Entries): boolean {
  const known = byName(manifest);
  return (
    manifest.length === beforeEntries.length &&
    beforeEntries.every(entry => isStoredAlike(entry, known.get(entry.name)))
  );
}

/** Fails at the first entry that is not as planned. */
export function verifySavedEntries(
  changes: ArchiveChanges,
  beforeEntries: Entries,
  afterEntries: Entries,
): void {
  const [before, after] = [byName(beforeEntries), byName(afterEntries)];
  const removed = new Set(changes.removals);
  const replaced = new Set(changes.replacements.map(({ name }) => name));
  const added = new Set(changes.additions.map(({ name }) => name));
  for (const [name, entry] of before) {
    if (removed.has(name)) {
      if (after.has(name)) abort(`should have removed ${name} but did not`);
    } else if (!after.has(name)) abort(`would drop ${name}`);
    else if (!replaced.has(name) && !isStoredAlike(entry, after.get(name)))
      abort(`would unexpectedly modify ${name}`);
  }
  for (const name of added) {
    if (before.has(name)) abort(`should have created ${name} but it already existed`);
    if (!after.has(name)) abort(`should have created ${name} but did not`);
  }
  for (const name of after.keys())
    if (!before.has(name) && !added.has(name)) abort(`would unexpectedly create ${name}`);
}

function abort(what: string): never {
  throw new Error(`Saving ${what} — aborted.`);
}
