/** What moved cells take along: their notes and links, and a class its merged headings, limits and colours too. */

import {
  isSameSheet,
  replaceReferences,
  unquote,
} from "../../../../main/workbook/references/formula.ts";
import type { Area } from "./areas.ts";
import { linksIn, mayTake, withLinks } from "./cell-links.ts";
import { ruleWith } from "./formulas.ts";
import { mergeAll, unmergeCells } from "./lines.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  type Layout,
  layoutOf,
  type Ruling,
  type Sheet,
  withLayout,
  withSheet,
} from "./model.ts";
import {
  contains,
  heightOf,
  holds,
  outside,
  rangeAt,
  rangeMoved,
  widthOf,
  within,
} from "./ranges.ts";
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
  const merged = book.namesChanged ? [] : merges.filter(merge => holds(range, merge));
  /** Their formulas follow the moved cells already, but name the sheet in which they now stand themselves. */
  const taken = <T extends Ruling>(old: readonly T[]) =>
    within(old, range).map(rule => ({
      ...ruleWith(rule, formula => withoutSheet(formula, target.name)),
      ranges: rule.ranges.map(moved),
    }));
  const [limits, own] = [taken(validations), taken(rules)];
  const colours = target.id === sheet.id ? own : own.flatMap(copiedRule);
  const isRuled = colours.length === own.length;
  const left = withLayout(merged.reduce(unmergeCells, home), {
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

/** Takes the notes and the links of moved cells along, in place of those that stood there. */
export function withAnnotationsMoved(
  book: Book,
  { sheet, range }: Area,
  to: CellPosition,
  target: Sheet,
): Book {
  const now = (of: Book, { id }: Sheet) => of.sheets.find(one => one.id === id) as Sheet;
  const goal = rangeAt(to, heightOf(range), widthOf(range));
  const moved = <T extends CellPosition>(one: T): T => ({
    ...one,
    row: one.row + to.row - range.startRow,
    column: one.column + to.column - range.startColumn,
  });
  const home = now(book, sheet);
  const [notes, links] = [notesIn(home, range), linksIn(home, range)];
  const takesLinks = mayTake(links, linksIn(now(book, target), goal));
  const unnoted = withNotes(home, range, []);
  const parted = withSheet(book, takesLinks ? withLinks(unnoted, [], links) : unnoted);
  const other = now(parted, target);
  const noted = withNotes(other, goal, notes.map(moved));
  const linked = takesLinks ? withLinks(noted, links.map(moved), linksIn(other, goal)) : noted;
  return withSheet(parted, linked);
}

const notesIn = (sheet: Sheet, range: CellRange) =>
  layoutOf(sheet).notes.filter(note => contains(range, note));

/** Gives a range these notes in place of its own. */
function withNotes(sheet: Sheet, range: CellRange, notes: Layout["notes"]): Sheet {
  const old = notesIn(sheet, range);
  if (old.length + notes.length === 0) return sheet;
  const others = layoutOf(sheet).notes.filter(note => !old.includes(note));
  return withLayout(sheet, { notes: [...others, ...notes] });
}

const withoutSheet = (formula: string, name: string) =>
  replaceReferences(formula, (reference, prefix = "") =>
    !prefix || isSameSheet(unquote(prefix), name) ? reference : `${prefix}!${reference}`,
  );
