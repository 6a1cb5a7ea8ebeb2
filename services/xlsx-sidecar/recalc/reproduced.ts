import { openBook } from "../book/book.ts";
import { tryOut } from "./compute.ts";
import { Draft } from "./draft.ts";
import { readFormulas } from "./formulas.ts";
import { placeOf } from "./places.ts";
import { readScope } from "./scope.ts";

/** Finds the formulas of a file that do not give the result stored with them, from the values that the file stores. */
export async function wrongFormulas(path: string) {
  const book = await openBook(path);
  const formulas = await readFormulas(book, await readScope(book));
  const draft = new Draft(book, formulas);
  const wrong = [];
  for (const [key, formula] of formulas.byCell) {
    const [stored, result] = [draft.storedAt(key)?.value ?? "", await tryOut(draft, formula)];
    const isNear =
      typeof stored === "number" &&
      typeof result === "number" &&
      Math.abs(stored - result) <= 1e-9 * Math.abs(stored);
    const { sheet, row, column } = placeOf(key);
    if (!isNear && stored !== result) wrong.push({ sheet, row, column });
  }
  return wrong;
}
