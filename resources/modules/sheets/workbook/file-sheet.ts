import type {
  ArraySize,
  CellData,
  RangeReadResult,
  SheetMeta,
  WorkbookOpenResult,
} from "../../../../main/workbook/records/index.ts";
import { isArrayFormula } from "../../../../main/workbook/references/array-formula.ts";
import { announceChange } from "../changes.ts";
import { tavri } from "../tavri.ts";
import { extendLayout, firstLayout } from "./file-layout.ts";
import { asksForTime } from "./formulas.ts";
import type { CellPosition, CellRange, Layout, Row } from "./model.ts";
import { heightOf, numbers, parseArea, rangeAt, sizeOf, widthOf } from "./ranges.ts";
import { refusal } from "./texts.ts";

/** So few that taking them in fits between two frames. */
const TILE_CELLS = 6000;
const TILE_COLUMNS = 200;
const MOST_TILES = 2000;
/** Each may stand in a row of its own, which takes longer than another cell of the same row. */
const FORMULAS_AT_ONCE = 1000;

/** A sheet as its file has it, read tile by tile. What has been read stays. */
export class FileSheet {
  readonly meta: SheetMeta;
  readonly cells = new Map<number, Row>();
  layout: Layout;
  /** Where its formulas stand, once `loadFormulas` has ended. */
  formulas: readonly CellPosition[] = [];
  /** Whether an array formula has been read. */
  hasArrays = false;
  /** Whether a formula has been read whose result changes with the day. */
  asksForTime = false;
  /** The numbers of its rows in the order in which cells of them were read; a row may come again. */
  readonly arrivals: number[] = [];
  /** Grows with whatever is read. */
  version = 0;
  /** Absent for a blank sheet, which has nothing to read. */
  readonly sessionId?: string;
  readonly #tiles = new Map<string, Promise<void>>();
  readonly #read = new Set<string>();
  #formulas?: Promise<void>;

  constructor(meta: SheetMeta, file?: WorkbookOpenResult) {
    this.meta = meta;
    this.sessionId = file?.sessionId;
    this.layout = firstLayout(meta, file?.visuals ?? []);
  }

  /** Whether it spans so many cells that only parts of it are ever read. */
  get isVast(): boolean {
    const { rowCount, columnCount } = this.meta;
    return rowCount * columnCount > MOST_TILES * TILE_CELLS;
  }

  has(range: CellRange): boolean {
    return !this.sessionId || this.#tilesOf(range).every(tile => this.#read.has(keyOf(tile)));
  }

  async load(range: CellRange): Promise<void> {
    if (!this.sessionId) return;
    // One after the other, so that what comes into sight meanwhile does not wait for all of them.
    for (const tile of this.#tilesOf(range)) await this.#loadTile(tile);
  }

  async loadAll(): Promise<void> {
    if (this.isVast) throw refusal("sheetTooLarge");
    await this.load(rangeAt({ row: 0, column: 0 }, this.meta.rowCount, this.meta.columnCount));
  }

  loadFormulas(): Promise<void> {
    this.#formulas ??= this.#readFormulas().catch(error => {
      this.#formulas = undefined;
      throw error;
    });
    return this.#formulas;
  }

  async #readFormulas(): Promise<void> {
    const { sessionId } = this;
    if (!sessionId) return;
    const { cells, truncated } = await asSoonAs(
      () => tavri.workbook.readFormulas({ sessionId, sheetId: this.meta.id }),
      reply => reply.indexingComplete,
    );
    const places: CellPosition[] = [];
    for (let start = 0; start < cells.length; start += FORMULAS_AT_ONCE) {
      if (start > 0) await pause(0);
      const some = cells.slice(start, start + FORMULAS_AT_ONCE);
      this.#take(some);
      for (const { row, column } of some) places.push({ row, column });
    }
    this.formulas = places;
    if (!truncated || this.isVast) return;
    await this.loadAll();
    this.formulas = [...this.cells].flatMap(([row, line]) =>
      line.flatMap((cell, column) => (cell?.formula ? { row, column } : [])),
    );
  }

  #tilesOf(range: CellRange): CellRange[] {
    const { rowCount, columnCount } = this.meta;
    const width = Math.min(columnCount, TILE_COLUMNS);
    const height = Math.floor(TILE_CELLS / width);
    const span = (start: number, end: number, count: number, size: number) =>
      numbers(
        Math.floor(Math.min(start, count - 1) / size),
        Math.floor(Math.min(end, count - 1) / size),
      );
    const down = span(range.startRow, range.endRow, rowCount, height);
    const across = span(range.startColumn, range.endColumn, columnCount, width);
    if (down.length * across.length > 2 * MOST_TILES) throw refusal("tooLarge");
    return down.flatMap(y =>
      across.map(x => rangeAt({ row: y * height, column: x * width }, height, width)),
    );
  }

  #loadTile(range: CellRange): Promise<void> {
    const key = keyOf(range);
    const loading =
      this.#tiles.get(key) ??
      this.#readTile(range).catch(error => {
        this.#tiles.delete(key);
        throw error;
      });
    this.#tiles.set(key, loading);
    return loading;
  }

  /** What stands behind the cells in a file, such as merged areas, is known only when all of the sheet is. */
  async #readTile(range: CellRange): Promise<void> {
    const request = { sessionId: this.sessionId ?? "", sheetId: this.meta.id, range };
    const take = (reply: RangeReadResult) => {
      this.layout = extendLayout(this.layout, reply);
      this.#take(reply.cells);
      announceChange();
    };
    let shown = false;
    const whole = await asSoonAs(
      () => tavri.workbook.readRange(request),
      reply => {
        if (!reply.indexingComplete && !shown && (reply.indexedThroughRow ?? -1) >= range.endRow) {
          shown = true;
          take(reply);
        }
        return reply.indexingComplete;
      },
    );
    this.#read.add(keyOf(range));
    take(whole);
  }

  #take(cells: readonly CellData[]): void {
    for (const [row, group] of Map.groupBy(cells, cell => cell.row)) {
      const line = this.cells.get(row)?.slice() ?? [];
      for (const { column, value, formula, rich, arrayRef, styleIndex = 0 } of group) {
        const arraySize = arrayRef ? arraySizeOf(arrayRef, formula) : undefined;
        if (arraySize) this.hasArrays = true;
        if (asksForTime(formula)) this.asksForTime = true;
        line[column] = {
          value,
          formula: formula?.replace(/^=/, "") || undefined,
          rich,
          styleIndex,
          arraySize,
        };
      }
      this.cells.set(row, line);
      this.arrivals.push(row);
    }
    this.version++;
  }
}

/** One cell is no array to the user, where a save writes its formula as one anyhow. */
function arraySizeOf(ref: string, formula = ""): ArraySize | undefined {
  const range = parseArea(ref)?.range;
  if ((!range || sizeOf(range) === 1) && isArrayFormula(formula.replace(/^=/, "")))
    return undefined;
  return { rows: range ? heightOf(range) : 1, columns: range ? widthOf(range) : 1 };
}

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));
const keyOf = (tile: CellRange) => `${tile.startRow}:${tile.startColumn}`;

/** Asks again, less and less often, until the answer will do. */
async function asSoonAs<T>(ask: () => Promise<T>, willDo: (reply: T) => boolean): Promise<T> {
  for (let ms = 20; ; ms = Math.min(2 * ms, 400)) {
    const reply = await ask();
    if (willDo(reply)) return reply;
    await pause(ms);
  }
}
