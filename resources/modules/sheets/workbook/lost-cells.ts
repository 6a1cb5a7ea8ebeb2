/** Formulas that read only what is deleted say "#REF!", as in every office program. The user is asked before that. */
import {
  type AxisShift,
  isSameSheet,
  mapReferences,
  shiftReferenceToken,
} from "../../../../main/workbook/references/index.ts";
import { shiftedIndex } from "../../../../main/workbook/references/shift.ts";
import { changedFormulas, withCells } from "./cells.ts";
import { requireConsent } from "./consent.ts";
import { nameOfUser } from "./formula-users.ts";
import type { Book, Sheet } from "./model.ts";

/** Prepares a workbook for the loss of some rows or columns of a sheet: no save would leave a formula without its cells. */
export function withoutLostCells(book: Book, sheet: Sheet, shifts: readonly AxisShift[]): Book {
  const axis = shifts[0]?.axis ?? "row";
  const isLost = (reference: string) =>
    shifts.reduce<string | null>(
      (now, shift) => now && shiftReferenceToken(now, shift),
      reference,
    ) === null;
  const users: string[] = [];
  const sheets = book.sheets.map(home => {
    const isOwn = home.id === sheet.id;
    const cells = changedFormulas(home, (formula, place) =>
      isOwn && shiftedIndex(place[axis], shifts) === null
        ? formula
        : mapReferences(formula, (reference, name = home.name) =>
            isSameSheet(name, sheet.name) && isLost(reference) ? "#REF!" : reference,
          ),
    );
    users.push(...cells.map(([place]) => nameOfUser(isOwn ? undefined : home, place)));
    return withCells(home, cells);
  });
  const [first] = users;
  if (!first) return book;
  requireConsent(book, axis === "row" ? "readsRow" : "readsColumn", `${users.length}`, first);
  return { ...book, sheets };
}
