/** What cells take, and the lists that they offer. */
import type {
  DataValidationMeta,
  DataValidationRule,
} from "../../../../main/workbook/records/index.ts";
import { cellRef, isRelative } from "../../../../main/workbook/references/index.ts";
import { compares, operandOf, requireArea, valuesOf } from "./areas.ts";
import { formatValue } from "./input.ts";
import {
  type Book,
  type CellPosition,
  type CellValue,
  type Content,
  layoutOf,
  type Sheet,
} from "./model.ts";
import { absoluteRef, contains } from "./ranges.ts";
import { refusal } from "./texts.ts";

/** Of the list, the hint and the message of a rule. */
export const LONGEST_TEXT = 255;

export function validationAt(sheet: Sheet, place: CellPosition): DataValidationMeta | undefined {
  return layoutOf(sheet).validations.find(rule =>
    rule.ranges.some(range => contains(range, place)),
  );
}

/** The entries of a list rule; nothing where only a formula knows them. */
export function choicesOf(
  book: Book,
  sheet: Sheet,
  rule: DataValidationMeta,
): string[] | undefined {
  const [source = ""] = rule.formulas;
  if (rule.ruleType !== "list") return undefined;
  if (source.startsWith('"'))
    return String(operandOf(book, sheet, source))
      .split(",")
      .map(entry => entry.trim());
  return valuesOf(book, sheet, source)
    ?.map(value => formatValue(book, value))
    .filter(Boolean);
}

/** Refuses what the rule of a cell does not take. */
export function requireValid(book: Book, sheet: Sheet, place: CellPosition, cell: Content): void {
  const rule = validationAt(sheet, place);
  if (rule && stops(rule) && !cell.formula && !accepts(book, sheet, rule, cell.value))
    throw notTaken(rule, place);
}

/** Whether a rule refuses, and does not only warn. */
export const stops = ({ showErrorMessage, errorStyle = "stop" }: DataValidationMeta) =>
  showErrorMessage && errorStyle === "stop";

export const notTaken = (
  { error, errorTitle }: DataValidationMeta,
  { row, column }: CellPosition,
) => refusal("invalid", cellRef(row, column), error ?? errorTitle ?? "");

/** A rule that the page cannot work out takes everything; one that is a formula is asked of the host. */
export function accepts(
  book: Book,
  sheet: Sheet,
  rule: DataValidationMeta,
  value: CellValue,
): boolean {
  const { ruleType, operator = "between" } = rule;
  if (value === null) return true;
  if (ruleType === "list") {
    const texts = [formatValue(book, value), String(value)];
    const isChosen = (choice: string) => texts.some(text => compares(text, "equal", choice));
    return choicesOf(book, sheet, rule)?.some(isChosen) ?? true;
  }
  if (!["whole", "decimal", "date", "time", "textLength"].includes(ruleType)) return true;
  const measured = ruleType === "textLength" ? String(value).length : value;
  if (typeof measured !== "number" || (ruleType === "whole" && measured % 1)) return false;
  // A reference without "$" means another cell for each cell of the rule.
  if (rule.formulas.some(isRelative)) return true;
  const bounds = rule.formulas.map(formula => operandOf(book, sheet, formula));
  return bounds.includes(undefined) || compares(measured, operator, bounds[0] ?? null, bounds[1]);
}

/** The source of a list rule, from its entries or the range with them. */
export function listFromInput(book: Book, home: Sheet, typed: string): string {
  const text = typed.trim();
  if (text.startsWith("=")) {
    const { sheet, range } = requireArea(book, home, text);
    return absoluteRef(sheet.name, range);
  }
  const entries = text
    .split(separatorIn(text))
    .map(entry => entry.trim())
    .filter(Boolean);
  const torn = entries.find(entry => entry.includes(","));
  if (torn) throw refusal("commaInEntry", torn);
  const list = entries.join(",");
  if (list.length > LONGEST_TEXT) throw refusal("tooLong");
  return `"${list.replaceAll('"', '""')}"`;
}

/** Entries on one line may be parted as in a sentence, where the comma of "7,5" is none between them. */
function separatorIn(text: string): RegExp {
  if (text.includes("\n")) return /\n/;
  if (text.includes(";")) return /;/;
  const notWithinNumber = /(?<!\d),|,(?!\d)/;
  return notWithinNumber.test(text) ? notWithinNumber : /,/;
}

/** A rule as a save takes it. */
export function savedValidation(meta: DataValidationMeta): DataValidationRule {
  const { ranges, ruleType, formulas, suppressDropdown, errorStyle, ...rest } = meta;
  const [formula1, formula2] = formulas.map(formula => formula && `=${formula.replace(/^=/, "")}`);
  const rule = {
    ...rest,
    type: ruleType || "none",
    formula1,
    formula2,
    showDropDown: !suppressDropdown,
    errorStyle: ["information", "stop", "warning"].indexOf(errorStyle ?? "stop"),
  };
  return { ranges, rule };
}
