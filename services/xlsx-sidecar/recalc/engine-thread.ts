/** The thread in which the engine runs. It keeps its model, and is fed only what differs from the job before. */
import { readFileSync } from "node:fs";
import { parentPort } from "node:worker_threads";
import { getAllTimezones, initSync, Model } from "@ironcalc/wasm";
import type { CellValue } from "../../../main/workbook/records/index.ts";
import { cellRef } from "../../../main/workbook/references/a1.ts";
import { quoteName } from "../../../main/workbook/references/formula.ts";
import { type EngineCalls, isError, type Job, type JobFormula } from "./job.ts";
import { areaOfCell, heightOf, type Key, keyOf, keysOf, placeOf, widthOf } from "./places.ts";

initSync({ module: readFileSync(new URL("wasm_bg.wasm", import.meta.resolve("@ironcalc/wasm"))) });

const localZone = Intl.DateTimeFormat().resolvedOptions().timeZone;
const zone = getAllTimezones().includes(localZone) ? localZone : "UTC";
const cellTypes = { number: 1, truth: 4 };

/** How many cells one formula of the first sheet reads. */
const cellsPerProbe = 100;

/** The model remembers every input, to be able to undo it. */
const mostInputs = 500_000;

/** A text for a formula, with its "="; a constant otherwise. */
type Input = { readonly formula: string } | CellValue;

/**
 * The engine's model, with a sheet of probes in front of the workbook's own. The engine tells no number in full but
 * as part of a text, and it works through that sheet first: as the probes name the formulas in the order of
 * dependence, it never follows a chain deep enough to overflow its stack.
 */
class Bench {
  readonly model = new Model("workbook", "en", zone, "en");
  readonly sheetNames: readonly string[];
  fed = new Map<Key, Input>();
  inputs = 0;
  /** Arrays and hidden rows are not taken back. */
  isReusable = true;

  constructor(sheetNames: readonly string[]) {
    this.sheetNames = sheetNames;
    this.model.pauseEvaluation();
    this.model.renameSheet(0, "probes 7f3a9c");
    for (const [i, name] of sheetNames.entries()) {
      this.model.newSheet();
      this.model.renameSheet(i + 1, name);
    }
  }

  set(key: Key, input: Input): void {
    const [sheet, row, column] = addressOf(key);
    this.inputs++;
    if (input === null) this.model.rangeClearContents(sheet, row, column, row, column);
    else this.model.setUserInput(sheet, row, column, textOf(input));
  }

  setArray({ key, text, fills = areaOfCell(key) }: JobFormula): void {
    this.isReusable = false;
    this.model.setUserArrayFormula(...addressOf(key), widthOf(fills), heightOf(fills), `=${text}`);
  }

  spills(key: Key): boolean {
    const structure = this.model.getCellArrayStructure(...addressOf(key));
    if (typeof structure === "string" || !("DynamicAnchor" in structure)) return false;
    const [width, height] = structure.DynamicAnchor;
    return width * height > 1 || this.model.getFormattedCellValue(...addressOf(key)) === "#SPILL!";
  }
}

let bench: Bench | undefined;

/** The probes stand on the sheet -1, in its first column. */
const probeKey = (index: number): Key => -1 - index;

function addressOf(key: Key): [sheet: number, row: number, column: number] {
  if (key < 0) return [0, -key, 1];
  const { sheet, row, column } = placeOf(key);
  return [sheet + 1, row + 1, column + 1];
}

function textOf(input: NonNullable<Input>): string {
  if (typeof input === "object") return `=${input.formula}`;
  return typeof input === "string" && !isError(input) ? `'${input}` : String(input);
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

/** A model that holds these inputs and no others. */
function benchWith(inputs: Map<Key, Input>, job: Job): Bench {
  const obsolete = [...(bench?.fed.keys() ?? [])].filter(key => !inputs.has(key));
  if (
    !bench?.isReusable ||
    bench.inputs > mostInputs ||
    obsolete.length > bench.fed.size / 2 ||
    bench.sheetNames.join("/") !== job.sheetNames.join("/")
  ) {
    bench?.model.free();
    bench = new Bench(job.sheetNames);
  } else {
    for (const key of obsolete) bench.set(key, null);
  }
  for (const [key, input] of inputs) {
    const before = bench.fed.get(key);
    if (before === input) continue;
    if (before === undefined || textOf(before ?? "") !== textOf(input ?? "")) bench.set(key, input);
  }
  bench.fed = inputs;
  bench.model.flushSendQueue();
  return bench;
}

const calls: EngineCalls = {
  evaluate(job) {
    const keys = job.formulas.flatMap(({ key, fills }) => (fills ? keysOf(fills) : key));
    const inputs = job.constants as Map<Key, Input>;
    const plain = job.formulas.filter(formula => !formula.fills);
    const probes = probesFor(keys, job.sheetNames);
    for (const { key, text } of plain) inputs.set(key, { formula: text });
    for (const [i, formula] of probes.entries()) inputs.set(probeKey(i), { formula });
    const ready = benchWith(inputs, job);
    const { model } = ready;
    for (const formula of job.formulas) if (formula.fills) ready.setArray(formula);
    for (const key of job.hiddenRows) {
      const [sheet, row] = addressOf(key);
      model.setRowsHidden(sheet, row, row, true);
      ready.isReusable = false;
    }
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
    const trial = new Bench(["trial"]);
    const unknown = names.filter((name, row) => {
      trial.set(keyOf(0, row, 0), { formula: `${name}(1)` });
      // The engine gives back in capitals only the functions that it knows.
      return /[a-z]/.test(trial.model.getCellContent(...addressOf(keyOf(0, row, 0))));
    });
    trial.model.free();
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
