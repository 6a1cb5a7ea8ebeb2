import { setImmediate as nextTurn } from "node:timers/promises";
import type { PackedEntry } from "../../../main/common/archive/zip-stream.ts";
import { Failure } from "../../../main/common/failures.ts";
import type { CellData, CellRange, RowMeta } from "../../../main/workbook/records/index.ts";
import { piecesOf } from "../package/pieces.ts";
import { type CellContext, RowScanner } from "./row-scanner.ts";

/** About a gigabyte of memory. */
const mostCells = 12_000_000;

/** The cells of one sheet. They are read as a stream, as far as somebody waits for them. */
export class SheetCells {
  readonly rowSettings = new Map<number, RowMeta>();
  /** The cells whose value is described elsewhere, with the number of that description. */
  readonly described = new Map<CellData, number>();
  readonly formulas: CellData[] = [];
  /** The last row and column with a cell so far; -1 without one. */
  lastRow = -1;
  lastColumn = -1;
  isComplete = false;

  /** By row, and in a row by rising column. */
  readonly #rows: (CellData[] | undefined)[] = [];
  readonly #steps: AsyncGenerator<void>;
  #count = 0;
  #failure: unknown;

  constructor(entry: PackedEntry | undefined, context: CellContext) {
    this.#steps = this.#read(entry, context);
  }

  /** Resolves when a row and all before it are read. */
  async through(row: number): Promise<void> {
    while (this.lastRow <= row && !(await this.#steps.next()).done);
    if (this.#failure) throw this.#failure;
  }

  whole(): Promise<void> {
    return this.through(Number.POSITIVE_INFINITY);
  }

  /** Gives up reading. */
  close(): void {
    this.#failure ??= new Error("The workbook is closed.");
    void this.#steps.return(undefined);
  }

  at(row: number, column: number): CellData | undefined {
    const cells = this.#rows[row];
    const cell = cells?.[placeOf(cells, column)];
    return cell?.column === column ? cell : undefined;
  }

  /** The cells of a range that are read so far, row by row. */
  within({ startRow, endRow, startColumn, endColumn }: CellRange): CellData[] {
    const found: CellData[] = [];
    for (let row = startRow; row <= Math.min(endRow, this.lastRow); row++) {
      const cells = this.#rows[row];
      if (!cells) continue;
      for (let i = placeOf(cells, startColumn); i < cells.length; i++) {
        const cell = cells[i] as CellData;
        if (cell.column > endColumn) break;
        found.push(cell);
      }
    }
    return found;
  }

  async *#read(entry: PackedEntry | undefined, context: CellContext): AsyncGenerator<void> {
    const scanner = new RowScanner(context);
    try {
      for await (const piece of entry ? piecesOf(entry, "sheetData", "row") : []) {
        if (piece.kind === "frame") continue;
        const { cells, rows, described } = await scanner.scan(piece.text());
        for (const cell of cells) this.#add(cell);
        for (const settings of rows) this.rowSettings.set(settings.row, settings);
        for (const [cell, number] of described) this.described.set(cell, number);
        yield;
        await nextTurn();
      }
      this.isComplete = true;
    } catch (error) {
      this.#failure = error;
    }
  }

  #add(cell: CellData): void {
    if (++this.#count > mostCells)
      throw new Failure("TOO_HEAVY", `A sheet has more than ${mostCells} cells.`);
    const cells = this.#rows[cell.row];
    if (!cells) this.#rows[cell.row] = [cell];
    else if ((cells.at(-1) as CellData).column < cell.column) cells.push(cell);
    else cells.splice(placeOf(cells, cell.column), this.at(cell.row, cell.column) ? 1 : 0, cell);
    if (cell.formula) this.formulas.push(cell);
    this.lastRow = Math.max(this.lastRow, cell.row);
    this.lastColumn = Math.max(this.lastColumn, cell.column);
  }
}

/** The place of the first cell of a row that is not left of a column. Its own binary search: large formulas ask for millions. */
function placeOf(cells: readonly CellData[], column: number): number {
  let [low, high] = [0, cells.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((cells[middle] as CellData).column < column) low = middle + 1;
    else high = middle;
  }
  return low;
}
