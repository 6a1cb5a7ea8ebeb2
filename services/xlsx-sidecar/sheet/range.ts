import {
  type CellRange,
  type HyperlinkMeta,
  MAX_READ_CELLS,
  type RangeReadResult,
} from "../../../main/workbook/records/index.ts";
import { lastColumn, lastRow, rangesOverlap } from "../../../main/workbook/references/a1.ts";
import type { SheetSettings } from "./settings.ts";
import type { Sheet } from "./sheet.ts";

/**
 * A range whose rows are read. Rules and validations are those of the whole sheet, as a save replaces them all at
 * once; merges are those that touch the range. Nobody asks for cells beyond the last one, so a merge that stands there
 * comes with the range that holds the edge.
 */
export function describeRange(sheet: Sheet, range: CellRange): RangeReadResult {
  const { cells, settings, rowCount, columnCount } = sheet;
  const { links, merges, conditionalRules, dataValidations, ...ofWholeSheet } = settings;
  const rows = Array.from({ length: range.endRow - range.startRow + 1 }, (_, i) =>
    cells.rowSettings.get(range.startRow + i),
  );
  const reach = {
    ...range,
    endRow: range.endRow < rowCount - 1 ? range.endRow : lastRow,
    endColumn: range.endColumn < columnCount - 1 ? range.endColumn : lastColumn,
  };
  const indexed = cells.isComplete ? cells.lastRow : cells.lastRow - 1;
  return {
    ...ofWholeSheet,
    cells: cells.within(range),
    rows: rows.filter(row => row !== undefined),
    merges: merges.filter(merge => rangesOverlap(merge, reach)).slice(0, MAX_READ_CELLS),
    hyperlinks: linksIn(links, range).take(MAX_READ_CELLS).toArray(),
    conditionalRules: conditionalRules.slice(0, MAX_READ_CELLS),
    dataValidations: dataValidations.slice(0, MAX_READ_CELLS),
    indexedThroughRow: indexed < 0 ? null : indexed,
    indexingComplete: cells.isComplete,
  };
}

function* linksIn(links: SheetSettings["links"], within: CellRange): Generator<HyperlinkMeta> {
  for (const { range, target } of links) {
    if (!rangesOverlap(range, within)) continue;
    const bottom = Math.min(range.endRow, within.endRow);
    const right = Math.min(range.endColumn, within.endColumn);
    for (let row = Math.max(range.startRow, within.startRow); row <= bottom; row++)
      for (let column = Math.max(range.startColumn, within.startColumn); column <= right; column++)
        yield { row, column, target };
  }
}
