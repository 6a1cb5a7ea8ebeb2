/** Limits that are formulas: only the host can work them out. */
import type { DataValidationMeta } from "../../../../main/workbook/records/index.ts";
import { ask, conditionAt } from "./conditions.ts";
import { differInCellsAlone } from "./history.ts";
import { type Book, hostIdOf, layoutOf } from "./model.ts";
import { notTaken, stops, validationAt } from "./validation.ts";
import { typedSince } from "./working-copy.ts";

/** Refuses a step that writes what the formula of a cell's limit does not take. */
export async function requireAllowed(before: Book, after: Book): Promise<void> {
  const rules = after.sheets.flatMap(sheet => layoutOf(sheet).validations);
  if (!rules.some(isFormula) || !differInCellsAlone(before, after)) return;
  const entries = typedSince(before, after).flatMap(({ sheetId, row, column, input }) => {
    const sheet = after.sheets.find(one => hostIdOf(one) === sheetId);
    const place = { row, column };
    const rule = sheet && input && !input.startsWith("=") ? validationAt(sheet, place) : undefined;
    if (!sheet || !rule?.formulas[0] || !isFormula(rule)) return [];
    return { rule, sheet, place, formula: conditionAt(rule.ranges, rule.formulas[0], place) };
  });
  // What has an error, or cannot be asked, is let in, as in every office program.
  const truths = await ask(after, entries).catch((): undefined[] => []);
  const refused = entries.find((_, i) => truths[i] === false);
  if (refused) throw notTaken(refused.rule, refused.place);
}

const isFormula = (rule: DataValidationMeta) => rule.ruleType === "custom" && stops(rule);
