/** What copied cells bring along beside their content and formats. */
import { changeLines, mergeAll } from "./lines.ts";
import { type CellRange, layoutOf, type Sheet } from "./model.ts";
import {
  around,
  heightOf,
  isWholeColumns,
  isWholeRows,
  numbers,
  rangeAt,
  sizeOf,
  widthOf,
} from "./ranges.ts";

export interface CopiedLayout {
  /** The merged areas that were selected whole, counted from the first copied cell. */
  readonly merges: readonly CellRange[];
  /** The sizes of rows or columns, where these were selected whole. */
  readonly heights?: readonly (number | undefined)[];
  readonly widths?: readonly (number | undefined)[];
}

/** `copied` is the part of the selection that is in use. */
export function layoutCopied(sheet: Sheet, selected: CellRange, copied: CellRange): CopiedLayout {
  const { merges, rows, columns } = layoutOf(sheet);
  const { defaultColumnWidth } = sheet.file.meta;
  const heightAt = (row: number) => (rows.get(row)?.fixed ? rows.get(row)?.size : undefined);
  const widthAt = (column: number) => columns.get(column)?.size ?? defaultColumnWidth ?? undefined;
  return {
    merges: merges
      .filter(merge => sizeOf(around(selected, merge)) === sizeOf(selected))
      .map(merge =>
        rangeAt(
          { row: merge.startRow - copied.startRow, column: merge.startColumn - copied.startColumn },
          heightOf(merge),
          widthOf(merge),
        ),
      ),
    heights: isWholeRows(selected)
      ? numbers(copied.startRow, copied.endRow).map(heightAt)
      : undefined,
    widths: isWholeColumns(selected)
      ? numbers(copied.startColumn, copied.endColumn).map(widthAt)
      : undefined,
  };
}

/** Gives a range the layout of the cells that were pasted there, from its first cell on. */
export function withCopiedLayout(
  sheet: Sheet,
  { merges, heights, widths }: CopiedLayout,
  { startRow, startColumn }: CellRange,
): Sheet {
  const merged = mergeAll(
    sheet,
    merges.map(merge =>
      rangeAt(
        { row: merge.startRow + startRow, column: merge.startColumn + startColumn },
        heightOf(merge),
        widthOf(merge),
      ),
    ),
  );
  const tall = withSizes(merged, "rows", startRow, heights);
  return withSizes(tall, "columns", startColumn, widths);
}

function withSizes(
  sheet: Sheet,
  axis: "rows" | "columns",
  first: number,
  sizes: CopiedLayout["widths"] = [],
): Sheet {
  const kind = axis === "rows" ? "set-row-size" : "set-col-size";
  const before = layoutOf(sheet)[axis];
  return sizes.reduce<Sheet>((sized, size, i) => {
    const index = first + i;
    if (size === before.get(index)?.size) return sized;
    return changeLines(sized, { kind, start: index, end: index, size: size ?? null });
  }, sheet);
}
