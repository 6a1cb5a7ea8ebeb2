/** A save's way to the disk: the worker plans it, the sidecar packs it, and only a checked package takes the file's place. */
import { createReadStream } from "node:fs";
import { mkdtemp } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { Failure } from "../../common/failures.ts";
import type { WorkbookSaveRequest } from "../../workbook/records/index.ts";
import { type WorkbookSession, workbookShortDatePattern } from "../sessions/session.ts";
import { withWorkFolder } from "../sessions/temporary.ts";
import { sidecar } from "../sidecar/shared.ts";
import { sheetsWorker } from "../worker/index.ts";
import { manifestsMatch, verifySavedEntries } from "./verify.ts";

/** Writes a session's snapshot with the edits, and gives the parts that differ. After a failure the target is as it was. */
export function saveWorkbookArchive(
  { snapshotPath: sourcePath, sheetNames }: WorkbookSession,
  { csvContent: _, ...edits }: WorkbookSaveRequest,
  target: string,
): Promise<string[]> {
  return withWorkFolder("tessora-save-", async folder => {
    const { entries } = await sidecar().archiveManifest(sourcePath);
    const plan = await sheetsWorker(
      "planSave",
      { entries, edits, sheetNames, folder, shortDatePattern: workbookShortDatePattern() },
      name => extractEntry(sourcePath, name, folder),
      (name, needle) => entryContains(sourcePath, name, needle),
    );
    const { touchedEntries, ...changes } = plan;
    const targetPath = join(folder, "output.xlsx");
    const { beforeEntries, afterEntries } = await sidecar().saveArchive({
      sourcePath,
      targetPath,
      ...changes,
    });
    if (!manifestsMatch(entries, beforeEntries))
      throw new Failure("CHANGED_ON_DISK", "The workbook changed on disk while saving — aborted.");
    verifySavedEntries(changes, beforeEntries, afterEntries);
    await writeFileAtomic(target, piecesOf(targetPath), { whenRefused: "fail", retryAfter: [] });
    return touchedEntries;
  });
}

/** The file within a folder that now holds a part of a package; nothing when the package lacks it. */
export async function extractEntry(
  path: string,
  name: string,
  folder: string,
): Promise<string | undefined> {
  const outputDir = await mkdtemp(join(folder, "extract-"));
  const { entries } = await sidecar().readEntries({ path, entries: [name], outputDir });
  return entries[0]?.path;
}

async function entryContains(path: string, name: string, needle: string): Promise<boolean> {
  const { matches } = await sidecar().scanEntries({ path, entries: [name], needle });
  return matches.includes(name);
}

/** Opens the file only when it is read. */
async function* piecesOf(path: string): AsyncIterable<Uint8Array> {
  yield* createReadStream(path, { highWaterMark: 1024 ** 2 });
}
