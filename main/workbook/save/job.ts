import type { PackageOverlay } from "../package/overlay.ts";
import type { WorkbookEdits } from "../records/save.ts";
import type { SaveSheets } from "../sheets/index.ts";
import type { SheetPart } from "../sheets/sheet-list.ts";
import type { StyleSheetInterner } from "../styles/interner.ts";

/** What the steps of one save share. */
export interface SaveJob {
  readonly edits: WorkbookEdits;
  readonly overlay: PackageOverlay;
  readonly sheets: SaveSheets;
  readonly styles: Pick<StyleSheetInterner, "resolveStyle" | "internDxf">;
}

interface OnSheet {
  readonly sheetId: string;
}

/** Each record with its sheet, in order. What concerns a sheet that the save removes is left out. */
export function withSheet<T extends OnSheet>(
  sheets: SaveSheets,
  records: readonly T[] = [],
): [SheetPart, T][] {
  return records.flatMap(record => {
    const sheet = sheets.partOf(record.sheetId);
    return sheet ? [[sheet, record]] : [];
  });
}

/** The same with the records of each sheet together. */
export function bySheet<T extends OnSheet>(
  sheets: SaveSheets,
  records: readonly T[] = [],
): [SheetPart, T[]][] {
  const groups = [...Map.groupBy(records, record => record.sheetId)].map(([sheetId, group]) => ({
    sheetId,
    group,
  }));
  return withSheet(sheets, groups).map(([sheet, { group }]) => [sheet, group]);
}
