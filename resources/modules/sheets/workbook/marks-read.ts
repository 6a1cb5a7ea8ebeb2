/** Lists that have their names from elsewhere, and read only the marks of the pupils who get other lines. */
import type { Span } from "../../../../main/workbook/references/shift.ts";
import { cellAt, holding, type PlacedCell, withCells } from "./cells.ts";
import { listAt } from "./list.ts";
import { type Book, type Sheet, withSheet } from "./model.ts";
import { numbers, rangeBetween } from "./ranges.ts";
import { readingRows } from "./rows-read.ts";
import { type Moved, type Showing, sheetIn } from "./showings.ts";

type Shown = [Showing["cells"][number], ...Showing["cells"]];

/** Such a list goes on reading the marks of the same pupils; nothing for any other. `leaving`: its lines that would not. */
export function withMarksRead(
  before: Book,
  after: Book,
  id: string,
  list: Showing,
  leaving: readonly number[],
  moved: Moved,
): Book | undefined {
  const { home } = list;
  const [was, is] = [before, after].map(book => sheetIn(book, id)) as [Sheet, Sheet];
  const [first, ...others] = list.cells.filter(
    ({ place, found }) => leaving.includes(place.row) && found.by !== "key",
  );
  if (home.id === id || !first) return undefined;
  const marks: Shown = [first, ...others];
  if (showsNames(before, was, list, marks)) return undefined;
  const sheet = sheetIn(after, home.id);
  const reading: PlacedCell[] = [];
  for (const { place, found } of marks) {
    const to = moved(found);
    const cell = cellAt(sheet, place);
    if (!to || !cell?.formula || found.by === "count") return undefined;
    const formula = readingRows(cell.formula, sheet, is, ({ row }) =>
      row.index === found.row ? to.row : undefined,
    );
    reading.push([place, holding(cell, { value: cell.value, formula })]);
  }
  return withSheet(after, withCells(sheet, reading));
}

function showsNames(book: Book, sheet: Sheet, { home, columns }: Showing, cells: Shown): boolean {
  const own = namingColumn(
    home,
    columns,
    cells.map(({ place }) => place.row),
  );
  const { groups } = listAt(book, sheet, rangeBetween(cells[0].found));
  const named = namingColumn(
    sheet,
    { start: groups.startColumn, end: groups.endColumn },
    numbers(groups.startRow, groups.endRow),
  );
  return cells.some(({ place, found }) => place.column === own || found.column === named);
}

/** The first column that says who the lines are of, in words or by what another sheet has. */
function namingColumn(sheet: Sheet, { start, end }: Span, rows: number[]): number | undefined {
  const saysWho = (column: number) => (row: number) => {
    const { formula, value } = cellAt(sheet, { row, column }) ?? {};
    return formula ? formula.includes("!") : typeof value === "string" && value !== "";
  };
  return numbers(start, end).find(column => 2 * rows.filter(saysWho(column)).length > rows.length);
}
