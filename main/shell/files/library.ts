import { stat } from "node:fs/promises";
import type { LibraryEntry, RecentFile } from "../../../bridge/records/documents.ts";
import { isOpenDraft } from "../../common/documents/index.ts";
import { resolveDefaultSaveDir } from "../../common/save-locations.ts";
import { SCAN_MAX_FILES, scanDocumentFolder } from "./folder-scan.ts";
import { loadRecentFiles } from "./recent-files.ts";

/** The user's documents on this computer, newest first: those in the save folder and those opened lately. */
export async function scanPersonalLibrary(): Promise<LibraryEntry[]> {
  const scanned = await scanDocumentFolder(await resolveDefaultSaveDir());
  return mergeWithRecents(
    scanned.filter(({ path }) => !isOpenDraft(path)),
    loadRecentFiles(),
  );
}

/** Adds the recent files that still exist and were not scanned. One file under two spellings counts once. */
export async function mergeWithRecents(
  scanned: readonly LibraryEntry[],
  recent: readonly RecentFile[],
): Promise<LibraryEntry[]> {
  const known = new Set(scanned.map(entry => entry.path.toLowerCase()));
  const added = recent.filter(({ path }) => {
    const key = path.toLowerCase();
    return !known.has(key) && known.add(key);
  });
  const entries = await Promise.all(
    added.map(async ({ path, name, kind }): Promise<LibraryEntry[]> => {
      const found = await stat(path).catch(() => undefined);
      return found ? [{ path, name, kind, size: found.size, at: found.mtimeMs, folder: "" }] : [];
    }),
  );
  return [...scanned, ...entries.flat()].sort((a, b) => b.at - a.at).slice(0, SCAN_MAX_FILES);
}
