/** The tables and pivot tables of a sheet. */
import { firstChild } from "../../../main/common/xml/tree.ts";
import type { PivotTableMeta, TableMeta } from "../../../main/workbook/records/index.ts";
import { fromStoredText } from "../../../main/workbook/worksheet/cell-text.ts";
import type { Book } from "../book/book.ts";
import { pivotLook, tableLook } from "../book/table-styles.ts";
import { partsOfKind } from "../package/package.ts";
import { listOf, notOff, on, rangeOf, wholeIn } from "../package/xml.ts";
import type { Sheet } from "./sheet.ts";

export async function readTables(book: Book, sheet: Sheet): Promise<TableMeta[]> {
  const paths = partsOfKind(sheet.relationships, "table");
  // The parts are loaded together, yet the tables keep the order of the relationships. One without
  // a readable range is left out.
  return (await Promise.all(paths.map(path => book.parts.xml(path)))).flatMap(table => {
    const { ref, name, displayName, headerRowCount, totalsRowCount } = table?.attributes ?? {};
    const range = rangeOf(ref);
    if (!range) return [];
    const style = firstChild(table, "tableStyleInfo");
    // The two column fills are taken out of the look because the style defines them whether or not
    // the table shows them. They are put back below only if the table turns them on.
    const { firstColumnFill, lastColumnFill, ...look } = tableLook(book, style?.attributes.name);
    // A missing header count means one header row, while a written 0 stays 0. The totals count has
    // a lower bound of 1, so the field is only meant for tables that have a totals row.
    return {
      range,
      name: displayName ?? name,
      columns: listOf(table, "tableColumns").map(({ attributes }) =>
        fromStoredText(attributes.name ?? ""),
      ),
      headerRowCount: wholeIn(headerRowCount) ?? 1,
      totalsRowCount: wholeIn(totalsRowCount, 1),
      showRowStripes: on(style, "showRowStripes"),
      showColumnStripes: on(style, "showColumnStripes"),
      styleName: style?.attributes.name,
      ...look,
      firstColumnFill: on(style, "showFirstColumn") ? firstColumnFill : undefined,
      lastColumnFill: on(style, "showLastColumn") ? lastColumnFill : undefined,
    };
  });
}

export async function readPivots(book: Book, sheet: Sheet): Promise<PivotTableMeta[]> {
  const pivots: PivotTableMeta[] = [];
  for (const path of partsOfKind(sheet.relationships, "pivotTable")) {
    const pivot = await book.parts.xml(path);
    const { ref, firstDataRow } = firstChild(pivot, "location")?.attributes ?? {};
    // Without a place on the sheet there is nothing to show.
    if (!ref) continue;
    const style = firstChild(pivot, "pivotTableStyleInfo");
    // As with tables, the stripe fill is held back until the pivot table itself asks for row
    // stripes.
    const { stripeFill, ...look } = pivotLook(book, style?.attributes.name);
    // The cache is found through the relationships of the pivot part, not those of the sheet. The
    // path is null if there is none.
    const [cachePath] = partsOfKind(await book.parts.relationships(path), "pivotCacheDefinition");
    pivots.push({
      path,
      cachePath: cachePath ?? null,
      outputRef: ref,
      name: pivot?.attributes.name,
      ...look,
      stripeFill: on(style, "showRowStripes") ? stripeFill : undefined,
      styled: Boolean(style?.attributes.name),
      firstDataRow: wholeIn(firstDataRow),
      rowGrandTotals: notOff(pivot, "rowGrandTotals"),
    });
  }
  return pivots;
}
