/** The thread in which the engine runs. It keeps its model, and is fed only what differs from the job before. */
import { readFileSync } from "node:fs";
import { parentPort } from "node:worker_threads";
import { getAllTimezones, initSync, Model } from "@ironcalc/wasm";
import type { CellValue } from "../../../main/workbook/records/index.ts";
import { cellRef } from "../../../main/workbook/references/a1.ts";
import { quoteName } from "../../../main/workbook/references/formula.ts";
import { heightOf, widthOf } from "../../../main/workbook/references/ranges.ts";
import { type EngineCalls, isError, type Job, type JobFormula } from "./job.ts";
import { areaOfCell, type Key, keysOf, placeOf } from "./places.ts";

initSync({ module: readFileSync(new URL("wasm_bg.wasm", import.meta.resolve("@ironcalc/wasm"))) });

const localZone = Intl.DateTimeFormat().resolvedOptions().timeZone;
const zone = getAllTimezones().includes(localZone) ? localZone : "UTC";
const cellTypes = { number: 1, truth: 4 };

/** How many cells one formula of the first sheet reads. */
const cellsPerProbe = 100;

/** The model remembers every input, to be able to undo it. */
const mostInputs = 500_000;

/**
 * The engine's model, with a sheet of probes in front of the workbook's own. The engine tells no number in full but
 * as part of a text, and it works through that sheet first: as the probes name the formulas in the order of
 * dependence, it never follows a chain deep enough to overflow its stack.
 */
class Bench {
  readonly model = new Model("workbook", "en", zone, "en");
  readonly #draftId: string;
  readonly #constants = new Map<Key, CellValue>();
  #formulas: ReadonlyMap<Key, string> = new Map();
  #inputs = 0;
  /** Arrays and hidden rows are not taken back. */
  #isReusable = true;

  constructor(draftId: string, sheetNames: readonly string[]) {
    this.#draftId = draftId;
    this.model.pauseEvaluation();
    this.model.renameSheet(0, "probes 7f3a9c");
    for (const [i, name] of sheetNames.entries()) {
      this.model.newSheet();
      this.model.renameSheet(i + 1, name);
    }
  }

  fits({ draftId, formulas }: Job): boolean {
    const isFresh = this.#isReusable && this.#inputs < mostInputs;
    return isFresh && draftId === this.#draftId && !formulas.some(({ fills }) => fills);
  }

  /** Afterwards the model has these formulas and no others, since it computes all that it has. */
  feed(constants: Job["constants"], formulas: ReadonlyMap<Key, string>): void {
    for (const key of this.#formulas.keys()) if (!formulas.has(key)) this.#set(key, "");
    for (const [key, value] of constants) {
      if ((this.#constants.get(key) ?? null) === value) continue;
      this.#constants.set(key, value);
      this.#set(key, inputOf(value));
    }
    for (const [key, text] of formulas) {
      this.#constants.delete(key);
      if (this.#formulas.get(key) !== text) this.#set(key, `=${text}`);
    }
    this.#formulas = formulas;
    this.model.flushSendQueue();
  }

  #set(key: Key, input: string): void {
    const [sheet, row, column] = addressOf(key);
    this.#inputs++;
    if (input === "") this.model.rangeClearContents(sheet, row, column, row, column);
    else this.model.setUserInput(sheet, row, column, input);
  }

  setArray({ key, text, fills = areaOfCell(key) }: JobFormula): void {
    this.#isReusable = false;
    this.model.setUserArrayFormula(...addressOf(key), widthOf(fills), heightOf(fills), `=${text}`);
  }

  hideRow(key: Key): void {
    const [sheet, row] = addressOf(key);
    this.#isReusable = false;
    this.model.setRowsHidden(sheet, row, row, true);
  }

  spills(key: Key): boolean {
    const structure = this.model.getCellArrayStructure(...addressOf(key));
    if (typeof structure === "string" || !("DynamicAnchor" in structure)) return false;
    const [width, height] = structure.DynamicAnchor;
    return width * height > 1 || this.model.getFormattedCellValue(...addressOf(key)) === "#SPILL!";
  }
}

let bench: Bench | undefined;

/** The probes stand in the first column of their sheet. */
const probeKey = (index: number): Key => -1 - index;

function addressOf(key: Key): [sheet: number, row: number, column: number] {
  if (key < 0) return [0, -key, 1];
  const { sheet, row, column } = placeOf(key);
  return [sheet + 1, row + 1, column + 1];
}

function inputOf(value: CellValue): string {
  return typeof value === "string" && !isError(value) ? `'${value}` : String(value ?? "");
}

function probesFor(keys: readonly Key[], sheetNames: readonly string[]): string[] {
  const terms = keys.map(key => {
    const { sheet, row, column } = placeOf(key);
    return `IFERROR(N(${quoteName(sheetNames[sheet] as string)}!${cellRef(row, column)}),0)," "`;
  });
  return Array.from(
    { length: Math.ceil(keys.length / cellsPerProbe) },
    (_, i) => `CONCAT(${terms.slice(i * cellsPerProbe, (i + 1) * cellsPerProbe)})`,
  );
}

function benchFor(job: Job): Bench {
  if (bench?.fits(job)) return bench;
  bench?.model.free();
  bench = new Bench(job.draftId, job.sheetNames);
  return bench;
}

const calls: EngineCalls = {
  evaluate(job) {
    const keys = job.formulas.flatMap(({ key, fills }) => (fills ? keysOf(fills) : key));
    const plain = job.formulas.filter(formula => !formula.fills);
    const probes = probesFor(keys, job.sheetNames);
    const texts = new Map(plain.map(({ key, text }) => [key, text]));
    for (const [i, probe] of probes.entries()) texts.set(probeKey(i), probe);
    const ready = benchFor(job);
    const { model } = ready;
    ready.feed(job.constants, texts);
    for (const formula of job.formulas) if (formula.fills) ready.setArray(formula);
    for (const key of job.hiddenRows) ready.hideRow(key);
    model.evaluate();
    // In a file, a formula that is no array has its own cell and no more.
    const spilling = plain.filter(({ key }) => ready.spills(key));
    for (const formula of spilling) ready.setArray(formula);
    if (spilling.length > 0) model.evaluate();
    const numbers = probes.flatMap((_, i) =>
      model.getFormattedCellValue(...addressOf(probeKey(i))).split(" ", cellsPerProbe),
    );
    return new Map(keys.map((key, i) => [key, valueAt(model, key, Number(numbers[i]))]));
  },

  unknownFunctions(names) {
    const trial = new Model("trial", "en", zone, "en");
    trial.pauseEvaluation();
    const unknown = names.filter((name, i) => {
      trial.setUserInput(0, i + 1, 1, `=${name}(1)`);
      // The engine gives back in capitals only the functions that it knows.
      return /[a-z]/.test(trial.getCellContent(0, i + 1, 1));
    });
    trial.free();
    return unknown;
  },
};

function valueAt(model: Model, key: Key, number: number): CellValue {
  const type = model.getCellType(...addressOf(key));
  if (type === cellTypes.number) return Number.isFinite(number) ? number : "#NUM!";
  const text = model.getFormattedCellValue(...addressOf(key));
  return type === cellTypes.truth ? text === "TRUE" : text;
}

parentPort?.on("message", ({ name, argument }: { name: keyof EngineCalls; argument: never }) =>
  parentPort?.postMessage(calls[name](argument)),
);
