import { isFunction, isReference, type Token } from "@borgar/fx/xlsx";
import { columnLetters, lastColumn, lastRow } from "../../../main/workbook/references/a1.ts";
import { quoteName } from "../../../main/workbook/references/formula.ts";
import { heightOf, sizeOf, widthOf } from "../../../main/workbook/references/ranges.ts";
import {
  type Argument,
  beyondEngine,
  callOf,
  needsWholeColumns,
  replaced,
  stretchesLastRange,
  takesOneValue,
} from "./functions.ts";
import { type Area, type Key, placeOf, wholeSheet } from "./places.ts";
import { resolve } from "./references.ts";
import type { Scope } from "./scope.ts";
import { tokensOf } from "./tokens.ts";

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

/** Names that hold names may never end, and a stand-in may repeat its argument. */
const most = { depth: 16, tokens: 50_000, characters: 500_000 };

/** A call or a pair of brackets that is still open. */
interface Call {
  readonly name: string;
  readonly args: Argument[];
}

const emptyArgument = (): Argument => ({ text: "", many: false, computed: false });

/** `asArray`: a range stands for all its values, even where one is wanted; else for that in the formula's own row or column. */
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
  readonly #calls: Call[] = [{ name: "", args: [emptyArgument()] }];
  #tokens = 0;
  #inConstantArray = false;
  #possible = true;

  constructor(at: Key, asArray: boolean, scope: Scope) {
    this.#at = at;
    this.#sheet = placeOf(at).sheet;
    this.#asArray = asArray;
    this.#scope = scope;
  }

  of(formula: string): Prepared {
    this.#read(tokensOf(formula), 0);
    const isWhole = this.#calls.length === 1 && this.#call.args.length === 1;
    const possible = this.#possible && isWhole && this.#functions.isDisjointFrom(beyondEngine);
    return {
      text: possible ? this.#argument.text : undefined,
      areas: this.#reach(),
      functions: [...this.#functions.difference(replaced)],
    };
  }

  /** Where a formula works out its own ranges, it may read any cell of their sheets. */
  #reach(): Area[] {
    if (this.#functions.has("INDIRECT")) return this.#scope.sheetNames.map((_, i) => wholeSheet(i));
    if (this.#functions.has("OFFSET")) return this.#areas.map(({ sheet }) => wholeSheet(sheet));
    return this.#areas;
  }

  get #call(): Call {
    return this.#calls.at(-1) as Call;
  }

  get #argument(): Argument {
    return this.#call.args.at(-1) as Argument;
  }

  #write(text: string, many = false, computed = true): void {
    const argument = this.#argument;
    if (text.length > most.characters) this.#possible = false;
    else argument.text += text;
    argument.many ||= many;
    argument.computed ||= computed;
  }

  #read(tokens: readonly Token[] | undefined, depth: number): void {
    this.#tokens += tokens?.length ?? 0;
    if (!tokens || depth > most.depth || this.#tokens > most.tokens) {
      this.#possible = false;
      return;
    }
    for (const [i, token] of tokens.entries()) {
      const [before, { value }] = [tokens[i - 1], token];
      if (value === "{" || value === "}") this.#inConstantArray = value === "{";
      if (this.#inConstantArray) this.#write(value, true);
      else if (value === "(") this.#open(before && isFunction(before) ? before.value : "");
      else if (value === ")") this.#close();
      else if (value === ",") this.#call.args.push(emptyArgument());
      else if (isReference(token)) this.#refer(token, depth);
      else if (!isFunction(token)) this.#write(value);
    }
  }

  #open(written: string): void {
    const name = written.toUpperCase().replace(/^(?:_XLFN\.|_XLWS\.)+/, "");
    if (name && !this.#bindsNames()) this.#functions.add(name);
    this.#calls.push({ name, args: [emptyArgument()] });
  }

  #bindsNames(): boolean {
    return this.#calls.some(({ name }) => name === "LET" || name === "LAMBDA");
  }

  #close(): void {
    if (this.#calls.length === 1) {
      this.#possible = false;
      return;
    }
    if (stretchesLastRange.has(this.#call.name)) this.#stretchLastRange();
    const { name, args } = this.#calls.pop() as Call;
    if (!name && args.length > 1) {
      // The engine knows no union of ranges, and most functions that take one take a list as well.
      this.#possible &&= /^(?:SUM|AVERAGE|MIN|MAX|COUNTA?|PRODUCT|MEDIAN)$/.test(this.#call.name);
      this.#call.args.splice(-1, 1, ...args);
      return;
    }
    const { text, many } = callOf(name, args, this.#scope);
    this.#write(text, many);
  }

  #stretchLastRange(): void {
    const { args } = this.#call;
    const [tested, , summed] = args.map(({ area, computed }) => (computed ? undefined : area));
    if (!tested || !summed || args.length !== 3) return;
    const endRow = Math.min(summed.startRow + heightOf(tested) - 1, lastRow);
    const endColumn = Math.min(summed.startColumn + widthOf(tested) - 1, lastColumn);
    args[2] = emptyArgument();
    this.#writeArea({ ...summed, endRow, endColumn });
  }

  #refer(token: Token, depth: number): void {
    const meaning = resolve(token, this.#at, this.#scope);
    if (!meaning) {
      this.#possible &&= this.#bindsNames();
      this.#write(token.value);
    } else if ("constant" in meaning) {
      this.#write(meaning.constant, meaning.constant.startsWith("{"));
    } else if ("formula" in meaning) {
      const tokens = tokensOf(meaning.formula);
      if (tokens?.length !== 1) this.#open("");
      this.#read(tokens, depth + 1);
      if (tokens?.length !== 1) this.#close();
    } else {
      for (const [i, area] of meaning.areas.entries()) {
        if (i > 0) this.#call.args.push(emptyArgument());
        this.#writeArea(area);
      }
    }
  }

  #writeArea(area: Area): void {
    this.#argument.area ??= area;
    this.#areas.push(area);
    const sheet = this.#scope.sheetNames[area.sheet] as string;
    const prefix = area.sheet === this.#sheet ? "" : `${quoteName(sheet)}!`;
    const start = prefix + this.#corner(area.startRow, area.startColumn);
    const end = this.#corner(area.endRow, area.endColumn);
    if (sizeOf(area) === 1) this.#write(start, false, false);
    else if (this.#argument.text.endsWith("@")) this.#write(`${start}:${end}`);
    else if (this.#wantsOneValue()) this.#write(`@${start}:${end}`);
    else if (heightOf(area) > lastRow && !needsWholeColumns.has(this.#call.name))
      this.#write(`${start}:$${columnLetters(area.endColumn)}$${lastUsedRow}`, true, false);
    else this.#write(`${start}:${end}`, true, false);
  }

  #wantsOneValue(): boolean {
    return (
      !this.#asArray && this.#calls.every(({ name, args }) => takesOneValue(name, args.length - 1))
    );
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
