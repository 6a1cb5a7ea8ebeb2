/** The formulas of conditional formats, which the host works out in spare cells for what is drawn. */
import type { RecalcEdit } from "../../../../main/workbook/records/index.ts";
import { announceChange } from "../changes.ts";
import { tavri } from "../tavri.ts";
import { resultOf } from "./calculation.ts";
import { mapCode } from "./formula-input.ts";
import { type Book, type CellPosition, hostIdOf, type Sheet } from "./model.ts";
import { rangeAt } from "./ranges.ts";
import { inputFor } from "./working-copy.ts";

const FIRST_SPARE_COLUMN = 15_000;
const MOST_AT_ONCE = 200;

interface Condition {
  readonly key: string;
  readonly sheet: Sheet;
  readonly place: CellPosition;
  readonly formula: string;
}

const answers = new Map<string, { holds: boolean; book: Book }>();
let open = new Map<string, Condition>();
let latest: Book;
let asking: Promise<void> | undefined;

/** Grows with every answer that comes. */
export let conditionsVersion = 0;

/** The last answer; where that is missing or out of date, the page is drawn again when the new one has come. */
export function conditionHolds(
  book: Book,
  sheet: Sheet,
  place: CellPosition,
  given: string,
): boolean {
  const formula = mapCode(given, code => code.replaceAll("COLUMN()", String(place.column + 1)));
  const key = `${sheet.id} ${place.row} ${formula}`;
  const answer = answers.get(key);
  if (answer?.book !== book) {
    if (latest !== book) open = new Map();
    latest = book;
    open.set(key, { key, sheet, place, formula });
    asking ??= Promise.resolve().then(askAll);
  }
  return answer?.holds ?? false;
}

/** Ends when all that has been drawn has its answer. */
export async function conditionsAnswered(): Promise<void> {
  await asking;
}

async function askAll(): Promise<void> {
  while (open.size) {
    const [book, questions] = [latest, open.values().take(MOST_AT_ONCE).toArray()];
    const truths = await ask(book, questions).catch(() => undefined);
    // What a step has overtaken may fail, and is asked again.
    if (!truths && latest !== book) continue;
    for (const [i, { key }] of questions.entries()) {
      // A format that cannot be worked out is not shown.
      answers.set(key, { holds: truths?.[i] ?? false, book });
      if (latest === book) open.delete(key);
    }
  }
  asking = undefined;
  conditionsVersion++;
  announceChange();
}

async function ask(book: Book, questions: readonly Condition[]): Promise<boolean[]> {
  const { sessionId, edits } = await inputFor(book);
  const probes = questions.map(
    ({ sheet, place, formula }, i): RecalcEdit => ({
      sheetId: hostIdOf(sheet),
      row: place.row,
      column: FIRST_SPARE_COLUMN + i,
      input: `=IF(${formula},1,0)`,
    }),
  );
  const reads = probes.map(probe => ({ sheetId: probe.sheetId, range: rangeAt(probe, 1, 1) }));
  const { cells } = await tavri.workbook.recalc({ sessionId, edits: [...edits, ...probes], reads });
  return probes.map(({ column }) =>
    cells.some(cell => cell.column === column && resultOf(cell) === 1),
  );
}
