/*
 * Turns a sheet's data-validation rules into the dataValidations element of its frame. Each rule
 * passes through validationXml, which rewrites a checkbox as a list, refuses what it cannot store
 * and builds one element. Its formulas go through dataValidationFormula, where literal dates and
 * times become serial numbers and other text becomes a stored formula or a quoted list. The first
 * rule that cannot be stored throws, so no partial frame is returned.
 */
import { xmlElement } from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import { DataValidationError } from "../errors.ts";
import { countedList, onlyIfOn } from "../package/elements.ts";
import type { DataValidationRule } from "../records/sheet-states.ts";
import { storedFormula } from "../references/stored-formula.ts";
import { setSheetChild } from "../worksheet/frame.ts";
import { dayLength, serialEpoch } from "../worksheet/serial-dates.ts";
import { asText, comparisons, type PageRule, quoted, sqrefOf } from "./page-rule.ts";

const comparedTypes = ["whole", "decimal", "date", "time", "textLength"];
const openTypes = ["any", "none"];
/**
 * Indexed by the rule's number. A null entry is a known style that needs no attribute, since the
 * format's default is "stop"; an index outside the list gives undefined, which validationXml
 * refuses. A rule without a style counts as 1.
 */
const errorStyles = ["information", null, "warning"];

/** A frame with exactly these validations. Their dates count from the workbook's own first day. */
export function applyDataValidations(
  frame: string,
  rules: readonly DataValidationRule[],
  { date1904 }: { date1904: boolean },
): string {
  // Checked before the rules are looked at, so even an empty list is refused on such a sheet.
  if (/<x14:dataValidation[\s/>]/.test(frame))
    throw new DataValidationError(
      "This sheet has extended (x14) data validation — editing its rules is not supported yet.",
    );
  const entries = rules.map(rule => validationXml(rule, serialEpoch(date1904)));
  return setSheetChild(
    frame,
    "dataValidations",
    entries.length > 0 ? countedList("dataValidations", entries) : "",
  );
}

/** The file knows no checkbox; a list of its two values is the nearest. */
function checkboxAsList(rule: PageRule): PageRule {
  // Empty texts fall back one by one: "Yes" with no second value gives "Yes,0".
  const values = `${asText(rule.formula1) || "1"},${asText(rule.formula2) || "0"}`;
  return { ...rule, type: "list", operator: undefined, formula1: values, formula2: undefined };
}

function validationXml({ ranges, rule: given }: DataValidationRule, epoch: number): string {
  if (ranges.length === 0) throw new DataValidationError("A data-validation rule has no ranges.");
  const rule = given.type === "checkbox" ? checkboxAsList(given) : given;
  const [type, operator] = [asText(rule.type), asText(rule.operator)];
  const unsupported = (what: string, value: unknown) =>
    new DataValidationError(`Unsupported data-validation ${what} "${value}".`);
  if (type === "listMultiple")
    throw new DataValidationError(
      "Multi-select list rules work only in this editor and cannot be saved to xlsx — delete the rule before saving.",
    );
  if (![...comparedTypes, ...openTypes, "list", "custom"].includes(type))
    throw unsupported("type", type);
  if (operator && !comparisons.includes(operator)) throw unsupported("operator", operator);
  const errorStyle = errorStyles[Number(rule.errorStyle ?? 1)];
  if (errorStyle === undefined) throw unsupported("error style", rule.errorStyle);

  // Empty strings and values that are not strings both become null.
  const message = (name: string) => (typeof rule[name] === "string" && rule[name]) || null;
  const attributes = {
    type: openTypes.includes(type) ? null : type,
    operator: operator && operator !== "between" && comparedTypes.includes(type) ? operator : null,
    allowBlank: onlyIfOn(rule.allowBlank === true),
    // In the file this attribute hides the arrow.
    showDropDown: onlyIfOn(type === "list" && rule.showDropDown === false),
    showInputMessage: onlyIfOn(rule.showInputMessage === true),
    showErrorMessage: onlyIfOn(rule.showErrorMessage === true),
    errorStyle,
    errorTitle: message("errorTitle"),
    error: message("error"),
    promptTitle: message("promptTitle"),
    prompt: message("prompt"),
    sqref: sqrefOf(ranges),
  };
  // An empty text stays an empty string, so join adds no element for it. Escaping comes last,
  // after the formula has its final form.
  const formulas = ["formula1", "formula2"].map(name => {
    const text = asText(rule[name]);
    return text && xmlElement(name, {}, escapeXmlText(dataValidationFormula(type, text, epoch)));
  });
  return xmlElement("dataValidation", attributes, formulas.join(""));
}

function dataValidationFormula(type: string, text: string, epoch: number): string {
  if (type === "list" && !text.startsWith("=")) return quoted(text);
  const serial =
    type === "date"
      ? parseDateSerial(text.trim(), epoch)
      : type === "time"
        ? parseTimeSerial(text.trim())
        : undefined;
  // Compared with undefined because midnight is a valid serial of 0: "0:00" must be stored as "0".
  return serial === undefined ? storedFormula(text) : String(serial);
}

function parseDateSerial(text: string, epoch: number): number | undefined {
  const [, year, month, day, time = "0:00"] =
    /^(\d{4})[-/](\d\d?)[-/](\d\d?)(?:[T ](.+))?$/.exec(text) ?? [];
  const fraction = parseTimeSerial(time);
  if (!year || fraction === undefined) return undefined;
  // Months count from zero in Date.UTC. With an epoch of 1 January 2024, "2024-01-03 18:00" gives
  // 2 + 0.75 = 2.75.
  return (Date.UTC(Number(year), Number(month) - 1, Number(day)) - epoch) / dayLength + fraction;
}

function parseTimeSerial(text: string): number | undefined {
  // A fraction of a day: "6:00" gives 21600 / 86400 = 0.25. The hours are still text when tested,
  // so "0" counts as present.
  const [, hours, minutes, seconds = 0] = /^(\d\d?):(\d\d?)(?::(\d\d?))?$/.exec(text) ?? [];
  return hours
    ? (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400
    : undefined;
}
