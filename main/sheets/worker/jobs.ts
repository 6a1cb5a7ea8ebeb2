/** What runs in the host's worker. Large texts come and go as files. */
import { readFile, writeFile } from "node:fs/promises";
import type { CsvSeparator } from "../../common/delimited.ts";
import { decodeTextBytes } from "../../common/text-encoding.ts";
import {
  applyWorkbookEdits,
  parsePivotDefinition,
  setShortDatePattern,
} from "../../workbook/index.ts";
import type { WorkbookEdits } from "../../workbook/records/index.ts";
import { csvToWorkbook } from "../csv/workbook.ts";
import type { ArchiveChanges } from "../save/verify.ts";
import type { ArchiveEntry } from "../sidecar/protocol.ts";
import { readPartFile, writeEntryContentFiles } from "./part-files.ts";
import { createArchiveSourceReader, type Extract, type Scan } from "./source.ts";

interface WorkbookSaveJob {
  /** Of the package that the save starts from. */
  readonly entries: readonly ArchiveEntry[];
  readonly edits: WorkbookEdits;
  readonly sheetNames: ReadonlyMap<string, string>;
  readonly shortDatePattern: string;
  /** Where the new contents are written. */
  readonly folder: string;
}

export function wake(): void {}

/** What the sidecar has to change in a package for it to hold the edits. */
export async function planSave(
  { entries, edits, sheetNames, shortDatePattern, folder }: WorkbookSaveJob,
  extract: Extract,
  scan: Scan,
): Promise<ArchiveChanges & { touchedEntries: string[] }> {
  setShortDatePattern(shortDatePattern);
  const plan = await applyWorkbookEdits(
    createArchiveSourceReader(entries, extract, scan),
    edits,
    sheetNames,
  );
  return {
    replacements: await writeEntryContentFiles(folder, "replace", plan.replaced),
    additions: [
      ...(await writeEntryContentFiles(folder, "add", plan.added)),
      ...(await writeEntryContentFiles(folder, "add-bin", plan.addedBinary)),
    ],
    removals: [...plan.removedEntries],
    touchedEntries: [...plan.touchedEntries],
  };
}

export async function readPivot(tableFile: string, cacheFile: string) {
  return parsePivotDefinition(await readPartFile(tableFile), await readPartFile(cacheFile));
}

/**
 * Writes a CSV file as a workbook of one sheet, and tells what parts its fields. The language of the interface hints at
 * its encoding.
 */
export async function importCsv(
  path: string,
  target: string,
  language: string,
): Promise<CsvSeparator> {
  const text = decodeTextBytes(await readFile(path), language);
  const { bytes, separator } = await csvToWorkbook(text);
  await writeFile(target, bytes);
  return separator;
}
