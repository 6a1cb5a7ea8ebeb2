/** What copied cells bring along beside their content and formats. */
import { rangesOverlap } from "../../../../main/workbook/references/index.ts";
import { changeLines, mergeAll } from "./lines.ts";
import { holdsClass } from "./lists/list.ts";
import {
  type Book,
  type CellRange,
  type Layout,
  layoutOf,
  type Ruling,
  type Sheet,
  withLayout,
} from "./model.ts";
import {
  heightOf,
  holds,
  isWholeColumns,
  isWholeRows,
  movedBy,
  numbers,
  outside,
  rangeAt,
  widthOf,
  within,
} from "./ranges.ts";
import { copiedRule } from "./saved-rules.ts";

export interface CopiedLayout {
  /** The merged areas that were selected whole, counted from the first copied cell. */
  readonly merges: readonly CellRange[];
  /** The sizes of rows or columns, where these were selected whole. */
  readonly heights?: readonly (number | undefined)[];
  readonly widths?: readonly (number | undefined)[];
  /** Of a whole sheet, or a class with its headings: the conditional formats and validations of an area. */
  readonly ruling?: (Pick<Layout, "rules" | "validations"> & { area: CellRange }) | undefined;
}

/** `copied` is the part of the selection that is in use. */
export function layoutCopied(
  book: Book,
  sheet: Sheet,
  selected: CellRange,
  copied: CellRange,
): CopiedLayout {
  const { merges, rows, columns, rules, validations } = layoutOf(sheet);
  const isAll = isWholeRows(selected) && isWholeColumns(selected);
  const { defaultColumnWidth } = sheet.file.meta;
  const heightAt = (row: number) => (rows.get(row)?.fixed ? rows.get(row)?.size : undefined);
  const widthAt = (column: number) => columns.get(column)?.size ?? defaultColumnWidth ?? undefined;
  return {
    merges: merges
      .filter(merge => holds(selected, merge))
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
    ruling:
      isAll || (rules.length + validations.length > 0 && holdsClass(book, sheet, copied))
        ? {
            area: isAll ? selected : copied,
            rules: within(rules, selected).flatMap(copiedRule),
            validations: within(validations, selected),
          }
        : undefined,
  };
}

/** Gives a range the layout of the cells that were pasted there, from its first cell on. */
export function withCopiedLayout(
  sheet: Sheet,
  { merges, heights, widths, ruling }: CopiedLayout,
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
  const sized = withSizes(tall, "columns", startColumn, widths);
  return ruling ? withRuling(sized, ruling, startRow, startColumn) : sized;
}

function withRuling(
  sheet: Sheet,
  { area, ...copied }: NonNullable<CopiedLayout["ruling"]>,
  row: number,
  column: number,
): Sheet {
  const goal = rangeAt({ row, column }, heightOf(area), widthOf(area));
  /** Nothing where neither has any: what did not change is not saved anew. */
  const replaced = <T extends Ruling>(old: readonly T[], copies: readonly T[]) => {
    const isTouched = old.some(rule => rule.ranges.some(range => rangesOverlap(range, goal)));
    if (!isTouched && !copies.length) return undefined;
    const moved = movedBy(copies, row - area.startRow, column - area.startColumn);
    return [...outside(old, goal), ...moved];
  };
  const layout = layoutOf(sheet);
  const validations = replaced(layout.validations, copied.validations);
  const rules = replaced(layout.rules, copied.rules);
  return withLayout(sheet, { ...(validations && { validations }), ...(rules && { rules }) });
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
    const { size: own, fixed } = before.get(index) ?? {};
    // A row that was fitted to its words is fitted to the new ones.
    if (size === (axis === "columns" || fixed ? own : undefined)) return sized;
    return changeLines(sized, { kind, start: index, end: index, size: size ?? null });
  }, sheet);
}
