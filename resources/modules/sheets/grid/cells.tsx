import { memo } from "react";
import { rangesOverlap } from "../../../../main/workbook/references/index.ts";
import { CellMarks } from "../drawings/cell-marks.tsx";
import { isFilled } from "../workbook/cells.ts";
import { conditionsVersion } from "../workbook/conditions.ts";
import { lookAt } from "../workbook/look.ts";
import { type Book, type CellRange, layoutOf, type Sheet } from "../workbook/model.ts";
import { contains, numbers, startOf } from "../workbook/ranges.ts";
import { styleAt } from "../workbook/styles.ts";
import type { Axis } from "./axis.ts";
import { drawCell } from "./cell.tsx";
import { boxOf, geometryOf } from "./geometry.ts";

/** How far to the left a text is looked for that may run into sight. */
const SPILL_REACH = 30;
const SLOT_STEP = 16;

interface CellsProps {
  book: Book;
  sheet: Sheet;
  range: CellRange;
  hasLines: boolean;
}

/** The cells of a range at their places in the sheet, for the screen and for paper alike. */
export function Cells({ book, sheet, range, hasLines }: CellsProps) {
  const geometry = geometryOf(book, sheet);
  const { rows, columns } = geometry;
  const { startColumn, endColumn } = range;
  const merges = layoutOf(sheet).merges.filter(merge => rangesOverlap(merge, range));
  const box = boxOf(geometry, range);
  const shown = rows.shown(range.startRow, range.endRow);
  const reachingIn = merges.map(merge => merge.startRow).filter(row => !shown.includes(row));
  const lines = [
    ...shown.map(row => `M${box.left} ${rows.end(row) - box.top - 0.5}h${box.width}`),
    ...columns
      .shown(startColumn, endColumn)
      .map(column => `M${columns.end(column) - 0.5} 0v${box.height}`),
  ];
  return (
    <>
      {hasLines && (
        <svg
          className="grid-lines"
          style={box}
          viewBox={`${box.left} 0 ${box.width} ${box.height}`}
          aria-hidden
        >
          <path d={lines.join("")} />
        </svg>
      )}
      {withKeys([...new Set(reachingIn), ...shown]).map(([row, key]) => (
        <CellRow
          key={key}
          {...{ book, sheet, columns, row, startColumn, endColumn }}
          top={rows.start(row)}
          height={rows.size(row)}
          version={versionOf(sheet, row)}
        />
      ))}
      <CellMarks {...{ book, sheet, range }} />
    </>
  );
}

/** A row that comes into sight takes over the elements of one that has left it, which costs far less than new ones. */
function withKeys(rows: readonly number[]): [number, number][] {
  const slots = SLOT_STEP * Math.ceil(rows.length / SLOT_STEP);
  const taken = new Set<number>();
  return rows.map(row => {
    let key = row % slots;
    while (taken.has(key)) key += slots;
    taken.add(key);
    return [row, key];
  });
}

/** Changes when a row may look different although the workbook is the same: more of its file has been read. */
function versionOf(sheet: Sheet, row: number): unknown {
  const { rules, merges } = layoutOf(sheet);
  if (rules.length || merges.length) return `${sheet.file.version} ${conditionsVersion}`;
  return sheet.file.cells.get(row) ?? sheet.file.layout.rows.get(row);
}

interface RowProps {
  book: Book;
  sheet: Sheet;
  columns: Axis;
  row: number;
  top: number;
  height: number;
  startColumn: number;
  endColumn: number;
  version: unknown;
}

const CellRow = memo(
  ({ book, sheet, columns, row, top, height, startColumn, endColumn }: RowProps) => {
    const merges = layoutOf(sheet).merges.filter(
      merge => merge.startRow <= row && row <= merge.endRow,
    );
    const spilling = numbers(Math.max(0, startColumn - SPILL_REACH), startColumn - 1).findLast(
      column => isFilled(sheet, { row, column }),
    );
    const reachingIn = merges.filter(
      merge => merge.startColumn < startColumn && merge.endColumn >= startColumn,
    );
    const before = new Set([spilling ?? [], reachingIn.map(merge => merge.startColumn)].flat());
    const isSeen = (column: number) =>
      columns.size(column) > 0 || merges.some(merge => merge.startColumn === column);
    const cells = [...before, ...numbers(startColumn, endColumn)].filter(isSeen).map(column => {
      const place = { row, column };
      const merge = merges.find(one => contains(one, place));
      if (merge && (merge.startRow !== row || merge.startColumn !== column)) return null;
      if (!merge) {
        const box = { left: columns.start(column), top: 0, width: columns.size(column), height };
        return height
          ? drawCell({
              book,
              sheet,
              columns,
              place,
              box,
              look: lookAt(book, sheet, place),
              isMerged: false,
            })
          : null;
      }
      const box = { ...boxOf(geometryOf(book, sheet), merge), top: 0 };
      return drawCell({
        book,
        sheet,
        columns,
        place,
        box,
        look: mergedLook(book, sheet, merge),
        isMerged: true,
      });
    });
    // For a screen reader a row has cells.
    if (!cells.some(Boolean)) return null;
    return (
      // biome-ignore lint/a11y/useSemanticElements: a table cannot draw only a part of itself
      // biome-ignore lint/a11y/useFocusableInteractive: one field takes the keyboard for all cells
      <div role="row" aria-rowindex={row + 1} className="cell-row" style={{ top }}>
        {cells}
      </div>
    );
  },
  looksTheSame,
);

/** A typed mark leaves the other rows as they are, unless rules or merged areas tie them to it. */
function looksTheSame({ book, sheet, ...props }: RowProps, next: RowProps): boolean {
  const { row } = props;
  if (Object.entries(props).some(([key, value]) => value !== next[key as keyof RowProps]))
    return false;
  if (book === next.book && sheet === next.sheet) return true;
  const { rules, merges } = layoutOf(sheet);
  const meetsRow = (range: CellRange) => range.startRow <= row && row <= range.endRow;
  return (
    book.theme === next.book.theme &&
    sheet.file === next.sheet.file &&
    sheet.own === next.sheet.own &&
    sheet.cells.get(row) === next.sheet.cells.get(row) &&
    !merges.some(meetsRow) &&
    !rules.some(rule => rule.ranges.some(meetsRow))
  );
}

/** A merged area looks like its first cell, but its far borders are those of its last. */
function mergedLook(book: Book, sheet: Sheet, merge: CellRange) {
  const look = lookAt(book, sheet, startOf(merge));
  const last = styleAt(book, sheet, { row: merge.endRow, column: merge.endColumn });
  const { borderRight = look.style.borderRight, borderBottom = look.style.borderBottom } = last;
  return { ...look, style: { ...look.style, borderRight, borderBottom } };
}
