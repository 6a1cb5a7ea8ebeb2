import { textPattern } from "../../../../main/common/text-pattern.ts";
import { textAt } from "./cell-texts.ts";
import { isHidden, rowOf, rowsInUse } from "./cells.ts";
import type { Book, CellPosition, Sheet } from "./model.ts";

/**
 * The next cell that shows a text, in small letters or capitals: from a cell on in its sheet, then in the other visible
 * ones, and last up to that cell itself.
 */
export async function findNext(
  book: Book,
  home: Sheet,
  from: CellPosition,
  text: string,
): Promise<{ sheet: Sheet; place: CellPosition } | undefined> {
  const pattern = textPattern(text);
  const at = book.sheets.indexOf(home);
  const others = [...book.sheets.slice(at + 1), ...book.sheets.slice(0, at)];
  const start = { row: 0, column: 0 };
  const parts: [Sheet, CellPosition][] = [
    [home, { ...from, column: from.column + 1 }],
    ...others.filter(({ hidden }) => !hidden).map((sheet): [Sheet, CellPosition] => [sheet, start]),
    [home, start],
  ];
  for (const [sheet, first] of parts) {
    await sheet.file.loadAll();
    const place = placesFrom(sheet, first).find(
      place => !isHidden(sheet, place) && pattern.test(textAt(book, sheet, place)),
    );
    if (place) return { sheet, place };
  }
  return undefined;
}

/** The cells of a sheet from a place on, row by row. */
function* placesFrom(sheet: Sheet, first: CellPosition): Generator<CellPosition> {
  const rows = [...rowsInUse(sheet)].filter(row => row >= first.row).sort((a, b) => a - b);
  for (const row of rows)
    for (const column of rowOf(sheet, row).keys())
      if (row > first.row || column >= first.column) yield { row, column };
}
