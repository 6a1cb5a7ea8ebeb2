/** The rows and columns of a table, whose cells may cover several of each. */
import type { Node } from "prosemirror-model";
import type { Look } from "./table-look.ts";

export interface Cell {
  readonly node: Node;
  /** Where it stands, counted from the start of the table's content. */
  readonly offset: number;
  readonly row: number;
  readonly column: number;
  readonly width: number;
  readonly height: number;
}

export interface Grid {
  /** Those that are seen, in the order of the text. */
  readonly cells: readonly Cell[];
  /** For each place of each row the cell that covers it. A row may leave places out. */
  readonly places: readonly (readonly (Cell | undefined)[])[];
  /** For each node of each row the cell that it is a part of: one that is merged into another is hidden. */
  readonly parts: readonly (readonly (Cell | undefined)[])[];
}

const isFolded = (cell: Node) => /<w:hMerge(?![^>]*restart)/.test(cell.attrs.open);

const grids = new WeakMap<Node, Grid>();

export const gridOf = (table: Node): Grid => grids.getOrInsertComputed(table, readGrid);

function readGrid(table: Node): Grid {
  const cells: Cell[] = [];
  const places: (Cell | undefined)[][] = table.children.map(() => []);
  const parts: (Cell | undefined)[][] = [];
  table.forEach((content, start, row) => {
    const covered = places[row] ?? [];
    let column = (content.attrs.look as Look).skips ?? 0;
    let last: Cell | undefined;
    const found: (Cell | undefined)[] = [];
    content.forEach((node, offset) => {
      const { hidden, colspan: width = 1, rowspan = 1 }: Look = node.attrs.look;
      // Rows that it was merged over may be gone.
      const height = Math.min(rowspan, table.childCount - row);
      if (!hidden) {
        while (covered[column]) column++;
        last = { node, offset: start + 1 + offset, row, column, width, height };
        cells.push(last);
        for (const line of places.slice(row, row + height))
          for (let i = column; i < column + width; i++) line[i] ??= last;
      } else if (!isFolded(node)) last = covered[column];
      if (last) column = last.column + last.width;
      found.push(last);
    });
    parts.push(found);
  });
  return { cells, places, parts };
}
