/** Formulas that read only what is deleted say "#REF!", as in every office program. The user is asked before that. */
import { replaceReferences, unquote } from "../../../../main/workbook/references/formula.ts";
import {
  type AxisShift,
  isSameSheet,
  mapReferences,
  shiftReferenceToken,
} from "../../../../main/workbook/references/index.ts";
import { shiftedIndex } from "../../../../main/workbook/references/shift.ts";
import { changedFormulas, withCells } from "./cells.ts";
import { requireConsent } from "./consent.ts";
import { mapTableReferences } from "./copied-tables.ts";
import { nameOfUser } from "./formula-users.ts";
import { type Book, type CellPosition, layoutOf, type Sheet } from "./model.ts";

/** Prepares a workbook for the loss of some rows or columns of a sheet: no save would leave a formula without its cells. */
export function withoutLostCells(book: Book, sheet: Sheet, shifts: readonly AxisShift[]): Book {
  const axis = shifts[0]?.axis ?? "row";
  const isLost = (reference: string) =>
    shifts.reduce<string | null>(
      (now, shift) => now && shiftReferenceToken(now, shift),
      reference,
    ) === null;
  const lost = withFormulas(book, sheet, home => {
    const isOwn = home.id === sheet.id;
    return (formula, place) =>
      isOwn && shiftedIndex(place[axis], shifts) === null
        ? formula
        : mapReferences(formula, (reference, name = home.name) =>
            isSameSheet(name, sheet.name) && isLost(reference) ? "#REF!" : reference,
          );
  });
  requireLoss(book, axis === "row" ? "readsRow" : "readsColumn", lost.users);
  return lost.book;
}

/** A workbook in which no cell reads this sheet or a table of it any more, and the names of those that did. */
export function withoutLostSheet(book: Book, sheet: Sheet) {
  const { tables } = layoutOf(sheet);
  const withoutCells = (formula: string) =>
    replaceReferences(formula, (reference, prefix) => {
      if (!prefix) return reference;
      return isSameSheet(unquote(prefix), sheet.name) ? "#REF!" : `${prefix}!${reference}`;
    });
  return withFormulas(
    book,
    undefined,
    () => formula => mapTableReferences(withoutCells(formula), tables, () => "#REF!"),
  );
}

/** Asks the user before formulas lose what they read. */
export function requireLoss(
  book: Book,
  question: "readsRow" | "readsColumn" | "readsSheet",
  [first, ...others]: readonly string[],
): void {
  if (first) requireConsent(book, question, `${others.length + 1}`, first);
}

/** Changes formulas of cells in all sheets, and names these cells. `seen`: the sheet that the user looks at. */
function withFormulas(
  book: Book,
  seen: Sheet | undefined,
  changeIn: (home: Sheet) => (formula: string, place: CellPosition) => string,
): { book: Book; users: readonly string[] } {
  const users: string[] = [];
  const sheets = book.sheets.map(home => {
    const cells = changedFormulas(home, changeIn(home));
    users.push(
      ...cells.map(([place]) => nameOfUser(home.id === seen?.id ? undefined : home, place)),
    );
    return withCells(home, cells);
  });
  return { book: users.length ? { ...book, sheets } : book, users };
}
