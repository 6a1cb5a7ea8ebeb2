/*
 * Moves a block of cells and rewrites the formulas, names, rules and charts that read it. The
 * checks come first; then the source is emptied, the block is put at its goal, and the formulas
 * are mapped with the cells already in their new places. What the mapping altered is reduced to
 * real differences, so that a save writes no more than it must. Notes, links and the layout of a
 * class follow, and the marks of dependent lists come last. A refusal is thrown, and since no book
 * is changed in place, the caller's stays as it was.
 */
import { replaceReferences, unquote } from "../../../../main/workbook/references/formula.ts";
import { rangesOverlap, sheetPrefix } from "../../../../main/workbook/references/index.ts";
import { formatReference, parseReference } from "../../../../main/workbook/references/reference.ts";
import type { Area } from "./areas.ts";
import {
  arraysOf,
  cellAt,
  formulaCells,
  holding,
  isFilled,
  mapCells,
  type PlacedCell,
  withCells,
} from "./cells.ts";
import { nameOfUser } from "./formula-users.ts";
import { mapFormulas } from "./formulas.ts";
import { requireShown } from "./lines.ts";
import { holdsClass } from "./lists/list.ts";
import { withMarksFollowing } from "./lists/own-marks.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  layoutOf,
  type Sheet,
  sheetNamed,
  type Visual,
  withSheet,
} from "./model.ts";
import { withAnnotationsMoved, withLayoutMoved } from "./moved-layout.ts";
import { contains, heightOf, holds, parseArea, rangeAt, widthOf } from "./ranges.ts";
import { clearFormats } from "./styles.ts";
import { refusal } from "./texts.ts";
import { blockOf, putBlock, requireWritable } from "./writing.ts";

/**
 * Moves cells, in their sheet or into another. Whatever reads them, in any sheet, goes on reading them. Refuses where
 * something reads a cell that they would take the place of. Needs the formulas of every sheet loaded.
 */
export function moveCells(
  book: Book,
  { sheet, range }: Area,
  to: CellPosition,
  target: Sheet = sheet,
): Book {
  requireWritable(book, sheet, range);
  if (arraysOf(sheet).some(array => rangesOverlap(array, range))) throw refusal("holdsArray");
  requireHeadings(sheet, range);
  const goal = rangeAt(to, heightOf(range), widthOf(range));
  const isAligned = to.column === range.startColumn;
  requireShown(sheet, range, isAligned);
  requireShown(target, goal, isAligned);
  const block = blockOf(sheet, range);
  // Emptying comes before putting, because source and goal may overlap. With A1:A3 moved to A2,
  // clearing afterwards would wipe A2 and A3 of the block just placed.
  const left = mapCells(sheet, range, (cell, place) =>
    isFilled(sheet, place) ? holding(cell, { value: null }) : undefined,
  );
  const emptied = withSheet(book, clearFormats(left, range));
  // Within one sheet, `target` still holds the old cells, so the emptied sheet has to be taken
  // from the new book.
  const cleared = emptied.sheets.find(({ id }) => id === target.id) ?? target;
  const moved = withSheet(emptied, putBlock(emptied, cleared, block, goal, "moved"));

  const followed = mapFormulas(moved, (formula, home, user) => {
    // A formula that moved along was written in the source sheet, so its references without a
    // prefix mean that sheet, not the one it stands in now.
    const isMoved = home?.id === target.id && !user.kind && contains(goal, user);
    const [wasIn, isIn] = [isMoved ? sheet.name : home?.name, home?.name];
    return replaceReferences(formula, (reference, prefix) => {
      const written = prefix && unquote(prefix);
      const read = written ? (sheetNamed(book, written)?.name ?? written) : wasIn;
      const area = parseArea(reference)?.range;
      const isInside = (outer: CellRange) => !!area && holds(outer, area);
      // Only a reference that lies wholly in the moved range follows. With A3 moved, a sum over
      // A1:A10 keeps its range.
      const follows = read === sheet.name && isInside(range);
      // Tested after `follows`, so where source and goal overlap, readers of moved cells are not
      // refused.
      if (!follows && read === target.name && isInside(goal))
        throw refusal("overwritesUsed", nameOfUser(home, user));
      const reads = follows ? target.name : read;
      const next = follows
        ? shifted(reference, to.row - range.startRow, to.column - range.startColumn)
        : reference;
      if (prefix && reads === read) return `${prefix}!${next}`;
      // A prefix is written only where the sheet read is not the formula's own: =A1 moved from S1
      // to S2 without its A1 becomes S1!A1, while S1!B2 in S2 turns into a plain reference once B2
      // itself moves to S2.
      return reads && reads !== isIn ? `${sheetPrefix(reads)}!${next}` : next;
    });
  });
  const told = withAnnotationsMoved(asChanges(moved, followed), { sheet, range }, to, target);
  const after = holdsClass(book, sheet, range)
    ? withLayoutMoved(told, { sheet, range }, to, target)
    : told;
  if (target.id !== sheet.id) return after;
  return withMarksFollowing(book, after, sheet.id, place => {
    const [down, right] = [to.row - range.startRow, to.column - range.startColumn];
    // The source is asked before the goal. When rows 5 and 6 move down by one, row 6 is in both
    // and goes to 7; row 7 is only in the goal, so its cell is gone.
    if (contains(range, place)) return { row: place.row + down, column: place.column + right };
    return contains(goal, place) ? null : place;
  });
}

/** A table stays where it is, and without its headings nothing would find its columns. */
function requireHeadings(sheet: Sheet, range: CellRange): void {
  // Only the first row of a table counts, and moving the whole table is refused as well.
  const torn = layoutOf(sheet).tables.find(
    table =>
      table.headerRowCount > 0 &&
      rangesOverlap(range, { ...table.range, endRow: table.range.startRow }),
  );
  if (torn) throw refusal("losesHeadings", torn.name ?? "");
}

/**
 * A corner without a row or a column, as in a whole column, stays without it; all else that a
 * corner holds is kept beside its new index.
 */
function shifted(reference: string, down: number, right: number): string {
  const corners = parseReference(reference) ?? [];
  return formatReference(
    corners.map(({ row, column }) => ({
      row: row && { ...row, index: row.index + down },
      column: column && { ...column, index: column.index + right },
    })),
  );
}

/**
 * A save follows no moved cell by itself, so all that now reads elsewhere is told to it as the user's change. What reads
 * nothing of them stays the very same.
 */
function asChanges(before: Book, after: Book): Book {
  // Names and sheets are paired by position, so the mapping must keep their order. Once
  // `namesChanged` is set, merged areas are no longer moved along.
  const renamed = after.names.some(({ formula }, i) => formula !== before.names[i]?.formula);
  const sheets = after.sheets.map((sheet, i) => {
    const old = before.sheets[i] ?? sheet;
    const cells = formulaCells(sheet).flatMap(([place, cell]): PlacedCell[] => {
      if (cell.formula === cellAt(old, place)?.formula) return [];
      if (cell.arraySize) throw refusal("cellsInUse", nameOfUser(sheet, place));
      return [[place, holding(cell, cell)]];
    });
    const [layout, was] = [layoutOf(sheet), layoutOf(old)];
    const changed = (["rules", "validations", "sparklines", "links"] as const).filter(
      part => JSON.stringify(layout[part]) !== JSON.stringify(was[part]),
    );
    // No save can change a sparkline of the file.
    if (changed.includes("sparklines") && layout.sparklines.some(line => !line.added))
      throw refusal("cellsInUse", sheet.name);
    const visuals = layout.visuals.map((visual, i) => withSources(visual, was.visuals[i]));
    const hasMovedData = visuals.some((visual, i) => visual !== was.visuals[i]);
    const parts = Object.fromEntries(changed.map(part => [part, layout[part]]));
    // Built on the old sheet, so only the differing cells and parts are taken over.
    return {
      ...withCells(old, cells),
      ...((changed.length > 0 || hasMovedData) && {
        own: { ...old.own, ...parts, ...(hasMovedData && { visuals }) },
        changed: new Set([...old.changed, ...changed]),
      }),
    };
  });
  return { ...before, sheets, ...(renamed && { names: after.names, namesChanged: true }) };
}

/** The drawing as it was, unless it is a chart whose data now stands elsewhere. */
function withSources(visual: Visual, old: Visual | undefined): Visual {
  const sources = ({ chart }: Visual) =>
    JSON.stringify(chart?.series.map(one => [one.nameRef, one.valuesRef, one.categoriesRef]));
  // Returns the old object itself, since the caller tells a changed drawing by identity.
  if (!old || sources(visual) === sources(old)) return old ?? visual;
  return visual.chartPath ? { ...visual, hasMovedData: true } : visual;
}
