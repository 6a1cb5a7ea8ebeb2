/** Brings the formulas of a draft up to date, as far as somebody looks at them. */
import { setImmediate as nextTurn } from "node:timers/promises";
import { dateToSerial } from "numfmt";
import type { CellValue, Uncomputed } from "../../../main/workbook/records/index.ts";
import type { Surroundings } from "./definition.ts";
import { type Draft, keysWithin } from "./draft.ts";
import { compile } from "./expression.ts";
import { cellsOf, type Formula, isSubtotal } from "./formulas.ts";
import { type Area, areaOfCell, type Key, placeOf } from "./places.ts";
import { elementOf, singleOf } from "./taking.ts";
import { Uncomputable } from "./uncomputable.ts";
import { cellValueOf, errors, Grid, Reference, type Scalar, type Value } from "./values.ts";

/** How long others wait for their turn while formulas are computed. */
const patienceMs = 15;
/** The longest that one formula may take, during which nobody has a turn. */
const longestMs = 5000;
const timeLimitMs = 25_000;

/**
 * Computes the formulas that are out of date and stand in some areas or lead to them. One that cannot be computed
 * keeps the value of the file unless it was typed, and what depends on it goes on from there.
 */
export async function compute(draft: Draft, wanted: readonly Area[]): Promise<void> {
  const evaluation = new Evaluation(draft);
  const start = performance.now();
  let lastPause = start;
  for (const formula of inOrderOfDependence(draft, wanted)) {
    evaluation.deadline = performance.now() + longestMs;
    evaluation.finish(formula);
    const now = performance.now();
    if (now - start > timeLimitMs) throw new Error("The formulas are too many to be recalculated.");
    if (now - lastPause < patienceMs) continue;
    await nextTurn();
    lastPause = performance.now();
  }
}

/** What a formula gives in a draft that has computed nothing yet, which then forgets it. */
export async function tryOut(draft: Draft, formula: Formula): Promise<CellValue | undefined> {
  const { key } = formula;
  if (draft.stale.has(formula)) return undefined;
  draft.stale.add(formula);
  await compute(draft, [areaOfCell(key)]);
  const result = draft.results.get(key);
  for (const cell of cellsOf(formula)) {
    draft.settle(cell);
    draft.uncomputed.delete(cell);
  }
  return result;
}

const byCell = (formulas: Iterable<Formula>) => {
  const map = new Map<Key, Formula>();
  for (const formula of formulas) for (const key of cellsOf(formula)) map.set(key, formula);
  return map;
};

/** A topological order, found depth first with a stack of its own: a chain may be as long as a sheet. */
function inOrderOfDependence(draft: Draft, wanted: readonly Area[]): Formula[] {
  const stale = byCell(draft.stale);
  const order: Formula[] = [];
  const seen = new Set<Formula | Area>();
  function* sources(areas: readonly Area[]): Generator<Formula> {
    for (const area of areas) {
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
      stack.push([source, sources(source.reads)]);
    }
  }
  return order;
}

/** Thrown where a formula comes to read itself. */
class Circle extends Uncomputable {
  readonly start: Formula;

  constructor(start: Formula) {
    super("circle");
    this.start = start;
  }
}

/** Works formulas out one by one, and first those that they turn out to read. */
class Evaluation implements Surroundings {
  at: Key = 0;
  deadline = 0;
  readonly date1904: boolean;
  readonly now = dateToSerial(new Date()) ?? 0;
  readonly sheetNames: readonly string[];
  readonly #draft: Draft;
  /** By cell, those that are out of date. */
  readonly #stale: Map<Key, Formula>;
  readonly #finished = new Set<Area>();
  readonly #underWay = new Set<Formula>();
  /** Why the formula at work may rest on an old result. */
  #doubt: Uncomputed | undefined;

  constructor(draft: Draft) {
    this.#draft = draft;
    this.#stale = byCell(draft.stale);
    this.date1904 = draft.book.date1904;
    this.sheetNames = draft.scope.sheetNames;
  }

  finish(formula: Formula): void {
    if (!this.#draft.stale.has(formula)) return;
    if (this.#underWay.has(formula)) throw new Circle(formula);
    const [at, doubt] = [this.at, this.#doubt];
    this.at = formula.key;
    this.#doubt = undefined;
    this.#underWay.add(formula);
    try {
      this.#accept(formula, this.#resultOf(formula));
    } catch (error) {
      // A formula may be too deep for the stack.
      if (!(error instanceof Uncomputable || error instanceof RangeError)) throw error;
      this.#giveUp(formula, error instanceof Uncomputable ? error.reason : "unknown");
      if (error instanceof Circle && error.start !== formula) throw error;
    } finally {
      this.#underWay.delete(formula);
      this.#draft.stale.delete(formula);
      for (const key of cellsOf(formula)) this.#stale.delete(key);
      [this.at, this.#doubt] = [at, doubt];
    }
  }

  checkTime(): void {
    if (performance.now() > this.deadline) throw new Uncomputable("unknown");
  }

  read(area: Area): Grid {
    const draft = this.#draft;
    if (this.#stale.size > 0 && !this.#finished.has(area)) {
      for (const key of keysWithin(area, this.#stale)) {
        const source = this.#stale.get(key);
        if (source) this.finish(source);
      }
      this.#finished.add(area);
    }
    if (draft.uncomputed.size > 0 && !this.#doubt) {
      const [key] = keysWithin(area, draft.uncomputed);
      this.#doubt = key === undefined ? undefined : draft.uncomputed.get(key);
    }
    return draft.grid(area);
  }

  refer(text: string): Reference | undefined {
    const { evaluate } = compile(text, this.at, true, this.#draft.scope, area => area);
    const value = evaluate?.(this);
    return value instanceof Reference ? value : undefined;
  }

  arrayAt(key: Key): Area | undefined {
    return this.#draft.formulaAt(key)?.fills;
  }

  hasFormula(key: Key): boolean {
    return this.#draft.formulaAt(key) !== undefined;
  }

  isSubtotal(key: Key): boolean {
    return isSubtotal(this.#draft.formulaAt(key));
  }

  hidingOf(sheet: number) {
    return this.#draft.hiddenIn(sheet);
  }

  #resultOf({ evaluate }: Formula): Value {
    if (!evaluate) throw new Uncomputable("unknown");
    return evaluate(this);
  }

  #accept(formula: Formula, value: Value): void {
    const { key, fills } = formula;
    const { row: top, column: left } = placeOf(key);
    const result = fills && value instanceof Reference ? this.read(value.area) : value;
    for (const cell of cellsOf(formula)) {
      const { row, column } = placeOf(cell);
      const own =
        fills && result instanceof Grid
          ? elementOf(result, row - top, column - left)
          : singleOf(result, this);
      this.#settle(formula, cell, shown(own), this.#doubt);
    }
  }

  /** Only the results of the file are kept: one that was typed shows an error. */
  #giveUp(formula: Formula, reason: Uncomputed): void {
    const isKept = this.#draft.keptAt(formula.key) !== undefined;
    const error = reason === "circle" ? errors.reference : errors.name;
    for (const cell of cellsOf(formula))
      this.#settle(formula, cell, isKept ? undefined : error.code, isKept ? reason : undefined);
  }

  #settle(formula: Formula, cell: Key, value?: CellValue, doubt?: Uncomputed): void {
    const draft = this.#draft;
    if (draft.formulaAt(cell) !== formula) return;
    draft.settle(cell, value);
    if (doubt) draft.uncomputed.set(cell, doubt);
    else draft.uncomputed.delete(cell);
  }
}

/** A formula that gives an empty cell shows 0, and none shows -0. */
const shown = (value: Scalar) => cellValueOf(value === null || value === 0 ? 0 : value);
