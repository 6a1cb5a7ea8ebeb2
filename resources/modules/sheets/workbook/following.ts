/** Brings what was copied to where its cells stand now, after rows, columns and sheets have changed. */
import {
  type AxisShift,
  describeShift,
  isSameSheet,
  mapReferences,
  renameSheetsInFormula,
  shiftIndex,
  shiftReferenceToken,
} from "../../../../main/workbook/references/index.ts";
import { type Book, movesNothing, type Sheet, type SheetOperation } from "./model.ts";
import type { Block } from "./writing.ts";

/** A block from a sheet of `before`, as if it had been copied from `after`. Rows that are gone keep their numbers. */
export function followedBlock(block: Block, homeId: string, before: Book, after: Book): Block {
  const home = before.sheets.find(({ id }) => id === homeId);
  const renames = new Map<string, string>();
  let { cells, rows, columns } = block;
  for (const old of before.sheets) {
    const sheet = after.sheets.find(({ id }) => id === old.id);
    if (!sheet) continue;
    if (sheet.name !== old.name) renames.set(old.name, sheet.name);
    for (const shift of shiftsBetween(old, sheet)) {
      const moved = (index: number) => shiftIndex(index, shift) ?? index;
      if (old === home && shift.axis === "row") rows = rows.map(moved);
      if (old === home && shift.axis === "column") columns = columns.map(moved);
      cells = mapBlock(cells, (formula, line) =>
        mapReferences(formula, (reference, name = home?.name) => {
          const ownRow = old === home ? rows[line] : undefined;
          const isRead = name !== undefined && isSameSheet(name, old.name);
          return (isRead && shiftReferenceToken(reference, shift, ownRow)) || reference;
        }),
      );
    }
  }
  if (renames.size) cells = mapBlock(cells, formula => renameSheetsInFormula(formula, renames));
  return { ...block, cells, rows, columns };
}

const mapBlock = (
  cells: Block["cells"],
  change: (formula: string, line: number) => string,
): Block["cells"] =>
  cells.map((row, line) =>
    row.map(cell => (cell.formula ? { ...cell, formula: change(cell.formula, line) } : cell)),
  );

/** How the rows and columns of a sheet have moved between two of its states, of which either may be the later one. */
function shiftsBetween(before: Sheet, after: Sheet): AxisShift[] {
  const [was, is] = [before.operations, after.operations];
  const shared = was.findIndex((operation, i) => operation !== is[i]);
  const first = shared < 0 ? was.length : shared;
  return [...was.slice(first).reverse().flatMap(undone), ...is.slice(first)].flatMap(operation =>
    "index" in operation ? describeShift({ ...operation, sheetId: after.id }) : [],
  );
}

const opposites = {
  "insert-rows": "remove-rows",
  "remove-rows": "insert-rows",
  "insert-cols": "remove-cols",
  "remove-cols": "insert-cols",
} as const;

function undone(operation: SheetOperation): SheetOperation[] {
  // A reference may go on to the row that a list has given back: nothing stands there.
  if (!("index" in operation) || movesNothing(operation)) return [];
  if (operation.kind !== "move-rows")
    return [{ ...operation, kind: opposites[operation.kind] } as SheetOperation];
  const { index, count, before } = operation;
  return before > index
    ? [{ ...operation, index: before - count, before: index }]
    : [{ ...operation, index: before, before: index + count }];
}
