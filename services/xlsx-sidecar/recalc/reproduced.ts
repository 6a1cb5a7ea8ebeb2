import { openBook } from "../book/book.ts";
import { compute } from "./compute.ts";
import { Draft } from "./draft.ts";
import { readFormulas } from "./formulas.ts";
import { areaOfCell, placeOf } from "./places.ts";
import { readScope } from "./scope.ts";

/** Finds the formulas of a file that do not give the result stored with them, from the values that the file stores. */
export async function wrongFormulas(path: string) {
  const book = await openBook(path);
  const formulas = await readFormulas(book, await readScope(book));
  const draft = new Draft(book, formulas);
  const wrong = [];
  for (const [key, formula] of formulas.byCell) {
    draft.stale.add(formula);
    await compute(draft, [areaOfCell(key)]);
    const [stored, result] = [draft.storedAt(key)?.value ?? "", draft.results.get(key)];
    const isNear =
      typeof stored === "number" &&
      typeof result === "number" &&
      Math.abs(stored - result) <= 1e-9 * Math.abs(stored);
    const { sheet, row, column } = placeOf(key);
    if (!isNear && stored !== result) wrong.push({ sheet, row, column });
    draft.settle(key);
  }
  return wrong;
}
