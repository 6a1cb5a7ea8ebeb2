/*
 * Turns a highlight rule of the page into the type, attributes and content of a cfRule, and its
 * style into a dxf, the differential format kept in the stylesheet. The two are made apart: the
 * caller interns the dxf, then puts its index and the rule body together in one element. What the
 * page sends is unchecked, so each kind of rule tests its own values and throws a
 * ConditionalFormatError rather than write a rule that says something else. The colour reader here
 * also serves the colour scales and data bars.
 */
import { hexDigits } from "../../common/hex-color.ts";
import { recordOf } from "../../common/loose-values.ts";
import type { Attributes } from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import { ConditionalFormatError } from "../errors.ts";
import { onlyIfOn } from "../package/elements.ts";
import { storedFormula } from "../references/stored-formula.ts";
import { colorElement } from "../styles/colors.ts";
import { asText, comparisons, type PageRule, quoted } from "./page-rule.ts";

/** What tells one kind of `cfRule` from another. */
export interface RuleBody {
  readonly type: string;
  /**
   * The caller spreads these after its own attributes, so one of the same name would win.
   */
  readonly attributes?: Attributes;
  /**
   * This is markup, so any text in it must be escaped beforehand.
   */
  readonly content?: string;
}

/** The six digits of "#RRGGBB", "#RRGGBBAA" or "rgb(r, g, b)"; nothing for any other value. */
export function normalizeCfColor(color: unknown): string | undefined {
  const text = asText(color).trim();
  // The pattern is open at its end, so the alpha of an rgba() colour is ignored.
  const channels = /^rgba?\(\s*(\d+)\s*[, ]\s*(\d+)\s*[, ]\s*(\d+)/i.exec(text)?.slice(1);
  const hex = channels && hexDigits(channels.map(Number));
  return hex ?? /^#?([\da-f]{6})(?:[\da-f]{2})?$/i.exec(text)?.[1];
}

/** The format that a highlight lays over its cells. */
export function dxfXml(style: PageRule): string {
  // A colour that is absent or cannot be read gives undefined, and its element is then left out
  // without an error.
  const [ink, paper] = [style.cl, style.bg].map(color => normalizeCfColor(recordOf(color).rgb));
  const font = [
    style.bl === 1 && "<b/>",
    style.it === 1 && "<i/>",
    recordOf(style.st).s === 1 && "<strike/>",
    recordOf(style.ul).s === 1 && "<u/>",
    ink && colorElement(ink),
  ]
    .filter(Boolean)
    .join("");
  // In a differential format the colour of a plain fill is bgColor, not fgColor as in a cell's own
  // style.
  const fill = paper
    ? `<fill><patternFill>${colorElement(paper, "bgColor")}</patternFill></fill>`
    : "";
  return `<dxf>${font && `<font>${font}</font>`}${fill}</dxf>`;
}

const formulaXml = (formula: unknown) => `<formula>${escapeXmlText(String(formula))}</formula>`;

/**
 * The format takes aboveAverage as on and equalAverage as off when they are absent, so
 * "greaterThan" needs no attributes.
 */
const averages: ReadonlyMap<string, Attributes> = new Map<string, Attributes>([
  ["greaterThan", {}],
  ["greaterThanOrEqual", { equalAverage: 1 }],
  ["lessThan", { aboveAverage: 0 }],
  ["lessThanOrEqual", { aboveAverage: 0, equalAverage: 1 }],
]);

/** A rule that formats the cells which pass a test; `anchor` is the cell for which its formulas are written. */
export function highlightRule(rule: PageRule, anchor: string): RuleBody {
  const { subType, value } = rule;
  // An operator that is not text becomes empty, which the number, text and average rules then
  // refuse.
  const operator = typeof rule.operator === "string" ? rule.operator : "";
  switch (subType) {
    case "number":
      // One value and a list read alike: 5 becomes [5], and [1, 2.5] stays as it is.
      return numberRule(operator, [value].flat());
    case "text":
      // Tests for blanks and errors have no text to seek, so a missing value is no fault here.
      return textRule(operator, typeof value === "string" ? value : "", anchor);
    case "duplicateValues":
    case "uniqueValues":
      return { type: subType };
    case "rank": {
      if (typeof value !== "number" || !Number.isFinite(value) || value < 0)
        throw new ConditionalFormatError("A top/bottom rule needs a rank value.");
      return {
        type: "top10",
        attributes: {
          percent: onlyIfOn(rule.isPercent === true),
          bottom: onlyIfOn(rule.isBottom === true),
          rank: value,
        },
      };
    }
    case "average":
      if (!averages.has(operator))
        throw new ConditionalFormatError(`Average rule operator "${operator}" cannot be saved.`);
      return { type: "aboveAverage", attributes: averages.get(operator) };
    case "formula":
      if (typeof value !== "string" || value === "")
        throw new ConditionalFormatError("A formula rule needs a formula.");
      return { type: "expression", content: formulaXml(storedFormula(value)) };
    case "timePeriod":
      throw new ConditionalFormatError("Date-occurring rules cannot be saved yet.");
    default:
      throw new ConditionalFormatError(`Unsupported highlight rule "${asText(subType)}".`);
  }
}

function numberRule(operator: string, values: readonly unknown[]): RuleBody {
  if (!comparisons.includes(operator))
    throw new ConditionalFormatError("A number rule needs an operator.");
  // Number.isFinite converts nothing, so the text "1" is refused as well as NaN.
  if (values.length === 0 || !values.every(Number.isFinite))
    throw new ConditionalFormatError("A number rule needs finite values.");
  return { type: "cellIs", attributes: { operator }, content: values.map(formulaXml).join("") };
}

/**
 * Each test holds the rule's type, its formula and its attributes. The formula names only the
 * anchor cell, as a relative reference that shifts for the other cells of the range.
 */
function textRule(operator: string, text: string, cell: string): RuleBody {
  // Quotes are doubled for the formula here and escaped for XML later: a"b becomes "a""b" within
  // the formula.
  const literal = quoted(text);
  // The type mostly equals the operator, but "equal" and "notEqual" are cellIs rules that compare
  // with the literal, and "notContainsText" has the shorter operator "notContains".
  const tests = new Map<string, [type: string, formula: string, attributes?: Attributes]>([
    ["containsText", [operator, `NOT(ISERROR(SEARCH(${literal},${cell})))`, { operator, text }]],
    [
      "notContainsText",
      [operator, `ISERROR(SEARCH(${literal},${cell}))`, { operator: "notContains", text }],
    ],
    ["beginsWith", [operator, `LEFT(${cell},LEN(${literal}))=${literal}`, { operator, text }]],
    ["endsWith", [operator, `RIGHT(${cell},LEN(${literal}))=${literal}`, { operator, text }]],
    ["equal", ["cellIs", literal, { operator }]],
    ["notEqual", ["cellIs", literal, { operator }]],
    ["containsBlanks", [operator, `LEN(TRIM(${cell}))=0`]],
    ["notContainsBlanks", [operator, `LEN(TRIM(${cell}))>0`]],
    ["containsErrors", [operator, `ISERROR(${cell})`]],
    ["notContainsErrors", [operator, `NOT(ISERROR(${cell}))`]],
  ]);
  const test = tests.get(operator);
  if (!test) throw new ConditionalFormatError(`Unsupported text operator "${operator}".`);
  return { type: test[0], content: formulaXml(test[1]), attributes: test[2] };
}
