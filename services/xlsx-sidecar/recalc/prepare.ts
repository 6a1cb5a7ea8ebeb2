import { isFunction, isReference, type Token, tokenize } from "@borgar/fx/xlsx";
import { columnLetters, lastColumn, lastRow } from "../../../main/workbook/references/a1.ts";
import { quoteName } from "../../../main/workbook/references/formula.ts";
import {
  callText,
  isBeyondEngine,
  isReplaced,
  needsWholeColumns,
  stretchesLastRange,
  takesSingleValues,
} from "./functions.ts";
import { type Area, heightOf, type Key, placeOf, sizeOf, widthOf } from "./places.ts";
import { resolve } from "./references.ts";
import type { Scope } from "./scope.ts";

/** A formula in the engine's terms. */
export interface Prepared {
  /** Without its "="; absent when the engine cannot compute it. `lastUsedRow` is still to be filled in. */
  readonly text: string | undefined;
  /** All that it may read. */
  readonly areas: readonly Area[];
  readonly functions: readonly string[];
}

/** Stands where a whole column ends: the engine would look at each of a million rows. */
export const lastUsedRow = "\0";

/** Names that hold names, and so on, may never end. */
const deepestName = 16;
const mostTokens = 50_000;

/** A call or a pair of brackets that is still open. */
interface Call {
  readonly name: string;
  readonly args: string[];
  /** The first area that each argument names. */
  readonly areas: Area[];
}

/** `asArray`: a range stands for all its values, even where a function takes only one. */
export function prepare(formula: string, at: Key, asArray: boolean, scope: Scope): Prepared {
  return new Preparation(at, asArray, scope).of(formula);
}

class Preparation {
  readonly #at: Key;
  readonly #sheet: number;
  readonly #asArray: boolean;
  readonly #scope: Scope;
  readonly #areas: Area[] = [];
  readonly #functions = new Set<string>();
  readonly #calls: Call[] = [{ name: "", args: [""], areas: [] }];
  #tokens = 0;
  #computesRanges = false;
  #possible = true;

  constructor(at: Key, asArray: boolean, scope: Scope) {
    this.#at = at;
    this.#sheet = placeOf(at).sheet;
    this.#asArray = asArray;
    this.#scope = scope;
  }

  of(formula: string): Prepared {
    this.#read(formula, 0);
    const [top, unclosed] = this.#calls;
    const functions = [...this.#functions];
    const possible = this.#possible && !unclosed && !functions.some(isBeyondEngine);
    return {
      text: possible ? top?.args.join() : undefined,
      areas: this.#reach(),
      functions: functions.filter(name => !isReplaced(name)),
    };
  }

  /** Where a formula works out its own ranges, it may read any cell of their sheets. */
  #reach(): Area[] {
    const anywhere = this.#functions.has("INDIRECT");
    if (!anywhere && !this.#computesRanges && !this.#functions.has("OFFSET")) return this.#areas;
    const sheets = anywhere ? this.#scope.sheetNames.keys() : this.#areas.map(area => area.sheet);
    const whole = { startRow: 0, startColumn: 0, endRow: lastRow, endColumn: lastColumn };
    return Array.from(new Set(sheets), sheet => ({ sheet, ...whole }));
  }

  get #call(): Call {
    return this.#calls.at(-1) as Call;
  }

  #write(text: string): void {
    const { args } = this.#call;
    args[args.length - 1] += text;
  }

  #read(formula: string, depth: number): void {
    const tokens = tokenize(formula.replace(/^=/, ""));
    this.#tokens += tokens.length;
    if (depth > deepestName || this.#tokens > mostTokens) {
      this.#possible = false;
      return;
    }
    for (const [i, token] of tokens.entries()) {
      const [before, after] = [tokens[i - 1], tokens[i + 1]];
      if (token.value === "(") this.#open(before && isFunction(before) ? before.value : "");
      else if (token.value === ")") this.#close();
      else if (token.value === ",") this.#call.args.push("");
      else if (isReference(token)) this.#refer(token, depth, [before?.value, after?.value]);
      // The sheet of a reference that was deleted: "Sheet1!#REF!".
      else if (token.type.startsWith("context") || token.value === "!") continue;
      else if (!isFunction(token)) this.#write(token.value);
      if (token.value === ":") this.#computesRanges = true;
    }
  }

  #open(written: string): void {
    const name = written.toUpperCase().replace(/^(?:_XLFN\.|_XLWS\.)+/, "");
    if (name && !this.#bindsNames()) this.#functions.add(name);
    this.#calls.push({ name, args: [""], areas: [] });
  }

  #bindsNames(): boolean {
    return this.#calls.some(({ name }) => name === "LET" || name === "LAMBDA");
  }

  #close(): void {
    if (this.#calls.length === 1) {
      this.#possible = false;
      return;
    }
    const { name, args, areas } = this.#calls.pop() as Call;
    const [tested, , summed] = areas;
    if (stretchesLastRange.has(name) && tested && summed) {
      const endRow = Math.min(summed.startRow + heightOf(tested) - 1, lastRow);
      const endColumn = Math.min(summed.startColumn + widthOf(tested) - 1, lastColumn);
      this.#areas.push({ ...summed, endRow, endColumn });
    }
    // The engine knows no union of ranges, and functions that take one take a list as well.
    const isUnion = !name && args.length > 1 && this.#call.name;
    this.#write(isUnion ? args.join() : callText(name, args, this.#scope, this.#sheet));
  }

  #refer({ value }: Token, depth: number, neighbours: (string | undefined)[]): void {
    const meaning = resolve(value, this.#at, this.#scope);
    if (!meaning) {
      this.#possible &&= this.#bindsNames();
      this.#write(value);
    } else if ("constant" in meaning) {
      this.#write(meaning.constant);
    } else if ("formula" in meaning) {
      const [only, more] = tokenize(meaning.formula.slice(1));
      const isPlain = only && !more;
      if (!isPlain) this.#open("");
      this.#read(meaning.formula, depth + 1);
      if (!isPlain) this.#close();
    } else {
      const alone = !neighbours.some(text => text === ":" || text === "@");
      this.#write(meaning.areas.map(area => this.#rangeText(area, alone)).join());
    }
  }

  #rangeText(area: Area, alone: boolean): string {
    const { name, args, areas } = this.#call;
    areas[args.length - 1] ??= area;
    this.#areas.push(area);
    const sheet = this.#scope.sheetNames[area.sheet] as string;
    const prefix = area.sheet === this.#sheet ? "" : `${quoteName(sheet)}!`;
    const start = this.#corner(area.startRow, area.startColumn);
    if (sizeOf(area) === 1) return prefix + start;
    const single =
      alone && !this.#asArray && this.#calls.every(c => !c.name || takesSingleValues.has(c.name));
    const cut = heightOf(area) > lastRow && !single && !needsWholeColumns.has(name);
    const end = cut
      ? `$${columnLetters(area.endColumn)}$${lastUsedRow}`
      : this.#corner(area.endRow, area.endColumn);
    return `${single ? "@" : ""}${prefix}${start}:${end}`;
  }

  /**
   * The engine keeps a list of the formulas that differ, as seen from their cells, and searches it for each new one.
   * Those of a filled column stay alike when near rows are relative and far ones fixed.
   */
  #corner(row: number, column: number): string {
    const isNear = Math.abs(row - placeOf(this.#at).row) <= 2;
    return `$${columnLetters(column)}${isNear ? "" : "$"}${row + 1}`;
  }
}
