import { opendir, stat } from "node:fs/promises";
import { join } from "node:path";
import type { DocumentKind, LibraryEntry } from "../../../bridge/records/documents.ts";
import { kindOfFile } from "../../common/file-types.ts";

export const SCAN_MAX_FILES = 500;
const SCAN_MAX_DEPTH = 4;
const SCAN_SKIP_FOLDERS = new Set([
  "node_modules",
  ".git",
  ".obsidian",
  "$RECYCLE.BIN",
  "System Volume Information",
]);

interface Candidate {
  readonly name: string;
  readonly folder: string;
  readonly kind: DocumentKind;
}

/**
 * The documents in and below a folder, those nearest to it first; what cannot be read is left out. Folders of one
 * depth are read side by side.
 */
export async function scanDocumentFolder(root: string): Promise<LibraryEntry[]> {
  const found: LibraryEntry[] = [];
  let folders = [""];
  for (let depth = 0; depth <= SCAN_MAX_DEPTH && folders.length; depth++) {
    const below: string[] = [];
    for (const group of groupsOf(folders, 64)) {
      const listings = await Promise.all(group.map(folder => listFolder(root, folder)));
      below.push(...listings.flatMap(listing => listing.folders));
      for (const some of groupsOf(
        listings.flatMap(listing => listing.documents),
        SCAN_MAX_FILES,
      )) {
        const entries = await Promise.all(some.map(candidate => libraryEntry(root, candidate)));
        found.push(...entries.filter(entry => entry !== undefined));
        if (found.length >= SCAN_MAX_FILES) return found.slice(0, SCAN_MAX_FILES);
      }
    }
    folders = below;
  }
  return found;
}

/** Reads in pieces: a folder of 50,000 files would hold up the main loop in one. */
async function listFolder(root: string, folder: string) {
  const folders: string[] = [];
  const documents: Candidate[] = [];
  try {
    for await (const entry of await opendir(join(root, folder), { bufferSize: 1024 })) {
      const { name } = entry;
      // An open document of Office lies beside a small file of its name, which holds only who has it open.
      if (/^(\.|~\$)/.test(name) || SCAN_SKIP_FOLDERS.has(name)) continue;
      const kind = kindOfFile(name);
      if (entry.isDirectory()) folders.push(join(folder, name));
      else if (kind) documents.push({ name, folder, kind });
    }
  } catch {
    // A folder that cannot be read, or no longer: what was found in it counts.
  }
  return { folders, documents };
}

async function libraryEntry(
  root: string,
  { name, folder, kind }: Candidate,
): Promise<LibraryEntry | undefined> {
  const path = join(root, folder, name);
  const found = await stat(path).catch(() => undefined);
  if (!found?.isFile()) return undefined;
  return { path, name, kind, size: found.size, at: found.mtimeMs, folder };
}

function* groupsOf<T>(items: readonly T[], size: number): Generator<T[]> {
  for (let i = 0; i < items.length; i += size) yield items.slice(i, i + size);
}
