/** What a sheet holds besides its cells moves with its rows and columns. */
import { attempt } from "../../../../main/common/attempt.ts";
import { StructureEditError } from "../../../../main/workbook/errors.ts";
import type { DrawingAnchor } from "../../../../main/workbook/records/index.ts";
import {
  type AxisShift,
  shiftIndex,
  shiftReferenceToken,
  shiftSpan,
} from "../../../../main/workbook/references/index.ts";
import { shiftRuleFormula } from "../../../../main/workbook/references/rule-formulas.ts";
import {
  movesWhole,
  shiftRange,
  spanOf,
  withoutJoining,
} from "../../../../main/workbook/references/shift.ts";
import { tableRefusal } from "../../../../main/workbook/structure/tables.ts";
import { nameOfUser } from "./formula-users.ts";
import { ruleWith, userOfRule } from "./formulas.ts";
import type { CellPosition, CellRange, Layout, Line, Ruling, Setup } from "./model.ts";
import { sizeOf } from "./ranges.ts";
import { refusal } from "./texts.ts";

/** The layout of a sheet after some of its rows or columns have moved. Refuses to tear what it holds. */
export function shiftedLayout(layout: Layout, shift: AxisShift, sheetName: string): Layout {
  // Comes first, so that a table, pivot table or drawing gets its own refusal and not the general
  // "torn" of `shiftedRange`.
  requireWholeObjects(layout, shift);
  const ranges = (list: readonly CellRange[], by = shift) =>
    list.flatMap(range => shiftedRange(range, by) ?? []);
  // Entries on a deleted line go, the others follow it: with rows 3 and 4 deleted, a note on row 3
  // is dropped and one on row 6 moves to 4. The test is for null, as 0 is a valid index.
  const placed = <T extends CellPosition>(list: readonly T[]) =>
    list.flatMap(entry => {
      const index = shiftIndex(entry[shift.axis], shift);
      return index === null ? [] : { ...entry, [shift.axis]: index };
    });
  const spanning = <T extends { range: CellRange }>(list: readonly T[], by = shift) =>
    list.flatMap(entry => ranges([entry.range], by).map(range => ({ ...entry, range })));
  // These formulas stand on the shifted sheet itself, so references without a sheet name must move
  // as well.
  const scope = { sheetName, qualifiedOnly: false };
  const ruling = <T extends Ruling>(kind: "rule" | "validation", list: readonly T[]) =>
    list.flatMap(rule => {
      const moved = ranges(rule.ranges);
      // The formula is read against the old `rule.ranges`, since it is still written for that
      // place. `next` runs only if some of the ranges remain, so a rule that loses all its cells
      // disappears without a refusal.
      const next = (formula: string) =>
        unlessInUse(
          () => shiftRuleFormula(formula, rule.ranges, shift, scope),
          () => nameOfUser(undefined, userOfRule(kind, rule)),
        );
      return moved.length ? { ...ruleWith(rule, next), ranges: moved } : [];
    });
  const side = shift.axis === "row" ? "rows" : "columns";
  // A merge that shrinks to a single cell is no merge any more: one over rows 2 and 3 of a column
  // is dropped when row 3 is deleted. Editable ranges go once none of their references is left.
  return {
    ...layout,
    [side]: shiftedLines(layout[side], shift),
    merges: ranges(layout.merges, withoutJoining(shift)).filter(merge => sizeOf(merge) > 1),
    links: placed(layout.links),
    notes: placed(layout.notes),
    sparklines: placed(layout.sparklines),
    cellImages: placed(layout.cellImages),
    rules: ruling("rule", layout.rules),
    validations: ruling("validation", layout.validations),
    tables: spanning(layout.tables),
    pivots: spanning(layout.pivots, withoutJoining(shift)),
    filter: shiftedFilter(layout.filter, shift),
    editableRanges: layout.editableRanges
      .map(entry => ({ ...entry, sqref: shiftedRefs(entry.sqref, " ", shift) }))
      .filter(entry => entry.sqref),
    visuals: layout.visuals.map(visual => ({
      ...visual,
      anchor: shiftedAnchor(visual.anchor, shift),
    })),
    setup: shiftedSetup(layout.setup, shift),
  };
}

/** Names what a shift would leave without its cells. */
export function unlessInUse(change: () => string, nameOfUser: () => string): string {
  try {
    return change();
  } catch (error) {
    // Only a `StructureEditError` means that the cells are still needed; any other error passes on
    // unchanged, so that a fault is not shown as a refusal. The name is worked out only here, when
    // it is needed.
    throw error instanceof StructureEditError ? refusal("cellsInUse", nameOfUser()) : error;
  }
}

function requireWholeObjects({ tables, pivots, visuals }: Layout, shift: AxisShift): void {
  for (const { name = "", range, headerRowCount, totalsRowCount = 0 } of tables) {
    const table = { ...range, name, headerRows: headerRowCount, totalsRows: totalsRowCount };
    if (tableRefusal(table, shift)) throw refusal("inTable", name);
  }
  // A pivot table has to move in one piece; a shift that touches part of it is refused.
  if (pivots.some(({ range }) => !movesWhole(spanOf(range, shift.axis), shift)))
    throw refusal("inPivot");
  // The result of `shiftSpan` is not used: only its failure matters, which means that the swap
  // would cut through the drawing. Insertions and deletions skip this, as `shiftedAnchor` can fit
  // a drawing to them.
  try {
    // A save moves rows before it changes drawings, and still meets those that are removed.
    for (const { anchor, added } of visuals)
      if (shift.swap && !added) shiftSpan(anchor.fromRow, anchor.toRow, shift);
  } catch {
    throw refusal("tornDrawing");
  }
}

function shiftedRange(range: CellRange, shift: AxisShift): CellRange | undefined {
  try {
    return shiftRange(range, shift);
  } catch {
    throw refusal("torn");
  }
}

function shiftedLines(lines: ReadonlyMap<number, Line>, shift: AxisShift): Map<number, Line> {
  return new Map(
    lines.entries().flatMap(([index, line]) => {
      // The new map holds moved lines only, so inserted ones have no entry yet: with two rows put
      // in at 5, the entry of 5 goes to 7 and that of 4 stays.
      const to = shiftIndex(index, shift);
      return to === null ? [] : [[to, line] as const];
    }),
  );
}

function shiftedFilter(filter: Layout["filter"], shift: AxisShift): Layout["filter"] {
  const range = filter && shiftedRange(filter.range, shift);
  if (!filter || !range) return null;
  // `colId` counts from the first column of the filter, so moving rows leaves it as it is.
  if (shift.axis === "row") return { ...filter, range };
  const columns = filter.columns.flatMap(column => {
    // Goes through the column's place on the sheet: in a filter that starts at column 2, `colId` 3
    // is column 5. Once column 3 is deleted that is column 4, and counted from the start, still 2,
    // `colId` becomes 2.
    const index = shiftIndex(filter.range.startColumn + column.colId, shift);
    return index === null ? [] : { ...column, colId: index - range.startColumn };
  });
  return { range, columns };
}

function shiftedAnchor(anchor: DrawingAnchor, shift: AxisShift): DrawingAnchor {
  const [from, to] =
    shift.axis === "row" ? (["fromRow", "toRow"] as const) : (["fromColumn", "toColumn"] as const);
  const { [from]: start, [to]: end } = anchor;
  if (shift.swap) {
    // Both edges move by the same distance, so the drawing keeps its size: if a span of 4 to 6 now
    // starts at 9, it ends at 11. Where the span cannot move whole, the distance is 0 and the
    // drawing stays.
    const distance = (attempt(() => shiftSpan(start, end, shift))?.start ?? start) - start;
    return { ...anchor, [from]: start + distance, [to]: end + distance };
  }
  // An edge on a deleted line falls back to where the deletion began. With rows 3 to 5 deleted, a
  // drawing from 4 to 8 then reaches from 3 to 5; it shrinks, but is not removed.
  const moved = (index: number) => shiftIndex(index, shift) ?? shift.deleted?.start ?? index;
  return { ...anchor, [from]: moved(start), [to]: moved(end) };
}

/**
 * References that are wholly deleted drop out of the list: `A1:B2 D5:E5` becomes `A1:B2` when row
 * 5 goes. If none is left, the callers drop the entry or set null.
 */
function shiftedRefs(refs: string, separator: string, shift: AxisShift): string {
  return refs
    .split(separator)
    .flatMap(ref => shiftReferenceToken(ref, shift) ?? [])
    .join(separator);
}

function shiftedSetup(setup: Setup, shift: AxisShift): Setup {
  const breaks = shift.axis === "row" ? "rowBreaks" : "colBreaks";
  // Only the breaks along the moved axis change. `||` drops a break that lands on 0 as well as a
  // deleted one, unlike the test for null in `placed`.
  return {
    ...setup,
    printArea: shiftedRefs(setup.printArea ?? "", ",", shift) || null,
    printTitles: shiftedRefs(setup.printTitles ?? "", ",", shift) || null,
    [breaks]: setup[breaks]?.flatMap(index => shiftIndex(index, shift) || []),
  };
}
