/** What the conditional formats of a sheet do to a cell. */

import { isError } from "../../../../main/workbook/cells/shown.ts";
import { isRelative } from "../../../../main/workbook/references/index.ts";
import { compares, operandOf } from "./areas.ts";
import { usedPart, valueAt } from "./cells.ts";
import { conditionAt, conditionHolds } from "./conditions.ts";
import type { Book, CellPosition, CellValue, Rule, Sheet, Style } from "./model.ts";
import { contains, placesIn, sizeOf } from "./ranges.ts";
import { comparisonFormula, highlightOf } from "./saved-rules.ts";
import { mixed } from "./styles.ts";

const MOST_RANKED = 200_000;

export interface RuleEffects {
  style?: Partial<Style>;
  /** `start` and `share` are parts of the cell's width. */
  bar?: { start: number; share: number; color: string; isSolid: boolean };
  /** `rank` is 0 for the set's lowest icon and 1 for its highest. */
  icon?: { set: string; rank: number };
  hidesValue?: boolean;
}

interface Subject {
  readonly book: Book;
  readonly sheet: Sheet;
  readonly place: CellPosition;
  readonly value: CellValue;
}

/** Where rules disagree, the first holds. */
export function effectsAt(book: Book, sheet: Sheet, place: CellPosition): RuleEffects {
  let effects: RuleEffects = {};
  const subject = { book, sheet, place, value: valueAt(sheet, place) };
  for (const rule of (sheet.own.rules ?? sheet.file.layout.rules).toReversed()) {
    if (!rule.ranges.some(range => contains(range, place))) continue;
    const { style, ...marks } = rule.cfvos.length
      ? scaled(rule, subject)
      : highlighted(rule, subject);
    const later = style && rule.stopIfTrue ? {} : effects;
    effects = { ...later, ...marks, style: { ...later.style, ...style } };
  }
  return effects;
}

function highlighted(rule: Rule, subject: Subject): RuleEffects {
  if (!meetsRule(rule, subject)) return {};
  // A differential format says "false" for all that it leaves alone.
  return {
    style: Object.fromEntries(
      Object.entries(highlightOf(subject.book, rule)).filter(([, set]) => set),
    ),
  };
}

function meetsRule(rule: Rule, subject: Subject): boolean {
  const { book, sheet, value } = subject;
  const text = String(value ?? "").toLowerCase();
  const part = rule.text?.toLowerCase() ?? "";
  const number = typeof value === "number" ? value : Number.NaN;
  const count = () => spreadOf(sheet, rule).counts.get(text) ?? 0;
  const tests: Record<string, () => boolean> = {
    cellIs() {
      const [first, second] = rule.formulas.map(formula =>
        isRelative(formula) ? undefined : operandOf(book, sheet, formula),
      );
      if (first === undefined || (second === undefined && rule.formulas.length > 1))
        return formulaHolds(rule, comparisonFormula(rule), subject);
      return !isError(value) && compares(value, rule.operator ?? "", first, second);
    },
    containsText: () => text.includes(part),
    notContainsText: () => !text.includes(part),
    beginsWith: () => text.startsWith(part),
    endsWith: () => text.endsWith(part),
    containsBlanks: () => !text.trim(),
    notContainsBlanks: () => !!text.trim(),
    containsErrors: () => isError(value),
    notContainsErrors: () => !isError(value),
    duplicateValues: () => count() > 1,
    uniqueValues: () => count() === 1,
    aboveAverage: () =>
      !Number.isNaN(number) && compares(number, rule.operator ?? "", spreadOf(sheet, rule).mean),
    top10() {
      const { sorted } = spreadOf(sheet, rule);
      const rank = rule.rank ?? 10;
      const taken = Math.min(
        sorted.length,
        Math.max(1, rule.percent ? Math.floor((sorted.length * rank) / 100) : rank),
      );
      return rule.bottom ? number <= (sorted[taken - 1] ?? 0) : number >= (sorted.at(-taken) ?? 0);
    },
  };
  return (
    tests[rule.ruleType]?.() ??
    (!!rule.formulas[0] && formulaHolds(rule, rule.formulas[0], subject))
  );
}

function formulaHolds({ ranges }: Rule, formula: string, { book, sheet, place }: Subject): boolean {
  return conditionHolds(book, { sheet, place, formula: conditionAt(ranges, formula, place) });
}

function scaled(rule: Rule, { book, sheet, value }: Subject): RuleEffects {
  if (typeof value !== "number") return {};
  const { sorted } = spreadOf(sheet, rule);
  const marks = rule.cfvos.map(({ kind, value }) =>
    markOf(kind, Number(operandOf(book, sheet, value)), sorted),
  );
  const shareFrom = (i: number) => {
    const [from = 0, to = 0] = marks.slice(i);
    return to === from ? 1 : Math.min(1, Math.max(0, (value - from) / (to - from)));
  };
  const hidesValue = !rule.showValue;
  if (rule.ruleType === "dataBar")
    return { bar: barOf(rule, value, marks, shareFrom(0)), hidesValue };
  if (rule.ruleType === "iconSet") {
    const reached = marks.findLastIndex((mark, i) =>
      rule.cfvos[i]?.gte === false ? value > mark : value >= mark,
    );
    const rank = Math.max(0, reached) / (marks.length - 1);
    return {
      icon: { set: rule.iconSetName ?? "", rank: rule.iconReverse ? 1 - rank : rank },
      hidesValue,
    };
  }
  const stretch = marks.length > 2 && value > (marks[1] ?? 0) ? 1 : 0;
  const [from = "#FFFFFF", to = from] = rule.colors.slice(stretch);
  return { style: { fillColor: mixed(from, to, shareFrom(stretch) || 0) } };
}

/** Only a rule that says how negative bars look lets them run to the left of zero. */
function barOf(rule: Rule, value: number, [least = 0, most = 0]: number[], share: number) {
  const {
    colors: [color = "#638EC6"],
    negativeColor = "#FF0000",
    negativeSameAsPositive,
  } = rule;
  const isSolid = rule.gradient === false;
  if (least >= 0 || negativeSameAsPositive === undefined)
    return { start: 0, share: 0.1 + 0.8 * share, color, isSolid };
  const length = Math.max(0, most) - least;
  const shown = Math.min(Math.max(value, least), Math.max(0, most));
  return {
    start: (Math.min(0, shown) - least) / length,
    share: Math.abs(shown) / length,
    color: value < 0 && !negativeSameAsPositive ? negativeColor : color,
    isSolid,
  };
}

function markOf(kind: string, given: number, sorted: Float64Array): number {
  const [least = 0, most = 0] = [sorted[0], sorted.at(-1)];
  if (kind === "percent") return least + ((most - least) * given) / 100;
  if (kind !== "percentile") return kind === "min" ? least : kind === "max" ? most : given;
  const at = ((sorted.length - 1) * given) / 100;
  const [below = 0, above = 0] = [sorted[Math.floor(at)], sorted[Math.ceil(at)]];
  return below + (above - below) * (at % 1);
}

/** The values of all cells of a rule. */
interface Spread {
  readonly sorted: Float64Array;
  readonly mean: number;
  readonly counts: ReadonlyMap<string, number>;
}

const spreads = new WeakMap<Rule, { cells: Sheet["cells"]; version: number; spread: Spread }>();

function spreadOf(sheet: Sheet, rule: Rule): Spread {
  const known = spreads.get(rule);
  if (known?.cells === sheet.cells && known.version === sheet.file.version) return known.spread;
  const values = rule.ranges
    .map(range => usedPart(sheet, range))
    .filter(range => sizeOf(range) <= MOST_RANKED)
    .flatMap(range => [...placesIn(range)].flatMap(place => valueAt(sheet, place) ?? []));
  const sorted = Float64Array.from(values.filter(value => typeof value === "number")).sort();
  const counts = new Map<string, number>();
  for (const text of values.map(value => String(value).toLowerCase()))
    counts.set(text, (counts.get(text) ?? 0) + 1);
  const spread = {
    sorted,
    counts,
    mean: sorted.reduce((sum, value) => sum + value, 0) / sorted.length,
  };
  spreads.set(rule, { cells: sheet.cells, version: sheet.file.version, spread });
  return spread;
}
