/** The formulas of conditional formats, which the host works out in spare cells for what is drawn. */
import type { RecalcEdit } from "../../../../main/workbook/records/index.ts";
import { announceChange } from "../changes.ts";
import { MOST_EDITS, recalculate, resultOf } from "./calculation.ts";
import { CalculationInput } from "./calculation-input.ts";
import { mapCode } from "./formula-input.ts";
import type { Book, CellPosition, Sheet } from "./model.ts";
import { rangeAt } from "./ranges.ts";

const FIRST_SPARE_COLUMN = 15_000;
const MOST_AT_ONCE = 200;

interface Question {
  readonly key: string;
  readonly sheet: Sheet;
  readonly place: CellPosition;
  readonly formula: string;
}

const answers = new Map<string, { holds: boolean; book: Book }>();
let open = new Map<string, Question>();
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
    // A format that cannot be worked out is not shown.
    const truths = await ask(book, questions).catch(() => []);
    for (const [i, { key }] of questions.entries()) {
      answers.set(key, { holds: truths[i] ?? false, book });
      if (latest === book) open.delete(key);
    }
  }
  asking = undefined;
  conditionsVersion++;
  announceChange();
}

async function ask(book: Book, questions: readonly Question[]): Promise<boolean[]> {
  const input = new CalculationInput(book);
  const probes = questions.map(
    ({ sheet, place, formula }, i): RecalcEdit => ({
      sheetId: input.lodgingOf(sheet).sheetId,
      row: place.row,
      column: FIRST_SPARE_COLUMN + i,
      input: `=IF(${input.formulaFor(sheet, place, formula)},1,0)`,
    }),
  );
  const edits = [...input.edits(), ...probes];
  if (edits.length > MOST_EDITS) return [];
  const reads = probes.map(probe => ({ sheetId: probe.sheetId, range: rangeAt(probe, 1, 1) }));
  const cells = await recalculate(book, edits, reads);
  return probes.map(({ column }) =>
    cells.some(cell => cell.column === column && resultOf(cell) === 1),
  );
}
