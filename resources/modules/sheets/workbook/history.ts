/** Undo beyond a save: the workbooks before it, told as edits of the file that it has written. */
import { cellOrBlank, holding, type PlacedCell, withCells } from "./cells.ts";
import type { Book, Cell, Sheet } from "./model.ts";
import { inFormat } from "./styles.ts";

/**
 * `past` over `reopened`, which is `saved` as its file now has it. Nothing when the two differ in more than their
 * cells: no edit brings back a deleted row or drawing as it was.
 */
export function carriedOver(past: Book, saved: Book, reopened: Book): Book | undefined {
  if (!differInCellsAlone(past, saved)) return undefined;
  const sheets = reopened.sheets.map((sheet, i) =>
    withCells(sheet, changesBack(saved, past.sheets[i] as Sheet, saved.sheets[i] as Sheet)),
  );
  return { ...reopened, sheets, steps: 1, isCalculated: false };
}

/** Cells name their formats by number, so these must mean the same in both files. A save may supply the default one. */
export function keepsFormats(saved: Book, reopened: Book): boolean {
  const formats = ({ file }: Book) =>
    JSON.stringify(file.styles.slice(1, saved.file.styles.length));
  return saved.sheets.length === reopened.sheets.length && formats(saved) === formats(reopened);
}

export function differInCellsAlone(a: Book, b: Book): boolean {
  const same = <T>(one: T, other: T | undefined, ...keys: (keyof T)[]) =>
    keys.every(key => one[key] === other?.[key]);
  return (
    same(a, b, "names", "theme", "lockStructure") &&
    a.sheets.length === b.sheets.length &&
    a.sheets.every((sheet, i) =>
      same(sheet, b.sheets[i], "id", "name", "hidden", "own", "operations"),
    )
  );
}

function* changesBack(book: Book, before: Sheet, after: Sheet): Generator<PlacedCell> {
  for (const row of new Set([...before.cells.keys(), ...after.cells.keys()])) {
    const [was = [], is = []] = [before.cells.get(row), after.cells.get(row)];
    for (let column = 0; was !== is && column < Math.max(was.length, is.length); column++) {
      if (was[column] === is[column]) continue;
      const place = { row, column };
      yield [place, changeBack(book, cellOrBlank(before, place), cellOrBlank(after, place))];
    }
  }
}

/** Also where nothing differs: the next save carries the step on, and may not have read the cell by then. */
function changeBack(book: Book, was: Cell, is: Cell): Cell {
  const { written, computed, ...stored } = is;
  const isResult = !!was.formula || !(was.written ?? written);
  const isSame = was.formula === is.formula && (isResult || was.value === is.value);
  return inFormat(book, isSame ? stored : holding(stored, was), was);
}
