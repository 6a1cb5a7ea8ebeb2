/**
 * A class that is copied with its headings ranks its pupils among themselves, as it did before: $H$6:$H$17 goes along with
 * the pupils that it means. Whatever else is fixed by "$" stays where it is, as in every copy.
 */
import { mapReferences } from "../../../../../main/workbook/references/index.ts";
import {
  type Coordinate,
  formatReference,
  parseReference,
} from "../../../../../main/workbook/references/reference.ts";
import type { Span } from "../../../../../main/workbook/references/shift.ts";
import { cellAt, usedPart } from "../cells.ts";
import type { Book, CellRange, Sheet } from "../model.ts";
import { around, heightOf, parseArea, placesIn, sizeOf, widthOf } from "../ranges.ts";
import { holdsClass, listAt } from "./list.ts";

/** Which rows of a copied range, counted from its first, are the pupils of a class with its headings. */
export function pupilsIn(book: Book, sheet: Sheet, range: CellRange): Span | undefined {
  const hasFixed = placesIn(usedPart(sheet, range)).some(place =>
    cellAt(sheet, place)?.formula?.includes("$"),
  );
  if (!hasFixed || !holdsClass(book, sheet, range)) return undefined;
  const { startRow, endRow } = listAt(book, sheet, range).rows;
  return { start: startRow - range.startRow, end: Math.min(endRow, range.endRow) - range.startRow };
}

/** A formula whose fixed references to the rows of `list` mean their copies, so many rows down and columns to the right. */
export function withListCopied(
  formula: string,
  list: CellRange,
  down: number,
  right: number,
): string {
  const moved = (place: Coordinate | undefined, by: number) =>
    place?.fixed ? { ...place, index: place.index + by } : place;
  return mapReferences(formula, (reference, sheetName) => {
    const range = sheetName ? undefined : parseArea(reference)?.range;
    // "COUNTIF(H$6:H6,H6)" of the first pupil is of the same list as "COUNTIF(H$6:H7,H7)" of the next.
    const namesList =
      !!range && (heightOf(range) > 1 || (reference.includes(":") && widthOf(range) === 1));
    const isOfList = namesList && sizeOf(around(list, range)) === sizeOf(list);
    const corners = isOfList ? parseReference(reference) : undefined;
    if (!corners) return reference;
    return formatReference(
      corners.map(({ row, column }) => ({ row: moved(row, down), column: moved(column, right) })),
    );
  });
}
