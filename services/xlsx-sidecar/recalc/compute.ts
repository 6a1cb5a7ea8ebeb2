/** Brings the formulas of a draft up to date, as far as somebody looks at them. */
import type { CellValue } from "../../../main/workbook/records/index.ts";
import { type Draft, keysWithin } from "./draft.ts";
import { askEngine } from "./engine.ts";
import { cellsOf, type Formula, isSubtotal } from "./formulas.ts";
import { filterOffset, knownInPart } from "./functions.ts";
import { engineErrors, isError, type Job } from "./job.ts";
import { type Area, type Key, keyOf, placeOf } from "./places.ts";
import { lastUsedRow } from "./prepare.ts";

/** How often the engine is asked again without the formulas on which it failed. */
const mostRounds = 6;

/** The engine takes this many values in a third of a second. */
const mostRehearsed = 100_000;

/** By the function's name: whether the engine has it. */
const known = new Map<string, boolean>();

async function learnFunctions(formulas: Iterable<Formula>): Promise<void> {
  const names = new Set(Iterator.from(formulas).flatMap(formula => formula.functions));
  const unseen = [...names].filter(name => !known.has(name));
  if (unseen.length === 0) return;
  const unknown = await askEngine("unknownFunctions", unseen);
  for (const name of unseen) known.set(name, !unknown.includes(name));
}

/**
 * Computes the formulas that are out of date and stand in some areas or lead to them. Where the engine fails on one
 * that nobody typed, it keeps the value of the file, and what depends on it goes on from there.
 */
export async function compute(draft: Draft, wanted: readonly Area[]): Promise<void> {
  const order = inOrderOfDependence(draft, wanted);
  await learnFunctions(order);
  for (const formula of order) if (!isPossible(formula)) giveUp(draft, formula, "#NAME?");
  let open = order.filter(isPossible);
  for (let round = 1; open.length > 0; round++) {
    const values = await askEngine("evaluate", jobFor(draft, open));
    const failed = open.filter(formula => hasFailed(draft, formula, values.get(formula.key)));
    const culprits = new Set(round < mostRounds ? firstToFail(failed) : failed);
    for (const formula of culprits)
      giveUp(draft, formula, engineErrors.get(values.get(formula.key)) ?? "#VALUE!");
    open = open.filter(formula => !culprits.has(formula));
    if (culprits.size > 0 && round < mostRounds) continue;
    for (const formula of open) accept(draft, formula, values);
    break;
  }
  for (const formula of order) draft.stale.delete(formula);
}

/** Gives the engine what some formulas read, and lets it try a few: its code is compiled only when it runs. */
export async function rehearse(draft: Draft, formulas: readonly Formula[]): Promise<void> {
  await learnFunctions(formulas);
  const tried = formulas.slice(0, 20).filter(formula => isPossible(formula) && !formula.fills);
  const constants = constantsOf(draft, formulas);
  if (constants.size <= mostRehearsed)
    await askEngine("evaluate", { ...jobFor(draft, []), constants });
  await askEngine("evaluate", jobFor(draft, tried));
}

const isPossible = (formula: Formula) =>
  formula.text !== undefined && formula.functions.every(name => known.get(name));

const byCell = (formulas: Iterable<Formula>) => {
  const map = new Map<Key, Formula>();
  for (const formula of formulas) for (const key of cellsOf(formula)) map.set(key, formula);
  return map;
};

/** Depth first, with a stack of its own: a chain may be as long as a sheet. */
function inOrderOfDependence(draft: Draft, wanted: readonly Area[]): Formula[] {
  const stale = byCell(draft.stale);
  const order: Formula[] = [];
  const seen = new Set<Formula | Area>();
  function* sources(areas: readonly Area[], reader?: Formula): Generator<Formula> {
    for (const area of areas) {
      // A subtotal leaves out the subtotals in its range, which the engine must see as such.
      if (isSubtotal(reader)) yield* subtotalsIn(draft, area);
      if (seen.has(area)) continue;
      seen.add(area);
      for (const key of keysWithin(area, stale)) yield stale.get(key) as Formula;
    }
  }
  const stack: [Formula | undefined, Iterator<Formula>][] = [[undefined, sources(wanted)]];
  for (let top = stack.at(-1); top; top = stack.at(-1)) {
    const { done, value: source } = top[1].next();
    if (done) {
      stack.pop();
      if (top[0]) order.push(top[0]);
    } else if (!seen.has(source)) {
      seen.add(source);
      stack.push([source, sources(source.reads, source)]);
    }
  }
  return order;
}

function subtotalsIn(draft: Draft, area: Area): Formula[] {
  const values = new Map<Key, CellValue>();
  draft.collect(area, values);
  return [...values.keys()].map(key => draft.formulaAt(key)).filter(isSubtotal) as Formula[];
}

function constantsOf(draft: Draft, formulas: readonly Formula[]): Map<Key, CellValue> {
  const constants = new Map<Key, CellValue>();
  for (const area of withoutOverlaps(new Set(formulas.flatMap(formula => formula.reads))))
    draft.collect(area, constants);
  return constants;
}

function jobFor(draft: Draft, formulas: readonly Formula[]): Job {
  const { sheets } = draft.book;
  const constants = constantsOf(draft, formulas);
  for (const key of formulas.flatMap(cellsOf)) constants.delete(key);
  let lastRow = Math.max(0, ...sheets.map(({ cells }) => cells.lastRow));
  for (const key of draft.edits.keys()) lastRow = Math.max(lastRow, placeOf(key).row);
  const hidden = formulas.some(isSubtotal) ? sheets.map((_, sheet) => draft.hiddenIn(sheet)) : [];
  return {
    draftId: draft.id,
    sheetNames: draft.scope.sheetNames,
    constants,
    formulas: formulas.map(({ key, text = "", fills }) => ({
      key,
      text: text
        .replaceAll(lastUsedRow, String(lastRow + 1))
        .replaceAll(filterOffset, hidden[placeOf(key).sheet]?.filtered ? "100" : "0"),
      fills,
    })),
    hiddenRows: hidden.flatMap(({ rows }, sheet) => rows.map(row => keyOf(sheet, row, 0))),
  };
}

/** Areas of the same columns joined where they meet: those of a running total would be read over and over. */
function withoutOverlaps(areas: Iterable<Area>): Area[] {
  const strips = Map.groupBy(areas, area => `${area.sheet} ${area.startColumn} ${area.endColumn}`);
  return [...strips.values()].flatMap(strip => {
    const joined: Area[] = [];
    for (const area of strip.sort((a, b) => a.startRow - b.startRow)) {
      const last = joined.at(-1);
      if (last && area.startRow <= last.endRow + 1)
        last.endRow = Math.max(last.endRow, area.endRow);
      else joined.push({ ...area });
    }
    return joined;
  });
}

function hasFailed(draft: Draft, formula: Formula, value: CellValue | undefined): boolean {
  if (engineErrors.has(value)) return true;
  if (!isError(value) || !formula.functions.some(name => knownInPart.has(name))) return false;
  const kept = draft.keptAt(formula.key) ?? null;
  const mayBeOwn = value === "#VALUE!" || value === "#REF!";
  return mayBeOwn && kept !== null && !isError(kept);
}

/** Those that did not just take over the failure of another; in a circle, all. */
function firstToFail(failed: readonly Formula[]): readonly Formula[] {
  const cells = byCell(failed);
  const first = failed.filter(({ reads, key }) =>
    reads.every(area => keysWithin(area, cells).every(other => cells.get(other)?.key === key)),
  );
  return first.length > 0 ? first : failed;
}

function giveUp(draft: Draft, formula: Formula, error: string): void {
  if (draft.keptAt(formula.key) === undefined) draft.results.set(formula.key, error);
  else
    for (const key of cellsOf(formula)) {
      draft.results.delete(key);
      draft.uncomputed.set(key, error === engineErrors.get("#CIRC!") ? "circle" : "unknown");
    }
}

function accept(draft: Draft, formula: Formula, values: ReadonlyMap<Key, CellValue>): void {
  const [doubtful] = formula.reads.flatMap(area => keysWithin(area, draft.uncomputed));
  const uncomputed = doubtful === undefined ? undefined : draft.uncomputed.get(doubtful);
  const joinsTexts = /&|CONCAT|TEXTJOIN/.test(formula.text ?? "");
  for (const key of cellsOf(formula)) {
    const value = values.get(key) ?? null;
    if (draft.formulaAt(key) !== formula) continue;
    if (uncomputed) draft.uncomputed.set(key, uncomputed);
    else draft.uncomputed.delete(key);
    draft.results.set(key, joinsTexts && typeof value === "string" ? with15Digits(value) : value);
  }
}

/** In a text the engine writes 0.1 + 0.2 as 0.30000000000000004. */
const with15Digits = (text: string) =>
  text.replace(/(?<![\d.])(?=[\d.]{17,19}(?![\d.]))\d+\.\d+/g, digits =>
    String(Number(Number(digits).toPrecision(15))),
  );
