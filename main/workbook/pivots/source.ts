/*
 * Finds and edits the sheet reference of a pivot cache, and loads the source rows of a pivot as
 * plain values. For the rows, the sheet name leads through the workbook's sheet list and
 * relationships to the worksheet part, whose cells are then resolved against the shared strings.
 */
import { editElement, ownAttribute, sliceOf } from "../../common/xml/patch.ts";
import { decodeXml } from "../../common/xml/tags.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import { readRelationships, relatedParts, relationshipIdOf } from "../package/relationships.ts";
import { readSheetList } from "../sheets/sheet-list.ts";
import { fromStoredText, readStringItem } from "../worksheet/cell-text.ts";
import { splitWorksheet } from "../worksheet/frame.ts";
import { cellsOf, rowsOf } from "../worksheet/rows.ts";
import type { PivotLayout } from "./layout.ts";

/** The sheet that a `worksheetSource` reads, in lower case; nothing when it reads a name or another file. */
export function pivotSourceSheet(source: string): string | undefined {
  return relationshipIdOf(source) ? undefined : ownAttribute(source, "sheet")?.toLowerCase();
}

/** Edits the `worksheetSource` of a cache definition, if it reads that sheet. */
export function editPivotSource(
  cacheXml: string,
  sheetName: string,
  change: (source: string) => string,
): string {
  // A source that reads a name or another file yields undefined, matches no sheet and stays as it
  // is.
  return editElement(cacheXml, "worksheetSource", source =>
    pivotSourceSheet(source) === sheetName.toLowerCase() ? change(source) : source,
  );
}

/**
 * Null is a cell without a value. Booleans arrive as the numbers 1 and 0, errors as their text.
 */
export type SourceValue = string | number | null;

/** The rows below the header of a pivot's source, read in one pass; none when the sheet is not there. */
export async function readSourceRows(
  overlay: PackageOverlay,
  { sourceSheetName, sourceArea: area }: PivotLayout,
): Promise<SourceValue[][]> {
  const sheet = readSheetList(await overlay.readText(workbookPath)).find(
    ({ name }) => name === sourceSheetName,
  );
  const path = (await readRelationships(overlay, workbookPath)).find(
    ({ id }) => id === sheet?.relationshipId,
  )?.path;
  if (!path || !overlay.has(path) || !(await overlay.canPatch(path))) return [];
  const { rows } = splitWorksheet(await overlay.readText(path));
  const strings = await readSharedStrings(overlay);
  const width = area.endColumn - area.startColumn + 1;
  // Worksheets leave out empty rows and cells, so the table starts full of nulls. The header is
  // not counted: A1:C4 gives three rows of three.
  const table = Array.from({ length: area.endRow - area.startRow }, () =>
    new Array<SourceValue>(width).fill(null),
  );
  for (const row of rowsOf(rows)) {
    // Stopping here relies on rows being stored in ascending order.
    if (row.index > area.endRow) break;
    // The header row gives -1 and rows above it less, so both find no entry and are skipped.
    const values = table[row.index - area.startRow - 1];
    if (!values) continue;
    const rowXml = sliceOf(rows, row);
    for (const cell of cellsOf(rowXml))
      if (cell.index >= area.startColumn && cell.index <= area.endColumn)
        values[cell.index - area.startColumn] = readCellValue(sliceOf(rowXml, cell), strings);
  }
  return table;
}

async function readSharedStrings(overlay: PackageOverlay): Promise<string[]> {
  const [path] = await relatedParts(overlay, workbookPath, "sharedStrings");
  // Cells refer to strings by position, so an empty self-closed item must be matched as well, or
  // all later ones would shift.
  const items = path && (await overlay.readText(path)).match(/<si\s*\/>|<si[\s>].*?<\/si>/gs);
  return items ? items.map(readStringItem) : [];
}

function readCellValue(cell: string, strings: readonly string[]): SourceValue {
  const type = /^<c[^>]*?\st=["'](\w+)/.exec(cell)?.[1];
  // Inline text has no v element and would otherwise be taken for an empty cell.
  if (type === "inlineStr") return readStringItem(cell);
  const stored = /<v(?:\s[^>]*)?>([^<]+)/.exec(cell)?.[1];
  if (stored === undefined) return null;
  if (type === "s") return strings[Number(stored)] ?? null;
  // A formula's text result, marked str, stays text even if it looks like a number, so 007 keeps
  // its zeros.
  return type !== "str" && Number.isFinite(Number(stored))
    ? Number(stored)
    : fromStoredText(decodeXml(stored));
}
