/** Pivot tables of one value, by one field down and at most one across. */
import { partPath } from "../../../../main/workbook/records/fields.ts";
import type { PivotAddition, PivotValueSpec } from "../../../../main/workbook/records/index.ts";
import { parseRangeRef, rangeRef } from "../../../../main/workbook/references/index.ts";
import { textsOf } from "../../common/language.ts";
import { tavri } from "../tavri.ts";
import type { Area } from "./areas.ts";
import { textAt } from "./cell-texts.ts";
import { holding, isFilled, loadCells, mapCells, valueAt } from "./cells.ts";
import {
  type Book,
  type CellPosition,
  type CellValue,
  hostIdOf,
  layoutOf,
  type Pivot,
  type Sheet,
  sheetNamed,
  withLayout,
} from "./model.ts";
import { around, contains, numbers, placesIn, rangeAt, startOf } from "./ranges.ts";
import { accentsOf, mixed } from "./styles.ts";
import { headingsOf } from "./tables.ts";
import { refusal } from "./texts.ts";

const texts = textsOf({
  total: ["Tổng cộng", "Grand Total"],
  blank: ["(trống)", "(blank)"],
  column: ["Cột", "Column"],
});

/**
 * What to summarize and how: the planning functions hand it over, summarize works out the cells
 * from it, and the layout stores the same fields so that the plan can be rebuilt later.
 */
export interface PivotPlan {
  readonly source: Area;
  /** Fields count from the source's first column. */
  readonly down: number;
  /**
   * Absent where the pivot has a single value column, headed by the value field's name instead of
   * a grand total.
   */
  readonly across?: number;
  readonly value: Pick<PivotValueSpec, "fieldIndex" | "agg">;
}

/**
 * Each gets the numbers of a group and the count of its filled cells, texts included. Without
 * numbers, average gives NaN and max and min give infinities, which summary turns into an empty
 * cell; a sum of texts alone stays 0.
 */
const summaries: Record<PivotValueSpec["agg"], (values: number[], count: number) => number> = {
  sum: values => values.reduce((sum, value) => sum + value, 0),
  count: (_, count) => count,
  average: values => summaries.sum(values, 0) / values.length,
  max: values => values.reduce((a, b) => Math.max(a, b), Number.NEGATIVE_INFINITY),
  min: values => values.reduce((a, b) => Math.min(a, b), Number.POSITIVE_INFINITY),
};

export const fieldsOf = (book: Book, { sheet, range }: Area) =>
  headingsOf(book, sheet, range, texts.column);

/**
 * Works out the pivot as lines of cell values, header first and grand total last. With three row
 * items and two column items that is five lines of four cells.
 */
function summarize(book: Book, { source, down, across, value }: PivotPlan) {
  const { sheet, range } = source;
  const place = (row: number, field: number) => ({ row, column: range.startColumn + field });
  // Items keep the order in which they first appear in the source. Labels that agree in their
  // first 255 characters fall into one group, and empty texts share the blank label.
  const groups = (rows: number[], field: number) =>
    Map.groupBy(rows, row => textAt(book, sheet, place(row, field)).slice(0, 255) || texts.blank);
  // The default covers a row item that never meets a column item: its cell stays empty rather than
  // 0.
  const summary = (rows: number[] = []): CellValue => {
    const values = rows.flatMap(row => valueAt(sheet, place(row, value.fieldIndex)) ?? []);
    const result = summaries[value.agg](
      values.filter(one => typeof one === "number"),
      values.length,
    );
    return values.length && Number.isFinite(result) ? result : null;
  };
  const all = numbers(range.startRow + 1, range.endRow);
  const [fieldNames, byRow] = [fieldsOf(book, source), groups(all, down)];
  // Column items come from all the rows, not from one row item's, so that the lines have equal
  // widths and their cells line up.
  const columnItems = across === undefined ? [] : [...groups(all, across).keys()];
  if (!all.length) throw refusal("noData");
  if (byRow.size > 10_000 || columnItems.length > 1000 || fieldNames.length > 200)
    throw refusal("tooLarge");
  // The last cell is summarized from the rows themselves, not from the cells before it. For
  // averages of 2 and 4 in one column and 9 in another, it shows 5, not the 6 that averaging 3 and
  // 9 would give.
  const line = (label: string, rows: number[]) => {
    const byColumn = across === undefined ? undefined : groups(rows, across);
    return [label, ...columnItems.map(item => summary(byColumn?.get(item))), summary(rows)];
  };
  const last = columnItems.length ? texts.total : fieldNames[value.fieldIndex];
  const lines = [
    [fieldNames[down], ...columnItems, last],
    ...[...byRow].map(([item, rows]) => line(item, rows)),
    line(texts.total, all),
  ];
  return { lines, fieldNames, rowItems: [...byRow.keys()], columnItems };
}

/** Other programs may have renamed pivots, or removed some of them. */
function freePivotName(book: Book): string {
  const pivots = book.sheets.flatMap(sheet => layoutOf(sheet).pivots);
  const taken = new Set(pivots.map(({ name, layout }) => (name ?? layout?.name)?.toLowerCase()));
  const isFree = (number: number) => !taken.has(`tonghop${number}`);
  // With n pivots at most n names are taken, so one of these n + 1 candidates must be free. Two
  // pivots try 3, 4 and 5.
  return `TongHop${numbers(pivots.length + 1, 2 * pivots.length + 1).find(isFree)}`;
}

/** A sheet with a pivot laid out from a corner, over empty cells or those of the `old` one that it replaces. */
export function layOutPivot(
  book: Book,
  sheet: Sheet,
  corner: CellPosition,
  plan: PivotPlan,
  old?: Pivot,
): Sheet {
  const { lines, columnItems, ...items } = summarize(book, plan);
  const range = rangeAt(corner, lines.length, lines[0]?.length ?? 1);
  const isOwn = (place: CellPosition) => !!old && contains(old.range, place);
  // Checked before anything is written; cells of the replaced pivot don't count as occupied, so a
  // refresh may grow only into empty cells.
  if (placesIn(range).some(place => !isOwn(place) && isFilled(sheet, place)))
    throw refusal("occupied", rangeRef(range));
  const layout: PivotAddition = {
    ...items,
    sheetId: hostIdOf(sheet),
    sourceSheetId: hostIdOf(plan.source.sheet),
    sourceArea: plan.source.range,
    location: range,
    name: old?.layout?.name ?? freePivotName(book),
    rowFieldIndices: [plan.down],
    ...(plan.across === undefined ? {} : { columnFieldIndex: plan.across, columnItems }),
    values: [plan.value],
  };
  // The area spans both the old and the new range. Where the table shrinks, say from six lines to
  // four, the old cells beyond it find no value in the lines and are emptied; cells in neither
  // range are left alone.
  const written = mapCells(sheet, around(range, old?.range ?? range), (cell, place) => {
    const value = lines[place.row - corner.row]?.[place.column - corner.column] ?? null;
    return contains(range, place) || isOwn(place) ? holding(cell, { value }) : undefined;
  });
  const headerFill = mixed(accentsOf(book)[0] ?? "#4472C4", "#ffffff", 0.8);
  // The order of the spread matters: an old pivot keeps its own style and fill, while its range
  // and layout are replaced.
  const pivot = { styled: true, headerFill, ...old, firstDataRow: 1, range, layout };
  // The old pivot is found by identity, so callers must pass the very object that the sheet holds,
  // or both would stay listed.
  return withLayout(written, {
    pivots: [...layoutOf(sheet).pivots.filter(other => other !== old), pivot],
  });
}

/** How a pivot is made; nothing for one that has more to it than the page lays out. */
export async function planOf(book: Book, pivot: Pivot): Promise<PivotPlan | undefined> {
  const { layout, path, cachePath } = pivot;
  if (layout) {
    const sheet = book.sheets.find(one => hostIdOf(one) === layout.sourceSheetId);
    const [[down = 0], [value]] = [layout.rowFieldIndices, layout.values];
    return (
      sheet &&
      value && {
        source: { sheet, range: layout.sourceArea },
        down,
        across: layout.columnFieldIndex,
        value,
      }
    );
  }
  if (!partPath.safeParse(cachePath).success) throw refusal("foreignPivot");
  // The pivot itself is among these, so more than one means that another pivot uses the same
  // cache, and then there is no plan.
  const sharers = book.sheets
    .flatMap(sheet => layoutOf(sheet).pivots)
    .filter(other => other.cachePath === cachePath);
  if (!path || !cachePath || sharers.length > 1) return undefined;
  const model = await tavri.workbook.readPivot({ sessionId: book.file.sessionId, path, cachePath });
  // The -1 never reaches a plan, since isPlain asks for exactly one row field.
  const [[down = -1], [across], [data]] = [model.rowFields, model.colFields, model.dataFields];
  const [sheet, range] = [sheetNamed(book, model.sourceSheet), parseRangeRef(model.sourceRef)];
  const isPlain =
    model.rowFields.length === 1 &&
    model.colFields.length <= 1 &&
    model.dataFields.length === 1 &&
    model.firstDataRow === 1 &&
    model.unsupported.length + model.filters.length + model.pageFields.length === 0 &&
    !model.fields.some(field => field.grouping ?? field.formula) &&
    !model.fieldItems.flat().some(item => item.hidden);
  if (
    !isPlain ||
    !sheet ||
    sheet.shifted ||
    !range ||
    !data ||
    data.showDataAs ||
    !(data.subtotal in summaries)
  )
    return undefined;
  // Summarizing reads cells synchronously, so the source has to be loaded before the plan is
  // handed out.
  await loadCells(sheet, range);
  return {
    source: { sheet, range },
    down,
    across,
    value: { fieldIndex: data.field, agg: data.subtotal as PivotValueSpec["agg"] },
  };
}

/** A pivot without a plan is left to the next program that opens the file. */
export function refreshPivot(
  book: Book,
  sheet: Sheet,
  pivot: Pivot,
  plan: PivotPlan | undefined,
): Sheet {
  // The corner stays where it was, and passing the pivot as the old one lets the new table
  // overwrite its cells.
  if (plan) return layOutPivot(book, sheet, startOf(pivot.range), plan, pivot);
  const pivots = layoutOf(sheet).pivots.map(one =>
    one === pivot ? { ...one, refreshOnLoad: true as const } : one,
  );
  return withLayout(sheet, { pivots });
}
