/** The formulas of conditional formats and of limits, which the host works out in spare cells. */
import type { RecalcEdit } from "../../../../main/workbook/records/index.ts";
import { translateFormula } from "../../../../main/workbook/references/index.ts";
import { announceChange } from "../changes.ts";
import { tavri } from "../tavri.ts";
import { resultOf } from "./calculation.ts";
import { mapCode } from "./formula-input.ts";
import { type Book, type CellPosition, type CellRange, hostIdOf, type Sheet } from "./model.ts";
import { rangeAt } from "./ranges.ts";
import { inputFor } from "./working-copy.ts";

const FIRST_SPARE_COLUMN = 15_000;
const MOST_AT_ONCE = 200;

/** What a formula asks at one cell. */
export interface Condition {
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

/** The formula of a rule as it reads at one of its cells: it is written for the first of them. */
export function conditionAt(
  [first]: readonly CellRange[],
  given: string,
  place: CellPosition,
): string {
  const [down, right] = [
    place.row - (first?.startRow ?? 0),
    place.column - (first?.startColumn ?? 0),
  ];
  return mapCode(translateFormula(given, down, right), code =>
    code.replaceAll("COLUMN()", String(place.column + 1)),
  );
}

/** The last answer; where that is missing or out of date, the page is drawn again when the new one has come. */
export function conditionHolds(book: Book, condition: Condition): boolean {
  const { sheet, place, formula } = condition;
  const key = `${sheet.id} ${place.row} ${formula}`;
  const answer = answers.get(key);
  if (answer?.book !== book) {
    if (latest !== book) open = new Map();
    latest = book;
    open.set(key, condition);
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
    const [book, questions] = [latest, open.entries().take(MOST_AT_ONCE).toArray()];
    const conditions = questions.map(([, condition]) => condition);
    const truths = await askAtOnce(book, conditions).catch(() => undefined);
    // What a step has overtaken may fail, and is asked again.
    if (!truths && latest !== book) continue;
    for (const [i, [key]] of questions.entries()) {
      // A format that cannot be worked out is not shown.
      answers.set(key, { holds: truths?.[i] ?? false, book });
      if (latest === book) open.delete(key);
    }
  }
  asking = undefined;
  conditionsVersion++;
  announceChange();
}

/** Whether each condition holds; nothing for one that has an error, or no answer. */
export async function ask(
  book: Book,
  conditions: readonly Condition[],
): Promise<(boolean | undefined)[]> {
  const truths: (boolean | undefined)[] = [];
  for (let from = 0; from < conditions.length; from += MOST_AT_ONCE)
    truths.push(...(await askAtOnce(book, conditions.slice(from, from + MOST_AT_ONCE))));
  return truths;
}

async function askAtOnce(
  book: Book,
  questions: readonly Condition[],
): Promise<(boolean | undefined)[]> {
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
  return probes.map(({ column }) => {
    const cell = cells.find(cell => cell.column === column);
    const result = cell && resultOf(cell);
    return typeof result === "number" ? result === 1 : undefined;
  });
}
