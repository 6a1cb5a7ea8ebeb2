/*
 * Offers a form that adds a conditional format to the selected range, and a command that takes
 * such formats off it. The chosen kind decides which fields are asked for and which parts ruleFrom
 * returns; these are laid over a plain rule that has every list empty and every switch at its
 * default. Typed operands pass through typedCell and operandOf, so that they are written the way a
 * formula writes them.
 */
import { type Command, command, field, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { formulaFromInput } from "../workbook/formula-input.ts";
import { numberFrom } from "../workbook/input.ts";
import { type Book, type Content, layoutOf, type Rule, withLayout } from "../workbook/model.ts";
import { outside, startOf } from "../workbook/ranges.ts";
import { mixed } from "../workbook/styles.ts";
import { refusal } from "../workbook/texts.ts";
import { typedCell } from "../workbook/typed-cell.ts";
import { comparisons, testTexts } from "./comparisons.ts";

const MOST_RANKED = 1000;

const texts = textsOf({
  add: ["Định dạng có điều kiện", "Conditional format"],
  clear: ["Bỏ định dạng có điều kiện", "Remove conditional formats"],
  colour: ["Màu", "Colour"],
});
const kinds = {
  ...comparisons,
  between: testTexts.between,
  containsText: testTexts.contains,
  ...textsOf({
    duplicateValues: ["Giá trị trùng nhau", "Duplicate values"],
    top10: ["Cao nhất (số ô)", "Highest (number of cells)"],
    aboveAverage: ["Trên trung bình", "Above average"],
    expression: ["Theo công thức", "By a formula"],
    colorScale: ["Thang màu", "Colour scale"],
    dataBar: ["Thanh dữ liệu", "Data bars"],
    iconSet: ["Mũi tên", "Arrows"],
  }),
};
/**
 * These kinds are complete without a typed value: the form does not ask for one and ruleFrom does
 * not read it.
 */
const withoutValue = ["duplicateValues", "aboveAverage", "colorScale", "dataBar", "iconSet"];

interface RuleForm {
  kind: keyof typeof kinds;
  value: string;
  upTo: string;
  colour: string;
}

export function ruleCommands(session: Session): Command[] {
  return [
    command({
      label: texts.add,
      fields: () => ({
        kind: field.choice(testTexts.condition, "lessThan", kinds),
        value: field.text(testTexts.value, "", {
          required: true,
          when: ({ kind }) => !withoutValue.includes(String(kind)),
        }),
        upTo: field.text(testTexts.upTo, "", {
          required: true,
          when: ({ kind }) => kind === "between",
        }),
        colour: field.colour(texts.colour, "#d0342c", { when: ({ kind }) => kind !== "iconSet" }),
      }),
      run: form =>
        session.changeSheet((sheet, range, book) => {
          const plain = {
            priority: 0,
            formulas: [],
            cfvos: [],
            colors: [],
            percent: false,
            bottom: false,
            iconReverse: false,
            showValue: true,
          };
          // The text is read as if it were typed into the first cell of the range.
          const compared = (text: string) =>
            operandOf(typedCell(book, sheet, startOf(range), text));
          const asked = ruleFrom(book, form, compared);
          // The order of the spreads matters: what ruleFrom returns comes last, so for "lessThan"
          // its ruleType "cellIs" replaces the kind, which then lives on as the operator.
          const rule = { ...plain, ranges: [range], ruleType: form.kind, ...asked };
          // The new rule is put in front of those the sheet already has.
          return withLayout(sheet, { rules: [rule, ...layoutOf(sheet).rules] });
        }),
    }),
    {
      label: texts.clear,
      when: layoutOf(session.sheet).rules.length > 0,
      run: () =>
        session.changeSheet((sheet, range) =>
          withLayout(sheet, { rules: outside(layoutOf(sheet).rules, range) }),
        ),
    },
  ];
}

function ruleFrom(
  book: Book,
  { kind, value, upTo, colour }: RuleForm,
  compared: (text: string) => string,
): Partial<Rule> {
  const style = {
    fillColor: mixed(colour, "#ffffff", 0.8),
    fontColor: mixed(colour, "#000000", 0.3),
  };
  const ends = [{ kind: "min" }, { kind: "max" }];
  switch (kind) {
    case "colorScale":
      return { cfvos: ends, colors: ["#FFFFFF", colour] };
    case "dataBar":
      return { cfvos: ends, colors: [colour] };
    case "iconSet":
      // Three arrows need three thresholds, here at 0, 33 and 67 percent.
      return {
        iconSetName: "3Arrows",
        cfvos: ["0", "33", "67"].map(value => ({ kind: "percent", value })),
      };
    case "containsText":
      return { style, text: value };
    case "top10":
      return { style, rank: countFrom(book, value) };
    case "duplicateValues":
    case "aboveAverage":
      return { style, operator: "greaterThan" };
    case "expression":
      // The equals sign is optional: "A1>5" and "=A1>5" both go on as "=A1>5".
      return { style, formulas: [formulaFromInput(book, value.replace(/^=?/, "="))] };
    default:
      // Bounds typed the wrong way round are put right: 10 and 2 become "2" and "10", compared as
      // numbers. Operands that are not numbers, such as quoted texts or references, compare as
      // NaN, which sort takes for equal, so they stay as typed.
      return {
        style,
        ruleType: "cellIs",
        operator: kind,
        formulas: [value, ...(kind === "between" ? [upTo] : [])]
          .map(compared)
          .sort((a, b) => Number(a) - Number(b)),
      };
  }
}

/**
 * Takes whole numbers from 1 to MOST_RANKED, both included. NaN is no integer and is refused with
 * the rest.
 */
function countFrom(book: Book, text: string): number {
  const count = numberFrom(book, text);
  if (!Number.isInteger(count) || count < 1 || count > MOST_RANKED)
    throw refusal("noCount", text, MOST_RANKED);
  return count;
}

/**
 * A formula is used as it is. A text is quoted with its inner quotes doubled, so 5" pipe becomes
 * "5"" pipe", and true becomes TRUE.
 */
function operandOf({ formula, value }: Content): string {
  return (
    formula ??
    (typeof value === "string" ? `"${value.replaceAll('"', '""')}"` : String(value).toUpperCase())
  );
}
