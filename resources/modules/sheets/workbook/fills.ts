/*
 * Splits a list of cell edits in two: runs of at least 100 equal constants in adjoining rows of a
 * column become fills, and the other edits stay single, in their order.
 */
import type { BulkConstantFill, CellEdit } from "../../../../main/workbook/records/index.ts";

const LEAST_ROWS = 100;
const MOST_FILLS = 1000;

/** The same edits in fewer words: a long run of one value down a column becomes one fill. */
export function withFills(all: readonly CellEdit[]): {
  edits: CellEdit[];
  bulkConstantFills: BulkConstantFill[];
} {
  const runs: CellEdit[][] = [];
  const open = new Map<string, CellEdit[]>();
  for (const edit of all.filter(isConstant)) {
    const key = `${edit.column} ${edit.sheetId}`;
    const run = open.get(key);
    const last = run?.at(-1);
    if (run && last?.row === edit.row - 1 && last.value === edit.value) {
      // Entered just once, at its hundredth edit; `runs` holds the same array, so later edits
      // still lengthen it.
      if (run.push(edit) === LEAST_ROWS && runs.length < MOST_FILLS) runs.push(run);
    } else open.set(key, [edit]);
  }
  const filled = new Set(runs.flat());
  return { edits: all.filter(edit => !filled.has(edit)), bulkConstantFills: runs.map(fillOf) };
}

const isConstant = (edit: CellEdit) =>
  edit.writeValue && !(edit.formula ?? edit.rich ?? edit.style ?? edit.styleReset);

function fillOf(run: readonly CellEdit[]): BulkConstantFill {
  const { sheetId, row, column, value } = run[0] as CellEdit;
  // A run of 100 edits from row 4 ends at row 103.
  const rows = { startRow: row, endRow: row + run.length - 1 };
  return { sheetId, ...rows, startColumn: column, endColumn: column, value };
}
