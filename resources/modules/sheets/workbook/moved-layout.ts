/** What a class takes along beside its cells when these are moved: merged headings, limits and colours. */

import {
  isSameSheet,
  replaceReferences,
  unquote,
} from "../../../../main/workbook/references/formula.ts";
import { rangesOverlap } from "../../../../main/workbook/references/index.ts";
import type { Area } from "./areas.ts";
import { type Ruling, ruleWith } from "./formulas.ts";
import { mergeAll, unmergeCells } from "./lines.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  layoutOf,
  type Sheet,
  withLayout,
  withSheet,
} from "./model.ts";
import { outside, rangeMoved, within } from "./ranges.ts";
import { copiedRule } from "./saved-rules.ts";

/** `book` has the cells where they are now, and whatever reads them reads them there. */
export function withLayoutMoved(
  book: Book,
  { sheet, range }: Area,
  to: CellPosition,
  target: Sheet,
): Book {
  const moved = (one: CellRange) =>
    rangeMoved(one, to.row - range.startRow, to.column - range.startColumn);
  const now = (of: Book, { id }: Sheet) => of.sheets.find(one => one.id === id) as Sheet;
  const home = now(book, sheet);
  const { rules, validations, merges } = layoutOf(home);
  // No save takes merged areas together with names whose cells have moved.
  const merged = book.namesChanged ? [] : merges.filter(merge => rangesOverlap(merge, range));
  /** Their formulas follow the moved cells already, but name the sheet in which they now stand themselves. */
  const taken = <T extends Ruling>(old: readonly T[]) =>
    within(old, range).map(rule => ({
      ...ruleWith(rule, formula => withoutSheet(formula, target.name)),
      ranges: rule.ranges.map(moved),
    }));
  const [limits, own] = [taken(validations), taken(rules)];
  const colours = target.id === sheet.id ? own : own.flatMap(copiedRule);
  const isRuled = colours.length === own.length;
  const left = withLayout(merged.length ? unmergeCells(home, range) : home, {
    ...(limits.length > 0 && { validations: outside(validations, range) }),
    ...(colours.length > 0 && isRuled && { rules: outside(rules, range) }),
  });
  const parted = withSheet(book, left);
  const goal = now(parted, target);
  const old = layoutOf(goal);
  const ruled = withLayout(goal, {
    ...(limits.length > 0 && {
      validations: [...outside(old.validations, moved(range)), ...limits],
    }),
    ...(colours.length > 0 &&
      isRuled && {
        rules: [...outside(old.rules, moved(range)), ...colours],
      }),
  });
  return withSheet(parted, mergeAll(ruled, merged.map(moved)));
}

const withoutSheet = (formula: string, name: string) =>
  replaceReferences(formula, (reference, prefix = "") =>
    !prefix || isSameSheet(unquote(prefix), name) ? reference : `${prefix}!${reference}`,
  );
