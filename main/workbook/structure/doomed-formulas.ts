/**
 * A save moves rows and columns first, sheet by sheet, and refuses to leave a formula without its cells. A formula
 * that the same save deletes or overwrites later must not be the reason for that.
 */
import { type CellWrites, writeCells } from "../cells/writes.ts";
import type { PackageOverlay } from "../package/overlay.ts";
import { reachableParts, usualPaths } from "../package/parts.ts";
import type { CellEdit } from "../records/cell-edits.ts";
import { type CellPosition, cellRef, rangeHolds } from "../references/a1.ts";
import { type AxisShift, shiftIndex } from "../references/shift.ts";
import { editFormulas } from "../worksheet/formulas.ts";
import { splitWorksheet } from "../worksheet/frame.ts";
import { cellsOf, rowsOf } from "../worksheet/rows.ts";

/** An array or a data table may also fill other cells, which may stay. */
const formulaOfOneCell =
  /<f(?![^>]*\st=["'](?:array|dataTable))[\s/>]|<f(?=[^>]*\st=["']array)[^>]*\sref=["'][A-Z]+\d+["']/;

/** A worksheet with a plain number in place of each formula that the shifts delete or the writes replace. */
export function withoutDoomedFormulas(
  xml: string,
  shifts: readonly AxisShift[],
  { edits, fills }: CellWrites,
): string {
  const written = new Set(
    edits.filter(edit => edit.writeValue).map(({ row, column }) => cellRef(row, column)),
  );
  const isDoomed = (place: CellPosition) => {
    const end = shifts.reduce(follow, place);
    return (
      !end || written.has(cellRef(end.row, end.column)) || fills.some(fill => rangeHolds(fill, end))
    );
  };
  const doomed = formulaPlaces(splitWorksheet(xml).rows)
    .filter(isDoomed)
    .map((place): CellEdit => ({ ...place, sheetId: "", writeValue: true, value: 0 }))
    .toArray();
  return doomed.length > 0 ? writeCells(xml, { edits: doomed, fills: [] }, base => base) : xml;
}

function follow(place: CellPosition | undefined, shift: AxisShift): CellPosition | undefined {
  if (!place) return undefined;
  const index = shiftIndex(place[shift.axis], shift);
  return index === null ? undefined : { ...place, [shift.axis]: index };
}

function* formulaPlaces(rows: string): Generator<CellPosition> {
  for (const { start, end, index: row } of rowsOf(rows)) {
    const xml = rows.slice(start, end);
    for (const cell of xml.includes("<f") ? cellsOf(xml) : [])
      if (formulaOfOneCell.test(xml.slice(cell.start, cell.end))) yield { row, column: cell.index };
  }
}

/** Takes all formulas out of a sheet that is about to be removed, and out of its charts. */
export async function dropFormulasOf(overlay: PackageOverlay, sheetPath: string): Promise<void> {
  const owned = await reachableParts(overlay, [sheetPath]);
  for (const path of [sheetPath, ...owned.values().filter(part => usualPaths.chart.test(part))])
    if (await overlay.canPatch(path)) await overlay.edit(path, xml => editFormulas(xml, () => "0"));
}
