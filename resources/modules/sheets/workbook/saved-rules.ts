/** Conditional formats as a save takes them. */
import { attempt } from "../../../../main/common/attempt.ts";
import type { CondFormatRule } from "../../../../main/workbook/records/index.ts";
import { cellRef } from "../../../../main/workbook/references/index.ts";
import type { Book, Rule, Style } from "./model.ts";
import { edges } from "./styles.ts";
import { refusal } from "./texts.ts";

const signs: Readonly<Record<string, string>> = {
  equal: "=",
  notEqual: "<>",
  greaterThan: ">",
  greaterThanOrEqual: ">=",
  lessThan: "<",
  lessThanOrEqual: "<=",
};

export function highlightOf(book: Book, rule: Rule): Partial<Style> {
  return rule.style ?? book.file.dxfStyles[rule.dxfIndex ?? -1] ?? {};
}

/** The sheet's own rules stay as they are. One that has come to it is written anew, and refused if it would lose something. */
export function savedRule(rule: Rule): CondFormatRule {
  const saved =
    rule.priority > 0
      ? storedRule(rule)
      : (scaleOf(rule) ?? {
          type: "highlightCell",
          ...testOf(rule),
          ...(rule.style ? { style: savedStyle(rule.style) } : { dxfId: rule.dxfIndex }),
        });
  return { ranges: rule.ranges, stopIfTrue: !!rule.stopIfTrue, rule: saved };
}

const storedRule = ({ ruleType, priority, dxfIndex: dxfId, formulas, cfvos }: Rule) => ({
  type: "stored",
  ruleType,
  priority,
  dxfId,
  formulas,
  bounds: cfvos.map(({ value }) => value ?? null),
});

/** A rule as it comes to another sheet, or twice to its own. Nothing for one that no save could write anew. */
export function copiedRule(rule: Rule): Rule[] {
  const isOfNumbers = rule.formulas.every(formula => Number.isFinite(Number(formula)));
  const copy = {
    ...{ ...rule, priority: 0 },
    // As it will be in the file.
    ...(rule.ruleType === "cellIs" &&
      !isOfNumbers && { ruleType: "expression", formulas: [comparisonFormula(rule)] }),
  };
  return attempt(() => savedRule(copy)) ? [copy] : [];
}

function scaleOf(rule: Rule): Record<string, unknown> | undefined {
  const { ruleType: type, colors, showValue: isShowValue } = rule;
  const marks = rule.cfvos.map(({ kind, value }) => ({
    type: kind === "num" && Number.isNaN(Number(value)) ? "formula" : kind,
    value,
  }));
  if (type === "colorScale")
    return { type, config: marks.map((value, index) => ({ index, value, color: colors[index] })) };
  if (type === "dataBar")
    return {
      type,
      isShowValue,
      config: { min: marks[0], max: marks[1], positiveColor: colors[0] },
    };
  if (type !== "iconSet") return undefined;
  const iconType = rule.iconSetName ?? "3TrafficLights1";
  const rising = rule.iconReverse !== iconType.endsWith("Rating");
  const config = marks.map((value, i) => ({
    iconType,
    iconId: rising ? i : marks.length - 1 - i,
    value,
    operator: rule.cfvos[i]?.gte === false ? "greaterThan" : "greaterThanOrEqual",
  }));
  return { type, isShowValue, config: config.reverse() };
}

function testOf(rule: Rule): Record<string, unknown> {
  const { ruleType, operator = "", formulas, text } = rule;
  const values = formulas.map(Number);
  switch (ruleType) {
    case "cellIs":
      return values.every(Number.isFinite)
        ? { subType: "number", operator, value: values }
        : { subType: "formula", value: comparisonFormula(rule) };
    case "duplicateValues":
    case "uniqueValues":
      return { subType: ruleType };
    case "top10":
      return {
        subType: "rank",
        value: rule.rank ?? 10,
        isPercent: rule.percent,
        isBottom: rule.bottom,
      };
    case "aboveAverage":
      return { subType: "average", operator };
    case "expression":
    case "timePeriod":
      if (formulas[0]) return { subType: "formula", value: formulas[0] };
      throw refusal("foreignRules");
    default:
      if (/contains|With$/i.test(ruleType))
        return { subType: "text", operator: ruleType, value: text };
      throw refusal("foreignRules");
  }
}

/** A comparison with something other than numbers, as a formula for the rule's first cell. */
export function comparisonFormula({
  ranges: [first],
  operator = "",
  formulas: [a, b],
}: Rule): string {
  const cell = cellRef(first?.startRow ?? 0, first?.startColumn ?? 0);
  if (signs[operator]) return `${cell}${signs[operator]}(${a})`;
  // Whichever is the greater: they may be texts.
  const within = (from = "", to = "") => `AND(${cell}>=(${from}),${cell}<=(${to}))`;
  const between = `OR(${within(a, b)},${within(b, a)})`;
  return operator === "between" ? between : `NOT(${between})`;
}

function savedStyle(style: Partial<Style>): Record<string, unknown> {
  if (edges.some(edge => style[edge]) || (style.numberFormat ?? "General") !== "General")
    throw refusal("foreignRules");
  return {
    bl: Number(!!style.bold),
    it: Number(!!style.italic),
    ul: { s: Number(!!style.underline) },
    st: { s: Number(!!style.strikethrough) },
    cl: { rgb: style.fontColor },
    bg: { rgb: style.fillColor },
  };
}
